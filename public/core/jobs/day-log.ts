import { newId } from "../../common/ids.ts";
import type { AttendanceRecord, Job, WorkDay, WorkDayAssignment, Worker } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import {
  DAY_END,
  DAY_START,
  loadWorkerAttendance,
  saveWorkerAttendance,
  tenths,
} from "../workers/attendance.ts";
import { jobsOfDay, mirrorOntoJobs, presenceOf, withAssignments } from "../workers/mirror.ts";
import { payOn } from "../workers/pay-history.ts";
import {
  asPartOf,
  isHalf,
  isWholeDay,
  liesWithin,
  linkOfAll,
  newlyMet,
  sameHoursOf,
  type WorkedHours,
} from "../workers/same-hours.ts";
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
  /** The workers whose presence stays as it is. */
  kept?: readonly string[];
  /** The day takes the place of whatever holds its hours already; else it is added to what other screens recorded. */
  replaces?: boolean;
}

/**
 * Logs a day. The log holds one day a date: what was there before is written over, except workers whose presence was
 * recorded on their own profile and who are not logged now.
 */
export function logDay(job: Job, entry: DayEntry): void {
  const { date, note } = entry;
  const old = ensureWorkDays(job).find((day) => day.date === date);
  const id = old?.id || `wd_${Date.now()}`;
  const logged = syncWorkDayToWorkers(job, { id, ...entry });
  const held = [...logged, ...normalizeDayAssignments(old)];
  const others = loadWorkersList().flatMap((worker) =>
    daysOnJob(worker.id, job, date)
      .filter((record) => !logged.some(({ attendanceId }) => attendanceId === record.id))
      .map((record) => held.find((one) => one.attendanceId === record.id) ?? presenceOf(worker.id, record)),
  );
  const present = [...logged, ...others];
  const facts = {
    from: present[0]?.from ?? DAY_START,
    to: present[0]?.to ?? DAY_END,
    hours: tenths(present.reduce((sum, one) => sum + (one.hours || 0), 0)),
    note,
  };
  const { fromWorkerAttendance, attendanceId, ...kept } = old ?? {};
  const day = withAssignments(
    old ? { ...kept, ...facts, id, date, dayType: null } : { id, date, ...facts },
    present,
  );
  const days = ensureWorkDays(job);
  job.workDays = old ? days.map((one) => (one === old ? day : one)) : [day, ...days];
  if (job.status !== "done" && job.status !== "cancelled") job.status = "inprogress";
}

/** What a worker has on the job for a date. */
export const daysOnJob = (workerId: string, job: Job, date: string): AttendanceRecord[] =>
  loadWorkerAttendance(workerId).filter((record) => isOfDay(record, job, date));

/** The log made the record and nothing else has been tied to it: it goes with the logged day. */
const isLogs = (record: AttendanceRecord): boolean =>
  !!record.fromJobWorklog && jobsOfDay(record).length === 1 && !record.partJobIds?.length;

/** What a logged day meets of the worker's hours on the date. */
export interface MetDays {
  day: WorkedHours;
  /** It is these, logged again. */
  own: AttendanceRecord[];
  /** Only the user knows whether it is these too, or comes beside them. */
  others: AttendanceRecord[];
}

