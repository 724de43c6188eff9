import { newId } from "../../common/ids.ts";
import type { CatalogFolder, CatalogItem } from "../../common/records.ts";

/**
 * A catalogue is a flat list of folders, and `parentId` makes the tree of it. The functions here take such a list and
 * change nothing in it.
 */

/** An item with its place. */
export interface CatalogItemRef {
  item: CatalogItem;
  folderId: string;
  index: number;
  folderName: string;
}

const MOST_LEVELS = 40;

/** Neither the root nor the favourites are a stored folder. */
export const findFolder = (cats: readonly CatalogFolder[], id?: string | null): CatalogFolder | null =>
  cats.find((folder) => folder.id === id) ?? null;

/** The folders inside another; those at the top for null. */
export function childrenOf(cats: readonly CatalogFolder[], parentId?: string | null): CatalogFolder[] {
  const parents = parentsOf(cats);
  return cats.filter((folder) => (parents.get(folder)?.id ?? null) === (parentId ?? null));
}

/** The folders from the top down to this one. */
export function breadcrumbPath(cats: readonly CatalogFolder[], folderId?: string | null): CatalogFolder[] {
  return pathTo(findFolder(cats, folderId), parentsOf(cats)).slice(-MOST_LEVELS);
}

/** A folder and all below it, each followed by what it holds. */
export function subtree(cats: readonly CatalogFolder[], folder: CatalogFolder): CatalogFolder[] {
  const parents = parentsOf(cats);
  const from = (one: CatalogFolder): CatalogFolder[] => [
    one,
    ...cats.filter((other) => parents.get(other)?.id === one.id).flatMap(from),
  ];
  return from(folder);
}

/**
 * Each folder's parent. A folder whose parent is gone stands at the top, and so does the first of folders that lie in
 * one another: nothing is out of reach.
 */
function parentsOf(cats: readonly CatalogFolder[]): Map<CatalogFolder, CatalogFolder> {
  const byId = new Map(cats.map((folder) => [folder.id, folder]));
  const parents = new Map<CatalogFolder, CatalogFolder>();
  for (const folder of [...cats].reverse()) {
    const parent = byId.get(folder.parentId ?? "");
    if (parent && !pathTo(parent, parents).includes(folder)) parents.set(folder, parent);
  }
  return parents;
}

function pathTo(
  folder: CatalogFolder | null | undefined,
  parents: Map<CatalogFolder, CatalogFolder>,
): CatalogFolder[] {
  const path: CatalogFolder[] = [];
  for (let one = folder; one; one = parents.get(one)) path.unshift(one);
  return path;
}

export const itemsOf = (folder: CatalogFolder): CatalogItemRef[] =>
  (folder.items ?? []).map((item, index) => ({
    item,
    folderId: folder.id,
    index,
    folderName: folder.name ?? "",
  }));

export function findItem(cats: readonly CatalogFolder[], id?: string | null): CatalogItemRef | null {
  if (!id) return null;
  for (const folder of cats) {
    const index = (folder.items ?? []).findIndex((item) => item.id === id);
    if (index >= 0) return itemsOf(folder)[index]!;
  }
  return null;
}

export const descriptionOf = (item: CatalogItem): string => item.note || item.desc || "";

/** Makes new ids, each different from the others and from what the catalogue holds. */
export function idsFor(cats: readonly CatalogFolder[]): (prefix: string) => string {
  const taken = new Set(
    cats.flatMap((folder) => [folder.id, ...(folder.items ?? []).map((item) => item.id)]),
  );
  return (prefix) => {
    const id = newId(prefix, (one) => taken.has(one), 1_000_000_000);
    taken.add(id);
    return id;
  };
}

/** The folders of a subtree under another parent, with ids of their own. */
export function copyTree(
  tree: readonly CatalogFolder[],
  parentId: string | null,
  newFolderId: () => string,
  copyItem: (item: CatalogItem) => CatalogItem,
): CatalogFolder[] {
  const ids = new Map(tree.map((folder) => [folder.id, newFolderId()]));
  return tree.map((folder, at) => ({
    ...folder,
    id: ids.get(folder.id)!,
    parentId: (at > 0 && ids.get(folder.parentId ?? "")) || parentId,
    items: (folder.items ?? []).map(copyItem),
  }));
}
