import { idText, sameId } from "../../common/ids.ts";
import type { LedgerEntry, Payment, PaymentAllocation } from "../../common/records.ts";
import { type DocumentType, documentOwner, documentsComplete, findDocument } from "./documents.ts";
import { activeLedger, change, changed, isStanding, MOVED_AWAY, standingLedger, voidRow } from "./entries.ts";
import { documentsNamed, type PaymentLike } from "./paid.ts";
import { shared, shareOut, totalOf } from "./share-out.ts";
import { referencesOf, UNBOUND } from "./spread.ts";
import { records, replaceRecords, touch } from "./store.ts";
import { ALL_TIP, refKey, sum } from "./values.ts";

/**
 * Takes documents that are gone off the payments made on them. Only their own share leaves a payment; what else it
 * holds stays with its other documents or as the customer's credit, in the ledger and in the `payments` records.
 */

export type Gone = (type: unknown, id: unknown) => boolean;

export function cleanupOrphanLedger(customerId?: unknown): boolean {
  return change(() => {
    const complete = documentsComplete();
    const gone: Gone = (type, id) =>
      complete && (type === "invoice" || type === "job") && !!idText(id) && !findDocument(type, id);
    const rows = customerId ? activeLedger(customerId) : records("ledger").filter((row) => !row.voided);
    for (const row of rows) {
      const ofDocument = row.type === "charge" || row.type === "discount";
      if (isOldAdjustment(row) || (ofDocument && gone(row.refType, row.refId))) voidRow(row);
    }
    cutPayments(rows, gone);
    return true;
  }, false);
}

const isOldAdjustment = (row: LedgerEntry): boolean =>
  row.type === "charge" && !row.refType && !row.refId && /تعدیل بستانکار|تبدیل به انعام/.test(row.note ?? "");

/** These shares without those of documents that are gone: their money is credit. */
export const ofStanding = (shares: readonly PaymentAllocation[]): PaymentAllocation[] =>
  shares.filter(({ type, refId }) => !documentsComplete() || findDocument(type, refId));

/** What was taken for several documents stays when one of them goes over to somebody else: its money is credit. */
export function releaseDocumentsOfOthers(customerId: string): void {
  const isOthers: Gone = (type, id) =>
    (type === "invoice" || type === "job") &&
    !!findDocument(type, id) &&
    documentOwner(type, id) !== customerId;
  free(customerId, isOthers);
}

/** A restored receipt may have paid what was deleted since: its money is credit until that comes back too. */
export const releaseGoneDocuments = (customerId: string): boolean =>
  change(() => {
    if (documentsComplete()) {
      free(
        customerId,
        (type, id) => (type === "invoice" || type === "job") && !!id && !findDocument(type, id),
      );
    }
    return true;
  }, false);

function free(customerId: string, isAway: Gone): void {
  const cut = new Map<LedgerEntry, number>();
  for (const row of standingLedger(customerId)) {
    if (row.voided || !concerns(row, isAway)) continue;
    if (row.type === "discount") voidRow(row, MOVED_AWAY);
    if (row.type !== "payment") continue;
    if (!cutShares(row, (share) => isAway(share.type, share.refId))) continue;
    // else the document's next owner would find the payment among his own
    const own = sharesIn(row).filter((share) => !share.autoCredit && share.amount);
    Object.assign(row, own.length ? referencesOf(own, {}) : UNBOUND);
    cut.set(row, 0);
  }
  if (cut.size) mirrorInPayments(cut);
}

/** Frees up to this much of a payment's shares, and remembers where they were; answers how much it was. */
export function cutShares(
  row: LedgerEntry,
  isCut: (share: PaymentAllocation) => boolean,
  most = Number.POSITIVE_INFINITY,
): number {
  const shares = sharesIn(row);
  const parts = shareOut(
    most,
    shares.map((share) => (isCut(share) ? share.amount : 0)),
  );
  const freed = shared(shares, parts).filter((share) => share.amount);
  if (!freed.length) return 0;
  const allocations = shared(
    shares,
    shares.map((share, i) => share.amount - parts[i]!),
  );
  Object.assign(row, { allocations }, allocations.length ? {} : UNBOUND);
  // what the ledger itself placed there it places anew wherever it is needed
  const own = freed.filter((share) => !share.autoCredit);
  if (own.length) row.freed = [...(row.freed ?? []), ...own];
  changed(row);
  return totalOf(freed);
}

