/*
 * Runs the money rules of jobs directly against a seeded store, with no page involved. Each
 * scenario calls start, which replaces the store and builds the ledger charges of one customer. It
 * then pays, edits, links, forgives or deletes, and reads the outcome back from the store through
 * summary, owed and listed. The helpers look up the job with id "j" on each call, so a scenario
 * that uses them must have put such a job into the store first.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Customer, Invoice, Job, LedgerEntry, Payment } from "../../public/common/records.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { forgiveRemainder, linkInvoice, storeJobPayment } from "../../public/core/jobs/job-money.ts";
import { jobPayState, jobPaySummary } from "../../public/core/jobs/pay-state.ts";
import { findJob, isByContract } from "../../public/core/jobs/record.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import { paymentsOfJob, removePayment, savePayment } from "../../public/core/ledger/receipts.ts";
import { shareOf } from "../../public/core/ledger/share-out.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { phone, seed, stored } from "../store.ts";

const reza = { id: "reza", name: "رضا", phone: "0912" };
/**
 * The given fields are spread last, so a case can override the defaults, customerId included.
 */
const job = (amount: number, fields: Partial<Job> = {}): Job => ({
  id: "j",
  title: "سیم کشی",
  customerId: "reza",
  amount,
  scheduledAt: "2025-06-01",
  ...fields,
});
const bill = (id: string, total: number, fields: Partial<Invoice> = {}): Invoice => ({
  id,
  total,
  customerId: "reza",
  date: "2025-06-02",
  ...fields,
});
/**
 * Marks an invoice as part of the job. Its total is then not charged on top: a job of 1000 with a
 * linked invoice of 300 makes the customer owe 1000, not 1300.
 */
const linked = { jobId: "j", linkedJobId: "j" };
/**
 * The passed lists replace the empty defaults. The charges are synced after seeding because the
 * ledger starts empty, and just for reza, so a job under another customerId gets no charge here.
 */
const start = (records: Record<string, unknown>) => {
  seed({
    customers: [reza],
    jobs: [],
    savedInvoices: [],
    payments: [],
    ledger: [],
    ledgerVersion: "3",
    ...records,
  });
  Accounting.syncChargesFromDocuments(reza);
};
const entry = (amount: number) => ({ amount, date: "2025-06-10", method: "cash", note: "" });
/**
 * Gives back what the job did not need of the amount, or null when the payment was refused. The
 * job is fetched anew because earlier calls may have stored a changed one.
 */
const pay = (amount: number, edited?: Payment) => storeJobPayment(findJob("j")!, entry(amount), edited);
/**
 * Positive is what the customer still owes, negative is his credit.
 */
const owed = (id = "reza") => Accounting.quickCustomerNet({ id });
/**
 * The order matters, as tests pick by index: 0 total, 1 paid, 2 discount, 3 remain, 4 state.
 */
const summary = () => {
  const { total, paid, discount, remain, state } = jobPaySummary(findJob("j")!);
  return [total, paid, discount, remain, state];
};
/**
 * Goes by the job's present customerId, which a payment or a linked invoice can change.
 */
const listed = () => paymentsOfJob("j", findJob("j")!.customerId);

test("what a job is worth, in its profile and in the list", async (t) => {
  // The last three columns are the total, the state in the summary and the state from jobPayState.
  // The two states are kept apart because they differ: a contract without charges is "unpaid" in
  // the first and "none" in the second, a cancelled job the other way round.
  const cases: [string, Job, Invoice[], number, string, string][] = [
    ["a larger invoice", job(1000), [bill("a", 1200, linked)], 1200, "unpaid", "unpaid"],
    ["by contract, nothing charged", job(0, { contractPrice: true }), [], 0, "unpaid", "none"],
    ["cancelled", job(500, { status: "cancelled" }), [], 0, "none", "unpaid"],
    ["no amount", job(0), [], 0, "none", "none"],
  ];
  for (const [name, one, savedInvoices, total, inProfile, inList] of cases) {
    await t.test(name, () => {
      start({ jobs: [one], savedInvoices });
      assert.deepEqual([summary()[0], summary()[4], jobPayState(findJob("j")!)], [total, inProfile, inList]);
    });
  }
});

