import { AppDB } from "./db.ts";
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
 * Puts other texts in the place of all that is stored, but for the keys to keep. When one of them cannot be written
 * the store is as it was before, and the fault is thrown.
 */
export function replaceStore(texts: ReadonlyMap<string, string>, keeps: (key: string) => boolean): void {
  const before = storedTexts();
  AppDB.dropPending();
  touchEverything();
  const replace = (all: ReadonlyMap<string, string>) => {
    for (const key of storedKeys()) if (!isSafeCopyKey(key) && !keeps(key)) localStorage.removeItem(key);
    for (const [key, text] of all) if (!isSafeCopyKey(key)) localStorage.setItem(key, text);
  };
  try {
    replace(texts);
  } catch (error) {
    // a kept key that the new texts had overwritten must give its room back first
    for (const key of texts.keys()) localStorage.removeItem(key);
    replace(before);
    throw error;
  } finally {
    closeStep();
    AppDB.invalidate();
  }
}

export function storedKeys(): string[] {
  return Array.from({ length: localStorage.length }, (_, i) => localStorage.key(i)).filter(
    (key) => key !== null,
  );
}
