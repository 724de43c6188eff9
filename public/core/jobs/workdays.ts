import { daysBetween } from "../../common/jalali.ts";
import type { Job, WorkDay, WorkDayAssignment } from "../../common/records.ts";

/** A day's workers, those of days stored before there were assignments included. */
export function normalizeDayAssignments(day: WorkDay | null | undefined): WorkDayAssignment[] {
  if (!day) return [];
  if (day.assignments?.length) {
    return day.assignments.map((one) =>
      one.dayType === "hours" || one.mode === "time"
        ? { ...one, dayType: "hours", mode: "time" }
        : { ...one },
    );
  }
  const dayType = day.dayType === "half" || day.dayType === "hours" ? day.dayType : "full";
  const mode = dayType === "hours" ? "time" : "day";
  const { from, to, hours } = day;
  return (day.workerIds ?? []).map((workerId) => ({ workerId, dayType, mode, from, to, hours }));
}

export interface Attendance {
  workerId: string;
  full: number;
  half: number;
  hourly: number;
  hours: number;
  /** In days of eight hours. */
  units: number;
}

/** How much each worker was on a job, in the order in which they first came. */
export function attendanceOf(job: Job): Attendance[] {
  const rows = new Map<string, Attendance>();
  const row = (workerId: string) => {
    let found = rows.get(workerId);
    if (!found) {
      found = { workerId, full: 0, half: 0, hourly: 0, hours: 0, units: 0 };
      rows.set(workerId, found);
    }
    return found;
  };
  for (const one of (job.workDays ?? []).flatMap(normalizeDayAssignments)) {
    const worker = row(one.workerId);
    if (one.dayType === "half") {
      worker.half++;
      worker.units += 0.5;
    } else if (one.dayType === "hours") {
      const hours = one.hours || 0;
      worker.hourly++;
      worker.hours += hours;
      worker.units += hours / 8;
    } else {
      worker.full++;
      worker.units++;
    }
  }
  for (const id of job.workerIds ?? []) row(id);
  return [...rows.values()];
}

/** The planned length of a job in days, both ends counted; null while an end is open. */
export function plannedSpanDays(job: Job): number | null {
  if (!job.scheduledAt || job.endUnknown || !job.scheduledEnd) return null;
  const days = Math.abs(daysBetween(job.scheduledAt, job.scheduledEnd));
  return Number.isFinite(days) ? days + 1 : null;
}
