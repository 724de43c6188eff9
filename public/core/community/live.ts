/*
 * Merges one activity pack into the lists stored on this phone and reports how many posts,
 * comments and tips were taken. The pack's author is worked out first, because entries that do not
 * name their own author or device are filled from him. Each part then reads its stored list,
 * combines it with the incoming one and writes the result back. Incoming parts are of unknown
 * form, so they pass through helpers that turn anything unsuitable into an empty map or list.
 */
import { idText, newId } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import type { ItemComment, PriceTip } from "../../common/records.ts";
import type { LeaderboardEntry } from "../games/scores.ts";
import { AppDB } from "../store/db.ts";
import { type ActivityPack, type Author, authorOf } from "./activity-pack.ts";
import { fillGaps, isOwnPost, newestPostsFirst, postIds } from "./merge-posts.ts";
import type { PortfolioPost } from "./posts.ts";
import { type Incoming, storeRemarks, withEntries } from "./remarks.ts";

/** Brings what others said and showed into this phone's own lists, beside what it has. */

export interface MergeCounts {
  posts: number;
  comments: number;
  tips: number;
}

const NOTHING: MergeCounts = { posts: 0, comments: 0, tips: 0 };
const MOST_PLAYERS = 100;

/** Counts only what the store took. */
export function mergeActivityIntoLive(pack: ActivityPack | null | undefined): MergeCounts {
  const activity = pack?.activity;
  if (!pack || !isObject(activity)) return NOTHING;
  const author = authorOf(pack);
  const at = idText(pack.at) || new Date().toISOString();
  enterUser(author, pack);
  const posts = mergePosts(activity.portfolio, author, at);
  const comments = mergeEntries<ItemComment>("itemComments", activity.itemComments, "rc", author);
  // A tip counts only with a price above zero; 0, a negative or a text that Number cannot read is
  // passed over.
  const tips = mergeEntries<PriceTip>(
    "priceTips",
    activity.priceTips,
    "rt",
    author,
    ({ price }) => Number(price) > 0,
  );
  mergeReactions(activity.itemReactions);
  mergeScores(activity.gameLeaderboard, author, at);
  return { posts, comments, tips };
}

/**
 * Arrays are shut out as well, since their positions would otherwise be taken for keys.
 */
const mapOf = (value: unknown): Json => (isObject(value) && !Array.isArray(value) ? value : {});

/**
 * Writes the author under his id. The name is replaced each time, while an avatar, tagline,
 * profile or phone list that this pack lacks is carried over from the earlier entry.
 */
function enterUser({ id, name, avatar, tagline }: Author, { user }: ActivityPack): void {
  const users = mapOf(AppDB.anyValue("communityUsers"));
  const before = mapOf(own(users, id));
  const profile = mapOf(user?.profile);
  const entry = {
    id,
    name,
    avatar: avatar || before.avatar || "",
    tagline: tagline || before.tagline || "",
    profile: user?.profile ?? before.profile ?? {},
    phones: profile.phones ?? before.phones ?? [],
    updatedAt: new Date().toISOString(),
  };
  storeRemarks({ communityUsers: { ...users, [id]: entry } });
}

function mergePosts(incoming: unknown, author: Author, packAt: string): number {
  const posts = [...AppDB.list("portfolio")] as PortfolioPost[];
  // A post can be known by several ids, and each leads to its position. The positions hold only
  // while the list keeps its order, so sorting waits until the end.
  const places = new Map(posts.flatMap((post, place) => postIds(post).map((id) => [id, place] as const)));
  let count = 0;
  for (const given of Array.isArray(incoming) ? incoming.filter(isObject) : []) {
    // Posts in a user's pack are written without a visibility, so a missing one must pass; only
    // those marked as personal or private are skipped.
    if (given.visibility === "personal" || given.visibility === "private") continue;
    const id = idText(given.id) || newId("cp", (one) => places.has(one));
    // With three stored posts, an unknown id goes to place 3, the end of the list. Noting that
    // place below makes a second entry with the same id land there too instead of adding another
    // post.
    const place = places.get(id) ?? posts.length;
    posts[place] = joined(posts[place], { ...given, id }, author, packAt);
    places.set(id, place);
    count++;
  }
  // Counts new and updated posts alike, and answers 0 if the store refuses.
  return count && storeRemarks({ portfolio: newestPostsFirst(posts) }) ? count : 0;
}

