import { latinDigits } from "../../common/money.ts";
import type { Worker } from "../../common/records.ts";
import { loadWorkerAttendance } from "./attendance.ts";
import { calcWageForWorker } from "./list-wage.ts";
import { loadMoney } from "./payments.ts";
import { type PayTerms, sumOf } from "./terms.ts";

/** What the worker list says of the accounts: above 0 is still to pay, below 0 was paid too much. */
export function listBalance(worker: Worker, terms: PayTerms): number {
  const wage = calcWageForWorker(loadWorkerAttendance(worker.id), terms);
  const extras = sumOf(loadMoney("bonuses", worker.id)) - sumOf(loadMoney("penalties", worker.id));
  return Math.max(0, wage + extras) - sumOf(loadMoney("payments", worker.id));
}

/** Whether a search text finds the worker. */
export function matchesWorker({ name, phone, role, note }: Worker, query: string): boolean {
  const plain = (text: string) => latinDigits(text).toLowerCase();
  return plain([name, phone, role, note].filter(Boolean).join(" ")).includes(plain(query.trim()));
}
