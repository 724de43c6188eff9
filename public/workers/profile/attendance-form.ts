/*
 * Draws the form for a worked day and turns what it holds into an attendance record. The fields
 * work on the shared `draft`, and each drawing derives the hints, the offered jobs and the pay
 * fields from it. `addAttendance` checks the draft and builds the day, `settleSameHours` settles
 * what happens to days with the same hours, and `record` stores the result and clears part of the
 * draft. `startAttendanceForm` has to run first, as it sets the box that is drawn into.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { todayLocal } from "../../common/jalali.ts";
import { faDigits, faExact } from "../../common/money.ts";
import type { AttendanceRecord, Job } from "../../common/records.ts";
import { AppDB } from "../../core/store/db.ts";
import {
  jobsPlannedOn,
  measuredDay,
  payOfDay,
  plainDay,
  recordDay,
  removeJobFixed,
  totalHours,
  usualAmount,
} from "../../core/workers/days.ts";
import { sameHoursOf } from "../../core/workers/same-hours.ts";
import { settleSameHours } from "../../sheets/same-hours.ts";
import { drawOnChange } from "../../ui/drawn-sheet.ts";
import { moneyField, tickField } from "../../ui/fields.ts";
import { forgetTyped } from "../../ui/sheets.ts";
import {
  ALL_JOBS,
  type DayDraft,
  dayField,
  fixedPayOn,
  hoursFields,
  isFuture,
  jobField,
  linkTo,
  offeredJobs,
  readHours,
  termsOfDay,
  WHOLE_DAY,
  wholeDayHours,
} from "./day-fields.ts";
import { page, startsToday, workedDays, worker } from "./page.ts";

/** The form that records a worked day. What it holds stays while the page is open, and outlives a redraw. */

interface Draft extends DayDraft {
  /** The amount of this day, for a worker on variable pay, and the usual one that was offered. */
  amount: number;
  usual: number;
  /** The job gets a fixed amount, a first or another one. */
  fixed: boolean;
  /**
   * 0 while nothing is entered; `addAttendance` does not accept that when the tick is set and a
   * job is linked.
   */
  fixedAmount: number;
  /** The job that the two were chosen for. */
  fixedOf: string;
}

/**
 * The first range is a copy of `WHOLE_DAY`, so a change to the hours here leaves the shared
 * constant as it is.
 */
const draft = startsToday<Draft>({
  date: todayLocal(),
  mode: "day",
  dayType: "full",
  ranges: [{ ...WHOLE_DAY }],
  job: "",
  otAmount: 0,
  amount: 0,
  usual: 0,
  fixed: false,
  fixedAmount: 0,
  fixedOf: "",
});

let root: HTMLElement;

export function startAttendanceForm(box: HTMLElement): void {
  root = box;
  drawOnChange(root, drawAttendanceForm);
}

/** The usual amount follows the kind of day until another is typed. */
function offerUsual(): void {
  // `usual` is taken out before `draft.usual` is overwritten, because the amount has to be
  // compared with the former offer. With 500 offered and 500 in the field, a new usual amount of
  // 300 makes the field 300; had 600 been typed, it would stay 600.
  const { mode, dayType, ranges, amount, usual } = draft;
  // In time mode the ranges are measured; otherwise the hours follow from a full or half day and
  // the length of a whole one.
  const hours = mode === "time" ? measuredDay(ranges) : plainDay(dayType, wholeDayHours(draft));
  draft.usual = usualAmount(termsOfDay(draft), hours);
  if (amount === usual) draft.amount = draft.usual;
}

export function drawAttendanceForm(): void {
  // Has to come before the rendering, since the amount field shows what this may change.
  offerUsual();
  const jobs = offeredJobs(draft);
  const found = jobs.length
    ? `${faDigits(jobs.length)} کار مرتبط با این تاریخ/نیرو پیدا شد — انتخاب اختیاری است.`
    : "برای این تاریخ کاری در حال انجام، در انتظار انجام یا تازه تمامشده پیدا نشد؛ میتوانید کار را خالی بگذارید.";
  render(
    html`
      ${dayField("تاریخ حضور (شمسی)", draft)}
      ${hoursFields(draft, { day: dayHint(), time: timeHint() })}
      ${moneyField(html`مبلغ اضافهکار این روز <small>(دلخواه — اختیاری)</small>`, draft, "otAmount", {
        placeholder: "خالی = فقط محاسبه خودکار از ساعت",
        hint: "علاوه بر اضافهکار خودکار (از روی ساعت نسبت به تنظیمات)، میتوانید مبلغ دلخواه هم ثبت کنید.",
      })}
      ${jobField(html`مرتبط با کار <small>(اختیاری)</small>`, draft, jobs, "همه کارهای امروز / این تاریخ", found)}
      ${payFields(jobs)}
      <button id="addAttendance" class="btn-primary wide" type="button" @click=${addAttendance}>ثبت حضور</button>`,
    root,
  );
}

