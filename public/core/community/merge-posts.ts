import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import { compare } from "../../common/order.ts";
import type { PortfolioPost } from "./posts.ts";

/** How a post that comes from elsewhere meets the one that the phone has. */

/** The ids under which a post may be met: the phone's own and the server's. */
export const postIds = (post: unknown): string[] =>
  isObject(post) ? [idText(post.id), idText(post.remoteId)].filter(Boolean) : [];

/** It was made on this phone, or came back from its backup. */
export const isOwnPost = ({ remote, fromCommunity }: Json): boolean => !remote && !fromCommunity;

/** Where a post stands and how it came is told by no other copy of it. */
const OWN_MARKS = ["id", "remoteId", "remote", "fromCommunity", "authorId", "authorDeviceId", "visibility"];

const isEmpty = (value: unknown): boolean =>
  value === null || value === undefined || value === "" || (isObject(value) && !Object.keys(value).length);

/** The post with what only the other copy has; the same object when that is nothing. */
export function fillGaps(post: PortfolioPost, other: Json): PortfolioPost {
  const news = Object.entries(other).filter(
    ([field, value]) => !OWN_MARKS.includes(field) && !isEmpty(value) && isEmpty(post[field]),
  );
  return news.length ? { ...post, ...Object.fromEntries(news) } : post;
}

const dateOf = ({ createdAt, at }: PortfolioPost): string => idText(createdAt || at);

export const newestPostsFirst = (posts: readonly PortfolioPost[]): PortfolioPost[] =>
  [...posts].sort((a, b) => compare(dateOf(b), dateOf(a)));

/** The user's own posts stand in the place of their copies that came by the feed. */
export function eachPostOnce(rows: ReadonlyMap<string, unknown>): Map<string, unknown> {
  const isCopy = (post: unknown) => isObject(post) && post.remote === true;
  const own = new Set([...rows.values()].filter((post) => !isCopy(post)).flatMap(postIds));
  return new Map([...rows].filter(([, post]) => !isCopy(post) || !postIds(post).some((id) => own.has(id))));
}
