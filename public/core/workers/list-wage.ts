/*
 * Adds up a worker's days into one rounded sum, never below zero. Fixed days bring one amount per
 * job, so a first pass finds each job's earliest date before the second pays anything. Other days
 * are paid on the terms of their own date.
 */
import type { AttendanceRecord } from "../../common/records.ts";
import { hoursPastMidnight, tenths } from "./attendance.ts";
import {
  fixedAmount,
  hoursOf,
  isByTheHour,
  isFixedDay,
  oldestFirst,
  type PayTerms,
  variablePay,
} from "./terms.ts";

/**
 * The worker list's estimate of what a worker has earned: day by day, against a day of eight hours and without
 * automatic overtime.
 */
export function calcWageForWorker(days: readonly AttendanceRecord[], present: PayTerms): number {
  const firstOf = new Map<string, string>();
  // Days without a job are keyed by their own id, so they don't share one payment.
  const jobOf = (day: AttendanceRecord) => day.jobId || day.id || day.date;
  for (const day of oldestFirst(days))
    if (isFixedDay(day, present) && !firstOf.has(jobOf(day))) firstOf.set(jobOf(day), day.date);
  const paidJobs = new Set<string>();
  let sum = 0;
  for (const day of days) {
    // Stands before the branch so that later days of a paid job still bring their overtime money.
    sum += day.otAmount ?? 0;
    if (!isFixedDay(day, present)) {
      sum += dayPay(day, present.on(day.date));
      continue;
    }
    const job = jobOf(day);
    // the usual amount is that of the time when the job began
    if (!paidJobs.has(job)) sum += fixedAmount({ ...day, date: firstOf.get(job)! }, present);
    paidJobs.add(job);
  }
  return Math.max(0, Math.round(sum));
}

function dayPay(day: AttendanceRecord, terms: PayTerms): number {
  const { payType, wage } = terms;
  // A factor of 0, from a day by the hour with none known, counts as a whole day.
  const factor = listDayFactor(day) || 1;
  switch (payType) {
    case "per_job":
      return day.amount || wage;
    case "custom":
      return variablePay(day, factor, terms);
    case "hourly": {
      const hours = listAttHours(day);
      return wage * (hours > 0 ? hours : factor * 8);
    }
    case "monthly":
      return (wage / 30) * factor;
    default:
      return wage * factor;
  }
}

function listDayFactor(day: AttendanceRecord): number {
  if (day.dayType === "half") return 0.5;
  if (!isByTheHour(day)) return 1;
  // Not capped: 10 hours give 1.25 days.
  return Math.max(0, (day.hours || listAttHours(day)) / 8);
}

const listHoursBetween = (from?: string, to?: string) => tenths(hoursPastMidnight(from, to));

const listAttHours = (day: AttendanceRecord): number =>
  hoursOf(day, listHoursBetween) || (day.ranges?.length ? 0 : listHoursBetween(day.from, day.to));
