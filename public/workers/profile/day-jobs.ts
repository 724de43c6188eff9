/*
 * Opens a sheet with the jobs of one attendance record and draws the card that stands for a job.
 * The record goes into the module's `shown` first and the sheet's callback reads it back while
 * drawing, so the two steps cannot be swapped.
 */
import { html, type TemplateResult } from "lit-html";
import { formatIsoFa } from "../../common/jalali.ts";
import type { AttendanceRecord, Job } from "../../common/records.ts";
import { AppDB } from "../../core/store/db.ts";
import { jobsOfDay } from "../../core/workers/mirror.ts";
import { showJobDetail } from "../../shell/links.ts";
import { dot } from "../../ui/dotted.ts";
import { closeButton, listSheet } from "../../ui/drawn-sheet.ts";
import { written } from "../../ui/written.ts";

/** The jobs of one worked day. */

let shown: AttendanceRecord;

export function showJobsOfAttendance(day: AttendanceRecord): void {
  shown = day;
  jobsSheet.open();
}

const JOB_STATUSES: Record<string, string> = {
  todo: "در صف",
  new: "در صف",
  inprogress: "در حال انجام",
  postponed: "تعویق",
  done: "انجامشده",
  cancelled: "کنسل",
};

export const jobCard = ({ id, title, status = "todo", scheduledAt }: Job): TemplateResult => html`
  <button class="list-card" type="button" @click=${() => showJobDetail(id)}><b><bdi>${written(title || "کار")}</bdi></b>
    <small>${JOB_STATUSES[status] ?? status}${scheduledAt ? html`${dot}${formatIsoFa(scheduledAt)}` : ""}</small></button>`;

const jobsSheet = listSheet("attendanceJobs", () => {
  const ids = jobsOfDay(shown);
  // The cards keep the order of the stored jobs, not that of `ids`. An id without a stored job
  // drops out, and when none is left the record's own jobTitle is shown instead.
  const jobs = AppDB.list("jobs").filter(({ id }) => ids.includes(id));
  return {
    title: "کارهای این حضور",
    body: jobs.length
      ? jobs.map(jobCard)
      : html`<p class="empty">کاری برای این حضور ثبت نشده یا پیدا نشد.<br><small><bdi>${written(shown.jobTitle)}</bdi></small></p>`,
    actions: closeButton(),
  };
});
