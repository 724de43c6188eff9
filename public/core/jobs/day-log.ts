import { newId } from "../../common/ids.ts";
import type { AttendanceRecord, Job, WorkDay, WorkDayAssignment, Worker } from "../../common/records.ts";
import {
  DAY_END,
  DAY_START,
  loadWorkerAttendance,
  saveWorkerAttendance,
  tenths,
} from "../workers/attendance.ts";
import { sameDayOf } from "../workers/days.ts";
import { jobsOfDay } from "../workers/mirror.ts";
import { payOn } from "../workers/pay-history.ts";
import { loadWorkersList } from "../workers/store.ts";
import { normalizeDayAssignments } from "./workdays.ts";
import { daysWithFixedPay, fixedPayOn, isFixedByDay, ownAmountOf } from "./workers-pay.ts";

/**
 * The days of a job, and their mirror in the attendance of each worker, from which the wages are counted. All of it
 * runs inside one change of the job, which stores both sides or neither.
 */

export interface DayEntry {
  date: string;
  assignments: WorkDayAssignment[];
  note: string;
}

/**
 * Logs a day. The log holds one day a date: what was there before is written over, except workers whose presence was
 * recorded on their own profile and who are not logged now.
 */
export function logDay(job: Job, { date, assignments, note }: DayEntry): void {
  const days = ensureWorkDays(job);
  const old = days.find((day) => day.date === date);
  const id = old?.id || `wd_${Date.now()}`;
  const logged = syncWorkDayToWorkers(job, { id, date, note }, assignments);
  const isLogged = ({ workerId }: WorkDayAssignment) => logged.some((one) => one.workerId === workerId);
  const present = [...logged, ...normalizeDayAssignments(old).filter((one) => !isLogged(one) && isOwn(one))];
  const facts = {
    from: present[0]?.from ?? DAY_START,
    to: present[0]?.to ?? DAY_END,
    hours: tenths(present.reduce((sum, one) => sum + (one.hours || 0), 0)),
    assignments: present,
    workerIds: present.map((one) => one.workerId),
    note,
  };
  const { fromWorkerAttendance, attendanceId, ...kept } = old ?? {};
  const day: WorkDay = old ? { ...kept, ...facts, id, date, dayType: null } : { id, date, ...facts };
  job.workDays = old ? days.map((one) => (one === old ? day : one)) : [day, ...days];
  if (job.status !== "done" && job.status !== "cancelled") job.status = "inprogress";
}

/** The presence was recorded on the worker's profile. */
export const isOwn = ({ workerId, attendanceId }: WorkDayAssignment): boolean =>
  !!attendanceId &&
  loadWorkerAttendance(workerId).some((record) => record.id === attendanceId && !isLogs(record));

/** The log made the record and nothing else has been tied to it: it goes with the logged day. */
const isLogs = (record: AttendanceRecord): boolean =>
  !!record.fromJobWorklog && jobsOfDay(record).length === 1;

/** What a worker's day on the job is told apart by, and the one that logging it writes over. */
export function loggedDayOf(
  job: Job,
  date: string,
  { workerId, dayType }: WorkDayAssignment,
  records = loadWorkerAttendance(workerId),
) {
  const day = { id: "", date, dayType, jobIds: [job.id] };
  return { day, replaced: sameDayOf(records, day) };
}

/** The workers who lose their day, and its wage, with a logged one: only the log holds it. */
export const workersLosing = (job: Job, { date }: WorkDay): Worker[] =>
  loadWorkersList().filter(({ id }) =>
    loadWorkerAttendance(id).some((record) => isOfDay(record, job, date) && isLogs(record)),
  );

const isOfDay = (record: AttendanceRecord, job: Job, date: string): boolean =>
  record.date === date && jobsOfDay(record).includes(job.id);

export function removeDay(job: Job, { id, date }: WorkDay): void {
  const days = ensureWorkDays(job);
  const day = days.find((one) => one.id === id && one.date === date);
  if (!day) return;
  syncWorkDayToWorkers(job, day, []);
  for (const { workerId } of normalizeDayAssignments(day)) leaveJob(workerId, job, date);
  job.workDays = days.filter((one) => one !== day);
}

export const ensureWorkDays = (job: Job): WorkDay[] => job.workDays ?? [];

/**
 * Brings every worker's attendance in line with a logged day; may add to the job's fixed amounts. Answers the
 * assignments, each with the record that it stands for.
 */
