/*
 * Checks what receipts do to the accounts: how a payment is shared out over invoices and jobs,
 * what becomes of discounts and tips, and how corrections, removals and restores undo or redo all
 * that. `start` seeds a small store, the functions of the ledger work on it directly, and `owed`,
 * `active`, `record` and `invoice` read the result back. Many tests go to a wrong amount and
 * return to the right one, because a correction must leave the same state as if the mistake had
 * not been made. Amounts are mostly small round numbers, so the sums can be followed by hand.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Invoice, Job, LedgerEntry, Payment } from "../../public/common/records.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import {
  editPayment,
  findPayment,
  invoicePaidDisc,
  paidSharesOf,
  partsOnInvoice,
  paymentsOfJob,
  type Receipt,
  removePayment,
  savePayment,
} from "../../public/core/ledger/receipts.ts";
import { shareOf } from "../../public/core/ledger/share-out.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { phone, seed, stored } from "../store.ts";

const reza = { id: "reza", name: "رضا" };
const bill = (id: string, total: number, more: Partial<Invoice> = {}): Invoice => ({
  id,
  total,
  customerId: "reza",
  date: "2025-06-01",
  ...more,
});
/**
 * With no allocations the money is not tied to any document. `more` comes last and may replace any
 * field, also the customer.
 */
const receipt = (amount: number, allocations: Receipt["allocations"] = [], more: Partial<Receipt> = {}) => ({
  customerId: "reza",
  amount,
  date: "2025-06-10",
  method: "cash",
  note: "",
  allocations,
  ...more,
});
/**
 * Replaces the records at the start of each case, so that several can run in one test.
 */
const start = (records: Record<string, unknown> = {}) =>
  seed({ customers: [reza], jobs: [], savedInvoices: [], payments: [], ledger: [], ...records });
/**
 * Above zero he owes, below zero he has credit.
 */
const owed = () => Accounting.quickCustomerNet(reza);
/**
 * Rows that were undone stay in the ledger marked as voided, so they are left out here.
 */
const active = (type: LedgerEntry["type"]) =>
  stored<LedgerEntry[]>("ledger").filter((row) => row.type === type && !row.voided);
/**
 * Reads the store anew at each call, as do the helpers around it; a record kept from before an
 * edit would be out of date.
 */
const record = () => stored<Payment[]>("payments")[0]!;
const invoice = (id: string) => stored<Invoice[]>("savedInvoices").find((one) => one.id === id)!;

test("a receipt shrinks and grows with its shares; a smaller one loses its tip first", () => {
  start({ savedInvoices: [bill("a", 600), bill("b", 400)] });
  // The third argument is what is open on the document and the fourth what is paid on it.
  const shares = [shareOf("invoice", "a", 600, 600), shareOf("invoice", "b", 400, 400)];
  const { id } = savePayment(receipt(1000, shares))!;
  const edit = (amount: number) =>
    editPayment(id, { amount, date: "2025-06-11", method: "card", note: "نقد" });
  // The shares are kept twice, in the payment and in its ledger row, and both must agree.
  const shared = () => [record(), active("payment")[0]!].map((one) => one.allocations?.map((s) => s.amount));

  assert.equal(owed(), 0);
  assert.ok(edit(501));
  // Shares are filled in order: "a" takes all 501 of its 600, and "b" gets nothing and drops out.
  // 1000 - 501 leaves 499 owed.
  assert.deepEqual(shared(), [[501], [501]]);
  assert.deepEqual([owed(), invoice("a").paidAmount], [499, 501]);
  assert.ok(edit(1000));
  assert.equal(owed(), 0);
  // An amount of zero is refused; a receipt is taken away by removing it.
  assert.equal(edit(0), null);

  start({ savedInvoices: [bill("a", 400)] });
  const tipped = savePayment(receipt(1000, [shareOf("invoice", "a", 400, 1000)], { tipAmount: 600 }))!;
  const change = { date: tipped.date, method: "cash", note: "" };
  // Of the 1000, 400 pay the invoice and 600 are the tip. At 1200 the extra 200 are credit and not
  // more tip. At 500 the tip gives way first, down to 100, and at 300 it is gone and the payment
  // shrinks. Going back to 1000 must bring the tip back.
  for (const [amount, paid, tip] of [
    [1200, 600, 600],
    [1000, 400, 600],
    [500, 400, 100],
    [300, 300, 0],
    [1000, 400, 600],
  ] as const) {
    assert.ok(editPayment(tipped.id, { ...change, amount }));
    assert.deepEqual([active("payment")[0]?.amount, active("bonus")[0]?.amount], [paid, tip], `${amount}`);
  }

  // an advance that was taken for a tip at first
  start({});
  const advance = savePayment(receipt(500, [], { tipAmount: 500 }))!;
  Accounting.convertBonusToCredit(active("bonus")[0]!.id);
  // The tip has become credit, so the credit must follow the corrected amount both down and up.
  for (const amount of [400, 450]) {
    assert.ok(editPayment(advance.id, { ...change, amount }));
    assert.equal(owed(), -amount);
  }
});

