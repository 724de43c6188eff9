import type { LedgerEntry } from "../../common/records.ts";
import { AppDB, type Edits } from "../store/db.ts";
import type { Stored, StoredLists } from "../store/stored-keys.ts";

/**
 * The ledger's way to its records. Operations change the stored arrays in place and call one another freely; each
 * key they touched is written once, when the outermost one ends, and all of them or none.
 */

/** A tip's row as the older data holds it. */
export const formerTip = ({ id, customerId, amount, date, note, paymentId }: LedgerEntry) => ({
  id,
  customerId,
  amount,
  date,
  note,
  paymentId,
  converted: false as const,
});

export type Key = "ledger" | "savedInvoices" | "jobs" | "payments" | "customers" | "customerBonuses";

/** The arrays that the running step works on; null while none runs. */
let held: Map<Key, unknown[]> | null = null;
/** The keys that the step has changed, each with what is known of its changes; null once a change is not known singly. */
const touched = new Map<Key, Edits | null>();
let writing = false;
/** Rises whenever the records of a key may be grouped differently than before. */
const versions = new Map<Key, number>();

/** The ledger as it should stand while the store has no room for it: the screens show true sums all the same. */
let unstored: LedgerEntry[] | null = null;

export const ledgerIsUnstored = (): boolean => unstored !== null;

export function holdUnstored(ledger: LedgerEntry[] | null): void {
  unstored = ledger;
}

const SOURCES = ["ledger", "savedInvoices", "jobs", "payments", "customers", "customerBonuses"];

AppDB.onChange((key) => {
  if (SOURCES.includes(key)) unstored = null;
  if (!writing) regroup(key as Key);
});

const regroup = (key: Key) => void versions.set(key, version(key) + 1);
export const version = (key: Key): number => versions.get(key) ?? 0;

export function records<K extends Key>(key: K): StoredLists[K][] {
  const inUse = held?.get(key);
  if (inUse) return inUse as StoredLists[K][];
  const list = key === "ledger" && unstored ? (unstored as StoredLists[K][]) : AppDB.list(key);
  held?.set(key, list);
  return list;
}

/** The records of this key have changed and will be written when the step ends. */
export function touch(key: Key): void {
  begin(key);
  touched.set(key, null);
}

/** As `touch`, of one record alone; call it before the change. */
export function touchRecord(key: Key, record: object): void {
  begin(key);
  const edits = editsOf(key);
  if (edits && !edits.has(record)) edits.set(record, JSON.stringify(record));
}

/** As `touch`, of a record that was added at the end. */
export function touchAdded(key: Key, record: object): void {
  begin(key);
  editsOf(key)?.set(record, null);
}

/** The record was added, or is known to change, within this step. */
export const isTouched = (key: Key, record: object): boolean => !!touched.get(key)?.has(record);

function begin(key: Key): void {
  if (!held) throw new Error(`${key} is changed outside a step`);
  records(key);
}

function editsOf(key: Key): Edits | null {
  if (!touched.has(key)) touched.set(key, new Map());
  return touched.get(key)!;
}

/** As `touch`, for a change of an id, an owner or a link, or of which records there are. */
export function touchGroups(key: Key): void {
  touch(key);
  regroup(key);
}

/** Puts another array in the place of a key's records. */
export function replaceRecords<K extends Key>(key: K, list: StoredLists[K][]): void {
  held?.set(key, list);
  touchGroups(key);
}

export const stepRuns = (): boolean => held !== null;

/** Runs one change of the ledger; answers `refused`, with every record as it was, when it could not be stored. */
export function runStep<T>(work: () => T, refused: T): T {
  if (held) return work();
  held = new Map();
  let done = false;
  try {
    const result = work();
    done = writeTouched(held);
    return done ? result : refused;
  } finally {
    if (!done) {
      for (const key of touched.keys()) AppDB.invalidate(key);
      if (touched.has("ledger")) unstored = null;
    }
    touched.clear();
    held = null;
  }
}

function writeTouched(arrays: Map<Key, unknown[]>): boolean {
  if (!touched.size) return true;
  writing = true;
  try {
    return AppDB.atomically(() =>
      [...touched].every(([key, edits]) => {
        const list = arrays.get(key) as Stored<Key>;
        return AppDB.put(key, list, { edits: edits ?? undefined });
      }),
    );
  } finally {
    writing = false;
  }
}

/** A view worked out from the records of some keys, built again only after one of them was regrouped. */
export function derived<T>(keys: readonly Key[], build: () => T): () => T {
  let view: T;
  let seen: { list: unknown[]; length: number; version: number }[] = [];
  const fresh = () =>
    seen.length > 0 &&
    keys.every((key, i) => {
      const list = records(key);
      return seen[i]!.list === list && seen[i]!.length === list.length && seen[i]!.version === version(key);
    });
  return () => {
    if (!fresh()) {
      view = build();
      seen = keys.map((key) => ({
        list: records(key),
        length: records(key).length,
        version: version(key),
      }));
    }
    return view;
  };
}
