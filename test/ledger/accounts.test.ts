/*
 * Runs the customer ledger against a seeded store and checks what is owed after documents,
 * payments, discounts, tips, deletions and restores. A test first fills the store, then acts
 * through Accounting, the receipt functions, changeJob or the trash, and reads the outcome back
 * from stored records, unvoided ledger rows or a customer's net. A positive net is debt, a
 * negative one credit. The store is shared, so every scenario has to seed it anew before it acts,
 * or rows of the one before would count too.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Customer, Invoice, Job, LedgerEntry, Payment } from "../../public/common/records.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { storeJobPayment } from "../../public/core/jobs/job-money.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import { editPayment, paymentsOfJob, removePayment, savePayment } from "../../public/core/ledger/receipts.ts";
import { shareOf } from "../../public/core/ledger/share-out.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { alerts, anyStore, phone, seed, stored } from "../store.ts";

const reza = { id: "c1", name: "رضا" } as Customer;
/**
 * The extra fields are spread last and so override any default. The default time makes these jobs
 * older than the default invoice, and tests that depend on which debt is paid first pass another
 * scheduledAt.
 */
const job = (id: string, amount: number, more: Partial<Job> = {}): Job => ({
  id,
  title: id,
  customerId: "c1",
  amount,
  scheduledAt: "2025-01-01T09:00",
  ...more,
});
const invoice = (id: string, total: number, more: Partial<Invoice> = {}): Invoice => ({
  id,
  number: id,
  customerId: "c1",
  total,
  date: "2025-02-01",
  ...more,
});
/**
 * The version stamp is the one a finished migration leaves behind, so the seeded documents are not
 * taken for data from before the ledger. Records come after it in the spread, which lets a test
 * replace the customers or the stamp.
 */
const open = (records: Record<string, unknown> = {}) =>
  seed({ customers: [reza], ledgerVersion: "3", ...records });
/**
 * Voided rows remain in the stored ledger, so a plain count of it would be too high. A store
 * without a ledger reads as no rows.
 */
const rows = (type?: LedgerEntry["type"]) =>
  (stored<LedgerEntry[]>("ledger") ?? []).filter((row) => !row.voided && (!type || row.type === type));
/**
 * Maps each document id to total, paid and status, so comparisons do not depend on the order of
 * the lines. A document that charges nothing of its own, such as an invoice inside its job, has no
 * key here, and the tests rely on that absence.
 */
const lines = () =>
  Object.fromEntries(
    Accounting.calcCustomerFinance(reza).lines.map((line) => [
      line.refId,
      [line.total, line.paid, line.status],
    ]),
  );

/**
 * ADD marks an invoice whose total already lies in the job's amount: a job of 500 with such an
 * invoice of 700 charges 500, not 700. KEEP makes the invoice a debt beside the job, 500 and 300.
 */
const ADD = { jobAmountApplied: true, jobAmountMode: "add" } as const;
const KEEP = { separateCharge: true } as const;

// what a job of an amount and its linked invoice charge
for (const [situation, of, billed, charges] of [
  ["an invoice within its job", job("j", 500), invoice("i", 300), { j: 500 }],
  ["an invoice beyond its job", job("j", 500), invoice("i", 700), { j: 700 }],
  ["an invoice inside its job's amount", job("j", 500), invoice("i", 700, ADD), { j: 500 }],
  ["a separate invoice", job("j", 500), invoice("i", 300, KEEP), { j: 500, i: 300 }],
  ["a cancelled job", job("j", 500, { status: "cancelled" }), invoice("i", 300), { i: 300 }],
  ["an appointment", job("j", 500, { kind: "appointment" }), invoice("i", 300), { i: 300 }],
  ["a job of nobody", job("j", 500, { customerId: "anon" }), invoice("i", 300), { i: 300 }],
  ["a job of somebody else", job("j", 500, { customerId: "c2" }), invoice("i", 300), { i: 300 }],
  ["an invoice of nobody", job("j", 500), invoice("i", 700, { customerId: "anon" }), { j: 700 }],
] as const) {
  test(`charges: ${situation}`, () => {
    open({ jobs: [of], savedInvoices: [{ ...billed, jobId: "j", linkedJobId: "j" }] });
    // Without a mark the larger of the two amounts is charged, and on the job: 500 against 300
    // gives 500, 500 against 700 gives 700. Where the job charges this customer nothing, being
    // cancelled, an appointment or not his, the invoice stands for itself with 300.
    Accounting.syncChargesFromDocuments(reza);
    const charged = rows("charge").map((row) => [row.refId, row.amount]);
    assert.deepEqual(Object.fromEntries(charged), charges);
  });
}

test("a choice sets the job's amount from the share that the invoice had before", () => {
  open({ jobs: [job("j", 500), job("k", 1000)] });
  const linked = invoice("i", 300, { jobId: "j" });
  // The proposal only calculates: the stored job still has 500 until the invoice is saved with an
  // answer.
  assert.equal(Accounting.proposeJobAmountIncrease("j", linked).amountIfAdd, 800);
  Accounting.saveInvoice(linked, "add");
  assert.equal(stored<Job[]>("jobs")[0]!.amount, 800);

  // The edit starts from the stored record, which carries what the first save noted about its
  // share. The new amount is 800 - 300 + 350 = 850.
  const edited = { ...stored<Invoice[]>("savedInvoices")[0]!, total: 350 };
  assert.equal(Accounting.proposeJobAmountIncrease("j", edited).amountIfAdd, 850);
  Accounting.saveInvoice(edited);
  // The total is already stored as 350 when the answer arrives. Adding it anew would give 1200,
  // and the difference between the stored and the new total would be zero, so the share itself has
  // to be what counts.
  Accounting.saveInvoice(edited, "add");
  assert.equal(stored<Job[]>("jobs")[0]!.amount, 850, "also when it was stored before the question");
  assert.equal(Accounting.quickCustomerNet(reza), 1000 + 850);

  assert.equal(Accounting.proposeJobAmountIncrease("k", edited).amountIfAdd, 1350);
  // Moving the invoice changes both jobs: j gives up the 350 it had taken in and returns to 500,
  // while k's 1000 is replaced by 350.
  Accounting.linkInvoiceByChoice("i", "k", "replace");
  assert.deepEqual(
    stored<Job[]>("jobs").map((record) => record.amount),
    [500, 350],
  );
  assert.equal(
    Accounting.quickCustomerNet(reza),
    500 + 350,
    "the first job is without what the invoice had added",
  );
});

test("a payment on a job pays its invoices first, oldest first; separate ones and other people's never", () => {
  const linked = { jobId: "j", linkedJobId: "j" };
  // The separate invoice and the one of c2 carry the oldest dates on purpose: if either were
  // eligible, it would be paid before "old" and the shares below would differ.
  open({
    jobs: [job("j", 2000)],
    savedInvoices: [
      invoice("new", 500, { ...linked, date: "2025-03-01" }),
      invoice("old", 300, linked),
      invoice("apart", 900, { ...linked, ...KEEP, date: "2024-01-01" }),
      invoice("other", 900, { ...linked, customerId: "c2", date: "2024-01-01" }),
    ],
  });
  // The amount is text with a thousands separator and must count as 1000. It pays 300 on the older
  // invoice, 500 on the newer, and the last 200 falls to the job.
  const paid = Accounting.recordPayment("c1", { amount: "1,000", jobId: "j" })!;
  assert.deepEqual(
    paid.allocations?.map((share) => [share.refId, share.amount, share.settlement, share.remainBefore]),
    [
      ["old", 300, "full", 300],
      ["new", 500, "full", 500],
      ["j", 200, "partial", undefined],
    ],
  );
  // The entry's own reference names the first document paid, here the older invoice, while jobId
  // keeps the job the payment was made for.
  assert.deepEqual([paid.refType, paid.refId, paid.invoiceId, paid.jobId], ["invoice", "old", "old", "j"]);
  // Money on the linked invoices counts on the job's line, since their work is charged there: 300
  // + 500 + 200 = 1000 of 2000.
  assert.deepEqual(lines(), { j: [2000, 1000, "partial"], apart: [900, 0, "unpaid"] });
});