test("a corrected receipt leaves what the paper says, and no trace once it is put right", async (t) => {
  // on 1000 and 2000: what was received, whether the rest was forgiven, the correction, and what is owed then
  const cases: [received: number, isForgiven: boolean, corrected: number, owed: number][] = [
    [2900, true, 3000, 0],
    [2900, true, 2800, 0],
    [2900, true, 3500, -500],
    [2900, false, 3000, 0],
    [2900, false, 1500, 1500],
    [3400, false, 3200, -200],
  ];
  for (const [received, isForgiven, corrected, left] of cases) {
    await t.test(`${received}, then ${corrected}`, () => {
      start({ savedInvoices: [bill("a", 1000), bill("b", 2000)] });
      const rest = isForgiven ? "discount" : "partial";
      const shares = [
        shareOf("invoice", "a", 1000, 1000),
        shareOf("invoice", "b", 2000, received - 1000, rest),
      ];
      const { id } = savePayment(receipt(received, shares))!;
      const paid = () => ["a", "b"].map((one) => invoice(one).paidAmount);
      const before = [owed(), paid()];
      const edit = (amount: number) =>
        editPayment(id, { amount, date: "2025-06-10", method: "cash", note: "" });
      assert.ok(edit(corrected));
      assert.deepEqual([owed(), paid()[0]], [left, 1000], "the older one stays whole");
      // The detour over 5 cuts nearly all shares away, and the first amount must still restore
      // each of them.
      for (const amount of [5, received]) assert.ok(edit(amount));
      assert.deepEqual([owed(), paid()], before);
    });
  }
});

test("a receipt corrected on one of its invoices pays the others as before", () => {
  start({ savedInvoices: [bill("a", 500), bill("b", 3000)] });
  const shares = [shareOf("invoice", "a", 500, 500), shareOf("invoice", "b", 3000, 3000)];
  const { id, date } = savePayment(receipt(3500, shares))!;
  // Names the invoice on which the correction is made, so that the difference falls on "a". By
  // order alone a smaller sum would be taken from "b", the later share.
  const onA = { type: "invoice", refId: "a" } as const;
  for (const [typed, left] of [
    [400, 100],
    [700, -200],
    [500, 0],
  ] as const) {
    // The typed amount is only the part for "a". What the receipt pays elsewhere, 3000, is added
    // to get the whole: 400 becomes 3400 and leaves 100 owed.
    const { elsewhere } = partsOnInvoice(record(), "a");
    assert.ok(editPayment(id, { amount: typed + elsewhere, date, method: "cash", note: "" }, onA));
    assert.deepEqual([owed(), invoice("b").paidAmount], [left, 3000]);
  }
});

test("a receipt put right forgives nothing of an invoice that was cut off its job since", () => {
  const job = { id: "j", customerId: reza.id, title: "j", amount: 2100, scheduledAt: "2025-06-01" } as Job;
  start({ jobs: [job] });
  Accounting.saveInvoice(bill("a", 4100, { jobId: "j" }), "add");
  // The invoice raised the job from 2100 to 6200. 5000 are received and the other 1200 forgiven.
  const { id, date } = savePayment(receipt(5000, [shareOf("job", "j", 6200, 5000, "discount")]))!;
  Accounting.unlinkInvoiceFromJob("a");
  // Cut off from the job, the invoice is owed by itself with its full 4100. The forgiveness
  // belongs to the job, so correcting the receipt must not spread it to the invoice.
  assert.equal(owed(), 4100);
  for (const amount of [5100, 5000]) {
    assert.ok(editPayment(id, { amount, date, method: "cash", note: "" }));
    assert.equal(owed(), 4100, `${amount}`);
  }
});

test("a receipt that has no row in the ledger gets one as it is corrected", () => {
  const allocations = [shareOf("invoice", "a", 600, 600), shareOf("invoice", "b", 400, 400)];
  const lost = { id: "p", customerId: reza.id, amount: 1000, date: "2025-06-10", allocations };
  start({ savedInvoices: [bill("a", 600), bill("b", 400)], payments: [lost], ledgerVersion: "3" });
  assert.ok(editPayment("p", { amount: 700, date: "2025-06-10", method: "cash", note: "" }));
  // The new row shares the 700 out as usual: 600 for "a" and 100 for "b", which leaves 300.
  assert.deepEqual([owed(), invoice("a").paidAmount, invoice("b").paidAmount], [300, 600, 100]);
});

