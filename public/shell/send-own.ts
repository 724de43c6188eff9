import { postsToSend } from "../core/community/unsent.ts";
import { unsent } from "../core/social/chat-unsent.ts";

/**
 * Sends the posts and messages that were made without a network; false when some are left. Their code is fetched only
 * where there are any.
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
  return !postsToSend().length && unsent().every(({ copied }) => copied);
}
