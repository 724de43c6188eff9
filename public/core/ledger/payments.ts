import { newId } from "../../common/ids.ts";
import { TOLERANCE } from "../../common/money.ts";
import type { LedgerEntry, Payment, PaymentAllocation } from "../../common/records.ts";
import { syncChargesFromDocuments } from "./charges.ts";
import { recordBonus } from "./credit.ts";
import {
  type CustomerRef,
  type DocumentType,
  documentOwner,
  findJob,
  invoiceOwner,
  invoicesUnderJob,
  jobEffectiveChargeAmount,
} from "./documents.ts";
import {
  accountOf,
  activeLedger,
  addEntry,
  change,
  changed,
  followUp,
  JOB_CANCELLED,
  reviveRow,
  voidRow,
} from "./entries.ts";
import { getChargeLines, hardRebuildCustomerFinance } from "./finance.ts";
import { invoiceRemainAmount, jobEffectivePaid, type PaymentLike, syncAllPaidFlags } from "./paid.ts";
import { records, touchGroups } from "./store.ts";
import { formatMoney, idText, isNobody, parseNum, refKey, sum, todayISO } from "./values.ts";

/** Recording what a customer paid, on which documents; voiding, editing and restoring it. */

/** One line of the form that spreads a payment; the screen holds the list of them. */
export interface AllocStateEntry {
  type: DocumentType;
  refId: string;
  title: string;
  date: string;
  remain: number;
  checked: boolean;
  alloc: number;
  settlement: "full" | "partial" | "discount";
  remainBefore?: number;
  discountAmount?: number;
}

export const buildAllocState = (customer: CustomerRef): AllocStateEntry[] =>
  getChargeLines(customer)
    .filter((line) => line.remain > 0)
    .map(({ type, refId, title, date, remain }) => ({
      type,
      refId,
      title: `${title} — مانده ${formatMoney(remain)}`,
      date,
      remain,
      checked: false,
      alloc: 0,
      settlement: "partial",
    }));

export const sumCheckedAlloc = (state?: readonly AllocStateEntry[] | null): number =>
  sum(
    (state ?? []).filter((entry) => entry.checked),
    (entry) => entry.alloc,
  );

export interface ToggleOutcome {
  ok: boolean;
  remaining?: number;
  reason?: "full";
  /** The screen asks whether the rest of this line stays open or is forgiven. */
  needPartialChoice?: boolean;
  partialIndex?: number;
}

/** Checks or unchecks a line and gives it what is left of the payment. */
export function toggleCheck(
  state: AllocStateEntry[],
  index: number,
  checked: boolean,
  payAmount: unknown,
): ToggleOutcome {
  const entry = state?.[index];
  if (!entry) return { ok: false };
  const amount = parseNum(payAmount);
  const set = (values: Partial<AllocStateEntry>) => void Object.assign(entry, values);
  if (!checked) {
    set({ checked: false, alloc: 0, settlement: "partial" });
    return { ok: true, remaining: amount - sumCheckedAlloc(state) };
  }
  const left = amount - sumCheckedAlloc(state.filter((other) => other !== entry));
  if (left <= 0) return { ok: false, reason: "full", remaining: 0 };
  if (left >= entry.remain) {
    set({ checked: true, alloc: entry.remain, settlement: "full" });
    return { ok: true, remaining: amount - sumCheckedAlloc(state) };
  }
  set({ checked: true, alloc: left, settlement: "partial" });
  return { ok: true, remaining: 0, needPartialChoice: true, partialIndex: index };
}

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
  const spread: PaymentAllocation[] = [];
  let left = parseNum(share.amount);
  for (const invoice of invoicesPaidThrough(refId, customerId)) {
    if (left <= TOLERANCE) break;
    const need = invoiceRemainAmount(customerId, invoice) - (taken.get(invoice.id) ?? 0);
    const amount = Math.round(Math.min(need, left));
    if (need <= TOLERANCE || !amount) continue;
    const settlement = amount >= need - TOLERANCE ? "full" : "partial";
    spread.push({ type: "invoice", refId: invoice.id, amount, settlement, remainBefore: need });
    taken.set(invoice.id, (taken.get(invoice.id) ?? 0) + amount);
    left = Math.round((left - amount) * 100) / 100;
  }
  const before = remainBefore === undefined ? {} : { remainBefore };
  const forgiven = share.settlement === "discount" ? forgivenOn(share) : 0;
  if (left > TOLERANCE) {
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
  const dated = (invoice: { date?: string; createdAt?: string }) => invoice.date || invoice.createdAt || "";
  return (job ? invoicesUnderJob(job) : [])
    .filter(
      (invoice) =>
        invoice.id && !isNobody(invoice.customerId) && invoiceOwner(invoice) === idText(customerId),
    )
    .sort((a, b) => {
      const [left, right] = [dated(a) + idText(a.id), dated(b) + idText(b.id)];
      return left < right ? -1 : Number(left > right);
    });
}

