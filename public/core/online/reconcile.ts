import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import { contentMark, type Form, fromRows, type Marks, type Rows, rowMark, rowsOf } from "./rows.ts";

/** How the phone's records and the user's backup slot become one, row by row. */

export interface Sides {
  form: Form;
  device: unknown;
  slot: unknown;
  /** The slot as this user last exchanged it on this phone; null before the first exchange. */
  last: Marks | null;
  /** The slot is older than what was last exchanged: the server lost something, nobody deleted it. */
  isOlder?: boolean;
  /** Rows of the phone that are not this user's, or that only this phone keeps; see `isApart`. */
  apart?: Marks;
  /** Whether a row that was deleted on another phone has to stay on this one. */
  keeps?: (id: string) => boolean;
}

export interface Reconciled {
  value: unknown;
  apart: Marks;
}

/** In the place of a content's mark: the row stays apart whatever it says. */
export const ALWAYS = "*****";

const NONE: Marks = new Map();

/** Whether a row of the phone takes no part in the exchange. */
export function isApart(apart: Marks, id: string, row: unknown): boolean {
  const mark = apart.get(rowMark(id));
  return mark !== undefined && (mark === ALWAYS || mark === contentMark(row));
}

/**
 * What the phone holds after a pull. A change that was made on one side only holds, deletions included; where both
 * sides changed, the phone's own row holds and no row is lost.
 */
export function reconcile(sides: Sides): Reconciled {
  const { form, device, slot, apart = NONE } = sides;
  const present = rowsOf(device, form);
  const theirs = rowsOf(slot, form);
  if (!theirs) return { value: device ?? slot, apart };
  const all: Rows = present ?? new Map();
  // a phone that has lost a key, or never had it, has deleted nothing
  const last = present && sides.last;
  // and an empty slot that this phone has not exchanged is another new phone's
  if (!theirs.size && !last) return { value: all.size ? device : slot, apart };
  const mine: Rows = new Map([...all].filter(([id, row]) => !isApart(apart, id, row)));
  const { rows, kept } = joined(mine, theirs, { ...sides, last });

  const staying = new Map(kept.map((id) => [rowMark(id), contentMark(mine.get(id))]));
  for (const [id, row] of all) {
    if (mine.has(id) || rows.has(id)) continue;
    rows.set(id, row);
    staying.set(rowMark(id), apart.get(rowMark(id))!);
  }
  return { value: fromRows(rows, form), apart: staying };
}

function joined(mine: Rows, theirs: Rows, { form, last, isOlder, keeps }: Sides) {
  const rows: Rows = new Map();
  const kept: string[] = [];
  const isKnown = (id: string) => !!last?.has(rowMark(id));
  const hasChanged = (id: string, row: unknown) => last?.get(rowMark(id)) !== contentMark(row);

  for (const [id, row] of mine) {
    const other = theirs.get(id);
    if (theirs.has(id)) rows.set(id, chosen(id, row, other));
    else if (!isKnown(id) || isOlder || hasChanged(id, row)) rows.set(id, row);
    else if (keeps?.(id)) {
      rows.set(id, row);
      kept.push(id);
    }
  }
  for (const [id, row] of theirs) {
    const isDeleted = isKnown(id) && (isOlder || !hasChanged(id, row));
    if (!mine.has(id) && !isDeleted) rows.set(id, row);
  }
  return { rows, kept };

  function chosen(id: string, row: unknown, other: unknown): unknown {
    // a fresh sign-in has written a profile of a few fields: the fuller one holds
    if (!last && form === "record") return isEmpty(other) ? row : other;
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
