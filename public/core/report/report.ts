/*
 * Builds the financial report by passing one Book through three sources in turn: the ledger, then
 * receipts the ledger has no row for, then payments to workers. The order matters, because the
 * second step looks at how many payments the first one found. Invoices and jobs are filtered and
 * totalled beside the book, while customer credit and unpaid wages are balances that the range
 * does not limit. Apart from the report, repairAccounts goes through all customers in small
 * batches to correct their ledgers.
 */
import { invoiceWorth } from "../../common/currency.ts";
import { compare } from "../../common/order.ts";
import type { Customer, Invoice, Job, Worker } from "../../common/records.ts";
import { Accounting } from "../ledger/accounting.ts";
import { dayOf, sum } from "../ledger/values.ts";
import { AppDB } from "../store/db.ts";
import { AppTrash } from "../trash/trash.ts";
import { accountOf } from "../workers/account.ts";
import { loadMoney } from "../workers/payments.ts";
import { payTerms, sumOf } from "../workers/terms.ts";

/** The money of the shop over a range of days, and beside it what the shop owes at this moment. */

export interface ReportCustomerRow {
  /**
   * "_none" in the row that gathers amounts without a customer.
   */
  id: string;
  name: string;
  income: number;
  /**
   * Charges booked in the ledger within the range, unlike the `charge` of the whole report, which
   * is what the shop owes.
   */
  charge: number;
  discount: number;
  bonus: number;
}

export interface ReportDayRow {
  date: string;
  income: number;
  charge: number;
  discount: number;
  bonus: number;
  wage: number;
}

export interface ReportTransaction {
  date: string;
  type: "payment" | "charge" | "discount" | "bonus" | "wage";
  label: string;
  note: string;
  amount: number;
  /**
   * Null for wages, which belong to no customer.
   */
  customerId?: string | null;
}

export interface CustomerCreditDetail {
  id: string;
  name: string;
  amount: number;
}

export interface WorkerOwedDetail {
  id: string;
  name: string;
  earned: number;
  paid: number;
  remain: number;
}

export interface FinancialReport {
  from: string;
  to: string;
  income: number;
  /** What the shop owes; the same as `payable`. */
  charge: number;
  discount: number;
  bonus: number;
  wage: number;
  /**
   * Income less wages. Discounts and bonuses are not taken off.
   */
  netCash: number;
  /**
   * Counts receipts without a ledger row too, since each income added to the book raises it.
   */
  payCount: number;
  customerCredit: number;
  workerOwed: number;
  payable: number;
  customerCreditDetails: CustomerCreditDetail[];
  workerOwedDetails: WorkerOwedDetail[];
  customers: ReportCustomerRow[];
  daily: ReportDayRow[];
  transactions: ReportTransaction[];
  invoices: Invoice[];
  jobs: Job[];
  invCount: number;
  invTotal: number;
  jobCount: number;
  jobTotal: number;
  jobDoneTotal: number;
}

/** `customer` is the id of the one customer to report on, or empty: wages are none of his money. */
export function buildReport(from: string, to: string, customer = ""): FinancialReport {
  // ISO days sort as text, so plain comparison is enough. Both bounds are inclusive and an empty
  // one is open, but a record without a day is never in range, even when both bounds are empty.
  const inRange = (day: string) => !!day && (!from || day >= from) && (!to || day <= to);
  const isWanted = ({ customerId }: { customerId?: string }) => !customer || customerId === customer;
  const workers = AppDB.list("workers").filter(({ id }) => id);
  const customers = AppDB.list("customers").filter(({ id }) => id);

  const book = new Book(new Map(customers.map(({ id, name }) => [id, name])));
  addLedger(book, workers, inRange, isWanted);
  addUnbookedReceipts(book, inRange, isWanted);
  const workerOwedDetails = customer ? [] : addWorkers(book, workers, inRange);

  const invoices = AppDB.list("savedInvoices").filter(
    (invoice) => isWanted(invoice) && inRange(dayOf(invoice.date)),
  );
  // A job belongs to the day it is scheduled for, or to the day it was created if it has none.
  // Cancelled jobs count nowhere.
  const jobs = AppDB.list("jobs").filter(
    (job) =>
      job.status !== "cancelled" && isWanted(job) && inRange(dayOf(job.scheduledAt) || dayOf(job.createdAt)),
  );
  // Runs parallel to `jobs`: the charge at index i is that of the job at index i. jobDoneTotal
  // looks up the status by that index, so neither list may be filtered or sorted alone.
  const charges = jobs.map((job) => Accounting.jobEffectiveChargeAmount(job));
  const customerCreditDetails = creditsOf(customers.filter(({ id }) => !customer || id === customer));

  const customerCredit = sumOf(customerCreditDetails);
  const workerOwed = sum(workerOwedDetails, ({ remain }) => remain);
  const payable = customerCredit + workerOwed;
  // Read only after all three sources have been added, as these are plain numbers copied out of
  // the book.
  const { income, discount, bonus, wage, payCount } = book;
  return {
    ...{ from, to, income, charge: payable, discount, bonus, wage, netCash: income - wage, payCount },
    ...{ customerCredit, workerOwed, payable, customerCreditDetails, workerOwedDetails },
    customers: [...book.customers.values()].sort((a, b) => b.income - a.income),
    daily: [...book.days.values()].sort((a, b) => compare(b.date, a.date)),
    transactions: book.transactions.sort((a, b) => compare(b.date, a.date)),
    ...{ invoices, jobs },
    invCount: invoices.length,
    invTotal: sum(invoices, invoiceWorth),
    jobCount: jobs.length,
    jobTotal: sum(charges, (charge) => charge),
    jobDoneTotal: sum(
      charges.filter((_, i) => jobs[i]?.status === "done"),
      (charge) => charge,
    ),
  };
}

