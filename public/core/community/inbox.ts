/*
 * Takes in activity files, given as text or as a parsed object, and keeps two stored lists: the
 * inbox of packs and the feed of rows made from them. A user's file is read, recognised, put at
 * the head of the inbox, and then both listed in the feed and merged into this copy's own lists.
 * The feed is built anew from the stored inbox, so the inbox has to be written first. A community
 * broadcast goes straight to the merge and leaves inbox and feed alone. Because the feed is
 * derived, removing a row means removing its source from the inbox too, or the next rebuild would
 * bring it back.
 */
import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import { newestFirst } from "../../common/order.ts";
import type { Profile } from "../../common/records.ts";
import { STORE_FULL } from "../../common/texts.ts";
import { canonicalItemKey, itemResolver, labelForItemKey } from "../catalogue/item-keys.ts";
import { AppDB } from "../store/db.ts";
import { type ActivityPack, BROADCAST_TYPE, PACK_TYPE } from "./activity-pack.ts";
import { type MergeCounts, mergeActivityIntoLive } from "./live.ts";

/** The activity files that the administrator took in, and the list of all that stands in them. */

export interface FeedRow {
  id: string;
  kind: "comment" | "priceTip" | "portfolio" | "bug";
  deviceId?: string;
  displayName?: string;
  profile?: Profile;
  /**
   * The pack's own time, which also dates a row whose entry has none.
   */
  packAt?: string;
  author?: string;
  at: string;
  text?: string;
  title?: string;
  price?: unknown;
  note?: string;
  itemKey?: string;
  itemLabel?: string;
  /**
   * Set only for rows with an item key, and only if the resolver yields a canonical one.
   */
  canonicalKey?: string;
  /** The entry as it stands in the pack. */
  raw?: Json;
}

export interface ImportResult {
  ok: boolean;
  detail: string;
  /**
   * The length of the whole feed after the import, not the number of new rows.
   */
  count?: number;
  merged?: MergeCounts;
  user?: ActivityPack["user"];
}

const INBOX = "adminUserInbox";
const FEED = "adminActivityFeed";
/**
 * The newest pack goes in first, so the 51st, the one received longest ago, drops out.
 */
const MOST_PACKS = 50;
const NOBODY = "کاربر";

export const loadInbox = (): ActivityPack[] => AppDB.list(INBOX);
export const loadFeed = (): FeedRow[] => AppDB.list(FEED);

/** Takes in a user's activity file: into the inbox, in the place of an earlier one, and into this copy's own lists. */
export function importUserPack(raw: unknown): ImportResult {
  const file = read(raw);
  if (!file) return refused("JSON نامعتبر");
  const pack = packIn(file);
  if (typeof pack === "string") return refused(pack);
  const device = deviceOf(pack);
  // A sender has one pack in the inbox, so his earlier one is left out here. Stored entries
  // without a user are kept, and packs without a device id share the name "unknown" and replace
  // one another.
  const others = loadInbox().filter((one) => !one?.user || deviceOf(one) !== device);
  const received = { ...pack, _receivedAt: new Date().toISOString() };
  // When the store refuses, the import ends here, before the feed or this copy's own lists are
  // touched.
  if (!AppDB.putAny(INBOX, [received, ...others].slice(0, MOST_PACKS), { refused: "", isOthers: true }))
    return refused(STORE_FULL);
  const rows = rebuildFeedFromInbox();
  const merged = mergeActivityIntoLive(pack);
  const detail = [
    `فعالیت «${pack.user?.displayName || NOBODY}» دریافت شد.`,
    `فید: ${rows.length} · پست ادغامشده: ${merged.posts} · کامنت: ${merged.comments} · پیشنهاد قیمت: ${merged.tips}`,
    "حالا در «نمونه کارهای دیگران» و پروفایل آیتمها هم دیده میشود.",
  ].join("\n");
  return { ok: true, detail, count: rows.length, merged, user: pack.user };
}

