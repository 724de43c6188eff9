import { compare } from "../../common/order.ts";
import { own } from "../../common/own.ts";
import type { AttendanceRecord, Pay, Worker, WorkerMoney, WorkSettings } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import { isBeforeJobPay, isSamePay } from "./pay-history.ts";
import { settingsOf } from "./work-settings.ts";

/**
 * What the wage rules read. Three of them stand side by side on purpose, and differ in the factor of a day, in overtime,
 * in spans without an end and in fixed pay: the worker list's quick estimate (`list-wage`), the worker's own account
 * (`wage`), which the report asks too, and the single day that payments settle (`settlement`). They share this, never
 * their sums.
 */
export interface PayTerms {
  payType: NonNullable<Worker["payType"]>;
  /** Of a day, an hour, a month or a job, by `payType`. */
  wage: number;
  settings: WorkSettings;
  /** The worker's amount for a whole job; undefined where the job holds none. */
  fixedPay(jobId?: string): number | undefined;
  /** The terms of a day: an earlier pay may hold for it. */
  on(date: string): PayTerms;
  /** These are older than the worker's going over to pay by the job. */
  beforeJobPay: boolean;
}

/** Reads the jobs once, for any number of workers. */
export function payTerms(jobs = AppDB.list("jobs")): (worker: Worker) => PayTerms {
  const held = new Map<string, Record<string, number>>();
  for (const { id, workerFixedPay } of jobs) if (workerFixedPay) held.set(id, workerFixedPay);
  return (worker) => {
    const fixedPay = (jobId?: string) => own(held.get(jobId ?? ""), worker.id);
    const termsOf = (pay: Pay, beforeJobPay = false): PayTerms => ({
      payType: pay.payType || "daily",
      wage: pay.wage ?? 0,
      settings: settingsOf(pay),
      fixedPay: beforeJobPay ? () => undefined : fixedPay,
      on,
      beforeJobPay,
    });
    const on = (date: string) => (times.find(({ before }) => date < before) ?? times.at(-1)!).terms;
    const times: { before: string; terms: PayTerms }[] = [];
    let former: (Pay & { before: string }) | undefined;
    for (const pay of [...(worker.earlierPay ?? []), { ...worker, before: "" }]) {
      // a change that was taken back parts nothing: the days before and since are summed up together
      const terms =
        former && isSamePay(former, pay)
          ? times.at(-1)!.terms
          : termsOf(pay, isBeforeJobPay(worker, former?.before ?? ""));
      times.push({ before: pay.before, terms });
      former = pay;
    }
    return times.at(-1)!.terms;
  };
}

/** The day is paid by an amount for its whole job. */
export function isFixedDay(day: AttendanceRecord, present: PayTerms): boolean {
  return isAgreedDay(day, present) || (!!day.jobId && present.on(day.date).payType === "per_job");
}

const isAgreedDay = ({ date, jobId, fixedForJob }: AttendanceRecord, present: PayTerms): boolean =>
  !!fixedForJob || (!!jobId && (present.on(date).fixedPay(jobId) ?? 0) > 0);

/** The amount for the day's whole job: what the day says, else the job, else the worker's usual one. */
export function fixedAmount({ amount, jobId, date }: AttendanceRecord, present: PayTerms): number {
  const { wage, fixedPay } = present.on(date);
  const entered = amount ?? 0;
  return entered > 0 ? entered : (fixedPay(jobId) ?? wage);
}

/** The worked days on which one pay held. */
export interface PaidDays {
  terms: PayTerms;
  /** Of jobs paid by one amount: all of the worker's days on them, and those that bear the amount. */
  ofJobs: AttendanceRecord[];
  bearing: AttendanceRecord[];
  others: AttendanceRecord[];
}

/**
 * The days by the pay that held for them: each pay is summed up by itself, so that another one changes nothing before
 * it. A job with a fixed amount is paid once, on its earliest day.
 */
export function byPay(days: readonly AttendanceRecord[], present: PayTerms): PaidDays[] {
  const agreed = { ever: new Set<string>(), beforeJobPay: new Set<string>() };
  for (const day of days) {
    if (!day.jobId || !isAgreedDay(day, present)) continue;
    agreed.ever.add(day.jobId);
    if (present.on(day.date).beforeJobPay) agreed.beforeJobPay.add(day.jobId);
  }
  const pays = new Map<PayTerms, PaidDays>();
  const paid = new Set<string>();
  for (const day of oldestFirst(days)) {
    const terms = present.on(day.date);
    const pay = pays.get(terms) ?? { terms, ofJobs: [], bearing: [], others: [] };
    pays.set(terms, pay);
    const job = day.jobId ?? "";
    const isAgreed = agreed[terms.beforeJobPay ? "beforeJobPay" : "ever"].has(job);
    if (!job || !(isAgreed || terms.payType === "per_job")) {
      pay.others.push(day);
      continue;
    }
    pay.ofJobs.push(day);
    if (!paid.has(job)) pay.bearing.push(day);
    paid.add(job);
  }
  return [...pays.values()];
}

/**
 * Of a worker on variable pay: an amount counts as it was typed; a day without one has its share of the usual amount, and is
 * worth no less than what was typed for a part of it.
 */
export function variablePay(
  { amount = 0, parts = [] }: AttendanceRecord,
  share: number,
  { wage }: PayTerms,
): number {
  const typed = parts.map((part) => part.amount ?? 0);
  return amount > 0 ? amount : Math.max(0, wage * share, ...typed);
}

export const isByTheHour = ({ dayType, mode }: Pick<AttendanceRecord, "dayType" | "mode">): boolean =>
  dayType === "hours" || mode === "time";

/** The hours of a day's ranges, else those it holds itself. */
export const hoursOf = (
  { ranges, hours }: AttendanceRecord,
  span: (from: string, to: string) => number,
): number =>
  ranges?.length
    ? ranges.reduce((sum, range) => sum + (Number(range.hours) || span(range.from, range.to)), 0)
    : hours || 0;

/** A day's hours beside the expected ones. They are stored in tenths: what that rounds up is no overtime. */
export const hoursBeside = (hours: number, expected: number): number =>
  Math.abs(hours - expected) < 0.051 ? expected : hours;

/** Earliest first; days of one date keep their order. */
export const oldestFirst = (days: readonly AttendanceRecord[]): AttendanceRecord[] =>
  [...days].sort((a, b) => compare(a.date, b.date));

/** Newest first, as every screen lists them; of one date the one that was recorded last. */
export const newestDaysFirst = (days: readonly AttendanceRecord[]): AttendanceRecord[] =>
  [...days].sort((a, b) => compare(b.date, a.date) || compare(b.id, a.id));

export const sumOf = (records: readonly { amount: number }[]): number =>
  records.reduce((sum, { amount }) => sum + amount, 0);

/**
 * The wage with bonuses and penalties. Penalties never make a worker owe, and leave what was paid beyond the debt and
 * given as a bonus.
 */
export function earnedWith(
  wage: number,
  bonuses: readonly WorkerMoney[],
  penalties: readonly WorkerMoney[],
): number {
  const given = sumOf(bonuses.filter(({ ofPayment }) => ofPayment));
  return Math.max(0, wage + sumOf(bonuses) - given - sumOf(penalties)) + given;
}
