import { invoiceWorth } from "../../common/currency.ts";
import { ANON, idText, isRealCustomer } from "../../common/ids.ts";
import { amountOf } from "../../common/money.ts";
import { payStateOf } from "../../common/pay-state.ts";
import type { Invoice, Job, LedgerEntry, PayStatus } from "../../common/records.ts";
import {
  type DocumentType,
  documentOwner,
  findJob,
  invoiceCoveredByJob,
  invoiceOwner,
  invoicesForCustomer,
  invoicesUnderJob,
  jobEffectiveChargeAmount,
  jobsForCustomer,
  linkedJobId,
} from "./documents.ts";
import { accountOf, allRowsOf, book, change, type Paid } from "./entries.ts";
import { ensureMigrated, ledgerVersion } from "./migration.ts";
import { type Key, records, touchRecord } from "./store.ts";
import { CUSTOMER_DELETED, refKey } from "./values.ts";

/** What has been paid and forgiven on each document, and its mark on invoices and jobs. */

export function paidOnRef(customerId: unknown, refType: DocumentType, refId: unknown): Paid {
  ensureMigrated();
  const account = accountOf(isRealCustomer(customerId) ? customerId : documentOwner(refType, refId));
  const { paid, discount } = paidByDocument(account).get(refKey(refType, refId)) ?? { paid: 0, discount: 0 };
  return { paid, discount };
}

/** One pass over the customer's rows serves all of its documents. */
export function paidByDocument(account: string): Map<string, Paid> {
  const known = book().paid.get(account);
  if (known) return known;
  const result = new Map<string, Paid>();
  const add = (key: string, part: keyof Paid, amount: number) => {
    const sums = result.get(key) ?? { paid: 0, discount: 0 };
    sums[part] += amount;
    result.set(key, sums);
  };
  // what a deleted customer paid is paid: his jobs and invoices stay, and do not ask for it again
  const rows = allRowsOf(account).filter((row) => !row.voided || row.voidReason === CUSTOMER_DELETED);
  for (const row of rows) {
    if (row.type === "discount" && row.refId) {
      add(refKey(row.refType, row.refId), "discount", row.amount);
    }
    if (row.type === "payment") addPayment(row, row.amount);
  }
  if (ledgerVersion() < 2) addUnbookedPayments();
  book().paid.set(account, result);
  return result;

  function addPayment(payment: PaymentLike, amount: number) {
    if (payment.allocations?.length) {
      for (const share of payment.allocations) {
        add(refKey(share.type, share.refId), "paid", share.amount);
      }
    } else {
      for (const key of documentsNamed(payment)) add(key, "paid", amount);
    }
  }

  /** While the migration could not be stored, the older payments count as they are. */
  function addUnbookedPayments() {
    const booked = new Set(
      rows.filter((row) => row.type === "payment").flatMap((row) => [row.paymentId ?? "", row.id]),
    );
    for (const payment of records("payments")) {
      if (booked.has(payment.id)) continue;
      if (payment.customerId && payment.customerId !== account) continue;
      addPayment(payment, Math.max(0, payment.amount - (payment.tipAmount ?? 0)));
    }
  }
}

export type PaymentLike = Partial<
  Pick<LedgerEntry, "allocations" | "refType" | "refId" | "invoiceId" | "jobId">
>;

/** The documents that a payment names outside its shares. */
export function documentsNamed(payment: PaymentLike): Set<string> {
  const keys = new Set<string>();
  if (payment.refType && payment.refId) keys.add(refKey(payment.refType, payment.refId));
  if (payment.invoiceId) keys.add(refKey("invoice", payment.invoiceId));
  if (payment.jobId) keys.add(refKey("job", payment.jobId));
  return keys;
}

/** A job's own payments and those on the invoices that are billed under it. */
export function jobEffectivePaid(customerId: unknown, jobId: unknown): Paid {
  const total = { paid: 0, discount: 0 };
  if (!idText(jobId)) return total;
  const job = findJob(jobId);
  const add = ({ paid, discount }: Paid) => {
    total.paid += paid;
    total.discount += discount;
  };
  add(paidOnRef(customerId, "job", jobId));
  for (const invoice of job ? invoicesUnderJob(job) : []) {
    if (invoice.id) add(paidOnRef(invoiceOwner(invoice), "invoice", invoice.id));
  }
  return total;
}