export function importCommunityBroadcast(raw: unknown): ImportResult {
  const file = read(raw);
  if (!file) return refused("JSON نامعتبر");
  if (file.type !== BROADCAST_TYPE) return refused("این فایل بسته جامعه نیست");
  // Just these four parts are passed on; scores or bug reports in a broadcast are not merged.
  const { at, portfolio, itemComments, priceTips, itemReactions } = file;
  const activity = { portfolio, itemComments, priceTips, itemReactions };
  const merged = mergeActivityIntoLive({
    at: idText(at),
    user: { deviceId: "community", displayName: "جامعه" },
    activity,
  });
  const detail = `بسته جامعه اعمال شد · پست: ${merged.posts} · کامنت: ${merged.comments} · پیشنهاد: ${merged.tips}`;
  return { ok: true, detail, merged };
}

const refused = (detail: string): ImportResult => ({ ok: false, detail });

const deviceOf = ({ user }: ActivityPack): string => idText(user?.deviceId) || "unknown";

/** Fields that hold a text or a number in whatever record of a file they stand. */
const PLAIN_FIELDS = new Set(
  (
    "id userId deviceId displayName name avatar photo tagline bio about text message title caption desc image " +
    "author authorName authorId authorAvatar at createdAt note price score"
  ).split(" "),
);

/** What a file holds. Other people write them: an object in the place of a text would stop every later drawing. */
function read(raw: unknown): Json | null {
  if (typeof raw !== "string" && !isObject(raw)) return null;
  try {
    // An object is written out and parsed again so that the reviver below visits its fields too.
    // Where it answers undefined, JSON.parse drops the field: { "text": { "a": 1 }, "id": "k1" }
    // becomes { "id": "k1" }.
    const text = typeof raw === "string" ? raw : JSON.stringify(raw);
    const value: unknown = JSON.parse(text, (name, one) =>
      PLAIN_FIELDS.has(name) && isObject(one) ? undefined : one,
    );
    // Valid JSON that is no object, such as 5, becomes an empty record and is then refused for its
    // kind, not as broken JSON.
    return isObject(value) ? value : {};
  } catch {
    return null;
  }
}

/** The pack in a file, or why there is none. */
function packIn(file: Json): ActivityPack | string {
  // A declared type decides first. Only a file that is neither a pack nor a wage list is judged by
  // its fields, and it needs comments, tips or a portfolio; reactions or bug reports alone are not
  // enough.
  const { type, store, itemComments, priceTips, itemReactions, portfolio, bugReports } = file;
  if (type === PACK_TYPE) return file as ActivityPack;
  if (type === "wage-list") {
    return "این فایل لیست دستمزد است نه فعالیت کاربر. از بخش دریافت لیست دستمزد استفاده کنید.";
  }
  if (!type && isObject(store) && store.categories) return "این فایل همگامسازی لیست دستمزد است.";
  if (!itemComments && !priceTips && !portfolio) return "نوع فایل فعالیت کاربر نیست";
  // older copies wrote the bare activity
  return {
    app: "pelmaro",
    type: PACK_TYPE,
    at: new Date().toISOString(),
    user: { deviceId: "unknown", displayName: NOBODY, profile: {} },
    activity: {
      itemComments: itemComments ?? {},
      priceTips: priceTips ?? {},
      itemReactions: itemReactions ?? {},
      portfolio: portfolio ?? [],
      bugReports: bugReports ?? [],
    },
  };
}

/** Lists anew all that stands in the inbox; answers the rows, newest first. */
export function rebuildFeedFromInbox(): FeedRow[] {
  // One resolver serves all rows of a rebuild.
  const resolve = itemResolver();
  const rows = newestFirst(loadInbox().flatMap(rowsOf), ({ at }) => at).map((row) => {
    // Posts and bug reports belong to no item and pass unchanged.
    if (!row.itemKey) return row;
    const canonicalKey = canonicalItemKey(row.itemKey, resolve);
    return {
      ...row,
      itemLabel: labelForItemKey(row.itemKey, resolve),
      ...(canonicalKey && { canonicalKey }),
    };
  });
  AppDB.putAny(FEED, rows, { refused: "", isOthers: true });
  return rows;
}

/**
 * Flattens one pack into rows of four kinds. A pack without a user or activity gives none. An
 * entry's own time and author come before those of the pack.
 */
