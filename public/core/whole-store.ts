import { AppDB } from "./db.ts";
import { givesRoom, makeRoom } from "./free-space.ts";
import { closeStep, isSafeCopyKey, touchEverything } from "./safe-copy.ts";

/** The stored records as texts: for files that carry them exactly as they are stored. */

export function storedText(key: string): string | null {
  AppDB.flush();
  return localStorage.getItem(key);
}

/** Every key with its text, in the store's own order. A key that cannot be read throws: half a copy is none. */
export function storedTexts(): Map<string, string> {
  AppDB.flush();
  const texts = new Map<string, string>();
  for (const key of storedKeys()) {
    if (isSafeCopyKey(key)) continue;
    const text = localStorage.getItem(key);
    if (text !== null) texts.set(key, text);
  }
  return texts;
}

/**
 * Puts other texts in the place of all that is stored, but for the keys to keep. When they do not fit the store is as it
 * was before, and the message for the user is thrown. With `lessened` pictures are given up for room; it gets the keys
 * that they were taken from.
 */
export function replaceStore(
  texts: ReadonlyMap<string, string>,
  keeps: (key: string) => boolean,
  lessened?: Set<string>,
): void {
  const before = storedTexts();
  AppDB.dropPending();
  touchEverything();
  const replace = (all: Iterable<readonly [key: string, text: string]>) => {
    for (const key of storedKeys()) if (!isSafeCopyKey(key) && !keeps(key)) localStorage.removeItem(key);
    for (const [key, text] of all) if (!isSafeCopyKey(key)) write(key, text, lessened);
  };
  try {
    replace([...texts].sort(([a], [b]) => Number(givesRoom(b)) - Number(givesRoom(a))));
  } catch (error) {
    // a kept key that the new texts had overwritten must give its room back first
    for (const key of texts.keys()) localStorage.removeItem(key);
    lessened = undefined;
    replace(before);
    throw error;
  } finally {
    closeStep();
    AppDB.invalidate();
  }
}

function write(key: string, text: string, lessened?: Set<string>): void {
  const fits = () => {
    try {
      localStorage.setItem(key, text);
      return true;
    } catch {
      return false;
    }
  };
  let done = fits();
  if (!done && lessened)
    makeRoom(
      (from) => lessened.add(from),
      () => (done = fits()),
      text.length,
    );
  if (!done) throw new Error("حافظه دستگاه برای این دادهها جا ندارد. چیزی تغییر نکرد.");
}

export function storedKeys(): string[] {
  return Array.from({ length: localStorage.length }, (_, i) => localStorage.key(i)).filter(
    (key) => key !== null,
  );
}
