import { idText } from "../../common/ids.ts";
import { isObject } from "../../common/json.ts";
import { AppDB } from "../store/db.ts";

/** Somebody whose messages and requests the user does not want. Older entries are the bare id. */
export interface BlockedUser {
  id: string;
  name: string;
  at: string;
}

const KEY = "blockedUsers";

const stored = () => AppDB.list(KEY);
const idOf = (entry: BlockedUser | string) => idText(isObject(entry) ? entry.id : entry);

/** A person may be known by several ids: one that is blocked is enough. */
export function isBlocked(...ids: (string | undefined)[]): boolean {
  const blocked = new Set(stored().map(idOf));
  return ids.some((id) => !!id && blocked.has(id));
}

const without = (id: string) => stored().filter((entry) => idOf(entry) !== id);

export const block = (id: string, name: string): boolean =>
  AppDB.put(KEY, [{ id, name, at: new Date().toISOString() }, ...without(id)]);

export const unblock = (id: string): boolean => AppDB.put(KEY, without(id));