/** The shares of a payment; one without any belongs whole to the document it names. */
export function sharesIn(row: LedgerEntry): PaymentAllocation[] {
  if (row.allocations?.length) return row.allocations;
  const refId = row.refId ?? row.invoiceId ?? row.jobId;
  const type = row.refType === "job" || !(row.refId ?? row.invoiceId) ? "job" : "invoice";
  return refId ? [{ type, refId, amount: row.amount }] : [];
}

/** Cuts the shares of gone documents out of these payment rows, and out of the records behind them. */
export function cutPayments(rows: readonly LedgerEntry[], gone: Gone): void {
  const cut = new Map<LedgerEntry, number>();
  for (const row of rows) {
    if (row.type !== "payment" || !isStanding(row) || !concerns(row, gone)) continue;
    const amount = row.amount;
    const rest = without(row, amount, gone);
    cut.set(row, amount - rest.amount);
    if (!rest.amount) {
      voidRow(row);
    } else {
      Object.assign(row, rest);
      changed(row);
    }
  }
  if (cut.size) mirrorInPayments(cut);
}

/** The receipts name what their rows pay. Takes the same sums off the `payments` records of these rows; a record with nothing left is dropped. */
export function mirrorInPayments(cut: ReadonlyMap<LedgerEntry, number>): void {
  const rowOf = new Map<string, LedgerEntry>();
  for (const row of cut.keys()) for (const id of [row.id, row.paymentId]) if (id) rowOf.set(id, row);
  const findRow = (payment: Payment) =>
    rowOf.get(payment.id) ?? rowOf.get(`led_${payment.id}`) ?? rowOf.get(payment.ledgerId ?? "");

  const spent = new Set<Payment>();
  for (const payment of records("payments")) {
    const row = findRow(payment);
    if (!row) continue;
    const amount = payment.amount - (cut.get(row) ?? 0);
    if (amount <= 0) spent.add(payment);
    // what a voided row leaves of its receipt is a tip
    const left = isStanding(row);
    const allocations = left ? (row.allocations ?? []).map((share) => ({ ...share })) : [];
    const named = left ? { invoiceId: row.invoiceId, jobId: row.jobId } : {};
    Object.assign(payment, { amount, allocations, invoiceId: null, jobId: null, ...named });
    touch("payments");
    if (left || amount <= 0) continue;
    Object.assign(row, { amount: 0, allocations: [] }, UNBOUND);
    voidRow(row, ALL_TIP);
  }
  drop(spent);
}

/** Cuts gone documents out of the `payments` records that no active row stands for. */
export function cutUnbookedPayments(gone: Gone, customerId?: unknown): void {
  const isOthers = (payment: Payment) =>
    !!customerId && !!payment.customerId && !sameId(payment.customerId, customerId);
  const touched = records("payments").filter((payment) => concerns(payment, gone) && !isOthers(payment));
  if (!touched.length) return;
  const booked = new Set<string>();
  for (const row of records("ledger")) {
    if (row.type === "payment" && isStanding(row)) booked.add(row.id).add(`led_${row.paymentId}`);
  }
  const spent = new Set<Payment>();
  for (const payment of touched) {
    if (booked.has(payment.ledgerId || `led_${payment.id}`)) continue;
    const tip = payment.tipAmount ?? 0;
    const rest = without(payment, Math.max(0, payment.amount - tip), gone);
    const { allocations, invoiceId, jobId } = rest;
    Object.assign(payment, { amount: rest.amount + tip, allocations, invoiceId, jobId });
    if (payment.amount === 0) spent.add(payment);
    touch("payments");
  }
  drop(spent);
}

function drop(spent: ReadonlySet<Payment>): void {
  if (!spent.size) return;
  const left = records("payments").filter((payment) => !spent.has(payment));
  replaceRecords("payments", left);
}

