import { newId, takenIn } from "../../common/ids.ts";
import { AppDB } from "../store/db.ts";
import { postIds } from "./merge-posts.ts";
import {
  changePost,
  loadPosts,
  type PortfolioPost,
  type PostSlide,
  serverIdOf,
  storePosts,
} from "./posts.ts";
import { forgetSending, rememberDeletion, rememberSending } from "./unsent.ts";
import { getViewer, isOwner } from "./viewer.ts";

/** The user's own work samples, as he makes, changes and takes them away. */

export const MAX_SLIDES = 10;

export interface PostContent {
  media: PostSlide[];
  caption: string;
  visibility: NonNullable<PortfolioPost["visibility"]>;
  /** The friends that a private post is for. */
  privateUsers: string[];
}

const UNTITLED = "نمونه کار";
const titleOf = (caption: string): string => [...caption].slice(0, 40).join("");

function fieldsOf({ media, caption, visibility, privateUsers }: PostContent): Partial<PortfolioPost> {
  const { type = "image", data = "", mediaId = null } = media[0] ?? {};
  return { media, type, data, mediaId, caption, visibility, privateUsers };
}

/** `more` are fields of its own kind. Null when the store refused, which the user has been told. */
export function addPost(content: PostContent, more: Partial<PortfolioPost> = {}): PortfolioPost | null {
  const posts = loadPosts();
  const { id: authorId, name: authorName, avatar: authorAvatar } = getViewer();
  const post: PortfolioPost = {
    id: newId("pf", takenIn(posts), 9999),
    ...fieldsOf(content),
    title: titleOf(content.caption) || UNTITLED,
    authorId,
    authorName,
    authorAvatar,
    likes: [],
    reactions: {},
    comments: [],
    createdAt: new Date().toISOString(),
    ...more,
  };
  return AppDB.atomically(() => storePosts([post, ...posts]) && rememberSending(post.id)) ? post : null;
}

/** As `addPost`, for a post that is there. */
export const editPost = (id: string, content: PostContent): PortfolioPost | null =>
  changeOwn(id, (post) => ({
    ...fieldsOf(content),
    title: titleOf(content.caption) || post.title || UNTITLED,
  }));

export const setVisibility = (id: string, visibility: PostContent["visibility"]): PortfolioPost | null =>
  changeOwn(id, () => ({ visibility }));

const changeOwn = (
  id: string,
  change: (post: PortfolioPost) => Partial<PortfolioPost>,
): PortfolioPost | null =>
  AppDB.atomically(() => {
    const changed = changePost(id, (post) => ({ ...change(post), updatedAt: new Date().toISOString() }));
    return changed && rememberSending(changed.id) ? changed : null;
  });

/** Takes a post off the phone, with its copy from the feed; the server is told as soon as it can be reached. */
export function deletePost(post: PortfolioPost): boolean {
  const ids = postIds(post);
  const others = loadPosts().filter((one) => !postIds(one).some((id) => ids.includes(id)));
  return AppDB.atomically(
    () => storePosts(others) && forgetSending(post.id) && rememberDeletion(serverIdOf(post)),
  );
}

export const findPost = (id: string): PortfolioPost | undefined => loadPosts().find((post) => post.id === id);

/** An own post, as it is stored now. */
export function findOwnPost(id: string): PortfolioPost | undefined {
  const post = findPost(id);
  return post && isOwner(post) ? post : undefined;
}

/** Notes under which id the server has a slide: it is not sent twice. */
export function noteUpload(id: string, { mediaId, data }: PostSlide, remoteMediaId: string): void {
  const isIt = (slide: PostSlide) => (mediaId ? slide.mediaId === mediaId : slide.data === data);
  changePost(id, ({ media = [] }) => ({
    media: media.map((slide) => (isIt(slide) ? { ...slide, remoteMediaId } : slide)),
  }));
}

/** Notes under which id the server has a post; its copy that came by the feed meanwhile goes. False when it is gone. */
export function linkToServer(id: string, remoteId: string, remoteMedia: unknown): boolean {
  const posts = loadPosts().filter((post) => !post.remote || !postIds(post).includes(remoteId));
  const linked = posts.map((post) =>
    post.id === id ? { ...post, remoteId, remoteMedia: remoteMedia ?? [] } : post,
  );
  return posts.some((post) => post.id === id) && storePosts(linked);
}
