/*
 * Compares worker ids in storage keys and ledger rows with the current list of workers, then
 * removes the keys and voids the rows of those not on it. The keys are gathered first, since their
 * ids also steer the second voiding pass. An empty id counts as nobody's and is left alone.
 */
import type { LedgerEntry } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import { storedKeys } from "../store/whole-store.ts";
import { ALL_WORKER_KEYS, isReadable } from "./entries.ts";
import { ofWorker, voidRows } from "./ledger-rows.ts";

const WORKER_ROWS = ["wage", "worker_pay", "worker_bonus", "worker_fine", "worker_attendance"];

/**
 * Removes what is left of workers that no longer exist. Without a readable list of workers nobody can be told to be
 * gone, and nothing is touched.
 */
export function cleanOrphanWorkerData(): { removedKeys: number; voided: number; livingCount: number } {
  const result = { removedKeys: 0, voided: 0, livingCount: 0 };
  if (!localStorage.getItem("workers") || !isReadable("workers") || AppDB.unreadable("workers"))
    return result;
  const living = new Set(AppDB.list("workers").map((worker) => worker.id));
  living.delete("");
  result.livingCount = living.size;
  const isGone = (id: string) => id !== "" && !living.has(id);

  const keys = orphanKeys(isGone);
  const done = AppDB.atomically(() => {
    for (const { key } of keys) AppDB.remove(key);
    const ids = new Set(keys.map(({ id }) => id));
    const voided = voidRows("orphan_worker", (row) => isGone(workerOf(row)), { refused: "" });
    // Rows voided just above are skipped here, so the sum counts none twice.
    const rest = voidRows("worker_deleted", (row) => [...ids].some((id) => ofWorker(id)(row)), {
      refused: "",
    });
    return { removedKeys: keys.length, voided: voided + rest };
  });
  return { ...result, ...done };
}

function orphanKeys(isGone: (id: string) => boolean): { key: string; id: string }[] {
  return storedKeys().flatMap((key) => {
    const prefix = ALL_WORKER_KEYS.find((one) => key.startsWith(one));
    // "workerBonuses_w_7" gives "w_7"; a key without a known prefix gives "", which isGone turns
    // down.
    const id = prefix ? key.slice(prefix.length) : "";
    return isGone(id) ? [{ key, id }] : [];
  });
}

function workerOf(row: LedgerEntry): string {
  const id = (row.workerId ?? "").trim();
  if (id) return id;
  // Other rows' refId may name a document: an invoice row with "inv_5" and no workerId gives ""
  // and stays.
  return row.refType === "worker" || WORKER_ROWS.includes(row.type) ? (row.refId ?? "").trim() : "";
}
