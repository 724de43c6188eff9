import type { Worker } from "../../common/records.ts";
import { finderOf } from "../../common/search.ts";
import { loadWorkerAttendance } from "./attendance.ts";
import { calcWageForWorker } from "./list-wage.ts";
import { loadMoney } from "./payments.ts";
import { earnedWith, type PayTerms, sumOf } from "./terms.ts";

/** What the worker list says of the accounts: above 0 is still to pay, below 0 was paid too much. */
export function listBalance(worker: Worker, terms: PayTerms): number {
  const wage = calcWageForWorker(loadWorkerAttendance(worker.id), terms);
  const earned = earnedWith(wage, loadMoney("bonuses", worker.id), loadMoney("penalties", worker.id));
  return earned - sumOf(loadMoney("payments", worker.id));
}

/** Whether a typed text finds the worker. */
export const matchesWorker = ({ name, phone, role, note }: Worker, typed: string): boolean =>
  finderOf(typed)?.(name, phone, role, note) ?? true;
