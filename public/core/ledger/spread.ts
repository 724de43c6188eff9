import { idText, isRealCustomer } from "../../common/ids.ts";
import { compare } from "../../common/order.ts";
import type { Invoice, PaymentAllocation } from "../../common/records.ts";
import { debtOf, documentsOfJob, invoiceRemainAmount } from "./debt.ts";
import { type DocumentType, findJob, invoiceOwner, invoicesUnderJob } from "./documents.ts";
import type { PaymentLike } from "./paid.ts";
import { shareOut, totalOf } from "./share-out.ts";
import { refKey, sum } from "./values.ts";

/** Which documents a payment pays, and with how much: its shares. */

/** Spreads what is paid on a job over its invoices, oldest first; only the rest stays on the job itself. */
export function expandAllocationsForJobs(
  customerId: unknown,
  allocations?: readonly (PaymentAllocation | null | undefined)[] | null,
): PaymentAllocation[] {
  const taken = new Map<string, number>();
  return (allocations ?? []).flatMap((share) => {
    if (!share) return [];
    return share.type === "job" && share.refId ? spreadOverInvoices(customerId, share, taken) : [share];
  });
}

function spreadOverInvoices(
  customerId: unknown,
  share: PaymentAllocation,
  taken: Map<string, number>,
): PaymentAllocation[] {
  const { refId, remainBefore } = share;
  const invoices = invoicesPaidThrough(refId, customerId);
  const needs = invoices.map(
    (invoice) => invoiceRemainAmount(customerId, invoice) - (taken.get(invoice.id) ?? 0),
  );
  const spread = shareOut(share.amount, needs).flatMap((amount, i): PaymentAllocation[] => {
    if (!amount) return [];
    const { id } = invoices[i]!;
    const need = needs[i]!;
    taken.set(id, (taken.get(id) ?? 0) + amount);
    const settlement = amount === need ? "full" : "partial";
    return [{ type: "invoice", refId: id, amount, settlement, remainBefore: need }];
  });
  const left = share.amount - totalOf(spread);
  const before = remainBefore === undefined ? {} : { remainBefore };
  const forgiven = share.settlement === "discount" ? forgivenOn(share) : 0;
  if (left > 0) {
    const settlement = share.settlement === "discount" ? "partial" : (share.settlement ?? "partial");
    spread.push({ type: "job", refId, amount: left, settlement, ...before });
  }
  if (forgiven > 0) {
    spread.push({
      type: "job",
      refId,
      amount: 0,
      settlement: "discount",
      discountAmount: forgiven,
      ...before,
    });
  }
  return spread;
}

/** The job's invoices that name the paying customer themselves, oldest first. */
function invoicesPaidThrough(jobId: string, customerId: unknown) {
  const job = findJob(jobId);
  const dated = ({ id, date, createdAt }: Invoice) => (date || createdAt || "") + id;
  return (job ? invoicesUnderJob(job) : [])
    .filter(
      (invoice) =>
        invoice.id && isRealCustomer(invoice.customerId) && invoiceOwner(invoice) === idText(customerId),
    )
    .sort((a, b) => compare(dated(a), dated(b)));
}

export function forgivenOn({ discountAmount, remainBefore, amount }: PaymentAllocation): number {
  const given = discountAmount ?? 0;
  if (given > 0 || remainBefore == null) return Math.max(0, given);
  return Math.max(0, remainBefore - amount);
}

/**
 * The share of a sum that a job takes: what it still needs, and all of it while it has no amount. The rest is the
 * customer's credit.
 */
export function shareForJob(jobId: string, amount: number, forgiven?: number): PaymentAllocation[] {
  const debt = debtOf("job", jobId);
  const needed = debt?.charged ? debt.room - (forgiven ?? debt.discount) : amount;
  const taken = Math.min(amount, Math.max(0, needed));
  return taken > 0 ? [{ type: "job", refId: jobId, amount: taken, settlement: "partial" }] : [];
}

/**
 * The shares of a payment whose sum has changed by this much. What no document has of it changes first, then the share
 * whose rest was forgiven, else the newest; the others stay whole. A change made on one document is that one's first.
 */
export function reshared(
  shares: readonly PaymentAllocation[],
  free: number,
  change: number,
  isOn: (share: PaymentAllocation) => boolean = () => false,
): PaymentAllocation[] {
  const debts = shares.map(({ type, refId }) => debtOf(type, refId)?.key ?? refKey(type, refId));
  const isForgiven = (place: number) =>
    shares.some((share, i) => share.settlement === "discount" && debts[i] === debts[place]);
  const rank = (place: number) => (isOn(shares[place]!) ? 2 : isForgiven(place) ? 1 : 0);
  const inTurn = [...shares.keys()]
    .filter((place) => shares[place]!.amount > 0)
    .sort((a, b) => rank(b) - rank(a) || b - a);
  const amounts = shares.map((share) => share.amount);
  const [first] = inTurn;
  if (change > 0 && first !== undefined) amounts[first]! += change;
  const less = shareOut(
    0 - change - free,
    inTurn.map((place) => amounts[place]!),
  );
  inTurn.forEach((place, i) => {
    amounts[place]! -= less[i]!;
  });
  const paidOn = (debt: string) =>
    sum(
      amounts.filter((_, i) => debts[i] === debt),
      (amount) => amount,
    );
  return shares.flatMap((share, i) => {
    const amount = amounts[i]!;
    const { settlement, remainBefore } = share;
    if (settlement !== "discount") return amount > 0 ? [{ ...share, amount }] : [];
    // what was settled with a discount stays settled: that is whatever the payment leaves open
    const discountAmount =
      remainBefore === undefined ? share.discountAmount : Math.max(0, remainBefore - paidOn(debts[i]!));
    return [{ ...share, amount, discountAmount }];
  });
}

/** The shares of a payment that pay this job, itself or through its invoices. */
export function sharesOnJob(row: PaymentLike, jobId: string): PaymentAllocation[] {
  const keys = documentsOfJob(jobId);
  return (row.allocations ?? []).filter((share) => keys.has(refKey(share.type, share.refId)));
}

/** What a payment row names when it pays nothing yet. */
export const UNBOUND = { refType: null, refId: null, invoiceId: null, jobId: null };

/** The documents that a payment row names besides its shares: what the caller names, else the first ones paid. */
export function referencesOf(
  allocations: readonly PaymentAllocation[],
  named: { invoiceId?: string | null; jobId?: string | null },
) {
  const first = (type: DocumentType) => allocations.find((share) => share.type === type)?.refId;
  const invoiceId = named.invoiceId || first("invoice") || null;
  const jobId = named.jobId || first("job") || null;
  const only = allocations.length === 1 ? allocations[0]! : null;
  const refType = only?.type ?? (invoiceId ? "invoice" : jobId ? "job" : null);
  return { refType, refId: only?.refId ?? invoiceId ?? jobId, invoiceId, jobId };
}
