import { isObject, type Json } from "../../public/common/json.ts";
import { phoneKey } from "../../public/common/phone-number.ts";
import { DataFile } from "./data-file.ts";
import { JsonReader } from "./json-reader.ts";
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
import { type Change, Table } from "./table.ts";

/** The data file: the texts between the tables. Those in `MAPS` are objects by key, the others lists. */
const LAYOUT = [
  ['{"users":', "users"],
  [',"official":', "official"],
  [',"feed":{"posts":', "feed.posts"],
  [',"comments":', "feed.comments"],
  [',"quotes":', "feed.quotes"],
  ['},"media":', "media"],
  [',"chat":', "chat"],
  [',"directory":', "directory"],
  [',"social":{"requests":', "social.requests"],
  [',"links":', "social.links"],
  [',"dms":', "social.dms"],
] as const;
const MAPS = ["users", "media", "directory"];

export const emptyList = (): Raw => Buffer.from("[]");

export type PackStore = ReturnType<typeof openStore>;

/** All that the pack keeps: in memory, and in the data file at `path`. */
export function openStore(path: string) {
  const file = new DataFile(path, pieces);
  const { note } = file;
  const tables = {
    users: new Table<UserSlot>("users", note, slotNames),
    official: new Table<OfficialCatalogue>("official", note),
    posts: new Table<FeedPost>("feed.posts", note),
    comments: new Table<FeedComment>("feed.comments", note),
    quotes: new Table<FeedQuote>("feed.quotes", note),
    media: new Table<OnlineMedia>("media", note),
    chat: new Table<RoomMessage>("chat", note),
    directory: new Table<DirectoryEntry>("directory", note, entryNames),
    requests: new Table<FriendRequest>("social.requests", note, ({ from, to }) => [from, to]),
    links: new Table<FriendLink>("social.links", note, ({ a, b }) => [a, b]),
    dms: new Table<DirectMessage>("social.dms", note, ({ from, to }) => [from, to]),
  };
  const byName = new Map<string, Table<object>>(
    Object.values(tables).map((table) => [table.name, table as unknown as Table<object>]),
  );

  function* pieces(): Generator<unknown> {
    for (const [before, name] of LAYOUT) {
      yield before;
      if (name === "official") yield tables.official.get("") ?? { categories: [] };
      else yield* rowsOf(byName.get(name)!, MAPS.includes(name));
    }
    yield "}}";
  }

  let lastId = 0;
  for (const [name, key, row] of file.load(readStore, readChange)) byName.get(name)?.restore(key, row);

  return {
    ...tables,
    save: () => file.save(),
    settled: () => file.settled(),
    /** Prefix and the time in milliseconds; of two made at one time the second has the next one's. */
    newId(prefix: string, table: { get(key: string): unknown }): string {
      do lastId = Math.max(Date.now(), lastId + 1);
      while (table.get(`${prefix}_${lastId}`));
      return `${prefix}_${lastId}`;
    },
  };
}

function* rowsOf(table: Table<object>, asMap: boolean): Generator<unknown> {
  const [open, close] = asMap ? "{}" : "[]";
  let before = open;
  for (const [key, row] of table.entries()) {
    yield asMap ? `${before}${JSON.stringify(key)}:` : before;
    yield row;
    before = ",";
  }
  yield before === open ? `${open}${close}` : close;
}

/** Links have no id. */
export const linkKey = (a: string, b: string): string => `${a} ${b}`;

function readStore(text: Buffer): Change[] {
  const changes: Change[] = [];
  const reader = new JsonReader(text);
  for (const name of reader.members()) {
    if (name !== "feed" && name !== "social") readTable(reader, name, changes);
    else for (const inner of reader.members()) readTable(reader, `${name}.${inner}`, changes);
  }
  reader.end();
  return changes;
}

function readTable(reader: JsonReader, name: string, changes: Change[]): void {
  if (!reader.hasMembers()) reader.value();
  else if (name === "official") changes.push([name, "", readRow(reader, name)]);
  else if (MAPS.includes(name)) {
    for (const key of reader.members()) changes.push([name, key, readRow(reader, name)]);
  } else if (LAYOUT.some(([, known]) => known === name)) {
    const taken = new Set<string>();
    for (const _ of reader.members()) {
      const row = reader.value<{ id?: string; a?: string; b?: string } | null>();
      if (!row) continue;
      // older versions gave two rows of one moment the same id
      while (row.id && taken.has(row.id)) row.id += "0";
      const key = row.id ?? linkKey(String(row.a), String(row.b));
      taken.add(key);
      changes.push([name, key, row]);
    }
  } else reader.value();
}

function readChange(line: Buffer): Change {
  const reader = new JsonReader(line);
  const parts = reader.members();
  const next = <T>(read: () => T): T => {
    parts.next();
    return read();
  };
  const name = next(() => reader.value<string>());
  const key = next(() => reader.value<string>());
  const row = next(() => readRow(reader, name));
  if (!parts.next().done) throw new SyntaxError("no change");
  return [name, key, row];
}

/** What is only handed out again stays text. */
const TEXTS = new Set(["users.collections", "media.data", "official.categories"]);

function readRow(reader: JsonReader, name: string): Json | null {
  if (!["users", "media", "official"].includes(name)) return reader.value<Json | null>();
  if (!reader.hasMembers()) return reader.value<null>();
  const row: Json = {};
  for (const field of reader.members()) {
    if (!TEXTS.has(`${name}.${field}`)) row[field] = reader.value();
    else if (name !== "users") row[field] = reader.text();
    else {
      const collections = new Map<string, Raw>();
      for (const key of reader.members()) collections.set(key, reader.text());
      row[field] = collections;
    }
  }
  if (name === "users") row.collections ??= new Map();
  return row;
}

/** Ids and names are compared so; a name also without its blanks, as the phone sends it. */
export const upper = (text: unknown): string =>
  String(text ?? "")
    .trim()
    .toUpperCase();
export const nameKey = (text: unknown): string => `name ${upper(text).replace(/\s/g, "")}`;
export const idKey = (text: unknown): string => `id ${upper(text)}`;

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

const profiles = new WeakMap<Raw, Json>();

/** The few fields by which a user is found who has a backup and never registered. */
export function profileOf(slot: UserSlot): Json {
  const text = slot.collections.get("myProfile");
  if (!text) return {};
  let profile = profiles.get(text);
  if (!profile) {
    const { publicId, displayName, name, phone } = Object(JSON.parse(text.toString()));
    profile = { publicId, displayName, name, phone };
    profiles.set(text, profile);
  }
  return isObject(profile) ? profile : {};
}
