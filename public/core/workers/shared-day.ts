import { addDays, daysBetween } from "../../common/jalali.ts";
import { compare } from "../../common/order.ts";
import type { AttendanceRecord, DayPart } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import type { DayHours } from "./attendance.ts";
import { hoursBeside, hoursOfAll, isHalf, isWholeDay, lengthOf, type WorkedHours } from "./day-spans.ts";
import { jobsOfDay } from "./mirror.ts";
import { isByTheHour, oldestFirst } from "./terms.ts";

/**
 * A day that several jobs share: each keeps what it recorded, as a part of the day, and the hours that they have in common
 * count once. Whoever changes the hours of one job takes the day apart, changes that part, and makes one day of all again.
 */

/** What each has of a day, as it would stand by itself. Overtime money is the whole day's, and goes with the first. */
export function apart({ parts, ...day }: AttendanceRecord): DayPart[] {
  if (!parts?.length || !areOf(day, parts)) return [day];
  return parts.map((part, i) => ({
    ...part,
    ...sharing(part, sharedDayOf(day)),
    otAmount: i ? undefined : day.otAmount,
  }));
}

/** What those have in common that are one day, or were until their hours parted them. */
export const sharedDayOf = ({ id, sharedWith }: DayPart): string => sharedWith ?? id;

const sharing = ({ id }: DayPart, day: string) => ({ sharedWith: day === id ? undefined : day });

/** An older version of the application changes a day and leaves its parts as they were: they say nothing any more. */
function areOf(day: DayPart, parts: readonly DayPart[]): boolean {
  const { date, hours } = hoursOf(withWhole(parts));
  return date === day.date && hours === day.hours && isSameSet(jobsOfDay(day), parts.flatMap(jobsOfDay));
}

const isSameSet = (a: readonly string[], b: readonly string[]): boolean =>
  a.every((id) => b.includes(id)) && b.every((id) => a.includes(id));

/** One day on the jobs of all these. */
export function oneDay(days: readonly AttendanceRecord[]): AttendanceRecord {
  const parts = inOrder(days.flatMap(apart));
  if (parts.length < 2) return parts[0]!;
  const worked = withWhole(parts);
  const hours = hoursOf(worked);
  const isAll = (part: DayPart) => lengthOf(part) >= hours.hours!;
  const all = worked.filter(isAll);
  // who has all of the hours says what they are worth, unless an amount for a whole job pays them
  const some = worked
    .filter((part) => !isAll(part))
    .map((part) => (part.fixedForJob || !all.length ? part : { ...part, amount: 0, ownAmount: undefined }));
  const [first, ...others] = [...all, ...some];
  const day = parts.find(({ sharedWith }) => sharedWith) ?? parts[0]!;
  return {
    ...inPlaceOf(first!, others),
    ...hours,
    ...sharing(first!, sharedDayOf(day)),
    otAmount: overtimeMoney(parts),
    parts: parts.map(({ otAmount, sharedWith, ...part }) => part),
  };
}

/** Overtime money that was entered by hand. */
export const overtimeMoney = (parts: readonly DayPart[]): number | undefined =>
  parts.reduce((sum, { otAmount }) => sum + (otAmount ?? 0), 0) || undefined;

/** A morning and an afternoon that hours by the clock tie together are a whole day. */
function withWhole(parts: readonly DayPart[]): readonly DayPart[] {
  const [one, other] = parts.filter(isHalf);
  if (!other || parts.some(isWholeDay) || !parts.some(isByTheHour)) return parts;
  const amount = one!.amount && other.amount ? one!.amount + other.amount : 0;
  const whole = { ...one!, dayType: "full" as const, hours: lengthOf(one!) + lengthOf(other), amount };
  return parts.map((part) => (part === one ? whole : part));
}

/** A whole or half day holds what is shorter, unless it comes to more together or lies outside. */
function hoursOf(parts: readonly DayPart[]): DayHours & { date: string } {
  const typed = inOrder(parts)[0]!;
  const others = parts.filter((part) => part !== typed && !(isWholeDay(typed) && isWholeDay(part)));
  const isMore = isByTheHour(typed) || hoursOfAll(others).hours! > lengthOf(typed);
  const isOutside = (part: DayPart) => isByTheHour(part) && isWholeDay(typed) && areApart(part, typed);
  const counted = oldestFirst([typed, ...others.filter((part) => isMore || isOutside(part))]);
  const together = hoursOfAll(counted);
  const longest = counted.reduce((one, next) => (lengthOf(next) > lengthOf(one) ? next : one));
  const { date } = counted[0]!;
  if (together.hours! > lengthOf(longest)) return { date, ...together };
  const { from, to, hours, dayType, mode, ranges } = longest;
  return { date, from, to, hours, dayType, mode, ranges };
}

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

