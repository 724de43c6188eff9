import { currencyOf, TOMAN } from "../../common/currency.ts";
import { isRealCustomer } from "../../common/ids.ts";
import { dateText, isoToJalaliParts, jalaliPartsToIso, todayUtc } from "../../common/jalali.ts";
import { readNumber } from "../../common/money.ts";
import type { Invoice, InvoiceLine, PayStatus } from "../../common/records.ts";
import {
  cutAfterChange,
  entriesOf,
  invoiceDay,
  invoiceDiscount,
  isClassic,
  lineDiscount,
  linesOf,
  partyIdOf,
  payState,
  pickedDay,
  storedTotals,
  sum,
  type Totals,
  taxPercentOf,
  writtenSeller,
} from "./invoice.ts";
import { DEFAULTS, type InvoiceSettings, roundingOf, usualTax } from "./settings.ts";

/** The classic builder's form of an invoice: a sheet filled in like a printed one, in whole amounts. */

export const CLASSIC_TITLE = "فاکتور فروش";

type Mode = "fixed" | "percent";

export interface ClassicLine {
  name: string;
  qty: number;
  unit: string;
  price: number;
  /** An amount, or in percent mode a percent. */
  disc: number;
  discMode: Mode;
  suggestPrice: number;
  /** Not on the sheet; carried for an invoice of the modern builder. */
  note?: string;
  showNote?: boolean;
  ofJob?: string;
}

export interface ClassicForm {
  title: string;
  number: string;
  status: PayStatus;
  currency: string;
  sellerNames: string[];
  sellerPhones: string[];
  sellerAddresses: string[];
  buyerNames: string[];
  buyerPhones: string[];
  buyerAddresses: string[];
  items: ClassicLine[];
  payName: string;
  payCard: string;
  payAccount: string;
  payIban: string;
  jy: number;
  jm: number;
  jd: number;
  globalDiscOn: boolean;
  globalDiscMode: Mode;
  globalDisc: number;
  customerId: string;
  customerName: string;
  alias: string;
  jobId: string;
  editingId: string | null;
}

const within = (value: number, top: number): number => Math.min(Math.max(0, value || 0), Math.max(0, top));
const discountOn = (amount: number, mode: Mode, typed: number): number =>
  mode === "percent" ? Math.round((amount * within(typed, 100)) / 100) : within(typed, amount);

export const classicLineAmount = (line: ClassicLine): number =>
  Math.max(0, Math.round(readNumber(line.qty) * readNumber(line.price)));
export const classicLineDiscount = (line: ClassicLine): number =>
  discountOn(classicLineAmount(line), line.discMode, line.disc);

type Rules = Pick<
  Partial<InvoiceSettings>,
  "taxEnabled" | "taxPercent" | "roundEnabled" | "roundAmount" | "currency"
>;

/**
 * The amounts of the sheet. An edited invoice keeps its own tax percent, and as long as nothing that bears on money
 * is changed, all its amounts.
 */
export function classicTotals(form: ClassicForm, settings: Rules, stored?: Invoice | null): Totals {
  if (stored && stored.total != null && moneyOf(form) === moneyOf(classicForm(stored))) {
    return storedTotals(stored);
  }
  const subtotal = sum(form.items.map(classicLineAmount));
  const discounts = sum(form.items.map(classicLineDiscount));
  const discount = form.globalDiscOn
    ? discountOn(subtotal - discounts, form.globalDiscMode, form.globalDisc)
    : 0;
  const rest = subtotal - discounts - discount;
  const percent = stored ? taxPercentOf(stored) : usualTax(settings);
  const tax = percent > 0 ? Math.round((rest * percent) / 100) : 0;
  const amount = rest + tax;
  const step = roundingOf(settings, form.currency);
  // down to a whole multiple
  const roundCut = stored ? cutAfterChange(amount, step, stored) : step && amount % step;
  return { subtotal, lineDiscount: discounts, discount, tax, roundCut, total: amount - roundCut };
}

const moneyOf = (form: ClassicForm): string =>
  JSON.stringify([
    form.globalDiscOn && [form.globalDiscMode, form.globalDisc],
    form.items.map((line) => [readNumber(line.qty), line.price, line.discMode, line.disc]),
  ]);

