import { currencyOf, invoiceWorth } from "../../common/currency.ts";
import { isRealCustomer } from "../../common/ids.ts";
import { addDays, daysBetween, type JalaliDay, jalaliPartsToIso, jalaliText } from "../../common/jalali.ts";
import type { Invoice, InvoiceLine, PayStatus } from "../../common/records.ts";
import { invoiceOwner } from "../ledger/documents.ts";
import { AppDB } from "../store/db.ts";
import { DEFAULTS, type InvoiceSettings, roundingOf } from "./settings.ts";

/**
 * What an invoice is: its lines, its amounts, and the form in which the modern builder shows and writes it. The
 * classic builder writes the same record with other meanings (`classic.ts`); every reading here takes both.
 */

export const UNTITLED = "تیتر فاکتور";
export const ANONYMOUS = "مشتری ناشناس";

export const findInvoice = (id?: string | null): Invoice | null => AppDB.findById("savedInvoices", id);

export const isClassic = (invoice: Invoice): boolean => invoice.builder === "nostalgic";

export type LineAmounts = Pick<InvoiceLine, "count" | "price" | "discount" | "discMode" | "discountPercent">;

export const lineAmount = (line: LineAmounts): number => line.count * line.price;

export function lineDiscount(line: LineAmounts): number {
  return line.discMode === "percent" && line.discountPercent
    ? Math.round((lineAmount(line) * line.discountPercent) / 100)
    : line.discount;
}

/** What is shown against one line; never below zero. */
export const lineNet = (line: LineAmounts): number => Math.max(0, lineAmount(line) - lineDiscount(line));

export interface Totals {
  subtotal: number;
  lineDiscount: number;
  /** On the whole invoice, without the line discounts. */
  discount: number;
  tax: number;
  roundCut: number;
  /** What the customer is charged. */
  total: number;
}

/** The totals rule of the modern builder. */
export function totalsOf(
  lines: readonly LineAmounts[],
  { discount = 0, taxPercent = 0, roundCut = 0 } = {},
): Totals {
  const subtotal = sum(lines.map(lineAmount));
  const discounts = sum(lines.map(lineDiscount));
  const rest = Math.max(0, subtotal - discounts - discount);
  const tax = taxPercent > 0 ? Math.round((rest * taxPercent) / 100) : 0;
  // half a metre at an odd price: nobody owes half a toman
  const due = Math.round(rest + tax);
  const cut = Math.min(roundCut, due);
  return { subtotal, lineDiscount: discounts, discount, tax, roundCut: cut, total: due - cut };
}

export const sum = (amounts: readonly number[]): number => amounts.reduce((all, amount) => all + amount, 0);

/** The discount on the whole invoice, whichever builder wrote the record. */
export function invoiceDiscount(invoice: Invoice): number {
  return isClassic(invoice) ? (invoice.globalDiscount ?? 0) : (invoice.discount ?? 0);
}

/** The percent that the record was taxed with. A classic record names the settings' rate even when it took no tax. */
export function taxPercentOf(invoice: Invoice): number {
  return isClassic(invoice) && !(invoice.tax ?? 0) ? 0 : (invoice.taxPercent ?? 0);
}

/** The day printed on the invoice: a classic record's `date` is only the day it was saved. */
export function invoiceDay(invoice: Invoice): string {
  const picked = pickedDay(invoice);
  return picked ? jalaliPartsToIso(picked.jy, picked.jm, picked.jd) : invoice.date || "";
}

/** The seller's name on the invoice; the application's own stands where none was set, and is nobody's. */
export const writtenSeller = ({ sellerName = "" }: Invoice): string =>
  sellerName === DEFAULTS.bizName ? "" : sellerName;

/**
 * Everything of a kind that is written on an invoice, as the buyer's phones. Other screens change only the single field:
 * a list that no longer begins with it is out of date.
 */
export const entriesOf = (first = "", all?: readonly string[]): string[] =>
  all?.[0] === first ? [...all] : [first].filter(Boolean);

/** The lines of any stored invoice, complete, adding up to its subtotal. */
export function linesOf(invoice: Invoice): InvoiceLine[] {
  const stored = invoice.items ?? invoice.lines ?? [];
  const lines = stored.map((line) => readLine(line, isClassic(invoice)));
  if (!isClassic(invoice)) return lines;
  // the classic table counts rows without a name and leaves them out of the record (it also rounds each line)
  const unnamed = (invoice.subtotal ?? 0) - sum(lines.map(lineAmount));
  if (unnamed > lines.length / 2) {
    const discount = Math.max(0, (invoice.itemDiscount ?? 0) - sum(lines.map(lineDiscount)));
    lines.push(readLine({ name: "", price: unnamed, discount }, false));
  }
  return lines;
}

