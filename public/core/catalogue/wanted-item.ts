import { idText, sameId } from "../../common/ids.ts";
import type { CatalogFolder } from "../../common/records.ts";
import { type CatalogItemRef, findFolder, findItem, itemsOf } from "./tree.ts";

/** What a screen was told of the item to show. Older hand-offs name places in the list, which may have moved since. */
export interface WantedItem {
  id: string;
  folderId: string;
  /** Its place in that folder. */
  index: string;
  /** Places of the folder and the item. */
  folderAt: string;
  itemAt: string;
}

/** An item is found by its id. A place counts only when the item there has none, or no id is wanted. */
export function findWanted(cats: readonly CatalogFolder[], wanted: WantedItem): CatalogItemRef | null {
  const at = (folder: CatalogFolder | null | undefined, place: string) => {
    const found = folder && /^\d+$/.test(place) ? itemsOf(folder)[Number(place)] : null;
    return found && (!wanted.id || !idText(found.item.id) || sameId(found.item.id, wanted.id)) ? found : null;
  };
  const folderAt = /^\d+$/.test(wanted.folderAt) ? cats[Number(wanted.folderAt)] : null;
  return (
    findItem(cats, wanted.id) ||
    at(findFolder(cats, wanted.folderId), wanted.index) ||
    at(folderAt, wanted.itemAt)
  );
}
