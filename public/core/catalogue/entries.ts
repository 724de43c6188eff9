/*
 * Picks the folders and items that a view shows and puts them in order. `currentEntries` has
 * `collect` choose the records, then sorts folders and items separately by the view's mode.
 * Nothing is stored between calls.
 */
import { amountOf } from "../../common/money.ts";
import { comparePersian } from "../../common/order.ts";
import type { CatalogFolder, CatalogItem } from "../../common/records.ts";
import { finderOf } from "../../common/search.ts";
import { type CatalogItemRef, childrenOf, descriptionOf, findFolder, itemsOf } from "./tree.ts";

/** What the catalogue shows: of the open folder, of the favourites, or of a search through the whole space. */

/** The favourites, in the place of a folder's id. */
export const FAVORITES = "__favorites__";

export const SORT_MODES = ["name-asc", "name-desc", "price-asc", "price-desc"] as const;

export interface View {
  /** A folder's id, `FAVORITES`, or null at the top. */
  folderId: string | null;
  search: string;
  sortMode: string;
}

export interface Entries {
  folders: CatalogFolder[];
  items: CatalogItemRef[];
}

export function currentEntries(
  cats: readonly CatalogFolder[],
  view: View,
  isFavorite: (item: CatalogItem) => boolean,
): Entries {
  const { folders, items } = collect(cats, view, isFavorite);
  // "price-desc" gives `by` "price" and `sign` -1; a mode of neither form sorts by name,
  // ascending.
  const [by, direction] = view.sortMode.split("-");
  const sign = direction === "desc" ? -1 : 1;
  // Folders are compared by name alone, so under either price order they stay ascending.
  const folderSign = by === "price" ? 1 : sign;
  return {
    folders: folders.sort((a, b) => folderSign * comparePersian(a.name ?? "", b.name ?? "")),
    items: items.sort((a, b) =>
      by === "price"
        ? sign * (amountOf(a.item.price) - amountOf(b.item.price))
        : sign * comparePersian(a.item.name ?? "", b.item.name ?? ""),
    ),
  };
}

function collect(
  cats: readonly CatalogFolder[],
  { folderId, search }: View,
  isFavorite: (item: CatalogItem) => boolean,
): Entries {
  // Tested before the search, so a search text has no effect among the favourites.
  if (folderId === FAVORITES) {
    return { folders: [], items: cats.flatMap(itemsOf).filter(({ item }) => isFavorite(item)) };
  }
  const found = finderOf(search);
  // A search ignores `folderId` and runs through the whole list.
  if (found) {
    return {
      folders: cats.filter((folder) => found(folder.name)),
      items: cats.flatMap(itemsOf).filter(({ item }) => found(`${item.name ?? ""} ${descriptionOf(item)}`)),
    };
  }
  // With no folder open, the items stay empty, since items lie only inside folders.
  const open = findFolder(cats, folderId);
  return { folders: childrenOf(cats, open?.id), items: open ? itemsOf(open) : [] };
}
