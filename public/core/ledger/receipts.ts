import { invoiceWorth } from "../../common/currency.ts";
import { idText, isRealCustomer, newId, takenIn } from "../../common/ids.ts";
import { newestFirst } from "../../common/order.ts";
import type { Invoice, LedgerEntry, Payment, PaymentAllocation } from "../../common/records.ts";
import { findInvoice } from "../invoices/invoice.ts";
import { AppDB } from "../store/db.ts";
import { restoreCustomer } from "../trash/restore.ts";
import { Accounting } from "./accounting.ts";
import { debtOf } from "./debt.ts";
import { totalOf } from "./share-out.ts";
import { ofStanding } from "./shares.ts";
import { reshared } from "./spread.ts";
import { refKey } from "./values.ts";

/**
 * The one place that writes, edits and removes a receipt: its `Payment` record and its rows in the ledger change
 * together or not at all. A refusal is answered with null or false after the user has been told why.
 */

const payments = (): Payment[] => AppDB.list("payments");

const storeChanged = (payment: Payment): boolean =>
  AppDB.put(
    "payments",
    payments().map((one) => (one.id === payment.id ? payment : one)),
  );

/** With another amount a receipt may pay one document alone, and have followed that to its new customer. */
const ownerNow = (id: string): Pick<Payment, "customerId"> => ({ customerId: findPayment(id)!.customerId });

/** The labels of the payment methods, in the order of the lists. */
export const PAYMENT_METHODS: Readonly<Record<string, string>> = {
  cash: "نقد",
  card: "کارت به کارت",
  transfer: "واریز",
  cheque: "چک",
  other: "سایر",
};

export const methodLabel = (method?: string): string => (method ? (PAYMENT_METHODS[method] ?? method) : "—");

const ledgerIdOf = ({ id, ledgerId }: Pick<Payment, "id" | "ledgerId">): string => ledgerId || `led_${id}`;

/** What a receipt pays on each document, with what its credit has paid since: that stands in the ledger alone. */
export function paidSharesOf(payment: Payment): PaymentAllocation[] {
  const row = AppDB.findById("ledger", ledgerIdOf(payment));
  const shares = (!row?.voided && row?.allocations) || payment.allocations || [];
  const paid = new Map<string, PaymentAllocation>();
  for (const share of shares) {
    const key = `${share.type}:${share.refId}`;
    paid.set(key, { ...share, amount: share.amount + (paid.get(key)?.amount ?? 0) });
  }
  return [...paid.values()];
}

/** The part of a receipt that was left as a tip. */
const tipAmountOf = (payment: Payment): number => Math.max(0, payment.tipAmount ?? 0);

export const findPayment = (id: unknown): Payment | null => AppDB.findById("payments", id);

/** What a screen knows of a new receipt. */
export interface Receipt {
  /** Empty only for an invoice that belongs to nobody. */
  customerId: string;
  /** All that was received, the tip included. What neither the tip nor a share takes is the customer's credit. */
  amount: number;
  tipAmount?: number;
  date: string;
  method: string;
  note: string;
  /** The note of the ledger row, where it differs. */
  ledgerNote?: string;
  proofImage?: string | null;
  allocations: PaymentAllocation[];
  forDocument?: true;
}

/**
 * Stores a receipt, in the place of another one when `replaced` names it. `idPrefix` tells the screens' receipts
 * apart.
 */
export function savePayment(
  receipt: Receipt,
  idPrefix = "id",
  replaced?: Pick<Payment, "id" | "ledgerId"> | null,
): Payment | null {
  const { ledgerNote, ...fields } = receipt;
  return AppDB.atomically(() => {
    if (replaced && !removePayment(replaced)) return null;
    // in the trash he would take the money with him
    if (!AppDB.findById("customers", receipt.customerId)) restoreCustomer(receipt.customerId);
    const id = newId(idPrefix, takenIn(payments()), 10_000);
    const only = receipt.allocations.length === 1 ? receipt.allocations[0]! : null;
    const payment: Payment = {
      id,
      ...fields,
      ...(only?.type === "invoice" ? { invoiceId: only.refId } : {}),
      ...(only?.type === "job" ? { jobId: only.refId } : {}),
      ...(receipt.customerId ? { ledgerId: `led_${id}` } : {}),
    };
    const booked = receipt.customerId ? book(payment, ledgerNote) : markInvoices(payment.allocations, 1);
    if (!booked || !AppDB.append("payments", payment)) return null;
    // what was deleted while the form stood open takes no money along: its share is credit
    if (receipt.customerId) Accounting.releaseGoneDocuments(receipt.customerId);
    return payment;
  });
}

