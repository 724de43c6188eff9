import { BACKUP_KEYS } from "../common/backup-keys.ts";
import { isJson, isObject, parsedObject } from "../common/json.ts";
import { own } from "../common/own.ts";
import { setText } from "../common/texts.ts";
import { settleExchange } from "../core/exchange/settle.ts";
import { joinFile } from "../core/exchange/slot/backup.ts";
import { exchangeOf, formOf, type Key, NONE_YET, STATE, stored } from "../core/exchange/slot/exchanged.ts";
import {
  isInUse,
  noteRestoredFile,
  phoneBefore,
  RESTORED,
  removeDamaged,
  TO_BE_NOTED,
} from "../core/exchange/slot/older-file.ts";
import { GUEST, guest } from "../core/exchange/workshop/guest.ts";
import { EXCHANGED, noteRestored } from "../core/exchange/workshop/team-state.ts";
import { UNFINISHED } from "../core/invoices/unfinished.ts";
import { accountId } from "../core/social/session.ts";
import { AppDB } from "../core/store/db.ts";
import { isSafeCopyKey } from "../core/store/safe-copy.ts";
import { isOfBooks } from "../core/store/stored-keys.ts";
import { NO_ROOM, replaceStore, storedText, storedTexts } from "../core/store/whole-store.ts";
import { type TrashEntry, TTL_MS, get as trashEntry } from "../core/trash/entries.ts";
import { isBack } from "../core/trash/restore.ts";
import { recordKeys } from "../core/workers/store.ts";

/** All records of the application in one JSON file; the bodies in the media store are not part of it. */

export interface FullBackup {
  app: "pelmaro";
  type: "full-backup";
  version: 2;
  exportedAt: string;
  keyCount: number;
  keys: string[];
  /** Each key's text exactly as stored. */
  data: Record<string, string>;
}

/** A file that was found fit to be restored. */
export interface CheckedBackup {
  texts: Map<string, string>;
  keyCount: number;
  exportedAt: string;
}

/** Sign-ins belong to the device: they never leave it, and no file replaces them. */
const SESSION_KEYS = ["pelmaro_session", "authSession", "userSession", "adminSession"];
/** How deep the page's history is, which is nobody's record. */
const HISTORY_KEY = "bn_depth";
/** What the phone remembers of its history and of a file, which is nobody's record. */
const UNSAVED_KEYS = [HISTORY_KEY, RESTORED];
/** Where the session is sent to: the online service and the chat relay. */
const SERVER_KEYS = ["pelmaro_api_config", "chatWsUrl"];

export function buildPayload(): FullBackup {
  const texts = [...storedTexts()].filter(
    ([key]) => !UNSAVED_KEYS.includes(key) && !SESSION_KEYS.includes(key),
  );
  return {
    app: "pelmaro",
    type: "full-backup",
    version: 2,
    exportedAt: new Date().toISOString(),
    keyCount: texts.length,
    keys: texts.map(([key]) => key),
    data: Object.fromEntries(texts),
  };
}

export function backupFileName(now = new Date()): string {
  const two = (part: number) => String(part).padStart(2, "0");
  const day = `${now.getFullYear()}${two(now.getMonth() + 1)}${two(now.getDate())}`;
  return `pelmaro-backup-${day}-${two(now.getHours())}${two(now.getMinutes())}${two(now.getSeconds())}.json`;
}

/** Looks through the whole file before anything is touched; throws the message for the user. */
export function checkBackup(file: unknown): CheckedBackup {
  const { type, data, keyCount, exportedAt } = (file ?? {}) as Partial<Record<keyof FullBackup, unknown>>;
  if (type === "wage-list") {
    throw new Error("این فایل فقط لیست دستمزد است.\nاز بخش لیست دستمزد → ورود فایل استفاده کن.");
  }
  if (type !== "full-backup" || !data || typeof data !== "object" || Array.isArray(data)) {
    throw new Error("فرمت معتبر نیست. باید type برابر full-backup باشد.");
  }
  const texts = new Map<string, string>();
  for (const [key, text] of Object.entries(data)) {
    if (typeof text !== "string") {
      throw new Error(`بازیابی ناموفق:\nمقدار «${key}» در فایل سالم نیست. چیزی تغییر نکرد.`);
    }
    texts.set(key, text);
  }
  return {
    texts,
    keyCount: typeof keyCount === "number" ? keyCount : texts.size,
    exportedAt: typeof exportedAt === "string" && exportedAt ? exportedAt : "—",
  };
}

/** Whether the signed-in user's slot holds this phone's work: only he knows then what a file is to do. */
export const hasSlot = (): boolean => isInUse() && !!exchangeOf(accountId());

/**
 * Replaces all records by those of the file; the number of keys written. Throws with everything as it was. `lessened`
 * gets the keys whose pictures were given up for room.
 */
