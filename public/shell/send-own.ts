import { onlineService } from "../core/community/engage.ts";
import { deletionsToSend, postsToSend, sendDeletions } from "../core/community/unsent.ts";
import { unsent } from "../core/social/chat-unsent.ts";
import { AppDB } from "../core/store/db.ts";
import { currentPage } from "./pages.ts";

/**
 * Sends the posts, messages and requests for friendship that were made, and the posts that were deleted, without a
 * network; false when some are left. Their code is fetched only where there are any.
 */
export async function sendOwn(): Promise<boolean> {
  let asked = true;
  if (AppDB.list("friendSyncQueue").length) {
    const { sendQueued } = await import("../core/social/friend-queue.ts");
    asked = await sendQueued();
  }
  if (unsent().length) {
    const { visitRelay } = await import("../core/social/chat-ws.ts");
    const { sendWaiting } = await import("../core/social/chat-sending.ts");
    // conversations have a connection of their own, which the user can end
    if (currentPage() !== "chat") await visitRelay();
    await sendWaiting();
  }
  if (postsToSend().some(({ refused }) => !refused)) {
    const { sendPosts } = await import("../sheets/posts/sending.ts");
    await sendPosts();
  }
  if (deletionsToSend().length) await sendDeletions((await onlineService()).deletePost);
  return (
    asked && !postsToSend().length && !deletionsToSend().length && unsent().every(({ copied }) => copied)
  );
}
