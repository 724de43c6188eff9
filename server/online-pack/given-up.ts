import { fromRows, type Rows, rowsOf } from "../../public/core/exchange/rows.ts";
import { isGivenUp, withBodies, withStandIns } from "../../public/core/store/given-up.ts";
import type { Raw } from "./records.ts";

/** Of what phones have given up for room, in characters of one collection; the newest stays. */
const MOST_HELD = 4_000_000;
/** Here a row that is missing was given up, too: nobody deletes one. */
const MESSAGES = "appChatMessages";
/** More rows than a phone's store has room for: such a collection is kept as it was sent. */
const MOST_ROWS = 50_000;

/**
 * A phone sends a collection whole. What it has given up of it for room, pictures and others' messages, stays in the
 * slot as it is there.
 */
export function withHeld(key: string, sent: Raw, stored: Raw | undefined): Raw {
  if (!stored || (key !== MESSAGES && !sent.includes('"_given"'))) return sent;
  try {
    const form = key === MESSAGES ? "lists" : "list";
    const values = [sent, stored].map((text): unknown => JSON.parse(text.toString()));
    if (values.some((value) => countRows(value, form) > MOST_ROWS)) return sent;
    const [rows, held] = values.map((value) => rowsOf(value, form));
    if (!rows || !held) return sent;
    const whole = joined(rows, held, key === MESSAGES);
    return whole ? Buffer.from(JSON.stringify(fromRows(whole, form))) : sent;
  } catch {
    // nested too deep to be looked through
    return sent;
  }
}

function countRows(value: unknown, form: "list" | "lists"): number {
  const lists = form === "list" ? [value] : Object.values(Object(value));
  return lists.reduce((sum: number, list) => sum + 1 + (Array.isArray(list) ? list.length : 0), 0);
}

/** Null when nothing was given up. */
function joined(rows: Rows, held: Rows, keepsMissing: boolean): Rows | null {
  const added: Rows = new Map();
  let room = MOST_HELD;
  const add = (id: string, row: unknown, before = "") => {
    room -= JSON.stringify(row).length - before.length;
    if (room >= 0) added.set(id, row);
  };
  for (const [id, row] of [...rows].reverse()) {
    if (isGivenUp(row)) add(id, withBodies(withStandIns(row), held.get(id), row), JSON.stringify(row));
  }
  if (keepsMissing) for (const [id, row] of [...held].reverse()) if (!rows.has(id)) add(id, row);
  return added.size ? new Map([...rows, ...[...added].reverse()]) : null;
}
