import type { CatalogFolder, CatalogItem } from "../../common/records.ts";
import { withItems } from "./changes.ts";
import { changeSpace, loadMainCategories } from "./spaces.ts";
import { childrenOf, copyTree, findFolder, findItem, idsFor, subtree } from "./tree.ts";

/** Copies out of the official list into the user's own. */

const IMPORT_FOLDER = "وارد شده از لیست رسمی";

type Cats = readonly CatalogFolder[];

/**
 * The personal list with a copy of an official folder. One of the same name at its top is filled up with the items
 * that it lacks by name, and gets the folders below anew. Null when there is no such folder.
 */
export function copyFolderToMine(mine: Cats, official: Cats, folderId: string): CatalogFolder[] | null {
  const folder = findFolder(official, folderId);
  if (!folder) return null;
  const known = rootNamed(mine, folder.name);
  if (!known) return [...mine, ...copies(mine, official, folder, null)];
  const filled = fillUp(mine, known, folder, (a, b) => a.name === b.name);
  const below = childrenOf(official, folder.id);
  return [...filled, ...below.flatMap((child) => copies(filled, official, child, known.id))];
}

/** The same of a single item, which goes into a folder for such. */
export function copyItemToMine(mine: Cats, official: Cats, itemId: string): CatalogFolder[] | null {
  const place = findItem(official, itemId);
  return place && intoRoot(mine, IMPORT_FOLDER, personalCopy(place.item, idsFor(mine)));
}

/** A copy of an official item, stored; the folder keeps one of each name and unit. */
export function copyItemToPersonal(
  item: CatalogItem | null | undefined,
  folderName = IMPORT_FOLDER,
): CatalogItem | null {
  if (!item) return null;
  let copy: CatalogItem | null = null;
  const stored = changeSpace("mine", (mine) => {
    copy = { ...personalCopy(item, idsFor(mine)), officialName: item.name };
    const held = rootNamed(mine, folderName)?.items?.some((one) => sameItem(one, item));
    return held ? mine : intoRoot(mine, folderName, copy);
  });
  return stored ? copy : null;
}

/** Stores a copy of an official folder with all below it, or fills up the personal root folder of the same name. */
export function copyFolderToPersonal(
  source: CatalogFolder | null | undefined,
  official: Cats = loadMainCategories(),
): CatalogFolder | null {
  if (!source) return null;
  let copy: CatalogFolder | undefined;
  const stored = changeSpace("mine", (mine) => {
    const known = rootNamed(mine, source.name);
    const changed = known
      ? fillUp(mine, known, source, sameItem)
      : [...mine, ...copies(mine, official, source, null)];
    copy = changed[known ? mine.indexOf(known) : mine.length];
    return changed;
  });
  return (stored && copy) || null;
}

const sameItem = (a: CatalogItem, b: CatalogItem) => a.name === b.name && (a.unit || "") === (b.unit || "");

export const rootNamed = (cats: Cats, name: string) =>
  childrenOf(cats, null).find((folder) => folder.name === name);

const personalCopy = (item: CatalogItem, id: (prefix: string) => string): CatalogItem => ({
  ...item,
  id: id("ui"),
  fromOfficial: true,
});

function copies(mine: Cats, official: Cats, top: CatalogFolder, parentId: string | null): CatalogFolder[] {
  const id = idsFor(mine);
  const tree = copyTree(
    subtree(official, top),
    parentId,
    () => id("uf"),
    (item) => personalCopy(item, id),
  );
  return tree.map((folder) => ({ ...folder, fromOfficial: true }));
}

function fillUp(
  mine: Cats,
  known: CatalogFolder,
  source: CatalogFolder,
  same: (a: CatalogItem, b: CatalogItem) => boolean,
): CatalogFolder[] {
  const id = idsFor(mine);
  const lacking = (source.items ?? []).filter((item) => !known.items?.some((one) => same(one, item)));
  const added = lacking.map((item) => personalCopy(item, id));
  return withItems(mine, known.id, added);
}

function intoRoot(mine: Cats, folderName: string, item: CatalogItem): CatalogFolder[] {
  const folder = rootNamed(mine, folderName);
  if (folder) return withItems(mine, folder.id, [item]);
  return [...mine, { ...emptyFolder(idsFor(mine)("uf"), folderName), items: [item] }];
}

export const emptyFolder = (id: string, name: string, parentId: string | null = null): CatalogFolder => ({
  id,
  parentId,
  name,
  image: null,
  items: [],
  favorite: false,
});
