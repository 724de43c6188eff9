import { idText } from "../../common/ids.ts";
import type { CatalogFolder } from "../../common/records.ts";
import { isAdmin, isUser } from "../../common/role.ts";
import { getText, setText } from "../../common/texts.ts";
import { AppDB } from "../store/db.ts";

/** The two price catalogues: the official list, which a user only reads, and the device's personal one. */

/** "main" is the official list, "mine" the personal one. */
export type Space = "main" | "mine";

export interface FoundFolder {
  folder: CatalogFolder;
  index: number;
  space: Space;
  cats: CatalogFolder[];
}

export const spaceKey = (space: Space) => (space === "mine" ? "userCategories" : "categories");

export const getSpace = (): Space => (getText("wageSpace") === "mine" ? "mine" : "main");

export function setSpace(text: string): Space {
  const space = text === "mine" ? "mine" : "main";
  setText("wageSpace", space);
  return space;
}

export const isMineSpace = (): boolean => getSpace() === "mine";
export const isMainSpace = (): boolean => !isMineSpace();
/** The official list is the administrator's alone. */
export const mayEdit = (space: Space): boolean => space === "mine" || isAdmin();
export const canEditStructure = (): boolean => mayEdit(getSpace());

export const loadSpace = (space: Space) => AppDB.list(spaceKey(space));
export const loadMainCategories = () => loadSpace("main");
export const loadUserCategories = () => loadSpace("mine");
export const loadActiveCategories = () => loadSpace(getSpace());

/** The save operations answer whether the list was stored; a full store has been told to the user by then. */
export function saveMainCategories(cats: CatalogFolder[] | null | undefined): boolean {
  return mayWriteMain("saveMainCategories") && AppDB.put("categories", cats ?? []);
}

export function saveUserCategories(cats: CatalogFolder[] | null | undefined): boolean {
  return AppDB.put("userCategories", cats ?? []);
}

export function saveActiveCategories(cats: CatalogFolder[] | null | undefined): boolean {
  if (isMineSpace()) return saveUserCategories(cats);
  return mayWriteMain("saveActiveCategories on main") && AppDB.put("categories", cats ?? []);
}

function mayWriteMain(operation: string): boolean {
  if (isUser()) console.warn(`[AppMode] blocked ${operation} for user`);
  return isAdmin();
}

/**
 * The one way to change a space: what others have stored since the screen was drawn stays. `change` answers the new
 * list, or null to leave it. False when nothing was stored; the user has been told of a full store.
 */
export function changeSpace(
  space: Space,
  change: (cats: CatalogFolder[]) => CatalogFolder[] | null,
): boolean {
  if (!mayEdit(space)) return false;
  const changed = change(loadSpace(space));
  return !!changed && AppDB.put(spaceKey(space), changed);
}

/** Makes a price tip the item's price, in the open space. */
export function applyTopTipAsSuggested(
  cats: CatalogFolder[],
  folderIndex: number,
  itemIndex: number,
  price: number,
): boolean {
  const item = cats?.[folderIndex]?.items?.[itemIndex];
  if (!item || !canEditStructure()) return false;
  const before = item.price;
  item.price = price;
  if (AppDB.put(spaceKey(getSpace()), cats)) return true;
  item.price = before;
  return false;
}

export function findFolderAnywhere(folderId: unknown): FoundFolder | null {
  const id = idText(folderId);
  if (!id || id === "__favorites__") return null;
  for (const space of [getSpace(), "mine", "main"] as const) {
    const cats = loadSpace(space);
    let index = cats.findIndex((folder) => folder.id === id);
    // older links name a folder by its position
    if (index < 0 && /^\d+$/.test(id)) index = Number(id);
    const folder = cats[index];
    if (folder) return { folder, index, space, cats };
  }
  return null;
}
