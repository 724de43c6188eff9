import { todayLocal } from "../../common/jalali.ts";
import type { Job, Payment } from "../../common/records.ts";
import { loadSettings, usualTax } from "../invoices/settings.ts";
import { Accounting, type LinkChoice } from "../ledger/accounting.ts";
import { untaxedAmount } from "../ledger/job-amount.ts";
import { editPaymentOnJob, partsOnJob, type Receipt, savePayment } from "../ledger/receipts.ts";
import { AppDB } from "../store/db.ts";
import { changeJob } from "./change.ts";
import { ensureCustomerForJob } from "./job-customer.ts";
import { jobPaySummary } from "./pay-state.ts";
import { customerOf, findJob, hasCustomer } from "./record.ts";

/** What is received on a job, forgiven on it, and charged through its invoices. Each step is stored whole or not at all. */

export type JobPaymentEntry = Pick<Receipt, "amount" | "date" | "method" | "note" | "proofImage">;

/**
 * Takes a payment on a job, or changes one of its payments. Answers how much of it the job did not need, which is now
 * the customer's credit; null when it could not be stored.
 */
export function storeJobPayment(job: Job, entry: JobPaymentEntry, edited?: Payment | null): number | null {
  const ledgerNote = entry.note || `پرداخت کار: ${job.title ?? ""}`;
  return AppDB.atomically(() => {
    if (edited) {
      if (!editPaymentOnJob(edited, job.id, { ...entry, ledgerNote })) return null;
      const { here, elsewhere, tip } = partsOnJob(edited, job.id);
      return entry.amount - here - elsewhere - tip;
    }
    const customerId = ensureCustomerForJob(job);
    if (!customerId) return null;
    const allocations = Accounting.shareForJob(job.id, entry.amount);
    const receipt = { ...entry, customerId, ledgerNote, allocations, forDocument: true } as const;
    const payment = savePayment(receipt, "pay");
    if (!payment) return null;
    // a settled job has no share of it, but takes it along to another customer
    const freed = [{ type: "job", refId: job.id, amount: 0 } as const];
    if (!allocations.length) Accounting.editPaymentEntry(payment.ledgerId, { freed });
    return entry.amount - (allocations[0]?.amount ?? 0);
  });
}

/** Forgives what remains of a job; false when nothing does, or it could not be stored. */
export function forgiveRemainder(job: Job): boolean {
  return AppDB.atomically(() => {
    const customerId = ensureCustomerForJob(job);
    const { remain } = jobPaySummary(findJob(job.id)!);
    if (!customerId || remain <= 0) return false;
    return !!Accounting.recordDiscount(
      customerId,
      remain,
      "job",
      job.id,
      todayLocal(),
      "تخفیف باقیمانده کار",
    );
  });
}

/** What a new invoice bills of the job. */
export const amountToBill = (job: Job): number =>
  usualTax(loadSettings()) > 0 ? untaxedAmount(job) : (job.amount ?? 0);

/** Links an invoice by the user's choice. A job without a customer gets the invoice's. */
export function linkInvoice(job: Job, invoiceId: string, choice: LinkChoice): boolean {
  return AppDB.atomically(() => {
    const invoice = Accounting.linkInvoiceByChoice(invoiceId, job.id, choice);
    if (!invoice) return false;
    const customer = customerOf({ ...job, customerId: Accounting.invoiceOwner(invoice) });
    if (hasCustomer(job) || !customer) return true;
    const { id: customerId, name: guestName, phone: guestPhone } = customer;
    return !!changeJob(
      job.id,
      (changed) => void Object.assign(changed, { customerId, guestName, guestPhone }),
    );
  });
}
