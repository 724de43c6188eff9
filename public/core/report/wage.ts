import { idText } from "../../common/ids.ts";
import { amountOf } from "../../common/money.ts";
import type { AttendanceRecord } from "../../common/records.ts";
import { hoursPastMidnight } from "../workers/attendance.ts";
import { fixedJobsOf, hoursOf, oldestFirst, type PayTerms } from "../workers/terms.ts";

/**
 * What a worker has earned, by the report's rule: a day recorded by hours is a whole day, and an hourly worker's hours
 * beyond whole standard days are overtime.
 */
export function wageFromAttLocal(days: readonly AttendanceRecord[], terms: PayTerms): number {
  const { payType, wage, settings } = terms;
  const { standardDayHours, otMode, otHourlyRate } = settings;
  const fixedJobs = fixedJobsOf(days, terms);
  const paidJobs = new Set<string>();
  const dayWage = payType === "monthly" ? wage / 30 : wage;
  let manualOvertime = 0;
  let pay = 0;
  for (const day of oldestFirst(days)) {
    const job = idText(day.jobId);
    if (!job || !fixedJobs.has(job)) continue;
    manualOvertime += amountOf(day.otAmount);
    if (!paidJobs.has(job)) pay += fixedPayOf(day, terms);
    paidJobs.add(job);
  }
  if (payType === "per_job") return Math.max(0, Math.round(pay + manualOvertime));

  let units = paidJobs.size;
  let hours = 0;
  const entered = { pay: 0, units: 0 };
  for (const day of days) {
    if (day.jobId && fixedJobs.has(idText(day.jobId))) continue;
    const factor = day.dayType === "half" || day.half || day.halfDay ? 0.5 : 1;
    const amount = amountOf(day.amount);
    units += factor;
    hours += hoursOf(day, hoursPastMidnight);
    manualOvertime += amountOf(day.otAmount);
    if (payType === "custom") pay += amount * factor;
    else if (payType !== "hourly") pay += dayWage * factor;
    if (amount > 0) {
      entered.pay += amount * factor;
      entered.units += factor;
    }
  }

  if (payType === "hourly") {
    // in whole minutes, or a rounding error would turn a full day into overtime
    hours = Math.round(hours * 60) / 60;
    const normal = Math.floor(hours / standardDayHours) * standardDayHours;
    const rate = otMode === "hourly" && otHourlyRate > 0 ? otHourlyRate : wage;
    pay += wage * normal + rate * (hours - normal);
  } else {
    const overtime = Math.max(0, hours - units * standardDayHours);
    if (overtime > 0.001) pay += overtime * overtimeRate();
  }
  return Math.max(0, Math.round(pay + manualOvertime));

  function overtimeRate(): number {
    const custom = payType === "custom";
    if (otMode === "hourly") {
      if (custom) return otHourlyRate;
      return otHourlyRate > 0 ? otHourlyRate : dayWage / standardDayHours;
    }
    const dayPay = custom ? entered.pay / (entered.units || 1) : dayWage;
    return dayPay / standardDayHours;
  }
}

/** The amount for the day's whole job: the day's own only where it is marked as such, else the job's. */
function fixedPayOf({ amount, fixedForJob, jobId }: AttendanceRecord, { wage, fixedPay }: PayTerms): number {
  const entered = Math.max(0, amountOf(amount));
  if (fixedForJob && entered) return entered;
  const pay = fixedPay(jobId) ?? (entered || wage);
  return pay > 0 ? pay : entered;
}
