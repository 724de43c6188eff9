import { jalaliMonthDays, jalaliPartsToIso } from "../../common/jalali.ts";
import { compare } from "../../common/order.ts";
import type { Job, WorkDay } from "../../common/records.ts";
import { normalizeDayAssignments } from "../../core/jobs/workdays.ts";
import { dayOf } from "../../core/ledger/values.ts";
import { workerNamer } from "../../core/workers/store.ts";
import { hasStatus, jobs } from "./summary.ts";

/** What happened or is planned on each day, and the days of a Jalali month. */

/** Older writers name a job in other fields too, and may have dated it only here. */
export type CalendarJob = Job & { date?: string; name?: string; customerName?: string };

/** One job's activity on one day. */
export interface DayActivityEntry {
  job: CalendarJob;
  id: string;
  /** Dated that day, or an open job shown on today. */
  scheduled: boolean;
  inProgress: boolean;
  done: boolean;
  /** One of the job's work days falls on that day. */
  worklog: boolean;
  /** Who worked then, each once. */
  workers: string[];
}

const UNDER_WAY = ["inprogress", "in_progress"];

const calendarDay = (job: CalendarJob): string =>
  dayOf(job.scheduledAt || job.date || job.completedAt || job.createdAt);

/** Every day with activity, from one pass over the jobs. */
export function activityByDay(today: string): Map<string, DayActivityEntry[]> {
  const nameOf = workerNamer();
  const days = new Map<string, Map<string, DayActivityEntry>>();
  const on = (day: string, job: CalendarJob): DayActivityEntry => {
    const entries = days.get(day) ?? new Map<string, DayActivityEntry>();
    days.set(day, entries);
    const id = job.id;
    const known = entries.get(id);
    if (known) return known;
    const entry = { job, id, scheduled: false, inProgress: false, done: false, worklog: false, workers: [] };
    entries.set(id, entry);
    return entry;
  };

  for (const job of jobs() as CalendarJob[]) {
    if (!job.id || hasStatus(job, "cancelled")) continue;
    const day = calendarDay(job);
    const underWay = hasStatus(job, ...UNDER_WAY);
    if (day) {
      const entry = on(day, job);
      entry.scheduled = true;
      entry.done ||= hasStatus(job, "done");
    } else if (underWay || hasStatus(job, "todo", "new")) {
      on(today, job).scheduled = true;
    }
    if (underWay) on(today, job).inProgress = true;
    for (const workDay of job.workDays ?? []) {
      if (!workDay.date) continue;
      const entry = on(dayOf(workDay.date), job);
      entry.worklog = true;
      entry.workers = [...new Set([...entry.workers, ...workersOf(workDay).map(nameOf)])];
    }
  }
  return new Map([...days].map(([day, entries]) => [day, [...entries.values()].sort(byWeight)]));
}

const workersOf = (workDay: WorkDay) => normalizeDayAssignments(workDay).filter(({ workerId }) => workerId);

/** What is under way leads, then logged work; within these the latest first. */
function byWeight(a: DayActivityEntry, b: DayActivityEntry): number {
  const weight = ({ inProgress, worklog }: DayActivityEntry) => (inProgress ? 0 : worklog ? 1 : 2);
  const date = ({ job }: DayActivityEntry) => job.scheduledAt || job.createdAt || "";
  return weight(a) - weight(b) || compare(date(b), date(a));
}

/** The colour of a day's dot; empty for the theme's own. */
export function activityDotClass(entries: readonly DayActivityEntry[]): string {
  const telling = entries.find((entry) => entry.inProgress || entry.worklog || entry.done);
  if (telling) return telling.worklog && !telling.inProgress ? "work" : "live";
  const status = entries[0]?.job.status ?? "";
  if ([...UNDER_WAY, "done"].includes(status)) return "live";
  return { postponed: "warn", cancelled: "danger" }[status as string] ?? "";
}

export interface MonthDay {
  number: number;
  iso: string;
}

/** The days of a month, and the empty cells before its first one in a week that starts on Saturday. */
export function monthGrid(jy: number, jm: number): { blanks: number; days: MonthDay[] } {
  const days = Array.from({ length: jalaliMonthDays(jy, jm) }, (_, i) => ({
    number: i + 1,
    iso: jalaliPartsToIso(jy, jm, i + 1),
  }));
  return { blanks: (new Date(days[0]!.iso).getUTCDay() + 1) % 7, days };
}