/** Enters a receipt in the ledger: the payment without its tip, and the tip as a row of its own. */
function book(payment: Payment, note = payment.note): boolean {
  const { id, customerId, date, method, proofImage, allocations, invoiceId, jobId } = payment;
  const tip = tipAmountOf(payment);
  const amount = payment.amount - tip;
  const details = { date, method, note, proofImage, allocations, invoiceId, jobId };
  if (amount > 0) {
    if (!claimInvoices(customerId, allocations)) return false;
    const row = Accounting.recordPayment(customerId, {
      ...details,
      id: ledgerIdOf(payment),
      paymentId: id,
      amount,
    });
    if (!row) return false;
  }
  return !tip || !!Accounting.recordBonus(customerId, tip, date, "باقی واریزی — انعام", id);
}

/**
 * An invoice of nobody becomes the invoice of whoever pays it, with what was paid on it before: the ledger counts only
 * its owner's payments.
 */
function claimInvoices(customerId: string, allocations: readonly PaymentAllocation[] = []): boolean {
  if (!isRealCustomer(customerId)) return true;
  return allocations.every(({ type, refId }) => {
    const invoice = type === "invoice" && findInvoice(refId);
    if (!invoice || isRealCustomer(Accounting.invoiceOwner(invoice))) return true;
    const claimed = { ...invoice, customerId, customerIds: [customerId] };
    const invoices = AppDB.list("savedInvoices").map((one) => (one === invoice ? claimed : one));
    return AppDB.put("savedInvoices", invoices);
  });
}

/** An invoice without a customer has no account: what is paid on it is kept on the invoice itself. */
function markInvoices(allocations: readonly PaymentAllocation[] = [], sign: 1 | -1): boolean {
  const invoices = AppDB.list("savedInvoices").map((invoice) => {
    const shares = allocations.filter(({ type, refId }) => type === "invoice" && refId === invoice.id);
    if (!shares.length) return invoice;
    const after = (stored = 0, amount: (share: PaymentAllocation) => number) =>
      Math.max(
        0,
        shares.reduce((sum, share) => sum + sign * amount(share), stored),
      );
    const paidAmount = after(invoice.paidAmount, ({ amount }) => amount);
    const settledDiscount = after(invoice.settledDiscount, ({ discountAmount }) => discountAmount ?? 0);
    const state = Accounting.payStatusFromAmounts(invoiceWorth(invoice), paidAmount, settledDiscount);
    return {
      ...invoice,
      paidAmount,
      settledDiscount,
      status: state === "paid_discount" ? ("paid" as const) : state,
    };
  });
  return AppDB.put("savedInvoices", invoices);
}

export type PaymentChange = Pick<Payment, "date" | "method" | "note"> & { amount: number };

/**
 * The tip in a receipt of another amount. What is less comes off the tip first; an amount that is put right is made up
 * as it was.
 */
function tipIn(payment: Payment, amount: number): Pick<Payment, "tipAmount" | "madeUp"> {
  const { madeUp, tipAmount } = payment;
  const tip = tipAmountOf(payment);
  const isKnown = madeUp?.amount === payment.amount && madeUp.left === tip;
  const was = isKnown ? madeUp : { paid: payment.amount - tip, tip };
  if (!was.tip || amount === payment.amount) return { tipAmount, madeUp };
  const left = Math.min(was.tip, Math.max(0, amount - was.paid));
  const isWhole = amount === was.paid + was.tip;
  return { tipAmount: left, madeUp: isWhole ? undefined : { paid: was.paid, tip: was.tip, amount, left } };
}

type Document = Pick<PaymentAllocation, "type" | "refId">;

