import { invoiceWorth } from "../../common/currency.ts";
import { isRealCustomer } from "../../common/ids.ts";
import { todayUtc } from "../../common/jalali.ts";
import { compare } from "../../common/order.ts";
import type { Invoice } from "../../common/records.ts";
import type { Finder } from "../../common/search.ts";
import { findCustomer } from "../../core/customers/customers.ts";
import { openInvoices } from "../../core/invoices/open.ts";
import { type InvoiceFilter, type Standing, standingOf } from "../../core/invoices/standing.ts";
import { AppDB } from "../../core/store/db.ts";

export const SORTS: Record<string, string> = {
  "date-desc": "مرتبسازی: تاریخ (جدیدتر)",
  "date-asc": "مرتبسازی: تاریخ (قدیمیتر)",
  "amount-desc": "مرتبسازی: مبلغ (زیاد→کم)",
  "amount-asc": "مرتبسازی: مبلغ (کم→زیاد)",
  status: "مرتبسازی: وضعیت",
};

const STATUS_ORDER: Standing["status"][] = ["overdue", "unpaid", "partial", "paid"];

type Order = (a: Invoice, b: Invoice) => number;

const dayOf = ({ date, createdAt }: Invoice): string => date || createdAt || "";
const newestFirst: Order = (a, b) => compare(dayOf(b), dayOf(a));

const ORDERS: Record<string, Order> = {
  "date-asc": (a, b) => compare(dayOf(a), dayOf(b)),
  "amount-desc": (a, b) => invoiceWorth(b) - invoiceWorth(a),
  "amount-asc": (a, b) => invoiceWorth(a) - invoiceWorth(b),
};

/** Where an invoice stands takes the ledger to tell: it is asked for every invoice only where the choice needs it. */
export function listedInvoices(filter: InvoiceFilter, sort: string): Invoice[] {
  const invoices = filter === "open" ? openInvoices() : AppDB.list("savedInvoices");
  const every = filter === "all" || filter === "open";
  if (every && sort !== "status") return [...invoices].sort(ORDERS[sort] ?? newestFirst);

  const rank = standings();
  const byStatus: Order = (a, b) => rank.get(a)! - rank.get(b)! || newestFirst(a, b);
  const wanted = STATUS_ORDER.indexOf(filter as Standing["status"]);
  return invoices
    .filter((invoice) => every || rank.get(invoice) === wanted)
    .sort(sort === "status" ? byStatus : (ORDERS[sort] ?? newestFirst));
}

/** The place of every invoice in the order of states, worked out once until a record or the day changes. */
export function standings(): ReadonlyMap<Invoice, number> {
  const today = todayUtc();
  const from = ACCOUNTS.map((key) => AppDB.list(key));
  if (known?.today !== today || known.from.some((list, i) => list !== from[i])) {
    const rank = from[0]!.map((one) => {
      const invoice = one as Invoice;
      return [invoice, STATUS_ORDER.indexOf(standingOf(invoice, today).status)] as const;
    });
    known = { today, from, rank: new Map(rank) };
  }
  return known.rank;
}

const ACCOUNTS = ["savedInvoices", "ledger", "payments", "jobs", "customers"] as const;
let known: { today: string; from: unknown[]; rank: Map<Invoice, number> } | null = null;
// the ledger changes its records in place
AppDB.onChange(() => (known = null));

/** A customer by the name he has now; one who is gone by the name on the invoice. */
export function partyOf({ customerId, customerName }: Invoice): string {
  const known = isRealCustomer(customerId) ? findCustomer(customerId)?.name : "";
  return known || customerName || "بدون طرف حساب";
}

export function matchesSearch(invoice: Invoice, found: Finder): boolean {
  const { title, number, note } = invoice;
  const { description } = invoice as { description?: string };
  return found(partyOf(invoice), title, number, note || description);
}
