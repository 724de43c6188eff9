import { newId } from "../../common/ids.ts";
import type {
  AttendanceRecord,
  DayPart,
  Job,
  WorkDay,
  WorkDayAssignment,
  Worker,
} from "../../common/records.ts";
import {
  changedDays,
  DAY_END,
  DAY_START,
  loadWorkerAttendance,
  saveWorkerAttendance,
  tenths,
} from "../workers/attendance.ts";
import { isHalf, isNear, isWholeDay, type WorkedHours } from "../workers/day-spans.ts";
import { typedAmount } from "../workers/days.ts";
import { jobsOfDay, presenceOf, showOnJobs, withAssignments } from "../workers/mirror.ts";
import { payOn } from "../workers/pay-history.ts";
import { changeParts, keptBeside, newlyMet, regrouped, sameHoursOf } from "../workers/same-hours.ts";
import { apart, linkOfAll, offJobs, oneDay, overtimeMoney, takenUp } from "../workers/shared-day.ts";
import { loadWorkersList } from "../workers/store.ts";
import { payTerms } from "../workers/terms.ts";
import { wageFromAtt } from "../workers/wage.ts";
import { normalizeDayAssignments } from "./workdays.ts";
import { daysWithFixedPay, fixedPayOn, isFixedByDay } from "./workers-pay.ts";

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

/** The job's log made it and nothing else has been tied to it: it goes with the logged day. */
const isLogsOf = (part: DayPart, { id }: Job): boolean =>
  !!part.fromJobWorklog && jobsOfDay(part).length === 1 && jobsOfDay(part)[0] === id;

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
    return jobsOfDay(record).includes(job.id) && !(isHalf(record) && isHalf(day));
  };
  const own = same.filter(isOwn);
  return { day, own, others: newlyMet(records, same, own) };
}

/** The workers who are owed less once a logged day is removed. */
export function workersLosing(job: Job, { date }: WorkDay): Worker[] {
  const termsOf = payTerms();
  return loadWorkersList().filter((worker) => {
    const days = loadWorkerAttendance(worker.id);
    // who has no wage yet loses a day that it would pay
    const terms = termsOf({ ...worker, wage: worker.wage || 1000 });
    return wageFromAtt(withoutJob(days, job, date), terms) < wageFromAtt(days, terms);
  });
}

const isOfDay = (record: AttendanceRecord, job: Job, date: string): boolean =>
  record.date === date && jobsOfDay(record).includes(job.id);

export function removeDay(job: Job, { id, date }: WorkDay): void {
  const days = ensureWorkDays(job);
  const day = days.find((one) => one.id === id && one.date === date);
  if (!day) return;
  for (const worker of loadWorkersList()) {
    const records = loadWorkerAttendance(worker.id);
    storeDays(job, worker.id, records, withoutJob(records, job, date), date);
  }
  job.workDays = days.filter((one) => one !== day);
}

/** What the worker's profile recorded stays there when the job's day goes, without this job. */
const withoutJob = (days: readonly AttendanceRecord[], job: Job, date: string): AttendanceRecord[] =>
  changeParts(
    days,
    (day) => isOfDay(day, job, date),
    (part) => (isLogsOf(part, job) ? [] : offJobs(part, [job.id])),
  );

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
      const isLogged = (record: AttendanceRecord) => isOfDay(record, job, day.date);
      const left = changeParts(records, isLogged, (part) => {
        if (!isLogsOf(part, job)) return part;
        return kept.includes(worker.id) ? { ...part, note: day.note || "" } : [];
      });
      storeDays(job, worker.id, records, left, day.date);
      return [];
    }
    const met = daysMetBy(job, worker, day.date, assignment);
    const same = replaces ? [...met.own, ...met.others] : met.own;
    const { former, shared } = takenUp(same, met.day);
    const old = former.find(({ amount }) => amount) ?? former[0];
    const asked = payOf(job, worker, day.date, assignment, old);
    const byDay = asked.fixedByDay || isFixedByDay(records, job.id);
    if (asked.fixedForJob) asked.fixedByDay = byDay;
    // a day of several jobs is paid by the first of them
    const pay = old && !isPaidBy(job, old) ? payAsHeld(old) : asked;
    // a row that was not set anew shows the hours of all jobs
    const presence = assignment.attendanceId && old ? presenceOf(worker.id, old) : assignment;
    const part = attendanceRecord(job, day, presence, pay, former);
    const isPart = ({ id }: DayPart) => id === part.id;
    if (!old && records.flatMap(apart).some(isPart)) part.id = newId("a_wl");
    let days = records.filter((one) => !same.includes(one));
    if (asked.fixedForJob) days = daysWithFixedPay(days, job.id, asked.amount ?? 0, worker.id, byDay);
    const logged = oneDay([part, ...shared]);
    days.splice(same[0] ? records.indexOf(same[0]) : 0, 0, logged);
    days = regrouped(records, keptBeside(days, logged));
    storeDays(job, worker.id, records, days, day.date);
    const record = days.find((one) => apart(one).some(isPart))!;
    if (!record.parts) return [{ ...assignment, attendanceId: record.id }];
    return record.date === day.date ? [presenceOf(worker.id, record)] : [];
  });
}

/** Stores a worker's days, and shows on the jobs what has changed about the date that is being logged. */
function storeDays(
  job: Job,
  workerId: string,
  before: readonly AttendanceRecord[],
  days: AttendanceRecord[],
  date: string,
): void {
  const changed = changedDays(before, days);
  if (!changed.length) return;
  saveWorkerAttendance(workerId, days);
  const near = changed.filter((day) => isNear(day, { date }));
  showOnJobs(job, workerId, days, near, date);
}

function attendanceRecord(
  job: Job,
  day: Pick<WorkDay, "id" | "date" | "note">,
  { workerId, from, to, hours, dayType, mode }: WorkDayAssignment,
  pay: Pay,
  former: readonly DayPart[],
): DayPart {
  // an old record keeps what was added on the worker's profile, overtime money above all; its time ranges are over
  const [old] = former;
  const { ranges, fixedForJob, fixedByDay, ...kept } = old ?? { id: `a_wl_${day.id}_${workerId}` };
  const otAmount = overtimeMoney(former);
  const presence = { date: day.date, from, to, hours, dayType, mode, ...pay, otAmount };
  const named = { jobId: job.id, jobIds: [job.id], jobTitle: job.title || "" };
  if (old && !former.every((part) => isLogsOf(part, job))) {
    return {
      ...old,
      ...presence,
      ...linkOfAll([...former, { id: "", date: "", jobMode: "single", ...named }]),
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

const isPaidBy = (job: Job, { jobId }: DayPart): boolean => !jobId || jobId === job.id;

const payAsHeld = ({ amount, fixedForJob, fixedByDay, ownAmount }: DayPart): Pay => ({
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
  const terms = payOn(worker, date);
  const ownAmount = old && typedAmount(terms, old);
  const known = fixedPayOn(job, worker, date);
  if (fixedMode !== "new" && known > 0) return { amount: known, fixedForJob: true, ownAmount };
  const perJob = terms.payType === "per_job";
  const asked = fixedMode === "new" || perJob ? amount || (perJob ? (terms.wage ?? 0) : 0) : 0;
  if (asked <= 0) {
    // the amount of a worker on variable pay is entered on their profile
    return { amount: (terms.payType === "custom" && ownAmount) || 0 };
  }
  job.workerFixedPay = { ...job.workerFixedPay, [worker.id]: asked };
  return { amount: asked, fixedForJob: true, fixedByDay: true, ownAmount };
}