test("a receipt's day put right is that of its tip and its discount too", () => {
  start({ savedInvoices: [bill("a", 1000)] });
  const share = shareOf("invoice", "a", 1000, 600, "discount");
  // The 700 consist of 600 for the invoice and a tip of 100; the remaining 400 of the invoice are
  // forgiven. That makes three ledger rows, and all have to move to the new day.
  const { id } = savePayment(receipt(700, [share], { tipAmount: 100 }))!;
  editPayment(id, { amount: 700, date: "2025-05-20", method: "cash", note: "" });
  const days = (["payment", "discount", "bonus"] as const).map((type) => active(type)[0]?.date);
  assert.deepEqual(days, ["2025-05-20", "2025-05-20", "2025-05-20"]);
});

test("a zero too many became a tip: the receipt can be put right, also after the tip was deleted", () => {
  for (const isDeleted of [false, true]) {
    start({ savedInvoices: [bill("a", 1_000_000)] });
    const shares = [shareOf("invoice", "a", 1_000_000, 1_000_000)];
    const { id, date } = savePayment(receipt(10_000_000, shares, { tipAmount: 9_000_000 }))!;
    // In the second round the tip's row is gone before the correction, while the amount of the
    // receipt still includes it. The correction must neither fail on that nor bring the tip back.
    if (isDeleted) Accounting.deleteBonus(active("bonus")[0]!.id);
    assert.ok(editPayment(id, { date, method: "cash", note: "", amount: 1_000_000 }));
    assert.deepEqual([owed(), invoice("a").status, record().tipAmount], [0, "paid", 0]);
    assert.deepEqual(Accounting.bonusesForCustomer(reza), []);
  }
});

test("an amount typed too high and put right pays and forgives the same again", () => {
  const job = { id: "j", customerId: reza.id, title: "j", amount: 900, scheduledAt: "2025-06-01" } as Job;
  start({ savedInvoices: [bill("a", 800)], jobs: [job] });
  // 800 + 800 make the 1600 received, and 100 of the job are forgiven.
  const shares = [shareOf("invoice", "a", 800, 800), shareOf("job", "j", 900, 800, "discount")];
  const { id, date } = savePayment(receipt(1600, shares))!;
  for (const amount of [2600, 1600]) editPayment(id, { amount, date, method: "cash", note: "" });
  assert.deepEqual([owed(), invoice("a").status], [0, "paid"]);
  const paid = paidSharesOf(findPayment(id)!).map(({ refId, amount }) => [refId, amount]);
  assert.deepEqual(Object.fromEntries(paid), { a: 800, j: 800 });
  // `Object.fromEntries` would hide a job that is listed twice, so the entries are counted as
  // well.
  assert.equal(paid.length, 2, "a job that was settled with a discount is named once");
});

test("the discount of a settled invoice moves with its payment, on an account and without one", () => {
  // With an empty customer there is no account, and the invoice has to show the same figures.
  for (const customerId of [reza.id, ""]) {
    start({ savedInvoices: [bill("a", 1000, { customerId })] });
    const share = shareOf("invoice", "a", 1000, 600, "discount");
    const paid = savePayment(receipt(600, [share], { customerId }))!;
    // Paid and forgiven add up to 1000 at each step, so the invoice stays settled whatever the
    // receipt is corrected to.
    for (const [amount, discount] of [
      [700, 300],
      [1000, 0],
      [600, 400],
    ] as const) {
      assert.ok(editPayment(paid.id, { date: paid.date, method: "cash", note: "", amount }));
      const { paidAmount, settledDiscount, status } = invoice("a");
      assert.deepEqual([paidAmount, settledDiscount ?? 0], [amount, discount], customerId);
      assert.match(String(status), /^paid/);
    }
  }
});

