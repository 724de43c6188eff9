import { invoiceWorth } from "../../common/currency.ts";
import { todayUtc } from "../../common/jalali.ts";
import { payStateOf, type State } from "../../common/pay-state.ts";
import type { Invoice, PayStatus } from "../../common/records.ts";
import { type InvoicePaid, invoicePaidDisc } from "../ledger/receipts.ts";

/** Where an invoice stands: what is paid of it, and whether it is due. */

/** "open" comes from the home screen only, with all that it counts; no chip stands for it. */
export type InvoiceFilter = "all" | "unpaid" | "partial" | "overdue" | "paid" | "open";

export const DUE_STATES = {
  closed: { label: "بسته", cls: "inv-paid" },
  overdue: { label: "سررسید گذشته", cls: "inv-overdue" },
  open: { label: "باز / در موعد", cls: "inv-open" },
} satisfies Record<string, State>;

export interface Standing {
  total: number;
  remain: number;
  /** "unpaid" as well for an invoice without an amount. */
  pay: PayStatus;
  due: keyof typeof DUE_STATES;
  /** The one state that the filters, the order and the card's colour go by. */
  status: Exclude<InvoiceFilter, "all" | "open">;
}

/** What the ledger noted on the invoice itself, for a list whose accounts are not read yet. */
export function notedPaid(invoice: Invoice): InvoicePaid {
  const { paidAmount: paid = 0, settledDiscount: disc = 0 } = invoice;
  return { paid, disc, remain: Math.max(0, invoiceWorth(invoice) - paid - disc) };
}

export function standingOf(invoice: Invoice, today = todayUtc(), paidOf = invoicePaidDisc): Standing {
  const total = invoiceWorth(invoice);
  const { paid, disc, remain } = paidOf(invoice);
  const pay = total > 0 ? payStateOf(total, paid, disc) : "unpaid";
  const settled = pay === "paid" || pay === "paid_discount";
  const late = !!invoice.dueDate && invoice.dueDate < today;
  const due = settled ? "closed" : late ? "overdue" : "open";
  const status = settled ? "paid" : pay === "partial" ? pay : late ? "overdue" : "unpaid";
  return { total, remain, pay, due, status };
}
