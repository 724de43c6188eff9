import { invoiceWorth } from "../../common/currency.ts";
import { idText } from "../../common/ids.ts";
import type { Invoice, Job } from "../../common/records.ts";
import {
  findInvoice,
  findJob,
  invoiceCoveredByJob,
  invoiceOwner,
  invoicesUnderJob,
  jobEffectiveChargeAmount,
  linkedJobId,
  newestFor,
  olderThan,
} from "./documents.ts";
import type { Paid } from "./entries.ts";
import { paidOnRef } from "./paid.ts";
import { refKey } from "./values.ts";

/** Which debt a document belongs to: its own, or its job's, which is one with those of the invoices under it. */

export interface Debt extends Paid {
  /** The document that charges it, and all whose money pays it. */
  key: string;
  documents: ReadonlySet<string>;
  charged: number;
  /** How much money it has room for, before anything is forgiven. A job without an amount takes any deposit. */
  room: number;
}

/** Null for a document that is gone. */
export function debtOf(type: unknown, id: unknown): Debt | null {
  const invoice = type === "invoice" ? findInvoice(id) : undefined;
  const job = type === "job" ? findJob(id) : undefined;
  return invoice ? debtBehind(invoice) : job ? debtOfJob(job) : null;
}

/** An invoice is billed under its job, or with the newest one for the same work. */
function debtBehind(invoice: Invoice): Debt {
  const job = invoiceCoveredByJob(invoice) && findJob(linkedJobId(invoice));
  return job ? debtOfJob(job) : debtOfInvoice(newestFor(invoice));
}

function debtOfJob(job: Job): Debt {
  const billed = invoicesUnderJob(job).filter(invoiceCoveredByJob);
  const charged = jobEffectiveChargeAmount(job);
  const sums = paidOnAll(job, billed);
  const isOpen = !charged && job.status !== "cancelled";
  return {
    key: refKey("job", job.id),
    documents: keysOf(job, billed),
    charged,
    ...sums,
    room: isOpen ? Number.POSITIVE_INFINITY : Math.max(0, charged - sums.paid),
  };
}

function debtOfInvoice(invoice: Invoice): Debt {
  const charged = invoiceWorth(invoice);
  const billed = [invoice, ...olderThan(invoice)];
  const documents = new Set(billed.map(({ id }) => refKey("invoice", id)));
  const sums = withPaidOn({ paid: 0, discount: 0 }, billed);
  const key = refKey("invoice", invoice.id);
  return { key, documents, charged, ...sums, room: Math.max(0, charged - sums.paid) };
}

const keysOf = (job: Job, invoices: readonly Invoice[]): Set<string> =>
  new Set([refKey("job", job.id), ...invoices.map((invoice) => refKey("invoice", invoice.id))]);

const paidOnAll = (job: Job, invoices: readonly Invoice[]): Paid =>
  withPaidOn(paidOnRef(job.customerId, "job", job.id), invoices);

function withPaidOn(total: Paid, invoices: readonly Invoice[]): Paid {
  for (const invoice of invoices) {
    const { paid, discount } = paidOnRef(invoiceOwner(invoice), "invoice", invoice.id);
    total.paid += paid;
    total.discount += discount;
  }
  return total;
}

/** A job and the invoices that are paid under it, also while it is cancelled and they are charged on their own. */
export function documentsOfJob(jobId: string): Set<string> {
  const job = findJob(jobId);
  return job ? keysOf(job, invoicesUnderJob(job)) : new Set([refKey("job", jobId)]);
}

/** What came in on a job and on the invoices that are paid under it. */
export function jobEffectivePaid(customerId: unknown, jobId: unknown): Paid {
  if (!idText(jobId)) return { paid: 0, discount: 0 };
  const job = findJob(jobId);
  return job ? paidOnAll(job, invoicesUnderJob(job)) : paidOnRef(customerId, "job", jobId);
}

/**
 * What is paid and forgiven on an invoice. Never more is left of it than of the debt that it is part of: what came in on
 * the job itself, such as a deposit taken before the invoice was written, or beyond the worth of another of its invoices,
 * is not to be paid again. Nor is more paid on it than it is worth: that went to the job.
 */
export function paidOnInvoice(invoice: Invoice): Paid {
  const booked = paidOnRef(invoiceOwner(invoice), "invoice", invoice.id);
  const whole = debtBehind(invoice);
  if (whole.key === refKey("invoice", invoice.id) && whole.documents.size === 1) return booked;

  const total = invoiceWorth(invoice);
  const left = (charged: number, sums: Paid) => Math.max(0, charged - sums.paid - sums.discount);
  const paid = Math.min(total, booked.paid);
  const discount = Math.min(total - paid, booked.discount);
  const settled = Math.max(0, left(total, booked) - left(whole.charged, whole));
  const money = Math.min(settled, whole.paid - paid);
  // a job that came to cost less than the invoice has forgiven the difference once it is settled
  const forgiven = left(whole.charged, whole) ? whole.discount - discount : settled;
  return { paid: paid + money, discount: discount + Math.min(settled - money, forgiven) };
}

/** What its customer can still be asked for: less than the invoice says where its job has come to cost less. */
export function dueOnInvoice(invoice: Invoice): number {
  const debt = debtOf("invoice", invoice.id);
  return debt ? Math.max(0, debt.charged - debt.paid - debt.discount) : invoiceWorth(invoice);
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