function forgivenOn({ discountAmount, remainBefore, amount }: PaymentAllocation): number {
  const given = parseNum(discountAmount);
  if (given > 0 || remainBefore == null) return Math.max(0, given);
  return Math.max(0, parseNum(remainBefore) - parseNum(amount));
}

export interface PaymentOptions {
  /** The row's id: "led_" and the id of the `Payment` record. */
  id?: string;
  paymentId?: string | null;
  amount: unknown;
  date?: string;
  method?: string;
  note?: string;
  allocations?: PaymentAllocation[] | null;
  jobId?: string | null;
  invoiceId?: string | null;
  proofImage?: string | null;
  /** Beyond `amount`, not part of it. */
  tipAmount?: unknown;
  tipNote?: string;
}

/** Books a payment with its discounts and tip; null, and no row left, when the amount is none or the store refuses. */
export function recordPayment(customerId: unknown, options: PaymentOptions): LedgerEntry | null {
  const amount = parseNum(options.amount);
  if (amount <= 0) return null;
  return change<LedgerEntry | null>(() => {
    const payer = payerOf(customerId, options);
    const known =
      options.id &&
      activeLedger(payer).find((row) => row.type === "payment" && idText(row.id) === idText(options.id));
    if (known) return known;

    const allocations = sharesOf(payer, amount, options);
    const date = options.date || todayISO();
    const payment = addEntry(
      {
        id: options.id,
        customerId: payer,
        type: "payment",
        amount,
        date,
        note: options.note || "",
        method: options.method || "",
        allocations,
        ...referencesOf(allocations, options),
        proofImage: options.proofImage || null,
        paymentId: options.paymentId || null,
      },
      "pay",
    );
    for (const share of allocations) {
      const forgiven = share.settlement === "discount" ? forgivenOn(share) : 0;
      if (forgiven <= 0) continue;
      addEntry({
        customerId: payer,
        type: "discount",
        amount: forgiven,
        date,
        note: `تخفیف تسویه ${share.type === "invoice" ? "فاکتور" : "کار"}`,
        refType: share.type,
        refId: share.refId,
        linkedPaymentId: payment.id,
      });
    }
    followUp(() => {
      syncChargesFromDocuments({ id: payer });
      syncAllPaidFlags(payer);
    });
    if (parseNum(options.tipAmount) > 0) {
      recordBonus(payer, options.tipAmount, date, options.tipNote || "انعام از واریزی", payment.id);
    }
    return payment;
  }, null);
}

/** Whoever the paid document belongs to, when the caller names nobody. */
function payerOf(customerId: unknown, { allocations, invoiceId, jobId }: PaymentOptions): string {
  if (!isNobody(customerId)) return idText(customerId);
  const share = allocations?.find((candidate) => candidate?.refId);
  if (share) return accountOf(documentOwner(share.type, share.refId));
  return accountOf(invoiceId ? documentOwner("invoice", invoiceId) : documentOwner("job", jobId));
}

