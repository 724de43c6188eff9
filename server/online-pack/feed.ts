import type { Json } from "../../public/common/json.ts";
import { type Caller, firstText, now, Refusal, type Router, textOf } from "./http.ts";
import type { People } from "./people.ts";
import type { FeedComment, FeedPost, PostMedia, Raw, Visibility } from "./records.ts";
import { type PackStore, upper } from "./store.ts";

const NOBODY = "کاربر";
const POSTS = 200;
const REMARKS = 400;

type OwnMedia = (entries: unknown, userId: string) => PostMedia[];

/** The public feed: posts, comments on posts and on catalogue items, price quotes, likes and reactions. */
export function feedRoutes(
  { open, signedIn }: Router,
  store: PackStore,
  { nameOf, publicIdOf }: People,
  ownMedia: OwnMedia,
): void {
  const { posts, comments, quotes, newId, save } = store;
  const feedFor = feedReader(store);

  /** Tells which posts a caller may see. */
  const sight = (caller: Caller | null) => {
    const publicId = caller ? upper(publicIdOf(caller.id)) : "";
    return (post: FeedPost): boolean =>
      isPublic(post) ||
      (!!caller && post.from === caller.id) ||
      (post.visibility === "private" &&
        !!publicId &&
        !!post.privateUsers?.some((one) => upper(one) === publicId));
  };

  const ownPost = (id: unknown, caller: Caller): FeedPost => {
    const post = posts.get(textOf(id));
    if (!post) throw new Refusal("NOT_FOUND");
    if (post.from !== caller.id && !caller.isAdmin) throw new Refusal("FORBIDDEN", 403);
    return post;
  };

  open("get", "/feed", ({ caller }) => feedFor(sight(caller)));

  signedIn("post", "/feed/posts", ({ body, caller }) => {
    const id = newId("p", posts);
    const post = posts.set(id, {
      id,
      from: caller.id,
      name: textOf(nameOf(caller, body.name) || NOBODY, 80),
      title: textOf(body.title, 120),
      text: textOf(body.text, 4000),
      image: "",
      media: ownMedia(body.media, caller.id),
      visibility: visibilityOf(body.visibility) ?? "public",
      privateUsers: textsOf(body.privateUsers) ?? [],
      at: now(),
      likes: [],
      reactions: {},
      comments: [],
    });
    posts.cap(400, 300);
    save();
    return { post };
  });

  signedIn("put", "/feed/posts/:id", ({ request, body, caller }) => {
    const { id } = ownPost(request.params.id, caller);
    const post = posts.set(id, {
      text: "text" in body ? textOf(body.text, 4000) : undefined,
      title: "title" in body ? textOf(body.title, 120) : undefined,
      visibility: visibilityOf(body.visibility),
      privateUsers: textsOf(body.privateUsers),
      media: Array.isArray(body.media) ? ownMedia(body.media, caller.id) : undefined,
      updatedAt: now(),
    });
    save();
    return { post };
  });

  signedIn("delete", "/feed/posts/:id", ({ request, caller }) => {
    const { id } = ownPost(request.params.id, caller);
    posts.remove([id]);
    comments.remove(comments.list.filter(({ postId }) => postId === id).map((comment) => comment.id));
    save();
    return {};
  });

  signedIn("post", "/feed/comments", ({ body, caller }) => {
    const id = newId("c", comments);
    const comment = comments.set(id, {
      id,
      postId: firstText(body.postId, body.itemId),
      text: textOf(body.text, 1000),
      from: caller.id,
      name: nameOf(caller) || NOBODY,
      at: now(),
    });
    save();
    return { comment };
  });

  signedIn("post", "/feed/quotes", ({ body, caller }) => {
    const id = newId("q", quotes);
    const quote = quotes.set(id, {
      id,
      itemId: textOf(body.itemId),
      price: Number(body.price ?? 0),
      note: textOf(body.note, 500),
      from: caller.id,
      name: nameOf(caller) || NOBODY,
      at: now(),
    });
    save();
    return { quote };
  });

  for (const [path, rows] of [
    ["/feed/comments/:id", comments],
    ["/feed/quotes/:id", quotes],
  ] as const) {
    signedIn("delete", path, ({ request, caller }) => {
      if (!caller.isAdmin) throw new Refusal("FORBIDDEN", 403);
      rows.remove([textOf(request.params.id)]);
      save();
      return {};
    });
  }

  signedIn("post", "/feed/engage", ({ body, caller }) => {
    const post = posts.get(textOf(body.postId));
    if (!post || !sight(caller)(post)) throw new Refusal("NOT_FOUND");
    const name = nameOf(caller, body.name) || NOBODY;
    const engage = ENGAGEMENTS.get(textOf(body.kind));
    if (engage) posts.set(post.id, engage(post, caller.id, body));
    if (body.kind === "comment") {
      const id = newId("c", comments);
      const remark = { text: textOf(body.text, 1000), from: caller.id, name, authorName: name, at: now() };
      posts.set(post.id, { comments: [...(post.comments ?? []), { id, ...remark }] });
      comments.set(id, { id, postId: post.id, ...remark });
    }
    save();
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

const visibilityOf = (value: unknown): Visibility | undefined =>
  (["public", "private", "personal"] as const).find((one) => one === value);

const textsOf = (value: unknown): string[] | undefined =>
  Array.isArray(value) ? value.slice(0, 100).map((one) => textOf(one)) : undefined;

const ENGAGEMENTS = new Map<string, (post: FeedPost, userId: string, body: Json) => Partial<FeedPost>>([
  ["like", ({ likes = [] }, userId) => ({ likes: likes.includes(userId) ? likes : [...likes, userId] })],
  ["unlike", ({ likes = [] }, userId) => ({ likes: likes.filter((one) => one !== userId) })],
  [
    "react",
    ({ reactions = {} }, userId, body) => {
      const others = new Map(
        Object.entries(reactions).map(([emoji, users]) => [emoji, users.filter((one) => one !== userId)]),
      );
      const emoji = textOf(body.emoji);
      if (emoji) others.set(emoji, [...(others.get(emoji) ?? []), userId]);
      return { reactions: Object.fromEntries(others) };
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
    const mayRead = ({ postId }: FeedComment) => {
      const post = posts.get(postId);
      return !post || maySee(post);
    };
    const answer = {
      ok: true,
      posts: newest(posts.list, POSTS, maySee),
      comments: newest(served(), REMARKS, mayRead),
      quotes: quotes.list.slice(-REMARKS),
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
    return restricted.some(maySee) ? feed(maySee) : (everybodys ??= feed(isPublic));
  };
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
    for (; seen < comments.list.length; seen++) {
      const comment = comments.list[seen]!;
      if (posts.get(comment.postId) || !/^p_\d+$/.test(comment.postId)) served.push(comment);
    }
    return served;
  };
}

function newest<T>(rows: readonly T[], most: number, passes: (row: T) => boolean): T[] {
  const found: T[] = [];
  for (let i = rows.length - 1; i >= 0 && found.length < most; i--)
    if (passes(rows[i]!)) found.push(rows[i]!);
  return found.reverse();
}
