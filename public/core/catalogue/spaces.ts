import { newId, sameId } from "../../common/ids.ts";
import { clone } from "../../common/json.ts";
import type { CatalogFolder, CatalogItem } from "../../common/records.ts";
import { getText, setText } from "../../common/texts.ts";
import { AppDB } from "../db.ts";
import { isAdmin, isUser } from "../role.ts";

/** The two price catalogues: the official list, which a user only reads, and the device's personal one. */

/** "main" is the official list, "mine" the personal one. */
export type Space = "main" | "mine";

export interface FoundFolder {
  folder: CatalogFolder;
  index: number;
  space: Space;
  cats: CatalogFolder[];
}

const IMPORT_FOLDER = "وارد شده از لیست رسمی";

export const spaceKey = (space: Space) => (space === "mine" ? "userCategories" : "categories");

export const getSpace = (): Space => (getText("wageSpace") === "mine" ? "mine" : "main");

export function setSpace(text: string): Space {
  const space = text === "mine" ? "mine" : "main";
  setText("wageSpace", space);
  return space;
}

export const isMineSpace = (): boolean => getSpace() === "mine";
export const isMainSpace = (): boolean => !isMineSpace();
export const canEditStructure = (): boolean => isAdmin() || isMineSpace();

const load = (space: Space) => AppDB.list<CatalogFolder>(spaceKey(space));
export const loadMainCategories = () => load("main");
export const loadUserCategories = () => load("mine");
export const loadActiveCategories = () => load(getSpace());

/** The save operations answer whether the list was stored; a full store has been told to the user by then. */
export function saveMainCategories(cats: CatalogFolder[] | null | undefined): boolean {
  return mayWriteMain("saveMainCategories") && AppDB.setSync("categories", cats ?? []);
}

export function saveUserCategories(cats: CatalogFolder[] | null | undefined): boolean {
  return AppDB.setSync("userCategories", cats ?? []);
}

export function saveActiveCategories(cats: CatalogFolder[] | null | undefined): boolean {
  if (isMineSpace()) return saveUserCategories(cats);
  return mayWriteMain("saveActiveCategories on main") && AppDB.setSync("categories", cats ?? []);
}

function mayWriteMain(operation: string): boolean {
  if (isUser()) console.warn(`[AppMode] blocked ${operation} for user`);
  return isAdmin();
}

/** Makes a price tip the item's price, in the open space. The caller lets only an administrator get here. */
export function applyTopTipAsSuggested(
  cats: CatalogFolder[],
  folderIndex: number,
  itemIndex: number,
  price: number,
): boolean {
  const item = cats?.[folderIndex]?.items?.[itemIndex];
  if (!item) return false;
  const before = item.price;
  item.price = price;
  if (AppDB.setSync(spaceKey(getSpace()), cats)) return true;
  item.price = before;
  return false;
}

export function findFolderAnywhere(folderId: unknown): FoundFolder | null {
  const id = String(folderId ?? "");
  if (!id || id === "__favorites__") return null;
  for (const space of [getSpace(), "mine", "main"] as const) {
    const cats = load(space);
    let index = cats.findIndex((folder) => String(folder?.id) === id);
    // older links name a folder by its position
    if (index < 0 && /^\d+$/.test(id)) index = Number(id);
    const folder = cats[index];
    if (folder) return { folder, index, space, cats };
  }
  return null;
}

const sameItem = (a: CatalogItem, b: CatalogItem) => a.name === b.name && (a.unit || "") === (b.unit || "");
const rootNamed = (cats: CatalogFolder[], name: string) =>
  cats.find((folder) => !folder.parentId && folder.name === name);

/** New ids for a whole copy, each different from the others and from what the catalogue holds. */
function idsFor(cats: CatalogFolder[]): (prefix: string) => string {
  const taken = new Set(
    cats.flatMap((folder) => [folder.id, ...(folder.items ?? []).map((item) => item.id)]),
  );
  return (prefix) => {
    const id = newId(prefix, (one) => taken.has(one));
    taken.add(id);
    return id;
  };
}

/** Changes the personal catalogue; null when it could not be stored, and then nothing has changed. */
function changePersonal<T>(change: (cats: CatalogFolder[], id: (prefix: string) => string) => T): T | null {
  return AppDB.atomically(() => {
    const cats = loadUserCategories();
    const result = change(cats, idsFor(cats));
    return saveUserCategories(cats) ? result : null;
  });
}

function newFolder(id: string, name: string, rest: Partial<CatalogFolder> = {}): CatalogFolder {
  return { id, parentId: null, name, image: null, items: [], favorite: false, fromOfficial: true, ...rest };
}

/** A copy of an official item; the folder keeps one of each name and unit. */
export function copyItemToPersonal(
  item: CatalogItem | null | undefined,
  folderName = IMPORT_FOLDER,
): CatalogItem | null {
  if (!item) return null;
  return changePersonal((cats, id) => {
    let folder = rootNamed(cats, folderName);
    if (!folder) cats.push((folder = newFolder(id("uf"), folderName)));
    folder.items ??= [];
    const copy = { ...clone(item), id: id("ui"), fromOfficial: true, officialName: item.name };
    if (!folder.items.some((one) => sameItem(one, item))) folder.items.push(copy);
    return copy;
  });
}

/** Copies an official folder with all below it, or fills up the personal root folder of the same name. */
export function copyFolderToPersonal(
  source: CatalogFolder | null | undefined,
  official: CatalogFolder[] = loadMainCategories(),
): CatalogFolder | null {
  if (!source) return null;
  return changePersonal((cats, id) => {
    const copyItem = (item: CatalogItem) => ({ ...clone(item), id: id("ui"), fromOfficial: true });
    const known = rootNamed(cats, source.name);
    if (known) {
      const items = (known.items ??= []);
      for (const item of source.items ?? []) {
        if (!items.some((one) => sameItem(one, item))) items.push(copyItem(item));
      }
      return known;
    }
    const copied = new Set<string>();
    const copyFolder = (folder: CatalogFolder, parentId: string | null): CatalogFolder => {
      if (folder.id) copied.add(String(folder.id));
      const { name, image = null, items = [] } = folder;
      const copy = newFolder(id("uf"), name, { parentId, image, items: items.map(copyItem) });
      cats.push(copy);
      for (const child of official) {
        const below = folder.id && sameId(child.parentId, folder.id);
        // parents that lead back to themselves are met once
        if (below && !copied.has(String(child.id))) copyFolder(child, copy.id);
      }
      return copy;
    };
    return copyFolder(source, null);
  });
}
