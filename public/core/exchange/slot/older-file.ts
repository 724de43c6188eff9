import { BACKUP_KEYS } from "../../../common/backup-keys.ts";
import { idText } from "../../../common/ids.ts";
import { isObject, type Json } from "../../../common/json.ts";
import { COLLECTIONS, TEAM_EXCHANGED } from "../../../common/team-collections.ts";
import { accountId } from "../../social/session.ts";
import { AppDB } from "../../store/db.ts";
import { hasLost } from "../lost.ts";
import {
  type Exchanged,
  exchangedIn,
  isMarked,
  isNeverDeleted,
  isUntouched,
  type Marks,
  marksOf,
  marksText,
  readMarks,
  rowMark,
} from "../marks.ts";
import type { Rows } from "../rows.ts";
import { sharedState } from "../workshop/team-state.ts";
import {
  collectionsOf,
  type Exchange,
  exchangedKeys,
  exchangeOf,
  formOf,
  type Key,
  NONE_YET,
  presentRows,
  saveExchange,
  stored,
} from "./exchanged.ts";

/**
 * A restored backup file is an older state of the user's records: it brings what his slot lacks, and where both hold a
 * record the slot's holds, unless only the file's phone had changed it. Whoever wants the older state back says so.
 */

declare module "../../store/stored-keys.ts" {
  interface UserValues {
    /** What the file's records said, until the phone has exchanged them: what differs from it was changed here since. */
    pelmaro_restored_file: FileMarks | typeof TO_BE_NOTED;
  }
}

type FileMarks = Partial<Record<Key, string>>;

export const RESTORED = "pelmaro_restored_file";
/** Stored with the file's records, until what they say is noted in its place: the page may end in between. */
export const TO_BE_NOTED = "to be noted";
const QUIET = { refused: "" };

export function restoredMarks(): FileMarks {
  const noted = AppDB.get(RESTORED) ?? {};
  return noted === TO_BE_NOTED ? presentMarks() : noted;
}

/** Whether this phone itself has exchanged with somebody's slot. */
export const isInUse = (): boolean => !stored().ofFile && Object.keys(stored().users).length > 0;

/** To be called once the file's records are on the phone. */
export const noteRestoredFile = (): void => noteMarks(presentMarks());

/** What has been joined with the slot is no file's any more. */
export function noteJoined(isJoined: (key: Key) => boolean): void {
  const left = Object.entries(restoredMarks()).filter(([key]) => !isJoined(key as Key));
  noteMarks(Object.fromEntries(left));
}

function noteMarks(marks: FileMarks): void {
  if (Object.keys(marks).length) AppDB.put(RESTORED, marks, QUIET);
  else AppDB.remove(RESTORED);
}

function presentMarks(): FileMarks {
  const marks = [...BACKUP_KEYS, "categories" as const].flatMap((key) => {
    // a sign-in writes a profile of its own, which says nothing against the slot's
    const rows = formOf(key) === "record" ? null : presentRows(key);
    return rows?.size ? [[key, marksText(marksOf(key, rows))]] : [];
  });
  return Object.fromEntries(marks);
}

/**
 * What the rows that came from a file last had in common with the slot. One that the slot still has as the file's phone
 * last exchanged it (`known`) takes the file's state. Of the others that the slot has, or has had, only what was changed
 * here after the file came is a change.
 */
export function lastOfFile(
  key: Key,
  known: Marks,
  file: Marks,
  { device, slot, wasThere }: { device: Rows; slot: Rows; wasThere(id: string): boolean },
): Exchanged | null {
  const marks = new Map<string, string>();
  for (const id of new Set([...device.keys(), ...slot.keys()])) {
    const name = rowMark(id);
    const mark = file.get(name);
    const isAsKnown = slot.has(id) && isUntouched(key, slot.get(id), known.get(name));
    if (isAsKnown && !isNeverDeleted(key)) marks.set(name, known.get(name)!);
    else if (mark && (slot.has(id) || known.has(name) || wasThere(id))) marks.set(name, mark);
  }
  return marks.size ? exchangedIn(marks) : null;
}

/**
 * Tells what the slot has once held: there somebody has deleted it. So it is with what lies in the trash, and with whom
 * and what the ledger has named since the file's phone last exchanged. And of a phone that had not exchanged yet it got
 * all at once: whatever is older than something that it has from there.
 */
export function onceIn(slot: Json, exchange: Exchange): (id: string) => boolean {
  const { keys } = exchange;
  const rows = (key: string) => (Array.isArray(slot[key]) ? slot[key].filter(isObject) : []);
  const known = exchangedIn(readMarks((!lostSince(exchange).length && keys.ledger?.rows) || ""));
  const named = rows("ledger")
    .filter((row) => !isMarked(known.get(idText(row.id)), row))
    .flatMap((row) => [row.customerId, row.refId, row.paymentId, row.workerId]);
  const ids = new Set([...named, ...AppDB.list("appTrash").map((entry) => entry?.refId)].map(idText));
  const file = restoredMarks();
  const sent = COLLECTIONS.flatMap((key) => {
    const marks = readMarks(file[key] ?? "");
    return rows(key).flatMap(({ id }) => (marks.has(rowMark(idText(id))) ? [timeOf(idText(id))] : []));
  });
  const last = Object.keys(keys).length ? 0 : sent.reduce((latest, time) => Math.max(latest, time), 0);
  return (id) => ids.has(id) || (timeOf(id) > 0 && timeOf(id) <= last);
}

/** An id holds the time at which its record was made; 0 for one of an older form. */
const timeOf = (id: string): number => Number(/^[a-z_]+_(\d{13})(_|$)/.exec(id)?.[1] ?? 0);

/** A phone that has exchanged with its user's slot, as it was before a file came. */
export interface PhoneBefore {
  user: string;
  exchange: Exchange;
  /** Its records as the slot would answer them. */
  answer: Json;
  /** What it could not read any more: nobody has deleted that. */
  lost: Key[];
}

export function phoneBefore(): PhoneBefore {
  const user = accountId();
  const noted = exchangeOf(user) ?? NONE_YET;
  const lost = lostSince(noted);
  const exchange = { ...noted, keys: { ...noted.keys } };
  for (const key of lost) {
    const known = noted.keys[key];
    if (known) exchange.keys[key] = { ...known, lost: -1 };
  }
  const held = exchangedKeys().flatMap((key) => {
    const rows = presentRows(key) ?? (formOf(key) === "list" ? new Map() : null);
    return rows ? [[key, { rows }] as const] : [];
  });
  const collections = { [TEAM_EXCHANGED]: sharedState() ?? {}, ...collectionsOf(new Map(held)) };
  const officialCategories = [...(presentRows("categories")?.values() ?? [])];
  const at = exchange.at ?? new Date(0).toISOString();
  return { user, exchange, answer: { at, collections, officialCategories }, lost };
}

/** Lists that can't be read make way for a file's, with the note that nobody has deleted what was in them. */
export const removeDamaged = ({ user, exchange }: PhoneBefore, keys: readonly string[]): boolean =>
  AppDB.atomically(() => {
    for (const key of keys) AppDB.remove(key);
    return saveExchange(user, exchange);
  }, "");

/** Records have gone since without anybody deleting them. */
export const lostSince = ({ keys }: Exchange): Key[] =>
  exchangedKeys().filter((key) => {
    const { rows = "", lost } = keys[key] ?? {};
    return hasLost(key, lost, rows !== "");
  });
