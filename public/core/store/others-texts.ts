import { idText } from "../../common/ids.ts";
import { isObject, type Json, parsedObject } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import { getText } from "../../common/texts.ts";
import { type ChatMessage, holdsFile, withoutFile } from "../social/chat-records.ts";
import { accountId } from "../social/session.ts";

/**
 * What other people wrote and a server brought: posts, comments, price tips, messages. It has a fixed share of the
 * store, in which only the newest stay, and it goes first when the user's own records need room.
 */

/** In characters, for remarks and for messages each, of the five million that a phone's store holds. */
const SHARE = 500_000;
const STORE = 5_000_000;
/** Of one person. */
const PART = 50_000;
/** So full may others' texts make the store: the rest is for what the user writes next. */
const FILLED = 0.9;
/** A short message arrives however full the store is: it gives way as soon as the user writes. */
const LEAST = 100_000;

/** The size that the store had when it was last too full: some phones give less room. */
export const FULL_AT = "pelmaro_full_at";
/** By conversation, the time up to which the other side's messages were given up: no server brings them again. */
export const CHATS_FROM = "chatGivenUpTo";

export const CHATS = "appChatMessages";
export const REMARKS = ["itemComments", "priceTips", "portfolio", "communityUsers"] as const;
export type RemarkKey = (typeof REMARKS)[number];
export const OTHERS_KEYS: readonly string[] = [...REMARKS, CHATS];

export interface Entry {
  key: string;
  entry: object;
  by: string;
  /** What a friend wrote stays longer. */
  isFriends: boolean;
  at: number;
}

type Values = ReadonlyMap<string, unknown>;

const stored = (key: string): unknown => {
  try {
    return JSON.parse(localStorage.getItem(key) ?? "null");
  } catch {
    return null;
  }
};
const list = (value: unknown): Json[] => (Array.isArray(value) ? value.filter(isObject) : []);
const listsIn = (value: unknown): [string, Json[]][] =>
  isObject(value) ? Object.entries(value).map(([name, inner]) => [name, list(inner)]) : [];

/** A time ahead of the clock keeps nothing longer than what was written now. */
const timeOf = (...times: unknown[]): number =>
  Math.min(Date.parse(idText(times.find((time) => idText(time)))) || 0, Date.now());

/** The ids under which this phone's user writes. */
function ownIds(): ReadonlySet<string> {
  const { userId, publicId } = parsedObject(getText("myProfile"));
  const ids = [accountId(), getText("deviceUserId"), idText(userId), idText(publicId)];
  return new Set(ids.filter(Boolean));
}

/** All that others wrote in these values, the first to go first. */
export function othersEntries(values: Values): Entry[] {
  const mine = ownIds();
  const isMine = (id: unknown) => mine.has(idText(id));
  const found: Entry[] = [];
  const add = (key: string, entry: Json, by: unknown, at: number, isFriends = false) =>
    found.push({ key, entry, by: idText(by), at, isFriends });

  for (const key of ["itemComments", "priceTips"]) {
    for (const entry of listsIn(values.get(key)).flatMap(([, entries]) => entries)) {
      if ((entry.remote || entry.fromCommunity) && !isMine(entry.deviceId))
        add(key, entry, entry.deviceId, timeOf(entry.at));
    }
  }
  const posts = list(values.get("portfolio")).filter(
    (post) => post.remote === true && !isMine(post.authorId),
  );
  if (posts.length) {
    const saved = new Set(
      (Array.isArray(stored("savedPosts")) ? (stored("savedPosts") as unknown[]) : []).map((one) =>
        idText(isObject(one) ? one.id : one),
      ),
    );
    // with such a post the user's own words would go
    const isWanted = (post: Json) =>
      saved.has(idText(post.id)) || list(post.comments).some(({ authorId }) => isMine(authorId));
    for (const post of posts)
      if (!isWanted(post)) add("portfolio", post, post.authorId, timeOf(post.createdAt, post.at));
  }
  const people = values.get("communityUsers");
  for (const person of isObject(people) ? Object.values(people).filter(isObject) : []) {
    if (!isMine(person.id)) add("communityUsers", person, person.id, timeOf(person.updatedAt));
  }
  const friends = friendIds();
  for (const [, messages] of listsIn(values.get(CHATS))) {
    for (const message of messages) {
      if (isReceived(message))
        add(CHATS, message, message.from, timeOf(message.at), friends.has(idText(message.from)));
    }
  }
  return inOrder(found);
}

/** Somebody else wrote it, whoever is signed in now. A file that it holds is given up by itself. */
const isReceived = (message: Json): boolean => isOthers(message) && !holdsFile(message);

const isOthers = ({ id, status, remoteId, messageId }: Json): boolean =>
  status === "received" || !!messageId || (!!remoteId && remoteId === id);

/** The messages of others that hold a file, the first to lose it first. */
function filesOfOthers(values: Values): Entry[] {
  const friends = friendIds();
  const messages = listsIn(values.get(CHATS)).flatMap(([, list]) => list);
  return messages
    .filter((message) => isOthers(message) && holdsFile(message))
    .map((entry) => ({
      key: CHATS,
      entry,
      by: idText(entry.from),
      at: timeOf(entry.at),
      isFriends: friends.has(idText(entry.from)),
    }))
    .sort(firstToGo);
}

const firstToGo = (a: Entry, b: Entry): number => Number(a.isFriends) - Number(b.isFriends) || a.at - b.at;