function rowsOf(pack: ActivityPack): FeedRow[] {
  const { user, activity, at: packAt = "" } = pack ?? {};
  if (!user || !isObject(activity)) return [];
  const displayName = user.displayName || NOBODY;
  const common = { deviceId: user.deviceId, displayName, profile: user.profile ?? {}, packAt };
  // Comments and tips are filed by item key: { "a": [x, y], "b": [z] } gives three pairs, two with
  // key "a" and one with "b".
  const filed = (lists: unknown) =>
    Object.entries(isObject(lists) ? lists : {}).flatMap(([itemKey, entries]) =>
      records(entries).map((raw) => ({ itemKey, raw })),
    );
  const author = (raw: Json) => idText(raw.author) || user.displayName;
  return [
    ...filed(activity.itemComments).map(
      ({ itemKey, raw }): FeedRow => ({
        ...common,
        kind: "comment",
        id: rowId("c", raw),
        itemKey,
        at: idText(raw.at) || packAt,
        text: idText(raw.text),
        author: author(raw),
        raw,
      }),
    ),
    ...filed(activity.priceTips).map(
      ({ itemKey, raw }): FeedRow => ({
        ...common,
        kind: "priceTip",
        id: rowId("t", raw),
        itemKey,
        at: idText(raw.at) || packAt,
        price: raw.price,
        note: idText(raw.note),
        author: author(raw),
        raw,
      }),
    ),
    ...records(activity.portfolio).map(
      (raw): FeedRow => ({
        ...common,
        kind: "portfolio",
        id: rowId("p", raw),
        at: idText(raw.at) || idText(raw.createdAt) || packAt,
        text: idText(raw.caption) || idText(raw.text) || idText(raw.title),
        author: author(raw),
        raw,
      }),
    ),
    ...records(activity.bugReports).map(
      (raw, place): FeedRow => ({
        ...common,
        kind: "bug",
        id: `b_${idText(raw.id) || place}`,
        at: idText(raw.createdAt) || idText(raw.at) || packAt,
        text: idText(raw.text) || idText(raw.message),
        author: user.displayName,
        raw,
      }),
    ),
  ];
}

/**
 * A value that is no list counts as empty, and entries that are no objects are dropped.
 */
const records = (value: unknown): Json[] => (Array.isArray(value) ? value.filter(isObject) : []);

/**
 * The letter keeps kinds apart: a comment "k1" is row "c_k1", a tip "k1" is "t_k1". An entry
 * without an id gets a random one, so its row is named differently after each rebuild.
 */
const rowId = (prefix: string, { id }: Json): string => `${prefix}_${idText(id) || Math.random()}`;

/** Which list of a pack holds the source of a row, by the letter that the row's id begins with. */
const SOURCES = { c: "itemComments", t: "priceTips", p: "portfolio", b: "bugReports" } as const;

/** Takes a row off the list and its source out of the inbox; what was merged into this copy's own lists stays. */
export function removeFeedItem(feedId: string): boolean {
  // "c_k1" leads to the comments. An id with none of the four prefixes finds no source, and then
  // only the feed is filtered.
  const source = Object.entries(SOURCES).find(([letter]) => feedId.startsWith(`${letter}_`));
  const isSource = (entry: unknown) => isObject(entry) && `${source?.[0]}_${idText(entry.id)}` === feedId;
  const without = (list: unknown) => (Array.isArray(list) ? list.filter((entry) => !isSource(entry)) : list);
  const inbox = loadInbox().map((pack) => {
    const lists = source && pack?.activity?.[source[1]];
    if (!lists) return pack;
    // Posts and bug reports are plain lists, while comments and tips are maps of lists, so each
    // inner list is filtered under its key.
    const rest = Array.isArray(lists)
      ? without(lists)
      : Object.fromEntries(Object.entries(lists).map(([key, list]) => [key, without(list)]));
    return { ...pack, activity: { ...pack.activity, [source[1]]: rest } };
  });
  AppDB.put(
    FEED,
    loadFeed().filter(({ id }) => id !== feedId),
    { refused: "" },
  );
  AppDB.put(INBOX, inbox, { refused: "" });
  return true;
}

/**
 * Takes the post out of this copy's portfolio as well as out of feed and inbox. A merged post
 * keeps the id it had in the pack, so post "k1" is row "p_k1". The id is then tried once more as a
 * complete row id.
 */
export function deleteLivePortfolioPost(postId: string): boolean {
  const posts = AppDB.list("portfolio").filter((post) => post.id !== postId);
  AppDB.put("portfolio", posts, { refused: "" });
  removeFeedItem(`p_${postId}`);
  return removeFeedItem(postId);
}
