import { PAY_STATES, type PayState, payStateOf, type State } from "../../common/pay-state.ts";
import type { Job } from "../../common/records.ts";
import { Accounting } from "../ledger/accounting.ts";
import { hasCustomer, isByContract } from "./record.ts";

/** The states as the jobs screen words them. */
export const PAY_BADGES: Record<PayState, State> = {
  ...PAY_STATES,
  paid: { ...PAY_STATES.paid, label: "تسویه" },
};

/** The pay state of a job in a list, from what the ledger holds on it and on its invoices. */
export function jobPayState(job: Job): PayState {
  const total = Math.max(job.amount ?? 0, Accounting.jobEffectiveChargeAmount(job));
  const { paid, discount } = hasCustomer(job)
    ? Accounting.jobEffectivePaid(job.customerId!, job.id)
    : { paid: job.paidAmount ?? 0, discount: job.settledDiscount ?? 0 };
  return total > 0 ? payStateOf(total, paid, discount) : "none";
}

/** The same by what the ledger noted on the job itself, for a list whose accounts are not read yet. */
export const notedPayState = ({ amount = 0, paidAmount = 0, settledDiscount = 0 }: Job): PayState =>
  amount > 0 ? payStateOf(amount, paidAmount, settledDiscount) : "none";

export interface PaySummary {
  /** What the job charges its customer now: nothing once it is cancelled. */
  total: number;
  paid: number;
  discount: number;
  remain: number;
  state: PayState;
}

export function jobPaySummary(job: Job): PaySummary {
  const total = Accounting.jobEffectiveChargeAmount(job);
  const { paid, discount } = Accounting.jobEffectivePaid(job.customerId, job.id);
  const remain = Math.max(0, total - paid - discount);
  const state = total > 0 || isByContract(job) ? payStateOf(total, paid, discount) : "none";
  return { total, paid, discount, remain, state };
}
