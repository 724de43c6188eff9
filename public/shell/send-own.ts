import { onlineService } from "../core/community/engage.ts";
import { deletionsToSend, postsToSend, sendDeletions } from "../core/community/unsent.ts";
import { unsent } from "../core/social/chat-unsent.ts";

/**
 * Sends the posts and messages that were made, and the posts that were deleted, without a network; false when some are
 * left. Their code is fetched only where there are any.
 */
export async function sendOwn(): Promise<boolean> {
  if (unsent().length) {
    const { sendWaiting } = await import("../core/social/chat-sending.ts");
    await sendWaiting();
  }
  if (postsToSend().some(({ refused }) => !refused)) {
    const { sendPosts } = await import("../sheets/posts/sending.ts");
    await sendPosts();
  }
  if (deletionsToSend().length) await sendDeletions((await onlineService()).deletePost);
  return !postsToSend().length && !deletionsToSend().length && unsent().every(({ copied }) => copied);
}
