import { isObject, type Json } from "../common/json.ts";

/** What is given up when the store is full: pictures, never amounts, dates or notes. */

const PICTURE_FIELDS = ["proofImage", "image", "photo", "avatar", "dataUrl"];
const SMALL_PICTURE = 80_000;
const DEEPEST = 6;

const text = (value: unknown): string => (typeof value === "string" ? value : "");

/** Drops pictures from the bulkiest keys; answers the number of characters cleared. `changed` is told each such key. */
export function makeRoom(changed: (key: string) => void): number {
  let freed = 0;
  const rewrite = (key: string, strip: (value: unknown) => number) => {
    try {
      const raw = localStorage.getItem(key);
      if (!raw) return;
      const value = JSON.parse(raw);
      const cleared = strip(value);
      if (!cleared) return;
      freed += cleared;
      localStorage.setItem(key, JSON.stringify(value));
      changed(key);
    } catch {
      // this key stays as it was
    }
  };
  rewrite("payments", stripOldProofs);
  rewrite("ledger", (value) => stripOldProofs(value) + stripPictures(value));
  rewrite("jobs", stripPictures);
  rewrite("savedInvoices", stripPictures);
  for (const key of ["qa_media_cache", "portfolioCache", "pelmaro_online_feed"]) {
    try {
      freed += localStorage.getItem(key)?.length ?? 0;
      localStorage.removeItem(key);
    } catch {
      // nothing to remove
    }
  }
  return freed;
}

/** Drops the long proof pictures of all records but the last two that have one; answers the characters cleared. */
function stripOldProofs(value: unknown): number {
  if (!Array.isArray(value)) return 0;
  let cleared = 0;
  const withProof = value.filter((record) => isObject(record) && text(record.proofImage).length > 500);
  for (const record of withProof.slice(0, -2)) {
    cleared += record.proofImage.length;
    record.proofImage = null;
    record._proofRemoved = true;
  }
  return cleared;
}

/** Drops proof pictures of listed records and every large picture, to a fixed depth; answers the characters cleared. */
function stripPictures(value: unknown, depth = 0): number {
  if (!isObject(value) || depth > DEEPEST) return 0;
  let cleared = 0;
  const drop = (owner: Json, field: string) => {
    cleared += text(owner[field]).length;
    owner[field] = null;
  };
  if (Array.isArray(value)) {
    for (const item of value) {
      if (!isObject(item) || Array.isArray(item)) continue;
      if (text(item.proofImage).startsWith("data:")) drop(item, "proofImage");
      const body = text(item.dataUrl);
      if (body.startsWith("data:") && body.length > SMALL_PICTURE) {
        drop(item, "dataUrl");
        item._mediaDropped = true;
      }
    }
  } else {
    for (const field of PICTURE_FIELDS) {
      const picture = text(value[field]);
      if (picture.startsWith("data:image") && picture.length > SMALL_PICTURE) drop(value, field);
    }
  }
  for (const inner of Object.values(value)) cleared += stripPictures(inner, depth + 1);
  return cleared;
}

/** The last resort for one key: its records without proofs and inline bodies. */
export function slimRecords(value: unknown): unknown {
  if (!Array.isArray(value)) return value;
  for (const record of value) {
    if (!isObject(record)) continue;
    if (record.proofImage) {
      record.proofImage = null;
      record._proofRemoved = true;
    }
    if (text(record.dataUrl).startsWith("data:")) record.dataUrl = null;
    if (!Array.isArray(record.media)) continue;
    for (const item of record.media) {
      if (isObject(item) && text(item.dataUrl).length > 20_000) item.dataUrl = null;
    }
  }
  return value;
}