/** However much one person writes, the others keep their place: what he has beyond his part goes before theirs. */
function inOrder(entries: Entry[]): Entry[] {
  const sizes = new Map<string, number>();
  const excess = new Set<Entry>();
  for (const one of entries.sort(firstToGo).reverse()) {
    const size = (sizes.get(one.by) ?? 0) + sizeOf(one);
    sizes.set(one.by, size);
    if (size > PART) excess.add(one);
  }
  const rank = (one: Entry) => (one.isFriends ? 2 : 0) + (excess.has(one) ? 0 : 1);
  return entries.sort((a, b) => rank(a) - rank(b) || a.at - b.at);
}

const friendIds = (): ReadonlySet<string> =>
  new Set(list(stored("appFriends")).flatMap(({ id, key, publicId }) => [id, key, publicId].map(idText)));

/** The values without these entries. */
export function withoutEntries(values: Values, gone: readonly Entry[]): Map<string, unknown> {
  const entries = new Set<unknown>(gone.map(({ entry }) => entry));
  const rest = (items: unknown[]) => items.filter((item) => !entries.has(item));
  const without = (value: unknown): unknown => {
    if (Array.isArray(value)) return rest(value);
    const fields = Object.entries(value as object).flatMap(([name, inner]) => {
      if (entries.has(inner)) return [];
      if (!Array.isArray(inner)) return [[name, inner]];
      const left = rest(inner);
      return left.length || !inner.length ? [[name, left]] : [];
    });
    return Object.fromEntries(fields);
  };
  const changed = new Map(
    [...new Set(gone.map(({ key }) => key))].map((key) => [key, without(values.get(key))]),
  );
  if (changed.has(CHATS)) changed.set(CHATS_FROM, chatsFrom(values.get(CHATS), entries));
  return changed;
}

function chatsFrom(chats: unknown, gone: ReadonlySet<unknown>): Record<string, string> {
  const before = stored(CHATS_FROM);
  const times = listsIn(chats).flatMap(([thread, messages]) => {
    const latest = Math.max(...messages.filter((one) => gone.has(one)).map(({ at }) => timeOf(at)));
    return Number.isFinite(latest) ? [[thread, new Date(latest).toISOString()] as const] : [];
  });
  return { ...(isObject(before) && (before as Record<string, string>)), ...Object.fromEntries(times) };
}

/** Whether a message of the other side is one of those that were given up. */
export function isGivenUpMessage(thread: string, at: unknown): boolean {
  const upTo = own(stored(CHATS_FROM) as Record<string, string> | null, thread);
  return typeof upTo === "string" && timeOf(at) <= Date.parse(upTo);
}

const sizeOf = ({ entry }: Entry): number => JSON.stringify(entry).length;

/**
 * The values as they may be stored: without the oldest of others' texts where these have outgrown their share, and
 * without the files that they have sent where the store has no room for these.
 */
export function withinShare(values: Values): Map<string, unknown> {
  const withSize = (entry: Entry) => ({ ...entry, size: sizeOf(entry) });
  const entries = othersEntries(values).map(withSize);
  const files = filesOfOthers(values).map(withSize);
  const sum = (some: { size: number }[]) => some.reduce((all, one) => all + one.size, 0);
  let size = sum(entries);
  let room = size || files.length ? roomBeside(values, size + sum(files)) : STORE;
  const most = Math.min(SHARE, Math.max(room, LEAST));
  // one that is as long as many others does not push these out
  const isHuge = (one: { size: number }) => one.size > SHARE / 5;
  const gone: Entry[] = [];
  for (const one of [...entries.filter(isHuge), ...entries.filter((entry) => !isHuge(entry))]) {
    if (size <= most && !isHuge(one)) break;
    size -= one.size;
    gone.push(one);
  }
  const left = new Map([...values, ...(gone.length ? withoutEntries(values, gone) : [])]);
  room -= size;
  const kept = new Set<object>();
  for (const one of files.reverse()) {
    if (one.size > room) continue;
    room -= one.size;
    kept.add(one.entry);
  }
  return kept.size === files.length ? left : withoutFiles(left, (message) => kept.has(message));
}

function withoutFiles(values: Map<string, unknown>, isKept: (message: object) => boolean) {
  const lesser = (message: Json) =>
    isOthers(message) && holdsFile(message) && !isKept(message)
      ? withoutFile(message as unknown as ChatMessage)
      : message;
  const chats = Object.entries(values.get(CHATS) as object).map(([thread, messages]) => [
    thread,
    Array.isArray(messages) ? messages.map((one) => (isObject(one) ? lesser(one) : one)) : messages,
  ]);
  return values.set(CHATS, Object.fromEntries(chats));
}

/** What the user's own records leave, with these values stored, `size` of which is what others sent. */
function roomBeside(values: Values, size: number): number {
  const grown = [...values].map(
    ([key, value]) => JSON.stringify(value ?? null).length - (localStorage.getItem(key)?.length ?? 0),
  );
  const own = grown.reduce((sum, one) => sum + one, storeSize()) - size;
  return (Number(localStorage.getItem(FULL_AT)) || STORE) * FILLED - own;
}

/** In characters, keys included. */
export function storeSize(): number {
  let size = 0;
  try {
    for (let i = 0; i < localStorage.length; i++) {
      const key = localStorage.key(i) ?? "";
      size += key.length + (localStorage.getItem(key)?.length ?? 0);
    }
  } catch {
    // what was summed so far
  }
  return size;
}