/** A stored invoice as the sheet shows it. Seller fields that the record lacks stay empty, for the settings to fill. */
export function classicForm(invoice: Invoice): ClassicForm {
  const listed = (first: string | undefined, all?: string[]) => {
    const entries = entriesOf(first, all);
    return entries.length ? entries : [""];
  };
  const discount = invoiceDiscount(invoice);
  const customerId = partyIdOf(invoice);
  return {
    title: invoice.title || CLASSIC_TITLE,
    number: String(invoice.number ?? ""),
    status: sheetStatus(invoice),
    currency: currencyOf(invoice),
    sellerNames: listed(writtenSeller(invoice), invoice.sellerNames),
    sellerPhones: listed(invoice.sellerPhone, invoice.sellerPhones),
    sellerAddresses: listed(invoice.sellerAddress, invoice.sellerAddresses),
    buyerNames: listed(invoice.alias || invoice.realCustomerName || invoice.customerName, invoice.buyerNames),
    buyerPhones: listed(invoice.customerPhone, invoice.buyerPhones),
    buyerAddresses: listed(invoice.customerAddress, invoice.buyerAddresses),
    items: linesOf(invoice).map(sheetLine),
    payName: invoice.payName ?? "",
    payCard: invoice.payCard ?? "",
    payAccount: invoice.payAccount ?? "",
    payIban: invoice.payIban ?? "",
    // a picked date stays as it is, even one that its month does not have
    ...(pickedDay(invoice) ?? isoToJalaliParts(invoiceDay(invoice))),
    globalDiscOn: isClassic(invoice) ? !!invoice.globalDiscOn : discount > 0,
    globalDiscMode: (isClassic(invoice) && invoice.globalDiscMode) || "fixed",
    globalDisc: isClassic(invoice) ? (invoice.globalDisc ?? invoice.globalDiscount ?? 0) : discount,
    customerId,
    // a name that was only written on the sheet is no party
    customerName: invoice.realCustomerName || (customerId && invoice.customerName) || "",
    alias: invoice.alias ?? "",
    jobId: invoice.jobId || invoice.linkedJobId || "",
    editingId: invoice.id,
  };
}

/** What the user marked; where the account says otherwise of money received, that holds. */
function sheetStatus({ payStatus, status = "unpaid", customerId }: Invoice): PayStatus {
  const marked = payStatus || status;
  if (marked === "unpaid" || !isRealCustomer(customerId)) return marked;
  return status === "paid_discount" ? "paid" : status;
}

export function sheetLine(line: InvoiceLine): ClassicLine {
  const discMode = line.discMode ?? (line.discountPercent ? "percent" : "fixed");
  return {
    name: line.name,
    qty: line.count,
    unit: line.unit,
    price: line.price,
    disc: discMode === "percent" ? (line.discountPercent ?? 0) : lineDiscount(line),
    discMode,
    suggestPrice: line.price,
    note: line.note,
    showNote: line.showNote,
    ...(line.ofJob && { ofJob: line.ofJob }),
  };
}

/**
 * The first line, counted from 1, that has an amount but no name: it would count in the total and be missing from the
 * record. 0 when there is none, or when the stored invoice had it already.
 */
export function unnamedLine(form: ClassicForm, stored?: Invoice | null): number {
  if (stored && moneyOf(form) === moneyOf(classicForm(stored))) return 0;
  return form.items.findIndex((line) => !line.name.trim() && classicLineAmount(line) > 0) + 1;
}

