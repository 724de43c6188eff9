import { daysBetween } from "../../common/jalali.ts";
import { compare } from "../../common/order.ts";
import type { AttendanceRecord } from "../../common/records.ts";
import { DAY_START, hoursPastMidnight, minuteOfDay } from "./attendance.ts";
import { measuredDay } from "./days.ts";
import { jobsOfDay } from "./mirror.ts";
import { isByTheHour } from "./terms.ts";

/**
 * Nobody is paid twice for the same hours without being asked, whichever screen or phone recorded them: all of them go
 * by this rule.
 */

/** What a day's hours are told by, stored or about to be. */
export type WorkedHours = Pick<
  AttendanceRecord,
  "id" | "date" | "dayType" | "mode" | "from" | "to" | "hours" | "ranges" | "jobId" | "jobIds" | "fixedForJob"
>;

/** Of a worker's days those that hold hours of `next` already. */
export function sameHoursOf<T extends WorkedHours>(days: readonly T[], next: WorkedHours): T[] {
  // a night's work ends on the next date
  const isNear = ({ date }: T) => Math.abs(daysBetween(date, next.date)) <= 1;
  const others = days.filter((day) => isNear(day) && day.id !== next.id && !isPaidApart(day, next));
  const halves = others.filter((day) => isHalf(day) && day.date === next.date);
  // two halves may be one, unless each belongs to a job of its own; a third has no room, and is one of the two
  const same = halves.find((day) => !areOnOtherJobs(day, next)) ?? (halves.length > 1 ? halves[0] : null);
  const spans = spansOf(next, halves.length);
  return others.filter((day) => {
    if (isHalf(day) && isHalf(next)) return day === same;
    return spansOf(day, halves.indexOf(day)).some(([from, to]) =>
      spans.some((one) => from < one[1] && one[0] < to),
    );
  });
}

/** Of the days with the same hours those that the ones in whose place the next comes had none of. */
export const newlyMet = <T extends WorkedHours>(
  days: readonly T[],
  same: readonly T[],
  replaced: readonly T[],
): T[] =>
  same.filter((day) => !replaced.some((one) => one.id === day.id || sameHoursOf(days, one).includes(day)));

/** An amount for a whole job pays no hours: those of another job are none of its. */
const isPaidApart = (a: WorkedHours, b: WorkedHours): boolean =>
  !!(a.fixedForJob || b.fixedForJob) && areOnOtherJobs(a, b);

function areOnOtherJobs(a: WorkedHours, b: WorkedHours): boolean {
  const [jobs, others] = [jobsOfDay(a), jobsOfDay(b)];
  return !!jobs.length && !!others.length && !jobs.some((id) => others.includes(id));
}

export const isHalf = ({ dayType }: WorkedHours): boolean => dayType === "half";

export const isWholeDay = (day: WorkedHours): boolean => !isHalf(day) && !isByTheHour(day);

const lengthOf = (day: WorkedHours): number => day.hours || (isHalf(day) ? 4 : 8);

/** From and to, in minutes since one midnight for all. */
type Span = readonly [from: number, to: number];