function readLine(line: Partial<InvoiceLine>, classic: boolean): InvoiceLine {
  const count = (line.count ?? line.qty ?? 0) || 1;
  const price = line.price ?? 0;
  const discount = line.discount ?? 0;
  // a classic row of quantity 0 is stored with the count 1 and adds nothing; that builder rounds each line
  const free = classic && line.total === 0 && Math.round(count * price) > discount;
  return {
    ...line,
    name: line.name ?? "",
    price: free ? 0 : price,
    unit: line.unit || "عدد",
    count,
    qty: count,
    discount,
    discountPercent: line.discountPercent ?? 0,
    discMode: line.discMode ?? "fixed",
    note: line.note ?? "",
    showNote: line.showNote !== false,
  };
}

/** The amounts as the record has them: what is printed, and what an untouched edit keeps. */
export function storedTotals(invoice: Invoice): Totals {
  const worked = totalsOf(linesOf(invoice), {
    discount: invoiceDiscount(invoice),
    taxPercent: taxPercentOf(invoice),
    roundCut: invoice.roundCut ?? 0,
  });
  const discounts = isClassic(invoice) ? invoice.itemDiscount : invoice.lineDiscount;
  return {
    ...worked,
    subtotal: invoice.subtotal ?? worked.subtotal,
    lineDiscount: discounts ?? worked.lineDiscount,
    tax: invoice.tax ?? worked.tax,
    total: invoice.total ?? worked.total,
  };
}

/** One line on the page of the modern builder. */
export interface FormLine extends InvoiceLine {
  showPriceCount?: boolean;
  usedSuggested?: boolean;
}

/** An invoice as the modern builder holds it. */
export interface InvoiceForm {
  title: string;
  number: number | string;
  date: string;
  taxPercent: number;
  /** 0 for no due date. */
  dueDays: number;
  /** Empty, "anon" or a customer's id. */
  customerId: string;
  customerName: string;
  customerIds: string[];
  alias: string;
  items: FormLine[];
  invDiscount: number;
  /** The one in which the invoice was begun. */
  currency: string;
  jobId: string;
  lostJobId?: string;
}

/** Whose invoice an edit starts from; saved by a builder, an older one no longer goes by the name that is on it. */
export const partyIdOf = (invoice: Invoice): string =>
  invoice.customerId || (invoice.builder ? "" : invoiceOwner(invoice));

export function invoiceForm(invoice: Invoice): InvoiceForm {
  const customerId = partyIdOf(invoice);
  const older = invoice as { customerAlias?: string };
  const date = invoiceDay(invoice);
  return {
    title: normalizeTitle(invoice.title) || UNTITLED,
    number: invoice.number ?? "",
    date,
    taxPercent: taxPercentOf(invoice),
    dueDays: invoice.dueDate && date ? Math.max(0, daysBetween(date, invoice.dueDate) || 0) : 0,
    customerId,
    customerName: invoice.realCustomerName || invoice.customerName || "",
    customerIds: (invoice.customerIds ?? [customerId].filter(isRealCustomer)).map(String),
    alias: invoice.alias || older.customerAlias || "",
    items: linesOf(invoice),
    invDiscount: invoiceDiscount(invoice),
    currency: currencyOf(invoice),
    jobId: invoice.jobId || invoice.linkedJobId || "",
    lostJobId: invoice.lostJobId,
  };
}

type TotalRules = Pick<
  Partial<InvoiceSettings>,
  "discountEnabled" | "roundEnabled" | "roundAmount" | "currency"
>;

/**
 * The amounts of a form. While nothing that bears on money differs from the stored invoice, they are that
 * invoice's own, whatever the settings or the other builder's rounding would make of them.
 */
export function formTotals(form: InvoiceForm, settings: TotalRules, stored?: Invoice | null): Totals {
  if (stored && stored.total != null && moneyOf(form) === moneyOf(invoiceForm(stored))) {
    return storedTotals(stored);
  }
  const discount = settings.discountEnabled === false ? 0 : form.invDiscount;
  const uncut = totalsOf(form.items, { discount, taxPercent: form.taxPercent });
  const rounding = roundingOf(settings, form.currency);
  const roundCut = stored ? cutAfterChange(uncut.total, rounding, stored) : Math.min(rounding, uncut.total);
  return { ...uncut, roundCut, total: uncut.total - roundCut };
}