/** Of days with the same hours what the next one takes the place of, as it is the same job's, and what it shares. */
export function takenUp(
  same: readonly AttendanceRecord[],
  next: WorkedHours & { amount?: number },
): { former: DayPart[]; shared: DayPart[] } {
  const jobs = jobsOfDay(next);
  // a second shift on the job comes beside the first, as it does on a day that nobody shares
  const isOtherShift = (part: DayPart) => [part, next].every(isByTheHour) && areApart(part, next);
  const isAgain = (part: DayPart) => covers(next, part) && covers(part, next);
  const isFormer = (part: DayPart) => {
    const own = jobsOfDay(part);
    if (isOtherShift(part)) return false;
    // a day without a job is the one that the job's then names, unless it has more hours
    if (!own.length) return !jobs.length || covers(next, part);
    // one amount, or the same half again, is still for all of its jobs
    const isHalfAgain = isHalf(part) && isAgain(part) && !next.fixedForJob;
    if (part.fixedForJob || isHalfAgain) return own.some((id) => jobs.includes(id));
    // of an older record some had no more than a part of its hours
    const whole = own.filter((id) => !part.partJobIds?.includes(id));
    return whole.length > 0 && whole.every((id) => jobs.includes(id));
  };
  const left = (part: DayPart) => {
    if (isOtherShift(part)) return part;
    const others = offJobs(part, jobs);
    // of the same hours the amount that was typed last counts, but not one for a whole job, or for half of another's day
    const isTyped = [next, others].every(({ amount, fixedForJob }) => !!amount && !fixedForJob);
    const isOthersHalf = isHalf(part) && jobs.length > 0;
    return isTyped && isAgain(part) && !isOthersHalf ? { ...others, amount: next.amount } : others;
  };
  const parts = same.flatMap(apart);
  const former = parts.filter(isFormer);
  const shared = parts.filter((part) => !former.includes(part));
  // the day keeps its name: another phone may share it too
  return { former, shared: shared.map((part) => ({ ...left(part), sharedWith: sharedDayOf(part) })) };
}

const areApart = (part: WorkedHours, other: WorkedHours): boolean =>
  hoursBeside(part, [other]).hours === lengthOf(part);

/** A day by its type has no times of its own: what is shorter lies within it, as it does within what is longer. */
const covers = (day: WorkedHours, part: WorkedHours): boolean =>
  [day, part].every(isByTheHour) ? !hoursBeside(part, [day]).hours : lengthOf(part) <= lengthOf(day);

/**
 * A shared day that was corrected as a whole: whoever had the most of it has the new hours, and so has who would lie outside
 * them. What was given to other jobs, or an amount for all, leaves no parts.
 */
export function corrected(before: AttendanceRecord, day: AttendanceRecord): AttendanceRecord {
  const parts = apart(before);
  const isOther = !isSameSet(jobsOfDay(day), jobsOfDay(before));
  if (parts.length < 2 || isOther || day.fixedForJob || isHalf(day)) return { ...day, parts: undefined };
  const moved = (part: AttendanceRecord) => ({
    ...part,
    date: addDays(part.date, daysBetween(before.date, day.date)),
  });
  const isSame = covers(day, moved(before)) && covers(moved(before), day);
  const { date, from, to, hours, dayType, mode, ranges, amount } = day;
  const most = Math.max(...parts.map(lengthOf));
  const left = parts.map(moved).map((part) => {
    const isMost = lengthOf(part) === most;
    const isCorrected = !isSame && (isMost || !covers(day, part));
    return {
      ...part,
      ...(isCorrected && { date, from, to, hours, dayType, mode, ranges }),
      ...(isMost && { amount }),
    };
  });
  return { ...day, parts: left };
}

/** The day without these jobs. Once the one that paid it is gone, it is worth again what it was by itself. */
export function offJobs(day: DayPart, gone: readonly string[]): DayPart {
  const jobIds = jobsOfDay(day).filter((id) => !gone.includes(id));
  if (jobIds.length === jobsOfDay(day).length) return day;
  const titles = AppDB.list("jobs").flatMap(({ id, title }) => (jobIds.includes(id) && title) || []);
  const isUnpaid = day.fixedForJob && (!day.jobId || gone.includes(day.jobId));
  return {
    ...day,
    ...(jobIds.length
      ? { jobIds, jobId: jobIds[0], jobTitle: titles.join("، ") || day.jobTitle }
      : { jobMode: "none", jobIds, jobId: "", jobTitle: "" }),
    ...(isUnpaid && { fixedForJob: false, fixedByDay: false, amount: day.ownAmount ?? 0 }),
  };
}

/** The same on every phone. */
export function inOrder<T extends WorkedHours>(days: readonly T[]): T[] {
  const rank = (day: T) => (isWholeDay(day) ? 0 : isHalf(day) ? 1 : 2);
  return [...days].sort((a, b) => rank(a) - rank(b) || compare(a.id, b.id));
}
