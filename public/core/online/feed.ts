import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import { parseNumber } from "../../common/money.ts";
import { newestFirst } from "../../common/order.ts";
import type { ItemComment, PriceTip } from "../../common/records.ts";
import { isOwnPost, newestPostsFirst, postIds } from "../community/merge-posts.ts";
import type { PortfolioPost, PostComment, PostSlide } from "../community/posts.ts";
import { type Incoming, storeRemarks, withEntries } from "../community/remarks.ts";
import { deletedIds, postsToSend } from "../community/unsent.ts";
import { AppDB } from "../store/db.ts";
import { othersEntries } from "../store/others-texts.ts";

/** What the public feed says, merged into the phone's own lists. Nothing is taken from the phone. */

/** The feed, made sound: texts are texts, lists are lists. */
export interface Feed {
  posts: ServerPost[];
  comments: ServerRemark[];
  quotes: ServerQuote[];
}

interface ServerRemark {
  id: string;
  /** A catalogue item's key, or a post's id. */
  key: string;
  text: string;
  from: string;
  name: string;
  at: string;
}

interface ServerQuote extends ServerRemark {
  price: number;
}

interface ServerPost extends Omit<ServerRemark, "key"> {
  title: string;
  image: string;
  visibility: PortfolioPost["visibility"];
  media: { id: string; type: string; mime: string }[];
  likes?: string[];
  reactions?: Record<string, string[]>;
  comments: ServerRemark[];
  /** The user has changed the post, and the server has not heard of it yet. */
  outdated?: boolean;
}

export interface Viewer {
  /** The user's id on the server; empty without a session. */
  account: string;
  /** What the phone's own comments and tips carry. */
  device: string;
}

const MOST_POSTS = 200;
const UNTITLED = "نمونه کار";
const NOBODY = "کاربر";

const rows = (value: unknown): Json[] =>
  Array.isArray(value) ? value.filter((row) => isObject(row) && idText(row.id)) : [];

export function readFeed(answer: Json): Feed {
  return {
    posts: rows(answer.posts).map((post) => ({
      ...remarkOf(post),
      title: idText(post.title),
      image: idText(post.image),
      visibility:
        post.visibility === "private" || post.visibility === "personal" ? post.visibility : "public",
      media: rows(post.media).map(({ id, type, mime }) => ({
        id: idText(id),
        type: type === "video" ? type : "image",
        mime: idText(mime),
      })),
      likes: Array.isArray(post.likes) ? post.likes.map(idText) : undefined,
      reactions: isObject(post.reactions) ? reactionsOf(post.reactions) : undefined,
      comments: rows(post.comments).map(remarkOf),
    })),
    comments: rows(answer.comments).map(remarkOf),
    quotes: rows(answer.quotes).map((quote) => ({
      ...remarkOf(quote),
      key: idText(quote.itemId) || "feed",
      text: idText(quote.note),
      price: typeof quote.price === "number" ? quote.price : 0,
    })),
  };
}

const remarkOf = (row: Json): ServerRemark => ({
  id: idText(row.id),
  key: idText(row.postId) || idText(row.itemId) || "feed",
  text: idText(row.text),
  from: idText(row.from),
  name: idText(row.name) || idText(row.authorName),
  at: idText(row.at),
});

const reactionsOf = (reactions: Json): Record<string, string[]> =>
  Object.fromEntries(
    Object.entries(reactions).map(([sign, users]) => [sign, Array.isArray(users) ? users.map(idText) : []]),
  );

const byline = ({ id, name, from, at }: ServerRemark) => ({
  id,
  author: name,
  deviceId: from,
  at,
  remote: true,
});

/** Comments on items stand under the item's key, those on posts under the post's id. */
export function mergeComments(stored: unknown, { comments }: Feed, viewer: Viewer) {
  const incoming = comments.map(
    (comment): Incoming<ItemComment> => ({
      key: comment.key,
      entry: { ...byline(comment), text: comment.text, reactions: {} },
    }),
  );
  return withEntries(
    stored,
    incoming,
    (own, entry) => isOwnCopy(own, entry, viewer) && own.text === entry.text,
  );
}

export function mergeQuotes(stored: unknown, { quotes }: Feed, viewer: Viewer) {
  const sound = quotes.filter(({ price }) => Number.isFinite(price) && price > 0);
  const incoming = sound.map(
    (quote): Incoming<PriceTip> => ({
      key: quote.key,
      entry: { ...byline(quote), price: quote.price, note: quote.text, votes: {} },
    }),
  );
  return withEntries(
    stored,
    incoming,
    (own, entry) =>
      isOwnCopy(own, entry, viewer) &&
      parseNumber(own.price) === entry.price &&
      (own.note ?? "") === entry.note,
  );
}