/**
 * The deduction of a saved invoice that is changed, in either builder. The classic one rounds down to a whole multiple:
 * that is worked out anew. The modern one takes off an amount, which stays. Neither rounds what was saved without.
 */
export function cutAfterChange(amount: number, step: number, stored: Invoice): number {
  const { roundCut: cut = 0, total = 0 } = stored;
  const isWhole = step > 0 && total % step === 0;
  if (isClassic(stored)) return step > 0 && (cut || isWhole) ? amount % step : 0;
  // a classic one that the modern builder has changed since has less than a step taken off
  return cut && cut < step && isWhole ? amount % step : Math.min(cut, amount);
}

const moneyOf = ({ items, invDiscount, taxPercent }: InvoiceForm): string =>
  JSON.stringify([
    invDiscount,
    taxPercent,
    items.map((line) => [line.count, line.price, lineDiscount(line)]),
  ]);

/** Fields that only a classic record has a use for; beside modern ones they would contradict them. */
const CLASSIC_AMOUNTS = [
  "itemDiscount",
  "globalDiscount",
  "globalDisc",
  "globalDiscMode",
  "globalDiscOn",
] as const;

/** The record of a form, laid over the stored invoice when one is edited. */
export function invoiceRecord(
  id: string,
  form: InvoiceForm,
  settings: TotalRules,
  stored?: Invoice | null,
): Invoice {
  const totals = formTotals(form, settings, stored);
  const { total, tax, subtotal } = totals;
  const date = form.date;
  const record: Invoice = {
    payCash: 0,
    payCheck: 0,
    paidAmount: 0,
    ...stored,
    id,
    number: form.number,
    title: normalizeTitle(form.title),
    customerId: form.customerId,
    customerIds: withCustomer(form.customerIds, form.customerId),
    customerName: form.alias || form.customerName,
    realCustomerName: form.customerName,
    alias: form.alias,
    date,
    dueDate: form.dueDays > 0 ? addDays(date, form.dueDays) : "",
    items: form.items.map(storedLine),
    subtotal,
    itemsSum: subtotal,
    lineDiscount: totals.lineDiscount,
    discount: totals.discount,
    tax,
    taxPercent: form.taxPercent,
    roundCut: totals.roundCut,
    total,
    currency: form.currency,
    jobId: form.jobId || null,
    linkedJobId: form.jobId || null,
    lostJobId: form.lostJobId,
    builder: "modern",
  };
  for (const field of CLASSIC_AMOUNTS) delete record[field];
  if (stored && (stored.customerId ?? "") !== form.customerId) {
    // written for the former customer
    delete record.customerPhone;
    delete record.customerAddress;
  }
  if (stored?.jalaliDate && invoiceDay(stored) !== date) record.jalaliDate = jalaliText(date);
  record.status = payState(record, stored);
  return record;
}

function storedLine({ showPriceCount, usedSuggested, ...line }: FormLine): InvoiceLine {
  const { total, ...kept } = line;
  return { ...kept, qty: line.count, discount: lineDiscount(line) };
}

function withCustomer(ids: readonly string[], customerId: string): string[] {
  const held = ids.filter((id) => isRealCustomer(id));
  return isRealCustomer(customerId) && !held.includes(customerId) ? [...held, customerId] : held;
}

/** The pay state that follows from an invoice's own payments; without any, an edit keeps the user's mark. */
export function payState(invoice: Invoice, stored?: Invoice | null): PayStatus {
  const total = invoiceWorth(invoice);
  const paid = invoice.paidAmount ?? 0;
  const settled = paid + (invoice.settledDiscount ?? 0);
  if (total <= 0 || paid >= total) return "paid";
  if (settled >= total) return "paid_discount";
  if (settled > 0) return "partial";
  return stored && stored.paidAmount === undefined ? (stored.status ?? "unpaid") : "unpaid";
}

/** The title as stored: empty for the placeholders. */
export function normalizeTitle(title: string | undefined): string {
  const trimmed = (title ?? "").trim();
  return trimmed === UNTITLED || trimmed === "تیتر" ? "" : trimmed;
}

/** The day that the classic builder's user picked, as it is stored; null without one. */
export function pickedDay({ jalaliDate }: Invoice): JalaliDay | null {
  const [jy, jm, jd] = (jalaliDate ?? "").split(/[/-]/).map(Number);
  return jy && jm && jd ? { jy, jm, jd } : null;
}
