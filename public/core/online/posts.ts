import { idText } from "../../common/ids.ts";
import { isObject } from "../../common/json.ts";
import type { Rows } from "./rows.ts";

/** The ids under which a post may be met: the phone's own and the server's. */
export const postIds = (post: unknown): string[] =>
  isObject(post) ? [idText(post.id), idText(post.remoteId)].filter(Boolean) : [];

/** The user's own posts stand in the place of their copies that came by the feed. */
export function eachPostOnce(rows: Rows): Rows {
  const isCopy = (post: unknown) => isObject(post) && post.remote === true;
  const own = new Set([...rows.values()].filter((post) => !isCopy(post)).flatMap(postIds));
  return new Map([...rows].filter(([, post]) => !isCopy(post) || !postIds(post).some((id) => own.has(id))));
}