/** An entry of this phone that has not met its copy on the server yet. */
const isOwnCopy = (
  own: ItemComment | PriceTip,
  { deviceId }: { deviceId: string },
  viewer: Viewer,
): boolean =>
  !own.remote &&
  !!viewer.account &&
  deviceId === viewer.account &&
  own.deviceId === viewer.device &&
  !/^[cq]_\d+$/.test(own.id);

/** The phone's posts with those of the feed, newest first; the same list when the feed says nothing new. */
export function mergePosts(
  stored: readonly PortfolioPost[],
  feed: Feed,
  viewer: Viewer,
  mediaAddress: (id: string) => string,
): readonly PortfolioPost[] {
  const posts = [...stored];
  const places = new Map(posts.flatMap((post, place) => postIds(post).map((id) => [id, place] as const)));
  const remarks = new Map<string, ServerRemark[]>();
  for (const comment of feed.comments)
    remarks.set(comment.key, [...(remarks.get(comment.key) ?? []), comment]);
  const news: PortfolioPost[] = [];
  for (const server of feed.posts) {
    const slides = server.media.map(
      ({ id, type, mime }): PostSlide => ({
        type,
        mime,
        remoteMediaId: id,
        data: mediaAddress(id),
      }),
    );
    const comments = [...server.comments, ...(remarks.get(server.id) ?? [])].map(commentOf);
    let place = places.get(server.id) ?? -1;
    if (place < 0) place = posts.findIndex((post) => isUnlinkedCopy(post, server, viewer));
    if (place < 0) news.push(updated(newPost(server, slides), server, slides, comments));
    else posts[place] = updated(linked(posts[place]!, server), server, slides, comments);
  }
  if (!news.length && posts.every((post, place) => post === stored[place])) return stored;
  return limited(withFewRemarks(newestPostsFirst([...news.reverse(), ...posts]), viewer));
}

/**
 * A post of this user that was published before its answer arrived: it has the server's slides or text. Nobody else's
 * takes over an equal text.
 */
function isUnlinkedCopy(post: PortfolioPost, server: ServerPost, { account }: Viewer): boolean {
  const isAuthors = !!server.from && (server.from === account || server.from === post.authorId);
  if (!isAuthors || !isOwnPost(post) || post.remoteId) return false;
  const text = (server.text || server.title).trim();
  const hasSlide = ({ id }: { id: string }) =>
    !!post.media?.some(({ remoteMediaId }) => remoteMediaId === id);
  return server.media.some(hasSlide) || (!!text && idText(post.caption || post.text) === text);
}

const linked = (post: PortfolioPost, { id }: ServerPost): PortfolioPost =>
  postIds(post).includes(id) ? post : { ...post, remoteId: id };

function newPost(server: ServerPost, slides: PostSlide[]): PortfolioPost {
  const { id, title, text, name, from, at, visibility, image } = server;
  const data = image || slides[0]?.data || "";
  const author = name.trim() || NOBODY;
  return {
    id,
    remoteId: id,
    title: title || text || UNTITLED,
    name,
    caption: text,
    text,
    data,
    type: "image",
    at,
    createdAt: at,
    author,
    authorName: author,
    authorId: from || id,
    visibility,
    remote: true,
    likes: [],
    comments: [],
    media: slides.length ? slides : data ? [{ type: "image", data }] : [],
  };
}

/**
 * What the server alone knows is its own: others' posts, and all likes, reactions and comments. In the user's own posts
 * it fills gaps.
 */
function updated(
  post: PortfolioPost,
  { name, title, text, visibility, likes, reactions, outdated }: ServerPost,
  slides: PostSlide[],
  comments: PostComment[],
): PortfolioPost {
  const isOwn = isOwnPost(post);
  const fields: Partial<PortfolioPost> = {
    ...(name.trim() && (!isOwn || !post.authorName) && { authorName: name.trim() }),
    ...(post.remote && !outdated && { title: title || text || UNTITLED, caption: text, text, visibility }),
    ...(likes && { likes }),
    ...(reactions && { reactions }),
    ...(slides.length && { media: isOwn ? withAddresses(post.media, slides) : slides }),
    comments: withComments(post.comments, comments),
  };
  const changes = Object.entries(fields).filter(
    ([field, value]) => JSON.stringify(post[field]) !== JSON.stringify(value),
  );
  return changes.length ? { ...post, ...Object.fromEntries(changes) } : post;
}

