/*
 * Reads, counts and fingerprints wage lists, and stores a usable one as the official catalogue.
 * Applying runs from parsing through a shape check to the store, and the open space and folder are
 * reset only after the store has accepted the list.
 */
import type { CatalogFolder } from "../../common/records.ts";
import { takeText } from "../../common/texts.ts";
import { setSpace } from "../../core/catalogue/spaces.ts";
import { AppDB } from "../../core/store/db.ts";

export interface ListCounts {
  folders: number;
  items: number;
}

export interface ListResult {
  ok: boolean;
  count: number;
  detail: string;
  at?: string;
}

/** Tells whether a list's text has changed since it was sent. */
export function hashOf(text: string): string {
  let hash = 0;
  // `| 0` and `Math.imul` keep the value a signed 32-bit integer, so the text may start with a
  // minus. "ab" gives 97, then 97 * 31 + 98 = 3105. Different texts can share a hash.
  for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 31) + text.charCodeAt(i)) | 0;
  return String(hash);
}

export function parseList(text: string): unknown[] {
  try {
    const list = JSON.parse(text);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/** Counts older, tree-shaped lists as well. */
export function countList(list: unknown): ListCounts {
  const counts = { folders: 0, items: 0 };
  const walk = (elements: unknown) => {
    if (!Array.isArray(elements)) return;
    for (const element of elements) {
      const { type, items, folders, children } = (element ?? {}) as Record<string, unknown>;
      // An element with any truthy container counts as a folder even without the type: one with
      // two plain entries in `items` adds 1 folder and 2 items. `children` is walked only where
      // `items` is null or missing.
      if (type === "folder" || items || folders || children) {
        counts.folders++;
        walk(items ?? children);
        walk(folders);
      } else {
        counts.items++;
      }
    }
  };
  walk(list);
  return counts;
}

/** Puts the list in the place of the official one; the user's own list stays. Without a usable list nothing changes. */
export function applyWageList(given: unknown, at?: string): ListResult {
  const list = typeof given === "string" ? parseList(given) : given;
  if (!isCatalogue(list)) {
    return { ok: false, count: 0, detail: "لیست دستمزد وارد نشد: فایل خالی یا ناخوانا است.", at };
  }
  const folders = list.length;
  const items = list.reduce((sum, folder) => sum + (folder.items?.length ?? 0), 0);
  if (!AppDB.put("categories", list, { refused: "" })) {
    return { ok: false, count: 0, detail: "لیست دستمزد وارد نشد: حافظه دستگاه پر است.", at };
  }
  // The remembered folder belongs to the list just replaced, so it is dropped along with the
  // switch of space.
  setSpace("main");
  takeText("openFolder");
  const detail = `لیست دستمزد وارد شد: ${folders} پوشه، ${items} آیتم. از لیست دستمزد، فضای رسمی را باز کن.`;
  return { ok: true, count: items, detail, at };
}

/**
 * An empty list fails, so it cannot wipe the stored one. A folder may lack `items` and then counts
 * as 0, but `items` of another type fails the whole list.
 */
const isCatalogue = (list: unknown): list is CatalogFolder[] =>
  Array.isArray(list) &&
  list.length > 0 &&
  list.every((folder) => folder && typeof folder === "object" && Array.isArray(folder.items ?? []));
