import { jalaliText } from "../common/jalali.ts";
import type { AttendanceRecord, Worker } from "../common/records.ts";
import { AppDB } from "../core/db.ts";
import { loadWorkerAttendance } from "../core/workers/attendance.ts";
import { wholeDaysBeside } from "../core/workers/days.ts";
import { jobsOfDay } from "../core/workers/mirror.ts";

/** A worker's day that is about to be stored, in place of another if he has it already. */
export interface EnteredDay {
  worker: Worker;
  day: Pick<AttendanceRecord, "id" | "date" | "dayType" | "jobIds">;
  replaced: AttendanceRecord | null | undefined;
}

/** Whoever works on several jobs in one day is easily logged, and paid, for as many days: a second whole one is asked for. */
export function confirmSecondDays(entered: readonly EnteredDay[]): boolean {
  const found = entered.flatMap(({ worker, day, replaced }) => {
    const beside = wholeDaysBeside(loadWorkerAttendance(worker.id), day, replaced ?? null);
    const places = beside.map((one) => `«${jobNames(one)}»`).join(" و ");
    return beside.length ? [`${worker.name || "نیرو"}: روز کامل روی ${places}`] : [];
  });
  if (!found.length) return true;
  const date = jalaliText(entered[0]!.day.date);
  return confirm(
    `در تاریخ ${date} از قبل ثبت شده است:\n${found.join("\n")}\n\nیک روز کامل دیگر هم ثبت شود؟ حقوق آن جدا حساب میشود.`,
  );
}

function jobNames(day: AttendanceRecord): string {
  const ids = jobsOfDay(day);
  const names = AppDB.list("jobs").flatMap(({ id, title }) => (ids.includes(id) ? [title || "کار"] : []));
  return names.join("، ") || day.jobTitle || "کار";
}
