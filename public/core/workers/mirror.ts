import type { AttendanceRecord, Job, WorkDay, WorkDayAssignment } from "../../common/records.ts";
import { normalizeDayAssignments } from "../jobs/workdays.ts";
import { AppDB } from "../store/db.ts";
import { DAY_END, DAY_START } from "./attendance.ts";

/** A worker's day also stands on each of its jobs, as the worker's assignment on one of the job's days. */

export const jobsOfDay = ({ jobIds, jobId }: Pick<AttendanceRecord, "jobIds" | "jobId">): string[] =>
  (jobIds ?? [jobId ?? ""]).filter(Boolean);

/**
 * The jobs with the worker's days on them as these are now; `changed` are those that differ, as they were before and as
 * they are.
 */
export function mirrorOntoJobs(
  jobs: readonly Job[],
  workerId: string,
  days: readonly AttendanceRecord[],
  changed: readonly AttendanceRecord[],
): Job[] {
  return jobs.map((job) => {
    const isOnJob = (day: AttendanceRecord) => jobsOfDay(day).includes(job.id);
    const dates = new Set(changed.filter(isOnJob).map(({ date }) => date));
    let workDays = job.workDays ?? [];
    for (const date of dates) {
      const there = days.filter((day) => day.date === date && isOnJob(day));
      workDays = withPresence(workDays, workerId, date, there, job.id);
    }
    return dates.size ? { ...job, workDays } : job;
  });
}

/**
 * Shows a worker's days on their jobs while one of these is being changed: it is stored by whoever changes it, and so is the
 * date that it logs; the others are stored here.
 */
export function showOnJobs(
  job: Job,
  workerId: string,
  days: readonly AttendanceRecord[],
  changed: readonly AttendanceRecord[],
  logged?: string,
): void {
  if (!changed.length) return;
  const jobs = AppDB.list("jobs");
  const isOther = ({ id }: Job) => id !== job.id && changed.some((day) => jobsOfDay(day).includes(id));
  if (jobs.some(isOther)) {
    const shown = jobs.map((one) =>
      isOther(one) ? mirrorOntoJobs([one], workerId, days, changed)[0]! : one,
    );
    AppDB.put("jobs", shown);
  }
  // a night that the logged day stands for was on the job's day before
  const own = changed.filter(({ date }) => date !== logged);
  job.workDays = mirrorOntoJobs([job], workerId, days, own)[0]!.workDays;
}

function withPresence(
  days: WorkDay[],
  workerId: string,
  date: string,
  records: readonly AttendanceRecord[],
  jobId: string,
): WorkDay[] {
  const target = days.find((day) => day.date === date);
  const held = normalizeDayAssignments(target);
  const present = records.map((record) => ({
    ...held.find((one) => one.workerId === workerId && one.attendanceId === record.id),
    ...presenceOf(workerId, record),
  }));
  const [first] = present;
  if (!target) return first ? [newDay(days, date, present, jobId), ...days] : days;
  const place = held.findIndex((one) => one.workerId === workerId);
  const assignments = held.filter((one) => one.workerId !== workerId);
  assignments.splice(place < 0 ? assignments.length : place, 0, ...present);
  // a day that only the attendance made goes with its last worker; a logged one may stand without workers
  if (!assignments.length && target.fromWorkerAttendance && !target.note)
    return days.filter((day) => day !== target);
  const { from = first?.from, to = first?.to, hours = first?.hours } = target;
  return days.map((day) =>
    day === target ? withAssignments({ ...day, from, to, hours }, assignments) : day,
  );
}

function newDay(days: readonly WorkDay[], date: string, present: readonly Present[], jobId: string): WorkDay {
  const { attendanceId, from, to, hours } = present[0]!;
  const id = `wd_att_${attendanceId}_${jobId}`;
  const isTaken = days.some((day) => day.id === id);
  const facts = { id: isTaken ? `${id}_${date}` : id, date, from, to, hours, note: "" };
  return withAssignments({ ...facts, fromWorkerAttendance: true, attendanceId }, present);
}

export const withAssignments = (day: WorkDay, assignments: readonly WorkDayAssignment[]): WorkDay => ({
  ...day,
  assignments: [...assignments],
  workerIds: [...new Set(assignments.map(({ workerId }) => workerId))],
});

type Present = WorkDayAssignment & { attendanceId: string };

/** How a worker's day shows on its jobs. */
export function presenceOf(workerId: string, record: AttendanceRecord): Present {
  const byTheHour = record.dayType === "hours" || record.mode === "time";
  return {
    workerId,
    dayType: record.dayType || (byTheHour ? "hours" : "full"),
    mode: record.mode || (byTheHour ? "time" : "day"),
    from: record.from || DAY_START,
    to: record.to || DAY_END,
    hours: record.hours || 0,
    amount: record.amount ?? 0,
    fixedMode: record.fixedForJob ? "keep" : "auto",
    attendanceId: record.id,
  };
}
