import type { PayStatus } from "./records.ts";

/** A state as it is shown: its words, and the class that colours them. */
export interface State {
  label: string;
  cls: string;
}

/** How far a job or an invoice is paid; "none" where it has no amount. */
export type PayState = PayStatus | "none";

export const PAY_STATES: Record<PayState, State> = {
  none: { label: "بدون مبلغ", cls: "st-progress" },
  paid: { label: "تسویه شده", cls: "inv-paid" },
  paid_discount: { label: "تسویه با تخفیف", cls: "inv-paid-discount" },
  partial: { label: "پرداخت جزئی", cls: "st-progress" },
  unpaid: { label: "پرداختنشده", cls: "inv-overdue" },
};

export function payStateOf(total: number, paid: number, discount: number): PayStatus {
  if (total > 0 && paid + discount >= total) {
    return discount > 0 && paid < total ? "paid_discount" : "paid";
  }
  return paid > 0 || discount > 0 ? "partial" : "unpaid";
}