test("a job settled with a discount is settled, and its discount can be owed again", () => {
  open({ jobs: [job("j", 1000)] });
  // Nothing states the forgiven sum directly. It follows from the share: 1000 open before, 600
  // paid, settled with a discount, so 400 is forgiven. The tip of 50 does not lower the debt.
  const share = { type: "job", refId: "j", amount: 600, settlement: "discount", remainBefore: 1000 } as const;
  const options = { id: "led_p", paymentId: "p", amount: 600, allocations: [share], tipAmount: 50 };
  const payment = Accounting.recordPayment("c1", options);
  // Strict equality compares objects by identity, so a repeated call with the same entry id must
  // hand back the entry that exists instead of booking a second one.
  assert.equal(Accounting.recordPayment("c1", options), payment, "recorded once");
  assert.equal(stored<Job[]>("jobs")[0]!.payStatus, "paid_discount");
  assert.equal(Accounting.quickCustomerNet(reza), 0);

  const [discount] = Accounting.discountsForCustomer(reza);
  assert.equal(Accounting.convertDiscountToDebt(discount!.id)?.note, "تخفیف تسویه کار · تبدیل به بدهی");
  // A discount can be converted once. The second call finds nothing to convert and returns null,
  // so the debt grows by 400 and not by 800.
  assert.equal(Accounting.convertDiscountToDebt(discount!.id), null);
  assert.equal(Accounting.quickCustomerNet(reza), 400);
  assert.equal(stored<Job[]>("jobs")[0]!.payStatus, "partial");
});

test("the allocation form gives each checked line what is left of the payment", () => {
  open({
    jobs: [
      job("a", 400),
      job("b", 800, { scheduledAt: "2025-01-02" }),
      job("c", 100, { scheduledAt: "2025-01-03" }),
    ],
  });
  const state = Accounting.buildAllocState(reza);
  // The title is wrapped in the Unicode characters for directional isolation, which keep a Latin
  // name from disturbing the right-to-left text around it. The debt is printed in Persian digits.
  assert.equal(state[0]!.title, "\u2068a\u2069 — مانده ۴۰۰ تومان");
  // The state remembers which lines are checked, so these calls depend on their order. Line a
  // takes 400 of 1000 and leaves 600; b needs 800, gets 600 and asks how to treat the rest; c is
  // refused because nothing is left; unchecking b frees its 600 again.
  assert.deepEqual(Accounting.toggleCheck(state, 0, true, 1000), { ok: true, remaining: 600 });
  const partial = { ok: true, remaining: 0, needPartialChoice: true, partialIndex: 1 };
  assert.deepEqual(Accounting.toggleCheck(state, 1, true, 1000), partial);
  assert.deepEqual(Accounting.toggleCheck(state, 2, true, 1000), { ok: false, reason: "full", remaining: 0 });
  assert.deepEqual(Accounting.toggleCheck(state, 1, false, 1000), { ok: true, remaining: 600 });
});

test("credit pays the oldest debts first, and turns into a tip and back", () => {
  open();
  Accounting.recordPayment("c1", { id: "a", amount: 1000, date: "2025-01-01" });
  Accounting.recordPayment("c1", { id: "b", amount: 1000, date: "2025-01-02" });
  // Credit is taken from the oldest payment first: the 1000 of entry a goes entirely and 500 of
  // entry b, so b remains with 500 and a note of what was converted.
  assert.equal(Accounting.convertCreditToTip("c1", 1500), 1500);
  assert.deepEqual(
    rows("payment").map((row) => [row.id, row.amount, row.note]),
    [["b", 500, "تبدیل 500 به انعام"]],
  );
  // Turning all tips back restores the full 2000 as credit, shown as a negative net, so no money
  // was lost on the way.
  for (const { id } of Accounting.bonusesForCustomer(reza)) Accounting.convertBonusToCredit(id);
  assert.equal(Accounting.quickCustomerNet(reza), -2000);

  // The younger job is stored first, so an order taken from the list instead of the dates would
  // fail. The 2000 covers the early 1900, and 100 is left for the late one.
  anyStore.setSync("jobs", [job("late", 700, { scheduledAt: "2025-06-01" }), job("early", 1900)]);
  assert.equal(Accounting.applyCustomerCredit("c1"), 2000);
  assert.deepEqual(lines(), { early: [1900, 1900, "paid"], late: [700, 100, "partial"] });
});

test("a whole balance is forgiven on the oldest open lines, as far as it goes", () => {
  const jobs = [job("a", 300), job("b", 500, { scheduledAt: "2025-01-02" })];
  const credit = { id: "p", customerId: "c1", type: "payment", amount: 200, date: "2025-01-01" };
  const lost = { id: "x", customerId: "c1", type: "charge", refType: "job", refId: "x", amount: 400 };
  // Each case pairs the seeded records with the discount rows expected, in order. With a credit of
  // 200 against debts of 300 and 500 only 600 is forgiven, so the second line gets 300 instead of
  // 500.
  const cases: [records: Record<string, unknown>, forgiven: [on: string | undefined, amount: number][]][] = [
    [
      { jobs },
      [
        ["a", 300],
        ["b", 500],
      ],
    ],
    [
      { jobs, ledger: [credit] },
      [
        ["a", 300],
        ["b", 300],
      ],
    ],
    // the job behind the debt cannot be read
    [{ jobs: "[{", ledger: [lost] }, [[undefined, 400]]],
  ];
  for (const [records, forgiven] of cases) {
    open(records);
    Accounting.discountBalance(reza, "2025-06-10");
    // In the unreadable case there is no line to hang the discount on, yet the ledger still shows
    // 400 owed. The discount is then booked without a document, so the net reaches zero all the
    // same.
    assert.deepEqual(
      rows("discount").map((row) => [row.refId, row.amount]),
      forgiven,
    );
    assert.equal(Accounting.quickCustomerNet(reza), 0);
  }
});

test("a deleted document takes only its own share of a payment, in the ledger and in the receipts", () => {
  const share = (type: "job" | "invoice", refId: string, amount: number) => ({ type, refId, amount });
  // A receipt and its ledger entry are two records joined by paymentId, and both carry the shares.
  // Storing the two here lets the test prove that a deletion adjusts them alike.
  const pay = (id: string, amount: number, allocations: Payment["allocations"]) => {
    const payment = { id, customerId: "c1", amount, date: "2025-03-01", allocations };
    anyStore.setSync("payments", [...AppDB.list("payments"), payment]);
    Accounting.recordPayment("c1", { ...payment, id: `led_${id}`, paymentId: id });
  };
  open({ jobs: [job("j", 200)], savedInvoices: [invoice("i", 700)] });
  pay("both", 500, [share("invoice", "i", 300), share("job", "j", 200)]);
  pay("only", 100, [share("invoice", "i", 100)]);
  pay("more", 500, [share("invoice", "i", 300)]);
  // The invoice was paid in three ways. "both" loses 300 and keeps the job's 200, "only" was
  // entirely for the invoice and disappears, and "more" keeps the 200 that had no share, now with
  // an empty list of shares.
  Accounting.removeDocument("invoice", "i");
  // Dropping the prefix of the ledger ids makes entries and receipts comparable with the same
  // expected list.
  const sums = (list: { id: string; amount: unknown; allocations?: unknown[] }[]) =>
    list.map((record) => [record.id.replace("led_", ""), record.amount, record.allocations?.length]);
  const left = [
    ["both", 200, 1],
    ["more", 200, 0],
  ];
  assert.deepEqual(sums(rows("payment")), left);
  assert.deepEqual(sums(stored<Payment[]>("payments")), left);
  assert.equal(Accounting.calcCustomerFinance(reza).credit, 200, "what was free stays the customer's");
});

