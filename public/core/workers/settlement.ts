import { compare } from "../../common/order.ts";
import type { AttendanceRecord, WorkerPayment } from "../../common/records.ts";
import { fixedAmount, isFixedDay, oldestFirst, type PayTerms, sumOf, variablePay } from "./terms.ts";
import { dayWageFactor, recordHours } from "./wage.ts";

/**
 * Which worked days are paid: payments fill them oldest first. Each day is taken by itself, without automatic
 * overtime, so days and account need not agree.
 */
export interface DaySettlement {
  status: "settled" | "partial" | "unpaid";
  /** Of the payments, what went to this day. */
  paid: number;
  wage: number;
  /** Still open: on this day, or for a later day of a job with a fixed amount on the job's first. */
  remain: number;
  fixedJob: boolean;
}

/** The settlement of each day, by its id. */
export function attSettlementMap(
  days: readonly AttendanceRecord[],
  payments: readonly WorkerPayment[],
  terms: PayTerms,
): Map<string, DaySettlement> {
  const firstDays = firstFixedDays(days, terms);
  const rows = new Map<string, DaySettlement>();
  const followers: [DaySettlement, AttendanceRecord][] = [];
  let pool = Math.max(0, Math.round(sumOf(payments)));
  const inOrder = [...days].sort((a, b) => compare(a.date, b.date) || compare(a.id, b.id));
  for (const day of inOrder) {
    const fixedJob = isFixedDay(day, terms);
    const first = fixedJob ? firstDays.get(day.jobId ?? "") : undefined;
    const wage = wageOfOneAtt(day, first, terms);
    const paid = Math.min(pool, wage);
    pool -= paid;
    const status = wage > 0 && paid === wage ? "settled" : paid > 0 ? "partial" : "unpaid";
    const row: DaySettlement = { status, paid, wage, remain: wage - paid, fixedJob };
    rows.set(day.id, row);
    if (!wage && first && first !== day && day.jobId) followers.push([row, first]);
  }
  for (const [row, first] of followers) {
    const { status, remain } = rows.get(first.id)!;
    Object.assign(row, { status, remain });
  }
  return rows;
}

/** The day that bears the amount of each job. */
function firstFixedDays(days: readonly AttendanceRecord[], terms: PayTerms): Map<string, AttendanceRecord> {
  const first = new Map<string, AttendanceRecord>();
  for (const day of oldestFirst(days)) {
    const job = day.jobId ?? "";
    if (!first.has(job) && isFixedDay(day, terms)) first.set(job, day);
  }
  return first;
}

function wageOfOneAtt(
  day: AttendanceRecord,
  firstOfJob: AttendanceRecord | undefined,
  terms: PayTerms,
): number {
  const pay = firstOfJob
    ? firstOfJob === day
      ? fixedAmount(day, terms)
      : 0
    : dayPay(day, terms.on(day.date));
  return Math.max(0, Math.round(pay + (day.otAmount ?? 0)));
}

function dayPay(day: AttendanceRecord, terms: PayTerms): number {
  const { payType, wage, settings } = terms;
  const factor = dayWageFactor(day, terms) || 1;
  if (payType === "custom") return variablePay(day, factor, terms);
  if (payType === "hourly") {
    const hours = recordHours(day);
    const unmeasured = hours <= 0 && (!day.dayType || day.dayType === "full");
    return wage * (unmeasured ? settings.standardDayHours * factor : hours);
  }
  return (payType === "monthly" ? wage / 30 : wage) * factor;
}
