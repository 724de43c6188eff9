import { idText, isRealCustomer, newId } from "../../common/ids.ts";
import { amountOf } from "../../common/money.ts";
import type { LedgerEntry, Payment, PaymentAllocation } from "../../common/records.ts";
import { bookedPayment, bookPayment, type PaymentOptions } from "./booking.ts";
import { fitDiscounts, refit } from "./charges.ts";
import { recordBonus } from "./credit.ts";
import { documentsOfJob } from "./debt.ts";
import { documentOwner } from "./documents.ts";
import { accountOf, change, changed, followUp, isStanding, reviveRow, voidRow } from "./entries.ts";
import { hardRebuildCustomerFinance } from "./finance.ts";
import { rowsOfPayment } from "./follow.ts";
import { settle } from "./settle.ts";
import { shareOut, totalOf, withinAmount } from "./share-out.ts";
import { ofStanding } from "./shares.ts";
import { expandAllocationsForJobs, referencesOf, shareForJob, sharesOnJob, UNBOUND } from "./spread.ts";
import { records, touchGroups } from "./store.ts";
import { withFreed } from "./surplus.ts";
import { ALL_TIP, refKey, sum, todayISO } from "./values.ts";

/** Recording what a customer paid; voiding, editing and restoring it. */

/** Books a payment with its discounts and tip; null, and no row left, when the amount is none or the store refuses. */
export function recordPayment(customerId: unknown, options: PaymentOptions): LedgerEntry | null {
  if (amountOf(options.amount) <= 0) return null;
  return change<LedgerEntry | null>(() => {
    const payer = payerOf(customerId, options);
    const payment = bookPayment(payer, options);
    if (!payment) return bookedPayment(payer, options.id) ?? null;
    refit(payer);
    if (amountOf(options.tipAmount) > 0) {
      recordBonus(payer, options.tipAmount, payment.date, options.tipNote || "انعام از واریزی", payment.id);
    }
    return payment;
  }, null);
}

/** Whoever the paid document belongs to, when the caller names nobody. */
function payerOf(customerId: unknown, { allocations, invoiceId, jobId }: PaymentOptions): string {
  if (isRealCustomer(customerId)) return customerId;
  const share = allocations?.find((candidate) => candidate.refId);
  if (share) return accountOf(documentOwner(share.type, share.refId));
  return accountOf(invoiceId ? documentOwner("invoice", invoiceId) : documentOwner("job", jobId));
}

/** Voids every row of a payment; the paid flags are the caller's to rewrite, or `voidPaymentEntry`'s. */
export const voidAllForPaymentId = (paymentId?: unknown, ledgerId?: unknown): boolean =>
  change(() => {
    for (const row of rowsOfPayment(idText(paymentId), idText(ledgerId))) {
      if (isStanding(row)) voidRow(row);
    }
    return true;
  }, false);

export const voidPaymentEntry = (ledgerId?: unknown, paymentId?: unknown): boolean =>
  change(() => {
    const rows = records("ledger");
    const [row, payment] = [idText(ledgerId), idText(paymentId)];
    const found =
      (row && rows.find((entry) => entry.id === row)) ||
      (payment &&
        rows.find(
          (entry) => !entry.voided && (entry.paymentId === payment || entry.id === `led_${payment}`),
        )) ||
      null;
    voidAllForPaymentId(found?.paymentId || payment, row || found?.id);
    if (found?.customerId) refit(found.customerId);
    return true;
  }, false);

/** The day of a receipt was put right: its discounts and its tip were given with it. */
export const moveReceiptDate = (
  { id, ledgerId }: Pick<Payment, "id" | "ledgerId">,
  from: string,
  to: string,
) =>
  change(() => {
    for (const row of from === to ? [] : rowsOfPayment(id, ledgerId)) {
      if (row.date !== from) continue;
      row.date = to;
      changed(row);
    }
    return true;
  }, false);

/**
 * A receipt holds another tip now. What its tips have become follows: a deleted one gives way first, then the tips that
 * stand, and last the credit made out of them.
 */
