import { todayLocal } from "../../common/jalali.ts";
import type { AttendanceRecord, DayPart, Job, Pay, Presence, Worker } from "../../common/records.ts";
import {
  daysWithFixedPay,
  fixedPayOf,
  fixedPayOn,
  isFixedByDay,
  ownAmountOf,
  withFixedPay,
} from "../jobs/workers-pay.ts";
import { AppDB } from "../store/db.ts";
import { WORKER_KEYS } from "../trash/entries.ts";
import { changedDays, DAY_START, type DayHours, loadWorkerAttendance, tenths } from "./attendance.ts";
import { isWholeDay } from "./day-spans.ts";
import { jobsOfDay, mirrorOntoJobs } from "./mirror.ts";
import { isBeforeJobPay, payOn } from "./pay-history.ts";
import { asOne, keptBeside, regrouped } from "./same-hours.ts";
import { apart, inPlaceOf, oneDay, overtimeMoney, takenUp } from "./shared-day.ts";
import { loadWorkersList } from "./store.ts";
import { isByTheHour, newestDaysFirst } from "./terms.ts";
import { settingsOf } from "./work-settings.ts";

/** Recording, changing and removing the worked days of a worker, with what follows on the jobs. */

export { type DayHours, measuredDay, type TimeRange, totalHours } from "./attendance.ts";

/** A day by its type alone, against the standard day. */
export function plainDay(dayType: "full" | "half", standardDayHours: number): DayHours {
  const hours = tenths(dayType === "half" ? standardDayHours / 2 : standardDayHours);
  const end = 8 + Math.floor(dayType === "half" ? standardDayHours / 2 : standardDayHours);
  const to = end < 24 ? `${String(end).padStart(2, "0")}:00` : "23:59";
  return { from: DAY_START, to, hours, dayType, mode: "day", ranges: null };
}

/** What a worker on variable pay usually gets for such a day. */
export function usualAmount(pay: Pay, { dayType, mode, hours }: Presence): number {
  if (pay.payType !== "custom") return 0;
  const measured = dayType === "hours" || mode === "time";
  const share = measured ? (hours || 0) / settingsOf(pay).standardDayHours : dayType === "half" ? 0.5 : 1;
  return Math.round((pay.wage ?? 0) * share);
}

/** A day's own amount, unless it is the usual one: that is not typed, and follows the hours. */
export function typedAmount(pay: Pay, day: AttendanceRecord): number | undefined {
  const own = ownAmountOf(day);
  return own === usualAmount(pay, day) ? undefined : own;
}

// jobs of a day

const isWaiting = ({ status }: Job) => !status || ["todo", "new", "inprogress"].includes(status);

/** The jobs that a day may belong to: those waiting or in progress, those finished that day, and its own. */
export const jobsForAttendanceDate = (
  jobs: readonly Job[],
  date: string,
  own: readonly string[] = [],
): Job[] =>
  jobs.filter(
    (job) =>
      own.includes(job.id) ||
      isWaiting(job) ||
      (job.status === "done" && (job.completedAt || job.scheduledEnd) === date),
  );

/** The jobs planned for a day. */
export function jobsPlannedOn(jobs: readonly Job[], date: string): Job[] {
  const covers = ({ status, scheduledAt, scheduledEnd }: Job) =>
    status !== "cancelled" && !!scheduledAt && scheduledAt <= date && date <= (scheduledEnd || scheduledAt);
  return jobs.filter(covers);
}

/** What the worker gets for the whole job: as the job says, else as one of the days does; 0 without a fixed amount. */
export function getExistingJobFixed(workerId: string, job: Job, date = todayLocal()): number {
  const worker = loadWorkersList().find(({ id }) => id === workerId);
  const held = worker ? fixedPayOn(job, worker, date) : fixedPayOf(job, workerId);
  if (held > 0 || isBeforeJobPay(worker, date)) return held;
  const marked = loadWorkerAttendance(workerId).find(
    (day) => day.fixedForJob && day.jobId === job.id && (day.amount ?? 0) > 0,
  );
  return marked?.amount ?? 0;
}

/**
 * What pays a day on these jobs: the amount entered for the whole job, else the one that it has, else on variable pay
 * the day's own amount, which outlasts the others.
 */
export function payOfDay(
  worker: Worker,
  date: string,
  [main]: readonly Job[],
  entered: { fixed: number; own: number },
): Pick<AttendanceRecord, "amount" | "fixedForJob" | "ownAmount"> {
  const fixed = entered.fixed || (main ? getExistingJobFixed(worker.id, main, date) : 0);
  if (fixed > 0) return { amount: fixed, fixedForJob: true, ownAmount: entered.own || undefined };
  const isOwn = payOn(worker, date).payType === "custom";
  return { amount: isOwn ? entered.own : 0, fixedForJob: false, ownAmount: undefined };
}

// storing

/**
 * A day as the worker's profile records it. Of those with the same hours that the user named it takes the place, and shares
 * what jobs have of them.
 */
