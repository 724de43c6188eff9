import { AppDB } from "./db.ts";
import { storeTexts } from "./free-space.ts";
import { closeStep, isSafeCopyKey, touchEverything } from "./safe-copy.ts";

/** The stored records as texts: for files that carry them exactly as they are stored. */

export function storedText(key: string): string | null {
  AppDB.flush();
  return AppDB.text(key);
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

export const NO_ROOM = "حافظه دستگاه برای این دادهها جا ندارد. چیزی تغییر نکرد.";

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
  AppDB.flush();
  touchEverything();
  const gone = storedKeys().filter((key) => !keeps(key));
  const wanted = new Map<string, string | null>(texts);
  for (const key of gone) if (!texts.has(key)) wanted.set(key, null);
  for (const key of wanted.keys()) if (isSafeCopyKey(key)) wanted.delete(key);
  const given = storeTexts(wanted, lessened ? "pictures" : "nothing");
  closeStep();
  AppDB.invalidate();
  if (!given) throw new Error(NO_ROOM);
  for (const [key, kind] of given) if (kind !== "others") lessened?.add(key);
}

export function storedKeys(): string[] {
  return Array.from({ length: localStorage.length }, (_, i) => localStorage.key(i)).filter(
    (key) => key !== null,
  );
}
