import { idText } from "../../common/ids.ts";
import { isObject } from "../../common/json.ts";
import { AppDB } from "../store/db.ts";
import { REMARKS, type RemarkKey, withinShare } from "../store/others-texts.ts";

/** Comments and price tips from elsewhere, on their way into the lists that stand under each catalogue item's key. */

export interface Incoming<T> {
  key: string;
  entry: T;
}

/**
 * The stored lists with the entries that they do not hold yet at the front. `isCopy` tells the phone's own entry whose
 * copy comes back from a server: that one takes the server's id, and stands once.
 */
export function withEntries<T extends { id: string }>(
  stored: unknown,
  incoming: readonly Incoming<T>[],
  isCopy: (own: T, entry: T) => boolean = () => false,
): { lists: Record<string, T[]>; added: number; changed: boolean } {
  const lists = new Map<string, T[]>(isObject(stored) && !Array.isArray(stored) ? entriesOf<T>(stored) : []);
  const known = new Map<string, Set<string>>();
  let added = 0;
  let changed = false;
  for (const { key, entry } of incoming) {
    const list = lists.get(key);
    const others = Array.isArray(list) ? list : [];
    const ids = known.get(key) ?? new Set(others.map((one) => idText(one?.id)));
    known.set(key, ids);
    if (ids.has(entry.id)) continue;
    ids.add(entry.id);
    changed = true;
    const own = others.find((one) => one && isCopy(one, entry));
    if (own) {
      lists.set(
        key,
        others.map((one) => (one === own ? { ...one, id: entry.id } : one)),
      );
    } else {
      lists.set(key, [entry, ...others]);
      added++;
    }
  }
  return { lists: Object.fromEntries(lists), added, changed };
}

const entriesOf = <T>(stored: object) => Object.entries(stored) as [string, T[]][];

/**
 * Stores lists that others have written in, without their oldest where these outgrow their share; each as far as there
 * is room. False when one of them did not fit.
 */
export function storeRemarks(lists: Partial<Record<RemarkKey, unknown>>): boolean {
  const present = new Map<string, unknown>(REMARKS.map((key) => [key, AppDB.anyValue(key)]));
  const changed = [...withinShare(new Map([...present, ...Object.entries(lists)]))].filter(
    ([key, value]) => value !== present.get(key) && JSON.stringify(value) !== AppDB.text(key),
  );
  const refused = changed.filter(
    ([key, value]) => !AppDB.putAny(key, value, { refused: "", isOthers: true }),
  );
  return !refused.length;
}
