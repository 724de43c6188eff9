import type { Json } from "../../common/json.ts";
import { sessionToken } from "../social/session.ts";
import { type PortfolioPost, serverIdOf } from "./posts.ts";
import { getViewer } from "./viewer.ts";

/** The online service's client is loaded once somebody needs it. */
export const onlineService = async () => (await import("../online/online.ts")).PelmaroOnline;

/** Tells the server what the viewer thinks of a post that it has. What stands on the phone does not wait for it. */
export async function syncEngage(
  post: PortfolioPost | null,
  kind: "like" | "unlike" | "react" | "comment",
  said: Json = {},
): Promise<void> {
  const postId = post && serverIdOf(post);
  if (!postId || !sessionToken()) return;
  const body = { postId, kind, name: getViewer().name, ...said };
  await onlineService()
    .then(({ engage }) => engage(body))
    .catch(() => {});
}
