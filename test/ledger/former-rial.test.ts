/*
 * Checks how old records, in which rial invoices were charged and paid in their own number, are
 * converted to payments in toman, a tenth of that number. A builder sets up such a store with
 * invoices in differing situations. One test reads it after conversion and feeds the result back
 * as old data; the other starts with an invoice and its payments in the trash and restores them.
 * Both expect a debt of 2,200,000, so a changed amount in the builder has to be carried into the
 * expectations.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type {
  Customer,
  Invoice,
  Job,
  LedgerEntry,
  Payment,
  PaymentAllocation,
} from "../../public/common/records.ts";
import { AppDB } from "../../public/core/db.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { seed, stored } from "../store.ts";

const reza = { id: "c1", name: "رضا" } as Customer;
/**
 * The type hangs on the literal id "job"; a share for the job "owed" would come out as an invoice
 * share.
 */
const share = (refId: string, amount: number, more = {}): PaymentAllocation => ({
  type: refId === "job" ? "job" : "invoice",
  ...{ refId, amount, ...more },
});
const invoice = (id: string, total: number, more: Partial<Invoice> = {}): Invoice => ({
  ...{ id, total, customerId: "c1", date: "2025-01-01", currency: "ریال", builder: "nostalgic" },
  ...more,
});
const receipt = (
  id: string,
  amount: number,
  allocations: PaymentAllocation[],
  tipAmount?: number,
): Payment => ({
  ...{ id, customerId: "c1", date: "2025-01-02", ledgerId: `led_${id}` },
  ...{ amount, allocations, tipAmount },
});

/** As an earlier version left it: each rial invoice is charged, and paid, in its own number. */
function formerStore() {
  const inJob = { jobId: "job", linkedJobId: "job", jobAmountApplied: true, jobAmountMode: "add" as const };
  const savedInvoices = [
    invoice("parts", 25_000_005),
    invoice("inJob", 1_000_000, { ...inJob, mergedWithJob: true, _lastAppliedTotal: 1_000_000 }),
    invoice("toman", 5_000_000),
    invoice("tip", 3_000_000),
    invoice("forgiven", 4_000_000),
  ];
  // The first job's 1,700,000 already contains the linked invoice's 1,000,000; the other 700,000
  // is its own.
  const jobs = [
    { id: "job", customerId: "c1", title: "", amount: 1_700_000 },
    { id: "owed", customerId: "c1", title: "", amount: 2_000_000 },
  ] as Job[];
  const payments = [
    receipt("p1", 10_000_000, [share("parts", 10_000_000)]),
    receipt("p2", 15_000_005, [share("parts", 15_000_005)]),
    receipt("p3", 1_700_000, [share("inJob", 1_000_000), share("job", 700_000)]),
    receipt("p4", 300_000, [share("toman", 300_000)]),
    receipt("p5", 3_500_000, [share("tip", 3_000_000)], 500_000),
    receipt("p6", 3_000_000, [share("forgiven", 3_000_000)]),
  ];
  // Ids are made of type and amount, so two rows of one type need different amounts unless an id
  // is passed in, as payment rows do to match their receipt's ledgerId.
  const row = (type: LedgerEntry["type"], amount: number, more: Partial<LedgerEntry>) =>
    ({ id: `${type}${amount}`, customerId: "c1", date: "2025-01-02", type, amount, ...more }) as LedgerEntry;
  // An invoice tied to a job gets no charge row, since the job's row includes its total and a
  // second row would count the 1,000,000 twice.
  const charges = [
    ...savedInvoices
      .filter(({ jobId }) => !jobId)
      .map(({ id, total = 0 }) => row("charge", total, { refType: "invoice", refId: id })),
    ...jobs.map(({ id, amount = 0 }) => row("charge", amount, { refType: "job", refId: id })),
  ];
  // The tip is left out here: p5 enters as 3,000,000 and its 500,000 stands in a bonus row.
  const paid = payments.map(({ id, amount, tipAmount = 0, allocations }) =>
    row("payment", amount - tipAmount, { id: `led_${id}`, paymentId: id, allocations }),
  );
  const rest = [
    row("bonus", 500_000, { paymentId: "p5" }),
    row("discount", 1_000_000, { refType: "invoice", refId: "forgiven" }),
  ];
  const ledger = [...charges, ...paid, ...rest];
  return { customers: [reza], savedInvoices, jobs, payments, ledger, ledgerVersion: "3" };
}

