import type { AttendanceRecord } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import { WORKER_KEYS } from "../trash/entries.ts";

/** A worker's worked days. The worker's profile and the work log of a job both write them. */

export const loadWorkerAttendance = (workerId: string): AttendanceRecord[] =>
  AppDB.list(`${WORKER_KEYS.attendance}${workerId}`);

export const saveWorkerAttendance = (workerId: string, records: AttendanceRecord[]): boolean =>
  AppDB.put(`${WORKER_KEYS.attendance}${workerId}`, records);

/** What differs between a worker's days before and after a change, of both. */
export function changedDays(
  before: readonly AttendanceRecord[],
  days: readonly AttendanceRecord[],
): AttendanceRecord[] {
  const [former, now] = [new Set(before), new Set(days)];
  return [...before.filter((day) => !now.has(day)), ...days.filter((day) => !former.has(day))];
}

export const DAY_START = "08:00";
export const DAY_END = "17:00";

/** Hours between two times, to a tenth; an earlier end is the next day's. Equal or missing ones are a day of eight hours. */
export const hoursBetween = (from: string | undefined, to: string | undefined): number =>
  tenths(hoursPastMidnight(from, to) || 8);

export const tenths = (value: number): number => Math.round(value * 10) / 10;

/** Hours from one time to another, which may lie past midnight; 0 without either. */
export function hoursPastMidnight(from?: string, to?: string): number {
  if (!from || !to) return 0;
  const minutes = minuteOfDay(to) - minuteOfDay(from);
  return (minutes < 0 ? minutes + 24 * 60 : minutes) / 60;
}

export function minuteOfDay(time: string): number {
  const [hours, minutes] = time.split(":").map(Number);
  return (hours || 0) * 60 + (minutes || 0);
}

export interface TimeRange {
  from: string;
  to: string;
}

export type DayHours = Pick<AttendanceRecord, "from" | "to" | "hours" | "dayType" | "mode" | "ranges">;

/** A day by the clock, of one or more ranges. */
export function measuredDay(ranges: readonly TimeRange[]): DayHours {
  return {
    from: ranges[0]?.from,
    to: ranges.at(-1)?.to,
    hours: totalHours(ranges),
    dayType: "hours",
    mode: "time",
    ranges: ranges.map(({ from, to }) => ({ from, to, hours: hoursBetween(from, to) })),
  };
}

export const totalHours = (ranges: readonly TimeRange[]): number =>
  tenths(ranges.reduce((sum, { from, to }) => sum + hoursBetween(from, to), 0));
