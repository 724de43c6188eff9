import { idText } from "../../common/ids.ts";
import { amountOf } from "../../common/money.ts";
import { compare } from "../../common/order.ts";
import { own } from "../../common/own.ts";
import type { AttendanceRecord, Worker } from "../../common/records.ts";
import { AppDB } from "../db.ts";
import { type WorkSettings, workSettings } from "./work-settings.ts";

/**
 * What the wage rules read. Four of them stand side by side on purpose, and differ in the factor of a day, in overtime,
 * in spans past midnight and in fixed pay: the worker list's quick estimate (`list-wage`), the worker's own account
 * (`wage`), the single day that payments settle (`settlement`) and the report (`report/wage`). They share this, never
 * their sums.
 */
export interface PayTerms {
  payType: NonNullable<Worker["payType"]>;
  /** Of a day, an hour, a month or a job, by `payType`. */
  wage: number;
  settings: WorkSettings;
  /** The worker's amount for a whole job; undefined where the job holds none. */
  fixedPay(jobId: unknown): number | undefined;
}

/** Reads the jobs once, for any number of workers. */
export function payTerms(jobs = AppDB.list("jobs")): (worker: Worker) => PayTerms {
  const settings = workSettings();
  const held = new Map<string, Record<string, number>>();
  for (const { id, workerFixedPay } of jobs) if (workerFixedPay) held.set(idText(id), workerFixedPay);
  return ({ id, payType, wage }) => ({
    payType: payType || "daily",
    wage: amountOf(wage),
    settings,
    fixedPay: (jobId) => {
      const amount = own(held.get(idText(jobId)), id);
      return amount === undefined ? undefined : amountOf(amount);
    },
  });
}

/** The day is paid by an amount for its whole job. */
export const isFixedDay = (
  { jobId, fixedForJob }: AttendanceRecord,
  { payType, fixedPay }: PayTerms,
): boolean => !!fixedForJob || (!!jobId && (payType === "per_job" || (fixedPay(jobId) ?? 0) > 0));

/** The jobs that any of these days marks as paid by one amount. All of the worker's days on them belong to it. */
export const fixedJobsOf = (days: readonly AttendanceRecord[], terms: PayTerms): Set<string> =>
  new Set(days.filter((day) => day.jobId && isFixedDay(day, terms)).map(({ jobId }) => idText(jobId)));

/** The amount for the day's whole job: what the day says, else the job, else the worker's usual one. */
export function fixedAmount({ amount, jobId }: AttendanceRecord, { wage, fixedPay }: PayTerms): number {
  const entered = amountOf(amount);
  return entered > 0 ? entered : (fixedPay(jobId) ?? wage);
}

export const isByTheHour = ({ dayType, mode }: AttendanceRecord): boolean =>
  dayType === "hours" || mode === "time";

/** The hours of a day's ranges, else those it holds itself. */
export const hoursOf = (
  { ranges, hours }: AttendanceRecord,
  span: (from: string, to: string) => number,
): number =>
  ranges?.length
    ? ranges.reduce((sum, range) => sum + (Number(range.hours) || span(range.from, range.to)), 0)
    : Number(hours) || 0;

/** Earliest first; days of one date keep their order. */
export const oldestFirst = (days: readonly AttendanceRecord[]): AttendanceRecord[] =>
  [...days].sort((a, b) => compare(a.date, b.date));

/** Newest first, as every screen lists them; of one date the one that was recorded last. */
export const newestDaysFirst = (days: readonly AttendanceRecord[]): AttendanceRecord[] =>
  [...days].sort((a, b) => compare(b.date, a.date) || compare(idText(b.id), idText(a.id)));

export const sumOf = (records: readonly { amount?: unknown }[]): number =>
  records.reduce((sum, { amount }) => sum + amountOf(amount), 0);
