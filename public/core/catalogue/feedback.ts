import { newId, takenIn } from "../../common/ids.ts";
import { parseNumber } from "../../common/money.ts";
import { newestFirst } from "../../common/order.ts";
import { own } from "../../common/own.ts";
import { published } from "../../common/publish.ts";
import type { CatalogFolder, CatalogItem, ItemComment, PriceTip } from "../../common/records.ts";
import { deviceId, isUser } from "../../common/role.ts";
import { AppDB } from "../store/db.ts";

/**
 * Comments and price tips on catalogue items. Both are filed under an item key, newest first, and meet entries of
 * other devices there.
 */

type Filed<T> = Record<string, T[]>;
type FeedbackKey = "itemComments" | "priceTips";

interface OnlineFeed {
  addComment(itemKey: string, text: string): Promise<unknown>;
  addQuote(itemKey: string, price: number, note: string): Promise<unknown>;
}

export const STICKERS = ["❤️", "👍", "😄", "🔥", "👏"] as const;

/** The key of an item: by its id, else by its names. */
export function itemKey(
  folderName?: string,
  itemName?: string,
  unit?: string,
  _folderId?: string,
  itemId?: string,
): string {
  return itemId ? `id||${itemId}` : `${folderName ?? ""}||${itemName ?? ""}||${unit ?? ""}`;
}

export function itemKeyFrom(folder?: CatalogFolder | null, item?: CatalogItem | null): string {
  return itemKey(folder?.name, item?.name, item?.unit, folder?.id, item?.id);
}

/** Every key under which older versions and other devices may have filed an item's entries. */
export function keysForItem(folder?: CatalogFolder | null, item?: CatalogItem | null): string[] {
  const names = `${folder?.name ?? ""}||${item?.name ?? ""}`;
  const keys = [
    item?.id ? `id||${item.id}` : "",
    folder?.id && item?.id ? `fid||${folder.id}||${item.id}` : "",
    `${names}||${item?.unit ?? ""}`,
    `${names}||`,
    names,
  ];
  return [...new Set(keys.filter(Boolean))];
}

function filed<T>(key: FeedbackKey): Filed<T> {
  const value: unknown = AppDB.get(key);
  return value && typeof value === "object" && !Array.isArray(value) ? (value as Filed<T>) : {};
}

function entriesUnder<T>(key: FeedbackKey, itemKey: string): T[] {
  const entries = own(filed<T>(key), itemKey);
  return Array.isArray(entries) ? entries : [];
}

export const getComments = (itemKey: string) => entriesUnder<ItemComment>("itemComments", itemKey);
export const getPriceTips = (itemKey: string) => entriesUnder<PriceTip>("priceTips", itemKey);

export function getCommentsForItem(folder?: CatalogFolder | null, item?: CatalogItem | null): ItemComment[] {
  return mergeById(keysForItem(folder, item).map(getComments), (comment) => comment.text);
}

export function getPriceTipsForItem(folder?: CatalogFolder | null, item?: CatalogItem | null): PriceTip[] {
  return mergeById(keysForItem(folder, item).map(getPriceTips), (tip) => tip.price);
}

function mergeById<T extends ItemComment | PriceTip>(lists: T[][], content: (entry: T) => unknown): T[] {
  const merged = new Map<string, T>();
  for (const entry of lists.flat()) {
    if (!entry) continue;
    const identity = String(entry.id || `${entry.at}|${content(entry)}|${entry.author}`);
    if (!merged.has(identity)) merged.set(identity, entry);
  }
  return newestFirst([...merged.values()], ({ at }) => at);
}

/** The key under which an item's entry is filed: older entries and those of other devices may lie under another. */
export const keyOfEntry = (
  key: FeedbackKey,
  folder: CatalogFolder | null,
  item: CatalogItem,
  id: string,
): string =>
  keysForItem(folder, item).find((itemKey) =>
    entriesUnder<{ id: string }>(key, itemKey).some((entry) => entry?.id === id),
  ) ?? itemKeyFrom(folder, item);

/** The new comment; null for an empty text, or when it could not be stored, which the user has been told. */
export function addComment(itemKey: string, text: string, author?: string): ItemComment | null {
  const words = String(text ?? "").trim();
  if (!words) return null;
  const comment = file<ItemComment>("itemComments", itemKey, {
    text: words,
    ...byline(author),
    reactions: {},
  });
  if (comment) tellOnline((feed) => feed.addComment(itemKey, words));
  return comment;
}