/** Changes a receipt; from the side of a document, what it pays on others stays. */
export function editPayment(id: string, change: PaymentChange, on?: Document): Payment | null {
  const old = findPayment(id);
  if (!old || !(change.amount > 0)) return null;
  return AppDB.atomically(() => {
    const payment: Payment = { ...old, ...change, ...tipIn(old, change.amount) };
    const amount = payment.amount - tipAmountOf(payment);
    const before = old.amount - tipAmountOf(old);
    if (!Accounting.moveReceiptDate(old, old.date, payment.date)) return null;
    if (!Accounting.resizeTips(old, tipAmountOf(payment))) return null;
    const isOn = on && paidTogether(on);
    const shares = old.allocations ?? [];
    if (shares.length && amount !== before)
      payment.allocations = reshared(shares, before - totalOf(shares), amount - before, isOn);
    if (!old.customerId) {
      const isMarked = markInvoices(old.allocations, -1) && markInvoices(payment.allocations, 1);
      return isMarked && storeChanged(payment) ? payment : null;
    }
    payment.ledgerId = ledgerIdOf(old);
    if (!changeRow(payment, amount, isOn)) return null;
    const row = rowOf(Object.assign(payment, ownerNow(id)));
    if (row && amount !== before) Object.assign(payment, namedIn(row));
    return storeChanged(payment) ? payment : null;
  });
}

/** What a receipt says of the documents that its row pays. */
const namedIn = ({ allocations, invoiceId, jobId }: LedgerEntry) => ({
  allocations: allocations?.map((share) => ({ ...share })),
  invoiceId,
  jobId,
});

function changeRow(payment: Payment, amount: number, isOn?: (share: PaymentAllocation) => boolean): boolean {
  const { id, customerId, ledgerId, date, method, note } = payment;
  const row = rowOf(payment);
  if (!row) {
    const { allocations, invoiceId, jobId, proofImage } = payment;
    const details = { date, method, note, allocations, invoiceId, jobId, proofImage };
    if (amount <= 0) return true;
    const booked = Accounting.recordPayment(customerId, { ...details, id: ledgerId, paymentId: id, amount });
    // its document may be gone
    return !!booked && Accounting.releaseGoneDocuments(customerId);
  }
  const details = { date, method, note };
  if (amount === row.amount) return Accounting.editPaymentEntry(row.id, details);
  const free = Accounting.withFreed(row);
  const now = { amount: row.amount, allocations: free.allocations };
  // however often the sum is corrected, its last state alone counts
  const was = (!isOn && row.paidWith) || now;
  const shares = ofStanding(was.allocations);
  const allocations = reshared(shares, was.amount - totalOf(shares), amount - was.amount, isOn);
  const paidWith = isOn || amount === was.amount ? undefined : was;
  return Accounting.editPaymentEntry(row.id, { ...details, ...free, amount, allocations, paidWith });
}

/** The documents that are one debt with this one. */
function paidTogether({ type, refId }: Document): (share: Document) => boolean {
  const documents = debtOf(type, refId)?.documents;
  return (share) => !!documents?.has(refKey(share.type, share.refId));
}

type RowOwner = Pick<Payment, "id" | "customerId" | "ledgerId">;

const rowOf = (payment: RowOwner): LedgerEntry | undefined =>
  Accounting.standingLedger(payment.customerId).find(
    ({ type, id, paymentId }) =>
      type === "payment" && (id === ledgerIdOf(payment) || paymentId === payment.id),
  );

/** False once it was deleted, also on another page. */
export const isBooked = (payment: RowOwner): boolean => !!rowOf(payment);

/**
 * How much of a receipt pays a job, how much is bound to other documents, and its tip; the rest is credit. `most` is what
 * it can be changed to.
 */
export function partsOnJob(payment: RowOwner, jobId: string) {
  const row = rowOf(payment);
  const most = row ? Accounting.tipBehind(row) : Number.POSITIVE_INFINITY;
  return { ...partsOf(payment, row && Accounting.sharesOnJob(row, jobId)), most };
}

/** The same of an invoice, which is one with its job where that carries it. */
export function partsOnInvoice(payment: RowOwner, refId: string) {
  const isOn = paidTogether({ type: "invoice", refId });
  return partsOf(payment, rowOf(payment)?.allocations?.filter(isOn));
}

function partsOf(payment: RowOwner, shares: readonly PaymentAllocation[] = []) {
  const record = findPayment(payment.id);
  const tip = record ? tipAmountOf(record) : 0;
  const row = rowOf(payment);
  if (!row?.allocations?.length) return { here: row?.amount ?? 0, elsewhere: 0, tip };
  // credit that the ledger itself placed somewhere is free to go
  const bound = row.allocations.filter((share) => !shares.includes(share) && !share.autoCredit);
  return { here: totalOf(shares), elsewhere: totalOf(bound), tip };
}