function sharesOf(customerId: string, amount: number, { allocations, jobId }: PaymentOptions) {
  const given = (allocations ?? []).filter(Boolean);
  if (!given.length && jobId) given.push({ type: "job", refId: jobId, amount, settlement: "partial" });
  let spread = given;
  followUp(() => {
    spread = expandAllocationsForJobs(customerId, given);
  });
  return spread;
}

function referencesOf(allocations: readonly PaymentAllocation[], options: PaymentOptions) {
  const first = (type: DocumentType) => allocations.find((share) => share.type === type)?.refId;
  const invoiceId = options.invoiceId || first("invoice") || null;
  const jobId = options.jobId || first("job") || null;
  const only = allocations.length === 1 ? allocations[0]! : null;
  const refType = only?.type ?? (invoiceId ? "invoice" : jobId ? "job" : null);
  return { refType, refId: only?.refId ?? invoiceId ?? jobId, invoiceId, jobId };
}

/** The test for the rows of one payment: itself, its discounts and tips, and the credit made out of a tip. */
function rowsOfPayment(paymentId: unknown, ledgerId?: unknown): LedgerEntry[] {
  const id = idText(paymentId);
  const ofRow = new Set([id && `led_${id}`, idText(ledgerId)].filter(Boolean));
  const names = new Set(id ? [id, ...ofRow] : ofRow);
  const belongs = (row: LedgerEntry) =>
    ofRow.has(idText(row.id)) || names.has(idText(row.paymentId)) || names.has(idText(row.linkedPaymentId));
  const rows = records("ledger");
  const tips = new Set(rows.filter((row) => row?.type === "bonus" && belongs(row)).map((row) => row.id));
  return rows.filter((row) => row && (belongs(row) || (!!row.fromBonusId && tips.has(row.fromBonusId))));
}

/** Voids every row of a payment; the paid flags are the caller's to rewrite, or `voidPaymentEntry`'s. */
export const voidAllForPaymentId = (paymentId?: unknown, ledgerId?: unknown): boolean =>
  change(() => {
    for (const row of rowsOfPayment(paymentId, ledgerId)) {
      if (row.voided && row.voidReason !== JOB_CANCELLED) continue;
      delete row.voidReason;
      voidRow(row);
    }
    return true;
  }, false);

export const voidPaymentEntry = (ledgerId?: unknown, paymentId?: unknown): boolean =>
  change(() => {
    const rows = records("ledger");
    const [row, payment] = [idText(ledgerId), idText(paymentId)];
    const found =
      (row && rows.find((entry) => idText(entry?.id) === row)) ||
      (payment &&
        rows.find(
          (entry) =>
            entry &&
            !entry.voided &&
            (idText(entry.paymentId) === payment || idText(entry.id) === `led_${payment}`),
        )) ||
      null;
    voidAllForPaymentId(found?.paymentId || payment, row || found?.id);
    if (found?.customerId) followUp(() => void syncAllPaidFlags(found.customerId));
    return true;
  }, false);

/** Sets these fields on an active payment row. A caller that changes the amount passes the shares that fit it. */
export const editPaymentEntry = (ledgerId: unknown, patch: Partial<LedgerEntry>): boolean =>
  change(() => {
    const rows = records("ledger").filter((row) => row && row.id === ledgerId);
    for (const row of rows) {
      if (row.voided) continue;
      changed(row);
      Object.assign(row, patch);
      changed(row);
    }
    if (patch.customerId !== undefined || patch.id !== undefined) touchGroups("ledger");
    const customerId = rows[0]?.customerId;
    if (customerId) followUp(() => void syncAllPaidFlags(customerId));
    return true;
  }, false);

/**
 * The share of a sum that a job takes: what it still needs, and all of it while it has no amount. The rest is the
 * customer's credit.
 */
export function shareForJob(jobId: string, amount: number): PaymentAllocation[] {
  const job = findJob(jobId);
  const total = jobEffectiveChargeAmount(job);
  const { paid, discount } = jobEffectivePaid(job?.customerId, jobId);
  const taken = total > 0 ? Math.min(amount, Math.max(0, total - paid - discount)) : amount;
  return taken > 0 ? [{ type: "job", refId: jobId, amount: taken, settlement: "partial" }] : [];
}

