/*
 * Corrects a stored job in a sheet. `editJob` copies the record into a draft held by the module,
 * the fields write into that draft, and `save` carries it back through `changeJob` before the
 * profile is drawn anew. The stored job stays untouched until then. Id, opening day and draft
 * belong together, so they have to be filled before the sheet opens.
 */
import { html } from "lit-html";
import { todayUtc } from "../../common/jalali.ts";
import { changeJob } from "../../core/jobs/change.ts";
import { findJob, OFFERED, type OfferedStatus, STATUSES } from "../../core/jobs/record.ts";
import { newJobFor } from "../../shell/links.ts";
import { typedIn } from "../../ui/dom.ts";
import { cancelButton, formSheet, saveButton } from "../../ui/drawn-sheet.ts";
import { dateField, field, moneyField } from "../../ui/fields.ts";
import { customer, refresh } from "./page.ts";

/** The customer's jobs: a new one is made on the jobs screen, a finished one is corrected here. */

export const openJobForm = () => newJobFor(customer().id);

const CHOICES = OFFERED.filter((status) => status !== "inprogress");

let id = "";
/** The day that the form opened with. */
let day = "";
let draft = { title: "", description: "", amount: 0, status: "todo" as OfferedStatus, date: "" };

const sheet = formSheet("jobOverlay", () => ({
  title: "ویرایش کار",
  body: html`
    ${field("عنوان کار", draft, "title", { id: "jobTitle", placeholder: "عنوان کار * (مثلاً سیمکشی واحد)" })}
    ${field("توضیحات", draft, "description", { id: "jobDescription", placeholder: "توضیحات", lines: 2 })}
    ${moneyField("مبلغ توافقی (تومان)", draft, "amount", { id: "jobAmount", placeholder: "مبلغ توافقی (تومان)" })}
    <label class="field">
      <span class="field-label">وضعیت</span>
      <select
        id="jobStatus"
        class="status-select"
        style=${colours(draft.status)}
        @change=${(event: Event) => (draft.status = typedIn(event) as OfferedStatus)}
      >
        ${CHOICES.map(
          (status) =>
            html`<option value=${status} style=${colours(status)} ?selected=${status === draft.status}>${STATUSES[status].choice}</option>`,
        )}
      </select>
    </label>
    ${dateField("تاریخ نوبت / انجام (شمسی)", draft, "date", { ids: ["jobJYear", "jobJMonth", "jobJDay"] })}`,
  actions: [saveButton("ذخیره", save), cancelButton()],
}));

export function editJob(jobId: string): void {
  const job = findJob(jobId);
  if (!job) return;
  id = jobId;
  // The first day that is known wins: scheduled, then completed, then today. Ten characters keep
  // the day alone, so 2024-05-03T08:00 becomes 2024-05-03 and can be compared with the date field
  // on saving.
  day = (job.scheduledAt || job.completedAt || todayUtc()).slice(0, 10);
  draft = {
    title: job.title ?? "",
    description: job.description ?? "",
    amount: job.amount ?? 0,
    status: CHOICES.find((choice) => choice === job.status) ?? "todo",
    date: day,
  };
  sheet.open();
}

function save() {
  const { amount, status, date } = draft;
  const title = draft.title.trim();
  if (!title) return alert("عنوان کار را وارد کنید");
  const saved = changeJob(id, (stored) => {
    // a job ends later than it began: the day of its end stays as long as neither date nor status is touched
    const stays = date === day && status === "done" && stored.status === "done" && !!stored.completedAt;
    // Has to come after the test above, which needs the status and the end as they were stored.
    Object.assign(stored, { title, amount, status, scheduledAt: date });
    stored.description = draft.description.trim();
    // Any status but done clears the day of completion, so a reopened job does not keep an old
    // one.
    if (!stays) stored.completedAt = status === "done" ? date : null;
    stored.createdAt ||= todayUtc();
    // Moving a job never leaves its end before its start: with an end on 2024-05-03, a move to
    // 2024-05-10 pulls the end along, while a move to 2024-05-01 leaves it alone.
    if (date !== day && stored.scheduledEnd && stored.scheduledEnd < date) stored.scheduledEnd = date;
  });
  // Without a saved record the sheet stays open and the draft keeps what was typed.
  if (!saved) return;
  sheet.close();
  refresh();
}

const colours = (status: OfferedStatus): string =>
  `--tint:${STATUSES[status].color};--ink:${STATUSES[status].ink}`;