/**
 * The pay type is asked before the kind of day: an hourly worker is told how many hours the full
 * or half day counts as, and the two later texts are for the others.
 */
function dayHint(): string {
  const standardDayHours = wholeDayHours(draft);
  if (termsOfDay(draft).payType === "hourly")
    return `حقوق ساعتی: بر اساس ${faExact(plainDay(draft.dayType, standardDayHours).hours ?? 0)} ساعت محاسبه میشود.`;
  if (draft.dayType === "half")
    return "نصف روز — پایه حقوق نصف روز. اگر ساعت از نصف استاندارد بیشتر شود، اضافهکار خودکار محاسبه میشود.";
  return `روز کامل — پایه یک روز. ساعت استاندارد روزانه: ${faExact(standardDayHours)} ساعت. مازاد بهعنوان اضافهکار خودکار حساب میشود.`;
}

const timeHint = (): string =>
  `جمع ساعت این روز: ${faExact(totalHours(draft.ranges))} ساعت (استاندارد روزانه ${faExact(wholeDayHours(draft))}). محاسبه فقط ساعتی است؛ کامل/نصف اعمال نمیشود. چند بازه مجاز است.`;

// the job, and what is paid for it

/** Of all jobs of the date those planned for it; without any, those that begin on it. */
function jobsOfDate(jobs: readonly Job[]): Job[] {
  // The fallback goes through all stored jobs and not just those offered, leaving out cancelled
  // ones.
  const planned = jobsPlannedOn(jobs, draft.date);
  const begins = ({ status, scheduledAt }: Job) => status !== "cancelled" && scheduledAt === draft.date;
  return planned.length ? planned : AppDB.list("jobs").filter(begins);
}

/**
 * An empty result means that no job is linked: `payFields` then leaves out the box for the fixed
 * amount, and `addAttendance` ignores its tick.
 */
function linkedJobs(jobs: readonly Job[]): Job[] {
  if (draft.job === ALL_JOBS) return jobsOfDate(jobs);
  return jobs.filter(({ id }) => id === draft.job);
}

function payFields(jobs: readonly Job[]): unknown {
  const linked = linkedJobs(jobs);
  // An amount for the day itself is asked only on variable pay, and not when a fixed amount, newly
  // ticked or already held, pays for the job.
  const own = termsOfDay(draft).payType === "custom" && !draft.fixed && !fixedPayOn(linked, draft);
  const amount = own
    ? moneyField("مبلغ این حضور (حقوق متغیر)", draft, "amount", { placeholder: "مبلغ روز" })
    : nothing;
  return html`${linked.length ? fixedPayBox(linked) : nothing}${amount}`;
}

/**
 * With several jobs linked, none counts as holding a fixed amount here, because changing or
 * removing one concerns a single job.
 */