type Sums = Pick<ReportDayRow, "income" | "charge" | "discount" | "bonus">;

/** The sums of the range, gathered entry by entry. */
class Book {
  income = 0;
  discount = 0;
  bonus = 0;
  wage = 0;
  payCount = 0;
  readonly customers = new Map<string, ReportCustomerRow>();
  readonly days = new Map<string, ReportDayRow>();
  readonly transactions: ReportTransaction[] = [];

  constructor(private readonly names: ReadonlyMap<string, string>) {}

  /** Adds to a sum of the range, the day and the customer. What is charged counts only for the latter two. */
  add(kind: keyof Sums, date: string, customerId: string | undefined, amount: number): void {
    // The book has no total for charges. A charge of 100 raises the row of its day and of its
    // customer by 100 and leaves the totals of the range as they were.
    if (kind !== "charge") this[kind] += amount;
    if (kind === "income") this.payCount++;
    this.day(date)[kind] += amount;
    this.customer(customerId || "_none")[kind] += amount;
  }

  /**
   * Makes the row on first use, so only days on which something happened appear in the report.
   * addWorkers calls it directly, because wages have a day but no customer and cannot go through
   * `add`.
   */
  day(date: string): ReportDayRow {
    let row = this.days.get(date);
    if (!row) {
      row = { date, income: 0, charge: 0, discount: 0, bonus: 0, wage: 0 };
      this.days.set(date, row);
    }
    return row;
  }

  private customer(id: string): ReportCustomerRow {
    let row = this.customers.get(id);
    if (!row) {
      row = { id, name: customerName(id, this.names), income: 0, charge: 0, discount: 0, bonus: 0 };
      this.customers.set(id, row);
    }
    return row;
  }
}

/** The name of a customer in the report; "_none" stands for amounts of nobody. */
export const customerName = (id: string, names: ReadonlyMap<string, string>): string =>
  !id || id === "_none" ? "بدون مشتری" : names.get(id) || `مشتری ${id.slice(-6)}`;

type InRange = (day: string) => boolean;
type IsWanted = (record: { customerId?: string }) => boolean;

/**
 * Also the list of ledger types that count: a row of any type without an entry here is skipped.
 * `sum` names the field of the book that the amount goes to.
 */
const ENTRIES = {
  payment: { sum: "income", label: "واریزی" },
  charge: { sum: "charge", label: "بدهی" },
  discount: { sum: "discount", label: "تخفیف" },
  bonus: { sum: "bonus", label: "انعام" },
} as const;
const CHARGE_LABELS: Record<string, string> = { job: "بدهی کار", invoice: "بدهی فاکتور" };

function addLedger(book: Book, workers: readonly Worker[], inRange: InRange, isWanted: IsWanted): void {
  const living = new Set(workers.map(({ id }) => id));
  for (const row of AppDB.list("ledger")) {
    const { type, refType, refId, customerId, note, method } = row;
    // a tip that was put back to nothing has its row still
    if (row.voided || row.amount <= 0 || !Object.hasOwn(ENTRIES, type) || !isWanted(row)) continue;
    const date = dayOf(row.date) || dayOf(row.createdAt);
    // A row names its worker either directly or through its reference; empty means that it
    // concerns none.
    const worker = row.workerId || (refType === "worker" && refId) || "";
    // Rows of a worker who is no longer in the list are left out, so what he left in the ledger
    // does not distort the sums.
    if (!inRange(date) || (worker && !living.has(worker))) continue;
    const entry = ENTRIES[type as keyof typeof ENTRIES];
    const { amount } = row;
    book.add(entry.sum, date, customerId, amount);
    book.transactions.push({
      date,
      type: type as keyof typeof ENTRIES,
      label: (type === "charge" && CHARGE_LABELS[refType ?? ""]) || entry.label,
      note: note || (type === "payment" && method) || "",
      amount,
      customerId,
    });
  }
}

