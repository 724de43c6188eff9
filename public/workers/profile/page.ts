import { todayLocal } from "../../common/jalali.ts";
import type { AttendanceRecord, Worker } from "../../common/records.ts";
import { loadWorkerAttendance } from "../../core/workers/attendance.ts";
import { loadMoney, type MoneyKind } from "../../core/workers/payments.ts";
import { isSelfWorker, SELF_WORKER_ID, syncSelfWorkerFromProfile } from "../../core/workers/self.ts";
import { loadWorkersList } from "../../core/workers/store.ts";
import { newestDaysFirst, type PayTerms, payTerms, sumOf } from "../../core/workers/terms.ts";
import { earnedTotal, wageFromAtt } from "../../core/workers/wage.ts";

/** What the parts of the profile share: whom it shows, the account, and the way to draw everything anew. */

let id = new URLSearchParams(location.search).get("id") ?? "";
let shown: Worker;

/** Reads the worker of the address as stored now; false when there is none. */
export function load(): boolean {
  const find = () => loadWorkersList().find((worker) => id && String(worker.id) === id);
  const found = find();
  if (found && isSelfWorker(found)) {
    // which may give the record its present id
    syncSelfWorkerFromProfile();
    id = SELF_WORKER_ID;
  }
  const worker = find();
  if (worker) shown = worker;
  return !!worker;
}

const dated: { date: string }[] = [];
let today = todayLocal();

/** The form starts on today. */
export function startsToday<T extends { date: string }>(draft: T): T {
  dated.push(draft);
  return draft;
}

/** Whoever comes back to a page that stood open overnight finds the forms that stood on today on the new day. */
export function followToday(): void {
  const now = todayLocal();
  for (const draft of dated) if (draft.date === today) draft.date = now;
  today = now;
}

export const worker = (): Worker => shown;

export const workedDays = (): AttendanceRecord[] => newestDaysFirst(loadWorkerAttendance(shown.id));
export const money = (kind: MoneyKind) => loadMoney(kind, shown.id);
export const terms = (): PayTerms => payTerms()(shown);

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
export function accountOf(isIn: (record: { date: string }) => boolean = () => true): Account {
  const days = workedDays().filter(isIn);
  const [payments, bonuses, penalties] = (["payments", "bonuses", "penalties"] as const).map((kind) =>
    money(kind).filter(isIn),
  );
  const present = terms();
  const earned = earnedTotal(days, bonuses!, penalties!, present);
  const paid = sumOf(payments!);
  const wage = wageFromAtt(days, present);
  return { wage, bonus: sumOf(bonuses!), penalty: sumOf(penalties!), earned, paid, balance: earned - paid };
}

/** Filled in by the page, which the parts don't import. Every action that changed a record ends with it. */
export const page = { redraw: () => {} };
