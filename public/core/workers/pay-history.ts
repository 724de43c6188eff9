import { addDays, todayLocal } from "../../common/jalali.ts";
import type { Pay, Worker } from "../../common/records.ts";
import { loadWorkerAttendance } from "./attendance.ts";

/** What a worker was paid by on each day: another wage from now on leaves what the days before it have earned. */

export const payOn = (worker: Worker, date: string): Pay =>
  worker.earlierPay?.find(({ before }) => date < before) ?? worker;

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

export const isOtherPay = (worker: Worker, { payType, wage }: Pay): boolean =>
  (worker.payType || "daily") !== (payType || "daily") || (worker.wage ?? 0) !== (wage ?? 0);

/** The worker on another pay. */
export function withPay(worker: Worker, { payType, wage }: Pay, from: PaidFrom): Worker {
  const changed = { ...worker, payType, wage };
  let earlier = worker.earlierPay ?? [];
  if (from === "start") earlier = [];
  if (from === "now") {
    const before = nextUnworkedDay(worker.id);
    // changed twice in a day, only the last holds
    if (!earlier.some((one) => one.before >= before))
      earlier = [...earlier, { before, payType: worker.payType || "daily", wage: worker.wage ?? 0 }];
  }
  return earlier.length || worker.earlierPay ? { ...changed, earlierPay: earlier } : changed;
}

/** Today, or tomorrow when today is recorded already. */
function nextUnworkedDay(workerId: string): string {
  const today = todayLocal();
  return loadWorkerAttendance(workerId).some(({ date }) => date === today) ? addDays(today, 1) : today;
}

/** The day of the last change of pay, where days were worked both before and since. */
export function lastChangeOf(worker: Worker): string | undefined {
  const since = worker.earlierPay?.at(-1)?.before;
  const days = loadWorkerAttendance(worker.id);
  const both = since && days.some(({ date }) => date < since) && days.some(({ date }) => date >= since);
  return both ? since : undefined;
}