/** The new tip; null without a price above 0, or when it could not be stored, which the user has been told. */
export function addPriceTip(
  itemKey: string,
  typed: number | string,
  note?: string,
  author?: string,
): PriceTip | null {
  const price = parseNumber(typed);
  if (!price) return null;
  const remark = String(note ?? "").trim();
  const tip = file<PriceTip>("priceTips", itemKey, { price, note: remark, ...byline(author), votes: {} });
  if (tip) tellOnline((feed) => feed.addQuote(itemKey, price, remark));
  return tip;
}

function byline(author?: string) {
  const profile = AppDB.get("myProfile");
  const name =
    author || profile?.displayName?.trim() || profile?.name?.trim() || (isUser() ? "کاربر" : "مدیر");
  return { author: name, deviceId: deviceId(), at: new Date().toISOString() };
}

const store = (key: FeedbackKey, itemKey: string, entries: unknown[]): boolean =>
  AppDB.put(key, { ...filed<never>(key), [itemKey]: entries as never[] });

function file<T extends { id: string }>(key: FeedbackKey, itemKey: string, fields: Omit<T, "id">): T | null {
  const others = entriesUnder<T>(key, itemKey);
  const entry = { id: newId("id", takenIn(others), 10_000), ...fields } as T;
  return store(key, itemKey, [entry, ...others]) ? entry : null;
}

function tellOnline(call: (feed: OnlineFeed) => Promise<unknown>): void {
  const feed = published<OnlineFeed>("PelmaroOnline");
  // the entry stands on this device whatever the service answers
  if (feed)
    Promise.resolve(feed)
      .then(call)
      .catch(() => {});
}

/** Sets this device's reaction, or takes it back when it is the same again. */
export function reactComment(itemKey: string, commentId: string, reaction: string): ItemComment | null {
  return mark<ItemComment>("itemComments", itemKey, commentId, "reactions", reaction);
}

/** Sets this device's vote, or takes it back when it is the same again. */
export function votePriceTip(itemKey: string, tipId: string, direction: string): PriceTip | null {
  if (direction !== "up" && direction !== "down") return null;
  return mark<PriceTip>("priceTips", itemKey, tipId, "votes", direction);
}

function mark<T extends { id: string }>(
  key: FeedbackKey,
  itemKey: string,
  id: string,
  field: keyof T & ("reactions" | "votes"),
  value: string,
): T | null {
  const entries = entriesUnder<T>(key, itemKey);
  const entry = entries.find((one) => one?.id === id);
  if (!entry) return null;
  const marks = { ...(entry[field] as Record<string, string>) };
  const device = deviceId();
  if (own(marks, device) === value) delete marks[device];
  else marks[device] = value;
  const changed = { ...entry, [field]: marks };
  const list = entries.map((one) => (one === entry ? changed : one));
  return store(key, itemKey, list) ? changed : null;
}

/** How often each reaction was given, and this device's own under `mine`. */
export function reactionCounts(comment: ItemComment): Record<string, number> & { mine: string | null } {
  const counts = new Map<string, number>(["heart", "up", "down", ...STICKERS].map((name) => [name, 0]));
  for (const reaction of Object.values(comment?.reactions ?? {})) {
    const count = counts.get(reaction);
    if (count !== undefined) counts.set(reaction, count + 1);
  }
  const mine = own(comment?.reactions, deviceId()) ?? null;
  return Object.assign(Object.fromEntries(counts), { mine }) as Record<string, number> & {
    mine: string | null;
  };
}

export function tipVoteCounts(tip: PriceTip): { likes: number; dislikes: number; mine: string | null } {
  const votes = Object.values(tip?.votes ?? {});
  const count = (direction: string) => votes.filter((vote) => vote === direction).length;
  return {
    // older tips carry bare counts until the first vote of a device
    likes: votes.length ? count("up") : Number(tip?.likes) || 0,
    dislikes: votes.length ? count("down") : Number(tip?.dislikes) || 0,
    mine: own(tip?.votes, deviceId()) ?? null,
  };
}
