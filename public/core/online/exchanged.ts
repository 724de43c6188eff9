import { BACKUP_KEYS, type BackupKey } from "../../common/backup-keys.ts";
import { fingerprint } from "../../common/fingerprint.ts";
import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import { COLLECTIONS, type Collection } from "../../common/team-collections.ts";
import { AppDB } from "../db.ts";
import { contentMark, type Marks, marksOf, marksText, readMarks, rowMark } from "../exchange/marks.ts";
import { type Form, type Rows, rowsOf } from "../exchange/rows.ts";
import { withRecords } from "../exchange/worker-records.ts";
import { GUEST, isPutAside } from "../social/guest.ts";
import { accountId } from "../social/session.ts";
import { ownPrint } from "../social/team-state.ts";
import type { StoredValues } from "../stored-keys.ts";
import { ALL_WORKER_KEYS } from "../trash/entries.ts";
import { storedKeys, storedText } from "../whole-store.ts";

/** What each user last exchanged with his backup slot on this phone: whatever differs from it was changed here. */

export type Key = BackupKey | "categories";

export interface ExchangedKey {
  /** Marks of the slot's rows. */
  rows: string;
  /** Marks of the phone's rows that take no part. */
  apart: string;
  /** The fingerprint of the phone's text in which nothing waits to be sent. */
  same: string;
  /** Of the workers: the slot also holds what each of them worked and was paid. */
  withRecords?: true;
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
  /** The fingerprint of what the slot says of the user's workshop; absent where the server keeps no such thing. */
  team?: string;
  /** Where his own books lie while a workshop's had taken their place on the phone, whoever had entered it. */
  aside?: string;
  /** Whoever has taken over the phone later has the higher number. */
  turn?: number;
}

export const NOTHING: ExchangedKey = { rows: "", apart: "", same: "" };

declare module "../stored-keys.ts" {
  interface UserValues {
    /** By user id; `user` is who was signed in last. */
    pelmaro_online_exchange: { user: string; users: Record<string, Exchange> };
  }
}

const STATE = "pelmaro_online_exchange";
const BOOKS: readonly string[] = COLLECTIONS;
const FORMS: Partial<Record<Key, Form>> = {
  myProfile: "record",
  appChatMessages: "lists",
  invoiceSettings: "single",
};

export const formOf = (key: Key): Form => FORMS[key] ?? "list";

/** A damaged state counts as none: the next exchange then joins both sides. */
function stored(): StoredValues[typeof STATE] {
  const state = AppDB.get(STATE);
  return isObject(state) && isObject(state.users) ? state : { user: "", users: {} };
}

export const exchangeOf = (user: string): Exchange | undefined => own(stored().users, user);

export function saveExchange(user: string, exchange: Exchange): boolean {
  const { turn } = exchangeOf(user) ?? {};
  const users = { ...stored().users, [user]: { turn, ...exchange, aside: booksAside() } };
  return AppDB.putAny(STATE, { user, users }, { refused: "" });
}

/** Differs whenever a workshop's books have taken the place of others, or given it back. */
const booksAside = (): string | undefined => AppDB.get(GUEST)?.copy;

/** What the slot and the phone exchange now. */
export const exchangedKeys = (): BackupKey[] => BACKUP_KEYS.filter((key) => !isPutAside(key));

/** What was last exchanged of these keys: it is put aside and comes back with their records. */
export const exchangedOf = (user: string, keys: readonly Key[]): Exchange["keys"] =>
  Object.fromEntries(keys.flatMap((key) => [[key, exchangeOf(user)?.keys[key]] as const]));

/** The text of what was exchanged once these keys have come back: the next exchange brings what the slot got since. */
export function withExchanged(user: string, back: Exchange["keys"]): string {
  const { users, user: last } = stored();
  const exchange = exchangeOf(user) ?? { at: null, officialAt: null, keys: {} };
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
  const own = storedKeys().filter((key) => ALL_WORKER_KEYS.some((prefix) => key.startsWith(prefix)));
  return [text, ...own.sort().map((key) => key + localStorage.getItem(key))].join("\n");
}