test("a job takes what it needs of a payment; a deposit on one without an amount stays on it", () => {
  start({ jobs: [job(1000)], savedInvoices: [bill("a", 300, linked)] });
  assert.equal(pay(400), 0);
  // 600 of the 1000 is still open after the first 400, so 400 comes back as surplus.
  assert.equal(pay(1000), 400);
  assert.deepEqual(summary(), [1000, 1000, 0, 0, "paid"]);
  // He paid 1400 on a charge of 1000, hence 400 credit. The linked invoice counts as paid along
  // with its job.
  assert.deepEqual([owed(), stored<Invoice[]>("savedInvoices")[0]?.status], [-400, "paid"]);

  start({ jobs: [job(0)] });
  assert.equal(pay(400), 0);
  // The 400 was taken while the job had no amount. It must still be on the job once there is one,
  // leaving 600. The void keeps the callback from returning the assigned number.
  changeJob("j", (changed) => void (changed.amount = 1000));
  assert.deepEqual(summary(), [1000, 400, 0, 600, "partial"]);
});

test("money on a job or an invoice of a customer in the trash brings him back", () => {
  // shareOf takes the kind, the id, the document's total and then the share: 300 of an invoice of
  // 1000.
  const payBill = () =>
    savePayment({ ...entry(300), customerId: "reza", allocations: [shareOf("invoice", "a", 1000, 300)] });
  for (const take of [() => pay(300), payBill]) {
    start({ jobs: [job(1000)], savedInvoices: [bill("a", 1000)] });
    AppTrash.softDeleteCustomer(AppDB.list("customers")[0]);
    take();
    // Two documents of 1000 less the 300 paid make 1700, whichever of them took the money. The
    // trash must be empty again, or he would exist twice.
    assert.deepEqual([stored("customers"), owed(), stored("appTrash")], [[reza], 1700, []]);
  }
});

test("money on the job of a customer deleted for good goes on with what he had paid", () => {
  // Once he is simply gone, once he was entered again under a new id with the same name and phone.
  for (const entered of [[], [{ ...reza, id: "again" }]]) {
    start({ jobs: [job(1000, { guestName: "رضا", guestPhone: "0912" })], savedInvoices: [bill("a", 500)] });
    pay(300);
    // The soft delete returns the trash entry, and it is that entry's id that hardRemove needs.
    AppTrash.hardRemove(AppTrash.softDeleteCustomer(AppDB.list("customers")[0])!.id);
    AppDB.put("customers", entered);
    // The 300 paid earlier still counts on the job although its customer no longer exists.
    assert.equal(summary()[3], 700);
    assert.equal(pay(700), 0);
    const [customer, ...others] = stored<Customer[]>("customers");
    const { id, name, phone } = customer!;
    // Without a new entry he returns under his old id. With one, the job goes to that entry and no
    // second customer appears.
    assert.deepEqual({ id, name, phone }, entered[0] ?? reza);
    assert.deepEqual([owed(id), summary()[4], others], [500, "paid", []], "he owes the invoice");
  }
});

test("a job without an amount charges its invoices, and no more than a contract", () => {
  start({ jobs: [job(700)], savedInvoices: [bill("a", 1000)] });
  // "add" raises the job's amount by the invoice: 700 + 1000 = 1700, all charged through the job.
  assert.ok(linkInvoice(findJob("j")!, "a", "add"));
  assert.equal(owed(), 1700);
  // With the amount emptied, the total falls back to the linked invoice's 1000. The second round
  // also marks the job as by contract, which must not change that.
  for (const emptied of [{ amount: 0 }, { amount: 0, contractPrice: true }]) {
    changeJob("j", (changed) => void Object.assign(changed, emptied));
    assert.deepEqual([owed(), summary()[0]], [1000, 1000]);
  }
  // Taking over the invoice's total as the amount also ends the contract price.
  linkInvoice(findJob("j")!, "a", "replace");
  assert.deepEqual([findJob("j")!.amount, isByContract(findJob("j")!)], [1000, false]);
});

