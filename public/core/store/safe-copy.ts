/**
 * The web view brings its key-value store to the disk late, and a page can end between two writes. So every step
 * leaves what it changed in the object database as well, durably, and nobody waits for that. When the application
 * starts, what the store has lost or holds only half comes back from there.
 *
 * Two small texts in the key-value store say how the two stand to each other:
 * - SAVED: the number of the last finished step, and the keys that are still on their way to the copy;
 * - STEP: while a step runs, its number and the keys it has touched so far.
 * Both keep one length, so that even a full store takes them.
 */

const SAVED = "pelmaro_saved";
const STEP = "pelmaro_step";
const LENGTH = 400;
/** In place of a list of keys: any of them. */
const ALL = "*";

const DATABASE = "pelmaro_safe_v1";
const TEXTS = "texts";
/** The entry that holds the number of the newest step in the copy; no stored key is empty. */
const NEWEST = "";
/** A database that does not answer must not keep the application from starting. */
const PATIENCE_MS = 3000;

interface Copy {
  /** Null for a key that was removed. */
  text: string | null;
  step: number;
  /** Of `NEWEST`: the last step that copied the whole store; keys without an entry did not exist then. */
  whole?: number;
}

/** These two belong to this device and this copy: no backup carries or replaces them. */
export const isSafeCopyKey = (key: string): boolean => key === SAVED || key === STEP;

let database: Promise<IDBDatabase | null> | undefined;
let ready: IDBDatabase | null = null;
/** Steps are counted from the start of the page on, also while the database is still being opened. */
let counts = false;
let whole = 0;
let flushing: ReturnType<typeof setTimeout> | undefined;
/** Keys whose newest text is not in the copy yet. */
const waiting = new Set<string>();
/** The page has started without an answer of the copy. */
let wentOn = false;
let closedSteps = 0;
/** Keys of the running step. */
const touched = new Set<string>();

interface Mark {
  step: number;
  keys: string[];
}

function readMark(name: string): Mark {
  const [step, keys] = (localStorage.getItem(name) ?? "").trim().split(" ");
  return { step: Number(step) || 0, keys: keys ? keys.split(",") : [] };
}

function writeMark(name: string, step: number, keys: Iterable<string>): void {
  const list = [...keys].join(",");
  const text = `${step} ${list}`.trimEnd();
  try {
    localStorage.setItem(name, (text.length > LENGTH ? `${step} ${ALL}` : text).padEnd(LENGTH));
  } catch {
    // a store without room for it works on without this protection
  }
}

/** A key is about to change. */
export function touchKey(key: string): void {
  if (!counts || isSafeCopyKey(key) || touched.has(key)) return;
  touched.add(key);
  writeMark(STEP, readMark(SAVED).step + 1, touched);
}

/** The running step is over: all that it touched stands as it should. */
export function closeStep(): void {
  if (!touched.size) return;
  for (const key of touched) waiting.add(key);
  touched.clear();
  closedSteps++;
  const saved = readMark(SAVED);
  writeMark(SAVED, saved.step + 1, new Set([...saved.keys, ...waiting]));
  clearTimeout(flushing);
  flushing = setTimeout(() => copyWaiting(false));
}

/** The whole store is about to be replaced. */
export const touchEverything = (): void => touchKey(ALL);

/** The copy that is being written key by key; null while none is. */
let running: { transaction: IDBTransaction; keys: Set<string> } | null = null;

/** `atOnce` for a page that may be gone a moment later; else each long text has a moment of its own. */
function copyWaiting(atOnce = true): void {
  clearTimeout(flushing);
  if (running) {
    for (const key of running.keys) waiting.add(key);
    running.transaction.abort();
    running = null;
  }
  if (!ready || !waiting.size) return;
  const { step } = readMark(SAVED);
  const wanted = new Set(waiting);
  const isWhole = wanted.has(ALL);
  const keys = (isWhole ? storedKeys() : [...wanted]).filter((key) => !isSafeCopyKey(key));
  waiting.clear();
  try {
    const transaction = ready.transaction(TEXTS, "readwrite", { durability: "strict" });
    const copy = { transaction, keys: wanted };
    running = copy;
    const texts = transaction.objectStore(TEXTS);
    if (isWhole) {
      texts.clear();
      whole = step;
    }
    const putNext = (): void => {
      // a step that has ended since would come in half
      if (running !== copy) return;
      if (readMark(SAVED).step !== step) {
        copyWaiting(atOnce);
        return;
      }
      const key = keys.pop();
      if (key === undefined) {
        texts.put({ text: null, step, whole } satisfies Copy, NEWEST);
        running = null;
        // the page may be gone before it could hear that the writes went well
        transaction.commit?.();
        return;
      }
      const put = texts.put({ text: localStorage.getItem(key), step } satisfies Copy, key);
      if (atOnce) putNext();
      else put.onsuccess = putNext;
    };
    putNext();
    transaction.oncomplete = () => {
      const saved = readMark(SAVED);
      if (saved.step === step && saved.keys.length) writeMark(SAVED, step, waiting);
    };
    transaction.onabort = () => transaction.error && console.warn("[safe copy]", transaction.error);
  } catch (error) {
    console.warn("[safe copy]", error);
  }
}

const storedKeys = (): string[] =>
  Array.from({ length: localStorage.length }, (_, i) => localStorage.key(i)).filter((key) => key !== null);

