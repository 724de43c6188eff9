import { isObject } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import type { CatalogFolder, CatalogItem } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import { withFolder, withItem } from "./changes.ts";
import { changeSpace, loadSpace, mayEdit, type Space } from "./spaces.ts";
import { findFolder, findItem } from "./tree.ts";

/** Favourite marks. They stand on the record; a user's own marks on the official list are kept beside it. */

export type Kind = "folder" | "item";
export type FavoriteTest = (kind: Kind, record: CatalogFolder | CatalogItem) => boolean;

const KEY = "userOfficialFavorites";

const ownMarks = (): Record<string, boolean> => {
  const marks = AppDB.get(KEY);
  return isObject(marks) ? marks : {};
};

const markedRecord = (record: CatalogFolder | CatalogItem): boolean =>
  !!(record.favorite || ("starred" in record && record.starred));

/** Which records of a space carry a star for whoever holds the device. */
export function favoritesIn(space: Space): FavoriteTest {
  if (mayEdit(space)) return (_, record) => markedRecord(record);
  const marks = ownMarks();
  return (kind, record) => own(marks, `${kind}:${record.id}`) ?? markedRecord(record);
}

/** Sets or takes back the mark; answers how it stands now, or null when it could not be stored. */
export function toggleFavorite(space: Space, kind: Kind, id: string): boolean | null {
  const cats = loadSpace(space);
  const record = kind === "folder" ? findFolder(cats, id) : findItem(cats, id)?.item;
  if (!record) return null;
  const favorite = !favoritesIn(space)(kind, record);
  const stored = mayEdit(space)
    ? changeSpace(space, (cats) =>
        kind === "folder"
          ? withFolder(cats, id, (folder) => ({ ...folder, favorite }))
          : withItem(cats, id, { favorite, starred: favorite }),
      )
    : AppDB.put(KEY, { ...ownMarks(), [`${kind}:${record.id}`]: favorite });
  return stored ? favorite : null;
}
