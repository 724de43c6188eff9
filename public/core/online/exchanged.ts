import { BACKUP_KEYS, type BackupKey } from "../../common/backup-keys.ts";
import { fingerprint } from "../../common/fingerprint.ts";
import { isObject } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import { AppDB } from "../db.ts";
import { contentMark, type Marks, marksText, readMarks, rowMark } from "../exchange/marks.ts";
import { type Form, type Rows, rowsOf } from "../exchange/rows.ts";
import { isPutAside } from "../social/guest.ts";
import type { StoredValues } from "../stored-keys.ts";
import { storedText } from "../whole-store.ts";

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
}

export const NOTHING: ExchangedKey = { rows: "", apart: "", same: "" };

declare module "../stored-keys.ts" {
  interface StoredValues {
    /** By user id; `user` is who was signed in last. */
    pelmaro_online_exchange: { user: string; users: Record<string, Exchange> };
  }
}

const STATE = "pelmaro_online_exchange";
const FORMS: Partial<Record<Key, Form>> = { myProfile: "record", appChatMessages: "lists" };

export const formOf = (key: Key): Form => FORMS[key] ?? "list";

/** A damaged state counts as none: the next exchange then joins both sides. */
function stored(): StoredValues[typeof STATE] {
  const state = AppDB.get(STATE);
  return isObject(state) && isObject(state.users) ? state : { user: "", users: {} };
}

export const exchangeOf = (user: string): Exchange | undefined => own(stored().users, user);

export const saveExchange = (user: string, exchange: Exchange): boolean =>
  AppDB.putAny(STATE, { user, users: { ...stored().users, [user]: exchange } }, { refused: "" });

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
  return JSON.stringify({ user: last, users: { ...users, [user]: { ...exchange, keys } } });
}

/** The stored text of a key with its fingerprint, which is worked out once for each text. */
export function present(key: Key): { text: string | null; print: string } {
  const text = storedText(key);
  const known = prints.get(key);
  if (known?.text === text) return known;
  const now = { text, print: text === null ? "" : fingerprint(text) };
  prints.set(key, now);
  return now;
}

const prints = new Map<Key, { text: string | null; print: string }>();

/** The phone's rows of a key; null when it has none that can be read. */
export function presentRows(key: Key): Rows | null {
  try {
    return rowsOf(JSON.parse(storedText(key) ?? "null"), formOf(key));
  } catch {
    return null;
  }
}

/** Whether a row of the phone takes no part: by its mark in `apart`, or as a post that the feed brings to every phone. */
export function isApart(key: Key, apart: Marks, id: string, row: unknown): boolean {
  const mark = apart.get(rowMark(id));
  if (mark !== undefined && (mark === ALWAYS || mark === contentMark(row))) return true;
  return key === "portfolio" && isObject(row) && row.remote === true;
}

/** In the place of a content's mark: the row stays apart whatever it says. */
const ALWAYS = "*****";

/**
 * Whoever signs in after another user finds that one's records on the phone. They stay there, and are his: the new
 * user's slot never gets them.
 */
export function claimPhone(user: string): void {
  const { user: last, users } = stored();
  if (last === user || !Object.keys(users).length) return;
  const lasts = own(users, last)?.keys ?? {};
  const before = own(users, user);
  const keys: Exchange["keys"] = {};
  for (const key of BACKUP_KEYS) {
    if (formOf(key) === "record") continue;
    const others = readMarks(lasts[key]?.apart ?? "");
    const foreign = readMarks(before?.keys[key]?.apart ?? "");
    const ids = [...(presentRows(key)?.keys() ?? [])].map(rowMark);
    const apart = ids.filter((id) => !before || !others.has(id) || foreign.has(id));
    const known = before?.keys[key];
    keys[key] = { rows: "", ...known, same: "", apart: marksText(new Map(apart.map((id) => [id, ALWAYS]))) };
  }
  saveExchange(user, { at: null, officialAt: null, ...before, keys: { ...before?.keys, ...keys } });
}
