import type { CatalogFolder, CatalogItem } from "../../common/records.ts";
import type { TrashedItem } from "../trash/entries.ts";
import { findItem, itemsOf, subtree } from "./tree.ts";

/** Each answers the catalogue with one thing changed. The list it is given stays as it was. */

export const withFolder = (
  cats: readonly CatalogFolder[],
  id: string | null | undefined,
  change: (folder: CatalogFolder) => CatalogFolder,
): CatalogFolder[] => cats.map((folder) => (folder.id === id ? change(folder) : folder));

/** Null when there is no such item. */
export const withItem = (
  cats: readonly CatalogFolder[],
  id: string | null | undefined,
  fields: Partial<CatalogItem>,
): CatalogFolder[] | null => {
  const place = findItem(cats, id);
  if (!place) return null;
  return withFolder(cats, place.folderId, (folder) => ({
    ...folder,
    items: folder.items!.map((item, index) => (index === place.index ? { ...item, ...fields } : item)),
  }));
};

export const withItems = (
  cats: readonly CatalogFolder[],
  folderId: string | null | undefined,
  added: readonly CatalogItem[],
): CatalogFolder[] =>
  withFolder(cats, folderId, (folder) => ({ ...folder, items: [...(folder.items ?? []), ...added] }));

export interface Taken {
  left: CatalogFolder[];
  folders: CatalogFolder[];
  /** Those chosen by themselves; they are no longer in their folder's record. */
  items: TrashedItem[];
}

/** Takes out items, and folders with all below them. */
export function takeOut(
  cats: readonly CatalogFolder[],
  folderIds: Iterable<string>,
  itemIds: Iterable<string>,
): Taken {
  const chosen = new Set([...itemIds].map(String));
  const items = cats.flatMap(itemsOf).filter(({ item }) => chosen.has(item.id));
  const kept = items.length
    ? cats.map((folder) => ({
        ...folder,
        items: (folder.items ?? []).filter((item) => !chosen.has(item.id)),
      }))
    : [...cats];
  const wanted = new Set([...folderIds].map(String));
  const gone = new Set(
    kept.filter((folder) => wanted.has(folder.id)).flatMap((folder) => subtree(kept, folder)),
  );
  return {
    left: kept.filter((folder) => !gone.has(folder)),
    folders: [...gone],
    items: items.map(({ folderId, index, item }) => ({ folderId, index, item })),
  };
}
