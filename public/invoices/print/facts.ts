import { isRealCustomer } from "../../common/ids.ts";
import { daysBetween, jalaliText } from "../../common/jalali.ts";
import { readNumber } from "../../common/money.ts";
import { own } from "../../common/own.ts";
import { pictureAddress } from "../../common/picture-address.ts";
import type { Customer, Invoice, InvoiceLine } from "../../common/records.ts";
import { isolated } from "../../common/texts.ts";
import { findCustomer, getCustomerPhonesArr } from "../../core/customers/customers.ts";
import {
  entriesOf,
  invoiceDay,
  isClassic,
  lineAmount,
  lineDiscount,
  linesOf,
  storedTotals,
  sum,
  type Totals,
  writtenSeller,
} from "../../core/invoices/invoice.ts";
import { DEFAULTS, type InvoiceSettings, roundingOf } from "../../core/invoices/settings.ts";

/** What is printed of an invoice, whichever layout prints it. */

export type PrintSettings = Partial<InvoiceSettings>;

/**
 * The printed amounts. They are the record's own, so that they add up to what the customer owes; an invoice without a
 * total, such as a sample, is taxed and rounded by the settings.
 */
export function printedTotals(invoice: Invoice, settings: PrintSettings): Totals {
  const stored = withinReach(storedTotals(invoice));
  if (invoice.total) return stored;

  const rest = Math.max(0, stored.subtotal - stored.lineDiscount - stored.discount);
  const percent = invoice.taxPercent || readNumber(settings.taxPercent);
  const tax = settings.taxEnabled ? invoice.tax || Math.round((rest * percent) / 100) : 0;
  const cut = stored.roundCut || roundingOf(settings, invoice.currency);
  const roundCut = Math.min(cut, rest + tax);
  return { ...stored, tax, roundCut, total: rest + tax - roundCut };
}

/** A discount takes no more than there is. */
function withinReach(totals: Totals): Totals {
  const lineDiscount = Math.min(totals.lineDiscount, totals.subtotal);
  return { ...totals, lineDiscount, discount: Math.min(totals.discount, totals.subtotal - lineDiscount) };
}

export interface PrintedLine extends InvoiceLine {
  /** Count times price. */
  amount: number;
  net: number;
}

/** The lines with the amounts that their builder counted: the classic one works in whole ones. */
export function printedLines(invoice: Invoice): PrintedLine[] {
  return linesOf(invoice).map((line) => {
    const whole = isClassic(invoice) && line.total !== undefined;
    const amount = whole ? Math.round(lineAmount(line)) : lineAmount(line);
    const discount = whole ? line.discount : lineDiscount(line);
    return { ...line, amount, discount, net: Math.max(0, amount - discount) };
  });
}

/** What leads from the sum of the lines to the sum to pay, as far as there is any. */
export function stepsToTotal({ discount, tax, roundCut }: Totals): [label: string, amount: number][] {
  const steps: [string, number][] = [
    ["تخفیف فاکتور", discount],
    ["مالیات", tax],
    ["کسر رند", roundCut],
  ];
  return steps.filter(([, amount]) => amount !== 0);
}

/** The same from the lines' own sums: a discount beyond its line's amount lowers the others. */
export function stepsFromNets(
  totals: Totals,
  lines: readonly PrintedLine[],
): [label: string, amount: number][] {
  const beyond = sum(lines.map((line) => Math.max(0, line.discount - line.amount)));
  const discount = Math.min(totals.discount + Math.round(beyond), sum(lines.map(({ net }) => net)));
  return stepsToTotal({ ...totals, discount });
}

/** The day as the classic builder's user picked it, else worked out from the date. */
export const printedDate = (invoice: Invoice): string =>
  invoice.jalaliDate || jalaliText(invoiceDay(invoice));

export function dueText(invoice: Invoice): string {
  const days = invoice.dueDate ? daysBetween(invoiceDay(invoice), invoice.dueDate) : 0;
  return days > 0 ? `${days} روزه` : "";
}

