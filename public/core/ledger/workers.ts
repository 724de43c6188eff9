/*
 * Adds a worker's pay to the ledger and later voids it, with `paymentId` as the link between the
 * two steps.
 */
import { amountOf } from "../../common/money.ts";
import type { LedgerEntry } from "../../common/records.ts";
import { addEntry, change, voidRow } from "./entries.ts";
import { records } from "./store.ts";
import { todayISO } from "./values.ts";

/** Wages, rewards and fines: rows of the same ledger that belong to no customer. */

export interface WorkerEntryOptions {
  type?: "wage" | "worker_bonus" | "worker_penalty";
  amount: unknown;
  workerId?: string;
  workerName?: string;
  note?: string;
  date?: string;
  /** The id of the worker-side record. */
  paymentId?: string | null;
}

export function recordWorkerLedger(options: WorkerEntryOptions): LedgerEntry | null {
  const { type, amount, workerId, workerName, note, date, paymentId } = options;
  // An amount that reads as zero ends here with null, before any change begins.
  if (!amountOf(amount)) return null;
  return change<LedgerEntry | null>(
    () =>
      addEntry({
        type: type || "wage",
        amount,
        workerId: workerId || "",
        workerName: workerName || "",
        note: note || "",
        date: date || todayISO(),
        refType: "worker",
        refId: workerId || "",
        paymentId: paymentId || null,
      }),
    null,
  );
}

export const voidWorkerLedgerByPaymentId = (paymentId?: string | null): boolean =>
  change(() => {
    // Rows recorded without a payment hold null here, so a null id would match and void all of
    // them; an empty id therefore goes through no rows.
    for (const row of paymentId ? records("ledger") : []) {
      if (!row.voided && row.paymentId === paymentId) voidRow(row);
    }
    // Also true when no row matched.
    return true;
  }, false);
