import type { Json } from "../../common/json.ts";
import { withBodies, withStandIns } from "../store/given-up.ts";
import { isEmpty, joinRecords } from "./join.ts";
import { type Exchanged, isMarked, isUntouched } from "./marks.ts";
import type { Rows } from "./rows.ts";
import { withDaysOnce } from "./worker-records.ts";

/** How the phone's records and those of the other side become one, row by row. */

export interface Sides {
  key: string;
  /** The phone's rows; null when it has lost the key or never had it. */
  device: Rows | null;
  /** The other side's: the user's backup slot, or the shared workshop. */
  other: Rows;
  /** What both last had in common; null before the first exchange. */
  last: Exchanged | null;
  /** The other side is older than what was last exchanged: the server lost something, nobody deleted it. */
  isOlder?: boolean;
  /** The rows are the fields of one record. */
  isRecord?: boolean;
  /** Where nothing is known of an earlier exchange, the other side's fields hold and not the phone's. */
  othersFirst?: boolean;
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
 * What the phone holds after an exchange. A change that was made on one side only holds, deletions included; where both
 * sides changed a record, both changes stay, and of the same field the phone's own, which is the later one to arrive.
 */
export function reconcile(sides: Sides): Reconciled {
  const { device, other, isApart = () => false } = sides;
  const all: Rows = device ?? new Map();
  // a phone without the key has deleted nothing
  const last = device && sides.last;
  // an empty slot that this phone has not exchanged is that of another new phone
  if (!other.size && !last) return { rows: all, kept: new Set() };
  if (!all.size && !last) return { rows: new Map(other), kept: new Set() };
  const mine: Rows = new Map([...all].filter(([id, row]) => !isApart(id, row)));
  const { rows, kept } = joined(mine, other, { ...sides, last });
  for (const [id, row] of all) if (!mine.has(id) && !rows.has(id)) rows.set(id, row);
  return { rows, kept };
}

function joined(
  mine: Rows,
  theirs: Rows,
  { key, last, isOlder, isRecord, othersFirst, keeps }: Sides,
): Reconciled {
  const rows: Rows = new Map();
  const kept = new Set<string>();
  const isKnown = (id: string) => !!last?.get(id);
  const hasChanged = (id: string, row: unknown) => !isMarked(last?.get(id), row);

  for (const [id, row] of mine) {
    const other = theirs.get(id);
    if (theirs.has(id)) {
      const both = chosen(id, row, other);
      rows.set(id, key === "workers" ? withDaysOnce(both as Json, row, other) : both);
    } else if (!isKnown(id) || isOlder || !isUntouched(key, row, last?.get(id))) rows.set(id, row);
    else if (keeps?.(id)) {
      rows.set(id, row);
      kept.add(id);
    }
  }
  for (const [id, row] of theirs) {
    const isDeleted = isKnown(id) && (isOlder || isUntouched(key, row, last?.get(id)));
    if (!mine.has(id) && !isDeleted) rows.set(id, row);
  }
  return { rows, kept };

  function chosen(id: string, row: unknown, other: unknown): unknown {
    const [own, others] = [withStandIns(row), withStandIns(other)];
    const choice = choose();
    if (own === row && others === other) return choice;
    // a picture stays as this phone has it, there or given up; where it has never been, the other's comes
    return JSON.stringify(choice) === JSON.stringify(own) ? row : withBodies(choice, row, other);

    function choose(): unknown {
      // a fresh sign-in has written a profile of a few fields: the fuller one holds
      if (!last && isRecord) return isEmpty(other) ? own : others;
      if (!last || isOlder) return joinRecords(key, own, others, undefined, !othersFirst);
      if (!hasChanged(id, row)) return others;
      return hasChanged(id, other) ? joinRecords(key, own, others, last.get(id), true) : own;
    }
  }
}
