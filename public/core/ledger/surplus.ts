import { TOLERANCE } from "../../common/money.ts";
import type { LedgerEntry, PaymentAllocation } from "../../common/records.ts";
import {
  invoiceCharge,
  invoiceCoveredByJob,
  invoicesForCustomer,
  invoicesUnderJob,
  jobEffectiveChargeAmount,
  jobsForCustomer,
} from "./documents.ts";
import { activeLedger, changed, type Paid } from "./entries.ts";
import { jobEffectivePaid, paidOnRef } from "./paid.ts";
import { UNBOUND } from "./spread.ts";
import { refKey, sum } from "./values.ts";

/**
 * What was paid on a document beyond what it charges now, because its amount fell or the job was cancelled, is the
 * customer's free credit again.
 */
export function releaseSurplus(customerId: string): void {
  const customer = { id: customerId };
  for (const job of jobsForCustomer(customer)) {
    const charged = jobEffectiveChargeAmount(job);
    const own = refKey("job", job.id);
    if (charged > 0) {
      const billed = invoicesUnderJob(job).map((invoice) => refKey("invoice", invoice.id));
      release(customerId, [own, ...billed], charged, jobEffectivePaid(customerId, job.id));
    } else if (job.status === "cancelled") {
      // on one without an amount a deposit waits
      release(customerId, [own], 0, paidOnRef(customerId, "job", job.id));
    }
  }
  for (const invoice of invoicesForCustomer(customer)) {
    if (invoiceCoveredByJob(invoice)) continue;
    const sums = paidOnRef(customerId, "invoice", invoice.id);
    release(customerId, [refKey("invoice", invoice.id)], invoiceCharge(invoice), sums);
  }
}

function release(customerId: string, documents: string[], charged: number, { paid, discount }: Paid): void {
  let surplus = Math.min(paid, paid + discount - charged);
  if (surplus <= TOLERANCE) return;
  const newestFirst = activeLedger(customerId)
    .filter((row) => row.type === "payment")
    .reverse();
  for (const document of documents) {
    for (const row of newestFirst) {
      const before = sharesIn(row);
      const allocations = before.flatMap((share) => {
        const cut = refKey(share.type, share.refId) === document ? Math.min(surplus, share.amount) : 0;
        surplus -= cut;
        const amount = share.amount - cut;
        return cut ? (amount > TOLERANCE ? [{ ...share, amount }] : []) : [share];
      });
      if (sum(allocations, (share) => share.amount) === sum(before, (share) => share.amount)) continue;
      Object.assign(row, { allocations }, allocations.length ? {} : UNBOUND);
      changed(row);
    }
  }
}

/** The shares of a payment; one without any belongs whole to the document it names. */
function sharesIn(row: LedgerEntry): PaymentAllocation[] {
  if (row.allocations?.length) return row.allocations;
  const refId = row.refId ?? row.invoiceId ?? row.jobId;
  const type = row.refType === "job" || !(row.refId ?? row.invoiceId) ? "job" : "invoice";
  return refId ? [{ type, refId, amount: row.amount }] : [];
}
