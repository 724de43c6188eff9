/*
 * Shows the customer's jobs whose status is done, newest first, with a count and a card for each.
 * The cards pass only the job's id to the edit and delete functions, so the record is looked up at
 * the click and not taken from the drawn list.
 */
import { html } from "lit-html";
import { formatDate } from "../../common/jalali.ts";
import { faDigits, toman } from "../../common/money.ts";
import { newestFirst } from "../../common/order.ts";
import type { Job } from "../../common/records.ts";
import { findJob } from "../../core/jobs/record.ts";
import { Accounting } from "../../core/ledger/accounting.ts";
import { jobDeletionQuestion } from "../../sheets/job-amount.ts";
import { dotted } from "../../ui/dotted.ts";
import { written } from "../../ui/written.ts";
import { jobPayBadge, jobStatusBadge } from "./badges.ts";
import { editJob } from "./job-form.ts";
import { customer, customerJobs, refresh } from "./page.ts";
import { panel } from "./panel.ts";

/**
 * One date serves both the sorting and the card, so the order matches what is read. The scheduled
 * time wins even when the job was completed on another day; the creation time is the last resort.
 */
const dateOf = (job: Job) => job.scheduledAt || job.completedAt || job.createdAt;

export const openDoneJobsPanel = (): void => done.open();

const done = panel("doneJobsOverlay", "کارهای انجامشده", () => {
  const jobs = newestFirst(
    customerJobs().filter((job) => job.status === "done"),
    dateOf,
  );
  return html`<div id="doneJobsListBody">${
    jobs.length
      ? html`<p class="field">${faDigits(jobs.length)} کار</p>${jobs.map(doneJob)}`
      : html`<p class="empty">کار انجامشدهای نیست.</p>`
  }</div>`;
});

const doneJob = (job: Job) => {
  // A missing amount and an amount of 0 look the same on the card: both show a dash in place of a
  // sum.
  const amount = job.amount ?? 0;
  return html`
    <article class="card">
      <div><b><bdi>${written(job.title || "بدون عنوان")}</bdi></b> ${jobStatusBadge(job)} ${jobPayBadge(job)}</div>
      <div class="row spread">
        <small>${dotted(formatDate(dateOf(job)), job.description?.slice(0, 40))}</small>
        <span class="amount">${amount ? toman(amount) : "—"}</span>
      </div>
      <div class="buttons">
        <button class="btn-neutral" type="button" @click=${() => editDoneJob(job.id)}>ویرایش</button>
        <button class="btn-danger" type="button" @click=${() => deleteDoneJob(job.id)}>حذف</button>
      </div>
    </article>`;
};

/**
 * This sheet closes before the job form opens, so the two do not lie on top of each other.
 */
function editDoneJob(id: string): void {
  done.close();
  editJob(id);
}

function deleteDoneJob(id: string): void {
  const question = "این کار برای همیشه حذف شود؟ دیگر قابل برگشت نیست.";
  // The job is fetched at this moment, so the question is built on its present state.
  if (!confirm(jobDeletionQuestion(question, findJob(id)))) return;
  if (Accounting.removeDocument("job", id, customer().id)) refresh();
}