/** The phone's own post, or one with pictures or from the server, keeps what it has: a pack carries little of a post. */
function joined(
  known: PortfolioPost | undefined,
  given: Json & { id: string },
  author: Author,
  at: string,
): PortfolioPost {
  const isFuller = known && (isOwnPost(known) || !!known.media?.length || !!known.remoteId);
  if (isFuller) return fillGaps(known, given);
  // The fixed fields follow the spread, so the file's own visibility or origin cannot override
  // them. The device id is that of the pack's author even when the post names another author.
  return {
    ...given,
    visibility: "public",
    fromCommunity: true,
    authorId: idText(given.authorId) || author.id,
    authorName: idText(given.authorName) || author.name,
    authorAvatar: idText(given.authorAvatar) || author.avatar,
    authorDeviceId: author.id,
    createdAt: idText(given.createdAt) || idText(given.at) || at,
  };
}

/**
 * Spreads the lists by item into single entries, fills in id, author and device where missing, and
 * lets withEntries combine them with the stored ones. Nothing is written when no entry was added.
 */
function mergeEntries<T extends ItemComment | PriceTip>(
  key: "itemComments" | "priceTips",
  lists: unknown,
  prefix: string,
  author: Author,
  isSound: (entry: T) => boolean = () => true,
): number {
  const incoming = Object.entries(mapOf(lists)).flatMap(([itemKey, entries]) =>
    (Array.isArray(entries) ? entries : [])
      .filter((entry): entry is T => isObject(entry) && isSound(entry as unknown as T))
      .map(
        (entry): Incoming<T> => ({
          key: itemKey,
          entry: {
            ...entry,
            id: idText(entry.id) || newId(prefix),
            fromCommunity: true,
            author: entry.author || author.name,
            deviceId: entry.deviceId || author.id,
          },
        }),
      ),
  );
  const { lists: merged, added } = withEntries<T>(AppDB.anyValue(key), incoming);
  return added && storeRemarks({ [key]: merged }) ? added : 0;
}

/** What the other phone says of an item stands beside what is known of it, and over it where both say something. */
function mergeReactions(incoming: unknown): void {
  const entries = Object.entries(mapOf(incoming));
  if (!entries.length) return;
  const reactions = mapOf(AppDB.anyValue("itemReactions"));
  const merged = entries.map(([key, value]) => {
    // The merge goes one level deep: known { a: 1, b: 2 } with incoming { b: 3 } gives { a: 1, b:
    // 3 }. If either side is no object, the known value stays, and the incoming one counts only
    // where nothing is known.
    const known = own(reactions, key);
    return [key, isObject(known) && isObject(value) ? { ...known, ...value } : (known ?? value)] as const;
  });
  AppDB.putAny(
    "itemReactions",
    { ...reactions, ...Object.fromEntries(merged) },
    { refused: "", isOthers: true },
  );
}

/** Each player stands once on a game's board, with the best score. */
function mergeScores(incoming: unknown, author: Author, packAt: string): void {
  const games = Object.entries(mapOf(incoming));
  if (!games.length) return;
  const boards = mapOf(AppDB.anyValue("pelmaroGameLeaderboard"));
  const merged = games.map(([game, entries]) => {
    const known = own(boards, game);
    const players = new Map<string, LeaderboardEntry>();
    // Known players go in first, so that incoming scores are measured against them.
    for (const entry of rows<LeaderboardEntry>(known)) players.set(idText(entry.userId), entry);
    for (const { userId, name, score, at } of rows<LeaderboardEntry>(entries)) {
      // A score without a user id is credited to the pack's author.
      const id = idText(userId) || author.id;
      const points = Number(score) || 0;
      // Against a known 50, another 50 changes nothing and 60 replaces the entry. A player not yet
      // on the board enters with any score, even 0.
      if (players.has(id) && points <= (Number(players.get(id)!.score) || 0)) continue;
      players.set(id, {
        userId: id,
        name: idText(name) || author.name,
        score: points,
        at: idText(at) || packAt,
        fromCommunity: true,
      });
    }
    const best = [...players.values()].sort((a, b) => (Number(b.score) || 0) - (Number(a.score) || 0));
    // Cutting after the sort drops the lowest scores.
    return [game, best.slice(0, MOST_PLAYERS)] as const;
  });
  // Boards of games that the pack does not mention are carried over by the spread.
  AppDB.putAny(
    "pelmaroGameLeaderboard",
    { ...boards, ...Object.fromEntries(merged) },
    { refused: "", isOthers: true },
  );
}

const rows = <T>(value: unknown): T[] => (Array.isArray(value) ? value.filter(isObject) : []) as T[];
