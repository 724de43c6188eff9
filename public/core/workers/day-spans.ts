import { daysBetween } from "../../common/jalali.ts";
import type { AttendanceRecord } from "../../common/records.ts";
import { DAY_START, type DayHours, hoursPastMidnight, measuredDay, minuteOfDay } from "./attendance.ts";
import { isByTheHour } from "./terms.ts";

/** Where on the clock a day's hours lie, stored or about to be. */

export type WorkedHours = Pick<
  AttendanceRecord,
  "id" | "date" | "dayType" | "mode" | "from" | "to" | "hours" | "ranges" | "jobId" | "jobIds" | "fixedForJob"
>;

export const isHalf = ({ dayType }: WorkedHours): boolean => dayType === "half";

export const isWholeDay = (day: WorkedHours): boolean => !isHalf(day) && !isByTheHour(day);

export const lengthOf = (day: WorkedHours): number => day.hours || (isHalf(day) ? 4 : 8);

/** A night's work ends on the next date. */
export const isNear = (a: { date: string }, b: { date: string }): boolean =>
  Math.abs(daysBetween(a.date, b.date)) <= 1;

/** From and to, in minutes since one midnight for all. */
export type Span = readonly [from: number, to: number];

export const overlap = (a: Span, b: Span): boolean => a[0] < b[1] && b[0] < a[1];

/** A day by its type has no times of its own: it begins in the morning, and the second half of one after the first. */
export function spansOf(day: WorkedHours, halvesBefore: number): Span[] {
  const start = minuteOn(day, DAY_START);
  const length = 60 * lengthOf(day);
  if (isHalf(day))
    return halvesBefore > 0 ? [[start + length, start + 2 * length]] : [[start, start + length]];
  if (isWholeDay(day) || (!(day.from && day.to) && !day.ranges?.length)) return [[start, start + length]];
  return clockSpans(day);
}

const clockSpans = ({ date, ranges, from, to }: WorkedHours): Span[] =>
  (ranges?.length ? ranges : [{ from, to }]).map((range) => {
    const start = minuteOn({ date }, range.from || DAY_START);
    return [start, start + 60 * (hoursPastMidnight(range.from, range.to) || 8)];
  });

const minuteOn = ({ date }: Pick<WorkedHours, "date">, time: string): number =>
  24 * 60 * daysBetween("2000-01-01", date) + minuteOfDay(time);

/** What a day by the clock holds beside the hours of others. */
export function hoursBeside(day: WorkedHours, others: readonly WorkedHours[]): DayHours {
  const halves = others.filter(isHalf);
  const taken = others.flatMap((one) => spansOf(one, halves.indexOf(one)));
  return hoursIn(
    taken.reduce<Span[]>(
      (spans, [from, to]) =>
        spans
          .flatMap(([start, end]): Span[] => [
            [start, Math.min(end, from)],
            [Math.max(start, to), end],
          ])
          .filter(([start, end]) => end > start),
      spansOf(day, 0),
    ),
  );
}

/** What days hold together, by the clock. Half a day is the half in which it meets the others. */
export function hoursOfAll(days: readonly WorkedHours[]): DayHours {
  const known = days.filter((day) => !isHalf(day)).flatMap((day) => spansOf(day, 0));
  const isAfternoon = (half: WorkedHours) =>
    known.length > 0 && !known.some((span) => spansOf(half, 0).some((morning) => overlap(span, morning)));
  const halves = days.filter(isHalf).flatMap((half) => spansOf(half, isAfternoon(half) ? 1 : 0));
  const joined: [from: number, to: number][] = [];
  for (const [from, to] of [...known, ...halves].sort(([a], [b]) => a - b)) {
    const last = joined.at(-1);
    if (last && from <= last[1]) last[1] = Math.max(last[1], to);
    else joined.push([from, to]);
  }
  return hoursIn(joined);
}

const hoursIn = (spans: readonly Span[]): DayHours =>
  measuredDay(spans.map(([from, to]) => ({ from: timeOf(from), to: timeOf(to) })));

const timeOf = (minute: number): string =>
  [Math.floor(minute / 60) % 24, minute % 60].map((part) => String(part).padStart(2, "0")).join(":");
