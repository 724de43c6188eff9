import { ANON, idText, isRealCustomer, newId, sameId } from "../../common/ids.ts";
import { amountOf } from "../../common/money.ts";
import type { LedgerEntry } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import { addTo, type DocumentType } from "./documents.ts";
import { ensureMigrated } from "./migration.ts";
import { isTouched, records, runStep, touch, touchAdded, version } from "./store.ts";
import { ALL_TIP, CUSTOMER_DELETED } from "./values.ts";

/** The rows of the ledger: found by customer and by document, appended and voided, never removed. */

export interface Paid {
  paid: number;
  discount: number;
}

interface Book {
  rows: LedgerEntry[];
  length: number;
  version: number;
  ofCustomer: Map<string, LedgerEntry[]>;
  /** These two are made when a step first asks for them; the lists only read. */
  charges: Map<string, LedgerEntry[]> | null;
  ids: Set<string> | null;
  /** What is paid on each document, worked out a customer at a time and dropped when one of its rows changes. */
  paid: Map<string, Map<string, Paid>>;
}

let current: Book | null = null;

/** The grouped rows. One pass over the ledger after another writer's change; the module's own are entered as made. */
export function book(): Book {
  const rows = records("ledger");
  if (current?.rows !== rows || current.length !== rows.length || current.version !== version("ledger")) {
    current = {
      rows,
      length: rows.length,
      version: version("ledger"),
      ofCustomer: new Map(),
      charges: null,
      ids: null,
      paid: new Map(),
    };
    for (const row of rows) addTo(current.ofCustomer, row.customerId ?? "", row);
  }
  return current;
}

function idsOf(entered: Book): Set<string> {
  entered.ids ??= new Set(entered.rows.map((row) => row.id));
  return entered.ids;
}

export const hasEntry = (id: string): boolean => idsOf(book()).has(id);

function chargesIn(entered: Book): Map<string, LedgerEntry[]> {
  if (!entered.charges) {
    entered.charges = new Map();
    for (const row of entered.rows) if (row) enterCharge(entered.charges, row);
  }
  return entered.charges;
}

function enterCharge(charges: Map<string, LedgerEntry[]>, row: LedgerEntry): void {
  if (row.type === "charge" && row.refId) addTo(charges, row.refId, row);
}

/** One change of the ledger: all that it touches is stored together, else `refused` is answered and nothing changed. */
export function change<T>(work: () => T, refused: T): T {
  ensureMigrated();
  return runStep(work, refused);
}

/** Runs many operations with one write of each key, as for the accounts of all customers; null when it is refused. */
export const together = <T>(work: () => T): T | null => change<T | null>(work, null);

/** Follow-up work whose fault must not take back the change it follows. */
export function followUp(work: () => void): void {
  try {
    work();
  } catch (error) {
    console.error("ledger", error);
  }
}

export type NewEntry = Omit<LedgerEntry, "id" | "amount" | "date"> & {
  id?: string;
  amount: unknown;
  date?: string;
};

/** Appends this very object; call it within `change`. */
export function addEntry(row: NewEntry, prefix = "led"): LedgerEntry {
  const entered = book();
  row.id ||= newId(prefix, hasEntry);
  row.createdAt ||= new Date().toISOString();
  row.voided = false;
  row.amount = Math.round(amountOf(row.amount));
  const entry = row as LedgerEntry;
  entered.rows.push(entry);
  touchAdded("ledger", entry);
  entered.length++;
  addTo(entered.ofCustomer, entry.customerId ?? "", entry);
  entered.ids?.add(entry.id);
  if (entered.charges) enterCharge(entered.charges, entry);
  changed(entry);
  return entry;
}

/** Marks a row changed in place. */
export function changed(row: LedgerEntry): void {
  if (!isTouched("ledger", row)) touch("ledger");
  book().paid.delete(row.customerId ?? "");
}

export function voidRow(row: LedgerEntry, reason?: string): void {
  row.voided = true;
  if (reason) row.voidReason = reason;
  else delete row.voidReason;
  changed(row);
}

/** The reason of a discount on a document that charges nothing now. */
export const NOTHING_OWED = "nothing_owed";
/** The reason of a discount whose document belongs to somebody else now. */
export const MOVED_AWAY = "moved_away";
const WAITS = [NOTHING_OWED, MOVED_AWAY, CUSTOMER_DELETED, ALL_TIP];

/** What a deleted customer paid is paid: his jobs and invoices stay, and do not ask for it again. */
export const countsForDocuments = ({ voided, voidReason }: LedgerEntry): boolean =>
  !voided || voidReason === CUSTOMER_DELETED;

/** The row counts, or will again: with its document, or with its customer out of the trash. */
export const isStanding = (row: LedgerEntry): boolean => !row.voided || WAITS.includes(row.voidReason ?? "");

export function reviveRow(row: LedgerEntry): void {
  row.voided = false;
  delete row.voidReason;
  changed(row);
}

export const voidEntry = (id: unknown): boolean =>
  change(() => {
    for (const row of idText(id) ? records("ledger") : []) if (sameId(row.id, id)) voidRow(row);
    return true;
  }, false);

/** The customer's active rows in the order recorded. */
export function activeLedger(customerId: unknown): LedgerEntry[] {
  ensureMigrated();
  const id = idText(customerId);
  return (
    (id &&
      book()
        .ofCustomer.get(id)
        ?.filter((row) => !row.voided)) ||
    []
  );
}

/** The customer's rows in any state. */
export const allRowsOf = (customerId: unknown): readonly LedgerEntry[] =>
  book().ofCustomer.get(idText(customerId)) ?? [];

/** The customer's rows that count, and those that wait while he is in the trash. */
export const standingLedger = (customerId: unknown): LedgerEntry[] =>
  allRowsOf(customerId).filter(isStanding);

/** Where the rows of a customer stand: those of nobody are kept together. */
export const accountOf = (customerId: unknown): string =>
  isRealCustomer(customerId) ? idText(customerId) : ANON;

/** The charge rows of a document, in any state. */
export const chargesOf = (type: DocumentType, id: unknown): readonly LedgerEntry[] =>
  chargesIn(book())
    .get(idText(id))
    ?.filter((row) => row.refType === type) ?? [];

/** Forgets every worked-out view and the store's copies. */
export function resetFinanceCache(_customerId?: unknown): void {
  current = null;
  AppDB.invalidate();
}