export const resizeTips = ({ id, ledgerId, customerId }: Payment, tip: number): boolean =>
  change(() => {
    const rows = rowsOfPayment(id, ledgerId).filter(
      (row) => isStanding(row) && (row.type === "bonus" || row.fromBonusId),
    );
    const inTurn = [...rows.filter((row) => row.fromBonusId), ...rows.filter((row) => !row.fromBonusId)];
    const given = inTurn.map((row) => row.given ?? row.amount);
    shareOut(tip, given).forEach((amount, i) => {
      const row = inTurn[i]!;
      if (amount === row.amount) return;
      Object.assign(row, { amount, given: amount < given[i]! ? given[i] : undefined });
      if (row.allocations) row.allocations = withinAmount(row.allocations, amount);
      changed(row);
    });
    if (rows.some((row) => row.fromBonusId)) settle(customerId);
    return true;
  }, false);

/** Sets these fields on an active payment row. A caller that changes the amount passes the shares that fit it. */
export const editPaymentEntry = (ledgerId: unknown, patch: Partial<LedgerEntry>): boolean =>
  change(() => {
    const rows = records("ledger").filter((row) => row.id === ledgerId);
    for (const row of rows) {
      if (!isStanding(row)) continue;
      changed(row);
      Object.assign(row, patch);
      changed(row);
      countAgain(row);
      if (patch.allocations) resizeDiscounts(row);
    }
    if (patch.customerId !== undefined || patch.id !== undefined) touchGroups("ledger");
    const customerId = rows[0]?.customerId;
    if (customerId) settle(customerId);
    return true;
  }, false);

function countAgain(row: LedgerEntry): void {
  if (row.voidReason === ALL_TIP && row.amount > 0) reviveRow(row);
}

/** The discounts given with a payment are as large as its shares say. One of 0 stands, for when it is needed again. */
function resizeDiscounts({ id, allocations }: LedgerEntry): void {
  for (const row of records("ledger")) {
    if (row.type !== "discount" || row.linkedPaymentId !== id || !isStanding(row)) continue;
    const share = allocations?.find(
      (one) =>
        one.settlement === "discount" && refKey(one.type, one.refId) === refKey(row.refType, row.refId),
    );
    if (share?.discountAmount === undefined || share.discountAmount === (row.given ?? row.amount)) continue;
    changed(row);
    row.amount = share.discountAmount;
    delete row.given;
    changed(row);
  }
}

/**
 * Changes an active payment on a job. Its shares on other documents stay, but for credit that the ledger itself placed
 * there: with another amount that is worked out anew. The job gets of the rest what it needs. Null when the new amount
 * doesn't cover those other shares, or the store refuses.
 */
export const changePaymentOnJob = (
  ledgerId: unknown,
  jobId: string,
  { amount, ...patch }: Partial<LedgerEntry> & { amount: number },
): LedgerEntry | null =>
  change<LedgerEntry | null>(() => {
    const row = records("ledger").find((one) => one.id === ledgerId && isStanding(one));
    if (!row) return null;
    const onJob = sharesOnJob(row, jobId);
    const stays = (share: PaymentAllocation) => !share.autoCredit || amount === row.amount;
    const others = (row.allocations ?? []).filter((share) => !onJob.includes(share) && stays(share));
    const left = amount - totalOf(others);
    if (left < 0 || amount > tipBehind(row)) return null;
    const was = row.paidWith ?? { amount: row.amount, allocations: withFreed(row).allocations };
    const isWhole = onJob.length > 0 && totalOf(was.allocations) >= was.amount;
    const forgiven = isWhole ? forgivenBefore(row, jobId) : undefined;
    // taken off the job first, which then needs again what this payment paid
    Object.assign(row, patch, { amount, allocations: others }, UNBOUND);
    changed(row);
    countAgain(row);
    if (row.customerId) fitDiscounts(row.customerId);
    // an advance that the ledger placed on the job is still one, and outlasts it
    const placed = onJob.length > 0 && onJob.every((share) => share.autoCredit);
    const shares = expandAllocationsForJobs(row.customerId, shareForJob(jobId, left, forgiven));
    // an amount put right pays what it paid before
    const isBack = !!row.paidWith && amount === was.amount;
    const allocations = isBack
      ? ofStanding(was.allocations)
      : [...others, ...shares.map((share) => (placed ? { ...share, autoCredit: true as const } : share))];
    if (amount === was.amount) delete row.paidWith;
    else row.paidWith = was;
    const paysJob = allocations.length > others.length;
    const named = allocations.length ? referencesOf(allocations, paysJob ? { jobId } : {}) : UNBOUND;
    Object.assign(row, named, { allocations });
    changed(row);
    settle(row.customerId);
    return row;
  }, null);

