import { newId } from "../../common/ids.ts";
import { isObject } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import { AppDB } from "../store/db.ts";

/** Work samples, and what people say of them. Each change is made to the post as it is stored at that moment. */

export interface PostSlide {
  type?: string;
  /** What can be shown without the media store: a small picture, or an address on the server. */
  data?: string | null;
  src?: string;
  url?: string;
  mediaId?: string | null;
  name?: string;
  mime?: string;
  size?: number;
  remoteMediaId?: string;
}

export interface PostComment {
  id: string;
  text: string;
  authorId: string;
  authorName: string;
  at: string;
}

export interface PortfolioPost {
  id: string;
  type?: string;
  data?: string | null;
  image?: string;
  mediaId?: string | null;
  media?: PostSlide[];
  slides?: PostSlide[];
  caption?: string;
  title?: string;
  authorId?: string;
  authorName?: string;
  authorAvatar?: string;
  visibility?: "personal" | "private" | "public";
  privateUsers?: string[];
  /** Ids of those who like it. */
  likes?: string[];
  /** By reaction, the ids of those who chose it; nobody stands under two. */
  reactions?: Record<string, string[]>;
  comments?: PostComment[];
  createdAt?: string;
  updatedAt?: string;
  /** The id of its copy on the server. */
  remoteId?: string;
  /** It came from the server's feed. */
  remote?: boolean;
  /** It came from another device by a file. */
  fromCommunity?: boolean;
  [field: string]: unknown;
}

/** Who reacts or writes. */
export interface Author {
  id: string;
  name: string;
}

export const REACTIONS = ["👍", "🔥", "👏", "❤️", "😮", "😂"] as const;

/** The id under which the server has the post; empty for one that it does not have. */
export const serverIdOf = ({ id, remoteId }: PortfolioPost): string =>
  remoteId || (id.startsWith("p_") ? id : "");

export const loadPosts = (): PortfolioPost[] => AppDB.list("portfolio");

export const STORE_FULL_OF_POSTS =
  "حافظه متنی پر است.\nعکسها در حافظه جدا (IndexedDB) هستند؛ چند پست قدیمی را حذف کنید یا از تنظیمات «انتقال عکسهای قدیمی» را بزنید.";

/** A preview that stands in the list as well as in the media store may be this long, in characters. */
const PREVIEW = 12_000;

/** False when the store refused, which the user has been told. */
export function storePosts(posts: readonly PortfolioPost[]): boolean {
  const slim = (preview: number) => posts.map((post) => slimPost(post, preview));
  // the previews of all posts go before anything else does
  return AppDB.put("portfolio", slim(PREVIEW), { refused: STORE_FULL_OF_POSTS, smaller: slim(0) });
}

/** The post without the copies of what the media store holds. A picture that stands nowhere else stays. */
function slimPost(post: PortfolioPost, preview: number): PortfolioPost {
  const isCopy = ({ data, mediaId }: PostSlide) =>
    !!data &&
    (/^(blob|media):/.test(data) || (!!mediaId && data.startsWith("data:") && data.length >= preview));
  const slim = <T extends PostSlide>(slide: T): T => (isCopy(slide) ? { ...slide, data: "" } : slide);
  return post.media?.some(isCopy) || isCopy(post) ? slim({ ...post, media: post.media?.map(slim) }) : post;
}

/** Stores a changed post; null when it is gone or the store refused. */
export function changePost(
  id: string,
  change: (post: PortfolioPost) => Partial<PortfolioPost>,
): PortfolioPost | null {
  const posts = loadPosts();
  const post = posts.find((one) => one.id === id);
  if (!post) return null;
  const changed = { ...post, ...change(post) };
  return storePosts(posts.map((one) => (one === post ? changed : one))) ? changed : null;
}

export const likesOf = ({ likes = [] }: PortfolioPost): string[] => likes;
export const commentsOf = ({ comments = [] }: PortfolioPost): PostComment[] => comments;
export function reactorsOf({ reactions }: PortfolioPost, sign: string): string[] {
  const reactors = own(reactions, sign);
  return Array.isArray(reactors) ? reactors : [];
}

/** Likes the post, or takes the like back. */
export const toggleLike = (id: string, viewer: string): PortfolioPost | null =>
  changePost(id, (post) => {
    const others = likesOf(post).filter((one) => one !== viewer);
    return { likes: others.length < likesOf(post).length ? others : [...others, viewer] };
  });

/** Sets the viewer's one reaction, or takes it back when it is the same again. */
export const react = (id: string, viewer: string, sign: string): PortfolioPost | null =>
  changePost(id, (post) => {
    const chosen = !reactorsOf(post, sign).includes(viewer);
    const signs = new Set([...Object.keys(post.reactions ?? {}), sign]);
    const entries = [...signs].map((one): [string, string[]] => {
      const others = reactorsOf(post, one).filter((reactor) => reactor !== viewer);
      return [one, chosen && one === sign ? [...others, viewer] : others];
    });
    return { reactions: Object.fromEntries(entries.filter(([, reactors]) => reactors.length)) };
  });

/** Null also for a text without words. */
export function commentOn(id: string, author: Author, typed: string): PortfolioPost | null {
  const text = typed.trim();
  if (!text) return null;
  return changePost(id, (post) => {
    const comments = commentsOf(post);
    const taken = (one: string) => comments.some((comment) => comment.id === one);
    const comment: PostComment = {
      id: newId("c", taken),
      text,
      authorId: author.id,
      authorName: author.name,
      at: new Date().toISOString(),
    };
    return { comments: [...comments, comment] };
  });
}

/** What can be shown of a post, in its order. */
export function slidesOf(post: PortfolioPost): PostSlide[] {
  const shown = ({ data, src, url, mediaId }: PostSlide) => !!(data || src || url || mediaId);
  const slides = (post.media?.length ? post.media : post.slides) ?? [];
  const usable = slides.filter(shown);
  if (usable.length) return usable;
  return [
    { type: "image", data: post.image },
    { type: post.type || "image", data: post.data, mediaId: post.mediaId },
  ]
    .filter(shown)
    .slice(0, 1);
}

const savedId = (entry: string | { id: string }): string => String(isObject(entry) ? entry.id : entry);

/** The latest saved first. */
export const savedIds = (): string[] => AppDB.list("savedPosts").map(savedId);

export const isSaved = (id: string): boolean => savedIds().includes(id);

export const savePost = (id: string): boolean =>
  isSaved(id) || AppDB.put("savedPosts", [id, ...AppDB.list("savedPosts")]);

export const unsavePost = (id: string): boolean =>
  AppDB.put(
    "savedPosts",
    AppDB.list("savedPosts").filter((entry) => savedId(entry) !== id),
  );

/** By its type as declared, else by what its address says of it. */
export function isPortfolioVideoMedia(slide: PostSlide | null | undefined, source = ""): boolean {
  if (!slide) return false;
  const mime = (slide.mime ?? "").toLowerCase();
  const type = (slide.type ?? "").toLowerCase();
  if (mime.startsWith("image/") || /^data:image\//i.test(source) || type === "image") return false;
  if (type === "video" || (mime || type).startsWith("video/")) return true;
  return /\.(mp4|mov|webm|mkv|3gp|avi)([?#].*)?$|^data:video\/|^blob:/i.test(source);
}