export function restoreBackup(backup: CheckedBackup, lessened = new Set<string>()): number {
  const file = textsOf(backup);
  // a phone in use wants these records back, also those that were deleted since; on a new phone the file is the older
  // state that the service brings up to date
  const user = isInUse() && (accountId() || stored().user);
  const ofFile = file.get(STATE);
  if (user) file.set(STATE, JSON.stringify({ user, users: { [user]: NONE_YET } }));
  else if (ofFile) file.set(STATE, JSON.stringify({ ...parsedObject(ofFile), ofFile: true }));
  const workshop = AppDB.get(EXCHANGED);
  // by the note of an exchange all that is not there yet would count as deleted: a new phone has none while it stores the
  // records, and one in use starts anew
  const first: [string, string] = user ? [STATE, file.get(STATE)!] : [RESTORED, JSON.stringify(TO_BE_NOTED)];
  const texts = new Map([first, ...file]);
  const notes = user ? [] : [EXCHANGED, STATE];
  const earlier = notes.map((key) => [key, storedText(key)] as const);
  for (const key of notes) {
    AppDB.remove(key);
    const note = texts.get(key);
    // stored again it comes last
    if (texts.delete(key)) texts.set(key, note!);
  }
  try {
    replaceStore(texts, isOwnKey, lessened);
  } catch (error) {
    for (const [key, text] of earlier) if (text !== null) setText(key, text);
    AppDB.invalidate();
    throw error;
  }
  if (!user) noteRestoredFile();
  noteRestored(workshop);
  return file.size;
}

/**
 * Brings what the phone lacks: its newer work, its deletions and its trash stay. Answers how many records went to the
 * trash, which the file's phone had deleted without sending it. Otherwise as `restoreBackup`.
 *
 * The phone as it was plays the slot, and the file's records play the phone. The usual exchange joins them.
 */
export function bringMissing(backup: CheckedBackup, lessened = new Set<string>()): number {
  const [file, phone] = [textsOf(backup), storedTexts()];
  // a workshop's books and a member's own never mix
  const areOtherBooks = !!guest() || file.has(GUEST);
  // what was unfinished on this phone then has been finished or given up since
  const isOwnFile = file.get("deviceUserId") === phone.get("deviceUserId");
  const staysOut = (key: string) =>
    key === STATE ||
    isSafeCopyKey(key) ||
    (areOtherBooks && isOfBooks(key)) ||
    (isOwnFile && UNFINISHED.includes(key));
  // these are joined record by record, by the rule of the exchange
  const ofSlot = new Set([...BACKUP_KEYS, "categories", ...recordKeys()]);
  const isDamaged = (key: string) => formOf(key as Key) === "list" && AppDB.isDamaged(key);
  const damaged = [...ofSlot].filter((key) => file.has(key) && !staysOut(key) && isDamaged(key));
  const before = phoneBefore();
  const deleted = renewDeleted(file);
  const { users } = parsedObject(file.get(STATE) ?? "");
  const ofFile = isObject(users) ? own(users, before.user) : undefined;

  const join = () => {
    AppDB.putText(RESTORED, JSON.stringify(TO_BE_NOTED));
    for (const [key, text] of file) {
      if (staysOut(key)) continue;
      const present = phone.get(key);
      AppDB.putText(key, present === undefined || ofSlot.has(key) ? text : withMissing(key, present, text));
    }
    noteRestoredFile();
    return joinFile(before, isObject(ofFile) && isObject(ofFile.keys) ? (ofFile as never) : undefined);
  };
  let isJoined = false;
  try {
    if (damaged.length) removeDamaged(before, damaged);
    isJoined = AppDB.atomically(join, "", lessened);
  } finally {
    if (!isJoined) for (const key of damaged) setText(key, phone.get(key)!);
    AppDB.invalidate();
  }
  if (!isJoined) throw new Error(NO_ROOM);
  settleExchange();
  return deleted.filter(({ id }) => trashEntry(id)).length;
}

/** What the file has in its trash and the phone among its records gets a whole day there: it may be wanted after all. */
function renewDeleted(file: Map<string, string>): TrashEntry[] {
  const text = file.get("appTrash") ?? "";
  const entries: unknown = isJson(text) && JSON.parse(text);
  if (!Array.isArray(entries)) return [];
  const deleted = (entries as TrashEntry[]).filter((entry) => isObject(entry) && isBack(entry));
  for (const entry of deleted) entry.expiresAt = Date.now() + TTL_MS;
  file.set("appTrash", JSON.stringify(entries));
  return deleted;
}

/** What every phone holds before its user has chosen anything. */
const UNCHOSEN = { dashTheme: "pro", dashProDay: "0" };

/** The phone's text of any other key, with the records and entries that only the file's has. */
function withMissing(key: string, text: string, ofFile: string): string {
  // what he wrote before he had an account is known as his by it
  if (key === "deviceUserId" || text === own(UNCHOSEN, key)) return ofFile;
  if (ofFile === text || !/^[[{]/.test(ofFile) || !isJson(ofFile)) return text;
  // damaged
  if (!isJson(text)) return ofFile;
  const [mine, others] = [JSON.parse(text), JSON.parse(ofFile)];
  if (Array.isArray(mine) && Array.isArray(others)) {
    const ids = new Set(mine.map((row) => row?.id));
    return mine.length
      ? JSON.stringify([...mine, ...others.filter((row) => row?.id && !ids.has(row.id))])
      : ofFile;
  }
  // of the books it would be one thing, as a draft is
  const areEntries = [mine, others].every((one) => isObject(one) && !Array.isArray(one)) && !isOfBooks(key);
  return areEntries ? JSON.stringify({ ...others, ...mine }) : text;
}

/** A session is only ever sent to the server that it came from. */
const staysOnDevice = (key: string): boolean =>
  SESSION_KEYS.includes(key) ||
  (SERVER_KEYS.includes(key) && SESSION_KEYS.some((one) => localStorage.getItem(one)));

const isOwnKey = (key: string): boolean => key === HISTORY_KEY || staysOnDevice(key);

const textsOf = ({ texts }: CheckedBackup) => new Map([...texts].filter(([key]) => !staysOnDevice(key)));
