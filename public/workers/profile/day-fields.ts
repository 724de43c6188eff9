import { html, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { jalaliText, todayLocal } from "../../common/jalali.ts";
import { faExact } from "../../common/money.ts";
import type { AttendanceRecord, Job, Pay } from "../../common/records.ts";
import { AppDB } from "../../core/store/db.ts";
import { DAY_END, DAY_START, hoursBetween } from "../../core/workers/attendance.ts";
import {
  type DayHours,
  getExistingJobFixed,
  jobsForAttendanceDate,
  measuredDay,
  plainDay,
  type TimeRange,
  totalHours,
} from "../../core/workers/days.ts";
import { payOn, standardDay } from "../../core/workers/pay-history.ts";
import { dateField, field, selectField } from "../../ui/fields.ts";
import { worker } from "./page.ts";

/** What the form of a new day and that of a recorded one have in common: the date, the hours and the job. */

export interface DayDraft {
  date: string;
  mode: "day" | "time";
  dayType: "full" | "half";
  ranges: TimeRange[];
  /** A job's id, `ALL_JOBS` or empty. */
  job: string;
  otAmount: number;
}

export const ALL_JOBS = "__today__";
export const WHOLE_DAY: TimeRange = { from: DAY_START, to: DAY_END };

export function hoursFields(draft: DayDraft, hints: { day: string; time: string }): TemplateResult {
  const choice = <K extends "mode" | "dayType">(key: K, value: DayDraft[K], label: string) => html`
    <button type="button" class="tab-btn ${draft[key] === value ? "active" : ""}" aria-pressed=${draft[key] === value}
      @click=${() => (draft[key] = value)}>${label}</button>`;
  return html`
    <div class="field"><span class="field-label">نحوه ثبت حضور</span>
      <div class="tabs att-modes">${choice("mode", "day", "کامل / نصف روز")}${choice("mode", "time", "ساعت شروع و پایان")}</div></div>
    ${
      draft.mode === "day"
        ? html`<div class="field"><span class="field-label">نوع روز</span>
            <div class="tabs">${choice("dayType", "full", "روز کامل")}${choice("dayType", "half", "نصف روز (½)")}</div>
            <small>${hints.day}</small></div>`
        : html`<div class="field"><span class="field-label">بازههای ساعتی این روز</span>
            ${draft.ranges.map((range, i) => rangeRow(draft, range, i))}
            <button class="btn-neutral wide" type="button"
              @click=${() => draft.ranges.push({ from: "14:00", to: "18:00" })}>+ بازه ساعتی دیگر</button>
            <small>${hints.time}</small></div>`
    }`;
}

const rangeRow = (draft: DayDraft, range: TimeRange, i: number): TemplateResult => html`
  <div class="row range-row">
    ${field("از ساعت", range, "from", { type: "time" })}${field("تا ساعت", range, "to", { type: "time" })}
    <b>${faExact(hoursBetween(range.from, range.to))} س</b>
    ${
      draft.ranges.length > 1
        ? html`<button class="btn-danger" type="button" @click=${() => draft.ranges.splice(i, 1)}>حذف</button>`
        : ""
    }</div>`;

export const dayField = (label: string, draft: DayDraft): TemplateResult =>
  dateField(label, draft, "date", { years: [5, 5], latest: todayLocal() });

const STATUS_LABELS: Record<string, string> = {
  done: "انجامشده",
  inprogress: "در حال انجام",
  postponed: "تعویق",
  cancelled: "کنسل",
};

/** What the worker gets for the whole job already: it holds for every day on it. Of several the first pays the day. */
export const fixedPayOn = ([main]: readonly Job[], { date }: DayDraft): number =>
  main ? getExistingJobFixed(worker().id, main, date) : 0;

/** How the worker is paid for the draft's date. */
export const termsOfDay = ({ date }: { date: string }): Pay => payOn(worker(), date);

/** The hours of a whole day on the draft's date. */
export const wholeDayHours = ({ date }: DayDraft): number => standardDay(worker(), date);

/** The jobs offered for the draft's date; `own` are those that a recorded day has already. */
export const offeredJobs = (
  { date }: DayDraft,
  jobs: readonly Job[] = AppDB.list("jobs"),
  own: readonly string[] = [],
): Job[] => jobsForAttendanceDate(jobs, date, own);

export function jobField(
  label: unknown,
  draft: DayDraft,
  jobs: readonly Job[],
  all: string,
  hint?: unknown,
): TemplateResult {
  const name = ({ title, status }: Job) =>
    `${title || "کار بدون عنوان"} · ${STATUS_LABELS[status ?? ""] ?? "در صف"}`;
  const options = new Map([
    ["", "— بدون انتخاب کار —"],
    [ALL_JOBS, all],
    ...jobs.map((job) => [job.id, name(job)] as const),
  ]);
  // a job that is not offered for another date is no longer chosen
  if (!options.has(draft.job)) draft.job = "";
  // hundreds of jobs need not be drawn with every key that is typed
  const select = guard([draft, draft.date, draft.job, AppDB.list("jobs")], () =>
    selectField(label, draft, "job", [...options]),
  );
  return html`<div class="job-field">${select}<small>${hint}</small></div>`;
}

/** The draft's jobs as its record names them; `all` is the title of all jobs of a date. */
export function linkTo(
  { job }: DayDraft,
  jobs: readonly Job[],
  all: string,
): Pick<AttendanceRecord, "jobMode" | "jobId" | "jobIds" | "jobTitle"> {
  const jobIds = jobs.map(({ id }) => id);
  const ids = { jobIds, jobId: jobIds[0] ?? "" };
  if (job === ALL_JOBS)
    return { jobMode: "today", ...ids, jobTitle: jobs.length ? `${all} (${jobs.length})` : all };
  return {
    jobMode: jobs.length ? "single" : "none",
    ...ids,
    jobTitle: jobs[0] ? jobs[0].title || "کار" : "",
  };
}

/** The hours that the draft stands for; null, and the user has been told, when there are none. */
export function readHours(draft: DayDraft): DayHours | null {
  const { mode, dayType, ranges } = draft;
  if (mode === "day") return plainDay(dayType, wholeDayHours(draft));
  const typed = ranges.map(({ from, to }) => ({ from: from || DAY_START, to: to || DAY_END }));
  if (totalHours(typed) > 0) return measuredDay(typed);
  alert("مجموع ساعتها باید بیشتر از صفر باشد.");
  return null;
}

/** The draft's form of hours of a recorded day. */
export function draftHours({
  mode,
  dayType,
  ranges,
  from,
  to,
}: AttendanceRecord): Pick<DayDraft, "mode" | "dayType" | "ranges"> {
  const measured = mode ? mode === "time" : dayType === "hours" || !!ranges?.length;
  const known = ranges?.length ? ranges : [{ from, to }];
  return {
    mode: measured ? "time" : "day",
    dayType: dayType === "half" ? "half" : "full",
    ranges: known.map((range) => ({ from: range.from || DAY_START, to: range.to || DAY_END })),
  };
}

/** True, and the user has been told, when the day is still to come. */
export function isFuture({ date }: DayDraft, refusal: string, ending = ")."): boolean {
  const today = todayLocal();
  if (date <= today) return false;
  alert(`${refusal}\nحداکثر تا امروز (${jalaliText(today)}${ending}`);
  return true;
}
