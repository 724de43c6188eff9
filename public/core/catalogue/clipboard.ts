import { sameId } from "../../common/ids.ts";
import { isObject } from "../../common/json.ts";
import type { CatalogFolder, CatalogItem } from "../../common/records.ts";
import { getText, setText, takeText } from "../../common/texts.ts";
import { takeOut, withItems } from "./changes.ts";
import type { Space } from "./spaces.ts";
import { copyTree, findFolder, findItem, idsFor, subtree } from "./tree.ts";

/** Copies keep what was copied as it was at that moment. A cut moves the records themselves, as they are at the paste. */

export type ClipMode = "copy" | "cut";

export type CatalogClipEntry =
  | {
      kind: "folder";
      folder: CatalogFolder;
      /** The folder and all below it; of a cut only which they were. */
      tree: CatalogFolder[];
    }
  | { kind: "item"; folderId: string; index: number; itemId: string; item: CatalogItem };

export interface CatalogClipboard {
  mode: ClipMode;
  space: Space;
  entries: CatalogClipEntry[];
}

const KEY = "wageFmClipboard";

export function getClip(): CatalogClipboard | null {
  try {
    const clip = JSON.parse(getText(KEY, "null"));
    return isObject(clip) && Array.isArray(clip.entries) && clip.entries.length
      ? (clip as unknown as CatalogClipboard)
      : null;
  } catch {
    return null;
  }
}

/** False when it does not fit. It is not worth the pictures that the store would give up to make room. */
export function setClip(clip: CatalogClipboard | null): boolean {
  if (clip) return setText(KEY, JSON.stringify(clip));
  takeText(KEY);
  return true;
}

/** What the clipboard takes of a folder or an item; null when it is not there. */
export function snapshot(
  cats: readonly CatalogFolder[],
  mode: ClipMode,
  kind: "folder" | "item",
  id: string,
): CatalogClipEntry | null {
  if (kind === "item") {
    const place = findItem(cats, id);
    if (!place) return null;
    const { item, folderId, index } = place;
    return { kind, folderId, index, itemId: item.id, item: mode === "cut" ? { ...item, image: null } : item };
  }
  const folder = findFolder(cats, id);
  if (!folder) return null;
  const light = (one: CatalogFolder) => ({ ...one, image: null, items: [] });
  const tree = subtree(cats, folder);
  return { kind, folder: light(folder), tree: mode === "cut" ? tree.map(light) : tree };
}

export interface Pasted {
  cats: CatalogFolder[];
  count: number;
  /** Items were left out because they cannot lie at the top. */
  wantsFolder: boolean;
}

/** The catalogue with the clipboard's entries in the folder, or at the top for null. */
export function paste(
  cats: readonly CatalogFolder[],
  { mode, entries }: CatalogClipboard,
  folderId: string | null,
): Pasted {
  const target = findFolder(cats, folderId);
  return mode === "cut" ? move(cats, entries, target) : pasteCopies(cats, entries, target);
}

function pasteCopies(
  cats: readonly CatalogFolder[],
  entries: readonly CatalogClipEntry[],
  target: CatalogFolder | null,
): Pasted {
  const id = idsFor(cats);
  const copyItem = (item: CatalogItem) => ({ ...item, id: id("i") });
  const trees = entries.flatMap((entry) => (entry.kind === "folder" ? [entry.tree] : []));
  const items = entries.flatMap((entry) => (entry.kind === "item" ? [entry.item] : []));
  const folders = trees.flatMap((tree) => copyTree(tree, target?.id ?? null, () => id("f"), copyItem));
  return {
    cats: [...(target ? withItems(cats, target.id, items.map(copyItem)) : cats), ...folders],
    count: trees.length + (target ? items.length : 0),
    wantsFolder: !target && items.length > 0,
  };
}

function move(
  cats: readonly CatalogFolder[],
  entries: readonly CatalogClipEntry[],
  target: CatalogFolder | null,
): Pasted {
  const cut = entries.flatMap((entry) => {
    const folder = entry.kind === "folder" && findFolder(cats, entry.folder.id);
    const tree = folder ? subtree(cats, folder) : [];
    // a folder cannot go into itself
    return folder && !(target && tree.includes(target)) ? [tree] : [];
  });
  const inAnother = (folder: CatalogFolder) => cut.some((tree) => tree.indexOf(folder) > 0);
  const trees = cut.filter(([top]) => !inAnother(top!));
  const moving = new Set(trees.flat().map((folder) => folder.id));

  const items = entries.flatMap((entry) => {
    const place = entry.kind === "item" && findItem(cats, entry.itemId);
    return place && !moving.has(place.folderId) && !sameId(place.folderId, target?.id) ? [place.item] : [];
  });
  const gone = target ? items.map((item) => item.id) : [];
  const { left } = takeOut(cats, moving, gone);
  const id = idsFor(cats);
  const folders = trees.flatMap((tree) =>
    copyTree(
      tree,
      target?.id ?? null,
      () => id("f"),
      (item) => item,
    ),
  );
  return {
    cats: [...(target ? withItems(left, target.id, items) : left), ...folders],
    count: trees.length + gone.length,
    wantsFolder: !target && items.length > 0,
  };
}
