import type { CatalogFolder, CatalogItem } from "../../common/records.ts";
import { withItems } from "./changes.ts";
import { childrenOf, copyTree, findFolder, findItem, idsFor, subtree } from "./tree.ts";

/** Copies out of the official list into the user's own. */

const IMPORT_FOLDER = "وارد شده از لیست رسمی";

const rootNamed = (cats: readonly CatalogFolder[], name: string) =>
  childrenOf(cats, null).find((folder) => folder.name === name);

/**
 * The personal list with a copy of an official folder. One of the same name at its top is filled up with the items
 * that it lacks by name, and gets the folders below anew. Null when there is no such folder.
 */
export function copyFolderToMine(
  mine: readonly CatalogFolder[],
  official: readonly CatalogFolder[],
  folderId: string,
): CatalogFolder[] | null {
  const folder = findFolder(official, folderId);
  if (!folder) return null;
  const id = idsFor(mine);
  const copyItem = (item: CatalogItem) => ({ ...item, id: id("ui"), fromOfficial: true });
  const copy = (top: CatalogFolder, parentId: string | null) =>
    copyTree(subtree(official, top), parentId, () => id("uf"), copyItem).map((one) => ({
      ...one,
      fromOfficial: true,
    }));
  const known = rootNamed(mine, folder.name);
  if (!known) return [...mine, ...copy(folder, null)];
  const names = new Set(known.items?.map((item) => item.name));
  const lacking = (folder.items ?? []).filter((item) => !names.has(item.name));
  return [
    ...withItems(mine, known.id, lacking.map(copyItem)),
    ...childrenOf(official, folder.id).flatMap((child) => copy(child, known.id)),
  ];
}

/** The same of a single item, which goes into a folder for such. */
export function copyItemToMine(
  mine: readonly CatalogFolder[],
  official: readonly CatalogFolder[],
  itemId: string,
): CatalogFolder[] | null {
  const place = findItem(official, itemId);
  if (!place) return null;
  const id = idsFor(mine);
  const copy = { ...place.item, id: id("ui"), fromOfficial: true };
  const folder = rootNamed(mine, IMPORT_FOLDER);
  if (folder) return withItems(mine, folder.id, [copy]);
  return [...mine, { ...emptyFolder(id("uf"), IMPORT_FOLDER), items: [copy] }];
}

export const emptyFolder = (id: string, name: string, parentId: string | null = null): CatalogFolder => ({
  id,
  parentId,
  name,
  image: null,
  items: [],
  favorite: false,
});
