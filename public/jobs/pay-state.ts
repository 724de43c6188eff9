import { amountOf, TOLERANCE } from "../common/money.ts";
import type { Job } from "../common/records.ts";
import { Accounting } from "../core/accounting.ts";
import { hasCustomer } from "./record.ts";

export type PayState = "none" | "paid" | "paid_discount" | "partial" | "unpaid";

/** Label and badge class of each state on the lists. */
export const PAY_BADGES: Record<PayState, { label: string; cls: string }> = {
  none: { label: "بدون مبلغ", cls: "st-progress" },
  paid: { label: "تسویه", cls: "inv-paid" },
  paid_discount: { label: "تسویه با تخفیف", cls: "inv-paid-discount" },
  partial: { label: "پرداخت جزئی", cls: "st-progress" },
  unpaid: { label: "پرداختنشده", cls: "inv-overdue" },
};

/** The pay state of a job in a list, from what the ledger holds on it and on its invoices. */
export function jobPayState(job: Job): PayState {
  const total = Math.max(amountOf(job.amount), Accounting.jobEffectiveChargeAmount(job));
  const paid = hasCustomer(job)
    ? Accounting.jobEffectivePaid(job.customerId!, job.id)
    : { paid: amountOf(job.paidAmount), discount: amountOf(job.settledDiscount) };
  return total > 0 ? stateOf(total, paid) : "none";
}

function stateOf(total: number, { paid, discount }: { paid: number; discount: number }): PayState {
  if (total > 0 && paid + discount >= total - TOLERANCE) {
    return discount > 0 && paid < total ? "paid_discount" : "paid";
  }
  return paid > 0 || discount > 0 ? "partial" : "unpaid";
}

export interface PaySummary {
  /** What the job charges its customer now: nothing once it is cancelled. */
  total: number;
  paid: number;
  discount: number;
  remain: number;
  state: PayState;
}

export function jobPaySummary(job: Job): PaySummary {
  const charged = Accounting.jobEffectiveChargeAmount(job);
  const total = (job.contractPrice && amountOf(job.amount)) || charged;
  const { paid, discount } = Accounting.jobEffectivePaid(job.customerId, job.id);
  const remain = Math.max(0, total - paid - discount);
  const state = total > 0 || job.contractPrice ? stateOf(total, { paid, discount }) : "none";
  return { total, paid, discount, remain, state };
}
