import { clone, isObject, type Json } from "../../common/json.ts";
import { publish } from "../../common/publish.ts";
import { AppDB } from "../store/db.ts";
import { PelmaroDomain } from "./schema.ts";
import { PelmaroSync } from "./sync-queue.ts";

/** The stored lists as validated collections. What is changed here is also queued for the server. */

export type Row = Json & { id?: string };

const keys = {
  customers: "customers",
  jobs: "jobs",
  invoices: "savedInvoices",
  payments: "payments",
  ledger: "ledger",
  workers: "workers",
  attendance: "attendance",
  expenses: "expenses",
} as const;

const hasId = (row: unknown, id: unknown): row is Row => isObject(row) && String(row.id) === String(id);

const get = (key: string): Row[] => AppDB.anyList(key) as Row[];

const find = (key: string, id: unknown): Row | null => get(key).find((row) => hasId(row, id)) ?? null;

function write(key: string, list: Row[]): Row[] {
  if (!Array.isArray(list)) throw new Error(`${key} must be array`);
  if (!AppDB.putAny(key, list, { refused: "" })) throw new Error(`storage write failed: ${key}`);
  return list;
}

/** Stores a record in the place of the one with its id, or as a new one; the row itself stays as it was given. */
function upsert(key: string, given: Row): Row {
  const list = get(key);
  const at = given.id ? list.findIndex((row) => hasId(row, given.id)) : -1;
  const now = PelmaroDomain.now();
  const row: Row = { ...given, id: given.id || PelmaroDomain.newId(key.slice(0, -1)), updatedAt: now };
  if (at < 0) row.createdAt ||= now;
  const { ok, errors } = PelmaroDomain.validate(key, row);
  if (!ok) throw new Error(`${key}: ${errors.join(", ")}`);
  write(key, at < 0 ? [...list, row] : list.map((other, i) => (i === at ? row : other)));
  const type = at < 0 ? "create" : "update";
  PelmaroSync.enqueue({ type, collection: key, recordId: String(row.id), data: row });
  return row;
}

function remove(key: string, id: unknown): boolean {
  const list = get(key);
  const kept = list.filter((row) => !hasId(row, id));
  write(key, kept);
  if (kept.length === list.length) return false;
  PelmaroSync.enqueue({ type: "delete", collection: key, recordId: String(id) });
  return true;
}

export type Outcome<T> = { ok: true; result: T } | { ok: false; error: unknown };

/**
 * Runs a step whose changes all stay or all go, those of the queue included. The keys say what the step is about; it
 * is undone whatever it has written.
 */
function transaction<T>(_keys: readonly string[] | undefined, step: () => T): Outcome<T> {
  try {
    const done = AppDB.atomically(() => ({ result: step() }));
    return done ? { ok: true, ...done } : { ok: false, error: new Error("storage write failed") };
  } catch (error) {
    return { ok: false, error };
  }
}

export const PelmaroRepository = {
  keys,
  get,
  find,
  upsert,
  remove,
  write,
  transaction,
  audit: PelmaroDomain.audit,
};

publish("PelmaroRepository", PelmaroRepository);

/** What a service works on is its own copy. */
export const copyOf = (given: unknown): Row => clone(isObject(given) ? (given as Row) : {});