test("a fully paid job stays paid when its invoice is deleted", () => {
  const linked = { jobId: "j", linkedJobId: "j" };
  open({ jobs: [job("j", 1000)], savedInvoices: [invoice("i", 400, { ...linked, ...ADD })] });
  Accounting.recordPayment("c1", { amount: 1000, jobId: "j" });
  // The job's 1000 already contains the invoice's 400, and deleting the invoice does not lower it.
  // The money paid on the invoice therefore has to stay with the job, or 400 would be asked for a
  // second time.
  Accounting.removeDocument("invoice", "i");
  assert.deepEqual(lines(), { j: [1000, 1000, "paid"] });

  // Here the job has no amount of its own and the 400 came from the invoice alone. Once that is
  // gone nothing is owed, and money left behind would show as a credit of 400.
  open({ jobs: [job("j", 0)], savedInvoices: [invoice("i", 400, linked)] });
  Accounting.recordPayment("c1", { amount: 400, jobId: "j" });
  Accounting.removeDocument("invoice", "i");
  assert.equal(Accounting.quickCustomerNet(reza), 0, "a job that charged only its invoice holds no money");
});

test("an invoice written for a job that was paid before is no open invoice", () => {
  open({ jobs: [job("j", 1000)] });
  Accounting.recordPayment("c1", { amount: 700, jobId: "j" });
  Accounting.recordDiscount("c1", 100, "job", "j", "2025-01-02");
  // The payment and the discount were booked on the job before the invoice existed. It takes them
  // over at once, with 700 paid and 100 forgiven, so only 200 of its 1000 is open.
  Accounting.saveInvoice(invoice("i", 1000, { jobId: "j" }), "replace");
  const shown = () => {
    const { paidAmount, settledDiscount, status } = stored<Invoice[]>("savedInvoices")[0]!;
    return [paidAmount, settledDiscount, status];
  };
  assert.deepEqual(shown(), [700, 100, "partial"]);
  Accounting.recordPayment("c1", { amount: 200, jobId: "j" });
  assert.deepEqual(shown(), [900, 100, "paid_discount"]);
  assert.deepEqual(lines(), { j: [1000, 900, "paid_discount"] });

  // on its own it keeps only what was paid on itself, and what credit the job leaves
  Accounting.recordPayment("c1", { amount: 300 });
  // The earlier 200 was booked on the invoice itself. Of the free 300 the older job takes the 200
  // that it now lacks, which leaves 100, so the invoice shows 200 + 100 = 300 and none of the
  // discount given on the job.
  Accounting.unlinkInvoiceFromJob("i");
  assert.deepEqual(shown(), [300, 0, "partial"]);
});

test("what a lower amount or a cancelled job no longer needs is credit; what was forgiven on it is none", () => {
  open({ jobs: [job("j", 0), job("k", 900, { scheduledAt: "2025-03-01" })] });
  Accounting.recordPayment("c1", { amount: 700, jobId: "j" });
  // The job held 700 while it had no price. At 600 it keeps what it needs, and the surplus of 100
  // flows on to the next open job.
  Accounting.setJobAmount("j", 600);
  assert.deepEqual(lines(), { j: [600, 600, "paid"], k: [900, 100, "partial"] });
  const jobs = stored<Job[]>("jobs").map((one) => (one.id === "j" ? { ...one, status: "cancelled" } : one));
  anyStore.setSync("jobs", jobs);
  // Writing jobs straight into the store does not touch the ledger. This call brings the charge in
  // line with the cancelled status and frees the 600 for job k.
  Accounting.recordChargeForJob(jobs[0] as Job);
  assert.deepEqual(lines(), { k: [900, 700, "partial"] });

  Accounting.recordDiscount("c1", 200, "job", "k", "2025-03-02");
  // Without a price the job releases the 700 that was paid, but not the 200 that was forgiven: the
  // net is -700, not -900. The discount is kept rather than dropped, so at 900 again 700 + 200
  // settles the job.
  Accounting.setJobAmount("k", 0);
  assert.equal(Accounting.quickCustomerNet(reza), -700);
  Accounting.setJobAmount("k", 900);
  assert.equal(Accounting.quickCustomerNet(reza), 0);
});

test("customers of one name are told apart; a name alone is enough where there is one", () => {
  // There is no customer id, and the name has spaces around it, so the match has to ignore them.
  const nameless = [invoice("i", 300, { customerId: "", customerName: " رضا " })];
  open({ savedInvoices: nameless });
  // With one customer of that name the sync also writes his id into the invoice, so later lookups
  // no longer depend on the name.
  Accounting.syncChargesFromDocuments({ id: "c1" });
  assert.equal(stored<Invoice[]>("savedInvoices")[0]!.customerId, "c1");

  const twin = { ...reza, id: "c2" };
  // With two customers of one name the invoice without an id is charged to neither. Invoice k
  // names c1 by id, so its 500 counts for him despite the shared name.
  open({ customers: [reza, twin], savedInvoices: [...nameless, invoice("k", 500, { customerName: "رضا" })] });
  assert.equal(Accounting.calcCustomerFinance(twin).balance, 0);
  assert.equal(Accounting.calcCustomerFinance(reza).balance, 500);
  // Once one of the two is in the trash the name is unique again, and the invoice of 300 falls to
  // the one who is left. Invoice k still names the deleted customer by id and is not handed over.
  AppTrash.softDeleteCustomer(reza);
  assert.equal(Accounting.calcCustomerFinance(twin).balance, 300, "only what names nobody else");
});

test("an anonymous invoice is charged to nobody, and keeps its own pay state until money is booked on it", () => {
  open({ savedInvoices: [invoice("old", 500, { customerId: "anon", paidAmount: 500, status: "paid" })] });
  // With nobody to charge, the ledger has no row that could prove or disprove the paid status, so
  // the status typed in the invoice is kept, and paidAmount stays undefined instead of becoming
  // zero.
  Accounting.saveInvoice(invoice("i", 300, { customerId: "anon", status: "paid" }));
  const states = () =>
    stored<Invoice[]>("savedInvoices").map(({ paidAmount, status }) => [paidAmount, status]);
  assert.deepEqual(states(), [
    [500, "paid"],
    [undefined, "paid"],
  ]);
  assert.deepEqual(rows(), []);
  // From the first booked payment on, the ledger decides the state of this invoice. Voiding that
  // payment leads to 0 and unpaid, not back to the typed status, while the other invoice is left
  // as it was.
  Accounting.recordPayment("anon", { id: "led_p", amount: 100, invoiceId: "i" });
  assert.deepEqual(states()[1], [100, "partial"]);
  Accounting.voidPaymentEntry("led_p");
  assert.deepEqual(states(), [
    [500, "paid"],
    [0, "unpaid"],
  ]);
});

