import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import { contentMark, type Marks, type Rows, rowMark } from "./rows.ts";

/** How the phone's records and the user's backup slot become one, row by row. */

export interface Sides {
  /** The phone's rows; null when it has lost the key or never had it. */
  device: Rows | null;
  slot: Rows;
  /** The slot as this user last exchanged it on this phone; null before the first exchange. */
  last: Marks | null;
  /** The slot is older than what was last exchanged: the server lost something, nobody deleted it. */
  isOlder?: boolean;
  /** The rows are the fields of one record. */
  isRecord?: boolean;
  /** Rows of the phone that take no part: they stay as they are. */
  isApart?: (id: string, row: unknown) => boolean;
  /** Whether a row that was deleted on another phone has to stay on this one. */
  keeps?: (id: string) => boolean;
}

export interface Reconciled {
  rows: Rows;
  /** Those that stay though they were deleted elsewhere. */
  kept: ReadonlySet<string>;
}

/**
 * What the phone holds after a pull. A change that was made on one side only holds, deletions included; where both
 * sides changed, the phone's own row holds and no row is lost.
 */
export function reconcile(sides: Sides): Reconciled {
  const { device, slot, isApart = () => false } = sides;
  const all: Rows = device ?? new Map();
  // a phone without the key has deleted nothing
  const last = device && sides.last;
  // an empty slot that this phone has not exchanged is that of another new phone
  if (!slot.size && !last) return { rows: all, kept: new Set() };
  if (!all.size && !last) return { rows: new Map(slot), kept: new Set() };
  const mine: Rows = new Map([...all].filter(([id, row]) => !isApart(id, row)));
  const { rows, kept } = joined(mine, slot, { ...sides, last });
  for (const [id, row] of all) if (!mine.has(id) && !rows.has(id)) rows.set(id, row);
  return { rows, kept };
}

function joined(mine: Rows, theirs: Rows, { last, isOlder, isRecord, keeps }: Sides): Reconciled {
  const rows: Rows = new Map();
  const kept = new Set<string>();
  const isKnown = (id: string) => !!last?.has(rowMark(id));
  const hasChanged = (id: string, row: unknown) => last?.get(rowMark(id)) !== contentMark(row);

  for (const [id, row] of mine) {
    const other = theirs.get(id);
    if (theirs.has(id)) rows.set(id, chosen(id, row, other));
    else if (!isKnown(id) || isOlder || hasChanged(id, row)) rows.set(id, row);
    else if (keeps?.(id)) {
      rows.set(id, row);
      kept.add(id);
    }
  }
  for (const [id, row] of theirs) {
    const isDeleted = isKnown(id) && (isOlder || !hasChanged(id, row));
    if (!mine.has(id) && !isDeleted) rows.set(id, row);
  }
  return { rows, kept };

  function chosen(id: string, row: unknown, other: unknown): unknown {
    // a fresh sign-in has written a profile of a few fields: the fuller one holds
    if (!last && isRecord) return isEmpty(other) ? row : other;
    if (!last || isOlder) return withRowsOf(row, other);
    if (!hasChanged(id, row)) return other;
    return hasChanged(id, other) ? withRowsOf(row, other) : row;
  }
}

const isEmpty = (value: unknown): boolean =>
  value === null || value === undefined || value === "" || (Array.isArray(value) && !value.length);

/** The phone's record; rows that only the other has below it, as a job's days or a folder's items, join it. */
function withRowsOf(row: unknown, other: unknown): unknown {
  if (!isObject(row) || !isObject(other)) return row;
  const record: Json = { ...row };
  for (const [field, list] of Object.entries(other)) {
    const own = Object.hasOwn(record, field) ? record[field] : [];
    if (!haveIds(list) || !haveIds(own)) continue;
    const ids = new Set(own.map(({ id }) => idText(id)));
    const news = list.filter(({ id }) => !ids.has(idText(id)));
    if (news.length) record[field] = [...own, ...news];
  }
  return record;
}

const haveIds = (list: unknown): list is { id: unknown }[] =>
  Array.isArray(list) && list.every((row) => isObject(row) && idText(row.id));
