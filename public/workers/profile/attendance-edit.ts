import { html, nothing } from "lit-html";
import { faDigits, faExact } from "../../common/money.ts";
import type { AttendanceRecord, Job } from "../../common/records.ts";
import { AppDB } from "../../core/store/db.ts";
import { tenths } from "../../core/workers/attendance.ts";
import { jobsPlannedOn, payOfDay, storeDay, totalHours } from "../../core/workers/days.ts";
import { jobsOfDay } from "../../core/workers/mirror.ts";
import { asOne, newlyMet, sameHoursOf } from "../../core/workers/same-hours.ts";
import { corrected, inPlaceOf, oneDay, overtimeMoney, takenUp } from "../../core/workers/shared-day.ts";
import { settleSameHours } from "../../sheets/same-hours.ts";
import { cancelButton, formSheet } from "../../ui/drawn-sheet.ts";
import { moneyField, selectField, tickField } from "../../ui/fields.ts";
import {
  ALL_JOBS,
  type DayDraft,
  dayField,
  draftHours,
  fixedPayOn,
  hoursFields,
  isFuture,
  jobField,
  linkTo,
  offeredJobs,
  readHours,
  termsOfDay,
  wholeDayHours,
} from "./day-fields.ts";
import { page, workedDays, worker } from "./page.ts";

/** Changing a worked day, its hours, its job and its pay. */

interface Draft extends DayDraft {
  /** The day is paid by a fixed amount for its job. */
  fixed: boolean;
  fixedAmount: number;
  /** The amount of this day, for a worker on variable pay. */
  amount: number;
  /** The job that the fixed amount was offered for, and what that was. */
  offeredFor: string;
  offered: number;
}

let edited: AttendanceRecord;
let draft: Draft;

export function openEditAtt(day: AttendanceRecord): void {
  edited = day;
  const amount = day.amount ?? 0;
  const fixed = !!day.fixedForJob && amount > 0;
  draft = {
    date: day.date,
    ...draftHours(day),
    job: day.jobMode === "today" ? ALL_JOBS : (jobsOfDay(day)[0] ?? ""),
    otAmount: day.otAmount ?? 0,
    fixed,
    fixedAmount: fixed ? amount : 0,
    amount: fixed ? (day.ownAmount ?? 0) : amount,
    offeredFor: "",
    offered: fixed ? amount : 0,
  };
  draft.offeredFor = draft.job;
  sheet.open();
}

const KINDS = { daily: "روزانه", hourly: "ساعتی", fixed: "مبلغ ثابت" };

/** How the day is paid, as one choice: it follows the hours and the tick, and they follow it. */
const kind = {
  get value(): string {
    return draft.mode === "time" ? "hourly" : draft.fixed ? "fixed" : "daily";
  },
  set value(chosen) {
    draft.mode = chosen === "hourly" ? "time" : "day";
    if (chosen !== "hourly") draft.fixed = chosen === "fixed";
  },
};

const ownJobs = (): string[] => jobsOfDay(edited);

/** All jobs, and those of the day that were deleted since: it keeps them, and what they pay. */
function knownJobs(): Job[] {
  const jobs = AppDB.list("jobs");
  const gone = ownJobs().filter((id) => !jobs.some((job) => job.id === id));
  return [...jobs, ...gone.map((id): Job => ({ id, title: edited.jobTitle ?? "", status: "cancelled" }))];
}

/**
 * Another job is another question: an amount that was agreed for the former one stays there, and one that came with the
 * day goes along, unless the other job has its own. What was typed stays.
 */
function offerFixed(): void {
  if (draft.job === draft.offeredFor) return;
  draft.offeredFor = draft.job;
  if (draft.offered !== (draft.fixed ? draft.fixedAmount : 0)) return;
  const isBack = draft.job === (edited.jobMode === "today" ? ALL_JOBS : (ownJobs()[0] ?? ""));
  const goes = isBack || (edited.fixedByDay && draft.job && !fixedPayOn(linkedJobs(), draft));
  draft.offered = edited.fixedForJob && goes ? (edited.amount ?? 0) : 0;
  draft.fixed = draft.offered > 0;
  draft.fixedAmount = draft.offered;
}