/**
 * Changes a receipt from the side of a job. What is bound elsewhere stays; the job gets of the rest what it needs, and
 * what remains is credit.
 */
export function editPaymentOnJob(
  payment: RowOwner,
  jobId: string,
  { ledgerNote, ...change }: PaymentChange & Pick<Receipt, "proofImage" | "ledgerNote">,
): boolean {
  return AppDB.atomically(() => {
    const record = findPayment(payment.id);
    const tip = record ? tipIn(record, change.amount) : {};
    const { tipAmount = 0 } = tip;
    const booked = rowOf(payment);
    if (booked && !Accounting.moveReceiptDate(payment, booked.date, change.date)) return false;
    const row = Accounting.changePaymentOnJob(booked?.id, jobId, {
      ...change,
      note: ledgerNote ?? change.note,
      amount: change.amount - tipAmount,
    });
    if (!row) return false;
    if (!record) return true;
    if (!Accounting.resizeTips(record, tipAmount)) return false;
    return storeChanged({ ...record, ...change, ...tip, ...namedIn(row), ...ownerNow(record.id) });
  });
}

/** Removes a receipt for good, with its discounts, its tip, and the credit made out of that. */
export function removePayment({ id, ledgerId }: Pick<Payment, "id" | "ledgerId">): boolean {
  return AppDB.atomically(() => {
    const payment = findPayment(id);
    if (payment && !payment.customerId && !markInvoices(payment.allocations, -1)) return false;
    const left = payments().filter((one) => one.id !== id);
    if (payment && !AppDB.put("payments", left)) return false;
    return Accounting.voidPaymentEntry(ledgerId || payment?.ledgerId || `led_${id}`, id);
  });
}

/** The receipts that name a document, in stored order. */
export const paymentsOn = (type: PaymentAllocation["type"], id: unknown): Payment[] =>
  payments().filter((payment) => names(payment, type, idText(id)));

function names(
  { invoiceId, jobId, allocations }: Pick<Payment, "invoiceId" | "jobId" | "allocations">,
  type: PaymentAllocation["type"],
  id: string,
): boolean {
  return (
    idText(type === "job" ? jobId : invoiceId) === id ||
    !!allocations?.some((share) => share.amount && share.type === type && share.refId === id)
  );
}

/** The receipts of a job, newest first; a ledger row that has no record here stands for itself. */
export function paymentsOfJob(jobId: string, customerId: unknown): Payment[] {
  const listed = paymentsOn("job", jobId);
  for (const row of Accounting.activeLedger(customerId)) {
    if (row.type !== "payment" || !names(row, "job", jobId)) continue;
    const known = listed.some(
      (one) => [row.paymentId, row.id].includes(one.id) || ledgerIdOf(one) === row.id,
    );
    if (known) continue;
    const record = findPayment(row.paymentId);
    if (record) {
      listed.push(record);
      continue;
    }
    const { amount, date, method, note, proofImage } = row;
    const id = row.paymentId || row.id;
    const customer = row.customerId ?? "";
    listed.push({
      id,
      amount,
      date,
      method,
      note,
      proofImage,
      ledgerId: row.id,
      jobId,
      customerId: customer,
    });
  }
  return newestFirst(listed, ({ date }) => date);
}

export interface InvoicePaid {
  paid: number;
  disc: number;
  remain: number;
}

/** What is paid, forgiven and left on an invoice: as the ledger has it, else as the invoice itself says. */
export function invoicePaidDisc(invoice: Invoice): InvoicePaid {
  const booked = Accounting.paidOnInvoice(invoice);
  const known = booked.paid || booked.discount;
  const paid = known ? booked.paid : (invoice.paidAmount ?? 0);
  const disc = known ? booked.discount : (invoice.settledDiscount ?? 0);
  const remain = Math.max(0, invoiceWorth(invoice) - paid - disc);
  return { paid, disc, remain: Math.min(remain, Accounting.dueOnInvoice(invoice)) };
}

/** Whoever's account an invoice is paid into; on a customer's profile that is the customer for an invoice of nobody. */
export function payerOf(invoice: Invoice, shownFor = ""): string {
  const owner = Accounting.invoiceOwner(invoice);
  return isRealCustomer(owner) ? owner : shownFor || owner;
}
