import { publish } from "../common/publish.ts";
import {
  applyPriceTip,
  canonicalItemKey,
  labelForItemKey,
  resolveItemKey,
} from "../core/catalogue/item-keys.ts";
import { buildCommunityBroadcast, buildUserPack, PACK_TYPE } from "../core/community/activity-pack.ts";
import * as inbox from "../core/community/inbox.ts";
import { mergeActivityIntoLive } from "../core/community/live.ts";
import { exportUserActivity, pickFile } from "../media/handed/activity-file.ts";
import { openItem, openPage } from "./links.ts";

/** Shows the catalogue item that somebody spoke of; false, and the user has been told, when it is not in the lists. */
function openItemFromKey(itemKey: string, tab: "" | "prices" | "comments" = ""): boolean {
  const found = resolveItemKey(itemKey);
  if (!found) {
    alert(`آیتم در لیست دستمزد پیدا نشد:\n${itemKey}`);
    return false;
  }
  const { space, folderId, folderIndex, item, itemIndex } = found;
  const folder = { space, folderId: folderId ?? undefined, folderPosition: folderIndex };
  openItem({ ...folder, itemId: item.id, itemPosition: itemIndex }, tab);
  return true;
}

/** What users say and show in public, carried between copies of the application as files. */
export const CommunitySync = {
  PACK_TYPE,
  buildUserPack,
  buildCommunityBroadcast,
  exportUserActivity,
  pickFile,
  ...inbox,
  mergeActivityIntoLive,
  resolveItemKey,
  labelForItemKey,
  canonicalItemKey,
  applyPriceTip,
  openItemFromKey,
  openPortfolioPost: (postId = "") => openPage("portfolio", { tab: "others", post: postId }),
} as const;

publish("CommunitySync", CommunitySync);
