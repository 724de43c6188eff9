import type { AttendanceRecord, DayPart } from "../../common/records.ts";
import { changedDays } from "./attendance.ts";
import { hoursBeside, isHalf, isNear, isWholeDay, overlap, spansOf, type WorkedHours } from "./day-spans.ts";
import { jobsOfDay } from "./mirror.ts";
import { apart, inOrder, inPlaceOf, offJobs, oneDay, sharedDayOf } from "./shared-day.ts";

/**
 * Nobody is paid twice for the same hours without being asked, whichever screen or phone recorded them: all of them go
 * by this rule.
 */

/** Of a worker's days those that hold hours of `next` already. */
export function sameHoursOf<T extends WorkedHours>(days: readonly T[], next: WorkedHours): T[] {
  const others = days.filter((day) => isNear(day, next) && day.id !== next.id && !isPaidApart(day, next));
  const halves = others.filter((day) => isHalf(day) && day.date === next.date);
  // two halves may be one, unless each belongs to a job of its own; a third has no room, and is one of the two
  const same = halves.find((day) => !areOnOtherJobs(day, next)) ?? (halves.length > 1 ? halves[0] : null);
  const spans = spansOf(next, halves.length);
  return others.filter((day) => {
    if (isHalf(day) && isHalf(next)) return day === same;
    return spansOf(day, halves.indexOf(day)).some((span) => spans.some((one) => overlap(span, one)));
  });
}

/** Of the days with the same hours those that the ones in whose place the next comes had none of. */
export const newlyMet = <T extends WorkedHours>(
  days: readonly T[],
  same: readonly T[],
  replaced: readonly T[],
): T[] =>
  same.filter((day) => !replaced.some((one) => one.id === day.id || sameHoursOf(days, one).includes(day)));

/**
 * A day, and those of the ones with the same hours that it is one with. An amount for a whole job stays with its job, unless
 * the day brings another for all: it is paid as its first job is, and without one as the first of them.
 */
export function asOne(
  day: AttendanceRecord,
  met: readonly AttendanceRecord[],
  fixedPay: number,
): { day: AttendanceRecord; same: AttendanceRecord[] } {
  const [main] = jobsOfDay(day);
  const own = main ? { ...day, jobIds: [main] } : met[0];
  const others = fixedPay ? [] : met.filter((one) => isPaidApart(one, own!));
  const same = met.filter((one) => !others.includes(one));
  if (!others[0]) return { day, same };
  // once the amount is taken back, all of them are one day
  return { day: { ...offJobs(day, others.flatMap(jobsOfDay)), sharedWith: sharedDayOf(others[0]) }, same };
}

/** An amount for a whole job pays no hours: those of another job are none of its. */
const isPaidApart = (a: WorkedHours, b: WorkedHours): boolean =>
  !!(a.fixedForJob || b.fixedForJob) && areOnOtherJobs(a, b);

function areOnOtherJobs(a: WorkedHours, b: WorkedHours): boolean {
  const [jobs, others] = [jobsOfDay(a), jobsOfDay(b)];
  return !!jobs.length && !!others.length && !jobs.some((id) => others.includes(id));
}

/** A worker's days, some of them changed part by part: what others have of the same day stays as it is. */
export function changeParts(
  days: readonly AttendanceRecord[],
  isConcerned: (day: AttendanceRecord) => boolean,
  change: (part: DayPart) => DayPart | [],
): AttendanceRecord[] {
  const changed = days.flatMap((day) => {
    const parts = isConcerned(day) ? apart(day) : [];
    const next = parts.flatMap(change);
    if (next.length === parts.length && next.every((part, i) => part === parts[i])) return day;
    // overtime money stays as long as anything of the day does
    return next.length ? { ...oneDay(next), otAmount: day.otAmount } : [];
  });
  return regrouped(days, changed);
}

/** A worker's days after a change: of one that several jobs share, what has no hours in common any more stands alone. */
export function regrouped(
  before: readonly AttendanceRecord[],
  days: readonly AttendanceRecord[],
): AttendanceRecord[] {
  const changed = changedDays(before, days);
  // a third half day is one of the two others only as long as these are there
  const isConcerned = (day: AttendanceRecord) =>
    changed.includes(day) || (day.parts?.every(isHalf) && changed.some(({ date }) => date === day.date));
  return days.flatMap((day) => {
    if (!day.parts || !isConcerned(day)) return day;
    const groups = groupsOf(
      apart(day),
      days.filter((one) => one !== day && isNear(one, day)),
    );
    return groups.length > 1 ? groups : day;
  });
}

