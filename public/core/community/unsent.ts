import { isPassing } from "../../common/errors.ts";
import { oneRun } from "../../common/one-run.ts";
import { sessionToken } from "../social/session.ts";
import { AppDB } from "../store/db.ts";

/** What the server has still to hear of the user's posts. It outlasts the page, and a day without a network. */

interface Sending {
  id: string;
  /** Why it will not go out as it is. */
  refused?: string;
}

interface Deletion {
  /** The server's id of the post. */
  id: string;
  sent?: true;
}

declare module "../store/stored-keys.ts" {
  interface UserLists {
    postsToSend: Sending;
    deletedPosts: Deletion;
  }
}

/** An answer of the feed that was on its way may still hold a post of these. */
const MOST_DELETIONS = 100;

export const postsToSend = (): Sending[] => AppDB.list("postsToSend");

const otherSendings = (id: string) => postsToSend().filter((one) => one.id !== id);

export const rememberSending = (id: string, refused?: string): boolean =>
  AppDB.put("postsToSend", [...otherSendings(id), { id, refused }], { refused: "" });

export const forgetSending = (id: string): boolean =>
  AppDB.put("postsToSend", otherSendings(id), { refused: "" });

export function rememberDeletion(id: string): boolean {
  if (!id) return true;
  const others = AppDB.list("deletedPosts").filter((one) => one.id !== id);
  return AppDB.put("deletedPosts", [{ id }, ...others], { refused: "" });
}

/** Posts that the user took away: no feed brings them back. */
export const deletedIds = (): ReadonlySet<string> => new Set(AppDB.list("deletedPosts").map(({ id }) => id));

/** Posts that the server still has to delete. */
export const deletionsToSend = (): Deletion[] => AppDB.list("deletedPosts").filter(({ sent }) => !sent);

/** Has the server delete what was deleted here. A post that it does not let go comes back with the feed. */
export const sendDeletions = oneRun(async (send: (id: string) => Promise<unknown>): Promise<void> => {
  const waiting = deletionsToSend();
  if (!waiting.length || !sessionToken()) return;
  for (const { id } of waiting) {
    let refused = false;
    try {
      await send(id);
    } catch (error) {
      if (isPassing(error)) return;
      refused = (error as Error).message !== "NOT_FOUND";
    }
    const others = AppDB.list("deletedPosts").filter((one) => one.id !== id);
    const known = refused ? others : [{ id, sent: true as const }, ...others];
    AppDB.put(
      "deletedPosts",
      known.filter(({ sent }, at) => !sent || at < MOST_DELETIONS),
      { refused: "" },
    );
  }
});
