import { isJson, type Json } from "../../common/json.ts";
import { publish, published } from "../../common/publish.ts";
import { giveUpAll, type Kind, storeTexts, type Texts, type Worth } from "./free-space.ts";
import { storeSize } from "./others-texts.ts";
import { closeStep, restoreTexts, safeText, touchKey } from "./safe-copy.ts";
import { soundRecords } from "./sound-records.ts";
import {
  isWorthPictures,
  type ListKey,
  type RecordKey,
  type Stored,
  type StoredLists,
  type StoredValues,
  type ValueKey,
} from "./stored-keys.ts";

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
/** Searching for more takes longer than writing the whole list. */
const MOST_EDITS = 12;

const cache = new Map<string, CacheEntry>();
const indexes = new Map<string, Index<Json>>();
const pending = new Map<string, { timer: ReturnType<typeof setTimeout>; value: unknown }>();
const listeners: Listener[] = [];
/** Keys whose stored text was found unreadable and is still in place. */
const damaged = new Set<string>();
/** What the running all-or-nothing step has written so far, by key; null while none runs. */
let step: Map<string, Write> | null = null;

/**
 * How a list differs from its stored text, where that is known record by record: the text that a changed record had,
 * null for one added at the end. A long list is then not turned into text anew.
 */
export type Edits = Map<object, string | null>;

export interface PutOptions<T = never> {
  /** What the user reads when the store refuses, in place of the usual words; nothing for an empty text. */
  refused?: string;
  /** Give up no picture for it, whatever its key is worth: for what other phones send. It holds for the whole step. */
  keepPictures?: boolean;
  /** Others wrote it: it gets what room there is. It holds for the whole step. */
  isOthers?: boolean;
  /** Stored in its place where it does not fit as it is. */
  smaller?: T;
  edits?: Edits;
}

interface Write extends PutOptions<unknown> {
  /** Undefined for a key that is removed. */
  value?: unknown;
  /** In the place of a value: stored as it is. */
  text?: string;
}

const REFUSED =
  "ذخیره کامل نشد — حافظه دستگاه پر است.\nبکآپ بگیرید و چند عکس قدیمی را حذف کنید، بعد دوباره تلاش کنید.";

