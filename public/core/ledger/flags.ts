import { invoiceWorth } from "../../common/currency.ts";
import { ANON, idText, isRealCustomer } from "../../common/ids.ts";
import { amountOf } from "../../common/money.ts";
import { payStateOf } from "../../common/pay-state.ts";
import type { PayStatus } from "../../common/records.ts";
import { jobEffectivePaid, paidOnInvoice } from "./debt.ts";
import { invoiceOwner, invoicesForCustomer, jobsForCustomer } from "./documents.ts";
import { allRowsOf, change } from "./entries.ts";
import { documentsNamed } from "./paid.ts";
import { type Key, records, touchRecord } from "./store.ts";
import { refKey } from "./values.ts";

/** What invoices and jobs themselves say of how far they are paid: written by the ledger. */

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