const sheet = formSheet("editAttendance", () => {
  offerFixed();
  return {
    title: "ویرایش حضور",
    body: html`
    ${dayField("تاریخ (شمسی)", draft)}
    ${hoursFields(draft, hints())}
    ${selectField("نوع حضور", kind, "value", KINDS)}
    ${moneyField("مبلغ اضافهکار این روز (دلخواه)", draft, "otAmount", { placeholder: "اختیاری" })}
    ${jobField("مرتبط با کار (اختیاری)", draft, offeredJobs(draft, knownJobs(), ownJobs()), "همه کارهای این تاریخ", fixedNote())}
    ${tickField("مبلغ ثابت برای این کار", draft, "fixed")}
    ${
      draft.fixed
        ? moneyField(null, draft, "fixedAmount", {
            placeholder: "مبلغ ثابت کار",
            hint: "اگر تیک بزنید این حضور با مبلغ ثابت کار محاسبه میشود.",
          })
        : termsOfDay(draft).payType === "custom" && !fixedPayOn(linkedJobs(), draft)
          ? moneyField("مبلغ این حضور (حقوق متغیر)", draft, "amount", { placeholder: "مبلغ روز" })
          : nothing
    }`,
    actions: html`<button class="btn-primary" type="button" @click=${saveEditAtt}>ذخیره</button> ${cancelButton()}`,
  };
});

function hints() {
  const standardDayHours = wholeDayHours(draft);
  return {
    day:
      draft.dayType === "half"
        ? `نصف روز = ${faExact(tenths(standardDayHours / 2))} ساعت از استاندارد روزانه (${faExact(standardDayHours)} ساعت).`
        : `روز کامل = ${faExact(standardDayHours)} ساعت استاندارد روزانه.`,
    time: `جمع ساعت: ${faExact(totalHours(draft.ranges))} ساعت (استاندارد روزانه ${faExact(standardDayHours)}).`,
  };
}

function fixedNote(): unknown {
  const held = draft.job === ALL_JOBS ? 0 : fixedPayOn(linkedJobs(), draft);
  return held
    ? html`این کار از قبل مبلغ ثابت <b>${faDigits(held)} تومان</b> دارد. با تیک زدن میتوانید مبلغ را تغییر دهید.`
    : nothing;
}

function linkedJobs(): Job[] {
  const jobs = knownJobs();
  if (draft.job !== ALL_JOBS) return jobs.filter(({ id }) => id === draft.job);
  // left as it was, the day keeps the jobs that it had
  const same = edited.jobMode === "today" && edited.date === draft.date;
  return same ? jobs.filter(({ id }) => ownJobs().includes(id)) : jobsPlannedOn(jobs, draft.date);
}

function saveEditAtt(): void {
  if (isFuture(draft, "تاریخ حضور نمیتواند در آینده باشد.")) return;
  const hours = readHours(draft);
  if (!hours) return;
  const jobs = linkedJobs();
  if (draft.fixed && !draft.fixedAmount) {
    alert("مبلغ ثابت کار را وارد کنید یا تیک را بردارید.");
    return;
  }
  if (draft.fixed && !jobs.length) {
    alert("برای مبلغ ثابت، یک کار را انتخاب کنید.");
    return;
  }
  const fixed = draft.fixed ? draft.fixedAmount : 0;
  const entered = corrected(edited, {
    ...edited,
    date: draft.date,
    ...hours,
    ...payOfDay(worker(), draft.date, jobs, { fixed, own: draft.amount }),
    otAmount: draft.otAmount,
    ...linkTo(draft, jobs, "کارهای این تاریخ"),
  });
  const days = workedDays();
  const met = newlyMet(days, sameHoursOf(days, entered), [edited]);
  settleSameHours([{ worker: worker(), days: met }], (replaces) => {
    const { day, same } = asOne(entered, replaces ? met : [], fixed);
    const { former, shared } = takenUp(same, day);
    const own = former.length ? inPlaceOf(day, former) : day;
    const stored = { ...oneDay([own, ...shared]), otAmount: overtimeMoney([day, ...same]) };
    if (!storeDay(worker().id, stored, edited, fixed, same)) return;
    sheet.close();
    page.redraw();
  });
}
