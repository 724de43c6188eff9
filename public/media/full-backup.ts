import { joinFile } from "../core/exchange/slot/backup.ts";
import { filledPhone, noteRestoredFile, RESTORED } from "../core/exchange/slot/older-file.ts";
import { EXCHANGED, noteRestored } from "../core/exchange/workshop/team-state.ts";
import { AppDB } from "../core/store/db.ts";
import { replaceStore, storedTexts } from "../core/store/whole-store.ts";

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
/** What was last exchanged with the online service. */
const EXCHANGED_KEY = "pelmaro_online_exchange";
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

/**
 * Replaces all records by those of the file; the number of keys written. Throws with everything as it was. `lessened`
 * gets the keys whose pictures were given up for room.
 */
export function restoreBackup({ texts }: CheckedBackup, lessened = new Set<string>()): number {
  const own = [...SESSION_KEYS];
  // a session is only ever sent to the server that it came from
  if (SESSION_KEYS.some((key) => localStorage.getItem(key))) own.push(...SERVER_KEYS);
  const wanted = new Map([...texts].filter(([key]) => !own.includes(key)));
  // a phone in use wants these records back, also those that it has deleted since; on a new phone the file is the older
  // state that the service brings up to date
  const filled = filledPhone(texts);
  const isInUse = !!localStorage.getItem(EXCHANGED_KEY) && !filled;
  if (isInUse) wanted.delete(EXCHANGED_KEY);
  const workshop = AppDB.get(EXCHANGED);
  replaceStore(wanted, (key) => key === HISTORY_KEY || own.includes(key), lessened);
  if (!isInUse) noteRestoredFile();
  if (filled) joinFile(filled);
  else noteRestored(workshop);
  return wanted.size;
}
