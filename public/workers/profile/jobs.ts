import { html, render } from "lit-html";
import { attendanceOf } from "../../core/jobs/workdays.ts";
import { AppDB } from "../../core/store/db.ts";
import { jobCard } from "./day-jobs.ts";
import { worker } from "./page.ts";

/** The jobs that the worker was logged on, and on older records those that he was given. */
export function renderJobs(panel: HTMLElement): void {
  const id = worker().id;
  const jobs = AppDB.list("jobs").filter(
    (job) => job.workerId === id || attendanceOf(job).some((there) => there.workerId === id),
  );
  render(
    jobs.length
      ? jobs.map(jobCard)
      : html`<p class="empty">هنوز کاری به این نیرو تخصیص داده نشده<br>
          <small>از بخش کارها هنگام ثبت/ویرایش میتوانید نیرو انتخاب کنید</small></p>`,
    panel,
  );
}
