/**
 * Small settings and hand-offs between pages. They are stored as plain text, not as JSON, so they do not go through
 * `AppDB`.
 */

export function getText(key: string, fallback = ""): string {
  try {
    return localStorage.getItem(key) || fallback;
  } catch {
    return fallback;
  }
}

export function setText(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}

export const STORE_FULL = "ذخیره نشد! فضای ذخیرهسازی پر شده.";

/**
 * Leaves texts for the page that opens next. False, and the user has been told, when one does not fit: the page would
 * take up what an earlier hand-off left.
 */
export function handOver(texts: Readonly<Record<string, string>>): boolean {
  if (Object.entries(texts).every(([key, text]) => setText(key, text))) return true;
  alert(STORE_FULL);
  return false;
}

/** Reads a hand-off and removes it, so that it works once. */
export function takeText(key: string): string {
  const text = getText(key);
  try {
    localStorage.removeItem(key);
  } catch {
    // nothing to remove
  }
  return text;
}