/**
 * Opens the copy and puts back what the store has lost. Only the first page of a run and one that follows a broken
 * step have to wait for the answer; null for all others.
 */
export function startSafeCopy(): Promise<void> | null {
  if (typeof indexedDB === "undefined") return null;
  addEventListener("pagehide", () => copyWaiting());
  document.addEventListener("visibilitychange", () => document.hidden && copyWaiting());
  counts = true;
  const opened = open().then((found) => {
    ready = found;
    counts = !!found;
    return found;
  });
  const broken = readMark(STEP).step > readMark(SAVED).step;
  if (!broken && !isFirstPage()) {
    void opened.then(catchUp);
    return null;
  }
  const patience = new Promise<void>((resolve) => setTimeout(resolve, PATIENCE_MS)).then(() => {
    wentOn = true;
  });
  const compared = opened.then(async (found) => {
    const before = readMark(SAVED).step;
    // what was changed since then holds
    if (wentOn && closedSteps) return catchUp(found);
    await compare(found);
    if (wentOn && readMark(SAVED).step !== before) location.reload();
  });
  return Promise.race([compared, patience]).catch((error) => console.warn("[safe copy]", error));
}

/** False for a page that another of the same run has opened. */
function isFirstPage(): boolean {
  const [entry] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  const own = document.referrer.startsWith(`${location.origin}/`);
  // the start page leaves before it could look
  return !own || entry?.type !== "navigate" || /\/(index\.html)?(\?.*)?$/.test(document.referrer);
}

function open(): Promise<IDBDatabase | null> {
  database ??= new Promise((resolve) => {
    try {
      const request = indexedDB.open(DATABASE, 1);
      request.onupgradeneeded = () => request.result.createObjectStore(TEXTS);
      request.onsuccess = () => {
        request.result.onversionchange = () => request.result.close();
        resolve(request.result);
      };
      request.onerror = () => resolve(null);
      request.onblocked = () => resolve(null);
    } catch {
      resolve(null);
    }
  });
  return database;
}

const answer = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

const texts = (from: IDBDatabase) => from.transaction(TEXTS, "readonly").objectStore(TEXTS);

/** What an earlier page, or this one while it started, had no time to copy. */
function catchUp(found: IDBDatabase | null): void {
  for (const key of readMark(SAVED).keys) waiting.add(key);
  if (found && waiting.size) flushing = setTimeout(() => copyWaiting(false), 500);
}

async function compare(found: IDBDatabase | null): Promise<void> {
  if (!found) return;
  const newest: Copy | undefined = await answer(texts(found).get(NEWEST));
  whole = newest?.whole ?? 0;
  const [saved, running] = [readMark(SAVED), readMark(STEP)];
  if (newest && newest.step > saved.step) {
    await putBack(
      found,
      (copy) => copy.step > saved.step,
      () => whole > saved.step,
    );
    writeMark(SAVED, newest.step, []);
  } else if (newest && running.step > saved.step) {
    // a key whose last change is not in the copy yet stays as it is
    const isNamed = ({ keys }: Mark, key: string) => keys.includes(ALL) || keys.includes(key);
    const isBroken = (key: string) => isNamed(running, key) && !isNamed(saved, key);
    await putBack(found, (_, key) => isBroken(key), isBroken);
  }
  if (running.step) writeMark(STEP, 0, []);
  // a copy that lacks steps without knowing of which keys is made anew
  if (!newest || (newest.step < saved.step && !saved.keys.length)) waiting.add(ALL);
  catchUp(found);
}

/** Gives keys the text that the copy has of them, and removes those that are `gone` when the copy has none. */
async function putBack(
  found: IDBDatabase,
  wanted: (copy: Copy, key: string) => boolean,
  gone: (key: string) => boolean,
): Promise<void> {
  const store = texts(found);
  const [keys, copies] = await Promise.all([
    answer(store.getAllKeys()) as Promise<string[]>,
    answer(store.getAll()) as Promise<Copy[]>,
  ]);
  const known = new Set(keys);
  const lost = storedKeys().filter((key) => !known.has(key) && !isSafeCopyKey(key) && gone(key));
  const changed = keys.flatMap((key, i) =>
    key !== NEWEST && wanted(copies[i]!, key) ? [[key, copies[i]!.text] as const] : [],
  );
  restoreTexts([...lost.map((key) => [key, null] as const), ...changed]);
}

/**
 * Writes texts that once fitted together, in their order, but those that grow last: there they find their room. Answers
 * the keys that were refused all the same.
 */
export function restoreTexts(changed: readonly (readonly [key: string, text: string | null])[]): string[] {
  const grows = ([key, text]: readonly [string, string | null]) =>
    Number((text?.length ?? 0) > (localStorage.getItem(key)?.length ?? 0));
  const refused: string[] = [];
  for (const [key, text] of [...changed].sort((a, b) => grows(a) - grows(b))) {
    try {
      if (text === null) localStorage.removeItem(key);
      else localStorage.setItem(key, text);
    } catch {
      refused.push(key);
    }
  }
  return refused;
}

/** The copy's text of a key; null when there is none. Ask before the key is written again. */
export async function safeText(key: string): Promise<string | null> {
  try {
    const found = await open();
    if (!found) return null;
    const copy: Copy | undefined = await answer(texts(found).get(key));
    return copy?.text ?? null;
  } catch {
    return null;
  }
}