/** A day by its type has no times of its own: it begins in the morning, and the second half of one after the first. */
function spansOf(day: WorkedHours, halvesBefore: number): Span[] {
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

/** The jobs of all these days, those of the first before the others'. */
export function linkOfAll(days: readonly AttendanceRecord[]): Link {
  const named = days.filter((day) => jobsOfDay(day).length);
  const jobIds = [...new Set(named.flatMap(jobsOfDay))];
  const whole = named.find((day) => jobsOfDay(day).length === jobIds.length) ?? named[0] ?? days[0]!;
  const { jobMode, jobTitle } = whole;
  const isWhole = jobsOfDay(whole).length === jobIds.length;
  const titles = [...new Set(named.flatMap((day) => day.jobTitle || []))];
  return {
    jobIds,
    jobId: jobIds[0] ?? "",
    ...(isWhole ? { jobMode, jobTitle } : { jobMode: "today", jobTitle: titles.join("، ") }),
  };
}

type Link = Pick<AttendanceRecord, "jobMode" | "jobId" | "jobIds" | "jobTitle">;

/** A day that stands for others too: it is on the jobs of all, and an amount that one of them bears is not lost. */
export function inPlaceOf(day: AttendanceRecord, others: readonly AttendanceRecord[]): AttendanceRecord {
  const all = [day, ...others];
  const paying = all.find((one) => one.fixedForJob) ?? all.find((one) => one.amount) ?? day;
  const { amount, fixedForJob, fixedByDay, ownAmount } = paying;
  const own = ownAmount ?? all.find((one) => !one.fixedForJob && one.amount)?.amount;
  return {
    ...day,
    ...linkOfAll([paying, ...all]),
    ...{ amount, fixedForJob, fixedByDay },
    ownAmount: fixedForJob ? own : undefined,
  };
}

/**
 * Hours on a job that lie within longer days of other jobs, or of none, leave those whole. Answers the first of them with
 * the job added, and the days in whose place that comes; null for any other hours.
 */
export function asPartOf(same: readonly AttendanceRecord[], part: AttendanceRecord) {
  const jobs = jobsOfDay(part);
  const isOwn = (day: AttendanceRecord) =>
    jobsOfDay(day).some((id) => jobs.includes(id) && !day.partJobIds?.includes(id));
  const around = same.filter((day) => !isOwn(day));
  const [whole] = around;
  if (!whole || !jobs.length || !liesWithin(around, part)) return null;
  // what the whole day is worth by itself stays
  const amount = part.fixedForJob ? part.amount : 0;
  const day: AttendanceRecord = {
    ...inPlaceOf(whole, [{ ...part, amount, ownAmount: undefined }]),
    otAmount: part.otAmount || whole.otAmount,
    partJobIds: [...new Set([...(whole.partJobIds ?? []), ...jobs])],
  };
  return { day, replaced: [whole, ...same.filter(isOwn)] };
}

/** A day by its type has no times of its own: what is shorter lies within it, as it does within what is longer. */
export function liesWithin(days: readonly AttendanceRecord[], part: AttendanceRecord): boolean {
  const isShorter = lengthOf(part) < days.reduce((sum, day) => sum + lengthOf(day), 0);
  return isShorter && (![part, ...days].every(isByTheHour) || !withoutHoursOf(part, days));
}

/**
 * A worker's days on two phones that recorded them without knowing of each other's: what both have is there once. A
 * whole or half day that the other phone has too is one with it; of a day by the clock the hours that are left stay.
 */
export function withHoursOnce(
  here: readonly AttendanceRecord[],
  there: readonly AttendanceRecord[],
): AttendanceRecord[] {
  const rank = (day: AttendanceRecord) => (isWholeDay(day) ? 0 : isHalf(day) ? 1 : 2);
  const all = [...here, ...there].sort((a, b) => rank(a) - rank(b) || compare(a.id, b.id));
  const left: { day: AttendanceRecord; isHere: boolean; isBoth?: boolean }[] = [];
  for (const day of all) {
    const isHere = here.includes(day);
    const isMeasured = rank(day) === 2;
    const others = left.filter((one) => one.isHere !== isHere && (isMeasured || !one.isBoth));
    const same = sameHoursOf(
      others.map((one) => one.day),
      day,
    );
    const rest = !same.length ? day : isMeasured ? withoutHoursOf(day, same) : null;
    const one = others.find((other) => other.day === same[0]);
    if (rest || !one) left.push({ day: rest ?? day, isHere });
    else {
      one.day = { ...inPlaceOf(one.day, [day]), otAmount: one.day.otAmount || day.otAmount };
      one.isBoth = true;
    }
  }
  return left.map(({ day }) => day);
}

/** What a day by the clock holds beside the hours of others; null without any. */
function withoutHoursOf(day: AttendanceRecord, others: readonly AttendanceRecord[]): AttendanceRecord | null {
  const halves = others.filter(isHalf);
  const taken = others.flatMap((one) => spansOf(one, halves.indexOf(one)));
  const left = taken.reduce<Span[]>(
    (spans, [from, to]) =>
      spans
        .flatMap(([start, end]): Span[] => [
          [start, Math.min(end, from)],
          [Math.max(start, to), end],
        ])
        .filter(([start, end]) => end > start),
    spansOf(day, 0),
  );
  const hours = measuredDay(left.map(([from, to]) => ({ from: timeOf(from), to: timeOf(to) })));
  return left.length && hours.hours ? { ...day, ...hours } : null;
}

const timeOf = (minute: number): string =>
  [Math.floor(minute / 60) % 24, minute % 60].map((part) => String(part).padStart(2, "0")).join(":");
