/*
 * Registers the feed's routes over the stored posts, comments and quotes. `sight` makes the test
 * of which posts a caller may see; reading and engaging both go through it. Reading ends in
 * `feedReader`, which keeps one answer for everybody who sees public posts only, until a revision
 * of one of the three tables changes. A comment made by engaging is stored twice under one id, in
 * its post and in the comments table; one from the comments route is in the table alone.
 */
import { Refusal } from "../fields.ts";
import { newestFairly } from "../shares.ts";
import { type Given, NEWEST_KEPT } from "../takes.ts";
import { type Caller, firstText, now, type Router } from "./http.ts";
import type { People } from "./people.ts";
import type { FeedComment, FeedPost, PostMedia, Raw } from "./records.ts";
import { type PackStore, upper } from "./store.ts";

const NOBODY = "کاربر";
const POSTS = 200;
const REMARKS = 400;
/** How many comments stay with a post. */
const POST_COMMENTS = 200;
/** A post keeps the signs that nobody gives any more up to so many. */
const POST_SIGNS = 50;
/** Every phone fetches the feed again and again: it gets no longer than this, in characters. */
const MOST_SERVED = { posts: 800_000, remarks: 200_000 };

const author = ({ from }: { from: string }): string => from;

type OwnMedia = (entries: readonly { id: string }[], userId: string) => PostMedia[];

/** The public feed: posts, comments on posts and on catalogue items, price quotes, likes and reactions. */
export function feedRoutes(
  { open, signedIn }: Router,
  store: PackStore,
  { nameOf, publicIdOf }: People,
  ownMedia: OwnMedia,
): void {
  const { posts, comments, quotes, newId } = store;
  const feedFor = feedReader(store);

  /** Tells which posts a caller may see. */
  const sight = (caller: Caller | null) => {
    // Empty for a visitor or a caller without a public id. The test below asks for a filled one,
    // so an empty entry among a post's private users matches nobody.
    const publicId = caller ? upper(publicIdOf(caller.id)) : "";
    return (post: FeedPost): boolean =>
      isPublic(post) ||
      (!!caller && post.from === caller.id) ||
      (post.visibility === "private" &&
        !!publicId &&
        !!post.privateUsers?.some((one) => upper(one) === publicId));
  };

  const ownPost = (id: string, caller: Caller): FeedPost => {
    // A missing post is told from somebody else's, which gets a 403; an admin passes for any post.
    const post = posts.get(id);
    if (!post) throw new Refusal("NOT_FOUND");
    if (post.from !== caller.id && !caller.isAdmin) throw new Refusal("FORBIDDEN", 403);
    return post;
  };

  open("GET /online/feed", ({ caller }) => feedFor(sight(caller)));

  signedIn("POST /online/feed/posts", ({ given, caller }) => {
    const id = newId("p", posts);
    const post = posts.set(id, {
      id,
      from: caller.id,
      name: nameOf(caller, given.name) || NOBODY,
      title: given.title,
      text: given.text,
      image: "",
      media: ownMedia(given.media ?? [], caller.id),
      visibility: given.visibility ?? "public",
      privateUsers: given.privateUsers ?? [],
      at: now(),
      likes: [],
      reactions: {},
      comments: [],
    });
    posts.cap(400, 300);
    return { post };
  });

  signedIn("PUT /online/feed/posts/:id", ({ given: { media, ...given }, caller }) => {
    ownPost(given.id, caller);
    const post = posts.set(given.id, {
      ...given,
      media: media && ownMedia(media, caller.id),
      updatedAt: now(),
    });
    return { post };
  });

  signedIn("DELETE /online/feed/posts/:id", ({ given: { id }, caller }) => {
    ownPost(id, caller);
    posts.remove([id]);
    // Only the table's comments need this; those kept inside the post go with its row.
    comments.remove(comments.list.filter(({ postId }) => postId === id).map((comment) => comment.id));
    return {};
  });

  // One field holds either kind of target: a comment on a catalogue item has the item's id as its
  // `postId`. `servedComments` later tells the two apart by the form of the id.
  signedIn("POST /online/feed/comments", ({ given: { postId, itemId, text }, caller }) => {
    const id = newId("c", comments);
    const comment = comments.set(id, {
      id,
      postId: firstText(postId, itemId),
      text,
      from: caller.id,
      name: nameOf(caller) || NOBODY,
      at: now(),
    });
    comments.capUnder(caller.id, NEWEST_KEPT.comments);
    return { comment };
  });

  signedIn("POST /online/feed/quotes", ({ given, caller }) => {
    const id = newId("q", quotes);
    // Sender, name and time come after the sent fields, so they win over any of the same name.
    const quote = quotes.set(id, {
      id,
      ...given,
      from: caller.id,
      name: nameOf(caller) || NOBODY,
      at: now(),
    });
    quotes.capUnder(caller.id, NEWEST_KEPT.quotes);
    return { quote };
  });

  for (const [route, rows] of [
    ["DELETE /online/feed/comments/:id", comments],
    ["DELETE /online/feed/quotes/:id", quotes],
  ] as const) {
    // Admins only: whoever wrote the comment or quote is refused as well.
    signedIn(route, ({ given: { id }, caller }) => {
      if (!caller.isAdmin) throw new Refusal("FORBIDDEN", 403);
      rows.remove([id]);
      return {};
    });
  }

  signedIn("POST /online/feed/engage", ({ given, caller }) => {
    const post = posts.get(given.postId);
    // A post the caller may not see gets the same answer as one that does not exist, so its
    // existence is not given away.
    if (!post || !sight(caller)(post)) throw new Refusal("NOT_FOUND");
    const name = nameOf(caller, given.name) || NOBODY;
    const engage = ENGAGEMENTS.get(given.kind);
    if (engage) posts.set(post.id, engage(post, caller.id, given));
    if (given.kind === "comment") {
      const id = newId("c", comments);
      const remark = { text: given.text, from: caller.id, name, authorName: name, at: now() };
      const all = [...(post.comments ?? []), { id, ...remark }];
      posts.set(post.id, { comments: newestFairly(all, POST_COMMENTS, author) });
      comments.set(id, { id, postId: post.id, ...remark });
      comments.capUnder(caller.id, NEWEST_KEPT.comments);
    }
    return {
      post: {
        ...post,
        likes: post.likes ?? [],
        reactions: post.reactions ?? {},
        comments: post.comments ?? [],
      },
    };
  });
}

