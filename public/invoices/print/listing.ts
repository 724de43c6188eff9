import { todayUtc } from "../../common/jalali.ts";
import type { Invoice } from "../../common/records.ts";
import { AppDB } from "../../core/db.ts";
import { findCustomer } from "../../customers/lookup.ts";
import { isRealCustomer } from "../invoice.ts";
import { type InvoiceFilter, type Standing, standingOf } from "./states.ts";

/** An invoice as the list shows it. */
export interface ListedInvoice extends Standing {
  invoice: Invoice;
  party: string;
}

export const SORTS: Record<string, string> = {
  "date-desc": "مرتبسازی: تاریخ (جدیدتر)",
  "date-asc": "مرتبسازی: تاریخ (قدیمیتر)",
  "amount-desc": "مرتبسازی: مبلغ (زیاد→کم)",
  "amount-asc": "مرتبسازی: مبلغ (کم→زیاد)",
  status: "مرتبسازی: وضعیت",
};

const STATUS_ORDER: Standing["status"][] = ["overdue", "unpaid", "partial", "paid"];

type Order = (a: ListedInvoice, b: ListedInvoice) => number;

const dayOf = ({ invoice }: ListedInvoice): string => invoice.date || invoice.createdAt || "";
const compare = (a: string, b: string): number => (a < b ? -1 : Number(a > b));
const newestFirst: Order = (a, b) => compare(dayOf(b), dayOf(a));

const ORDERS: Record<string, Order> = {
  "date-asc": (a, b) => compare(dayOf(a), dayOf(b)),
  "amount-desc": (a, b) => b.total - a.total,
  "amount-asc": (a, b) => a.total - b.total,
  status: (a, b) => STATUS_ORDER.indexOf(a.status) - STATUS_ORDER.indexOf(b.status) || newestFirst(a, b),
};

export function listedInvoices(filter: InvoiceFilter, sort: string): ListedInvoice[] {
  const today = todayUtc();
  return AppDB.list<Invoice>("savedInvoices")
    .filter(Boolean)
    .map((invoice) => ({ invoice, party: partyOf(invoice), ...standingOf(invoice, today) }))
    .filter(({ status }) => filter === "all" || status === filter)
    .sort(ORDERS[sort] ?? newestFirst);
}

/** A customer by the name he has now; one who is gone by the name on the invoice. */
export function partyOf({ customerId, customerName }: Invoice): string {
  const known = isRealCustomer(customerId) ? findCustomer(customerId)?.name : "";
  return known || customerName || "بدون طرف حساب";
}

export function matchesSearch({ invoice, party }: ListedInvoice, query: string): boolean {
  const { title, number, note } = invoice;
  const { description } = invoice as { description?: string };
  return [party, title, number, note || description].some((text) =>
    String(text ?? "")
      .toLowerCase()
      .includes(query),
  );
}
