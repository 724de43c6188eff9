import { todayLocal } from "../../common/jalali.ts";
import type { AttendanceRecord, Worker } from "../../common/records.ts";
import type { Account } from "../../core/workers/account.ts";
import * as core from "../../core/workers/account.ts";
import { loadWorkerAttendance } from "../../core/workers/attendance.ts";
import { loadMoney, type MoneyKind } from "../../core/workers/payments.ts";
import { isSelfWorker, SELF_WORKER_ID, syncSelfWorkerFromProfile } from "../../core/workers/self.ts";
import { loadWorkersList } from "../../core/workers/store.ts";
import { newestDaysFirst, type PayTerms, payTerms } from "../../core/workers/terms.ts";

/** What the parts of the profile share: whom it shows, the account, and the way to draw everything anew. */

let id = new URLSearchParams(location.search).get("id") ?? "";
let shown: Worker;

/** Reads the worker of the address as stored now; false when there is none. */
export function load(): boolean {
  const find = () => loadWorkersList().find((worker) => id && worker.id === id);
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

/** The worker's account; of the days from one date to another, if given. */
export const accountOf = (isIn?: (record: { date: string }) => boolean): Account =>
  core.accountOf(shown, isIn);

/** Filled in by the page, which the parts don't import. Every action that changed a record ends with it. */
export const page = { redraw: () => {} };