/**
 * Receipts that no row of the ledger was ever made of: those on invoices of nobody, and in a range without any payment
 * those from before the ledger.
 */
function addUnbookedReceipts(book: Book, inRange: InRange, isWanted: IsWanted): void {
  // Fixed before the loop, because `add` raises payCount: tested inside, the first old receipt
  // would shut out all that follow. With a customer chosen, only his payments have been counted by
  // now.
  const withOlder = !book.payCount;
  const receipts = AppDB.list("payments");
  if (!receipts.length) return;
  // Makes "led_12" and "12" the same id, so a receipt and its row match whichever form either of
  // them holds.
  const bare = (id?: string | null) => (id ?? "").replace(/^led_/, "");
  // Voided rows are included on purpose of the match: a receipt whose row was voided is still
  // booked and does not come back as income. Absent ids enter as empty text, which the check of
  // `one` below keeps from matching.
  const booked = new Set(
    AppDB.list("ledger").flatMap(({ id, paymentId, linkedPaymentId }) =>
      [id, paymentId, linkedPaymentId].map(bare),
    ),
  );
  for (const receipt of receipts) {
    const { id, ledgerId, customerId, note } = receipt;
    const date = dayOf(receipt.date) || dayOf(receipt.createdAt);
    const isBooked = [id, ledgerId].some((one) => one && booked.has(bare(one)));
    const isNobodys = !customerId;
    if (isBooked || !isWanted(receipt) || !inRange(date) || !(isNobodys || withOlder)) continue;
    const tip = receipt.tipAmount ?? 0;
    // The tip is part of the receipt's amount and is counted apart: 500 with a tip of 50 gives 450
    // of income and 50 of bonus. A tip above the amount leaves an income of 0, not a negative one.
    const amount = Math.max(0, receipt.amount - tip);
    book.add("income", date, customerId, amount);
    if (tip > 0) book.add("bonus", date, customerId, tip);
    const label = isNobodys ? "واریزی" : "واریزی (قدیمی)";
    book.transactions.push({ date, type: "payment", label, note: note || "", amount, customerId });
  }
}

/** What was paid to workers in the range, and whom wages are owed now. */
function addWorkers(book: Book, workers: readonly Worker[], inRange: InRange): WorkerOwedDetail[] {
  const termsOf = payTerms();
  const owed: WorkerOwedDetail[] = [];
  for (const worker of workers) {
    const name = worker.name || worker.displayName || "نیرو";
    for (const payment of loadMoney("payments", worker.id)) {
      const date = dayOf(payment.date);
      const amount = payment.amount;
      // Skips this payment only; the worker's balance below is worked out whether or not he was
      // paid in the range.
      if (amount <= 0 || !inRange(date)) continue;
      book.wage += amount;
      book.day(date).wage += amount;
      const note = payment.note ? `${name} · ${payment.note}` : name;
      book.transactions.push({ date, type: "wage", label: "پرداخت نیرو", note, amount, customerId: null });
    }
    const { earned, paid, balance } = accountOf(worker, undefined, termsOf(worker));
    // Workers who are settled or have been paid ahead are left out, so an advance to one does not
    // lessen what is owed to another.
    if (balance > 0) owed.push({ id: worker.id, name, earned, paid, remain: balance });
  }
  return owed;
}

/** What customers have paid beyond their debts. */
const creditsOf = (customers: readonly Customer[]): CustomerCreditDetail[] =>
  customers.flatMap((customer) => {
    // A net below zero means that the customer has paid too much: -30 becomes a credit of 30,
    // while a debt of 30 becomes -30 and is dropped.
    const amount = -Accounting.quickCustomerNet(customer);
    return amount > 0 ? [{ id: customer.id, name: customer.name || "مشتری", amount }] : [];
  });

/**
 * Customers per batch: 100 of them are handled as 40, 40 and 20.
 */
const AT_ONCE = 40;

/**
 * Clears away what vanished workers left, and brings the accounts of all customers in line with their documents, some at
 * a time: the screen stays at hand.
 */
export async function repairAccounts(): Promise<void> {
  AppTrash.clean();
  const customers = AppDB.list("customers").filter(({ id }) => id);
  for (let from = 0; from < customers.length; from += AT_ONCE) {
    // Gives the event loop a turn before each batch, so that input and drawing are not held up
    // until the end.
    await new Promise((done) => setTimeout(done));
    // Each batch is a call of its own, since the work inside is synchronous and must not span the
    // pause.
    Accounting.together(() => {
      for (const customer of customers.slice(from, from + AT_ONCE))
        Accounting.autoFixLedgerIfNeeded(customer);
    });
  }
}