/** Credit that was made out of a tip is never more than that tip; any other money has no such limit. */
export function tipBehind({ fromBonusId }: Pick<LedgerEntry, "fromBonusId">): number {
  const tip = fromBonusId ? records("ledger").find(({ id }) => id === fromBonusId) : undefined;
  if (!tip) return Number.POSITIVE_INFINITY;
  const receipt = records("payments").find(({ id, ledgerId }) =>
    [id, ledgerId].includes(tip.paymentId ?? ""),
  );
  return Math.min(tip.amount, receipt?.tipAmount ?? tip.amount);
}

/** What was forgiven on a job after a payment that it took whole is only what that payment leaves open. */
function forgivenBefore(payment: LedgerEntry, jobId: string): number {
  const documents = documentsOfJob(jobId);
  const rows = records("ledger");
  const earlier = rows
    .slice(0, rows.indexOf(payment))
    .filter(
      (row) => row.type === "discount" && isStanding(row) && documents.has(refKey(row.refType, row.refId)),
    );
  return sum(earlier, (row) => row.given ?? row.amount);
}

/** Brings the rows of a restored payment back, or books it again when there are none. */
export function restorePaymentToLedger(payment?: Payment | null): boolean {
  if (!payment) return false;
  return change(() => {
    const { customerId } = payment;
    revivePayment(payment);
    // nobody's invoice may have got its customer meanwhile
    const owners = (payment.allocations ?? []).map((share) => documentOwner(share.type, share.refId));
    for (const id of new Set([customerId, ...owners])) {
      if (id) followUp(() => void hardRebuildCustomerFinance(id));
    }
    return true;
  }, false);
}

/** As `restorePaymentToLedger`, before anything is worked out from it. */
export function revivePayment(payment: Payment): void {
  const paymentId = payment.id;
  const ledgerId = payment.ledgerId || (paymentId && `led_${paymentId}`);
  const rows = rowsOfPayment(idText(paymentId), idText(ledgerId));
  if (rows.length) reviveLatest(rows, moneyOf(payment) > 0);
  else if (payment.customerId) bookAgain(payment, ledgerId);
}

/** A payment that was booked more than once has a set of rows for each time: only the last of each counts again. */
function reviveLatest(rows: readonly LedgerEntry[], paid: boolean): void {
  const latest = new Map<string, LedgerEntry>();
  for (const row of rows) {
    const part =
      row.type === "discount"
        ? refKey(row.refType, row.refId)
        : row.fromCredit
          ? row.id
          : (row.fromBonusId ?? "");
    const key = `${row.type} ${part}`;
    if (latest.get(key)?.voided !== false) latest.set(key, row);
  }
  for (const row of latest.values()) {
    // a tip that became credit comes back as that credit; a receipt that holds only a tip brings back no payment
    const isSpent = row.converted || row.amount <= 0;
    const isReceipt = row.type === "payment" && !row.fromBonusId;
    if (row.voided && !isSpent && (paid || !isReceipt)) reviveRow(row);
  }
}

/** A receipt without its tip. */
const moneyOf = ({ amount, tipAmount }: Payment): number => Math.max(0, amount - Math.max(0, tipAmount ?? 0));

function bookAgain(payment: Payment, ledgerId: string): void {
  const { customerId, allocations, invoiceId, jobId, method } = payment;
  const paymentId = payment.id;
  const date = payment.date || todayISO();
  const tip = payment.tipAmount ?? 0;
  const amount = moneyOf(payment);
  const note = payment.note || "بازیابی از سطل";
  const id = ledgerId || newId("pay");
  recordPayment(customerId, {
    id,
    paymentId,
    amount,
    date,
    method,
    note,
    allocations,
    invoiceId,
    jobId,
  });
  if (tip > 0) recordBonus(customerId, tip, date, "بازیابی انعام", paymentId);
}

/** Older screens call this after `recordPayment`: what is paid is read from the ledger alone. */
export function applyPaymentToTargets(_allocations?: unknown): void {}