/** The shares of a payment that pay this job, itself or through its invoices. */
export function sharesOnJob(row: PaymentLike, jobId: string): PaymentAllocation[] {
  const job = findJob(jobId);
  const billed = (job ? invoicesUnderJob(job) : []).map((invoice) => refKey("invoice", invoice.id));
  const keys = new Set([refKey("job", jobId), ...billed]);
  return (row.allocations ?? []).filter((share) => share && keys.has(refKey(share.type, share.refId)));
}

/**
 * Changes an active payment on a job. Its shares on other documents stay; the job gets of the rest what it needs. Null
 * when the new amount doesn't cover those other shares, or the store refuses.
 */
export const changePaymentOnJob = (
  ledgerId: unknown,
  jobId: string,
  { amount, ...patch }: Partial<LedgerEntry> & { amount: number },
): LedgerEntry | null =>
  change<LedgerEntry | null>(() => {
    const row = records("ledger").find((one) => one?.id === ledgerId && !one.voided);
    if (!row) return null;
    const onJob = sharesOnJob(row, jobId);
    const others = (row.allocations ?? []).filter((share) => share && !onJob.includes(share));
    const left = amount - sum(others, (share) => share.amount);
    if (left < 0) return null;
    // taken off the job first, which then needs again what this payment paid
    const free = { refType: null, refId: null, invoiceId: null, jobId: null };
    Object.assign(row, patch, { amount, allocations: others }, free);
    changed(row);
    const allocations = [...others, ...expandAllocationsForJobs(row.customerId, shareForJob(jobId, left))];
    const paysJob = allocations.length > others.length;
    if (allocations.length) {
      Object.assign(row, referencesOf(allocations, paysJob ? { amount, jobId } : { amount }), {
        allocations,
      });
      changed(row);
    }
    followUp(() => void syncAllPaidFlags(row.customerId));
    return row;
  }, null);

/** Brings the rows of a restored payment back, or books it again when there are none. */
export function restorePaymentToLedger(payment?: Payment | null): boolean {
  if (!payment) return false;
  return change(() => {
    const { customerId } = payment;
    const paymentId = idText(payment.id);
    const ledgerId = payment.ledgerId || (paymentId && `led_${paymentId}`);
    const rows = rowsOfPayment(paymentId, ledgerId);
    if (rows.length) reviveLatest(rows, moneyOf(payment) > 0);
    else if (customerId) bookAgain(payment, ledgerId);
    if (customerId) followUp(() => void hardRebuildCustomerFinance(customerId));
    return true;
  }, false);
}

/** A payment that was booked more than once has a set of rows for each time: only the last of each counts again. */
function reviveLatest(rows: readonly LedgerEntry[], paid: boolean): void {
  const latest = new Map<string, LedgerEntry>();
  for (const row of rows) {
    const part = row.type === "discount" ? refKey(row.refType, row.refId) : (row.fromBonusId ?? "");
    const key = `${row.type} ${part}`;
    if (latest.get(key)?.voided !== false) latest.set(key, row);
  }
  for (const row of latest.values()) {
    // a tip that became credit comes back as that credit; a receipt that holds only a tip brings back no payment
    const isSpent = row.converted || parseNum(row.amount) <= 0;
    const isReceipt = row.type === "payment" && !row.fromBonusId;
    if (row.voided && !isSpent && (paid || !isReceipt)) reviveRow(row);
  }
}

/** A receipt without its tip. */
const moneyOf = ({ amount, tipAmount }: Payment): number =>
  Math.max(0, parseNum(amount) - Math.max(0, parseNum(tipAmount)));

function bookAgain(payment: Payment, ledgerId: string): void {
  const { customerId, allocations, invoiceId, jobId, method } = payment;
  const paymentId = idText(payment.id);
  const date = payment.date || todayISO();
  const tip = parseNum(payment.tipAmount);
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
