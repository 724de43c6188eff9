/*
 * Picks posts out of the stored list afresh on each call: the viewer's own, those that stand for
 * everybody or are shared with him, and those he saved.
 */
import { idText } from "../../common/ids.ts";
import { newestFirst } from "../../common/order.ts";
import { loadPosts, type PortfolioPost, savedIds } from "./posts.ts";
import { getViewer, isOwner } from "./viewer.ts";

/** Which posts stand under which tab. */

export const visibilityOf = ({ visibility }: PortfolioPost) => visibility || "personal";

export function myItems(): PortfolioPost[] {
  const viewer = getViewer();
  return loadPosts().filter((post) => isOwner(post, viewer));
}

/** What everybody sees, the user's own included, and what somebody shares with him; newest first. */
export function othersItems(): PortfolioPost[] {
  const viewer = getViewer();
  const isShared = (post: PortfolioPost) =>
    isOwner(post, viewer) || [viewer.id, viewer.name].some((one) => post.privateUsers?.includes(one));
  const shown = loadPosts().filter((post) => {
    const visibility = visibilityOf(post);
    // A post that is remote or has a server id passes whatever its visibility. Without either, one
    // that has no visibility counts as personal and stays out.
    return (
      post.remote || post.remoteId || visibility === "public" || (visibility === "private" && isShared(post))
    );
  });
  return newestFirst(shown, ({ createdAt, at, updatedAt }) => idText(createdAt || at || updatedAt));
}

export function savedItems(): PortfolioPost[] {
  const posts = new Map(loadPosts().map((post) => [post.id, post]));
  // The order is that of the saved ids, not of the posts; an id without a stored post yields an
  // empty list, which `flatMap` drops.
  return savedIds().flatMap((id) => posts.get(id) ?? []);
}