function syncWorkDayToWorkers(
  job: Job,
  day: Pick<WorkDay, "id" | "date" | "note">,
  assignments: readonly WorkDayAssignment[],
): WorkDayAssignment[] {
  const logged = new Map<WorkDayAssignment, string>();
  for (const worker of loadWorkersList()) {
    const assignment = assignments.find((one) => one.workerId === worker.id);
    const records = loadWorkerAttendance(worker.id);
    const same = assignment && loggedDayOf(job, day.date, assignment, records).replaced;
    // a record moved to another date or job on the worker's profile is no longer of this day
    const held = records.filter(
      (record) => record === same || (isOfDay(record, job, day.date) && (assignment || isLogs(record))),
    );
    const [old] = held;
    if (!old && !assignment) continue;
    let others = records.filter((record) => !held.includes(record));
    if (assignment) {
      const asked = payOf(job, worker, day.date, assignment, old);
      const byDay = asked.fixedByDay || isFixedByDay(records, job.id);
      if (asked.fixedForJob) {
        asked.fixedByDay = byDay;
        others = daysWithFixedPay(others, job.id, asked.amount ?? 0, worker.id, byDay);
      }
      // a day of several jobs is paid by the first of them
      const pay = old && !isPaidBy(job, old) ? payAsHeld(old) : asked;
      const record = attendanceRecord(job, day, assignment, pay, old);
      if (!old && others.some(({ id }) => id === record.id)) record.id = newId("a_wl");
      logged.set(assignment, record.id);
      others.splice(old ? records.indexOf(old) : 0, 0, record);
    }
    saveWorkerAttendance(worker.id, others);
  }
  return assignments.map((one) => (logged.has(one) ? { ...one, attendanceId: logged.get(one) } : one));
}

/** What the worker's profile recorded stays there when the job's day goes, without this job. */
function leaveJob(workerId: string, job: Job, date: string): void {
  const records = loadWorkerAttendance(workerId);
  if (!records.some((record) => isOfDay(record, job, date))) return;
  const left = (record: AttendanceRecord): AttendanceRecord => {
    const jobIds = jobsOfDay(record).filter((one) => one !== job.id);
    const unpaid = record.fixedForJob &&
      isPaidBy(job, record) && { fixedForJob: false, fixedByDay: false, amount: ownAmountOf(record) ?? 0 };
    if (jobIds.length) return { ...record, jobIds, jobId: jobIds[0], ...unpaid };
    return { ...record, jobMode: "none", jobIds, jobId: "", jobTitle: "", ...unpaid };
  };
  saveWorkerAttendance(
    workerId,
    records.map((record) => (isOfDay(record, job, date) ? left(record) : record)),
  );
}

function attendanceRecord(
  job: Job,
  day: Pick<WorkDay, "id" | "date" | "note">,
  { workerId, from, to, hours, dayType, mode }: WorkDayAssignment,
  pay: Pay,
  old?: AttendanceRecord,
): AttendanceRecord {
  // an old record keeps what was added on the worker's profile, overtime money above all; its time ranges are over
  const { ranges, fixedForJob, fixedByDay, ...kept } = old ?? { id: `a_wl_${day.id}_${workerId}` };
  const presence = { date: day.date, from, to, hours, dayType, mode, ...pay };
  const named = { jobId: job.id, jobIds: [job.id], jobTitle: job.title || "" };
  if (old && !isLogs(old)) {
    const link = jobsOfDay(old).length ? {} : { jobMode: "single" as const, ...named };
    return {
      ...old,
      ...presence,
      ...link,
      ranges: null,
      fixedForJob: !!pay.fixedForJob,
      fixedByDay: pay.fixedByDay,
    };
  }
  return {
    ...kept,
    ...presence,
    jobMode: "one",
    ...named,
    fromJobWorklog: true,
    workDayId: day.id,
    note: day.note || "",
  };
}

const isPaidBy = (job: Job, { jobId }: AttendanceRecord): boolean => !jobId || jobId === job.id;

const payAsHeld = ({ amount, fixedForJob, fixedByDay, ownAmount }: AttendanceRecord): Pay => ({
  amount,
  fixedForJob,
  fixedByDay,
  ownAmount,
});

type Pay = Pick<AttendanceRecord, "amount" | "fixedForJob" | "fixedByDay" | "ownAmount">;

/** A fixed amount that the job holds for the worker goes before all else; a new one is noted on the job. */
function payOf(
  job: Job,
  worker: Worker,
  date: string,
  { fixedMode, amount }: WorkDayAssignment,
  old?: AttendanceRecord,
): Pay {
  const ownAmount = old && ownAmountOf(old);
  const known = fixedPayOn(job, worker, date);
  if (fixedMode !== "new" && known > 0) return { amount: known, fixedForJob: true, ownAmount };
  const terms = payOn(worker, date);
  const perJob = terms.payType === "per_job";
  const asked = fixedMode === "new" || perJob ? amount || (perJob ? (terms.wage ?? 0) : 0) : 0;
  if (asked <= 0) {
    // the amount of a worker on variable pay is entered on their profile
    return { amount: (terms.payType === "custom" && ownAmount) || 0 };
  }
  job.workerFixedPay = { ...job.workerFixedPay, [worker.id]: asked };
  return { amount: asked, fixedForJob: true, fixedByDay: true, ownAmount };
}
