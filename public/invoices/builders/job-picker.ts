import { html } from "lit-html";
import { isRealCustomer } from "../../common/ids.ts";
import type { Job } from "../../common/records.ts";
import { finderOf } from "../../common/search.ts";
import { findCustomer } from "../../core/customers/customers.ts";
import { formSheet } from "../../ui/drawn-sheet.ts";
import { searchField } from "../../ui/fields.ts";
import { pickRow } from "../../ui/pick-row.ts";
import { sheetList } from "../../ui/portions.ts";

/** The sheet in which an invoice is linked to a job. */

export interface JobPick {
  jobId: string;
  /** In the order shown. */
  jobs: Job[];
  /** What a job without a title is called. */
  untitled: string;
  detail(job: Job): unknown;
  /** What the list says when it has no job. */
  none(searching: boolean): string;
  /** The row that takes the link away. */
  unlink?: { title: string; detail: string };
  /** Empty for no job. */
  picked(jobId: string): void;
  /** A button that takes the link away at once. */
  clear?: { label: string; run(): void };
}

const shown = { jobId: "", search: "" };
let pick: JobPick;

export function openJobPicker(wanted: JobPick): void {
  pick = wanted;
  Object.assign(shown, { jobId: wanted.jobId, search: "" });
  sheet.open();
  setTimeout(() => document.getElementById("jobLinkSearch")?.focus(), 200);
}

/** Whose job it is; empty without a known customer. */
export const jobCustomer = (job: Job): string =>
  (isRealCustomer(job.customerId) && findCustomer(job.customerId)?.name) || "";

function foundJobs(): Job[] {
  const holds = finderOf(shown.search);
  return holds ? pick.jobs.filter((job) => holds(job.title, jobCustomer(job), job.guestName)) : pick.jobs;
}

const sheet = formSheet(
  "jobLinkSheet",
  () => ({
    title: "انتخاب کار مرتبط",
    back: () => sheet.close(),
    action: { label: "تأیید", run: confirmJobLinkPick },
    head: searchField(shown, "jobLinkSearch", "جستجوی عنوان کار یا مشتری..."),
    body: html`
      ${pick.unlink && pickRow({ ...pick.unlink, mark: "—", none: true, chosen: !shown.jobId, pick: () => choose("") })}
      ${sheetList("jobLinkList", foundJobs(), jobRow, () => html`<p class="empty">${pick.none(!!shown.search.trim())}</p>`, shown.search)}`,
    actions: html`<button id="jobLinkConfirmBtn" class="btn-primary" type="button" @click=${confirmJobLinkPick}>تأیید انتخاب</button>
      ${pick.clear && html`<button class="btn-danger" type="button" @click=${clearJobLink}>${pick.clear.label}</button>`}`,
  }),
  { full: true },
);

function jobRow(job: Job) {
  const title = job.title || pick.untitled;
  return pickRow({
    mark: title.slice(0, 1),
    title,
    detail: pick.detail(job),
    chosen: job.id === shown.jobId,
    pick: () => choose(job.id),
  });
}

function choose(id: string): void {
  shown.jobId = id;
}

function confirmJobLinkPick(): void {
  sheet.close();
  pick.picked(shown.jobId);
}

function clearJobLink(): void {
  sheet.close();
  pick.clear?.run();
}