/**
 * What is paid and forgiven on an invoice. Under a job never more is left of it than of the job: what came in on the
 * job itself, such as a deposit taken before the invoice was written, is not to be paid again.
 */
export function paidOnInvoice(invoice: Invoice): Paid {
  const { paid, discount } = paidOnRef(invoiceOwner(invoice), "invoice", invoice.id);
  const job = invoiceCoveredByJob(invoice) ? findJob(linkedJobId(invoice)) : null;
  if (!job) return { paid, discount };

  const left = (total: number, sums: Paid) => Math.max(0, total - sums.paid - sums.discount);
  const ofJob = left(jobEffectiveChargeAmount(job), jobEffectivePaid(job.customerId, job.id));
  const settled = Math.max(0, left(invoiceWorth(invoice), { paid, discount }) - ofJob);
  const onJob = paidOnRef(job.customerId, "job", job.id);
  const money = Math.min(settled, onJob.paid);
  return { paid: paid + money, discount: discount + Math.min(settled - money, onJob.discount) };
}

export function invoicePaidAmount(invoice?: Invoice | null): number {
  if (!invoice) return 0;
  return paidOnRef(invoiceOwner(invoice), "invoice", invoice.id).paid || (invoice.paidAmount ?? 0);
}

export const jobPaidAmount = (job?: Job | null): number =>
  job ? jobEffectivePaid(job.customerId, job.id).paid : 0;

export function invoiceRemainAmount(customerId: unknown, invoice?: Invoice | null): number {
  if (!invoice) return 0;
  const { paid, discount } = paidOnRef(customerId || invoiceOwner(invoice), "invoice", invoice.id);
  return Math.max(0, invoiceWorth(invoice) - paid - discount);
}

/** As `payStateOf`, of amounts in any form. */
export const payStatusFromAmounts = (total: unknown, paid: unknown, discount: unknown): PayStatus =>
  payStateOf(amountOf(total), amountOf(paid), amountOf(discount));

/** Rewrites the paid amounts and statuses on the customer's invoices, then jobs; on everybody's without an id. */
export const syncInvoicePaidFlags = (customerId?: unknown): boolean =>
  change(() => {
    const invoices = customerId ? invoicesForCustomer({ id: idText(customerId) }) : records("savedInvoices");
    const bookedOn = documentsEverPaid(isRealCustomer(customerId) ? "" : ANON);
    for (const invoice of invoices) {
      const owner = invoiceOwner(invoice);
      const { paid, discount } = paidOnInvoice(invoice);
      // nobody's invoice itself says what was paid on it, unless that was booked
      const ofLedger =
        isRealCustomer(owner) || paid || discount || (owner && bookedOn.has(refKey("invoice", invoice.id)));
      if (!ofLedger) continue;
      const status = payStateOf(invoiceWorth(invoice), paid, discount);
      mark("savedInvoices", invoice, { paidAmount: paid, settledDiscount: discount, status });
    }
    syncJobPaidFlags(customerId);
    return true;
  }, false);

/** The documents that rows of this account name, in whatever state the rows are now. */
const documentsEverPaid = (account: string): Set<string> =>
  new Set(
    allRowsOf(account).flatMap((row) => [
      ...documentsNamed(row),
      ...(row.allocations ?? []).map((share) => refKey(share.type, share.refId)),
    ]),
  );

export const syncAllPaidFlags = syncInvoicePaidFlags;

export const syncJobPaidFlags = (customerId?: unknown): boolean =>
  change(() => {
    const jobs = customerId ? jobsForCustomer({ id: idText(customerId) }) : records("jobs");
    for (const job of jobs) {
      const { paid, discount } = jobEffectivePaid(job.customerId, job.id);
      const payStatus = payStateOf(job.amount ?? 0, paid, discount);
      mark("jobs", job, { paidAmount: paid, settledDiscount: discount, payStatus });
    }
    return true;
  }, false);

function mark<T extends object>(key: Key, record: T, flags: Partial<T>): void {
  // a sum that is missing is none
  const differs = Object.entries(flags).some(([name, value]) => (record[name as keyof T] ?? 0) !== value);
  if (!differs) return;
  touchRecord(key, record);
  Object.assign(record, flags);
}
