import type { LedgerEntry } from "../../common/records.ts";
import { AppDB, type PutOptions } from "../store/db.ts";

/** The ledger rows of deleted records: void while the trash holds them, each with the reason that finds it again. */

export function voidRows(
  reason: string,
  matches: (row: LedgerEntry) => boolean,
  options: PutOptions = {},
): number {
  let count = 0;
  const rows = AppDB.list("ledger").map((row) => {
    if (row.voided || !matches(row)) return row;
    count++;
    return { ...row, voided: true, voidReason: reason };
  });
  if (count) AppDB.put("ledger", rows, options);
  return count;
}

export const ofWorker = (id: string) => (row: LedgerEntry) =>
  row.workerId === id || (row.refType === "worker" && row.refId === id);

export const voidLedgerForWorker = (id: string): number =>
  id ? voidRows("worker_deleted", ofWorker(id)) : 0;

export const voidLedgerForCustomer = (id: string): number =>
  id ? voidRows("customer_deleted", (row) => row.customerId === id) : 0;

export const voidLedgerForRef = (refType: string, id: string): number =>
  id ? voidRows(`${refType}_deleted`, (row) => row.refType === refType && row.refId === id) : 0;

/** Brings back the rows that the trash itself made void, with the record's present id. */
export function reviveRows(
  reason: string,
  matches: (row: LedgerEntry) => boolean,
  ids: Partial<LedgerEntry>,
): boolean {
  const revive = ({ voidReason: _, ...row }: LedgerEntry) => ({ ...row, ...ids, voided: false });
  const rows = AppDB.list("ledger");
  const back = (row: LedgerEntry) => row.voidReason === reason && matches(row);
  if (!rows.some(back)) return true;
  return AppDB.put(
    "ledger",
    rows.map((row) => (back(row) ? revive(row) : row)),
    { refused: "" },
  );
}
