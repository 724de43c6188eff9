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

/** A record's text as part of a longer one: its direction turns nothing around it. On the screen `<bdi>` does this. */
export const isolated = (text: string | undefined): string => (text ? `\u2068${text}\u2069` : "");
