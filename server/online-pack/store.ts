import { text } from "../../public/common/chat-content.ts";
import { isObject, type Json } from "../../public/common/json.ts";
import { phoneKey } from "../../public/common/phone-number.ts";
import { type Taken, take, text as upTo } from "../fields.ts";
import { DataFile, type StoredRow } from "./data-file.ts";
import type { JsonReader } from "./json-reader.ts";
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
  let undos: (() => void)[] = [];
  const note = (change: Change, undo?: () => void) => {
    file.note(change);
    if (undo) undos.push(undo);
  };
  const tables = {
    users: new Table<UserSlot>("users", note, slotNames),
    official: new Table<OfficialCatalogue>("official", note),
    posts: new Table<FeedPost>("feed.posts", note, author),
    comments: new Table<FeedComment>("feed.comments", note, author),
    quotes: new Table<FeedQuote>("feed.quotes", note, author),
    media: new Table<OnlineMedia>("media", note, author),
    chat: new Table<RoomMessage>("chat", note),
    directory: new Table<DirectoryEntry>("directory", note, entryNames),
    requests: new Table<FriendRequest>("social.requests", note, ({ from, to }) => [from, to, `by ${from}`]),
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
  let unreadable: StoredRow[] = [];
  const forget = () => {
    for (const table of byName.values()) table.clear();
    unreadable = [];
  };
  for (const [name, key, row] of file.load(readStore, readChange, forget)) {
    if (row !== null && !isSoundRow(name, row)) unreadable.push([name, key, row]);
    else byName.get(name)?.restore(key, row && shortened(name, row));
  }
  file.setAside(unreadable);

  return {
    ...tables,
    /** Does something to the tables and keeps it, or leaves them as they were and fails. */
    change<T>(act: () => T): T {
      try {
        const answer = act();
        file.save();
        return answer;
      } catch (error) {
        file.drop();
        for (const undo of undos.reverse()) undo();
        throw error;
      } finally {
        undos = [];
      }
    },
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

const author = ({ from }: { from: string }): string[] => [from];

/** Lists of a row that others' requests go through. */
const LISTS = ["media", "privateUsers", "likes", "comments"];

const isSoundRow = (name: string, row: unknown): row is Json =>
  isObject(row) &&
  !Array.isArray(row) &&
  (name !== "feed.posts" ||
    (LISTS.every((field) => Array.isArray(row[field] ?? [])) &&
      Object.values(row.reactions ?? {}).every(Array.isArray)));

/** Longer than any text that was ever meant for the feed, which all phones fetch. */
const LONGEST = 4000;

/** Earlier versions took ids, names and signs of any length into the feed. */
function shortened<T>(name: string, value: T): T {
  if (!name.startsWith("feed.")) return value;
  const cut = (one: unknown): unknown => {
    if (typeof one === "string") return one.length > LONGEST ? one.slice(0, LONGEST) : one;
    if (Array.isArray(one)) return one.map(cut);
    if (!isObject(one)) return one;
    return Object.fromEntries(Object.entries(one).map(([key, part]) => [cut(key), cut(part)]));
  };
  return cut(value) as T;
}

function* readStore(reader: JsonReader): Generator<StoredRow> {
  for (const name of reader.members()) {
    if (name !== "feed" && name !== "social") yield* readTable(reader, name);
    else for (const inner of reader.members()) yield* readTable(reader, `${name}.${inner}`);
  }
  reader.end();
}

function* readTable(reader: JsonReader, name: string): Generator<StoredRow> {
  if (!reader.hasMembers()) reader.value();
  else if (name === "official") yield [name, "", nextRow(reader, name)];
  else if (MAPS.includes(name)) {
    for (const key of reader.members()) yield [name, key, nextRow(reader, name)];
  } else if (LAYOUT.some(([, known]) => known === name)) {
    const taken = new Set<string>();
    for (const _ of reader.members()) {
      const row = nextRow(reader, name);
      if (row === null) continue;
      const { id, a, b } = row as Json;
      let key = text(id) || linkKey(text(a), text(b));
      // older versions gave two rows of one moment the same id
      while (id && taken.has(key)) (row as Json).id = key += "0";
      taken.add(key);
      yield [name, key, row];
    }
  } else reader.value();
}

function readChange(reader: JsonReader): StoredRow {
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

/** One that cannot be read is its text. */
const nextRow = (reader: JsonReader, name: string): unknown => reader.either(() => readRow(reader, name));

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
