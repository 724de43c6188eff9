import { BACKUP_KEYS, type BackupKey } from "../../../common/backup-keys.ts";
import { fingerprint } from "../../../common/fingerprint.ts";
import { idText } from "../../../common/ids.ts";
import { isObject, type Json } from "../../../common/json.ts";
import { own } from "../../../common/own.ts";
import type { LedgerEntry } from "../../../common/records.ts";
import { type Collection, WORKER_RECORDS } from "../../../common/team-collections.ts";
import { accountId } from "../../social/session.ts";
import { AppDB } from "../../store/db.ts";
import type { StoredValues } from "../../store/stored-keys.ts";
import { storedText } from "../../store/whole-store.ts";
import { ALL_WORKER_KEYS } from "../../trash/entries.ts";
import { recordKeys } from "../../workers/store.ts";
import { contentMark, exchangedIn, hasChanged, type Marks, readMarks, rowMark } from "../marks.ts";
import { type Form, fromRows, type Rows, rowsOf } from "../rows.ts";
import { apartFrom, withRecords } from "../worker-records.ts";
import { GUEST, isPutAside } from "../workshop/guest.ts";
import type { TeamState } from "../workshop/team-state.ts";

/** What each user last exchanged with his backup slot on this phone: whatever differs from it was changed here. */

export type Key = BackupKey | "categories";

export interface ExchangedKey {
  /** Marks of the slot's rows. */
  rows: string;
  /** Marks of the phone's rows that take no part. */
  apart: string;
  /** The fingerprint of the phone's text in which nothing waits to be sent. */
  same: string;
  /** The phone had no room for the slot's rows: until they are in, nothing is sent over them. */
  missed?: true;
  /** How often the phone could not read its rows until then. */
  lost?: number;
}

export interface Exchange {
  /** The times of the slot and of the official list, as the server gave them. */
  at: string | null;
  officialAt: string | null;
  keys: Partial<Record<Key, ExchangedKey>>;
  /** The fingerprint of what the slot says of the user's workshop; absent until the phone has taken it. */
  team?: string;
  /** Which books the phone had then: where others lay aside while a workshop's had taken their place; none otherwise. */
  aside?: string;
  /** Whoever has taken over the phone later has the higher number. */
  turn?: number;
  /** While somebody else is signed in: what the phone has exchanged with this user's workshop. */
  shared?: TeamState;
  /** The same while: his books here hold what had not been sent when his session ended. */
  waits?: boolean;
  /** The same of the books that the phone had at an earlier time of his: they may come back. */
  former?: Pick<Exchange, "aside" | "keys" | "team" | "turn" | "shared">;
}

export const NOTHING: ExchangedKey = { rows: "", apart: "", same: "" };
export const NONE_YET: Exchange = { at: null, officialAt: null, keys: {} };

declare module "../../store/stored-keys.ts" {
  interface UserValues {
    /** By user id; `user` is who was signed in last. With `ofFile` it came with a file, and this phone has exchanged nothing. */
    pelmaro_online_exchange: { user: string; users: Record<string, Exchange>; ofFile?: true };
  }
}

export const STATE = "pelmaro_online_exchange";
const QUIET = { refused: "" };
const FORMS: Partial<Record<Key, Form>> = {
  myProfile: "record",
  appChatMessages: "lists",
  invoiceSettings: "single",
};

export const formOf = (key: Key): Form => FORMS[key] ?? "list";

/** A damaged state counts as none: the next exchange then joins both sides. */
export function stored(): StoredValues[typeof STATE] {
  const state = AppDB.get(STATE);
  return isObject(state) && isObject(state.users) ? state : { user: "", users: {} };
}

export const exchangeOf = (user: string): Exchange | undefined => own(stored().users, user);

export function saveExchange(user: string, exchange: Exchange): boolean {
  const { turn, former } = exchangeOf(user) ?? {};
  const users = { ...stored().users, [user]: { turn, former, ...exchange, aside: booksAside() } };
  return AppDB.putAny(STATE, { user, users }, QUIET);
}

/** Differs whenever a workshop's books have taken the place of others, or given it back. */
export const booksAside = (): string | undefined => AppDB.get(GUEST)?.copy;

/** What the slot and the phone exchange now. */
export const exchangedKeys = (): BackupKey[] => BACKUP_KEYS.filter((key) => !isPutAside(key));

/** What was last exchanged of these keys: it is put aside and comes back with their records. */
export const exchangedOf = (user: string, keys: readonly Key[]): Exchange["keys"] =>
  Object.fromEntries(keys.flatMap((key) => [[key, exchangeOf(user)?.keys[key]] as const]));

