import type { AttendanceRecord } from "../../common/records.ts";
import { hoursPastMidnight } from "../workers/attendance.ts";
import {
  byPay,
  hoursBeside,
  hoursOf,
  isByTheHour,
  type PaidDays,
  type PayTerms,
  variablePay,
} from "../workers/terms.ts";

/**
 * What a worker has earned, by the report's rule: a day recorded by hours is a whole day, and an hourly worker's hours
 * beyond whole standard days are overtime.
 */
export const wageFromAttLocal = (days: readonly AttendanceRecord[], present: PayTerms): number =>
  byPay(days, present).reduce((sum, pay) => sum + wageOf(pay), 0);

function wageOf({ terms, ofJobs, bearing, others }: PaidDays): number {
  const { payType, wage, settings } = terms;
  const { standardDayHours, otMode, otHourlyRate } = settings;
  const dayWage = payType === "monthly" ? wage / 30 : wage;
  let pay = bearing.reduce((sum, day) => sum + fixedPayOf(day, terms), 0);
  let manualOvertime = ofJobs.reduce((sum, { otAmount }) => sum + (otAmount ?? 0), 0);
  if (payType === "per_job") return Math.max(0, Math.round(pay + manualOvertime));

  let units = bearing.length;
  let hours = 0;
  const entered = { pay: 0, units: 0 };
  for (const day of others) {
    const factor = day.dayType === "half" || day.half || day.halfDay ? 0.5 : 1;
    manualOvertime += day.otAmount ?? 0;
    if (payType === "custom") {
      const amount = variablePay(day, factor, terms);
      pay += amount;
      // an amount that was typed for a day by the clock is for all of its hours
      if ((day.amount ?? 0) > 0 && isByTheHour(day)) continue;
      entered.pay += amount;
      entered.units += amount > 0 ? factor : 0;
    } else if (payType !== "hourly") pay += dayWage * factor;
    units += factor;
    const worked = hoursOf(day, hoursPastMidnight);
    hours += payType === "hourly" ? worked : hoursBeside(worked, factor * standardDayHours);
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
  const entered = Math.max(0, amount ?? 0);
  if (fixedForJob && entered) return entered;
  const pay = fixedPay(jobId) ?? (entered || wage);
  return pay > 0 ? pay : entered;
}