const concerns = (payment: PaymentLike, gone: Gone): boolean =>
  (payment.allocations ?? []).some((share) => gone(share.type, share.refId)) ||
  gone(payment.refType, payment.refId) ||
  gone("invoice", payment.invoiceId) ||
  gone("job", payment.jobId);

/** The payment of this amount as it stands without the gone documents. */
function without(payment: PaymentLike, amount: number, gone: Gone) {
  const shares = payment.allocations ?? [];
  const kept = shares.filter((share) => !gone(share.type, share.refId));
  const named = namedBy(payment, kept, gone);
  // credit that the ledger itself placed there was not paid for it; a payment without shares belongs whole to what it names
  const own = shares.filter((share) => !kept.includes(share) && !share.autoCredit);
  const removed = shares.length ? totalOf(own) : documentsNamed(named).size ? 0 : amount;
  const free = shares.length > 0 && !kept.length;
  return {
    amount: Math.max(0, amount - removed),
    allocations: kept,
    ...(free ? UNBOUND : named),
  };
}

function namedBy(payment: PaymentLike, shares: readonly PaymentAllocation[], gone: Gone) {
  const first = (type: DocumentType) => shares.find((share) => share.type === type)?.refId ?? null;
  const invoiceId = gone("invoice", payment.invoiceId) ? first("invoice") : (payment.invoiceId ?? null);
  const jobId = gone("job", payment.jobId) ? first("job") : (payment.jobId ?? null);
  return { invoiceId, jobId, ...mainReference(payment, { invoiceId, jobId }, gone) };
}

function mainReference(
  payment: PaymentLike,
  { invoiceId, jobId }: { invoiceId: string | null; jobId: string | null },
  gone: Gone,
): Pick<LedgerEntry, "refType" | "refId"> {
  if (!gone(payment.refType, payment.refId)) {
    return { refType: payment.refType ?? null, refId: payment.refId ?? null };
  }
  if (invoiceId) return { refType: "invoice", refId: invoiceId };
  return jobId ? { refType: "job", refId: jobId } : { refType: null, refId: null };
}

/**
 * Moves what was paid and forgiven on an invoice to another document that bills the same, up to a limit; money goes
 * first. The rest stays on the invoice.
 */
export function moveFromInvoice(
  rows: readonly LedgerEntry[],
  invoiceId: string,
  to: Pick<PaymentAllocation, "type" | "refId">,
  limit: number,
): void {
  let left = limit;
  const take = (amounts: number[]) => {
    const parts = shareOut(left, amounts);
    left -= sum(parts, (part) => part);
    return parts;
  };
  const onInvoice = (type: unknown, id: unknown) => refKey(type, id) === refKey("invoice", invoiceId);
  const moved = new Map<LedgerEntry, number>();
  for (const row of rows) {
    if (row.type !== "payment" || row.voided || !concerns(row, onInvoice)) continue;
    const shares: PaymentAllocation[] = row.allocations?.length
      ? row.allocations
      : [{ type: "invoice", refId: invoiceId, amount: row.amount }];
    const parts = take(shares.map(({ type, refId, amount }) => (onInvoice(type, refId) ? amount : 0)));
    row.allocations = shares.flatMap((share, i) => {
      if (!onInvoice(share.type, share.refId)) return [share];
      const { amount } = share;
      const part = parts[i]!;
      const { autoCredit } = share;
      const moved: PaymentAllocation = { ...to, amount: part, settlement: "partial" };
      if (autoCredit) moved.autoCredit = true;
      return [...(part ? [moved] : []), ...(part < amount ? [{ ...share, amount: amount - part }] : [])];
    });
    // a later correction starts from there
    const was = row.paidWith?.allocations;
    if (was) {
      const allocations = was.map((share) =>
        onInvoice(share.type, share.refId) ? { ...share, ...to } : share,
      );
      row.paidWith = { ...row.paidWith!, allocations };
    }
    changed(row);
    moved.set(row, 0);
  }
  for (const row of rows) {
    if (row.type !== "discount" || row.voided || !onInvoice(row.refType, row.refId)) continue;
    const [part] = take([row.amount]);
    if (!part) continue;
    Object.assign(row, { refType: to.type, refId: to.refId, amount: part });
    changed(row);
  }
  if (moved.size) mirrorInPayments(moved);
}
