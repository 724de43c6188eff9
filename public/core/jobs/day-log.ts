import { sameId } from "../../common/ids.ts";
import { amountOf } from "../../common/money.ts";
import type { AttendanceRecord, Job, WorkDay, WorkDayAssignment, Worker } from "../../common/records.ts";
import {
  DAY_END,
  DAY_START,
  loadWorkerAttendance,
  saveWorkerAttendance,
  tenths,
} from "../workers/attendance.ts";
import { loadWorkersList } from "../workers/store.ts";
import { fixedPayOf } from "./workers-pay.ts";

/**
 * The days of a job, and their mirror in the attendance of each worker, from which the wages are counted. All of it
 * runs inside one change of the job, which stores both sides or neither.
 */

export interface DayEntry {
  date: string;
  assignments: WorkDayAssignment[];
  note: string;
}

/** Logs a day. The log holds one day a date: what was there before is written over. */
export function logDay(job: Job, { date, assignments, note }: DayEntry): void {
  const facts = {
    from: assignments[0]?.from ?? DAY_START,
    to: assignments[0]?.to ?? DAY_END,
    hours: tenths(assignments.reduce((sum, one) => sum + (one.hours ?? 0), 0)),
    assignments,
    workerIds: assignments.map((one) => one.workerId),
    note,
  };
  const days = ensureWorkDays(job);
  const old = days.find((day) => day.date === date);
  const id = old?.id || `wd_${Date.now()}`;
  const day: WorkDay = old ? { ...old, ...facts, id, dayType: null } : { id, date, ...facts };
  job.workDays = old ? days.map((one) => (one === old ? day : one)) : [day, ...days];
  syncWorkDayToWorkers(job, day);
  if (job.status !== "done" && job.status !== "cancelled") job.status = "inprogress";
}

export function removeDay(job: Job, { id, date }: WorkDay): void {
  const days = ensureWorkDays(job);
  const day = days.find((one) => one.id === id && one.date === date);
  if (!day) return;
  syncWorkDayToWorkers(job, { ...day, assignments: [] });
  job.workDays = days.filter((one) => one !== day);
}

export const ensureWorkDays = (job: Job): WorkDay[] => (Array.isArray(job.workDays) ? job.workDays : []);

/** Brings every worker's attendance in line with a day; may add to the job's fixed amounts. */
function syncWorkDayToWorkers(job: Job, day: WorkDay): void {
  const isJob = (id: unknown) => sameId(id, job.id);
  // a record moved to another date on the worker's profile is no longer of this day
  const isOfDay = ({ date, workDayId, fromJobWorklog, jobId }: AttendanceRecord) =>
    date === day.date && ((!!day.id && workDayId === day.id) || (!!fromJobWorklog && isJob(jobId)));
  const isEntered = ({ date, jobId, jobIds }: AttendanceRecord) =>
    date === day.date && [jobId, ...(jobIds ?? [])].some(isJob);
  for (const worker of loadWorkersList()) {
    const assignment = day.assignments?.find((one) => sameId(one.workerId, worker.id));
    const records = loadWorkerAttendance(worker.id);
    const place = records.findIndex(isOfDay);
    if (place < 0 && !assignment) continue;
    const synced = records.filter((record) => !isOfDay(record));
    if (assignment) {
      const pay = payOf(job, worker, assignment, records[place]);
      const entered = place < 0 && records.find(isEntered);
      if (entered) {
        // the day was entered on the worker's profile already: a second record would pay it twice
        assignment.attendanceId = entered.id;
        continue;
      }
      synced.splice(Math.max(0, place), 0, attendanceRecord(job, day, assignment, pay, records[place]));
    }
    saveWorkerAttendance(worker.id, synced);
  }
}

function attendanceRecord(
  job: Job,
  day: WorkDay,
  { workerId, from, to, hours, dayType, mode }: WorkDayAssignment,
  pay: Pick<AttendanceRecord, "amount" | "fixedForJob">,
  old?: AttendanceRecord,
): AttendanceRecord {
  // an old record keeps what was added on the worker's profile, overtime money above all; its time ranges are over
  const { ranges, fixedForJob, ...kept } = old ?? { id: `a_wl_${day.id}_${workerId}` };
  return {
    ...kept,
    date: day.date,
    ...{ from, to, hours, dayType, mode },
    ...pay,
    jobMode: "one",
    jobId: job.id,
    jobIds: [job.id],
    jobTitle: job.title || "",
    fromJobWorklog: true,
    workDayId: day.id,
    note: day.note || "",
  };
}

/** A fixed amount that the job holds for the worker goes before all else; a new one is noted on the job. */
function payOf(
  job: Job,
  worker: Worker,
  { fixedMode, amount }: WorkDayAssignment,
  old?: AttendanceRecord,
): Pick<AttendanceRecord, "amount" | "fixedForJob"> {
  const known = fixedPayOf(job, worker.id);
  if (fixedMode !== "new" && known > 0) return { amount: known, fixedForJob: true };
  const perJob = worker.payType === "per_job";
  const asked = fixedMode === "new" || perJob ? amountOf(amount) || (perJob ? amountOf(worker.wage) : 0) : 0;
  if (asked <= 0) {
    // the amount of a worker on variable pay is entered on their profile
    const entered = worker.payType === "custom" && !old?.fixedForJob;
    return { amount: entered ? amountOf(old?.amount) : 0 };
  }
  job.workerFixedPay = { ...job.workerFixedPay, [worker.id]: asked };
  return { amount: asked, fixedForJob: true };
}
