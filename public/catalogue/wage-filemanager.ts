/*
 * Holds the state of the catalogue browser and has the view redraw after each change. Space,
 * folder, search, sorting, view mode and selection live on one object, which the view reads back
 * through currentEntries and the fields. Sorting and view mode are stored as text, and the open
 * folder is handed to keepOpenFolder. The records in cats are empty until reload or switchSpace
 * loads them. A set of catalogue functions is also published under one name.
 */
import { publish } from "../common/publish.ts";
import type { CatalogFolder } from "../common/records.ts";
import { isAdmin, isUser } from "../common/role.ts";
import { getText, setText } from "../common/texts.ts";
import { currentEntries, type Entries, FAVORITES, SORT_MODES } from "../core/catalogue/entries.ts";
import { favoritesIn, type Kind } from "../core/catalogue/favorites.ts";
import {
  canEditStructure,
  getSpace,
  loadActiveCategories,
  loadSpace,
  mayEdit,
  type Space,
  saveActiveCategories,
  setSpace,
} from "../core/catalogue/spaces.ts";
import { findFolder } from "../core/catalogue/tree.ts";
import { keepOpenFolder } from "../shell/links.ts";

/** The price catalogue as folders of items, in two spaces: what is open, how it is shown, and what is selected. */

export const VIEW_MODES = ["list", "grid", "dense"] as const;

/**
 * draw takes no arguments: the view reads the current state from the manager it was made for.
 */
export interface View {
  draw(): void;
}

export class WageFileManager {
  space: Space = getSpace();
  /** A folder's id, the favourites, or null at the top. */
  folderId: string | null = null;
  viewMode = getText("wageFmViewMode", "list");
  sortMode = getText("wageFmSortMode", "name-asc");
  search = "";
  selectMode = false;
  /**
   * Ids are kept apart by kind, so a folder and an item with the same id do not select each other.
   * The sets are emptied and refilled, never replaced.
   */
  readonly selected: Record<Kind, Set<string>> = { folder: new Set(), item: new Set() };
  /** The space as it was drawn. What changes a record reads the store anew. */
  cats: CatalogFolder[] = [];
  readonly #view: View;

  /**
   * The view is made while cats is still empty, so viewOf may keep the manager but has no records
   * to draw yet.
   */
  constructor(viewOf: (fm: WageFileManager) => View) {
    this.#view = viewOf(this);
  }

  get canEdit(): boolean {
    return mayEdit(this.space);
  }

  /** Takes up what other pages have left: the space, the open folder, and the records. */
  reload(): void {
    this.space = getSpace();
    this.cats = loadSpace(this.space);
    const open = getText("openFolder");
    // A remembered folder that is not among the loaded records leads to the top. The favourites
    // are no record and are therefore let through by name.
    this.folderId = open === FAVORITES ? open : (findFolder(this.cats, open)?.id ?? null);
    this.render();
  }

  /**
   * An empty id means the top, as null does. The search is reset before clearSelection, which does
   * the drawing, so the new folder is drawn once with everything in place.
   */
  openFolder(id: string | null): void {
    this.folderId = id || null;
    keepOpenFolder({ space: this.space, folderId: id ?? "" });
    this.search = "";
    // Select mode outlasts the move only into the favourites; the selection itself is dropped
    // either way.
    this.clearSelection(id === FAVORITES && this.selectMode);
    scrollTo(0, 0);
  }

  /**
   * At the top nothing happens. Where no parent is found, the top is opened.
   */
  goUp(): void {
    const parent = findFolder(this.cats, findFolder(this.cats, this.folderId)?.parentId);
    if (this.folderId) this.openFolder(parent?.id ?? null);
  }

  switchSpace(space: Space): void {
    // The records must be loaded before openFolder draws.
    this.space = setSpace(space);
    this.cats = loadSpace(this.space);
    this.openFolder(null);
  }

  currentEntries(): Entries {
    const isFavorite = favoritesIn(this.space);
    // Calls the imported function of the same name, not this method; the manager itself supplies
    // the folder, search and sorting.
    return currentEntries(this.cats, this, (item) => isFavorite("item", item));
  }

  searchFor(text: string): void {
    this.search = text;
    this.render();
  }

  cycleSort(): void {
    this.sortMode = after(this.sortMode, SORT_MODES);
    setText("wageFmSortMode", this.sortMode);
    this.render();
  }

  cycleView(): void {
    this.viewMode = after(this.viewMode, VIEW_MODES);
    setText("wageFmViewMode", this.viewMode);
    this.render();
  }

  toggleSelectMode(): void {
    this.clearSelection(!this.selectMode);
  }

  toggleSelect(kind: Kind, id: string): void {
    if (!id) return;
    this.selectMode = true;
    const chosen = this.selected[kind];
    // delete returns false for an id that was not in the set, and only then is it added.
    if (!chosen.delete(id)) chosen.add(id);
    this.render();
  }

  /**
   * Adds to what is selected already, including choices made before a search narrowed the list.
   */
  selectAllVisible(): void {
    this.selectMode = true;
    const { folders, items } = this.currentEntries();
    for (const { id } of folders) this.selected.folder.add(id);
    for (const { item } of items) this.selected.item.add(item.id);
    this.render();
  }

  selectCount(): number {
    return this.selected.folder.size + this.selected.item.size;
  }

  clearSelection(selectMode = false): void {
    this.selected.folder.clear();
    this.selected.item.clear();
    this.selectMode = selectMode;
    this.render();
  }

  render(): void {
    this.#view.draw();
  }
}

/**
 * The next mode, going round: after "dense" at index 2 comes (2 + 1) % 3 = 0, "list". An unknown
 * stored mode has index -1 and so leads to the first.
 */
const after = (mode: string, modes: readonly string[]): string =>
  modes[(modes.indexOf(mode) + 1) % modes.length]!;

publish("WageFMCore", {
  canEdit: canEditStructure,
  getSpace,
  setSpace,
  isUser,
  isAdmin,
  loadCats: loadActiveCategories,
  saveCats: saveActiveCategories,
});
