import { own } from "../../common/own.ts";
import { PAY_STATES, type State } from "../../common/pay-state.ts";
import type { Invoice, Job } from "../../common/records.ts";
import { DUE_STATES, standingOf } from "../../core/invoices/standing.ts";
import { jobPayState, PAY_BADGES } from "../../core/jobs/pay-state.ts";
import { Accounting } from "../../core/ledger/accounting.ts";
import { badge, payBadge } from "../../ui/badge.ts";

/** The names and marks of the profile's invoices and jobs. */

export const DOCUMENT_NAMES: Record<string, string> = { invoice: "فاکتور", job: "کار" };

const MERGED: State = { label: "مبلغ با کار یکی شده", cls: "inv-merged" };

/** The marks stay on an invoice that was taken off its job, or whose job was cancelled: it is owed on its own again. */
const isWithinJob = (invoice: Invoice): boolean =>
  Accounting.isInvoiceMergedWithJob(invoice) && Accounting.invoiceCoveredByJob(invoice);

function payInfo(invoice: Invoice): State {
  if (isWithinJob(invoice)) return MERGED;
  const { total, pay } = standingOf(invoice);
  return PAY_STATES[total > 0 ? pay : "none"];
}

/** The one state that colours an invoice: how it is paid, else whether it is due. */
export function invoiceStatusInfo(invoice: Invoice): State {
  const { pay, due } = standingOf(invoice);
  return pay === "unpaid" || isWithinJob(invoice) ? DUE_STATES[due] : PAY_STATES[pay];
}

export const invoicePayBadge = (invoice: Invoice) => payBadge(payInfo(invoice));
export const invoiceDueBadge = (invoice: Invoice) =>
  badge(DUE_STATES[standingOf(invoice).due], "وضعیت فاکتور");
export const invoiceStatusBadge = (invoice: Invoice) => badge(invoiceStatusInfo(invoice));
export const jobPayBadge = (job: Job) => payBadge(PAY_BADGES[jobPayState(job)]);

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
  const [label, cls] = own(JOB_STATUSES, status) ?? [status, "job-new"];
  return badge({ label, cls });
};
