import type { AttendanceRecord, DayPart } from "../../common/records.ts";
import { hoursBeside, isHalf, isNear, isWholeDay, lengthOf, spansOf, type WorkedHours } from "./day-spans.ts";
import { jobsOfDay } from "./mirror.ts";
import { apart, inOrder, inPlaceOf, oneDay } from "./shared-day.ts";
import { isByTheHour } from "./terms.ts";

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

/** A worker's days, some of them changed part by part: what others have of the same day stays as it is. */
export function changeParts(
  days: readonly AttendanceRecord[],
  isConcerned: (day: AttendanceRecord) => boolean,
  change: (part: DayPart) => DayPart | [],
): AttendanceRecord[] {
  const dates = new Set<string>();
  const changed = days.flatMap((day) => {
    const parts = isConcerned(day) ? apart(day) : [];
    const next = parts.flatMap(change);
    if (next.length === parts.length && next.every((part, i) => part === parts[i])) return day;
    dates.add(day.date);
    // overtime money stays as long as anything of the day does
    return next.length ? { ...oneDay(next), otAmount: day.otAmount } : [];
  });
  return regrouped(changed, [...dates]);
}

/**
 * A worker's days after a change on these dates: of a day that several jobs share, what has no hours in common any more
 * stands alone.
 */
export const regrouped = (days: readonly AttendanceRecord[], dates: readonly string[]): AttendanceRecord[] =>
  days.flatMap((day) => {
    if (!day.parts || !dates.some((date) => isNear(day, { date }))) return day;
    const beside = days.filter((one) => one !== day && isNear(one, day));
    const groups = inOrder(apart(day)).reduce<AttendanceRecord[]>(
      (all, part) => withPart(all, part, beside),
      [],
    );
    if (groups.length < 2) return day;
    const besideOf = (group: AttendanceRecord) => groups.find((one) => one !== group)!.id;
    return groups.map((group) => (group.fixedForJob ? { ...group, apartFrom: besideOf(group) } : group));
  });

/** Without its amount for a whole job a day has its hours in common again with the one that it was apart from. */
export const sharedAgain = (days: readonly AttendanceRecord[]): AttendanceRecord[] =>
  days.reduce<AttendanceRecord[]>(
    (all, { apartFrom, ...day }) => {
      if (!apartFrom || day.fixedForJob) return all;
      const other = all.find((one) => apart(one).some(({ id }) => id === apartFrom));
      const left = all.filter((one) => one.id !== day.id && one !== other);
      return regrouped([oneDay(other ? [other, day] : [day]), ...left], [day.date]);
    },
    [...days],
  );

function withPart(
  groups: readonly AttendanceRecord[],
  part: AttendanceRecord,
  beside: readonly AttendanceRecord[],
): AttendanceRecord[] {
  const met = groups.filter((group) => isSame(group, part, groups, beside));
  const typed = met.filter((group) => !isByTheHour(group));
  // what lies within several days by their type makes them no one day
  const isWithin = typed.length && lengthOf(part) <= met.reduce((sum, group) => sum + lengthOf(group), 0);
  const joined = isWithin ? typed.slice(0, 1) : met;
  return [...groups.filter((group) => !joined.includes(group)), oneDay([...joined, part])];
}

function isSame(
  group: AttendanceRecord,
  part: AttendanceRecord,
  groups: readonly AttendanceRecord[],
  beside: readonly AttendanceRecord[],
): boolean {
  if (isHalf(group) && isHalf(part)) {
    // two that are apart are a morning and an afternoon; a third is one of them
    const halves = [...groups, ...beside].filter(
      (day) => isHalf(day) && day.date === part.date && !isPaidApart(day, part),
    );
    return halves.length > 1 && halves[0] === group;
  }
  // which half of the day another one is goes by their order
  return [
    [...groups, ...beside],
    [...beside, ...groups],
  ].some((days) => sameHoursOf(days, part).includes(group));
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
  for (const day of inOrder([...here, ...there])) {
    const isHere = here.includes(day);
    const isMeasured = !isWholeDay(day) && !isHalf(day);
    const others = left.filter((one) => one.isHere !== isHere && (isMeasured || !one.isBoth));
    const met = sameHoursOf(
      others.map((one) => one.day),
      day,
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