test("what a guest paid stays paid once the job has a customer", () => {
  open({ jobs: [job("j", 1000, { customerId: "" })] });
  anyStore.setSync("payments", [{ id: "p", customerId: "anon", amount: 600 }]);
  Accounting.recordPayment("", { id: "led_p", paymentId: "p", amount: 600, jobId: "j" });
  // The job is replaced in the store directly, so the charge has to be recorded by hand. That step
  // also passes the guest's payment and its receipt on to the new customer.
  anyStore.setSync("jobs", [job("j", 1000)]);
  Accounting.recordChargeForJob(job("j", 1000));
  assert.deepEqual(lines(), { j: [1000, 600, "partial"] });
  assert.equal(stored<Payment[]>("payments")[0]!.customerId, "c1");
});

test("money and discount that were taken for a document alone go with it, past a wrong customer and back", async (t) => {
  const sara = { id: "c2", name: "سارا" } as Customer;
  // Hands both the job and the unlinked invoice to one customer, or to nobody with an empty id.
  // The invoice keeps its party in two fields, and both have to change together.
  const give = (customerId: string) => {
    changeJob("j", (one) => void Object.assign(one, { customerId, guestName: "" }));
    const i = AppDB.findById("savedInvoices", "i")!;
    Accounting.saveInvoice({ ...i, customerId, customerIds: customerId ? [customerId] : [] });
  };
  const received = { customerId: "c1", date: "2025-03-01", method: "cash", note: "" };
  const share = (type: "job" | "invoice", refId: string, amount: number, discountAmount = 0) =>
    ({ type, refId, amount, settlement: discountAmount ? "discount" : "partial", discountAmount }) as const;
  // A share on the job that does not change hands. A receipt containing it was not paid for the
  // moved documents alone.
  const k = share("job", "k", 500);
  // a job of 1000 and an invoice of 300 on a customer who owes 500 besides; what he and the next one owe then
  const cases: [string, () => unknown, before: number, after: [number, number]][] = [
    [
      "part of it",
      () => savePayment({ ...received, amount: 400, allocations: [share("job", "j", 400)] }),
      1400,
      [500, 900],
    ],
    [
      "its rest forgiven, and a tip",
      () =>
        savePayment({ ...received, amount: 650, tipAmount: 50, allocations: [share("job", "j", 600, 400)] }),
      800,
      [500, 300],
    ],
    ["a discount", () => Accounting.recordDiscount("c1", 200, "job", "j", "2025-03-01"), 1600, [500, 1100]],
    [
      "more than it needed",
      () => storeJobPayment(AppDB.findById("jobs", "j")!, { ...received, amount: 1300 }),
      500,
      [500, 0],
    ],
    [
      "more, once it was settled",
      () => {
        // The first payment exceeds the job's 1000, so the second arrives when nothing is open.
        // After the edit 1300 + 250 = 1550 has been taken for this job, and all of it moves: 1300
        // - 1550 = -250.
        for (const amount of [1300, 200])
          storeJobPayment(AppDB.findById("jobs", "j")!, { ...received, amount });
        const last = AppDB.list("payments").at(-1)!;
        assert.ok(editPayment(last.id, { ...received, amount: 250 }));
      },
      250,
      [500, -250],
    ],
    [
      "the invoice",
      () => savePayment({ ...received, amount: 300, allocations: [share("invoice", "i", 300)] }),
      1500,
      [500, 1000],
    ],
    [
      "one sum with what stays his",
      () => savePayment({ ...received, amount: 900, allocations: [share("job", "j", 400), k] }),
      900,
      [-400, 1300],
    ],
    [
      "a deposit that is his",
      () => savePayment({ ...received, amount: 700, allocations: [] }),
      1100,
      [-200, 1300],
    ],
    ["his whole balance forgiven", () => Accounting.discountBalance(reza, "2025-03-01"), 0, [0, 1300]],
  ];
  for (const [name, take, before, after] of cases) {
    await t.test(name, () => {
      open({
        customers: [reza, sara],
        jobs: [job("j", 1000), job("k", 500, { scheduledAt: "2025-05-01" })],
        savedInvoices: [invoice("i", 300)],
        payments: [],
      });
      take();
      const nets = () => [reza, sara].map((one) => Accounting.repairCustomer(one).net);
      const receipts = () => AppDB.list("payments").map(({ amount, customerId }) => [amount, customerId]);
      const state = () => [nets(), receipts()];
      // Nets and receipts are both recorded before the move, since a net alone could be right
      // while a receipt had been split or still named the wrong customer.
      const first = state();
      assert.deepEqual(nets(), [before, 0]);
      give("c2");
      assert.deepEqual(nets(), after);
      give("c1");
      assert.deepEqual(state(), first);
      // the wrong customer was deleted before the job was put right
      const entry = AppTrash.softDeleteCustomer(reza)!;
      give("c2");
      assert.equal(nets()[1], after[1]);
      assert.ok(AppTrash.restore(entry.id));
      assert.deepEqual(nets(), after);
    });
  }
});

test("a receipt over several documents goes with the last of them, and comes back with it", () => {
  open({
    customers: [reza, { id: "c2", name: "سارا" }],
    jobs: [job("j", 1000), job("k", 500)],
    payments: [],
  });
  // The last two numbers are what was open and what is paid on it, so both jobs are settled in
  // full by one receipt of 1500.
  const allocations = [shareOf("job", "j", 1000, 1000), shareOf("job", "k", 500, 500)];
  savePayment({ customerId: "c1", amount: 1500, date: "2025-03-01", method: "cash", note: "", allocations });
  const nets = () => ["c1", "c2"].map((id) => Accounting.quickCustomerNet({ id }));
  const give = (id: string, customerId: string) => {
    changeJob(id, (one) => void (one.customerId = customerId));
    return nets();
  };
  // While job k remains, the receipt stays whole with its payer: 500 - 1500 = -1000, and the other
  // owes the full 1000. When k moves too, nothing ties the receipt to him and it follows both
  // jobs.
  assert.deepEqual(give("j", "c2"), [-1000, 1000]);
  assert.deepEqual(give("k", "c2"), [0, 0]);
  // One job coming back is enough to bring the whole receipt back, the same state as when only j
  // had moved.
  assert.deepEqual(give("k", "c1"), [-1000, 1000]);
  assert.deepEqual(give("j", "c1"), [0, 0]);
});

test("what is left of a receipt stays his who paid it, when one of its jobs has gone and another is deleted", () => {
  open({
    customers: [reza, { id: "c2", name: "سارا" }],
    jobs: [job("j", 1000), job("k", 2000), job("later", 0)],
    payments: [],
  });
  // The shares use 2100 of the 2400, and the discount forgives the other 900 of job j. The 300
  // without a share is what the job called "later" takes up once it gets a price.
  const allocations = [shareOf("job", "k", 2000, 2000), shareOf("job", "j", 1000, 100, "discount")];
  savePayment({ customerId: "c1", amount: 2400, date: "2025-03-01", method: "cash", note: "", allocations });
  changeJob("later", (one) => void (one.amount = 300));
  changeJob("j", (one) => void (one.customerId = "c2"));
  const nets = () => ["c1", "c2"].map((id) => Accounting.quickCustomerNet({ id }));
  // The payer now owes 2000 + 300 against 2400 paid, hence -100. The discount does not follow the
  // job either, so the other customer owes the full 1000.
  assert.deepEqual(nets(), [-100, 1000]);
  assert.deepEqual(paymentsOfJob("j", "c2"), [], "none of them is listed as the other's");
  // Deleting job k removes its charge of 2000 together with the 2000 paid on it, so the net does
  // not move. If the whole receipt went along, he would owe 300 for the remaining job.
  const entry = AppTrash.softDeleteJob(AppDB.findById("jobs", "k"))!;
  assert.deepEqual(nets(), [-100, 1000]);
  assert.ok(AppTrash.restore(entry.id));
  assert.deepEqual(nets(), [-100, 1000]);
});

