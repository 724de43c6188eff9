import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";

/** A stored value as rows by id. */

/**
 * What a key holds: records, one record whose fields are the rows, one whose fields belong together as a record's do, or
 * lists of records by a name.
 */
export type Form = "list" | "record" | "single" | "lists";

export type Rows = Map<string, unknown>;

/** Null for a value that is not of this form. */
export function rowsOf(value: unknown, form: Form): Rows | null {
  if (form === "list") return Array.isArray(value) ? listRows(value) : null;
  if (!isObject(value) || Array.isArray(value)) return null;
  if (form === "record") return new Map(Object.entries(value));
  if (form === "single") return new Map([["", value]]);
  const rows: Rows = new Map();
  for (const [name, list] of Object.entries(value)) {
    if (!Array.isArray(list)) continue;
    for (const [id, row] of listRows(list)) rows.set(JSON.stringify([name, id]), row);
  }
  return rows;
}

function listRows(list: readonly unknown[]): Rows {
  const rows: Rows = new Map();
  /** How many rows of an id there were: a list of a million equal ones is read as fast as any other. */
  const counts = new Map<string, number>();
  for (const row of list) {
    if (row === null || row === undefined) continue;
    // a row without an id is known by what it says; two of one id are two
    const id = (isObject(row) && idText(row.id)) || JSON.stringify(row);
    let free = id;
    let count = counts.get(id) ?? 1;
    while (rows.has(free)) free = `${id} ${++count}`;
    if (count > 1) counts.set(id, count);
    rows.set(free, row);
  }
  return rows;
}

export function fromRows(rows: Rows, form: Form): unknown {
  if (form === "list") return [...rows.values()];
  if (form === "record") return Object.fromEntries(rows);
  if (form === "single") return rows.get("");
  const lists = new Map<string, unknown[]>();
  for (const [key, row] of rows) {
    const [name] = JSON.parse(key) as [string];
    const list = lists.get(name);
    if (list) list.push(row);
    else lists.set(name, [row]);
  }
  for (const [name, list] of lists) lists.set(name, inTime(list));
  return Object.fromEntries(lists);
}

/** Messages of two phones stand in the order in which they were written. */
function inTime(list: unknown[]): unknown[] {
  const at = (row: unknown) => Date.parse(String((row as Json).at)) || 0;
  return list.sort((a, b) => at(a) - at(b));
}

/** The order of rows is no change of them. */
export const sameRows = (a: Rows, b: Rows): boolean =>
  a.size === b.size && [...a].every(([id, row]) => holds(b, id, row));

export function holds(rows: Rows, id: string, row: unknown): boolean {
  const there = rows.get(id);
  return there === row || (rows.has(id) && JSON.stringify(there) === JSON.stringify(row));
}
