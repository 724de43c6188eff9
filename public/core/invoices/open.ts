import { invoiceWorth } from "../../common/currency.ts";
import type { Invoice } from "../../common/records.ts";
import { Accounting } from "../ledger/accounting.ts";
import { AppDB } from "../store/db.ts";

/** Invoices that still await money, by what the ledger holds for them. */
export const openInvoices = (): Invoice[] => AppDB.list("savedInvoices").filter(isOpen);

function isOpen(invoice: Invoice): boolean {
  const total = invoiceWorth(invoice);
  if (total <= 0) return false;
  const stored = {
    paid: invoice.paidAmount ?? 0,
    discount: invoice.settledDiscount ?? 0,
  };
  const { paid, discount } = invoice.customerId
    ? attempt(() => Accounting.paidOnInvoice(invoice), stored)
    : stored;
  return paid < total && paid + discount < total;
}

/** One damaged account must not take the whole screen with it. */
export function attempt<T>(work: () => T, otherwise: T): T {
  try {
    return work();
  } catch (error) {
    console.error("account", error);
    return otherwise;
  }
}