test("the first payment gives a job without a customer one, and a refused one gives nothing", () => {
  start({ jobs: [job(1000, { customerId: "anon", guestName: "سارا", guestPhone: "0935" })] });
  // The raw stored texts are compared, so a partly written or merely reordered record would show
  // too.
  const before = ["customers", "jobs", "payments", "ledger"].map((key) => phone.getItem(key));
  // Leaves room for 500 more, too little for the customer, job, payment and ledger together. All
  // four must then stay as they were.
  phone.limit = phone.size() + 500;
  assert.equal(pay(1000), null);
  assert.deepEqual(
    ["customers", "jobs", "payments", "ledger"].map((key) => phone.getItem(key)),
    before,
  );
  phone.limit = 5_000_000;
  assert.equal(pay(1000), 0);
  // Index 0 is the seeded reza, so the customer made from the job's guest fields comes second.
  const sara = stored<Customer[]>("customers")[1]!;
  assert.deepEqual([sara.name, findJob("j")?.customerId, owed(sara.id)], ["سارا", sara.id, 0]);
});

test("a changed payment keeps what it pays elsewhere, and its tip as long as it is large enough", () => {
  start({ jobs: [job(1000)], savedInvoices: [bill("a", 300, linked), bill("b", 200)] });
  // The 750 splits into 500 for the job, 200 for invoice b and a tip of 50. The charges are 1000 +
  // 200, as invoice a belongs to the job.
  const allocations = [shareOf("job", "j", 1000, 500), shareOf("invoice", "b", 200, 200)];
  savePayment({ ...entry(750), customerId: "reza", tipAmount: 50, allocations });
  // The payment is read again for every edit, since the one before it has changed the stored
  // record.
  const edit = (amount: number) => pay(amount, listed()[0]);
  const other = () => Accounting.paidOnRef("reza", "invoice", "b").paid;

  // 850 less the 200 elsewhere and the tip of 50 leaves 600 for the job.
  assert.equal(edit(850), 0);
  assert.deepEqual([summary()[1], other(), owed()], [600, 200, 400]);
  // 1450 less 250 leaves 1200, of which the job takes 1000.
  assert.equal(edit(1450), 200, "beyond what the job needs");
  assert.deepEqual([summary()[1], other(), owed()], [1000, 200, -200]);
  // Invoice b holds 200 of this payment, so 199 cannot cover it. The edit is refused and the
  // stored amount stays 1450.
  assert.equal(edit(199), null, "less than what is bound elsewhere");
  assert.deepEqual([summary()[1], listed()[0]?.amount], [1000, 1450]);
  // Here the tip gives way: 350 less 200 puts 150 on the job, which also shows as paid on its
  // linked invoice a.
  assert.equal(edit(350), 0);
  assert.deepEqual(
    [summary()[1], owed(), Accounting.paidOnRef("reza", "invoice", "a").paid],
    [150, 850, 150],
  );
  const tip = () => stored<LedgerEntry[]>("ledger").find((row) => row.type === "bonus")?.amount;
  assert.equal(tip(), 0);
  // The tip was set to 0 but not forgotten: at 750 it is 50 again and the job is back at 500.
  assert.equal(edit(750), 0);
  assert.deepEqual([summary()[1], tip()], [500, 50]);
  assert.ok(removePayment(listed()[0]!));
  assert.deepEqual([owed(), listed()], [1200, []]);
});

test("a payment typed too large can be put right, also after its surplus went to other debts", () => {
  start({ jobs: [job(1000), job(700, { id: "other" })], savedInvoices: [bill("a", 250)] });
  pay(4000);
  // Spreads the surplus of 3000 over the other job and the invoice, so every charge line is at 0.
  Accounting.settleAccounts("reza");
  const open = () => Accounting.getChargeLines(reza).map(({ refId, remain }) => [refId, remain]);
  assert.deepEqual(open().flat(), ["j", 0, "other", 0, "a", 0]);
  assert.equal(pay(400, listed()[0]), 0);
  // A payment of 400 can no longer cover the other debts. They open up again in full: 600 + 700 +
  // 250 = 1550.
  assert.deepEqual(open().flat(), ["j", 600, "other", 700, "a", 250]);
  assert.equal(owed(), 1550);
});