test("a sum typed far too low or high, and put right, pays and forgives what it did", () => {
  start({ savedInvoices: [bill("a", 2_166_667), bill("b", 3_333_333)] });
  // 1,666,667 paid and 500,000 forgiven settle "a", and with 3,333,333 for "b" the receipt comes
  // to 5,000,000.
  const shares = [
    shareOf("invoice", "a", 2_166_667, 1_666_667, "discount"),
    shareOf("invoice", "b", 3_333_333, 3_333_333),
  ];
  const { id } = savePayment(receipt(5_000_000, shares))!;
  const settled = () => ["a", "b"].map((one) => [invoice(one).paidAmount, invoice(one).settledDiscount]);
  const before = settled();
  for (const wrong of [5, 50_000_000]) {
    // First the mistake, then the right sum. 5 takes nearly everything from the shares, and
    // 50,000,000 leaves far more than there is to pay.
    for (const amount of [wrong, 5_000_000]) {
      assert.ok(editPayment(id, { amount, date: "2025-06-11", method: "cash", note: "" }));
    }
    assert.deepEqual([owed(), settled()], [0, before], `after ${wrong}`);
  }
  // The way through the trash has to bring back the same payment and the same discount as well.
  AppTrash.restore(AppTrash.softDeletePayment(record())!.id);
  assert.deepEqual([owed(), settled()], [0, before]);
});

test("a removed receipt takes its discount, its tip and the credit made out of that", () => {
  const pay = () => {
    start({ savedInvoices: [bill("a", 1000)] });
    // 700 are paid and 300 forgiven on the invoice, and the other 200 of the 900 are the tip.
    const payment = savePayment(
      receipt(900, [shareOf("invoice", "a", 1000, 700, "discount")], { tipAmount: 200 }),
    )!;
    assert.deepEqual([owed(), invoice("a").status], [0, "paid_discount"]);
    Accounting.convertBonusToCredit(active("bonus")[0]!.id);
    // The tip is now credit, so removing the receipt has to find it in this form too; otherwise
    // 200 would stay with the customer.
    assert.equal(owed(), -200);
    return payment;
  };
  assert.ok(removePayment(pay()));
  assert.deepEqual([owed(), stored("payments"), invoice("a").status], [1000, [], "unpaid"]);

  // the credit may have become a tip again
  const wavering = pay();
  // Makes a tip out of the credit that had been one, so removal must follow two conversions.
  Accounting.convertCreditToTip(reza.id);
  assert.ok(removePayment(wavering));
  assert.deepEqual([owed(), active("bonus")], [1000, []]);

  const entry = AppTrash.softDeletePayment(pay())!;
  assert.equal(owed(), 1000);
  AppTrash.restore(entry.id);
  // Restoring brings back the converted credit of 200 and not the tip it came from.
  assert.deepEqual([owed(), stored<Payment[]>("payments").length], [-200, 1]);
});

test("on a full store neither the record nor its rows stay", () => {
  start({ savedInvoices: [bill("a", 1000)] });
  // Done before the snapshot, so that charges it may write are not taken for a trace of a failed
  // save.
  Accounting.syncChargesFromDocuments(reza);
  const before = ["payments", "ledger", "savedInvoices"].map((key) => phone.getItem(key));
  // The room grows step by step, so that the store can run full at different points of the save.
  // After a failure all three keys must be as before; the first save that succeeds ends the test.
  for (const room of [300, 600, 900, 1200, 1500, 1800, 2100, 2400]) {
    phone.limit = phone.size() + room;
    const saved = savePayment(
      receipt(1000, [shareOf("invoice", "a", 1000, 1000)], { note: "x".repeat(300) }),
    );
    const after = ["payments", "ledger", "savedInvoices"].map((key) => phone.getItem(key));
    if (!saved) assert.deepEqual(after, before, `${room} characters left`);
    else return assert.equal(owed(), 0);
  }
  // Reached only if even the largest room was too small, which would leave the success unchecked.
  assert.fail("never stored");
});