test("a job's invoice goes with it to another customer, so that its work is owed once", () => {
  open({ customers: [reza, { id: "c2", name: "مریم" }], jobs: [job("j", 500)] });
  // Added to the job, this invoice is part of its 800 and moves with it, and it takes the new
  // customer's name. The one kept apart is a debt of its own, so its 70 stays with the first
  // customer.
  Accounting.saveInvoice(invoice("i", 300, { jobId: "j", customerName: "رضا" }), "add");
  Accounting.saveInvoice(invoice("apart", 70, { jobId: "j" }), "keep");
  changeJob("j", (moved) => {
    moved.customerId = "c2";
  });
  assert.deepEqual(
    ["c1", "c2"].map((id) => Accounting.quickCustomerNet({ id })),
    [70, 800],
  );
  assert.equal(stored<Invoice[]>("savedInvoices")[0]!.customerName, "مریم");
});

test("an invoice given to another customer leaves the job's amount, and comes back into it", () => {
  open({ customers: [reza, { id: "c2", name: "مریم" }], jobs: [job("j", 500)] });
  const owed = () => ["c1", "c2"].map((id) => Accounting.quickCustomerNet({ id }));
  const mine = Accounting.saveInvoice(invoice("i", 300, { jobId: "j" }), "add")!;
  const hers = { ...mine, customerId: "c2", customerIds: ["c2"] };
  // The invoice still names the job but belongs to someone else, so there is nothing to ask. Even
  // with the answer "add" its total leaves the job: 800 goes back to 500 and she owes the 300
  // herself.
  assert.equal(Accounting.proposeJobAmountIncrease("j", hers).needed, false);
  Accounting.saveInvoice(hers, "add");
  assert.deepEqual(owed(), [500, 300]);
  Accounting.saveInvoice(mine, "add");
  assert.deepEqual(owed(), [800, 0]);
});

test("a wrong customer, job or answer that is put right leaves no trace in any job's amount", () => {
  type Step = [Partial<Invoice>, "add" | "replace" | "keep"] | null;
  const j = { jobId: "j" };
  const k = { jobId: "k" };
  const hers = { jobId: null, customerId: "c2" };
  // a step without a link is the button that cuts it
  const cases: [string, Step[], amounts: number[], owed: number[]][] = [
    [
      "another customer",
      [
        [j, "add"],
        [hers, "keep"],
      ],
      [500, 900],
      [1400, 300],
    ],
    [
      "another customer, after it took the job's place",
      [
        [j, "replace"],
        [hers, "keep"],
      ],
      [500, 900],
      [1400, 300],
    ],
    [
      "another job, after it took the first one's place",
      [
        [j, "replace"],
        [k, "add"],
      ],
      [500, 1200],
      [1700, 0],
    ],
    [
      "another answer",
      [
        [j, "replace"],
        [j, "add"],
      ],
      [800, 900],
      [1700, 0],
    ],
    // as the user was told when he cut it, the total stays in the job's amount
    ["the link cut and made again", [[j, "add"], null, [j, "add"]], [800, 900], [1700, 0]],
    ["the link cut, and another job", [[j, "add"], null, [k, "add"]], [800, 1200], [2000, 0]],
    [
      "added, and kept apart",
      [
        [j, "add"],
        [j, "keep"],
      ],
      [500, 900],
      [1700, 0],
    ],
    [
      "kept apart, and added after all",
      [
        [j, "add"],
        [j, "keep"],
        [j, "add"],
      ],
      [800, 900],
      [1700, 0],
    ],
  ];
  for (const [situation, steps, amounts, owed] of cases) {
    open({ customers: [reza, { id: "c2", name: "مریم" }], jobs: [job("j", 500), job("k", 900)] });
    for (const step of steps) {
      // Each step starts from the stored invoice, so marks left by earlier answers are carried
      // along, as in a real edit. Link and customer are reset first, and the step's own fields,
      // spread last, then decide both.
      const before = AppDB.findById("savedInvoices", "i") ?? invoice("i", 300);
      if (!step) Accounting.unlinkInvoiceFromJob("i");
      else Accounting.saveInvoice({ ...before, linkedJobId: null, customerId: "c1", ...step[0] }, step[1]);
    }
    assert.deepEqual(
      [
        stored<Job[]>("jobs").map(({ amount }) => amount),
        ["c1", "c2"].map((id) => Accounting.quickCustomerNet({ id })),
      ],
      [amounts, owed],
      situation,
    );
  }

  open({ jobs: [job("j", 500)] });
  const instead = Accounting.saveInvoice(invoice("i", 300, { jobId: "j" }), "replace")!;
  // The record still says that it replaced the job's price, so the new total of 350 becomes the
  // amount, rather than 500 or 850.
  Accounting.saveInvoice({ ...instead, total: 350 });
  assert.equal(
    Accounting.quickCustomerNet(reza),
    350,
    "an edit without an answer goes on in the job's place",
  );

  open({ jobs: [job("j", 500)] });
  Accounting.saveInvoice(invoice("i", 300, { jobId: "j" }), "replace");
  const beside = Accounting.saveInvoice(invoice("more", 100, { jobId: "j" }), "add")!;
  const edited = { ...AppDB.findById("savedInvoices", "i")!, total: 350 };
  // The second invoice was added after the first had replaced the price, so replacing again covers
  // only the first one's own part: 350 + 100 = 450.
  const { amountIfReplace, proposed } = Accounting.proposeJobAmountIncrease("j", edited);
  Accounting.saveInvoice(edited, proposed);
  assert.deepEqual([amountIfReplace, Accounting.quickCustomerNet(reza)], [450, 450], "what came later stays");
  Accounting.removeDocument("invoice", beside.id);
  Accounting.saveInvoice(edited, "add");
  // Deleting the second invoice leaves its 100 in the job's amount. The answer "add" then brings
  // back the covered 500 beside it: 500 + 100 + 350 = 950.
  assert.equal(AppDB.findById("jobs", "j")?.amount, 950, "the amount it took the place of is still known");

  open({ jobs: [job("j", 500)] });
  Accounting.saveInvoice(invoice("i", 300, { jobId: "j" }), "add");
  Accounting.unlinkInvoiceFromJob("i");
  // Cutting the link leaves 800 in the job. Had that stood, linking again would add nothing, as in
  // the case above. The user's 500 shows that the share is out, so the 300 is added once more.
  Accounting.setJobAmount("j", 500);
  Accounting.linkInvoiceByChoice("i", "j", "add");
  assert.equal(Accounting.quickCustomerNet(reza), 800, "an amount that the user put right himself is his");
});