/** The phone's own slides; one whose picture is not on this phone gets the server's. */
function withAddresses(own: PostSlide[] | undefined, slides: PostSlide[]): PostSlide[] {
  if (!own?.length) return slides;
  if (own.length !== slides.length) return own;
  return own.map((slide, place) => ({
    ...slide,
    data: slide.data || slides[place]!.data,
    remoteMediaId: slide.remoteMediaId || slides[place]!.remoteMediaId,
  }));
}

const commentOf = ({ id, text, name, from, at }: ServerRemark): PostComment => ({
  id,
  text,
  authorName: name,
  authorId: from,
  at,
});

/** A comment that was written here stands once: it takes the id under which the server has it. */
function withComments(own: PostComment[] | undefined, incoming: PostComment[]): PostComment[] {
  const comments = Array.isArray(own) ? [...own] : [];
  const servers = new Set(incoming.map(({ id }) => id));
  for (const comment of incoming) {
    if (comments.some((one) => one?.id === comment.id)) continue;
    const copy = comments.findIndex(
      (one) => one && !servers.has(one.id) && one.authorId === comment.authorId && one.text === comment.text,
    );
    if (copy < 0) comments.push(comment);
    else comments[copy] = { ...comments[copy]!, id: comment.id };
  }
  return comments;
}

/** What others said under the user's posts, in characters. */
const MOST_REMARKS = 100_000;

/**
 * Of what others say under the user's own posts the newest stays. His phones exchange these posts, so it goes by
 * nothing that one of them alone has: else each would bring back what the other has dropped.
 */
function withFewRemarks(posts: PortfolioPost[], { account }: Viewer): PortfolioPost[] {
  const said = posts
    .filter(isOwnPost)
    .flatMap(({ authorId, comments }) =>
      (Array.isArray(comments) ? comments : []).filter(
        (one) => /^c_\d+$/.test(idText(one?.id)) && ![account, authorId].includes(one.authorId),
      ),
    );
  let room = MOST_REMARKS;
  const gone = new Set(
    newestFirst(said, ({ at }) => idText(at)).filter((comment) => {
      room -= JSON.stringify(comment).length;
      return room < 0;
    }),
  );
  if (!gone.size) return posts;
  return posts.map((post) =>
    post.comments?.some((comment) => gone.has(comment))
      ? { ...post, comments: post.comments.filter((comment) => !gone.has(comment)) }
      : post,
  );
}

/** Others' oldest posts make room; the user's own stay, and those that he has saved or said something under. */
function limited(posts: PortfolioPost[]): PortfolioPost[] {
  if (posts.length <= MOST_POSTS) return posts;
  const others = othersEntries(new Map([["portfolio", posts]]));
  const gone = new Set<object>(others.slice(0, posts.length - MOST_POSTS).map(({ entry }) => entry));
  return posts.filter((post) => !gone.has(post));
}

/** What the user deleted does not come back, and what he changed stays until the server has it. */
function withoutUnsent(posts: ServerPost[]): ServerPost[] {
  const deleted = deletedIds();
  const unsent = new Set(postsToSend().map(({ id }) => id));
  const changed = new Set(
    AppDB.list("portfolio").flatMap((post) => (unsent.has(post.id) ? postIds(post) : [])),
  );
  return posts
    .filter(({ id }) => !deleted.has(id))
    .map((post) => (changed.has(post.id) ? { ...post, media: [], outdated: true } : post));
}

/** Stores what the answer says, as far as there is room; each list by itself. */
export function mergeFeed(answer: Json, viewer: Viewer, mediaAddress: (id: string) => string): void {
  const whole = readFeed(answer);
  const feed = { ...whole, posts: withoutUnsent(whole.posts) };
  const comments = mergeComments(AppDB.get("itemComments"), feed, viewer);
  const quotes = mergeQuotes(AppDB.get("priceTips"), feed, viewer);
  const stored = AppDB.list("portfolio");
  const posts = mergePosts(stored, feed, viewer, mediaAddress);
  if (!comments.changed && !quotes.changed && posts === stored) return;
  storeRemarks({ itemComments: comments.lists, priceTips: quotes.lists, portfolio: posts });
}
