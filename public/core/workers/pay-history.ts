import { addDays, todayLocal } from "../../common/jalali.ts";
import type { AttendanceRecord, EarlierPay, Pay, Worker } from "../../common/records.ts";
import { loadWorkerAttendance } from "./attendance.ts";
import { isOtherDay, settingsOf, workSettings } from "./work-settings.ts";

/** What a worker was paid by on each day: another wage from now on leaves what the days before it have earned. */

export const payOn = (worker: Worker, date: string): Pay =>
  worker.earlierPay?.find(({ before }) => date < before) ?? worker;

/** The hours of a whole day of the worker's. */
export const standardDay = (worker: Worker, date: string): number =>
  settingsOf(payOn(worker, date)).standardDayHours;

/**
 * Whether a day is older than the worker's going over to pay by the job. What is agreed for a job since then doesn't
 * take the place of what such a day has earned.
 */
export function isBeforeJobPay(worker: Worker | undefined, date: string): boolean {
  if (!worker?.earlierPay?.length) return false;
  const pays: Pay[] = [...worker.earlierPay, worker];
  const since = pays.slice(pays.indexOf(payOn(worker, date)));
  return since[0]?.payType !== "per_job" && since.some(({ payType }) => payType === "per_job");
}

/** The days that another pay holds for: those to come, those since the last change too, or all of them. */
export type PaidFrom = "now" | "lastChange" | "start";

/** A worker with the days recorded of him. */
export interface WorkedDays {
  worker: Worker;
  days: readonly AttendanceRecord[];
}

export const workedDaysOf = (worker: Worker): WorkedDays => ({
  worker,
  days: loadWorkerAttendance(worker.id),
});

/** Tells two pays apart, by the wage or by the working day. */
type Compare = (a: Pay, b: Pay) => boolean;

export const isOtherPay: Compare = (a, b) =>
  (a.payType || "daily") !== (b.payType || "daily") || (a.wage ?? 0) !== (b.wage ?? 0);

export const isOtherWorkDay: Compare = (a, b) => isOtherDay(settingsOf(a), settingsOf(b));

/** The worker on another pay. */
export const withPay = (worker: Worker, { payType, wage }: Pay, from: PaidFrom): Worker =>
  paidSince(worker, { payType, wage }, firstDay(from, [workedDaysOf(worker)], isOtherPay));

/**
 * The worker on his first wage, which holds for all that he has worked; null where another held before. Amounts typed
 * on variable pay stay: it is the usual one beside them.
 */
export function withFirstPay(worker: Worker, pay: Pay): Worker | null {
  const former: Pay[] = [...(worker.earlierPay ?? []), worker];
  if (!pay.wage || former.some(({ wage }) => wage)) return null;
  const isTyped = ({ date, amount, fixedForJob }: AttendanceRecord) =>
    !fixedForJob && !!amount && payOn(worker, date).payType === "custom";
  if (pay.payType === "custom" || !loadWorkerAttendance(worker.id).some(isTyped))
    return withPay(worker, pay, "start");
  return withPay(withPay(worker, { payType: "custom", wage: dayWage(pay) }, "start"), pay, "now");
}

/** What a whole day brings, as far as days are paid. */
function dayWage({ payType, wage = 0 }: Pay): number {
  if (payType === "hourly") return wage * workSettings().standardDayHours;
  return payType === "per_job" ? 0 : Math.round(payType === "monthly" ? wage / 30 : wage);
}

/**
 * The worker with something of his pay changed for a date and all after it. Each time then says its working day itself:
 * the settings may change, and another phone has others.
 */
export function paidSince(worker: Worker, change: Pay, since: string): Worker {
  const { payType = "daily", wage = 0, workSettings, earlierPay = [] } = worker;
  const present = payOn(worker, since);
  const isOther = change.workSettings ? isOtherWorkDay : isOtherPay;
  const isTakenBack = (former: Pay) =>
    isOther(former, present) && !isOther(former, { ...present, ...change });
  let start = "";
  const times = [...earlierPay, { before: "", payType, wage, workSettings }].flatMap((time: EarlierPay) => {
    const old = { ...time, workSettings: settingsOf(time) };
    const begins = start;
    start = time.before;
    if (begins >= since) return [{ ...old, ...change }];
    if (time.before === since && isTakenBack(old)) return [{ ...old, takenBack: true }];
    if (time.before && time.before <= since) return [old];
    const { takenBack: _, ...begun } = old;
    return [
      { ...begun, before: since },
      { ...old, ...change },
    ];
  });
  const { before: _, ...latest } = times.pop()!;
  const changed = { ...worker, ...latest };
  return times.length || worker.earlierPay ? { ...changed, earlierPay: times } : changed;
}

export const isSamePay: Compare = (a, b) => !isOtherPay(a, b) && !isOtherWorkDay(a, b);

/** The first day that a change holds for. One that is recorded already, of anybody concerned, is over. */
export function firstDay(from: PaidFrom, all: readonly WorkedDays[], isOther: Compare): string {
  if (from === "start") return "";
  if (from === "lastChange") return lastChange(all, isOther);
  const today = todayLocal();
  return all.some(({ days }) => days.some(({ date }) => date === today)) ? addDays(today, 1) : today;
}

/** A change that was taken back counts too: that may have been the slip. */
const lastChange = (all: readonly WorkedDays[], isOther: Compare): string =>
  all
    .map(({ worker }) => {
      const earlier = worker.earlierPay ?? [];
      const counts = (time: EarlierPay, next: Pay) =>
        !!time.takenBack || isOther(time, next) || isSamePay(time, next);
      return earlier.findLast((time, i) => counts(time, earlier[i + 1] ?? worker))?.before ?? "";
    })
    .sort()
    .at(-1) ?? "";

/** The day of the last change, where days were worked both before and since. */
export function lastChangeOf(all: readonly WorkedDays[], isOther: Compare): string | undefined {
  const since = lastChange(all, isOther);
  const isWorked = (counts: (date: string) => boolean) =>
    all.some(({ days }) => days.some(({ date }) => counts(date)));
  return since && isWorked((date) => date < since) && isWorked((date) => date >= since) ? since : undefined;
}