test("an invoice kept apart leaves the job's own price, also one typed since, and what other invoices added", () => {
  open({ jobs: [job("j", 700)] });
  Accounting.saveInvoice(invoice("i", 1000, { jobId: "j" }), "add");
  Accounting.saveInvoice(invoice("k", 300, { jobId: "j" }), "add");
  // The job stands at 700 + 1000 + 300 = 2000. Keeping the first invoice apart takes out only its
  // own 1000 and leaves the 300 of the second.
  assert.equal(
    Accounting.proposeJobAmountIncrease("j", AppDB.findById("savedInvoices", "i")!).amountIfKeep,
    1000,
  );
  Accounting.linkInvoiceByChoice("i", "j", "keep");
  assert.deepEqual([AppDB.findById("jobs", "j")!.amount, Accounting.quickCustomerNet(reza)], [1000, 2000]);
  // The typed 900 still includes the second invoice's 300, so the job's own price is now 600.
  // Keeping that invoice apart leaves 600, and with both invoices beside it the customer owes 600
  // + 1000 + 300 = 1900.
  Accounting.setJobAmount("j", 900);
  Accounting.linkInvoiceByChoice("k", "j", "keep");
  assert.deepEqual([AppDB.findById("jobs", "j")!.amount, Accounting.quickCustomerNet(reza)], [600, 1900]);
});

test("the money that goes with a deleted document is known before", () => {
  // Money goes with a document when nothing is left that could hold it: an invoice without a job,
  // one whose job has no price, or a job without a linked invoice. Where the partner still charges
  // something, the 400 passes to it and nothing goes.
  const cases: [key: "i" | "j", of: Job[], more: Partial<Invoice>, goes: number][] = [
    ["i", [], {}, 400],
    ["i", [job("j", 1000)], { jobId: "j" }, 0],
    ["i", [job("j", 0)], { jobId: "j" }, 400],
    ["j", [job("j", 1000)], {}, 400],
    ["j", [job("j", 1000)], { jobId: "j" }, 0],
  ];
  for (const [id, jobs, more, goes] of cases) {
    const type = id === "i" ? "invoice" : "job";
    open({ jobs, savedInvoices: [invoice("i", 600, more)], payments: [] });
    const allocations = [{ type, refId: id, amount: 400 } as const];
    Accounting.recordPayment("c1", { amount: 400, allocations });
    const money = () => rows("payment").reduce((sum, row) => sum + row.amount, 0);
    const document = AppDB.findById(id === "i" ? "savedInvoices" : "jobs", id)!;
    // The answer must be asked for before the deletion, as it describes the store as it stands.
    // The rows counted afterwards prove that forecast and deletion follow the same rule.
    assert.equal(Accounting.moneyGoingWith(type, document), goes);
    Accounting.removeDocument(type, id);
    assert.equal(money(), 400 - goes);
  }
});

test("a payment that cannot be stored leaves nothing behind", () => {
  open({ jobs: [job("j", 1000)] });
  // The charge is booked before the snapshot, so the ledger text compared later already contains
  // it and any difference would come from the failed payment.
  Accounting.syncChargesFromDocuments(reza);
  const before = phone.getItem("ledger");
  // Setting the limit to the present size leaves no room to write. The payment must then fail as a
  // whole: null, one alert, the same ledger text, and no paid amount on the job.
  phone.limit = phone.size();
  assert.equal(Accounting.recordPayment("c1", { amount: 600, jobId: "j" }), null);
  assert.equal(alerts.length, 1);
  assert.equal(phone.getItem("ledger"), before);
  assert.equal(Accounting.quickCustomerNet(reza), 1000);
  assert.equal(stored<Job[]>("jobs")[0]!.paidAmount, undefined);
});

test("a restored payment counts once, however often it was booked", () => {
  open({ jobs: [job("j", 1000)] });
  // A receipt's amount includes its tip, while the ledger books the two apart: 700 becomes a
  // payment of 600 and a bonus of 100.
  const payment: Payment = { id: "p", customerId: "c1", amount: 700, tipAmount: 100, date: "2025-03-01" };
  const book = () => {
    Accounting.recordPayment("c1", { id: "led_p", paymentId: "p", amount: 600, tipAmount: 100, jobId: "j" });
    Accounting.voidAllForPaymentId("p");
  };
  book();
  book();
  assert.deepEqual(rows("payment"), []);
  // Two voided sets of rows exist for this payment by now. The first restore must revive one set
  // only, and the second must see that the payment already counts.
  Accounting.restorePaymentToLedger(payment);
  Accounting.restorePaymentToLedger(payment);
  assert.deepEqual([rows("payment").length, rows("bonus").length], [1, 1]);

  Accounting.convertBonusToCredit(rows("bonus")[0]!.id);
  Accounting.voidPaymentEntry("led_p", "p");
  assert.equal(Accounting.quickCustomerNet(reza), 1000, "the credit made of its tip goes with it");
  // The tip had become credit before the payment was voided, and it returns as credit: 1000 - 600
  // - 100 = 300, with no bonus row beside it.
  Accounting.restorePaymentToLedger(payment);
  assert.equal(Accounting.quickCustomerNet(reza), 300);
  assert.equal(rows("bonus").length, 0);

  // With an empty ledger there are no voided rows to revive, so the entries are built from the
  // receipt alone, under the payment's usual ledger id.
  open();
  Accounting.restorePaymentToLedger(payment);
  assert.deepEqual(
    rows().map((row) => [row.id === "led_p", row.type, row.amount]),
    [
      [true, "payment", 600],
      [false, "bonus", 100],
    ],
  );
});

test("while records are missing nothing is judged by their absence", () => {
  open({ jobs: [job("j", 1000)], savedInvoices: [invoice("i", 300)] });
  Accounting.recordPayment("c1", { amount: 600, jobId: "j" });
  phone.setItem("jobs", "[{damaged");
  // The damaged text was written past AppDB, so it has to drop what it had read, or the rebuild
  // would still see the intact jobs.
  AppDB.invalidate();
  Accounting.rebuildCustomerFinance("c1");
  // The job cannot be found, but its charge must not be voided as an orphan: 1000 + 300 - 600 =
  // 700. Without it, the customer would appear to have a credit of 300.
  assert.equal(Accounting.calcCustomerFinance(reza).balance, 700);
});

test("the data of the time before the ledger is booked once", () => {
  // These records cover the special cases. The first payment was entirely a tip and leaves no
  // payment row; the second is reduced by a tip stored separately as text, 100,000 - 20,000 =
  // 80,000; the converted bonus is not booked at all.
  const older = {
    savedInvoices: [invoice("i", 300, { settledDiscount: 50 })],
    jobs: [job("j", 1000)],
    customerBonuses: [
      { id: "t", customerId: "c1", amount: "20,000", paymentId: "p2" },
      { id: "gone", customerId: "c1", amount: 5, converted: true },
    ],
    payments: [
      { id: "p1", customerId: "c1", amount: 100_000, tipAmount: 100_000 },
      { id: "p2", customerId: "c1", amount: 100_000 },
    ],
  };
  const booked = () => rows().map((row) => `${row.type} ${row.refId ?? row.paymentId} ${row.amount}`);
  const all = [
    "charge i 300",
    "discount i 50",
    "charge j 1000",
    "bonus p2 20000",
    "bonus p1 100000",
    "payment p2 80000",
  ];
  seed({ customers: [reza], ...older });
  Accounting.ensureMigrated();
  assert.deepEqual(booked().sort(), [...all].sort());

  const ledger = stored<LedgerEntry[]>("ledger");
  // Once with all rows and once with only three of them, the store has no version stamp. Migration
  // must compare the rows with the documents: booking everything again would double them, and
  // skipping the work would leave gaps.
  for (const kept of [ledger, ledger.slice(0, 3)]) {
    seed({ customers: [reza], ...older, ledger: kept });
    Accounting.ensureMigrated();
    assert.deepEqual(booked().sort(), [...all].sort(), "rows without a stamp get only what is missing");
  }
  Accounting.resetAndMigrate();
  assert.deepEqual(booked().sort(), [...all].sort());

  // With an earlier stamp the booking counts as done, even though rows are absent here. Only the
  // stamp is raised to 3, and the three rows stay as they are.
  seed({ customers: [reza], ...older, ledger: ledger.slice(0, 3), ledgerVersion: "2" });
  Accounting.ensureMigrated();
  assert.equal(stored("ledgerVersion"), 3);
  assert.equal(rows().length, 3);
});

