import type { Json } from "../common/json.ts";
import { publish, published } from "../common/publish.ts";
import { makeRoom, slimRecords } from "./free-space.ts";
import { closeStep, restoreTexts, safeText, touchKey } from "./safe-copy.ts";
import { soundRecords } from "./sound-records.ts";
import type { ListKey, RecordKey, Stored, StoredLists, StoredValues, ValueKey } from "./stored-keys.ts";

/**
 * The one door to the stored records. Each key of the phone's key-value store holds one JSON document; it is
 * parsed once per page and handed out by reference, written at once, and never lost to a full store or to a
 * text that cannot be read.
 */

interface CacheEntry {
  value: unknown;
  rawLen: number;
}

export interface Index<T> {
  byId: Map<string, T>;
  byField: Map<string, T[]>;
  length: number;
}

type Listener = (key: string) => void;

export const DEBOUNCE_MS = 40;
/** Texts that could not be read are kept under this prefix followed by their key. */
export const DAMAGED_PREFIX = "pelmaro_damaged_";
const SLIM_KEYS = ["payments", "ledger", "jobs", "savedInvoices"];

const cache = new Map<string, CacheEntry>();
const indexes = new Map<string, Index<Json>>();
const pending = new Map<string, { timer: ReturnType<typeof setTimeout>; value: unknown }>();
const listeners: Listener[] = [];
/** Keys whose stored text was found unreadable and is still in place. */
const damaged = new Set<string>();
/** Texts as they were before the running all-or-nothing step; null while none runs. */
let undo: Map<string, string | null> | null = null;
/** Keys of the running step whose last write failed: with one left at its end the step is off. */
const failed = new Set<string>();
/** The user has been told so; the writes after it fail silently. */
let stepTold = false;

const say = (text: string) => {
  if (typeof alert === "function") alert(text);
};

function read(key: string): { raw: string | null; failed: boolean } {
  try {
    return { raw: localStorage.getItem(key), failed: false };
  } catch {
    return { raw: null, failed: true };
  }
}

/** The value of any key, as for a backup; what is known of a key is told by `get` and `list`. */
function anyValue(key: string, fallback: unknown = null): unknown {
  const cached = cache.get(key);
  if (cached) return cached.value;
  const waiting = pending.get(key);
  if (waiting) {
    cache.set(key, { value: waiting.value, rawLen: 0 });
    return waiting.value;
  }
  const { raw, failed } = read(key);
  if (failed) return fallback;
  let value: unknown = fallback;
  damaged.delete(key);
  if (raw) {
    try {
      value = soundRecords(key, JSON.parse(raw));
    } catch {
      damaged.add(key);
      void mend(key, raw);
    }
  }
  cache.set(key, { value, rawLen: raw?.length ?? 0 });
  return value;
}

function get<K extends ValueKey>(key: K): StoredValues[K] | null;
function get<K extends ValueKey>(key: K, fallback: StoredValues[K]): StoredValues[K];
function get(key: string, fallback: unknown = null): unknown {
  return anyValue(key, fallback);
}

/** The records of an array key. Anything else stored there counts as unreadable: it may hold records, but not as ours. */
function anyList(key: string): unknown[] {
  const value = anyValue(key, []);
  if (Array.isArray(value)) return value;
  if (value) damaged.add(key);
  return [];
}

const list = <K extends ListKey>(key: K): StoredLists[K][] => anyList(key) as StoredLists[K][];

/** True while the stored text of the key itself cannot be read. */
function isDamaged(key: string): boolean {
  anyList(key);
  return damaged.has(key);
}

/** True while the key's text, or an earlier one kept aside, could not be read: its records are not all there. */
function unreadable(key: string): boolean {
  anyList(key);
  return damaged.has(key) || read(DAMAGED_PREFIX + key).raw !== null;
}

/** The keys that were met unreadable, here or by an earlier page. */
function lostKeys(): string[] {
  const aside = Object.keys(localStorage).filter((key) => key.startsWith(DAMAGED_PREFIX));
  return [...damaged, ...aside.map((key) => key.slice(DAMAGED_PREFIX.length).replace(/_\d+$/, ""))];
}