const isPublic = ({ visibility = "public" }: FeedPost): boolean => visibility === "public";

const ENGAGEMENTS = new Map<
  string,
  (post: FeedPost, userId: string, said: Given<"POST /online/feed/engage">) => Partial<FeedPost>
>([
  ["like", ({ likes = [] }, userId) => ({ likes: likes.includes(userId) ? likes : [...likes, userId] })],
  ["unlike", ({ likes = [] }, userId) => ({ likes: likes.filter((one) => one !== userId) })],
  [
    "react",
    ({ reactions = {} }, userId, { emoji }) => {
      // A user has one sign per post: the old one is taken away everywhere before the new one is
      // added. With A: [u1, u2] and B: [u3], u1 choosing B leaves A: [u2] and B: [u3, u1]. Without
      // an emoji the old sign is just taken back.
      const others = new Map(
        Object.entries(reactions).map(([emoji, users]) => [emoji, users.filter((one) => one !== userId)]),
      );
      if (emoji) others.set(emoji, [...(others.get(emoji) ?? []), userId]);
      // Signs without users stay while there are at most 50 in all; from the 51st on, every empty
      // one is dropped. Signs in use are kept however many there are.
      const signs = [...others].filter(([, users]) => users.length || others.size <= POST_SIGNS);
      return { reactions: Object.fromEntries(signs) };
    },
  ],
]);

/** Answers the feed of whoever may see the posts that pass the test. Most see what everybody sees: that is kept. */
function feedReader({ posts, comments, quotes }: PackStore) {
  let revision = "";
  let restricted: readonly FeedPost[] = [];
  let everybodys: Raw | null = null;
  const served = servedComments({ posts, comments });

  const feed = (maySee: (post: FeedPost) => boolean): Raw => {
    // A comment whose post is not found passes, since it belongs to a catalogue item; those of
    // deleted posts are already left out by `servedComments`.
    const mayRead = ({ postId }: FeedComment) => {
      const post = posts.get(postId);
      return !post || maySee(post);
    };
    // Chosen by count first, then again by size once the comments inside are thinned out, so that
    // long discussions do not use up the room for posts.
    const shown = newestFairly(posts.list, POSTS, author, undefined, maySee);
    const answer = {
      ok: true,
      posts: newestFairly(withNewestComments(shown), POSTS, author, MOST_SERVED.posts),
      comments: newestFairly(served(), REMARKS, author, MOST_SERVED.remarks, mayRead),
      quotes: newestFairly(quotes.list, REMARKS, author, MOST_SERVED.remarks),
    };
    return Buffer.from(JSON.stringify(answer));
  };

  return (maySee: (post: FeedPost) => boolean): Raw => {
    const current = `${posts.revision} ${comments.revision} ${quotes.revision}`;
    if (revision !== current) {
      revision = current;
      restricted = posts.list.filter((post) => !isPublic(post));
      everybodys = null;
    }
    // Whoever may see even one restricted post gets an answer built for this request alone, which
    // is not kept. Everyone else shares the public one, built at the first request after a change.
    return restricted.some(maySee) ? feed(maySee) : (everybodys ??= feed(isPublic));
  };
}

/** However much was said, it pushes no post out of the answer. */
function withNewestComments(posts: FeedPost[]): FeedPost[] {
  // The comments come grouped by post, so they are put in order of time across all posts before
  // the newest are picked.
  const all = posts.flatMap(({ comments }) => comments ?? []).sort((a, b) => (a.at < b.at ? -1 : 1));
  // Holds the comment objects themselves, so the filter below finds them by identity, not by id.
  const newest = new Set(newestFairly(all, 2 * REMARKS, author, MOST_SERVED.remarks));
  if (newest.size === all.length) return posts;
  return posts.map((post) => ({ ...post, comments: post.comments?.filter((one) => newest.has(one)) }));
}

/** The comments but for those on posts that are gone; worked out anew only after something was removed. */
function servedComments({ posts, comments }: Pick<PackStore, "posts" | "comments">): () => FeedComment[] {
  let removals = -1;
  let seen = 0;
  let served: FeedComment[] = [];
  return () => {
    if (removals !== posts.removals + comments.removals) {
      removals = posts.removals + comments.removals;
      seen = 0;
      served = [];
    }
    // Goes on where the last call stopped: with 500 seen and 503 in the list, three are looked at.
    // This relies on new comments coming at the end; a removal shifts places, hence the restart
    // above.
    for (; seen < comments.list.length; seen++) {
      const comment = comments.list[seen]!;
      // An id such as p_12 names a post, and its comment is dropped when that post is gone. Any
      // other form is taken for a catalogue item and stays.
      if (posts.get(comment.postId) || !/^p_\d+$/.test(comment.postId)) served.push(comment);
    }
    return served;
  };
}