/** The text of what was exchanged once these keys have come back: the next exchange brings what the slot got since. */
export function withExchanged(user: string, back: Exchange["keys"]): string {
  const { users, user: last } = stored();
  const exchange = exchangeOf(user) ?? NONE_YET;
  const missed = Object.entries(back).map(([key, known]) => [key, { ...NOTHING, ...known, missed: true }]);
  const keys = { ...exchange.keys, ...Object.fromEntries(missed) };
  return JSON.stringify({
    user: last || user,
    users: { ...users, [user]: { ...exchange, keys, aside: undefined } },
  });
}

/** The stored text of a key with its fingerprint, which is worked out once for each text. */
export function present(key: Key): { text: string | null; print: string } {
  const text = key === "workers" ? textWithRecords() : storedText(key);
  const known = prints.get(key);
  if (known?.text === text) return known;
  const now = { text, print: text === null ? "" : fingerprint(text) };
  prints.set(key, now);
  return now;
}

const prints = new Map<Key, { text: string | null; print: string }>();

/** Whatever lies under a worker's own keys is part of the workers. */
function textWithRecords(): string | null {
  const text = storedText("workers");
  if (text === null) return null;
  return [text, ...recordKeys().map((key) => key + localStorage.getItem(key))].join("\n");
}

/** The phone's rows of a key, workers with their days and pay; null when it has none that can be read. */
export function presentRows(key: Key): Rows | null {
  try {
    const rows = rowsOf(JSON.parse(storedText(key) ?? "null"), formOf(key));
    return rows && key === "workers" ? withPresentRecords(rows) : rows;
  } catch {
    return null;
  }
}

function withPresentRecords(workers: Rows): Rows {
  for (const [id, row] of workers) {
    if (!isObject(row)) continue;
    // another open page may have written them
    for (const prefix of ALL_WORKER_KEYS) AppDB.invalidate(prefix + idText(row.id));
    workers.set(id, withRecords(row));
  }
  return withoutEmpty(workers);
}

/** A worker without days or pay is the same record as where nothing is known of them. */
export function withoutEmpty(workers: Rows): Rows {
  for (const [id, row] of workers) {
    const { records, ...worker } = row as Json;
    if (isObject(records) && !Object.keys(records).length) workers.set(id, worker);
  }
  return workers;
}

/** Rows as the slot keeps them: what the workers worked and were paid in a list of its own. */
export function collectionsOf(held: ReadonlyMap<Key, { rows: Rows }>): Json {
  const collections: Json = {};
  for (const [key, { rows }] of held) collections[key] = fromRows(rows, formOf(key));
  if (collections.workers) {
    const workers = (collections.workers as unknown[]).filter(isObject).map(apartFrom);
    collections.workers = workers.map(({ worker }) => worker);
    collections[WORKER_RECORDS] = workers.map(({ lists }) => lists);
  }
  return collections;
}

/** Whether a row of the phone takes no part: by its mark in `apart`, or as a post that the feed brings to every phone. */
export function isApart(key: Key, apart: Marks, id: string, row: unknown): boolean {
  const mark = apart.get(rowMark(id));
  if (mark !== undefined && (mark === ALWAYS || mark === contentMark(row))) return true;
  return key === "portfolio" && isObject(row) && row.remote === true;
}

/** The phone's rows of a key that take part, where they differ from what was exchanged; null where they don't. */
export function changedRows(key: Key, keys: Exchange["keys"]): Rows | null {
  const known = keys[key];
  const rows = known && present(key).print !== known.same && presentRows(key);
  if (!rows) return null;
  const apart = readMarks(known.apart);
  const shared: Rows = new Map([...rows].filter(([id, row]) => !isApart(key, apart, id, row)));
  if (key === "ledger") endOthers(shared as Map<string, LedgerEntry>, keys);
  return hasChanged(shared, exchangedIn(readMarks(known.rows)), key) ? shared : null;
}

/**
 * Two numbers may have gone on from one file. What only the other one has still on this phone, as a job that this one has
 * deleted, is charged and paid in the other's accounts alone.
 */
function endOthers(ledger: Map<string, LedgerEntry>, keys: Exchange["keys"]): void {
  const apart = (key: Key) => readMarks(keys[key]?.apart ?? "");
  const others = { job: apart("jobs"), invoice: apart("savedInvoices"), payment: apart("payments") };
  for (const [id, row] of ledger) {
    const { type, refType, refId, paymentId, voided } = row;
    const [kind, about] = type === "payment" ? ["payment", paymentId] : [refType, refId];
    if (voided || !about || !others[kind as keyof typeof others]?.has(rowMark(about))) continue;
    ledger.set(id, { ...row, voided: true });
  }
}

/** Tells of the phone's rows which ones somebody else has left there who was signed in before. */
export function othersRows(key: Collection): (id: string, row: unknown) => boolean {
  const apart = readMarks(exchangeOf(accountId())?.keys[key]?.apart ?? "");
  return (id, row) => isApart(key, apart, id, row);
}

/** In the place of a content's mark: the row stays apart whatever it says. */
export const ALWAYS = "*****";
