import { html } from "lit-html";
import { todayUtc } from "../../common/jalali.ts";
import { readAmount, shownAmount } from "../../common/money.ts";
import { changeJob } from "../../core/jobs/change.ts";
import { findJob, OFFERED, type OfferedStatus, STATUSES } from "../../core/jobs/record.ts";
import { newJobFor } from "../../shell/links.ts";
import { type DateSelects, dateField, fillDateSelects, readDateSelects } from "../../ui/date-picker.ts";
import { byId } from "../../ui/dom.ts";
import { bindAllNumberInputs } from "../../ui/money-input.ts";
import { drawSheet } from "../../ui/panel.ts";
import { closeSheet } from "../../ui/sheets.ts";
import { customer, customerIndex, refresh } from "./page.ts";

/** The customer's jobs: a new one is made on the jobs screen, a finished one is corrected here. */

export const openJobForm = () => newJobFor(customer().id, customerIndex());

const SHEET = "jobOverlay";
const DATE: DateSelects = ["jobJYear", "jobJMonth", "jobJDay"];
const CHOICES = OFFERED.filter((status) => status !== "inprogress");

export function editJob(id: string): void {
  const job = findJob(id);
  if (!job) return;
  const save = () => {
    const title = byId<HTMLInputElement>("jobTitle").value.trim();
    if (!title) return alert("عنوان کار را وارد کنید");
    const amount = byId<HTMLInputElement>("jobAmount").value;
    const status = byId<HTMLSelectElement>("jobStatus").value as OfferedStatus;
    const date = readDateSelects(DATE);
    const saved = changeJob(id, (stored) => {
      Object.assign(stored, { title, status, scheduledAt: date });
      stored.description = byId<HTMLInputElement>("jobDescription").value.trim();
      stored.amount = readAmount(amount, job.amount);
      stored.completedAt = status === "done" ? date : null;
      stored.createdAt ||= todayUtc();
      if (stored.scheduledEnd && stored.scheduledEnd < date) stored.scheduledEnd = date;
    });
    if (!saved) return;
    closeSheet(SHEET);
    refresh();
  };

  closeSheet(SHEET);
  const sheet = drawSheet(
    SHEET,
    "ویرایش کار",
    html`
      <label class="field">
        <span class="field-label">عنوان کار</span>
        <input id="jobTitle" placeholder="عنوان کار * (مثلاً سیمکشی واحد)" .value=${job.title ?? ""}>
      </label>
      <label class="field">
        <span class="field-label">توضیحات</span>
        <textarea id="jobDescription" placeholder="توضیحات" .value=${job.description ?? ""}></textarea>
      </label>
      <label class="field">
        <span class="field-label">مبلغ توافقی (تومان)</span>
        <input id="jobAmount" inputmode="numeric" placeholder="مبلغ توافقی (تومان)" .value=${shownAmount(job.amount)}>
      </label>
      <label class="field">
        <span class="field-label">وضعیت</span>
        <select
          id="jobStatus"
          class="status-select"
          @change=${(event: Event) => styleJobStatusSelect(event.target as HTMLSelectElement)}
        >
          ${CHOICES.map((status) => html`<option value=${status} style=${colours(status)}>${STATUSES[status].choice}</option>`)}
        </select>
      </label>
      ${dateField("تاریخ نوبت / انجام (شمسی)", DATE)}`,
    html`
      <button class="btn-primary" type="button" @click=${save}>ذخیره</button>
      <button class="btn-neutral" type="button" @click=${() => closeSheet(SHEET)}>انصراف</button>`,
  );
  const status = byId<HTMLSelectElement>("jobStatus");
  status.value = CHOICES.find((choice) => choice === job.status) ?? "todo";
  styleJobStatusSelect(status);
  fillDateSelects(DATE, (job.scheduledAt || job.completedAt || todayUtc()).slice(0, 10));
  bindAllNumberInputs(sheet);
}

const colours = (status: OfferedStatus): string =>
  `--tint:${STATUSES[status].color};--ink:${STATUSES[status].ink}`;

function styleJobStatusSelect(select: HTMLSelectElement): void {
  select.style.cssText = colours(select.value as OfferedStatus);
}
