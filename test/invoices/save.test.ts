/*
 * Follows an invoice through saving and checks its effect elsewhere: the customer's balance, the
 * amount of a linked job, the payments, the report and the number counter. The tests seed a fresh
 * store, save, and read back stored records or the balance worked out from them. Saving again
 * under the same id is an edit, so the order of saves within a test matters: each builds on what
 * the one before has left.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { faDigits } from "../../public/common/money.ts";
import type { Invoice, Job, Payment } from "../../public/common/records.ts";
import { classicForm, classicRecord } from "../../public/core/invoices/classic.ts";
import { findInvoice, invoiceForm, invoiceRecord } from "../../public/core/invoices/invoice.ts";
import { jobQuestion, saveInvoice } from "../../public/core/invoices/save.ts";
import { standingOf } from "../../public/core/invoices/standing.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import { invoicePaidDisc, savePayment } from "../../public/core/ledger/receipts.ts";
import { shareOf } from "../../public/core/ledger/share-out.ts";
import { buildReport } from "../../public/core/report/report.ts";
import { InvoiceTemplates } from "../../public/invoices/print/invoice-template.ts";
import { shareText } from "../../public/invoices/print/share-text.ts";
import { addition } from "../../public/sheets/job-amount.ts";
import { alerts, phone, seed, stored } from "../store.ts";

const customers = [
  { id: "reza", name: "رضا" },
  { id: "sara", name: "سارا" },
];
const bill = (more: Partial<Invoice> = {}): Invoice => ({
  id: "inv_1",
  number: 1001,
  customerId: "reza",
  customerIds: ["reza"],
  date: "2025-06-01",
  items: [],
  total: 300_000,
  paidAmount: 0,
  status: "unpaid",
  ...more,
});
const owed = (id: string) => Accounting.quickCustomerNet({ id });
const invoices = () => stored<Invoice[]>("savedInvoices");
const start = (records: Record<string, unknown> = {}) =>
  seed({ customers, jobs: [], savedInvoices: [], payments: [], ledger: [], ...records });

test("an edit that changes the customer settles both accounts", () => {
  start();
  assert.ok(saveInvoice(bill()));
  // The id is the same, so the charge becomes 500,000 and not 800,000.
  assert.ok(saveInvoice(bill({ total: 500_000 })));
  assert.deepEqual([owed("reza"), owed("sara")], [500_000, 0]);
  assert.ok(saveInvoice(bill({ customerId: "sara", customerIds: ["sara"], total: 500_000 })));
  assert.deepEqual([owed("reza"), owed("sara")], [0, 500_000]);
  assert.equal(invoices().length, 1);
});

test("what was paid on an invoice goes with it when it changes hands", () => {
  start();
  saveInvoice(bill());
  const share = { type: "invoice" as const, refId: "inv_1", amount: 100_000, settlement: "partial" as const };
  const payment = { amount: 100_000, date: "2025-06-02", allocations: [share], invoiceId: "inv_1" };
  // The payment exists twice, as a ledger entry and as a stored payment, and the two point at each
  // other by their ids. Both have to follow the invoice to its new customer.
  Accounting.recordPayment("reza", { ...payment, id: "led_p1", paymentId: "p1" });
  phone.setItem(
    "payments",
    JSON.stringify([{ ...payment, id: "p1", customerId: "reza", ledgerId: "led_p1" }]),
  );
  // The payments were written straight to the store, so what Accounting has cached must be dropped
  // before the next save relies on it.
  Accounting.resetFinanceCache();

  saveInvoice(bill({ customerId: "sara", customerIds: ["sara"] }));
  // The invoice is saved with nothing paid, yet the payment of 100,000 still lowers the new
  // customer's debt to 200,000, and the first customer is left without a credit.
  assert.deepEqual([owed("reza"), owed("sara")], [0, 200_000]);
  assert.equal(stored<Payment[]>("payments")[0]?.customerId, "sara");

  // what was paid on an invoice of nobody comes along when its customer is named
  start({
    savedInvoices: [bill({ customerId: "", customerIds: [], paidAmount: 100_000, status: "partial" })],
    payments: [{ ...payment, id: "p1", customerId: "" }],
  });
  saveInvoice(bill({ paidAmount: 100_000 }));
  assert.equal(owed("reza"), 200_000);
  assert.deepEqual([invoices()[0]?.paidAmount, invoices()[0]?.status], [100_000, "partial"]);
  assert.equal(stored<Payment[]>("payments")[0]?.customerId, "reza");
});

test("a linked invoice goes into its job's amount once, however often it is saved", () => {
  const job = { id: "j", customerId: "reza", title: "سیم کشی", amount: 1_500_000 };
  const linked = (total: number) => bill({ jobId: "j", linkedJobId: "j", total });
  const amount = () => Number(stored<Job[]>("jobs")[0]?.amount);
  start({ jobs: [job] });
  assert.equal(jobQuestion(linked(2_000_000))?.amountIfAdd, 3_500_000);
  saveInvoice(linked(2_000_000), "add");
  assert.equal(amount(), 3_500_000);
  // The 2,000,000 added earlier is taken out before the new 2,500,000 goes in, so the offer is
  // 4,000,000 and not 6,000,000.
  assert.equal(jobQuestion(linked(2_500_000))?.amountIfAdd, 4_000_000);
  // The stored record is spread first, so that anything the first save wrote on it comes along and
  // only the fields of the edit replace it.
  saveInvoice({ ...invoices()[0], ...linked(2_500_000) }, "add");
  assert.deepEqual([amount(), owed("reza")], [4_000_000, 4_000_000]);

  start({ jobs: [job] });
  saveInvoice(linked(2_000_000), "keep");
  // Kept apart, the job stays at 1,500,000 and the invoice is charged beside it. With add, as
  // above, the invoice is inside the job's amount and is not charged a second time.
  assert.deepEqual([amount(), owed("reza")], [1_500_000, 3_500_000]);
  assert.equal(jobQuestion(bill({ jobId: "gone" })), null);
  assert.equal(jobQuestion(bill()), null);
});

test("an invoice takes the place of the amount of that job alone whose own line it holds", () => {
  const job = (id: string, amount: number) => ({ id, customerId: "reza", title: id, amount });
  start({ jobs: [job("a", 500_000), job("b", 800_000)] });
  // ofJob ties the line to one job. For that job the proposal is to replace the amount; without
  // the tie, or for the other job, a first link is proposed as an addition.
  const line = { name: "کابل کشی", price: 300_000, unit: "عدد", count: 1, qty: 1, discount: 0, ofJob: "a" };
  const begun = bill({ jobId: "a", items: [line] });
  assert.equal(jobQuestion(begun)?.proposed, "replace");
  assert.equal(jobQuestion({ ...begun, items: [{ ...line, ofJob: undefined }] })?.proposed, "add");
  const saved = saveInvoice(begun, "replace")!;
  assert.equal(jobQuestion({ ...saved, jobId: "b" })?.proposed, "add");
  // cut off and linked again
  Accounting.unlinkInvoiceFromJob(saved.id);
  assert.equal(jobQuestion({ ...invoices()[0]!, jobId: "a" })?.proposed, "replace");
  assert.equal(jobQuestion({ ...invoices()[0]!, jobId: "b" })?.proposed, "add");
  // without the job's line it is known by the amount that it has left there
  assert.equal(jobQuestion({ ...invoices()[0]!, items: [], jobId: "a" })?.proposed, "replace");
});

test("the question adds up, also where a job was priced below its invoices", () => {
  start({ jobs: [{ id: "j", customerId: "reza", title: "سیم کشی", amount: 500_000 }] });
  const linked = bill({ jobId: "j" });
  const sum = () => addition(jobQuestion(linked)!, faDigits);
  assert.equal(sum(), "کار ۵۰۰٬۰۰۰ + فاکتور ۳۰۰٬۰۰۰");
  saveInvoice(linked, "add");
  Accounting.setJobAmount("j", 200_000);
  // The job now stands at 200,000, less than the 300,000 its invoice brought in. Its own part
  // would be below zero, so no sum is shown at all.
  assert.equal(sum(), "");
});

test("a rial invoice of either builder is worth a tenth everywhere outside its own paper", () => {
  const settings = { currency: "ریال", template: "a4_modern" };
  const items = [
    {
      name: "تابلو",
      price: 25_000_000,
      unit: "عدد",
      count: 1,
      qty: 1,
      discount: 0,
      discMode: "fixed" as const,
    },
  ];
  const party = { customerId: "reza", customerName: "رضا", currency: "ریال", items };
  const records = {
    modern: invoiceRecord("inv_1", { ...invoiceForm(bill(party)), dueDays: 0 }, {}),
    classic: classicRecord("inv_1", classicForm(bill(party)), settings),
    "as an Arabic keyboard types it": invoiceRecord(
      "inv_1",
      invoiceForm(bill({ ...party, currency: "ريال" })),
      {},
    ),
    "a word of the user's own": invoiceRecord("inv_1", invoiceForm(bill({ ...party, currency: "واحد" })), {}),
  };
  for (const [builder, record] of Object.entries(records)) {
    const isRial = record.currency !== "واحد";
    // Ten rials make a toman, so 25,000,000 rials are owed as 2,500,000. The Arabic spelling
    // counts as rial too, while a currency word of the user's own is not converted.
    const worth = isRial ? 2_500_000 : 25_000_000;
    start({
      jobs: [{ id: "j", customerId: "reza", title: "سیم کشی", amount: 1_000_000 }],
      invoiceSettings: settings,
    });
    saveInvoice({ ...record, date: "2025-06-01" });
    // the settings of another day change nothing on it
    const paper = () =>
      InvoiceTemplates.render(findInvoice("inv_1")!, { template: "a4_modern" }).replace(/<[^>]*>/g, "");
    assert.match(paper(), new RegExp(`۲۵٬۰۰۰٬۰۰۰ ${record.currency}`), builder);
    assert.match(
      shareText(findInvoice("inv_1")!),
      new RegExp(`مبلغ: ۲۵٬۰۰۰٬۰۰۰ ${record.currency}`),
      builder,
    );
    assert.equal(owed("reza"), worth + 1_000_000, builder);
    assert.equal(standingOf(findInvoice("inv_1")!).remain, worth, builder);

    const pay = (amount: number) => {
      // shareOf is given the worth in toman, the unit of payments, and not the figure on the
      // paper. The payment takes its amount from the returned share, so the two cannot differ.
      const share = shareOf("invoice", "inv_1", worth, amount);
      const { amount: taken } = share;
      savePayment({
        customerId: "reza",
        amount: taken,
        date: "2025-06-02",
        method: "cash",
        note: "",
        allocations: [share],
      });
    };
    pay(500_000);
    assert.match(paper(), /پرداخت جزئی/, builder);
    assert.equal(invoicePaidDisc(findInvoice("inv_1")!).remain, worth - 500_000, builder);
    pay(worth - 500_000);
    assert.match(paper(), /تسویه شده/, builder);
    assert.equal(owed("reza"), 1_000_000, builder);
    const { income, invTotal } = buildReport("2025-06-01", "2025-06-30");
    // Both figures are the invoice alone: income is the two payments together, and the job's
    // 1,000,000 is in neither.
    assert.deepEqual([income, invTotal], [worth, worth], builder);

    saveInvoice({ ...findInvoice("inv_1")!, jobId: "j" }, "add");
    assert.equal(stored<Job[]>("jobs")[0]?.amount, worth + 1_000_000, builder);
  }
});

test("an invoice that a builder saved without a party is nobody's; older ones are found by the name", () => {
  const walkIn = { customerId: "", customerIds: [], customerName: "رضا" };
  start();
  const named = saveInvoice(bill({ builder: "nostalgic" }))!;
  assert.equal(owed("reza"), 300_000);
  saveInvoice({ ...named, ...walkIn });
  assert.equal(owed("reza"), 0);
  saveInvoice(bill({ id: "inv_2", builder: "modern", ...walkIn }));
  assert.equal(owed("reza"), 0);
  // The builder field decides. With it, an empty customer id means nobody, as in the two cases
  // above; without it, the customer is still looked up by the name.
  const older = bill({ id: "inv_3", ...walkIn });
  saveInvoice(older);
  assert.equal(owed("reza"), 300_000);
  // and remain his when a builder saves them
  for (const edit of [
    invoiceRecord("inv_3", invoiceForm(older), {}, older),
    classicRecord("inv_3", classicForm(older), {}, older),
  ]) {
    // The edit may carry a builder, and by the rule above a name alone would then belong to
    // nobody. The customer found by name has to be kept on the edit for the debt to stay his.
    saveInvoice(edit);
    assert.equal(owed("reza"), 300_000, edit.builder);
  }
});

test("the counter follows new invoices, and no edit sets it back", () => {
  start({ invoiceSettings: { nextNum: 1001, bizName: "برق نور" } });
  const next = () => stored<{ nextNum: number }>("invoiceSettings").nextNum;
  saveInvoice(bill());
  assert.deepEqual(stored("invoiceSettings"), { nextNum: 1002, bizName: "برق نور" });
  saveInvoice(bill({ id: "inv_2", number: "الف" }));
  assert.equal(next(), 1003);
  // Inv_2 moved the counter on although its number is a word; the same word on a classic sheet
  // does not. Saving inv_1 again with 1001 is an edit and leaves 1003 in place, and with autoNum
  // off even a new invoice does not count.
  saveInvoice(bill({ id: "inv_3", number: "الف", builder: "nostalgic" }));
  assert.equal(next(), 1003);
  saveInvoice(bill({ number: 1001 }));
  assert.equal(next(), 1003);
  start({ invoiceSettings: { nextNum: 7, autoNum: false } });
  saveInvoice(bill());
  assert.equal(next(), 7);
});

test("on a full store nothing is saved, charged or counted", () => {
  start({ invoiceSettings: { nextNum: 1001 } });
  phone.limit = 700;
  // The note of 900 letters is longer than the limit of 700, so the write has to fail. The save
  // then returns null and warns once, and neither the ledger nor the counter may have moved.
  assert.equal(saveInvoice(bill({ note: "x".repeat(900) })), null);
  assert.deepEqual([invoices(), stored("ledger"), alerts.length], [[], [], 1]);
  assert.deepEqual(stored("invoiceSettings"), { nextNum: 1001 });
});
