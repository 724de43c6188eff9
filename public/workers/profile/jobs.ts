import { html, render } from "lit-html";
import { AppDB } from "../../core/db.ts";
import { jobCard } from "./day-jobs.ts";
import { worker } from "./page.ts";

/** The jobs that were given to the worker; those that only a worked day names are not among them. */
export function renderJobs(panel: HTMLElement): void {
  const id = worker().id;
  const jobs = AppDB.list("jobs").filter(({ workerIds, workerId }) => (workerIds ?? [workerId]).includes(id));
  render(
    jobs.length
      ? jobs.map(jobCard)
      : html`<p class="empty">هنوز کاری به این نیرو تخصیص داده نشده<br>
          <small>از بخش کارها هنگام ثبت/ویرایش میتوانید نیرو انتخاب کنید</small></p>`,
    panel,
  );
}