export function recordDay(
  worker: Worker,
  entered: AttendanceRecord,
  fixedPay: number,
  met: readonly AttendanceRecord[],
): boolean {
  const { day, same } = asOne(entered, met, fixedPay);
  // the usual amount was offered, not typed: one that others have for the same hours goes before it
  const isOffered = !day.fixedForJob && !typedAmount(payOn(worker, day.date), day);
  const { former, shared } = takenUp(same, isOffered ? { ...day, amount: 0 } : day);
  const isTyped = isOffered && shared.some(({ amount, hours }) => !!amount && hours === day.hours);
  const [old] = former;
  const one = old ? { ...old, ...inPlaceOf(day, former), ...measured(worker, day, former), id: old.id } : day;
  const { jobMode, jobId, jobIds, jobTitle } = day;
  const own = {
    ...one,
    ...(isTyped && { amount: 0 }),
    // an amount that was entered now is for the jobs that were named now
    ...(fixedPay && { jobMode, jobId, jobIds, jobTitle }),
  };
  const stored = { ...oneDay([own, ...shared]), otAmount: day.otAmount || overtimeMoney(same) };
  const [replaced, ...others] = same;
  return storeDay(worker.id, stored, replaced, fixedPay, others);
}

/** Who is paid by the hour has worked the hours that were measured: that it was a whole day takes none of them away. */
function measured(worker: Worker, day: AttendanceRecord, replaced: readonly DayPart[]): Partial<DayHours> {
  const longer = replaced.find((one) => isByTheHour(one) && (one.hours ?? 0) > (day.hours ?? 0));
  if (!longer || !isWholeDay(day) || payOn(worker, day.date).payType !== "hourly") return {};
  const { from, to, hours, dayType, mode, ranges } = longer;
  return { from, to, hours, dayType, mode, ranges };
}

const REFUSED = "ذخیره حضور ناموفق بود — فضای ذخیرهسازی را آزاد کنید.";

/**
 * Stores a day in place of `replaced`, if any, and of `others` that it stands for too, and puts it onto its jobs. With an
 * amount, that becomes the worker's fixed pay for those jobs. All of it is stored or, once the user has been told,
 * nothing.
 */
export const storeDay = (
  workerId: string,
  day: AttendanceRecord,
  replaced: AttendanceRecord | null = null,
  fixedPay = 0,
  others: readonly AttendanceRecord[] = [],
): boolean =>
  change(workerId, (days, jobs) => {
    // of a shared day the amount is for the jobs that it was entered for
    const jobIds = jobsOfDay(apart(day).find(({ fixedForJob }) => fixedForJob) ?? day);
    const former = replaced ? [replaced, ...others] : others;
    const left = days.filter(({ id }) => id !== day.id && !former.some((one) => one.id === id));
    const holdsNone = (job: Job) => jobIds.includes(job.id) && !fixedPayOf(job, workerId);
    const byDay = (fixedPay > 0 && jobs.some(holdsNone)) || isFixedByDay(days, jobIds[0]);
    const marked = { ...day, fixedByDay: (byDay && !!day.fixedForJob) || (day.fixedByDay && false) };
    const stored = regrouped(days, keptBeside([marked, ...left], marked));
    const records: Records = [stored, mirrorOntoJobs(jobs, workerId, stored, [...former, day])];
    const paid = fixedPay > 0 ? payByJobs(workerId, ...records, jobIds, fixedPay, byDay) : records;
    return replaced?.fixedByDay ? leaveJobs(workerId, ...paid, jobsOfDay(replaced)) : paid;
  });

/** A fixed amount that came with a day leaves a job on which no day of the worker's is left. */
const leaveJobs = (workerId: string, days: AttendanceRecord[], jobs: Job[], former: string[]): Records => {
  const isLeft = (id: string) => former.includes(id) && !days.some((day) => jobsOfDay(day).includes(id));
  return [
    days,
    jobs.map((job) => (isLeft(job.id) ? { ...job, workerFixedPay: withFixedPay(job, workerId, 0) } : job)),
  ];
};

export const removeDayOf = (workerId: string, day: AttendanceRecord): boolean =>
  change(workerId, (days, jobs) => {
    const left = regrouped(
      days,
      days.filter((one) => one.id !== day.id),
    );
    return [left, mirrorOntoJobs(jobs, workerId, left, [day])];
  });

/** The worker's days on the job are paid like any others again. */
export const removeJobFixed = (workerId: string, jobId: string): boolean =>
  change(workerId, (days, jobs) => payByJobs(workerId, days, jobs, [jobId], 0));

type Records = [days: AttendanceRecord[], jobs: Job[]];

const payByJobs = (
  workerId: string,
  days: AttendanceRecord[],
  jobs: Job[],
  ids: readonly string[],
  amount: number,
  byDay = false,
): Records => [
  ids.reduce((paid, id) => daysWithFixedPay(paid, id, amount, workerId, byDay), days),
  jobs.map((job) =>
    ids.includes(job.id) ? { ...job, workerFixedPay: withFixedPay(job, workerId, amount) } : job,
  ),
];

function change(workerId: string, step: (...records: Records) => Records): boolean {
  const stored = AppDB.atomically(() => {
    const before = AppDB.list("jobs");
    const former = loadWorkerAttendance(workerId);
    const [days, changed] = step(former, before);
    const shared = changedDays(former, days).filter(({ parts }) => parts);
    const jobs = mirrorOntoJobs(changed, workerId, days, shared);
    return (
      AppDB.put(`${WORKER_KEYS.attendance}${workerId}`, newestDaysFirst(days), { refused: "" }) &&
      (jobs.every((job, i) => job === before[i]) || AppDB.put("jobs", jobs, { refused: "" }))
    );
  });
  if (!stored) alert(REFUSED);
  return stored;
}
