import { sameId } from "../../common/ids.ts";
import { deviceId } from "../../common/role.ts";
import { getText } from "../../common/texts.ts";
import { changeProfile, myProfile } from "../social/profile.ts";
import { AppDB } from "../store/db.ts";
import type { PortfolioPost } from "./posts.ts";

/** Who looks at the posts, likes them and writes. */
export interface Viewer {
  id: string;
  name: string;
  avatar: string;
}

export function getViewer(): Viewer {
  const { userId, displayName, name, photo, avatar } = myProfile();
  const id = userId || deviceId();
  // a profile that cannot be read is left as it is
  const isReadable = !!AppDB.get("myProfile") || !getText("myProfile");
  if (!userId && isReadable) changeProfile({ userId: id }, { refused: "" });
  return { id, name: displayName || name || "کاربر مهمان", avatar: photo || avatar || "" };
}

export const isOwner = (post: PortfolioPost, viewer = getViewer()): boolean =>
  sameId(post.authorId, viewer.id);
