import { BACKUP_KEYS } from "../../../common/backup-keys.ts";
import { idText } from "../../../common/ids.ts";
import { isObject, type Json } from "../../../common/json.ts";
import { COLLECTIONS, TEAM_EXCHANGED } from "../../../common/team-collections.ts";
import { accountId } from "../../social/session.ts";
import { AppDB } from "../../store/db.ts";
import { type Exchanged, exchangedIn, type Marks, marksOf, marksText, readMarks, rowMark } from "../marks.ts";
import type { Rows } from "../rows.ts";
import { guest } from "../workshop/guest.ts";
import { sharedState } from "../workshop/team-state.ts";
import {
  collectionsOf,
  type Exchange,
  exchangedKeys,
  exchangeOf,
  formOf,
  type Key,
  presentRows,
} from "./exchanged.ts";

/**
 * A restored backup file is an older state of the user's records: it brings what his slot lacks, and where both hold a
 * record the slot's holds. Only on a phone in use the user wants the older state back.
 */

declare module "../../store/stored-keys.ts" {
  interface UserValues {
    /** What the file's records said, until the phone has exchanged them: what differs from it was changed here since. */
    pelmaro_restored_file: Partial<Record<Key, string>>;
  }
}

export const RESTORED = "pelmaro_restored_file";
const QUIET = { refused: "" };

export const restoredMarks = (): Partial<Record<Key, string>> => AppDB.get(RESTORED) ?? {};

/** To be called once the file's records are on the phone. */
export function noteRestoredFile(): void {
  const marks = [...BACKUP_KEYS, "categories" as const].flatMap((key) => {
    // a sign-in writes a profile of its own, which says nothing against the slot's
    const rows = formOf(key) === "record" ? null : presentRows(key);
    return rows?.size ? [[key, marksText(marksOf(key, rows))]] : [];
  });
  if (marks.length) AppDB.put(RESTORED, Object.fromEntries(marks), QUIET);
}

/** What has been joined with the slot is no file's any more. */
export function noteJoined(isJoined: (key: Key) => boolean): void {
  const left = Object.entries(restoredMarks()).filter(([key]) => !isJoined(key as Key));
  if (left.length) AppDB.put(RESTORED, Object.fromEntries(left), QUIET);
  else AppDB.remove(RESTORED);
}

/**
 * What the rows that came from a file last had in common with a slot that has changed since: of those that the slot has,
 * or has had, only what was changed here after the file came is a change.
 */
export function lastOfFile(
  known: Marks,
  file: Marks,
  { device, slot, wasThere }: { device: Rows; slot: Rows; wasThere(id: string): boolean },
): Exchanged | null {
  const marks = new Map<string, string>();
  for (const id of new Set([...device.keys(), ...slot.keys()])) {
    const name = rowMark(id);
    const mark = file.get(name);
    if (mark && (slot.has(id) || known.has(name) || wasThere(id))) marks.set(name, mark);
  }
  return marks.size ? exchangedIn(marks) : null;
}

/**
 * Tells what the slot has once held: there somebody has deleted it. Whom and what its ledger names was there when the row
 * was written. And of a phone that had not exchanged yet it got all at once: whatever is older than something that it has
 * from there.
 */
export function onceIn(slot: Json, isFirst: boolean): (id: string) => boolean {
  const rows = (key: string) => (Array.isArray(slot[key]) ? slot[key].filter(isObject) : []);
  const named = rows("ledger").flatMap((row) => [row.customerId, row.refId, row.paymentId, row.workerId]);
  const ids = new Set(named.map(idText));
  const file = restoredMarks();
  const sent = COLLECTIONS.flatMap((key) => {
    const marks = readMarks(file[key] ?? "");
    return rows(key).flatMap(({ id }) => (marks.has(rowMark(idText(id))) ? [timeOf(idText(id))] : []));
  });
  const last = isFirst ? sent.reduce((latest, time) => Math.max(latest, time), 0) : 0;
  return (id) => ids.has(id) || (timeOf(id) > 0 && timeOf(id) <= last);
}

/** An id holds the time at which its record was made; 0 for one of an older form. */
const timeOf = (id: string): number => Number(/^[a-z_]+_(\d{13})(_|$)/.exec(id)?.[1] ?? 0);

/** A phone that the slot has filled, as it was before a file came. */
export interface FilledPhone {
  user: string;
  exchange: Exchange;
  /** Its records as the slot would answer them; null where a workshop's lie in their place. */
  answer: Json | null;
}

/** Null on a phone in use, and for a file that was made on this phone since: its user wants that state back. */
export function filledPhone(file: ReadonlyMap<string, string>): FilledPhone | null {
  const user = accountId();
  const exchange = exchangeOf(user);
  if (!exchange?.filled || file.get("pelmaro_online_exchange")?.includes(exchange.filled)) return null;
  return { user, exchange, answer: guest() ? null : answerOf(exchange) };
}

function answerOf({ at }: Exchange): Json {
  const held = exchangedKeys().flatMap((key) => {
    const rows = presentRows(key) ?? (formOf(key) === "list" ? new Map() : null);
    return rows ? [[key, { rows }] as const] : [];
  });
  const collections = { [TEAM_EXCHANGED]: sharedState() ?? {}, ...collectionsOf(new Map(held)) };
  const categories = [...(presentRows("categories")?.values() ?? [])];
  return { at, collections, officialCategories: categories };
}
