import { idText } from "../../common/ids.ts";
import { amountOf } from "../../common/money.ts";
import type { AttendanceRecord } from "../../common/records.ts";
import { hoursPastMidnight, tenths } from "./attendance.ts";
import { fixedAmount, hoursOf, isByTheHour, isFixedDay, type PayTerms } from "./terms.ts";

/**
 * The worker list's estimate of what a worker has earned: day by day, against a day of eight hours and without
 * automatic overtime.
 */
export function calcWageForWorker(days: readonly AttendanceRecord[], terms: PayTerms): number {
  const paidJobs = new Set<string>();
  let sum = 0;
  for (const day of days) {
    sum += amountOf(day.otAmount);
    if (!isFixedDay(day, terms)) {
      sum += dayPay(day, terms);
      continue;
    }
    const job = idText(day.jobId || day.id || day.date);
    if (!paidJobs.has(job)) sum += fixedAmount(day, terms);
    paidJobs.add(job);
  }
  return Math.max(0, Math.round(sum));
}

function dayPay(day: AttendanceRecord, { payType, wage }: PayTerms): number {
  const factor = listDayFactor(day) || 1;
  const entered = amountOf(day.amount);
  switch (payType) {
    case "per_job":
      return entered || wage;
    case "custom":
      return entered > 0 ? entered : Math.max(0, wage) * factor;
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
  return Math.max(0, (Number(day.hours) || listAttHours(day)) / 8);
}

const listHoursBetween = (from?: string, to?: string) => tenths(hoursPastMidnight(from, to));

const listAttHours = (day: AttendanceRecord): number =>
  hoursOf(day, listHoursBetween) || (day.ranges?.length ? 0 : listHoursBetween(day.from, day.to));
