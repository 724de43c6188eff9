import { isObject, type Json } from "../common/json.ts";
import { type ChatMessage, holdsFile, withoutFile } from "./social/chat-records.ts";

/** What is given up when the store is full: pictures, never amounts, dates or notes. */

const PICTURE_FIELDS = ["proofImage", "image", "photo", "avatar", "dataUrl"];
const SMALL_PICTURE = 80_000;
const DEEPEST = 6;

const text = (value: unknown): string => (typeof value === "string" ? value : "");

/** Texts that can be fetched or made anew. */
const COPIES = ["qa_media_cache", "portfolioCache", "pelmaro_online_feed", "_bridge_last_push"];

/**
 * What pictures are given up for, be it written by whom it may. For every other key a full store only refuses; a name
 * ending in "_" stands for the keys that begin with it.
 */
const WORTH_PICTURES = [
  "customers",
  "jobs",
  "savedInvoices",
  "payments",
  "ledger",
  "workers",
  ...["workerAttendance_", "workerPayments_", "workerBonuses_", "workerPenalties_"],
  ...["invoice", "invoiceDraft", "nostalgicInvoiceDraft", "invoiceDraftItems", "pendingInvoiceItem"],
  ...["invoiceEditDrafts", "nostalgicEditDrafts", "unfinishedInvoices"],
  "appTrash",
];

export const isWorthPictures = (key: string): boolean =>
  WORTH_PICTURES.some((name) => (name.endsWith("_") ? key.startsWith(name) : key === name));

/** Gives up at least so many characters of a value, or what it can; answers how many. */
type Strip = (value: unknown, wanted: number) => number;

/**
 * What goes, in this order: copies, pictures that the media store has as well, the files of chats, and only then the
 * others.
 */
const STEPS: readonly (readonly [key: string, strip: Strip | null])[] = [
  ...COPIES.map((key) => [key, null] as const),
  ...["portfolio", "jobs", "savedInvoices", "payments", "ledger"].map(
    (key) => [key, (value: unknown) => stripStoredBodies(value)] as const,
  ),
  ["appChatMessages", stripChatFiles],
  // the store may count otherwise
  ["appChatMessages", (chats) => stripChatFiles(chats, Number.POSITIVE_INFINITY)],
  ["payments", stripOldProofs],
  ["ledger", (value) => stripOldProofs(value) + stripPictures(value)],
  ["jobs", (value) => stripPictures(value)],
  ["savedInvoices", (value) => stripPictures(value)],
];

/** These are written first where all is written anew: the rest then finds its room. */
export const givesRoom = (key: string): boolean =>
  key === "chatUnsent" || STEPS.some(([name]) => name === key);

/**
 * Clears step by step until there is `enough` room, which `wanted` characters should be; answers the number of
 * characters cleared. `changed` is told each key that was written anew.
 */
export function makeRoom(
  changed: (key: string) => void,
  enough = () => false,
  wanted = Number.POSITIVE_INFINITY,
): number {
  let freed = 0;
  for (const [key, strip] of STEPS) {
    const cleared = clear(key, strip, wanted);
    if (!cleared) continue;
    freed += cleared;
    changed(key);
    if (enough()) break;
  }
  return freed;
}

function clear(key: string, strip: Strip | null, wanted: number): number {
  try {
    const raw = localStorage.getItem(key);
    if (!raw) return 0;
    if (!strip) {
      localStorage.removeItem(key);
      return raw.length;
    }
    const value = JSON.parse(raw);
    const cleared = strip(value, wanted);
    if (cleared) localStorage.setItem(key, JSON.stringify(value));
    return cleared;
  } catch {
    // this key stays as it was
    return 0;
  }
}

/** Drops inline bodies whose record also names them in the media store. */
function stripStoredBodies(value: unknown, depth = 0): number {
  if (!isObject(value) || depth > DEEPEST) return 0;
  let cleared = 0;
  for (const field of value.mediaId ? ["dataUrl", "data"] : []) {
    if (!text(value[field]).startsWith("data:")) continue;
    cleared += text(value[field]).length;
    value[field] = null;
  }
  for (const inner of Object.values(value)) cleared += stripStoredBodies(inner, depth + 1);
  return cleared;
}

/** The oldest go first; before them those that the social server has too, and last those that it has still to get. */
function stripChatFiles(chats: unknown, wanted: number): number {
  if (!isObject(chats)) return 0;
  const waiting: unknown = JSON.parse(localStorage.getItem("chatUnsent") ?? "[]");
  const waits = new Set(Array.isArray(waiting) ? waiting.map((entry) => entry?.id) : []);
  const rank = ({ id, fileUrl, deletedFor }: ChatMessage) => {
    if (fileUrl) return 0;
    return waits.has(id) ? 2 : deletedFor?.length ? 0 : 1;
  };
  const holders = Object.values(chats)
    .flatMap((list): ChatMessage[] => (Array.isArray(list) ? list : []))
    .filter((message) => isObject(message) && holdsFile(message))
    .sort((a, b) => rank(a) - rank(b) || Date.parse(a.at) - Date.parse(b.at));
  let cleared = 0;
  for (const message of holders) {
    if (cleared > wanted) break;
    const before = JSON.stringify(message).length;
    Object.assign(message, withoutFile(message));
    cleared += before - JSON.stringify(message).length;
  }
  return cleared;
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
