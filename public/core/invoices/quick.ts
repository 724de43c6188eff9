import { newId, takenIn } from "../../common/ids.ts";
import { todayUtc } from "../../common/jalali.ts";
import type { Customer, Invoice, InvoiceLine, MediaItem } from "../../common/records.ts";
import { Accounting } from "../ledger/accounting.ts";
import { AppDB } from "../store/db.ts";
import { leadingNumber } from "./numbering.ts";

/** An invoice of one line, known by its title and final amount. */

export interface QuickInvoice {
  title: string;
  amount: number;
  media: readonly MediaItem[];
}

/**
 * Saves it in front of the others and charges the customer. Null when the store refuses, with nothing changed; the
 * user is not told.
 */
export function saveQuickInvoice(customer: Customer, quick: QuickInvoice): Invoice | null {
  const invoices = AppDB.list("savedInvoices");
  const invoice = quickInvoice(customer, quick, invoices);
  const store = () => {
    AppDB.put("savedInvoices", [invoice, ...invoices], { refused: "" });
    return Accounting.recordChargeForInvoice(invoice) ? invoice : null;
  };
  return AppDB.atomically(store, "");
}

function quickInvoice(
  { id: customerId, name }: Customer,
  { title, amount, media }: QuickInvoice,
  invoices: readonly Invoice[],
): Invoice {
  const number = nextNumber(invoices);
  const line: Partial<InvoiceLine> = { name: title || "بابت خدمات", qty: 1, price: amount, total: amount };
  return {
    id: newId("inv", takenIn(invoices), 100_000),
    number: String(number),
    title: title || `فاکتور #${number}`,
    customerId,
    customerIds: [customerId],
    customerName: name || "",
    date: todayUtc(),
    items: [line as InvoiceLine],
    total: amount,
    subtotal: amount,
    media: [...media],
    status: "unpaid",
    payStatus: "unpaid",
    createdAt: new Date().toISOString(),
  };
}

/** One more than the largest number in use; the builders count on their own. */
const nextNumber = (invoices: readonly Invoice[]): number =>
  invoices.reduce((most, invoice) => Math.max(most, leadingNumber(invoice)), 0) + 1;