/** The record of the sheet, laid over the stored invoice when one is edited. */
export function classicRecord(
  id: string,
  form: ClassicForm,
  settings: Partial<InvoiceSettings>,
  stored?: Invoice | null,
): Invoice {
  const totals = classicTotals(form, settings, stored);
  const written = writtenEntries(form);
  const [sellerName = "", sellerPhone = "", sellerAddress = ""] = [
    written.sellerNames[0],
    written.sellerPhones[0],
    written.sellerAddresses[0],
  ];
  const [buyerName = ""] = written.buyerNames;
  // a name written over the party's own is what he is called on this invoice
  const alias =
    !form.customerName || !buyerName ? form.alias : buyerName === form.customerName ? "" : buyerName;
  const kept: Partial<Invoice> = { ...stored };
  for (const field of ["lineDiscount", "itemsSum", ...ENTRIES] as const) delete kept[field];
  for (const field of ENTRIES) if (written[field].length > 1) kept[field] = written[field];
  const record: Invoice = {
    createdAt: new Date().toISOString(),
    ...kept,
    id,
    number: form.number,
    title: form.title || CLASSIC_TITLE,
    customerId: form.customerId,
    customerIds: isRealCustomer(form.customerId) ? [form.customerId] : [],
    customerName: alias || form.customerName || buyerName,
    realCustomerName: form.customerName,
    alias,
    customerPhone: written.buyerPhones[0] ?? "",
    customerAddress: written.buyerAddresses[0] ?? "",
    jobId: form.jobId || null,
    linkedJobId: form.jobId || null,
    date: savedDay(form, stored),
    jalaliDate: dateText(form),
    items: form.items.filter((line) => line.name.trim()).map(recordLine),
    total: totals.total,
    subtotal: totals.subtotal,
    discount: totals.lineDiscount + totals.discount,
    itemDiscount: totals.lineDiscount,
    globalDiscount: totals.discount,
    globalDiscMode: form.globalDiscMode,
    globalDiscOn: form.globalDiscOn,
    globalDisc: form.globalDisc,
    tax: totals.tax,
    taxPercent: stored ? taxPercentOf(stored) : readNumber(settings.taxPercent),
    roundCut: totals.roundCut,
    payStatus: form.status,
    currency: form.currency || settings.currency || TOMAN,
    builder: "nostalgic",
    sellerName,
    sellerPhone,
    sellerAddress,
    bizName: sellerName || settings.bizName || "",
    bizPhone: sellerPhone || settings.bizPhone || "",
    bizAddress: sellerAddress || settings.bizAddress || "",
    payName: form.payName || settings.payName || "",
    payCard: form.payCard || settings.payCard || "",
    payAccount: form.payAccount || settings.payAccount || "",
    payIban: form.payIban || settings.payIban || "",
    note: settings.footerEnabled ? (settings.footer ?? "") : "",
  };
  // a mark on the sheet moves no money: what a customer owes, his account says
  const isBooked = isRealCustomer(form.customerId) || !!stored?.paidAmount;
  record.status = isBooked ? payState(record) : form.status;
  return record;
}

const ENTRIES = [
  ...(["buyerNames", "buyerPhones", "buyerAddresses"] as const),
  ...(["sellerNames", "sellerPhones", "sellerAddresses"] as const),
];

/** What is filled in. The application's own name, which stands where no seller was set, gives way to any other. */
function writtenEntries(form: ClassicForm): Pick<ClassicForm, (typeof ENTRIES)[number]> {
  const filled = (key: (typeof ENTRIES)[number]) => form[key].filter((entry) => entry.trim());
  const sellers = filled("sellerNames");
  const own = sellers.filter((name) => name !== DEFAULTS.bizName);
  return {
    buyerNames: filled("buyerNames"),
    buyerPhones: filled("buyerPhones"),
    buyerAddresses: filled("buyerAddresses"),
    sellerNames: own.length ? own : sellers,
    sellerPhones: filled("sellerPhones"),
    sellerAddresses: filled("sellerAddresses"),
  };
}

/** A draft with all fields: an older one lacks what the sheet has got since. */
export const wholeForm = (draft: ClassicForm | null): ClassicForm => ({
  ...classicForm({ id: "" }),
  // begun in the one of the settings
  currency: "",
  ...draft,
});

/** An edit leaves an invoice in the month in which it counts, unless the user puts its date right. */
function savedDay(form: ClassicForm, stored?: Invoice | null): string {
  if (!stored?.date) return todayUtc();
  const same = dateText(form) === dateText(classicForm(stored));
  return same ? stored.date : jalaliPartsToIso(form.jy, form.jm, form.jd);
}

export function recordLine(line: ClassicLine): InvoiceLine {
  const count = readNumber(line.qty) || 1;
  const percent = line.discMode === "percent" ? within(line.disc, 100) : 0;
  const discount = classicLineDiscount(line);
  return {
    name: line.name,
    count,
    qty: count,
    unit: line.unit,
    price: readNumber(line.price),
    discount,
    discMode: line.discMode,
    discountPercent: percent,
    total: Math.max(0, classicLineAmount(line) - discount),
    ...(line.note ? { note: line.note, showNote: line.showNote } : {}),
    ...(line.ofJob && { ofJob: line.ofJob }),
  };
}
