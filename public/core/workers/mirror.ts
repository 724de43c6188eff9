import type { AttendanceRecord, Job, WorkDay, WorkDayAssignment } from "../../common/records.ts";
import { normalizeDayAssignments } from "../jobs/workdays.ts";
import { DAY_END, DAY_START } from "./attendance.ts";

/** A worker's day also stands on each of its jobs, as the worker's assignment on one of the job's days. */

export const jobsOfDay = ({ jobIds, jobId }: Pick<AttendanceRecord, "jobIds" | "jobId">): string[] =>
  (jobIds ?? [jobId ?? ""]).filter(Boolean);

/** The jobs as they are once a worker's day has changed from `previous` to `next`; null where there is none. */
export function mirrorOntoJobs(
  jobs: readonly Job[],
  workerId: string,
  previous: AttendanceRecord | null,
  next: AttendanceRecord | null,
): Job[] {
  const before = previous ? jobsOfDay(previous) : [];
  const after = next ? jobsOfDay(next) : [];
  return jobs.map((job) => {
    const id = job.id;
    const stays = next && after.includes(id);
    const held = job.workDays ?? [];
    let days = held;
    if (previous && before.includes(id) && !(stays && previous.date === next.date)) {
      days = takeOff(days, workerId, previous);
    }
    if (stays) days = putOn(days, workerId, next, id);
    return days === held ? job : { ...job, workDays: days };
  });
}

function takeOff(days: WorkDay[], workerId: string, record: AttendanceRecord): WorkDay[] {
  return days.flatMap((day) => {
    const isOfRecord = day.attendanceId === record.id || isLogOf(day, record);
    const assignments = normalizeDayAssignments(day);
    const left = assignments.filter(
      ({ workerId: id, attendanceId }) =>
        id !== workerId || !(attendanceId ? attendanceId === record.id : isOfRecord),
    );
    if (left.length === assignments.length) return [day];
    // a day that only the attendance made goes with its last worker; a logged one may stand without workers
    if (!left.length && day.fromWorkerAttendance && !day.note) return [];
    return [withAssignments(day, left)];
  });
}

/** Older logged days don't name the records of their workers. */
const isLogOf = ({ id, date }: WorkDay, record: AttendanceRecord): boolean =>
  !!record.workDayId && id === record.workDayId && date === record.date;

function putOn(days: WorkDay[], workerId: string, record: AttendanceRecord, jobId: string): WorkDay[] {
  const assignment = assignmentOf(workerId, record);
  const { from, to, hours } = assignment;
  const target = days.find(({ date }) => date === record.date);
  if (!target) {
    const id = `wd_att_${record.id}_${jobId}`;
    const taken = days.some((day) => day.id === id);
    const day: WorkDay = {
      id: taken ? `${id}_${record.date}` : id,
      date: record.date,
      ...{ from, to, hours },
      note: "",
      fromWorkerAttendance: true,
      attendanceId: record.id,
    };
    return [withAssignments(day, [assignment]), ...days];
  }
  const others = normalizeDayAssignments(target);
  const place = others.findIndex((one) => one.workerId === workerId);
  const assignments =
    place < 0
      ? [...others, assignment]
      : others.map((one, i) => (i === place ? { ...one, ...assignment } : one));
  const day = { ...target, from: target.from || from, to: target.to || to, hours: target.hours || hours };
  return days.map((one) => (one === target ? withAssignments(day, assignments) : one));
}

const withAssignments = (day: WorkDay, assignments: WorkDayAssignment[]): WorkDay => ({
  ...day,
  assignments,
  workerIds: assignments.map(({ workerId }) => workerId),
});

function assignmentOf(workerId: string, record: AttendanceRecord): WorkDayAssignment {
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
