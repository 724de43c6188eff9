/*
 * Turns the worked days of one worker into money. `byPay` splits the days into groups on which one
 * pay held, and each group is summed up and rounded by itself before the groups are added. Within
 * a group overtime comes from the total of hours, not day by day, so a short full day offsets a
 * long one. The wage and the overtime breakdown share factors and rates, but count hours
 * differently.
 */
import type { AttendanceRecord } from "../../common/records.ts";
import { hoursBetween } from "./attendance.ts";
import {
  byPay,
  fixedAmount,
  hoursBeside,
  hoursOf,
  isByTheHour,
  type PaidDays,
  type PayTerms,
  variablePay,
} from "./terms.ts";

/** The account of a worker: what the worked days earn, with overtime, and what is still owed. */

type Days = readonly AttendanceRecord[];

export const recordHours = (day: AttendanceRecord): number => hoursOf(day, hoursBetween);

/** The share of a standard day that a worked day stands for. */
export function dayWageFactor(day: AttendanceRecord, { settings }: PayTerms): number {
  if (day.dayType === "half") return 0.5;
  // With a standard of 8, ten hours by the clock give 1.25, so the day expects just its own hours
  // and adds no overtime; a full day of ten hours stays at 1 and adds two.
  return isByTheHour(day) ? recordHours(day) / settings.standardDayHours : 1;
}

/** The wage of these days in whole toman. */
export const wageFromAtt = (days: Days, present: PayTerms): number =>
  byPay(days, present).reduce((sum, pay) => sum + wageOf(pay), 0);

function wageOf({ terms, ofJobs, bearing, others }: PaidDays): number {
  const { payType, wage, settings } = terms;
  const standard = settings.standardDayHours;
  const overtimeMoney = (days: Days) => days.reduce((sum, { otAmount }) => sum + (otAmount ?? 0), 0);
  // The amount for a job comes from its bearing day alone, but overtime money typed on any of the
  // job's days counts.
  const fixedPay = bearing.reduce((sum, day) => sum + fixedAmount(day, terms), 0) + overtimeMoney(ofJobs);
  if (payType === "per_job") return wholeToman(fixedPay);

  let units = bearing.length;
  let hours = 0;
  let dayPay = 0;
  for (const day of others) {
    const factor = dayWageFactor(day, terms);
    units += factor;
    // Snapping keeps stored tenths from adding up: 7.3 hours against a standard of 7.25 count as
    // 7.25. Hourly pay takes the hours as recorded, since they are themselves what is paid.
    hours += payType === "hourly" ? recordHours(day) : hoursBeside(recordHours(day), factor * standard);
    if (payType === "custom") dayPay += variablePay(day, factor, terms);
    else if (payType !== "hourly") dayPay += standardDayPay(terms) * factor;
  }
  const expected = units * standard;
  // Sums of fractions can leave a tiny excess, so daily, monthly and variable pay ignore up to
  // 0.001 hours below.
  const overtime = Math.max(0, hours - expected);
  if (payType === "hourly") {
    // One full day of 10 hours, standard 8, wage 100 and overtime rate 150 gives 800 + 300 = 1100.
    dayPay = wage * Math.min(hours, expected) + overtime * hourlyOvertimeRate(terms);
  } else if (overtime > 0.001) {
    dayPay += overtimePay(overtime, [...ofJobs, ...others], terms);
  }
  return wholeToman(fixedPay + dayPay + overtimeMoney(others));
}

const wholeToman = (sum: number): number => Math.max(0, Math.round(sum));

const standardDayPay = ({ payType, wage }: PayTerms): number => (payType === "monthly" ? wage / 30 : wage);

const hourlyOvertimeRate = ({ wage, settings: { otMode, otHourlyRate } }: PayTerms): number =>
  otMode === "hourly" && otHourlyRate > 0 ? otHourlyRate : wage;

function overtimePay(hours: number, days: Days, terms: PayTerms): number {
  const { payType, settings } = terms;
  const { standardDayHours, otMode, otHourlyRate } = settings;
  if (otMode === "hourly") {
    const usual = payType === "custom" ? 0 : standardDayPay(terms) / standardDayHours;
    return hours * (otHourlyRate > 0 ? otHourlyRate : usual);
  }
  const dayPay = payType === "custom" ? meanDayPay(days, terms) : standardDayPay(terms);
  return (hours / standardDayHours) * dayPay;
}

/** What a day of a worker on variable pay brings on average, of those days that bring something. */
function meanDayPay(days: Days, terms: PayTerms): number {
  // Weighted by factor: 900 for a full day and 300 for a half day give 1200 / 1.5 = 800. Days
  // worth nothing add neither pay nor units, so they don't lower the mean.
  let [pay, units] = [0, 0];
  for (const day of days) {
    const factor = dayWageFactor(day, terms);
    const amount = variablePay(day, factor, terms);
    if (amount <= 0) continue;
    pay += amount;
    units += factor;
  }
  return units > 0 ? pay / units : 0;
}

export interface Overtime {
  units: number;
  hours: number;
  expected: number;
  overtime: number;
  /** What the overtime hours are worth. */
  money: number;
  /** Overtime money that was entered by hand. */
  manual: number;
}

/** What explains a worker's overtime. Days of fixed jobs count here too, so it may differ from that in the wage. */
export function calcOtBreakdown(days: Days, present: PayTerms): Overtime {
  const total: Overtime = { units: 0, hours: 0, expected: 0, overtime: 0, money: 0, manual: 0 };
  for (const { terms, ofJobs, others } of byPay(days, present)) {
    const part = overtimeOf([...ofJobs, ...others], terms);
    // Adds field by field, so every field of `Overtime` must be a plain sum and start at 0 in
    // `total`.
    for (const key of Object.keys(total) as (keyof Overtime)[]) total[key] += part[key];
  }
  return total;
}

function overtimeOf(days: Days, terms: PayTerms): Overtime {
  const sum = (value: (day: AttendanceRecord) => number) =>
    days.reduce((total, day) => total + value(day), 0);
  const units = sum((day) => dayWageFactor(day, terms));
  // Reads the stored hours directly, without ranges or the snapping that the wage applies.
  const hours = sum((day) => day.hours || 0);
  const expected = units * terms.settings.standardDayHours;
  const overtime = Math.max(0, hours - expected);
  const manual = sum((day) => day.otAmount ?? 0);
  return { units, hours, expected, overtime, money: otMoneyForHours(overtime, days, terms), manual };
}

function otMoneyForHours(hours: number, days: Days, terms: PayTerms): number {
  const { payType, settings } = terms;
  if (hours <= 0) return 0;
  if (payType === "hourly") return Math.round(hours * hourlyOvertimeRate(terms));
  // Without an hourly rate the wage gives variable pay nothing for these hours; here they are
  // shown at the mean day's worth.
  const byMean = payType === "custom" && settings.otMode === "hourly" && settings.otHourlyRate <= 0;
  if (byMean) return Math.round((hours * meanDayPay(days, terms)) / settings.standardDayHours);
  return Math.round(overtimePay(hours, days, terms));
}