export function daysMetBy(job: Job, worker: Worker, date: string, assignment: WorkDayAssignment): MetDays {
  const records = loadWorkerAttendance(worker.id);
  const { dayType, mode, from, to, hours, attendanceId } = assignment;
  const { fixedForJob } = payOf({ ...job }, worker, date, assignment);
  const day = { id: "", date, dayType, mode, from, to, hours, jobIds: [job.id], fixedForJob };
  const again = records.find(({ id }) => id === attendanceId);
  if (again) return { day, own: [again], others: [] };
  const same = sameHoursOf(records, day);
  const isOwn = (record: AttendanceRecord) => {
    if (record.date !== date) return false;
    if (!jobsOfDay(record).length) return isWholeDay(record) && isWholeDay(day);
    if (!jobsOfDay(record).includes(job.id)) return false;
    return record.partJobIds?.includes(job.id) ? liesWithin([record], day) : !(isHalf(record) && isHalf(day));
  };
  const own = same.filter(isOwn);
  return { day, own, others: newlyMet(records, same, own) };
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
  syncWorkDayToWorkers(job, { id, date, note: "", assignments: [] });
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
  { assignments, kept = [], replaces, ...day }: DayEntry & { id: string },
): (WorkDayAssignment & { attendanceId: string })[] {
  return loadWorkersList().flatMap((worker) => {
    const assignment = assignments.find((one) => one.workerId === worker.id);
    const records = loadWorkerAttendance(worker.id);
    if (!assignment) {
      const isLogged = (record: AttendanceRecord) => isOfDay(record, job, day.date) && isLogs(record);
      if (!records.some(isLogged)) return [];
      const left = kept.includes(worker.id)
        ? records.map((record) => (isLogged(record) ? { ...record, note: day.note || "" } : record))
        : records.filter((record) => !isLogged(record));
      saveWorkerAttendance(worker.id, left);
      return [];
    }
    const met = daysMetBy(job, worker, day.date, assignment);
    const same = replaces ? [...met.own, ...met.others] : met.own;
    const asked = payOf(job, worker, day.date, assignment, same[0]);
    const byDay = asked.fixedByDay || isFixedByDay(records, job.id);
    if (asked.fixedForJob) asked.fixedByDay = byDay;
    // a day of several jobs is paid by the first of them
    const pay = same[0] && !isPaidBy(job, same[0]) ? payAsHeld(same[0]) : asked;
    const part = asPartOf(same, attendanceRecord(job, day, assignment, pay, []));
    const record = part?.day ?? attendanceRecord(job, day, assignment, pay, same);
    const held = part?.replaced ?? same;
    const [old] = held;
    let others = records.filter((one) => !held.includes(one));
    if (asked.fixedForJob) others = daysWithFixedPay(others, job.id, asked.amount ?? 0, worker.id, byDay);
    if (!old && others.some(({ id }) => id === record.id)) record.id = newId("a_wl");
    others.splice(old ? records.indexOf(old) : 0, 0, record);
    saveWorkerAttendance(worker.id, others);
    showOnOtherJobs(job, worker.id, others, held);
    // a night that it stands for was on the job's day before
    const nights = [...held, record].filter(({ date }) => date !== day.date);
    job.workDays = mirrorOntoJobs([job], worker.id, others, nights)[0]!.workDays;
    if (!part) return [{ ...assignment, attendanceId: record.id }];
    return record.date === day.date ? [presenceOf(worker.id, record)] : [];
  });
}

/** The job itself is about to be stored; others that the day belongs to as well are here. */
function showOnOtherJobs(
  { id }: Job,
  workerId: string,
  days: readonly AttendanceRecord[],
  changed: readonly AttendanceRecord[],
): void {
  const jobs = AppDB.list("jobs");
  const isOther = (job: Job) => job.id !== id && changed.some((day) => jobsOfDay(day).includes(job.id));
  if (!jobs.some(isOther)) return;
  const shown = jobs.map((job) => (isOther(job) ? mirrorOntoJobs([job], workerId, days, changed)[0]! : job));
  AppDB.put("jobs", shown);
}

/** What the worker's profile recorded stays there when the job's day goes, without this job. */
function leaveJob(workerId: string, job: Job, date: string): void {
  const records = loadWorkerAttendance(workerId);
  if (!records.some((record) => isOfDay(record, job, date))) return;
  const left = (record: AttendanceRecord): AttendanceRecord => {
    const jobIds = jobsOfDay(record).filter((one) => one !== job.id);
    // without the job that had all of it the day is the others' own
    const parts = record.partJobIds?.filter((one) => one !== job.id);
    const isOthers = !record.partJobIds?.includes(job.id) && parts?.length === jobIds.length;
    const partJobIds = parts?.length && !isOthers ? parts : undefined;
    const unpaid = record.fixedForJob &&
      isPaidBy(job, record) && { fixedForJob: false, fixedByDay: false, amount: ownAmountOf(record) ?? 0 };
    if (jobIds.length) {
      const titles = AppDB.list("jobs").flatMap(({ id, title }) => (jobIds.includes(id) && title) || []);
      const jobTitle = titles.join("، ") || record.jobTitle;
      return { ...record, jobIds, partJobIds, jobId: jobIds[0], jobTitle, ...unpaid };
    }
    return { ...record, jobMode: "none", jobIds, partJobIds, jobId: "", jobTitle: "", ...unpaid };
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
  held: readonly AttendanceRecord[],
): AttendanceRecord {
  const [old] = held;
  // an old record keeps what was added on the worker's profile, overtime money above all; its time ranges are over
  const { ranges, fixedForJob, fixedByDay, ...kept } = old ?? { id: `a_wl_${day.id}_${workerId}` };
  const presence = { date: day.date, from, to, hours, dayType, mode, ...pay };
  const named = { jobId: job.id, jobIds: [job.id], jobTitle: job.title || "" };
  const isAlone = held.every((one) => isPaidBy(job, one) && jobsOfDay(one).length < 2);
  if (old && !(isAlone && isLogs(old))) {
    return {
      ...old,
      ...presence,
      ...linkOfAll([...held, { id: "", date: "", jobMode: "single", ...named }]),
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
