import { readNumber, wholeAmount } from "../../common/money.ts";
import { type Kind, SHAPES, type Shape } from "./record-shapes.ts";

/**
 * Records also come from older versions, files and other devices. The screens and the ledger rely on what their types
 * say of ids, amounts, texts and lists, because it is seen to here, once, as a key is read. Nothing is dropped but
 * empty rows, and what is no record where each has an id of its own.
 */

type Row = Record<string, unknown>;

/** The shape of a key's records; a worker's own lie under a key that ends with the worker's id. */
function shapeOf(key: string): Shape | undefined {
  const isWorkers = key.includes("_") && !Object.hasOwn(SHAPES, key);
  const name = isWorkers ? key.slice(0, key.indexOf("_") + 1) : key;
  return Object.hasOwn(SHAPES, name) ? (SHAPES as Record<string, Shape>)[name] : undefined;
}

/** The value read from a key, its records brought into their shape in place. */
export function soundRecords(key: string, value: unknown): unknown {
  const shape = shapeOf(key);
  if (!shape || !Array.isArray(value)) return value;
  const rows = soundRows(value, shape) as (Row | null)[];
  if (shape.prefix) giveOwnIds(rows, shape.prefix);
  for (const [field, kind] of Object.entries(shape.fields)) {
    // no two the same in all the lists of this name together
    if (typeof kind === "object" && kind.prefix)
      giveOwnIds(
        rows.flatMap((row) => (row?.[field] ?? []) as Row[]),
        kind.prefix,
      );
  }
  return rows;
}

/**
 * Each record gets an id of its own: older data has some without and some that share one. The first of those keeps
 * it, with all that refers to it. The answer is the same at each reading, until a change stores it.
 */
function giveOwnIds(rows: readonly (Row | null)[], prefix: string): void {
  const taken = new Set<unknown>();
  let wanting: Row[] | null = null;
  for (const row of rows) {
    if (!row || typeof row !== "object") continue;
    if (row.id && !taken.has(row.id)) taken.add(row.id);
    else (wanting ??= []).push(row);
  }
  for (const row of wanting ?? []) {
    const start = row.id ? `${row.id}_` : `${prefix}_old_`;
    let n = row.id ? 2 : 1;
    while (taken.has(start + n)) n++;
    row.id = start + n;
    taken.add(row.id);
  }
}

function soundRows(rows: unknown[], kind: "texts" | "phones" | Shape): unknown[] {
  const kept = rows.includes(null) ? rows.filter((row) => row !== null) : rows;
  if (typeof kind === "string") {
    if (kept.every((text) => typeof text === "string")) return kept;
    return kept.map(kind === "phones" ? phoneIn : asText);
  }
  const kinds = kindsOf(kind);
  let strays = false;
  for (let i = 0; i < kept.length; i++) {
    if (typeof kept[i] === "object") soundRow(kept[i] as Row, kinds);
    else strays = true;
  }
  return strays && kind.prefix ? kept.filter((row) => typeof row === "object") : kept;
}

interface Kinds {
  /** By field; without a prototype, as a record may have fields of any name. */
  of: Record<string, Kind | undefined>;
  sums: string[];
}

const known = new Map<Shape, Kinds>();

function kindsOf(shape: Shape): Kinds {
  let kinds = known.get(shape);
  if (!kinds) {
    const sums = Object.keys(shape.fields).filter((field) => shape.fields[field] === "sum");
    kinds = { of: Object.assign(Object.create(null), shape.fields), sums };
    known.set(shape, kinds);
  }
  return kinds;
}

/**
 * Runs over every record of a page's first reading: it makes nothing on the way, and writes only what changes. Going
 * through the fields that a record has takes a fifth of the time of asking it for each that it may have.
 */
function soundRow(row: Row, { of, sums }: Kinds): void {
  let missing = sums.length;
  for (const field in row) {
    const kind = of[field];
    if (kind === undefined) continue;
    const value = row[field];
    if (kind === "text") {
      if (typeof value !== "string" && value != null) row[field] = asText(value);
    } else if (kind === "sum") {
      missing--;
      if (!Number.isSafeInteger(value)) row[field] = wholeAmount(value);
    } else if (kind === "amount") {
      if (value != null && !Number.isSafeInteger(value)) row[field] = wholeAmount(value);
    } else if (kind === "number") {
      if (typeof value !== "number" && value != null) row[field] = asNumber(value);
    } else if (kind === "amounts") {
      for (const name in value as Row | null) {
        const amount = (value as Row)[name];
        if (!Number.isSafeInteger(amount)) (value as Row)[name] = wholeAmount(amount);
      }
    } else {
      const list = value == null ? undefined : soundRows(Array.isArray(value) ? value : [value], kind);
      if (list !== value) row[field] = list;
    }
  }
  if (missing > 0) for (const field of sums) row[field] ??= 0;
}

const asText = (value: unknown): string =>
  typeof value === "object" ? JSON.stringify(value) : String(value);

function phoneIn(entry: unknown): string {
  if (typeof entry !== "object") return String(entry);
  const { number, value, phone } = entry as Row;
  return String(number ?? value ?? phone ?? "");
}

/** Undefined for what spells none: it is then as if nobody had entered it. */
const asNumber = (value: unknown): number | undefined =>
  /[\d۰-۹٠-٩]/.test(String(value)) ? readNumber(value) : undefined;