function fixedPayBox(linked: readonly Job[]): TemplateResult {
  const held = linked.length === 1 ? fixedPayOn(linked, draft) : 0;
  // The joined ids, such as `j1,j2`, tell one choice from another. While they stay the same, a
  // redraw keeps the tick and the amount; once they differ, the amount goes back to 0 and the tick
  // is set anew.
  const chosen = linked.map(({ id }) => id).join();
  // another job is another question; who is paid by the job is asked at once
  if (draft.fixedOf !== chosen)
    Object.assign(draft, {
      fixedOf: chosen,
      fixed: !held && termsOfDay(draft).payType === "per_job",
      fixedAmount: 0,
    });
  if (!held) {
    return html`<div class="card fixed-pay">
      ${tickField("مبلغ ثابت برای این کار (یکبار)", draft, "fixed")}
      ${
        draft.fixed
          ? moneyField(null, draft, "fixedAmount", {
              placeholder: "مبلغ را وارد کنید",
              hint: "این مبلغ فقط یکبار برای همین کار ثبت میشود؛ روزهای بعد همان کار مبلغ جدید اضافه نمیکنند.",
            })
          : nothing
      }</div>`;
  }
  // `held` is other than 0 only with exactly one job linked, so `linked[0]` below is the job that
  // it belongs to.
  return html`<div class="card fixed-pay">
    <p>این کار برای این نیرو مبلغ ثابت <b>${faDigits(held)} تومان</b> دارد. ثبت روز جدید بهصورت پیشفرض همان ثابت را حساب میکند.</p>
    ${tickField("تغییر مبلغ ثابت این کار", draft, "fixed")}
    ${
      draft.fixed
        ? moneyField(null, draft, "fixedAmount", {
            placeholder: "مبلغ ثابت جدید",
            hint: "مبلغ جدید جایگزین ثابت قبلی میشود.",
          })
        : nothing
    }
    <button class="btn-danger wide" type="button" @click=${() => removeFixed(linked[0]!, held)}>مبلغ ثابت حذف شود (برگشت به روزمزد/ساعتی)</button>
  </div>`;
}

/**
 * Nothing changes when the user declines or `removeJobFixed` does not succeed. The tick is taken
 * away before the redraw, or the form would go on asking for a fixed amount.
 */
function removeFixed(job: Job, amount: number): void {
  const question = `مبلغ ثابت ${faDigits(amount)} تومان حذف شود و روزهای این کار به روزمزد/ساعتی برگردند؟`;
  if (!confirm(question) || !removeJobFixed(worker().id, job.id)) return;
  draft.fixed = false;
  page.redraw();
  alert("مبلغ ثابت حذف شد. روزهای این کار از این به بعد با مدل عادی حساب میشوند.");
}

// recording

function addAttendance(): void {
  if (isFuture(draft, "ثبت روز آینده مجاز نیست.", ") میتوانید حضور ثبت کنید.")) return;
  const hours = readHours(draft);
  if (!hours) return;
  // Worked out anew from the draft, in the same way as for the drawing, so the day gets the jobs
  // that the form stands for now.
  const linked = linkedJobs(offeredJobs(draft));
  const held = fixedPayOn(linked, draft);
  // The tick counts only with a job linked. Ticked with a job and 0 entered, `asked` is 0 and the
  // message below stops the recording; ticked without a job, it is 0 as well, but the day goes on
  // without a fixed amount.
  const asked = draft.fixed && linked.length ? draft.fixedAmount : 0;
  if (draft.fixed && linked.length && !asked) {
    alert(held ? "مبلغ ثابت جدید را وارد کنید." : "مبلغ ثابت کار را وارد کنید یا تیک را بردارید.");
    return;
  }
  // The draft may still hold an amount when the terms of the chosen day are not variable pay; it
  // is left out then.
  const own = termsOfDay(draft).payType === "custom" ? draft.amount : 0;
  const day: AttendanceRecord = {
    id: `a_${Date.now()}`,
    date: draft.date,
    ...hours,
    ...payOfDay(worker(), draft.date, linked, { fixed: asked, own }),
    otAmount: draft.otAmount,
    ...linkTo(draft, linked, "کارهای امروز"),
  };
  const days = sameHoursOf(workedDays(), day);
  // Nothing is stored before the callback runs. If the day replaces those with the same hours,
  // they go along to `record`; otherwise it gets an empty list.
  settleSameHours([{ worker: worker(), days }], (replaces) => record(day, asked, replaces ? days : []));
}

function record(day: AttendanceRecord, fixedPay: number, same: readonly AttendanceRecord[]): void {
  // A day that was not recorded leaves the draft as it is, so nothing has to be entered again.
  if (!recordDay(worker(), day, fixedPay, same)) return;
  // The date, the ranges and `fixedAmount` stay. With `fixedOf` emptied, the next linked job is a
  // new question even if it is the same one, and `fixedPayBox` then sets the old `fixedAmount` to
  // 0.
  Object.assign(draft, { mode: "day", dayType: "full", job: "", otAmount: 0, fixed: false, fixedOf: "" });
  // without a usual amount the last one stands for the next day
  if (draft.usual) draft.amount = draft.usual;
  forgetTyped(root);
  page.redraw();
}
