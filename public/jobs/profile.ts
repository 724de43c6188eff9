/*
 * Draws a job's profile as one sheet of sections and handles its opening, save, cancel and the
 * conversion of an appointment. Changes made through changeProfileJob are stored at once while the
 * old values are remembered, so save has only the typed amount left to store and cancel has to
 * write the old values back. startProfile must run before the sheet opens, because the drawing
 * function finds its job through profileJob. Save and cancel both end in leave, whereas closing
 * the sheet in another way keeps what the sections remember for the same job.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { todayLocal } from "../common/jalali.ts";
import type { Job } from "../common/records.ts";
import { isolated } from "../common/texts.ts";
import { displayCustomer, findJob, isAppointment, jobPrice } from "../core/jobs/record.ts";
import { dot } from "../ui/dotted.ts";
import { formSheet } from "../ui/drawn-sheet.ts";
import { written } from "../ui/written.ts";
import type { ChecklistItem } from "./checklist.ts";
import { attendanceStats, jobFacts } from "./facts.ts";
import { workersCost } from "./fixed-pay.ts";
import { invoiceLinks } from "./invoice-links.ts";
import { mediaPending, mediaSection, mediaStrip } from "./job-media.ts";
import {
  cancelChanges,
  changeProfileJob,
  endProfile,
  forgetTyped,
  profileJob,
  redraw,
  startProfile,
} from "./screen-state.ts";
import { amountBox, paySummary, storeTypedAmount } from "./settlement.ts";
import { dayIsFilled, workLog } from "./worklog.ts";

const sheet = formSheet(
  "jobProfile",
  () => {
    const job = profileJob();
    return (
      job && {
        title: profileTitle(job),
        body: sections(job),
        actions: html`
          <button class="btn-primary" type="button" ?disabled=${mediaPending()} @click=${saveAndCloseJobProfile}>ذخیره</button>
          <button class="btn-neutral" type="button" ?disabled=${mediaPending()} @click=${cancelJobProfile}>انصراف</button>`,
      }
    );
  },
  { full: true },
);
// Until this has run, redraw.profile does nothing; afterwards changeProfileJob and the money
// actions draw this sheet through it.
redraw.profile = sheet.draw;

export function openJobProfile(id: string): void {
  const job = findJob(id);
  // An unknown id must stop here, before startProfile replaces the remembered old values.
  if (!job) return;
  startProfile(job);
  // whichever way it closes: the list below shows what was changed
  sheet.open(() => {
    // Clears the job's id but not the mark of whose profile was left, so opening the same job next
    // continues with the same opening number.
    endProfile();
    redraw.list();
  });
}

/** Every change is stored already, but for what is still typed in the sections. */
function saveAndCloseJobProfile(): void {
  // The question comes before the amount is stored: whoever answers no stays in the profile with
  // nothing written yet.
  if (dayIsFilled() && !confirm("روز کار پر شده ولی ثبت نشده است.\nبدون ثبت این روز بسته شود؟")) return;
  if (storeTypedAmount()) leave();
}

function cancelJobProfile(): void {
  // False means the old values could not be stored; the profile then stays open. With nothing
  // changed it is true at once.
  if (cancelChanges()) leave();
}

function leave(): void {
  // Makes the next startProfile count a new opening even for the same job: closed by save at
  // opening 3, it comes back as 4, and the sections start with fresh forms.
  forgetTyped();
  sheet.close();
}

function profileTitle(job: Job): string {
  if (!isAppointment(job)) return job.title || "جزئیات کار";
  return `نوبت: ${isolated(job.title) || "جزئیات نوبت"}`;
}

/** The profile from top to bottom. Each section answers nothing where the job has none of it. */
function sections(job: Job): unknown {
  return [
    summary(job),
    jobFacts(job),
    mediaStrip(job),
    amountBox(job),
    attendanceStats(job),
    paySummary(job),
    workersCost(job),
    checklist(job),
    workLog(job),
    appointmentBox(job),
    invoiceLinks(job),
    mediaSection(job),
  ].map((section) => (section ? html`<section class="profile-part">${section}</section>` : nothing));
}

function summary(job: Job): TemplateResult {
  return html`<p class="job-summary">👤 <bdi>${written(displayCustomer(job))}</bdi>${dot}<span class="sum">💰 ${jobPrice(job) || "—"}</span></p>
    ${job.description ? html`<p class="muted job-description"><bdi>${written(job.description)}</bdi></p>` : nothing}`;
}

/** A job without a checklist shows the lines of its description as one; ticking a line makes it the checklist. */
function checklistOf(job: Job): ChecklistItem[] {
  if (job.checklist?.length)
    return job.checklist.map(({ text, done }) => ({ text: text ?? "", done: !!done }));
  // A run of line breaks separates only once, and the filter drops the empty piece that a break at
  // either end leaves. A line of mere spaces stays as an item.
  const lines = (job.description ?? "").split(/[\r\n]+/).filter(Boolean);
  return lines.map((text) => ({ text, done: false }));
}

function checklist(job: Job): TemplateResult {
  const items = checklistOf(job);
  // Stores the whole list as drawn, not just the ticked item. Ticking the second of three
  // description lines writes all three as the checklist with that one done, and from then on the
  // description no longer supplies the items.
  const tick = (position: number) => () => {
    changeProfileJob((changed) => {
      changed.checklist = items.map((item, i) => (i === position ? { ...item, done: !item.done } : item));
    });
  };
  return html`<h3>چکلیست کار</h3>
    ${items.length ? nothing : html`<p class="muted">چکلیستی برای این کار ثبت نشده.</p>`}
    ${items.map(
      ({ text, done }, i) => html`<label class="choice">
        <input type="checkbox" .checked=${live(done)} @change=${tick(i)}>
        <span class=${done ? "struck" : ""}><bdi>${written(text)}</bdi></span></label>`,
    )}`;
}

function appointmentBox(job: Job): TemplateResult | null {
  if (!isAppointment(job)) return null;
  // A date equal to today's counts as due already; an appointment without a date never does.
  const due = !!job.scheduledAt && job.scheduledAt <= todayLocal();
  return html`<button class="btn-primary wide ${due ? "due" : ""}" type="button" @click=${convertAppointmentToJob}>
      ${due ? "تاریخ نوبت رسیده — تبدیل به کار" : "تبدیل نوبت به کار"}</button>
    <p class="muted">بعد از تبدیل، این مورد مثل کار کامل (وضعیت، نیرو، کارکرد و …) مدیریت میشود.</p>`;
}

function convertAppointmentToJob(): void {
  const job = profileJob();
  if (!job || !isAppointment(job)) return;
  const question = "این نوبت به کار تبدیل شود؟\nبعد از تبدیل میتوانید مبلغ، نیرو و وضعیت کار را تنظیم کنید.";
  if (!confirm(question)) return;
  // An amount or workers that the appointment has already are kept; only missing ones get 0 and an
  // empty list.
  const converted = changeProfileJob((changed) => {
    Object.assign(changed, {
      kind: "job",
      endUnknown: true,
      scheduledEnd: null,
      amount: changed.amount ?? 0,
      workerIds: changed.workerIds ?? [],
    });
  });
  if (!converted) return;
  // opened anew, so that a later cancel keeps the conversion
  sheet.close();
  // startProfile empties the remembered old values here. The id comes from the job read earlier,
  // since closing the sheet ends the profile.
  openJobProfile(job.id);
}