const QUIET: PutOptions = { refused: "" };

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
  const written = step?.get(key);
  const waiting = written ? { value: storedLater(key, written) } : pending.get(key);
  if (waiting) {
    const value = waiting.value === undefined ? fallback : waiting.value;
    cache.set(key, { value, rawLen: 0 });
    return value;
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

/** What every later page will read once the running step is stored. */
function storedLater(key: string, written: Write): unknown {
  try {
    return soundRecords(key, JSON.parse(textOf(key, written) ?? ""));
  } catch {
    return undefined;
  }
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
  const keys = Array.from({ length: localStorage.length }, (_, i) => localStorage.key(i) ?? "");
  const aside = keys.filter((key) => key.startsWith(DAMAGED_PREFIX));
  return [...damaged, ...aside.map((key) => key.slice(DAMAGED_PREFIX.length).replace(/_\d+$/, ""))];
}

/** Where to keep a text that cannot be read as this kind of value, before the first write over it. */
function placeForDamaged(key: string, value: unknown): string | null {
  if (!cache.has(key)) {
    if (Array.isArray(value)) anyList(key);
    else anyValue(key);
    cache.delete(key);
  }
  if (!damaged.has(key) || !read(key).raw) return null;
  let place = DAMAGED_PREFIX + key;
  for (let n = 2; read(place).raw !== null; n++) place = `${DAMAGED_PREFIX}${key}_${n}`;
  return place;
}

/** A text that cannot be read is replaced by the safe copy's, as soon as that answers. */
async function mend(key: string, bad: string): Promise<void> {
  const text = await safeText(key);
  if (!text || text === bad || !isJson(text)) return;
  const aside = Object.keys(localStorage).filter(
    (name) => name.startsWith(DAMAGED_PREFIX + key) && read(name).raw === bad,
  );
  // a restore has put another list in its place
  if (!aside.length && read(key).raw !== bad) return;
  for (const name of [key, ...aside]) touchKey(name);
  restoreTexts([[key, text], ...aside.map((name) => [name, null] as const)]);
  closeStep();
  damaged.delete(key);
  softRefreshUI();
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

function cancelPending(key: string): void {
  clearTimeout(pending.get(key)?.timer);
  pending.delete(key);
}

function write(key: string, value: unknown, options?: PutOptions<unknown>): boolean {
  const entry: Write = { ...options, value };
  if (!step) {
    const done = commit(new Map([[key, entry]]));
    if (done) announce(key);
    return done;
  }
  const earlier = step.get(key);
  if (earlier) {
    if (entry.refused === "") entry.refused = earlier.refused;
    entry.keepPictures ||= earlier.keepPictures;
    entry.isOthers ||= earlier.isOthers;
    // what a record was before the step is known from its first change
    entry.edits = joined(earlier.edits, entry.edits);
  }
  step.set(key, entry);
  keep(key, value);
  announce(key);
  return true;
}

function joined(earlier?: Edits, later?: Edits): Edits | undefined {
  if (!earlier || !later) return undefined;
  return new Map([...earlier, ...[...later].filter(([record]) => !earlier.has(record))]);
}

function keep(key: string, value: unknown, rawLen = 0): void {
  if (value === undefined) cache.delete(key);
  else cache.set(key, { value, rawLen });
}

/** Once for each write: those of a step are known before it ends. */
function announce(key: string): void {
  forgetIndexes(key);
  cancelPending(key);
  notify(key);
}

/** Stores all of these or none. Each value is turned into text once, and a text that stands there already is left. */
function commit(writes: ReadonlyMap<string, Write>, words?: string, givenUp?: Set<string>): boolean {
  const texts = new Map<string, string | null>();
  for (const [key, entry] of writes) {
    const { raw } = read(key);
    const text = editedText(raw, entry) ?? textOf(key, entry);
    if (text === undefined) return refuse(writes, words);
    if (raw !== text || damaged.has(key)) {
      // a file's text is put there in its place on purpose, as a removal is
      const place = entry.value === undefined ? null : placeForDamaged(key, entry.value);
      if (place) texts.set(place, raw);
      texts.set(key, text);
    } else keep(key, entry.value, text?.length);
  }
  const worth = givenUp ? "pictures" : worthOf(writes);
  const lesser = smaller(writes, texts);
  const lessened = (lesser && storeTexts(texts, "nothing")) ?? storeTexts(lesser ?? texts, worth);
  if (!lessened) {
    console.warn("[AppDB] quota/set failed", ...texts.keys());
    return refuse(writes, words);
  }
  closeStep();
  for (const [key, { value }] of writes) {
    if (!texts.has(key)) continue;
    damaged.delete(key);
    const text = texts.get(key);
    // something of it may have gone, and the page's copy would bring that back
    if (text === read(key).raw) keep(key, value, text?.length);
    else forgetChanged(key);
  }
  for (const key of lessened.keys()) if (!writes.has(key)) forgetChanged(key);
  if (!givenUp) tellOfPictures(lessened);
  else for (const [key, kind] of lessened) if (kind !== "others") givenUp.add(key);
  return true;
}

function worthOf(writes: ReadonlyMap<string, Write>): Worth {
  const entries = [...writes.values()];
  if (entries.some(({ isOthers }) => isOthers)) return "nothing";
  if (entries.some(({ keepPictures }) => keepPictures)) return "others";
  return [...writes.keys()].some(isWorthPictures) ? "pictures" : "others";
}

/** The texts with what their writers would rather have stored than nothing; null where they named no such thing. */
function smaller(writes: ReadonlyMap<string, Write>, texts: Texts): Texts | null {
  const lesser = [...writes].filter(([key, entry]) => entry.smaller !== undefined && texts.has(key));
  return lesser.length
    ? new Map([...texts, ...lesser.map(([key, entry]) => [key, JSON.stringify(entry.smaller)] as const)])
    : null;
}

/** Gives up whatever can be spared; answers the number of characters. */
function freeSpace(): number {
  const { keys, freed } = giveUpAll();
  closeStep();
  for (const key of keys) forgetChanged(key);
  return freed;
}

/** The stored text is another one than the page knows. */
function forgetChanged(key: string): void {
  invalidate(key);
  notify(key);
}

function tellOfPictures(lessened: ReadonlyMap<string, Kind>): void {
  if (![...lessened.values()].includes("pictures") || published("__pelmaroQuotaSoftWarned")) return;
  publish("__pelmaroQuotaSoftWarned", true);
  say(
    "واریزی/داده ذخیره شد.\n\nفضای حافظه کم بود؛ بعضی عکسهای مدرک قدیمی حذف شدند تا جا باز شود.\nبرای جلوگیری: از بخش پشتیبانگیری بکآپ بگیرید.",
  );
}

/** The stored text with these records changed; null when they are not found in it just once. */
function editedText(raw: string | null, { edits }: Write): string | null {
  if (!edits || edits.size > MOST_EDITS || !raw?.startsWith("[{") || !raw.endsWith("}]")) return null;
  let text = raw;
  const added: string[] = [];
  for (const [record, old] of edits) {
    const now = JSON.stringify(record);
    if (old === null) {
      added.push(now);
      continue;
    }
    const place = text.indexOf(old);
    if (place < 0 || text.indexOf(old, place + 1) >= 0) return null;
    text = text.slice(0, place) + now + text.slice(place + old.length);
  }
  return added.length ? `${text.slice(0, -1)},${added.join()}]` : text;
}

function textOf(key: string, { text, value }: Write): string | null | undefined {
  if (text !== undefined) return text;
  if (value === undefined) return null;
  try {
    return JSON.stringify(value);
  } catch {
    console.error("[AppDB] stringify failed", key);
    return undefined;
  }
}

/** Drops the page's copies with all changes made in place, and tells the user. */
function refuse(writes: ReadonlyMap<string, Write>, words?: string): false {
  closeStep();
  forget(writes);
  // of several words the first of a writer's own
  const told = [...writes.values()].map(({ refused }) => refused).filter((text) => text !== "");
  const said = words ?? (told.length ? (told.find(Boolean) ?? REFUSED) : "");
  if (said) say(said);
  return false;
}

function forget(writes: ReadonlyMap<string, Write>): void {
  invalidate();
  for (const key of writes.keys()) notify(key);
}

/** Stores the value at once. False when it does not fit: then nothing has changed, and the user has been told. */
const put = <K extends ListKey | ValueKey>(
  key: K,
  value: Stored<K>,
  options?: PutOptions<Stored<K>>,
): boolean => write(key, value, options);

/** `put` for a key and a value of any kind: backups, the trash, other devices' records. */
const putAny = (key: string, value: unknown, options?: PutOptions<unknown>): boolean =>
  write(key, value, options);

/** Within a step: a file's text, as it is. */
function putText(key: string, text: string): void {
  step!.set(key, { text, refused: "" });
  cache.delete(key);
  announce(key);
}

/** Adds a record at the end of a list. */
const append = <K extends RecordKey>(key: K, record: StoredLists[K]): boolean =>
  put(key, [...list(key), record] as Stored<K>, { edits: new Map([[record as object, null]]) });

/**
 * Runs a step that writes several keys, all or nothing: they are stored when it ends. When it answers false or null,
 * throws, or the store refuses one of them, nothing is stored and the page's copies are dropped, changes made in place
 * included. After a refusal the answer is false for a step that answers true or false, else null; the user reads the
 * words given for it, or none for an empty text. With `lessened` old pictures make room for all that is written; it gets
 * the keys that they were taken from, and the caller tells of it.
 */
function atomically(work: () => boolean, refused?: string, lessened?: Set<string>): boolean;
function atomically<T>(work: () => T, refused?: string): T | null;
function atomically<T>(work: () => T, refused?: string, lessened?: Set<string>): T | false | null {
  if (step) return work();
  const writes = new Map<string, Write>();
  step = writes;
  let result: T | false | null;
  try {
    result = work();
  } catch (error) {
    forget(writes);
    throw error;
  } finally {
    step = null;
  }
  if (result === false || result === null) forget(writes);
  else if (!commit(writes, refused, lessened)) return typeof result === "boolean" ? false : null;
  return result;
}

/** The text of a key as it would be stored now, with what a running step has changed. */
function text(key: string): string | null {
  const own = step?.get(key);
  return own ? (textOf(key, own) ?? null) : read(key).raw;
}

function set<K extends ListKey | ValueKey>(key: K, value: Stored<K>): true {
  cache.set(key, { value, rawLen: cache.get(key)?.rawLen ?? 0 });
  forgetIndexes(key);
  cancelPending(key);
  const timer = setTimeout(() => {
    pending.delete(key);
    write(key, value);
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
  if (waiting) return write(key, waiting.value);
  const cached = cache.get(key);
  return cached ? write(key, cached.value) : true;
}

/** Forgets the delayed writes: before a restore or a logout replaces what they belong to. */
function dropPending(): void {
  for (const key of [...pending.keys()]) cancelPending(key);
}

function remove(key: string): void {
  write(key, undefined, QUIET);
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
  return write(key, records, QUIET) ? record : null;
}

/** Takes a record out of its list, quietly; false when the store refused. */
function drop(key: RecordKey, id: unknown): boolean {
  const old = findById(key, id);
  return (
    !old ||
    write(
      key,
      anyList(key).filter((one) => one !== old),
      QUIET,
    )
  );
}

const storageSizeKB = (): number => Math.round(storeSize() / 1024);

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
  put,
  putAny,
  putText,
  append,
  /** The name by which code outside the modules calls `put`. */
  setSync: put,
  set,
  flush,
  dropPending,
  atomically,
  text,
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
  freeSpace,
  softRefreshUI,
};

publish("AppDB", AppDB);
