import { todayUtc } from "../../common/jalali.ts";
import { readNumber, TOLERANCE } from "../../common/money.ts";
import type { Invoice } from "../../common/records.ts";
import { invoicePaidDisc } from "../../customers/payments.ts";
import {
  CLOSED,
  OPEN,
  OVERDUE,
  PAID,
  PAID_WITH_DISCOUNT,
  PARTIAL,
  type State,
  UNPAID,
} from "../../customers/profile/badges.ts";

/** Where an invoice of the list stands: what is paid of it, and whether it is due. */

export type InvoiceFilter = "all" | "unpaid" | "partial" | "overdue" | "paid";

export interface Standing {
  total: number;
  remain: number;
  pay: State;
  due: State;
  /** The one state that the filters, the order and the card's colour go by. */
  status: Exclude<InvoiceFilter, "all">;
}

export function standingOf(invoice: Invoice, today = todayUtc()): Standing {
  const total = readNumber(invoice.total);
  const { paid, disc, remain } = invoicePaidDisc(invoice);
  const settled = total > 0 && paid + disc >= total - TOLERANCE;
  const begun = total > 0 && (paid > 0 || disc > 0);
  const pay = settled ? (disc > 0 && paid < total ? PAID_WITH_DISCOUNT : PAID) : begun ? PARTIAL : UNPAID;
  const due = settled ? CLOSED : invoice.dueDate && invoice.dueDate < today ? OVERDUE : OPEN;
  const status = settled ? "paid" : begun ? "partial" : due === OVERDUE ? "overdue" : "unpaid";
  return { total, remain, pay, due, status };
}