test("who pays an invoice of nobody", () => {
  // without a customer, the invoice itself keeps what was paid
  start({ savedInvoices: [bill("a", 10_000, { customerId: "", currency: "ریال" })] });
  const nobody = { customerId: "" };
  const first = savePayment(receipt(300, [shareOf("invoice", "a", 1000, 300)], nobody))!;
  savePayment(receipt(300, [shareOf("invoice", "a", 700, 300)], nobody));
  // Two payments of 300 add up on the invoice, and the ledger gets no row, since there is no
  // account to charge.
  assert.deepEqual([invoice("a").paidAmount, invoice("a").status, stored("ledger")], [600, "partial", []]);
  editPayment(first.id, { amount: 100, date: "2025-06-10", method: "cash", note: "" });
  // The first payment fell from 300 to 100, which leaves 100 + 300 paid.
  assert.deepEqual([invoice("a").paidAmount, invoicePaidDisc(invoice("a")).remain], [400, 600]);
  const last = savePayment(receipt(600, [shareOf("invoice", "a", 600, 600)], nobody))!;
  assert.equal(invoice("a").status, "paid");
  removePayment(last);

  // on a customer's profile it becomes his, with what was paid before
  savePayment(receipt(600, [shareOf("invoice", "a", 600, 600)]));
  assert.deepEqual([invoice("a").customerId, invoice("a").status, owed()], ["reza", "paid", 0]);

  // restored after the invoice got its customer, the payment counts for him at once
  start({ savedInvoices: [bill("a", 1000, { customerId: "" })] });
  const early = savePayment(receipt(300, [shareOf("invoice", "a", 1000, 300)], nobody))!;
  const entry = AppTrash.softDeletePayment(early)!;
  // The invoice gets its customer while the payment lies in the trash. Once restored, the 300 must
  // lower his debt to 700.
  Accounting.saveInvoice({ ...invoice("a"), customerId: reza.id });
  AppTrash.restore(entry.id);
  assert.equal(owed(), 700);

  start({ savedInvoices: [bill("a", 1000, { customerId: "anon" })] });
  savePayment(receipt(1000, [shareOf("invoice", "a", 1000, 1000)]));
  assert.deepEqual([invoice("a").status, owed()], ["paid", 0]);
});

test("a job's receipts, and one put in the place of another", () => {
  const job = {
    id: "j",
    customerId: "reza",
    title: "سیم کشی",
    amount: 800,
    scheduledAt: "2025-06-01",
  } as Job;
  start({ jobs: [job], savedInvoices: [bill("a", 300, { jobId: "j" })] });
  // The share names only the job. It is split on saving: the invoice on the job is filled first
  // with 300, and the job itself gets the other 200.
  const share = { type: "job" as const, refId: "j", amount: 500, settlement: "partial" as const };
  const paid = savePayment(receipt(500, [share], { ledgerNote: "پرداخت کار: سیم کشی" }), "pay")!;
  assert.deepEqual(
    active("payment")[0]?.allocations?.map(({ type, amount }) => [type, amount]),
    [
      ["invoice", 300],
      ["job", 200],
    ],
  );
  // Makes a row in the ledger without a payment record. It has to be listed among the job's
  // receipts too.
  Accounting.recordPayment("reza", { id: "led_old", amount: 100, date: "2024-01-01", jobId: "j" });
  assert.deepEqual(
    paymentsOfJob("j", "reza").map((one) => one.id),
    [paid.id, "led_old"],
  );
  // The third argument is the receipt to be replaced. The new one gets an id of its own, so the
  // old id must not be used any more.
  const next = savePayment(receipt(600, [{ ...share, amount: 600 }]), "pay", paid)!;
  // A receipt that exists only in the ledger is replaced by naming its row.
  savePayment(receipt(50, [{ ...share, amount: 50 }]), "pay", { id: "led_old", ledgerId: "led_old" });
  assert.deepEqual(
    paymentsOfJob("j", "reza").map((one) => one.amount),
    [600, 50],
  );
  assert.notEqual(next.id, paid.id);
  // The invoice is part of the job's 800 and not charged again: 800 - 600 - 50 leaves 150.
  assert.equal(owed(), 150);
});

test("an invoice asks for no more than its job has come to cost, and is settled with it", () => {
  const job = { id: "j", title: "j", customerId: "reza", amount: 500, status: "todo", kind: "job" };
  start({ jobs: [job] });
  Accounting.saveInvoice(bill("a", 500, { jobId: "j" }), "replace");
  // The job now costs less than its invoice says. The invoice keeps its total of 500 but asks for
  // just 400.
  Accounting.setJobAmount("j", 400);
  const paidOf = () => invoicePaidDisc(invoice("a"));
  assert.deepEqual([owed(), paidOf()], [400, { paid: 0, disc: 0, remain: 400 }]);
  const { id } = savePayment(receipt(400, [shareOf("invoice", "a", 400, 400)]))!;
  // The 100 that the job was lowered by count as a discount once the 400 are paid, so that the
  // invoice is closed.
  assert.deepEqual([owed(), paidOf()], [0, { paid: 400, disc: 100, remain: 0 }]);
  assert.equal(invoice("a").status, "paid_discount");
  // the agreed sum after all
  Accounting.setJobAmount("j", 500);
  // That discount is worked out from the job's amount and not fixed: with the job back at 500 it
  // vanishes and 100 are open again.
  assert.deepEqual([owed(), paidOf()], [100, { paid: 400, disc: 0, remain: 100 }]);
  // The id alone is enough to remove a receipt.
  removePayment({ id });
  assert.deepEqual([owed(), paidOf()], [500, { paid: 0, disc: 0, remain: 500 }]);
});