/** The user keeps the day beside others with the same hours: whatever they were before, these are other hours. */
export function keptBeside(days: readonly AttendanceRecord[], day: AttendanceRecord): AttendanceRecord[] {
  const others = sameHoursOf(days, day).filter((one) => sharedDayOf(one) === sharedDayOf(day));
  const isParted = (one: AttendanceRecord) => others.length > 0 && (one === day || others.includes(one));
  return days.map((one) => (isParted(one) ? { ...one, sharedWith: undefined } : one));
}

/** What another phone or an amount for a whole job has parted is one day again, as far as it has hours in common. */
export const sharedAgain = (days: readonly AttendanceRecord[]): AttendanceRecord[] =>
  [...new Set(days.flatMap(({ sharedWith }) => sharedWith ?? []))].reduce<AttendanceRecord[]>(
    (all, shared) => {
      const [first, ...others] = all.filter((day) => sharedDayOf(day) === shared);
      if (!others.length) return all;
      const one = oneDay([first!, ...others]);
      const left = all.filter((day) => !others.includes(day));
      const joined = regrouped(
        all,
        left.map((day) => (day === first ? one : day)),
      );
      return joined.length < all.length ? joined : all;
    },
    [...days],
  );

/** One day of all parts that have hours in common, be it by way of others. */
function groupsOf(parts: readonly DayPart[], beside: readonly AttendanceRecord[]): AttendanceRecord[] {
  let groups: AttendanceRecord[] = [];
  // by the clock first: what is only a whole or half day lies about those
  for (const part of inOrder(parts).reverse()) {
    const all = groups.filter((group) => isSame(group, part, [...groups, ...beside]));
    // without a job it is one with the first of those that are paid apart
    const met = all.filter((group) => !isPaidApart(group, all[0]!));
    groups = [...groups.filter((group) => !met.includes(group)), oneDay([...met, part])];
  }
  return groups;
}

function isSame(group: AttendanceRecord, part: DayPart, all: readonly AttendanceRecord[]): boolean {
  if (isPaidApart(group, part)) return false;
  // a half that has no room is the first of the others
  if (isHalf(group) && isHalf(part)) return group === all.find(isHalf) && sameHoursOf(all, part).some(isHalf);
  // beside another half it may be either
  const [day, next] = isHalf(part) ? [part, group] : [group, part];
  const others = all.filter((one) => one !== group);
  return [
    [day, ...others],
    [...others, day],
  ].some((days) => sameHoursOf(days, next).includes(day));
}

/**
 * A worker's days on two phones that recorded them without knowing of each other's: what both have is there once. A
 * whole or half day that the other phone has too is one with it, and so are those of two jobs; of another day by the clock
 * the hours that are left stay.
 */
export function withHoursOnce(
  here: readonly AttendanceRecord[],
  there: readonly AttendanceRecord[],
): AttendanceRecord[] {
  let left: { day: AttendanceRecord; isHere: boolean; isBoth?: boolean }[] = [];
  const known = new Set(here.flatMap(apart).map(({ id }) => id));
  for (const day of inOrder([...here, ...there])) {
    const isHere = here.includes(day);
    const isMeasured = !isWholeDay(day) && !isHalf(day);
    const isOthers = ({ id }: DayPart) => known.has(id) !== isHere;
    const others = left
      .filter((one) => (isMeasured ? apart(one.day).some(isOthers) : one.isHere !== isHere && !one.isBoth))
      .map((one) => one.day);
    const met = sameHoursOf(others, day).filter(
      ({ parts }) => !parts || sameHoursOf(parts.filter(isOthers), day).length,
    );
    const isShared = met.length > 0 && met.every((one) => areOnOtherJobs(one, day));
    const rest = !met.length ? day : isMeasured && !isShared ? withoutHoursOf(day, met) : null;
    if (rest) {
      left.push({ day: rest, isHere });
      continue;
    }
    const same = isMeasured && isShared ? met : met.slice(0, 1);
    const one = isShared ? oneDay([...same, { ...day, otAmount: 0 }]) : inPlaceOf(same[0]!, [day]);
    const both = { day: { ...one, otAmount: one.otAmount || day.otAmount }, isHere: !isHere, isBoth: true };
    left = left.flatMap((other) => (other.day === same[0] ? both : same.includes(other.day) ? [] : other));
  }
  return left.map(({ day }) => day);
}

/** What a day by the clock holds beside the hours of others; null without any. */
function withoutHoursOf(day: AttendanceRecord, others: readonly AttendanceRecord[]): AttendanceRecord | null {
  const hours = hoursBeside(day, others);
  const parts = day.parts?.flatMap((part) => withoutHoursOf(part, others) ?? []);
  return hours.hours ? { ...day, ...hours, parts } : null;
}