/** The phone's rows of a key; null when it has none that can be read. */
export function presentRows(key: Key, holdsRecords = false): Rows | null {
  try {
    const rows = rowsOf(JSON.parse(storedText(key) ?? "null"), formOf(key));
    return rows && holdsRecords ? withPresentRecords(rows) : rows;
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

/** Whether a row of the phone takes no part: by its mark in `apart`, or as a post that the feed brings to every phone. */
export function isApart(key: Key, apart: Marks, id: string, row: unknown): boolean {
  const mark = apart.get(rowMark(id));
  if (mark !== undefined && (mark === ALWAYS || mark === contentMark(row))) return true;
  return key === "portfolio" && isObject(row) && row.remote === true;
}

/** Tells of the phone's rows which ones somebody else has left there who was signed in before. */
export function othersRows(key: Collection): (id: string, row: unknown) => boolean {
  const apart = readMarks(exchangeOf(accountId())?.keys[key]?.apart ?? "");
  return (id, row) => isApart(key, apart, id, row);
}

/** In the place of a content's mark: the row stays apart whatever it says. */
const ALWAYS = "*****";

/** Without the workers that only stayed apart for their days, which no slot held. */
export const apartForGood = (apart: Marks): Marks =>
  new Map([...apart].filter(([, mark]) => mark === ALWAYS));

/**
 * Whoever signs in after another user finds that one's records on the phone. They stay there, and are his: the new
 * user's slot never gets them.
 */
export function claimPhone(user: string): void {
  const { user: last, users } = stored();
  if (last === user || !Object.keys(users).length) return;
  const before = own(users, user);
  const since = Object.entries(users)
    .filter(([id, { turn = 0 }]) => id !== user && (id === last || turn > (before?.turn ?? 0)))
    .map(([, exchange]) => exchange);
  const keys: Exchange["keys"] = {};
  const hasOtherBooks = before?.aside !== booksAside();
  for (const key of BACKUP_KEYS) {
    if (formOf(key) === "record") continue;
    const others = since.map(({ keys }) => readMarks(keys[key]?.apart ?? ""));
    const foreign = readMarks(before?.keys[key]?.apart ?? "");
    const known = before?.keys[key];
    const apart = new Map<string, string>();
    for (const [id, row] of presentRows(key) ?? []) {
      const [name, content] = [rowMark(id), contentMark(row)];
      // settings are a user's own from his first change on
      // what everybody since has found here already
      const isBack = others.every((apart) =>
        formOf(key) === "single" ? apart.get(name) === content : apart.has(name),
      );
      const isForeign = !before || !isBack || foreign.has(name);
      if (isForeign) apart.set(name, formOf(key) === "single" ? content : ALWAYS);
    }
    keys[key] = { rows: "", ...known, same: "", apart: marksText(apart) };
    // what the workshop's took away, or an older copy brought back, this user has neither deleted nor changed
    if (known && hasOtherBooks && BOOKS.includes(key) && !isPutAside(key)) {
      const last = readMarks(known.rows);
      const left = [...(presentRows(key, known.withRecords) ?? [])].filter(([id]) => last.has(rowMark(id)));
      Object.assign(keys[key], { rows: marksText(marksOf(key, new Map(left))), missed: true });
    }
    // his own are in his slot, and come in the place of the other's
    if (known && formOf(key) === "single" && apart.size) keys[key].lost = -1;
  }
  saveExchange(user, {
    ...{ at: null, officialAt: null, ...before },
    keys: { ...before?.keys, ...keys },
    // the other's workshop is not his
    team: ownPrint(),
    turn: 1 + Math.max(...Object.values(users).map(({ turn = 0 }) => turn)),
  });
}
