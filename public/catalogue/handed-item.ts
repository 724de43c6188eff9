import { getText } from "../common/texts.ts";
import { getSpace, loadSpace, type Space, setSpace } from "../core/catalogue/spaces.ts";
import type { CatalogItemRef } from "../core/catalogue/tree.ts";
import { findWanted } from "../core/catalogue/wanted-item.ts";

/** The item that the screen before has left for this one. One that lies in the other space makes that the open one. */
export function handedItem(): { space: Space; place: CatalogItemRef } | null {
  const first = (...keys: string[]) => keys.map((key) => getText(key)).find(Boolean) ?? "";
  const wanted = {
    id: first("openItemId", "editItemId", "viewItemId"),
    folderId: getText("openFolder"),
    index: getText("openItemIndex"),
    folderAt: first("viewCat", "editCat"),
    itemAt: first("viewItem", "editItem"),
  };
  const open = getSpace();
  for (const space of [open, open === "mine" ? "main" : "mine"] as const) {
    const place = findWanted(loadSpace(space), wanted);
    if (!place) continue;
    setSpace(space);
    return { space, place };
  }
  return null;
}
