import { text } from "../../public/common/chat-content.ts";
import type { Json } from "../../public/common/json.ts";
import { phoneKey } from "../../public/common/phone-number.ts";
import { type Taken, take, text as upTo } from "../fields.ts";
import { rawJson, toJson } from "../raw-json.ts";
import { openTables, Table } from "../tables.ts";
import type {
  DirectMessage,
  DirectoryEntry,
  FeedComment,
  FeedPost,
  FeedQuote,
  FriendLink,
  FriendRequest,
  OfficialCatalogue,
  OnlineMedia,
  Raw,
  RoomMessage,
  UserSlot,
} from "./records.ts";

export const emptyList = (): Raw => Buffer.from("[]");

/** The price list stands alone in the data file, under this name. */
export const OFFICIAL = "official";

export type PackStore = ReturnType<typeof openStore>;

/** All that the pack keeps: in memory, and in the data file at `path`. */
export function openStore(path: string) {
  const tables = {
    users: new Table<UserSlot>("users", slotNames),
    official: new Table<OfficialCatalogue>(""),
    posts: new Table<FeedPost>("feed.posts", author),
    comments: new Table<FeedComment>("feed.comments", author),
    quotes: new Table<FeedQuote>("feed.quotes", author),
    media: new Table<OnlineMedia>("media", author),
    chat: new Table<RoomMessage>("chat"),
    directory: new Table<DirectoryEntry>("directory", entryNames),
    requests: new Table<FriendRequest>("social.requests", ({ from, to }) => [from, to, `by ${from}`]),
    links: new Table<FriendLink>(
      "social.links",
      ({ a, b }) => [a, b],
      ({ a, b }) => linkKey(text(a), text(b)),
    ),
    dms: new Table<DirectMessage>("social.dms", ({ from, to }) => [from, to]),
  };
  const { users, official, posts, comments, quotes, media, chat, directory, requests, links, dms } = tables;
  const content = () => ({
    users: users.rows,
    official: toJson(official.get(OFFICIAL) ?? { categories: [] }),
    feed: { posts: posts.copy(), comments: comments.copy(), quotes: quotes.copy() },
    media: media.rows,
    chat: chat.copy(),
    directory: directory.rows,
    social: { requests: requests.copy(), links: links.copy(), dms: dms.copy() },
  });
  let lastId = 0;
  return {
    ...tables,
    change: openTables(path, Object.values(tables), content, soundRow),
    /** Prefix and the time in milliseconds; of two made at one time the second has the next one's. */
    newId(prefix: string, table: { get(key: string): unknown }): string {
      do lastId = Math.max(Date.now(), lastId + 1);
      while (table.get(`${prefix}_${lastId}`));
      return `${prefix}_${lastId}`;
    },
  };
}

/** Links have no id. */
export const linkKey = (a: string, b: string): string => `${a} ${b}`;

const author = ({ from }: { from: string }): string[] => [from];

/** Lists of a row that others' requests go through. */
const LISTS = ["media", "privateUsers", "likes", "comments"];

function soundRow(table: string, row: Json): object | null {
  // what is only handed out again stays text
  if (table === "users") {
    const collections = Object.entries(row.collections ?? {}).map(
      ([key, one]) => [key, rawJson(one)] as const,
    );
    return { ...row, collections: new Map(collections) };
  }
  const raw = table === "media" ? "data" : table === "" ? "categories" : "";
  if (raw && row[raw]) return { ...row, [raw]: rawJson(row[raw]) };
  if (table !== "feed.posts") return row;
  const lists = [...LISTS.map((field) => row[field] ?? []), ...Object.values(row.reactions ?? {})];
  return lists.every(Array.isArray) ? row : null;
}

/** Ids and names are compared so; a name also without its blanks, as the phone sends it. */
export const upper = (value: unknown): string => text(value).trim().toUpperCase();
export const nameKey = (name: unknown): string => `name ${upper(name).replace(/\s/g, "")}`;
export const idKey = (id: unknown): string => `id ${upper(id)}`;

export const numberKey = (phone: unknown): string => `phone ${phoneKey(phone)}`;

function entryNames({ userId, publicId, phone, name }: DirectoryEntry): string[] {
  const names = [`user ${userId}`, idKey(userId), idKey(publicId)];
  if (phone) names.push(numberKey(phone));
  if (name) names.push(nameKey(name));
  return names;
}

function slotNames(slot: UserSlot, userId: string): string[] {
  const { phone, publicId } = profileOf(slot);
  const names = [idKey(userId)];
  if (slot.publicId) names.push(`public ${upper(slot.publicId)}`);
  if (slot.publicId || publicId) names.push(idKey(slot.publicId || publicId));
  if (slot.phone || phone) names.push(numberKey(slot.phone || phone));
  return names;
}

const PROFILE = { publicId: upTo(50), displayName: upTo(80), name: upTo(80), phone: upTo(50) };
const profiles = new WeakMap<Raw, Taken<typeof PROFILE>>();

/** The few fields by which a user is found who has a backup and never registered. */
export function profileOf(slot: UserSlot): Partial<Taken<typeof PROFILE>> {
  const stored = slot.collections.get("myProfile");
  if (!stored) return {};
  let profile = profiles.get(stored);
  if (!profile) profiles.set(stored, (profile = take(PROFILE, JSON.parse(stored.toString()))));
  return profile;
}