/** Keeps a text that cannot be read as this kind of value under a key of its own, before the first write over it. */
function keepDamagedText(key: string, value: unknown): boolean {
  if (!cache.has(key)) {
    if (Array.isArray(value)) anyList(key);
    else anyValue(key);
    cache.delete(key);
  }
  if (!damaged.has(key)) return true;
  const { raw } = read(key);
  if (!raw) return true;
  let place = DAMAGED_PREFIX + key;
  for (let n = 2; read(place).raw !== null; n++) place = `${DAMAGED_PREFIX}${key}_${n}`;
  // a refused step takes the copy away again, else each would leave one more
  undo?.set(place, null);
  if (!store(place, raw) && !freeSpaceFor(place, raw)) return false;
  damaged.delete(key);
  return true;
}

/** A text that cannot be read is replaced by the safe copy's, as soon as that answers. */
async function mend(key: string, bad: string): Promise<void> {
  const text = await safeText(key);
  if (!text || text === bad || !isJson(text)) return;
  const aside = Object.keys(localStorage).filter(
    (name) => name.startsWith(DAMAGED_PREFIX + key) && read(name).raw === bad,
  );
  for (const name of [key, ...aside]) touchKey(name);
  restoreTexts([[key, text], ...aside.map((name) => [name, null] as const)]);
  closeStep();
  damaged.delete(key);
  softRefreshUI();
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

function store(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}

/** Gives up pictures for room; answers the number of characters cleared. */
const freeSpace = (enough?: () => boolean): number =>
  makeRoom((key) => {
    invalidate(key);
    touchKey(key);
  }, enough);

/** Gives up no more than this text needs; false when even all is not enough. */
function freeSpaceFor(key: string, text: string): boolean {
  let fits = false;
  freeSpace(() => (fits = store(key, text)));
  return fits;
}

function forgetIndexes(key: string): void {
  for (const name of indexes.keys()) if (name.startsWith(`${key}::`)) indexes.delete(name);
}

function notify(key: string): void {
  for (const listener of listeners) {
    try {
      listener(key);
    } catch {
      // one listener's fault is not the writer's
    }
  }
}

function stored(key: string, value: unknown, rawLen: number): true {
  cache.set(key, { value, rawLen });
  failed.delete(key);
  forgetIndexes(key);
  cancelPending(key);
  if (!undo) closeStep();
  notify(key);
  return true;
}

function cancelPending(key: string): void {
  clearTimeout(pending.get(key)?.timer);
  pending.delete(key);
}

function write(key: string, value: unknown, quiet: boolean, mayMakeRoom = true): boolean {
  let text: string | undefined;
  try {
    text = JSON.stringify(value);
  } catch {
    // reported below
  }
  if (text === undefined) {
    console.error("[AppDB] stringify failed", key);
    failed.add(key);
    return false;
  }
  const { raw } = read(key);
  if (raw === text && !damaged.has(key)) return stored(key, value, text.length);
  if (undo && !undo.has(key)) undo.set(key, raw);
  touchKey(key);
  if (keepDamagedText(key, value)) {
    if (store(key, text) || (mayMakeRoom && freeSpaceFor(key, text))) return stored(key, value, text.length);
    if (mayMakeRoom && SLIM_KEYS.includes(key)) {
      const slim = slimRecords(JSON.parse(text));
      const slimText = JSON.stringify(slim);
      if (store(key, slimText)) {
        stored(key, slim, slimText.length);
        if (!published("__pelmaroQuotaSoftWarned")) {
          publish("__pelmaroQuotaSoftWarned", true);
          say(
            "واریزی/داده ذخیره شد.\n\nفضای حافظه کم بود؛ بعضی عکسهای مدرک قدیمی حذف شدند تا جا باز شود.\nبرای جلوگیری: از بخش پشتیبانگیری بکآپ بگیرید.",
          );
        }
        return true;
      }
    }
  }
  console.warn("[AppDB] quota/set failed", key);
  if (!quiet && !(undo && stepTold)) {
    stepTold = true;
    say(
      "ذخیره کامل نشد — حافظه دستگاه پر است.\nبکآپ بگیرید و چند عکس قدیمی را حذف کنید، بعد دوباره تلاش کنید.",
    );
  }
  failed.add(key);
  if (!undo) closeStep();
  return false;
}

const setSync = <K extends ListKey | ValueKey>(key: K, value: Stored<K>): boolean => write(key, value, false);

/** As `setSync`, without its failure alert: for callers with a message of their own. */
const setQuiet = <K extends ListKey | ValueKey>(key: K, value: Stored<K>): boolean => write(key, value, true);

/** As `setQuiet`, but gives up nothing of the user's for room: for what others send, and files that may be too large. */
const setIfFits = <K extends ListKey | ValueKey>(key: K, value: Stored<K>): boolean =>
  write(key, value, true, false);

/** As `setQuiet`, for a key and a value of any kind: backups, the trash, other devices' records. */
const setAny = (key: string, value: unknown): boolean => write(key, value, true);

/** As `setIfFits`, for a key and a value of any kind. */
const setAnyIfFits = (key: string, value: unknown): boolean => write(key, value, true, false);

/**
 * Runs a step that writes several keys, all or nothing: when it answers false or null, throws, or a key could not
 * be written, every key it wrote gets its former text back and the page's copies are dropped, changes made in place
 * included. After a failed write the answer is false for a step that answers true or false, else null.
 */
function atomically(step: () => boolean): boolean;
function atomically<T>(step: () => T): T | null;
function atomically<T>(step: () => T): T | false | null {
  if (undo) return step();
  undo = new Map();
  stepTold = false;
  failed.clear();
  let result: T | false | null;
  try {
    result = step();
    if (failed.size) result = typeof result === "boolean" ? false : null;
    if (result === false || result === null) putBack(undo);
  } catch (error) {
    putBack(undo);
    throw error;
  } finally {
    undo = null;
    closeStep();
  }
  return result;
}

function putBack(before: Map<string, string | null>): void {
  // what a refused write left as it was is not touched: a store that takes nothing at all would not take it back
  const changed = [...before].filter(([key, text]) => read(key).raw !== text);
  const refused = restoreTexts(changed);
  if (refused.length) {
    freeSpace();
    const lost = restoreTexts(changed.filter(([key]) => refused.includes(key)));
    if (lost.length) console.error("[AppDB] not put back", lost);
  }
  invalidate();
  for (const key of before.keys()) notify(key);
}

function set<K extends ListKey | ValueKey>(key: K, value: Stored<K>): true {
  cache.set(key, { value, rawLen: cache.get(key)?.rawLen ?? 0 });
  forgetIndexes(key);
  cancelPending(key);
  const timer = setTimeout(() => {
    pending.delete(key);
    write(key, value, false);
  }, DEBOUNCE_MS);
  pending.set(key, { timer, value });
  return true;
}

function flush(key?: string): boolean {
  if (key === undefined) {
    for (const waiting of [...pending.keys()]) flush(waiting);
    return true;
  }
  const waiting = pending.get(key);
  cancelPending(key);
  if (waiting) return write(key, waiting.value, false);
  const cached = cache.get(key);
  return cached ? write(key, cached.value, false) : true;
}

/** Forgets the delayed writes: before a restore or a logout replaces what they belong to. */
function dropPending(): void {
  for (const key of [...pending.keys()]) cancelPending(key);
}

function remove(key: string): void {
  cancelPending(key);
  if (undo && !undo.has(key)) undo.set(key, read(key).raw);
  touchKey(key);
  invalidate(key);
  try {
    localStorage.removeItem(key);
  } catch {
    // nothing to remove
  }
  if (!undo) closeStep();
  notify(key);
}

function invalidate(key?: string): void {
  if (key === undefined) {
    cache.clear();
    indexes.clear();
  } else {
    cache.delete(key);
    forgetIndexes(key);
  }
}

function indexArray<K extends ListKey>(key: K, idField = "id", groupField = ""): Index<StoredLists[K]> {
  const name = `${key}::${idField}::${groupField}`;
  const known = indexes.get(name);
  if (known) return known as unknown as Index<StoredLists[K]>;
  const records = anyList(key) as (Json | null)[];
  const index: Index<Json> = { byId: new Map(), byField: new Map(), length: records.length };
  for (const record of records) {
    if (!record) continue;
    const id = record[idField];
    if (id != null) index.byId.set(String(id), record);
    const group = groupField ? record[groupField] : null;
    if (group == null) continue;
    const members = index.byField.get(String(group));
    if (members) members.push(record);
    else index.byField.set(String(group), [record]);
  }
  indexes.set(name, index);
  return index as unknown as Index<StoredLists[K]>;
}

function byCustomer<K extends ListKey>(key: K, customerId: unknown): StoredLists[K][] {
  if (customerId == null || customerId === "") return [];
  return indexArray(key, "id", "customerId").byField.get(String(customerId)) ?? [];
}

/** The one answer to "which record has this id": reading, `change` and `drop` go by it. */
function findById<K extends ListKey>(key: K, id: unknown): StoredLists[K] | null {
  return id == null ? null : (indexArray(key).byId.get(String(id)) ?? null);
}

/**
 * Stores a record with some fields changed, quietly; answers it, or null when there is none of this id or the store
 * refused.
 */
function change<K extends RecordKey>(
  key: K,
  id: unknown,
  part: Partial<StoredLists[K]>,
): StoredLists[K] | null {
  const old = findById(key, id);
  if (!old) return null;
  const record: StoredLists[K] = { ...old, ...part };
  const records = list(key).map((one) => (one === old ? record : one));
  return write(key, records, true) ? record : null;
}

/** Takes a record out of its list, quietly; false when the store refused. */
function drop(key: RecordKey, id: unknown): boolean {
  const old = findById(key, id);
  return (
    !old ||
    write(
      key,
      anyList(key).filter((one) => one !== old),
      true,
    )
  );
}

function storageSizeKB(): number {
  let size = 0;
  try {
    for (let i = 0; i < localStorage.length; i++) {
      const key = localStorage.key(i) ?? "";
      size += key.length + (localStorage.getItem(key)?.length ?? 0);
    }
  } catch {
    // what was summed so far
  }
  return Math.round(size / 1024);
}

const stats = () => ({
  cachedKeys: cache.size,
  pendingWrites: pending.size,
  indexKeys: indexes.size,
  storageKB: storageSizeKB(),
});

function softRefreshUI(): boolean {
  invalidate();
  try {
    const assets = published<{ softRefresh(reason: string): boolean }>("AppCache");
    if (assets) return assets.softRefresh("AppDB");
  } catch {
    // the page's own redraw is left
  }
  const redraw = published<() => void>("renderAll") ?? published<() => void>("render");
  try {
    redraw?.();
    return !!redraw;
  } catch {
    return false;
  }
}

/** Another open page has written a key, or, without one, emptied the store: a write must not bring the old back. */
function followOther(key: string | null): void {
  if (key === null) {
    dropPending();
    invalidate();
  } else invalidate(key);
}

/** Binds the page events: other code's direct writes, and the page being hidden or left. */
export function startStore(): void {
  window.addEventListener("pelmaro-data-changed", () => {
    invalidate();
    try {
      published<{ softRefresh(reason: string): boolean }>("AppCache")?.softRefresh("data-changed");
    } catch {
      // the next draw reads the new records
    }
  });
  const flushAll = () => void flush();
  window.addEventListener("beforeunload", flushAll);
  window.addEventListener("pagehide", flushAll);
  document.addEventListener("visibilitychange", () => document.hidden && flushAll());
  window.addEventListener("storage", ({ key }) => followOther(key));
  // a page restored from the back-forward cache holds old arrays, and would write them back
  window.addEventListener("pageshow", (event) => event.persisted && location.reload());
}

export const AppDB = {
  get,
  list,
  anyValue,
  anyList,
  setSync,
  setQuiet,
  setIfFits,
  setAny,
  setAnyIfFits,
  set,
  flush,
  dropPending,
  atomically,
  remove,
  invalidate,
  isDamaged,
  unreadable,
  lostKeys,
  indexArray,
  byCustomer,
  findById,
  change,
  drop,
  storageSizeKB,
  stats,
  onChange: (listener: Listener) => void (typeof listener === "function" && listeners.push(listener)),
  freeSpace: () => freeSpace(),
  softRefreshUI,
};

publish("AppDB", AppDB);