test("debts of older data show while the store has no room for the ledger, and are booked once it has", () => {
  seed({
    customers: [reza],
    jobs: [{ id: "j", customerId: "c1", amount: 1000 }],
    payments: [{ id: "p", customerId: "c1", amount: 300 }],
  });
  // With no room the migration cannot be stored, so the amounts must be worked out for reading
  // alone. Asking three times shows that nothing piles up between calls: 1000 - 300 stays 700.
  phone.limit = phone.size();
  assert.equal(Accounting.quickCustomerNet(reza), 700);
  assert.equal(Accounting.calcCustomerFinance(reza).net, 700);
  assert.equal(Accounting.quickCustomerNet(reza), 700);
  assert.equal(phone.getItem("ledger"), null);

  phone.limit = 5_000_000;
  assert.ok(Accounting.recordPayment("c1", { amount: 200, jobId: "j" }));
  assert.equal(Accounting.calcCustomerFinance(reza).net, 500);
  // The store is rebuilt without the version stamp, so migration runs again over a ledger that has
  // its rows. A second booking of the job or of either payment would change the 500.
  seed(Object.fromEntries(["customers", "jobs", "payments", "ledger"].map((key) => [key, stored(key)])));
  assert.equal(Accounting.calcCustomerFinance(reza).net, 500, "nothing is booked twice later");
});

test("an adjustment of the older data is cleaned up, another charge without a document is not", () => {
  // The notes alone tell these charges apart, as none has a document. The first two are an
  // adjustment of credit and a conversion into a tip, and they go; the third is a balance brought
  // forward, a real debt that must stay.
  const notes = ["تعدیل بستانکار ۲۰۰", "تبدیل به انعام", "باقیمانده سال پیش"];
  const charge = (note: string, i: number) => ({
    id: `l${i}`,
    customerId: "c1",
    type: "charge",
    amount: 7,
    note,
  });
  open({ ledger: notes.map(charge) });
  Accounting.cleanupOrphanLedger("c1");
  assert.deepEqual(
    rows().map(({ note }) => note),
    notes.slice(2),
  );
});

test("worker rows stay out of every customer's account", () => {
  open();
  assert.equal(Accounting.recordWorkerLedger({ amount: "" }), null);
  const wage = Accounting.recordWorkerLedger({ amount: 500, workerId: "w", paymentId: "p" })!;
  assert.deepEqual([wage.type, wage.refType, wage.refId], ["wage", "worker", "w"]);
  // The wage row belongs to no customer, so a search with an empty customer id could easily match
  // it. It must come back empty.
  assert.deepEqual(Accounting.activeLedger(""), []);
  Accounting.voidWorkerLedgerByPaymentId("p");
  assert.deepEqual(rows(), []);
});

test("what was done wrong and is put right leaves no trace in the account", async (t) => {
  const sara = { id: "c2", name: "سارا" } as Customer;
  const change = (id: string, fields: Partial<Job>) =>
    changeJob(id, (one) => void Object.assign(one, fields));
  const restored = (entry: { id: string } | null) => assert.ok(AppTrash.restore(entry!.id));
  // Each detour makes a change and undoes it, so the state afterwards must equal the state before.
  // On the way charges, shares and receipts are rearranged, which is where a trace could remain.
  const detours: Record<string, () => void> = {
    "a lower amount": () => {
      change("j", { amount: 200 });
      change("j", { amount: 1000 });
    },
    "a cancelled job": () => {
      change("j", { status: "cancelled" });
      change("j", { status: "done" });
    },
    "another customer": () => {
      change("j", { customerId: "c2", guestName: "سارا" });
      change("j", { customerId: "c1", guestName: "رضا" });
    },
    "a deleted job": () => restored(AppTrash.softDeleteJob(AppDB.findById("jobs", "j"))),
    "a deleted invoice": () => restored(AppTrash.softDeleteInvoice(AppDB.findById("savedInvoices", "i"))),
    "a deleted receipt": () => restored(AppTrash.softDeletePayment(AppDB.findById("payments", "p"))),
  };
  const shown = () => ({
    nets: [reza, sara].map((one) => Accounting.repairCustomer(one).net),
    lines: lines(),
    receipts: Object.fromEntries(AppDB.list("payments").map(({ id, amount }) => [id, amount])),
    parties: Object.fromEntries(
      AppDB.list("savedInvoices").map(({ id, customerName, alias }) => [id, [customerName, alias]]),
    ),
  });
  for (const [name, detour] of Object.entries(detours)) {
    await t.test(name, () => {
      open({
        customers: [reza, sara],
        jobs: [job("j", 1000), job("later", 500, { scheduledAt: "2025-05-01" })],
        savedInvoices: [
          invoice("i", 600),
          invoice("of job", 400, { jobId: "j", linkedJobId: "j", customerName: "شرکت", alias: "شرکت" }),
        ],
        payments: [],
      });
      const pay = (id: string, amount: number, type: "job" | "invoice", refId: string) => {
        const allocations = [{ type, refId, amount }];
        AppDB.setSync("payments", [
          ...AppDB.list("payments"),
          { id, customerId: "c1", amount, date: "2025-03-01", allocations, ledgerId: `led_${id}` },
        ]);
        Accounting.recordPayment("c1", { id: `led_${id}`, paymentId: id, amount, allocations });
      };
      // Job j is settled by 700 paid and 300 forgiven, and invoice i in full. The detours thus
      // have to bring back a payment, a discount and the shares of both.
      pay("p", 700, "job", "j");
      pay("q", 600, "invoice", "i");
      Accounting.recordDiscount("c1", 300, "job", "j", "2025-03-02");
      const before = shown();
      detour();
      assert.deepEqual(shown(), before);
    });
  }
});

test("what was deleted one after the other comes back whole, whichever is restored first", () => {
  // The numbers are places in the list of deletions, which happen in the order job, receipt,
  // customer. Some of these orders restore a record while others that it refers to are still in
  // the trash.
  for (const order of [
    [0, 1, 2],
    [2, 1, 0],
    [1, 2, 0],
  ]) {
    open({ jobs: [job("j", 800)], savedInvoices: [invoice("i", 700)], payments: [] });
    const shares = { j: ["job", 800], i: ["invoice", 107] } as const;
    const allocations = Object.entries(shares).map(([refId, [type, amount]]) => ({ type, refId, amount }));
    savePayment({ customerId: "c1", amount: 907, date: "2025-03-01", method: "cash", note: "", allocations });
    const receipts = () => AppDB.list("payments").map(({ amount }) => amount);
    const before = lines();
    const deleted = [
      AppTrash.softDeleteJob(AppDB.findById("jobs", "j")),
      AppTrash.softDeletePayment(AppDB.list("payments")[0]),
      AppTrash.softDeleteCustomer(reza),
    ];
    for (const place of order) assert.ok(AppTrash.restore(deleted[place]!.id));
    assert.deepEqual([lines(), receipts()], [before, [907]], `restored as ${order}`);
    // The job's 800 is paid in full and the invoice has 107 of its 700, so 593 must be open again.
    // A share lost on the way would raise this sum.
    assert.equal(Accounting.quickCustomerNet(reza), 593);
  }
});