test("what was paid on a rial invoice in its own number is a tenth, once, and pays nothing else", () => {
  const standing = () => ({
    owed: Accounting.calcCustomerFinance(reza).net,
    jobs: stored<Job[]>("jobs").map(({ amount }) => amount),
    invoices: stored<Invoice[]>("savedInvoices").map(({ total, paidAmount }) => [total, paidAmount]),
    receipts: stored<Payment[]>("payments").map(({ amount, tipAmount = 0 }) => [amount, tipAmount]),
  });
  // The debt is the unpaid job plus 200,000 on the invoice of 5,000,000 rial, which is 500,000
  // toman with 300,000 paid. The linked job becomes 700,000 + 100,000. Halves round up, so
  // 15,000,005 turns into 1,500,001, while invoice totals keep their rial number.
  const expected = {
    owed: 2_000_000 + 200_000,
    jobs: [800_000, 2_000_000],
    invoices: [
      [25_000_005, 2_500_001],
      [1_000_000, 100_000],
      // paid in toman all along
      [5_000_000, 300_000],
      [3_000_000, 300_000],
      [4_000_000, 300_000],
    ],
    receipts: [
      [1_000_000, 0],
      [1_500_001, 0],
      [800_000, 0],
      [300_000, 0],
      [350_000, 50_000],
      [300_000, 0],
    ],
  };
  seed(formerStore());
  assert.deepEqual(standing(), expected);
  // The converted records go back in under the old version mark. Taking a tenth again would shrink
  // the 2,500,001 paid to about 250,000, so equal figures show that it is taken once.
  const keys = ["customers", "savedInvoices", "jobs", "payments", "ledger"];
  // another phone takes these records as an older one's
  seed({ ...Object.fromEntries(keys.map((key) => [key, stored(key)])), ledgerVersion: "3" });
  Accounting.settleAccounts("c1");
  assert.deepEqual(standing(), expected);
});

test("so does what comes out of the trash into which an earlier version had put it", () => {
  const { savedInvoices, payments, ledger, ...rest } = formerStore();
  // Relies on "parts" being first in the builder's list.
  const [invoice, ...others] = savedInvoices;
  const ofInvoice = (one: Payment) => one.allocations?.[0]?.refId === "parts";
  // Payment rows carry no refId, so they are found through their payment. Looking at the first
  // allocation is enough because p1 and p2 have just one.
  const isGone = (row: LedgerEntry) =>
    row.refId === "parts" || payments.some((one) => ofInvoice(one) && one.id === row.paymentId);
  const after = (row: LedgerEntry) => ({ ...row, voided: true });
  // Ledger rows stay in the store but voided, while the payments are gone, hence null. The seed
  // below has to match this after side.
  const changes = {
    ledger: ledger.filter(isGone).map((before) => ({ before, after: after(before) })),
    payments: payments.filter(ofInvoice).map((before) => ({ before, after: null })),
  };
  seed({
    ...{ ...rest, savedInvoices: others, payments: payments.filter((one) => !ofInvoice(one)) },
    ledger: ledger.map((row) => (isGone(row) ? after(row) : row)),
    appTrash: [{ id: "t", type: "invoice", refId: "parts", payload: { invoice, changes } }],
  });
  assert.equal(Accounting.calcCustomerFinance(reza).net, 2_200_000);
  assert.ok(AppTrash.restore("t"));
  // "parts" was paid in full, so neither its absence nor its return moves the debt. The paid
  // amount shows that the restored payments were converted too: 1,000,000 + 1,500,001.
  assert.equal(Accounting.calcCustomerFinance(reza).net, 2_200_000);
  assert.equal(Accounting.invoicePaidAmount(AppDB.findById("savedInvoices", "parts")), 2_500_001);
});