/** Of several names, phones or addresses all, in one text. */
export interface Party {
  name: string;
  phone: string;
  address: string;
}

/** What the classic builder's user wrote on the sheet is what the paper says; else the customer's own details. */
export function buyer(invoice: Invoice): Party {
  const { customerId, customerName, alias, customerPhone, customerAddress } = invoice;
  const customer = isRealCustomer(customerId) ? (findCustomer(customerId) as AnyCustomer | null) : null;
  return {
    name:
      together(customerName || alias, invoice.buyerNames) ||
      (isRealCustomer(customerId) ? customer?.name || "مشتری" : "بدون طرف حساب"),
    phone:
      phones(customerPhone, invoice.buyerPhones) ||
      customer?.phone ||
      (customer && getCustomerPhonesArr(customer)[0]) ||
      "",
    address: together(customerAddress, invoice.buyerAddresses) || customer?.address || customer?.addr || "",
  };
}

const BETWEEN_ENTRIES = "، ";
const phones = (first?: string, all?: string[]): string => entriesOf(first, all).join(BETWEEN_ENTRIES);
/** Names or addresses: a Latin one turns none of the others around. */
const together = (first?: string, all?: string[]): string => {
  const entries = entriesOf(first, all);
  return entries.length > 1 ? entries.map(isolated).join(BETWEEN_ENTRIES) : (entries[0] ?? "");
};

type AnyCustomer = Customer & { addr?: string };

/** Likewise: what the sheet lacks is filled out of the settings. */
export const seller = (invoice: Invoice, settings: PrintSettings): Party => ({
  name: together(writtenSeller(invoice), invoice.sellerNames) || settings.bizName || DEFAULTS.bizName,
  phone: phones(invoice.sellerPhone, invoice.sellerPhones) || settings.bizPhone || "",
  address: together(invoice.sellerAddress, invoice.sellerAddresses) || settings.bizAddress || "",
});

const UNPAID = "تسویه نشده";
const PAID = "تسویه شده";
const STATUS_LABELS: Record<string, string> = {
  unpaid: UNPAID,
  open: UNPAID,
  new: UNPAID,
  draft: "پیشنویس",
  pending: "در انتظار",
  partial: "پرداخت جزئی",
  paid: PAID,
  settled: PAID,
  closed: PAID,
  paid_discount: "تسویه با تخفیف",
  overdue: "سررسید گذشته",
};

export function statusLabel(invoice: Invoice): string {
  const status = invoice.status || invoice.payStatus || "";
  const code = status.trim().toLowerCase();
  if (!code) return "—";
  return own(STATUS_LABELS, code) ?? (/[\u0600-\u06ff]/.test(status) ? status : UNPAID);
}

export interface Mark {
  alt: string;
  source: string;
  /** In pixels. */
  height: number;
  /** In degrees. */
  turn: number;
}

/** The seller's signature and stamp, as far as they are printed. */
export function sellerMarks(settings: PrintSettings): Mark[] {
  const { signatureData, signatureSize, signatureRot, stampData, stampSize, stampRot } = settings;
  const marks = [
    settings.showSign !== false && markOf("امضا", signatureData, signatureSize, signatureRot),
    settings.showStamp !== false && markOf("مهر", stampData, stampSize, stampRot),
  ];
  return marks.filter((mark) => !!mark);
}

function markOf(alt: string, picture: unknown, size: unknown, rotation: unknown): Mark | null {
  const source = pictureAddress(picture);
  if (!source) return null;
  const height = Number.parseInt(String(size), 10);
  const turn = (Number.parseInt(String(rotation), 10) || 0) % 360;
  return {
    alt,
    source,
    height: Number.isNaN(height) ? 48 : Math.min(120, Math.max(24, height)),
    turn: turn < 0 ? turn + 360 : turn,
  };
}

/** The lines for signatures stand even when there is no picture to put on them. */
export const hasSignatures = (settings: PrintSettings): boolean =>
  settings.showSign !== false || sellerMarks(settings).length > 0;