test("a payment is corrected on its job", async (t) => {
  await t.test("after the rest was forgiven: that becomes less", () => {
    start({ jobs: [job(1000)] });
    pay(700);
    forgiveRemainder(findJob("j")!);
    // 300 had been forgiven. With 800 paid, 200 is enough to close the job, and the customer must
    // not end up with a credit of 100.
    assert.equal(pay(800, listed()[0]), 0);
    assert.deepEqual([summary(), owed()], [[1000, 800, 200, 0, "paid_discount"], 0]);
  });
  await t.test("with its tip, when the job only got its credit", () => {
    start({ jobs: [job(0)] });
    savePayment({ ...entry(750), customerId: "reza", tipAmount: 50, allocations: [] });
    changeJob("j", (changed) => void (changed.amount = 1000));
    // Saving the same amount again must change nothing. The tip pays no debt, so 1000 less 700
    // leaves 300.
    assert.equal(pay(listed()[0]!.amount, listed()[0]), 0);
    assert.deepEqual([listed()[0]?.amount, owed()], [750, 300]);
  });
});

test("the rest of a job is forgiven once", () => {
  start({ jobs: [job(1000)] });
  pay(700);
  assert.ok(forgiveRemainder(findJob("j")!));
  assert.equal(forgiveRemainder(findJob("j")!), false);
  assert.deepEqual(summary(), [1000, 700, 300, 0, "paid_discount"]);
  assert.equal(owed(), 0);

  const setStatus = (status: Job["status"]) => changeJob("j", (changed) => void (changed.status = status));
  setStatus("cancelled");
  // His payment of 700 stays as credit, while the forgiven 300 drops out until the job is active
  // again.
  assert.equal(owed(), -700, "what was forgiven on a cancelled job is no credit");
  setStatus("todo");
  assert.equal(owed(), 0);
});

test("linking an invoice: the job's amount and the customer's account follow the choice", async (t) => {
  // Each pair is the job's amount and the customer's debt. With "keep" the job stays at 2000 and
  // the invoice's 500 is charged beside it.
  const cases = { add: [2500, 2500], replace: [500, 500], keep: [2000, 2500] } as const;
  for (const [choice, expected] of Object.entries(cases)) {
    await t.test(choice, () => {
      start({ jobs: [job(2000)], savedInvoices: [bill("a", 500)] });
      assert.ok(linkInvoice(findJob("j")!, "a", choice as keyof typeof cases));
      assert.deepEqual([findJob("j")?.amount, owed()], expected);
    });
  }
  await t.test("a job without a customer gets the invoice's", () => {
    start({ jobs: [job(2000, { customerId: "anon", guestName: "آقا" })], savedInvoices: [bill("a", 500)] });
    assert.ok(linkInvoice(findJob("j")!, "a", "add"));
    assert.deepEqual([findJob("j")?.customerId, findJob("j")?.guestName, owed()], ["reza", "رضا", 2500]);
  });
  await t.test("what was paid on nobody's invoice counts for the job's customer", () => {
    start({ jobs: [job(2000)], savedInvoices: [bill("a", 500, { customerId: "" })] });
    // Neither the invoice nor its payment has a customer yet. After linking, the amount is 2500
    // and the 500 counts as paid, leaving 2000.
    savePayment({ ...entry(500), customerId: "", allocations: [shareOf("invoice", "a", 500, 500)] });
    assert.ok(linkInvoice(findJob("j")!, "a", "add"));
    assert.deepEqual([summary()[3], owed()], [2000, 2000]);
  });
});

test("an advance that is corrected from a job it went to is still there when the job is deleted", () => {
  start({});
  savePayment({ ...entry(700), customerId: "reza", allocations: [] });
  AppDB.setSync("jobs", [job(200)]);
  // setSync just stores the list, after the sync in start has already run, so the job's charge is
  // recorded by hand. The advance then shows among the job's payments.
  Accounting.recordChargeForJob(findJob("j")!);
  // Down to 600 and back to 700. The job needs 200 of it, so 500 stays credit, and deleting the
  // job must free those 200 as well.
  for (const amount of [600, 700]) pay(amount, listed()[0]);
  assert.equal(owed(), -500);
  AppTrash.softDeleteJob(findJob("j"));
  assert.deepEqual([owed(), stored<Payment[]>("payments")[0]?.amount], [-700, 700]);
});
