/*
 * Puts a report against a post at the front of a stored list and queues the same report as an
 * action, both inside one `atomically`.
 */
import { newId, takenIn } from "../../common/ids.ts";
import { queueAction } from "../social/friend-queue.ts";
import { AppDB } from "../store/db.ts";
import { findPost } from "./own-posts.ts";
import { getViewer } from "./viewer.ts";

/** What the user has to say against a post, for the administrator. */
export interface PostReport {
  id: string;
  postId: string;
  postAuthorId: string;
  postAuthorName: string;
  caption: string;
  fromId: string;
  fromName: string;
  text: string;
  at: string;
}

declare module "../store/stored-keys.ts" {
  interface UserLists {
    postReports: PostReport;
  }
}

const MOST_REPORTS = 200;

/** False when the phone has no room for it. */
export function reportPost(postId: string, text: string): boolean {
  // A post that is not found does not stop the report: author and caption are then empty, and
  // `postId` still tells which was meant.
  const { authorId = "", authorName = "", caption = "" } = findPost(postId) ?? {};
  const { id: fromId, name: fromName } = getViewer();
  const reports = AppDB.list("postReports");
  const report: PostReport = {
    id: newId("pr", takenIn(reports)),
    postId,
    postAuthorId: authorId,
    postAuthorName: authorName,
    caption: caption.slice(0, 200),
    fromId,
    fromName,
    text,
    at: new Date().toISOString(),
  };
  // The action is queued only after the list was stored. With 200 reports there already, the new
  // one makes 201 and the last, the oldest, is cut off.
  return AppDB.atomically(
    () =>
      AppDB.put("postReports", [report, ...reports].slice(0, MOST_REPORTS), { refused: "" }) &&
      queueAction({ type: "post_report", report }),
  );
}
