import { own } from "../../common/own.ts";
import type { AttendanceRecord, DayPart, Job, WorkDayAssignment, Worker } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import {
  changedDays,
  hoursBetween,
  loadWorkerAttendance,
  saveWorkerAttendance,
} from "../workers/attendance.ts";
import { jobsOfDay, showOnJobs } from "../workers/mirror.ts";
import { isBeforeJobPay, payOn } from "../workers/pay-history.ts";
import { changeParts, sharedAgain } from "../workers/same-hours.ts";
import { loadWorkersList } from "../workers/store.ts";
import { normalizeDayAssignments } from "./workdays.ts";

/** What the workers of a job cost: an estimate from its logged days, beside the wages of the workers' own profiles. */

export interface WorkerCost {
  worker: Worker;
  /** Times that the worker was there. */
  count: number;
  hours: number;
  cost: number;
}

/** Each worker's cost, in the order in which they first came. Workers that were deleted don't count. */
export function jobWorkerCosts(job: Job): WorkerCost[] {
  const workers = new Map(loadWorkersList().map((worker) => [worker.id, worker]));
  const rows = new Map<Worker, WorkerCost>();
  /** The first day of those that one amount pays. */
  const paidByJob = new Map<WorkerCost, string>();
  for (const day of job.workDays ?? []) {
    for (const one of normalizeDayAssignments(day)) {
      const worker = workers.get(one.workerId);
      if (!worker) continue;
      const row = rows.get(worker) ?? { worker, count: 0, hours: 0, cost: 0 };
      rows.set(worker, row);
      row.count++;
      row.hours += one.hours || 0;
      const pay = payOn(worker, day.date);
      if (pay.payType !== "per_job" && !fixedPayOn(job, worker, day.date))
        row.cost += estimateAttWage({ ...worker, ...pay }, one);
      else if (!(paidByJob.get(row)! <= day.date)) paidByJob.set(row, day.date);
    }
  }
  for (const [row, since] of paidByJob)
    row.cost += getWorkerJobFixedPay(job, { ...row.worker, ...payOn(row.worker, since) });
  return [...rows.values()];
}

export const jobWorkersTotal = (job: Job): number =>
  jobWorkerCosts(job).reduce((sum, row) => sum + row.cost, 0);

/** The wage of one presence, in whole toman. Pay by the job is counted once a job, not here. */
export function estimateAttWage(worker: Worker, one: WorkDayAssignment): number {
  const wage = worker.wage ?? 0;
  const hours = one.hours || (one.from && one.to ? hoursBetween(one.from, one.to) : 0);
  const byHours = one.dayType === "hours" || one.mode === "time";
  const days = one.dayType === "half" ? 0.5 : byHours ? hours / 8 : 1;
  const estimate = {
    per_job: 0,
    hourly: wage * (hours || days * 8),
    monthly: (wage / 30) * days,
    custom: one.amount || wage * days,
    daily: wage * days,
  }[worker.payType ?? "daily"];
  return Math.max(0, Math.round(estimate ?? wage * days));
}

/** The amount that the job holds for the worker; 0 without one. */
export const fixedPayOf = (job: Job, workerId: string): number =>
  Number(own(job.workerFixedPay, workerId)) || 0;

/**
 * The job's amount for the worker, where it covers a day of that date; else 0. Agreed since he is paid by the job, it
 * covers none of the days before.
 */
export function fixedPayOn(job: Job, worker: Worker, date: string): number {
  const held = fixedPayOf(job, worker.id);
  if (!held || !isBeforeJobPay(worker, date)) return held;
  const covered = loadWorkerAttendance(worker.id).some(
    (day) => day.fixedForJob && day.jobId === job.id && isBeforeJobPay(worker, day.date),
  );
  return covered ? held : 0;
}

/** What a worker with a fixed amount gets for the whole job. */
function getWorkerJobFixedPay(job: Job, worker: Worker): number {
  if (own(job.workerFixedPay, worker.id) !== undefined) return fixedPayOf(job, worker.id);
  const paid = (job.workDays ?? [])
    .flatMap(normalizeDayAssignments)
    .find((one) => one.workerId === worker.id && (one.amount ?? 0) > 0);
  return (paid ?? { amount: worker.wage }).amount ?? 0;
}

/** Gives the worker a fixed amount for the job, or with 0 takes it away, on every day of theirs on it. */
export function setFixedPay(job: Job, workerId: string, amount: number): void {
  job.workerFixedPay = withFixedPay(job, workerId, amount);
  const records = loadWorkerAttendance(workerId);
  const paid = daysWithFixedPay(records, job.id, amount, workerId, false);
  if (paid.every((record, i) => record === records[i])) return;
  saveWorkerAttendance(workerId, paid);
  const shared = changedDays(records, paid).filter(({ parts }) => parts);
  showOnJobs(job, workerId, paid, shared);
}

export function withFixedPay(job: Job, workerId: string, amount: number): Record<string, number> {
  const { [workerId]: _, ...others } = job.workerFixedPay ?? {};
  return amount > 0 ? { ...others, [workerId]: amount } : others;
}

/** The fixed amount of the job was entered with a day of the worker's. */
export const isFixedByDay = (records: readonly AttendanceRecord[], jobId?: string): boolean =>
  records.some((day) => day.fixedByDay && day.fixedForJob && day.jobId === jobId);

/** The worker's days, with those on the job paid by its fixed amount; with 0 like any others. */
export function daysWithFixedPay(
  records: AttendanceRecord[],
  jobId: string,
  amount: number,
  workerId: string,
  byDay: boolean,
): AttendanceRecord[] {
  const worker = loadWorkersList().find(({ id }) => id === workerId);
  const withPay = (record: DayPart): DayPart => {
    if (record.jobId !== jobId) return record;
    const { amount: former, fixedForJob, ownAmount: _, fixedByDay, ...rest } = record;
    const own = ownAmountOf(record);
    if (amount <= 0) return { ...rest, fixedForJob: false, ...(own && { amount: own }) };
    if (fixedForJob ? former === amount && !!fixedByDay === byDay : isBeforeJobPay(worker, record.date))
      return record;
    return {
      ...rest,
      amount,
      fixedForJob: true,
      ...((byDay || fixedByDay) && { fixedByDay: byDay }),
      ...(own && { ownAmount: own }),
    };
  };
  const paid = changeParts(records, (record) => jobsOfDay(record).includes(jobId), withPay);
  return amount > 0 ? paid : sharedAgain(paid);
}

/** Older records leave it to the job to say that a day belongs to its amount. */
export function markAgreedDays(workerId: string): boolean {
  const held = new Map(AppDB.list("jobs").map((job) => [job.id, fixedPayOf(job, workerId)]));
  const marked = loadWorkerAttendance(workerId).map((day) => {
    const amount = !day.fixedForJob && held.get(day.jobId ?? "");
    return amount ? { ...day, amount: day.amount || amount, fixedForJob: true } : day;
  });
  return saveWorkerAttendance(workerId, marked);
}

/** What a day is worth by itself, whether or not a fixed amount for its job stands in place of it. */
export const ownAmountOf = ({ fixedForJob, amount, ownAmount }: AttendanceRecord): number | undefined =>
  (fixedForJob ? ownAmount : amount) || undefined;
