import type { AttendanceRecord, Worker } from "../../common/records.ts";
import { loadWorkerAttendance } from "./attendance.ts";
import { loadMoney } from "./payments.ts";
import { earnedWith, isFixedDay, type PayTerms, payTerms, sumOf } from "./terms.ts";
import { wageFromAtt } from "./wage.ts";

export interface Account {
  wage: number;
  bonus: number;
  penalty: number;
  earned: number;
  paid: number;
  /** Above 0 the shop owes the worker; below 0 the worker was paid too much. */
  balance: number;
}

/** The worker's account; of the days from one date to another, if given. */
export function accountOf(
  worker: Worker,
  isIn: (record: { date: string }) => boolean = () => true,
  terms = payTerms()(worker),
): Account {
  const days = loadWorkerAttendance(worker.id).filter(isIn);
  const [payments, bonuses, penalties] = (["payments", "bonuses", "penalties"] as const).map((kind) =>
    loadMoney(kind, worker.id).filter(isIn),
  );
  const wage = wageFromAtt(days, terms);
  const earned = earnedWith(wage, bonuses!, penalties!);
  const paid = sumOf(payments!);
  return { wage, bonus: sumOf(bonuses!), penalty: sumOf(penalties!), earned, paid, balance: earned - paid };
}

/** Where nothing was recorded nothing is settled either: the days may be on another phone. */
export const NOTHING_HERE = "کارکردی روی این گوشی نیست";

export const WAGE_UNSET = "حقوق تعیین نشده";

/**
 * Whether the worker works for an amount that nobody has entered yet: then a balance of nothing settles nothing. Pay
 * that is entered by the day or by the job needs no usual amount, once it has brought something.
 */
export function isWageUnset(worker: Worker, present: PayTerms): boolean {
  if (present.wage > 0) return false;
  const days = loadWorkerAttendance(worker.id);
  if (present.payType === "custom" || present.payType === "per_job")
    return days.length > 0 && !wageFromAtt(days, present);
  const earnsNothing = (day: AttendanceRecord) => !present.on(day.date).wage && !isFixedDay(day, present);
  return !days.length || days.some(earnsNothing);
}

export const standingOf = (balance: number): string =>
  balance > 0 ? "باید پرداخت شود" : balance < 0 ? "اضافه پرداخت شد" : "تسویه کامل";
