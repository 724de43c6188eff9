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

/** An item is found by its id. A place counts only where no id was told. */
export function findWanted(cats: readonly CatalogFolder[], wanted: WantedItem): CatalogItemRef | null {
  if (wanted.id) return findItem(cats, wanted.id);
  const at = (folder: CatalogFolder | null | undefined, place: string) =>
    (folder && isPlace(place) && itemsOf(folder)[Number(place)]) || null;
  const folderAt = isPlace(wanted.folderAt) ? cats[Number(wanted.folderAt)] : null;
  return at(findFolder(cats, wanted.folderId), wanted.index) || at(folderAt, wanted.itemAt);
}

const isPlace = (text: string) => /^\d+$/.test(text);
