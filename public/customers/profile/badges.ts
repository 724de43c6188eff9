import { html } from "lit-html";
import { todayUtc } from "../../common/jalali.ts";
import { amountOf, TOLERANCE } from "../../common/money.ts";
import type { Invoice, Job } from "../../common/records.ts";
import { Accounting } from "../../core/accounting.ts";
import { jobPayState, PAY_BADGES } from "../../jobs/pay-state.ts";
import { invoicePaidDisc } from "../payments.ts";

/** How far an invoice or a job of the profile is paid, and the marks that say so. */

export interface State {
  key: string;
  label: string;
  cls: string;
}

const state = (key: string, label: string, cls: string): State => ({ key, label, cls });

const MERGED = state("merged", "مبلغ با کار یکی شده", "inv-merged");
const NO_AMOUNT = state("none", "بدون مبلغ", "st-progress");
export const PAID_WITH_DISCOUNT = state("paid_discount", "تسویه با تخفیف", "inv-paid-discount");
export const PAID = state("paid", "تسویه شده", "inv-paid");
export const PARTIAL = state("partial", "پرداخت جزئی", "st-progress");
export const UNPAID = state("unpaid", "پرداختنشده", "inv-overdue");

export const CLOSED = state("closed", "بسته", "inv-paid");
export const OVERDUE = state("overdue", "سررسید گذشته", "inv-overdue");
export const OPEN = state("open", "باز / در موعد", "inv-open");

const amounts = (invoice: Invoice) => {
  const total = amountOf(invoice.total);
  const { paid, disc } = invoicePaidDisc(invoice);
  return { total, paid, disc, covered: paid + disc >= total - TOLERANCE };
};

/** The invoice's own marks go before what the ledger makes of them. */
function invoiceIsMergedWithJob(invoice: Invoice): boolean {
  const { separateCharge, accountingMode, jobAmountMode, jobLinkChoice } = invoice;
  if (separateCharge === true || accountingMode === "separate" || jobAmountMode === "separate") return false;
  const joined = (mode?: string) => mode === "add" || mode === "replace";
  if (invoice.mergedWithJob || invoice.jobAmountApplied || joined(jobAmountMode) || joined(jobLinkChoice)) {
    return true;
  }
  return Accounting.isInvoiceMergedWithJob(invoice);
}

function invoicePayInfo(invoice: Invoice): State {
  if (invoiceIsMergedWithJob(invoice)) return MERGED;
  const { total, paid, disc, covered } = amounts(invoice);
  if (total <= 0) return NO_AMOUNT;
  if (covered) return disc > 0 && paid < total ? PAID_WITH_DISCOUNT : PAID;
  return paid > 0 || disc > 0 ? PARTIAL : UNPAID;
}

function invoiceDueInfo(invoice: Invoice): State {
  const { total, covered } = amounts(invoice);
  if (total > 0 && covered) return CLOSED;
  return invoice.dueDate && invoice.dueDate < todayUtc() ? OVERDUE : OPEN;
}

/** The one state that colours an invoice: how it is paid, else whether it is due. */
export function invoiceStatusInfo(invoice: Invoice): State {
  const pay = invoicePayInfo(invoice);
  return [PAID, PAID_WITH_DISCOUNT, PARTIAL].includes(pay) ? pay : invoiceDueInfo(invoice);
}

export const badge = ({ label, cls }: Pick<State, "label" | "cls">, title = "") =>
  html`<span class="status-badge ${cls}" title=${title}>${label}</span>`;

export const invoicePayBadge = (invoice: Invoice) => badge(invoicePayInfo(invoice), "وضعیت پرداخت");
export const invoiceDueBadge = (invoice: Invoice) => badge(invoiceDueInfo(invoice), "وضعیت فاکتور");
export const invoiceStatusBadge = (invoice: Invoice) => badge(invoiceStatusInfo(invoice));
export const jobPayBadge = (job: Job) => badge(PAY_BADGES[jobPayState(job)], "وضعیت پرداخت");

const JOB_STATUSES: Record<string, [label: string, cls: string]> = {
  new: ["جدید", "job-new"],
  todo: ["در صف انجام", "job-todo"],
  inprogress: ["در حال انجام", "job-inprogress"],
  scheduled: ["جدید", "job-new"],
  in_progress: ["جدید", "job-new"],
  postponed: ["تعویق", "job-postponed"],
  done: ["انجامشده", "job-done"],
  cancelled: ["کنسل", "job-cancelled"],
};

export const jobStatusBadge = ({ status = "new" }: Job) => {
  const [label, cls] = JOB_STATUSES[status] ?? [status, "job-new"];
  return badge({ label, cls });
};
