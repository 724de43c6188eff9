import { html } from "lit-html";
import { formatDate } from "../../common/jalali.ts";
import { faDigits, toman } from "../../common/money.ts";
import { newestFirst } from "../../common/order.ts";
import type { Job } from "../../common/records.ts";
import { Accounting } from "../../core/ledger/accounting.ts";
import { closeSheet } from "../../ui/sheets.ts";
import { jobPayBadge, jobStatusBadge } from "./badges.ts";
import { editJob } from "./job-form.ts";
import { customer, customerJobs, refresh } from "./page.ts";
import { showPanel } from "./panel.ts";

const PANEL = "doneJobsOverlay";
const dateOf = (job: Job) => job.scheduledAt || job.completedAt || job.createdAt;

export function openDoneJobsPanel(): void {
  const jobs = newestFirst(
    customerJobs().filter((job) => job.status === "done"),
    dateOf,
  );
  const list = jobs.length
    ? html`<p class="field">${faDigits(jobs.length)} کار</p>${jobs.map(doneJob)}`
    : html`<p class="empty">کار انجامشدهای نیست.</p>`;
  showPanel(PANEL, "کارهای انجامشده", html`<div id="doneJobsListBody">${list}</div>`);
}

const doneJob = (job: Job) => {
  const amount = job.amount ?? 0;
  return html`
    <article class="card">
      <div><b>${job.title || "بدون عنوان"}</b> ${jobStatusBadge(job)} ${jobPayBadge(job)}</div>
      <div class="row spread">
        <small>${formatDate(dateOf(job))}${job.description ? ` · ${job.description.slice(0, 40)}` : ""}</small>
        <span class="amount">${amount ? toman(amount) : "—"}</span>
      </div>
      <div class="buttons">
        <button class="btn-neutral" type="button" @click=${() => editDoneJob(job.id)}>ویرایش</button>
        <button class="btn-danger" type="button" @click=${() => deleteDoneJob(job.id)}>حذف</button>
      </div>
    </article>`;
};

function editDoneJob(id: string): void {
  closeSheet(PANEL);
  editJob(id);
}

function deleteDoneJob(id: string): void {
  if (!confirm("این کار حذف شود؟") || !Accounting.removeDocument("job", id, customer().id)) return;
  refresh();
  openDoneJobsPanel();
}