test("an invoice that is changed while its job is deleted has its new total in the restored job", () => {
  open({ jobs: [job("j", 500)] });
  const billed = Accounting.saveInvoice(invoice("i", 300, { jobId: "j" }), "add")!;
  const deleted = AppTrash.softDeleteJob(AppDB.findById("jobs", "j"))!;
  // The job that holds the invoice's 300 is in the trash at this moment. Restoring its old amount
  // of 800 as it was would charge too much; the share has to be corrected to 500 + 200 = 700.
  Accounting.saveInvoice({ ...billed, total: 200 });
  assert.ok(AppTrash.restore(deleted.id));
  assert.equal(Accounting.quickCustomerNet(reza), 700);
});

test("what was paid on an invoice of nobody goes with it, also past a wrong customer", () => {
  const sara = { id: "c2", name: "سارا" } as Customer;
  const give = (customerId: string) =>
    Accounting.saveInvoice({
      ...AppDB.findById("savedInvoices", "i")!,
      customerId,
      customerIds: customerId ? [customerId] : [],
    });
  open({ customers: [reza, sara], savedInvoices: [invoice("i", 700, { customerId: "" })], payments: [] });
  const share = {
    type: "invoice",
    refId: "i",
    amount: 500,
    settlement: "discount",
    discountAmount: 200,
  } as const;
  savePayment({ customerId: "", amount: 500, date: "", method: "cash", note: "", allocations: [share] });
  for (const id of ["c1", "c2"]) {
    give(id);
    // Payment and discount together cover the 700, so whoever receives the invoice owes nothing,
    // and the one who gives it up gains no credit. The receipt changes hands with it.
    assert.deepEqual([reza, sara].map(Accounting.quickCustomerNet), [0, 0]);
    assert.equal(AppDB.list("payments")[0]!.customerId, id);
  }

  // it was nobody's after all
  const shown = () => {
    const { paidAmount, settledDiscount, status } = stored<Invoice[]>("savedInvoices")[0]!;
    return [paidAmount, settledDiscount, status, ...[reza, sara].map(Accounting.quickCustomerNet)];
  };
  // Back with nobody, the invoice still has its booked payment, so its state comes from the ledger
  // and remains settled. Removing the receipt then takes away the 200 forgiven with it as well.
  give("");
  assert.deepEqual(shown(), [500, 200, "paid_discount", 0, 0]);
  removePayment(AppDB.list("payments")[0]!);
  assert.deepEqual(shown(), [0, 0, "unpaid", 0, 0]);
});

test("what a deleted customer has paid is not asked for again", () => {
  open({ jobs: [job("j", 800)], savedInvoices: [invoice("i", 700)] });
  Accounting.recordPayment("c1", { amount: 800, jobId: "j" });
  Accounting.recordPayment("c1", { amount: 700, invoiceId: "i" });
  AppTrash.softDeleteCustomer(reza);
  // The customer's ledger is out of use while he is in the trash, but his job and invoice remain.
  // A sync that judged them by his active rows alone would mark both as unpaid.
  Accounting.syncAllPaidFlags();
  assert.equal(stored<Job[]>("jobs")[0]!.payStatus, "paid");
  assert.equal(stored<Invoice[]>("savedInvoices")[0]!.status, "paid");
});

test("a tip made out of credit goes with the receipt that it came from", () => {
  open({ payments: [] });
  for (const [id, amount] of [
    ["p", 100],
    ["q", 200],
  ] as const) {
    AppDB.setSync("payments", [
      ...AppDB.list("payments"),
      { id, customerId: "c1", amount, date: "", ledgerId: `led_${id}` },
    ]);
    Accounting.recordPayment("c1", { id: `led_${id}`, paymentId: id, amount });
  }
  // Without an amount the whole credit is converted, 100 + 200. The tips must stay tied to their
  // payments, since deleting the second receipt has to take exactly 200 of them.
  assert.equal(Accounting.convertCreditToTip("c1"), 300);
  AppTrash.softDeletePayment(AppDB.findById("payments", "q"));
  assert.equal(Accounting.calcCustomerFinance(reza).bonusTotal, 100);
});

test("an invoice that loses its customer takes along what was paid on it alone", () => {
  // In the first case the receipt is for this invoice alone and leaves with it. In the second it
  // also pays invoice k, so it stays whole with the customer: 100 - 700 = -600, and the invoice is
  // unpaid.
  for (const [more, left] of [
    [0, [0, 600, "paid"]],
    [100, [-600, 0, "unpaid"]],
  ] as const) {
    open({ savedInvoices: [invoice("i", 600), invoice("k", 100)], payments: [] });
    const allocations = [shareOf("invoice", "i", 600, 600), shareOf("invoice", "k", 100, more)];
    Accounting.recordPayment("c1", {
      amount: 600 + more,
      allocations: more ? allocations : [allocations[0]!],
    });
    const nobodys = { ...AppDB.findById("savedInvoices", "i")!, customerId: "", customerIds: [] };
    Accounting.saveInvoice(nobodys);
    const { paidAmount, status } = stored<Invoice[]>("savedInvoices")[0]!;
    // In the first case invoice k was not paid and leaves a debt of 100. Subtracting it makes the
    // expected zero mean that nothing else remains in the account.
    assert.deepEqual([Accounting.quickCustomerNet(reza) + (more ? 0 : -100), paidAmount, status], left);
  }
});

test("a job's amount put right keeps what was forgiven on it, and the credit that paid for the mistake", () => {
  open({ jobs: [job("j", 400)], savedInvoices: [], payments: [], ledger: [] });
  const share = {
    type: "job",
    refId: "j",
    amount: 200,
    settlement: "discount",
    discountAmount: 200,
  } as const;
  const receipt = { customerId: "c1", date: "2025-02-01", method: "cash", note: "" };
  // The job is settled with 200 paid and 200 forgiven, so the second receipt of 500 names no
  // document and is pure credit, hence the net of -500.
  savePayment({ ...receipt, amount: 200, allocations: [share] });
  savePayment({ ...receipt, amount: 500, allocations: [] });
  const standing = () => {
    const { net, discount } = Accounting.calcCustomerFinance(reza);
    return [net, discount, lines()];
  };
  const before = standing();
  assert.equal(before[0], -500);
  // At 4000 the job has room for the free 500 too. Back at 400 that money must be released again
  // and the discount must still count, so net, discount and lines are compared together.
  for (const amount of [4000, 400]) changeJob("j", (one) => void (one.amount = amount));
  assert.deepEqual(standing(), before);
});

test("an invoice linked to another job takes its share off the account that the first job went to", () => {
  open({
    customers: [reza, { id: "c2", name: "سارا" }],
    jobs: [job("j", 500), job("k", 300, { customerId: "" })],
    savedInvoices: [invoice("i", 400, { customerId: "anon" })],
  });
  Accounting.linkInvoiceByChoice("i", "j", "add");
  // The invoice lies inside the job's amount, so the move takes 500 + 400 = 900 to the new
  // customer.
  changeJob("j", (one) => void (one.customerId = "c2"));
  assert.equal(Accounting.quickCustomerNet({ id: "c2" }), 900);
  // The new job belongs to nobody, so the account that changes is the one of the job left behind.
  // Its amount must fall to 500, and the charge of c2 must be booked anew with it.
  Accounting.linkInvoiceToJob("i", "k");
  assert.equal(Accounting.quickCustomerNet({ id: "c2" }), 500);
});
