/*
 * Reads the lists straight from localStorage and checks how their records hang together, changing
 * nothing. A first pass gathers the ids of each list and reports missing or repeated ones as
 * errors. A second pass follows the references from list to list and reports dangling ones as
 * warnings. The first must be through all lists before the second starts, because a reference is
 * looked up in the id set of another list.
 */
import { isObject, type Json } from "../../common/json.ts";
import { publish } from "../../common/publish.ts";

/** Looks for records without an id, with another's, or that name one which is not there. Loaded by its address. */

const KEYS = {
  customers: "customers",
  jobs: "jobs",
  invoices: "savedInvoices",
  payments: "payments",
  workers: "workers",
  attendance: "attendance",
  expenses: "expenses",
} as const;
type Name = keyof typeof KEYS;

const REFERENCES: readonly (readonly [
  from: Name,
  record: string,
  field: string,
  to: Name,
  target: string,
])[] = [
  ["jobs", "job", "customerId", "customers", "customer"],
  ["invoices", "invoice", "customerId", "customers", "customer"],
  ["invoices", "invoice", "jobId", "jobs", "job"],
  ["payments", "payment", "customerId", "customers", "customer"],
  ["attendance", "attendance", "workerId", "workers", "worker"],
];

export interface IntegrityReport {
  ok: boolean;
  checkedAt: string;
  counts: Record<string, number>;
  errors: string[];
  warnings: string[];
}

/**
 * A text that cannot be parsed, or is no array, counts as an empty list. References into such a
 * list then show up as warnings.
 */
function rowsOf(key: string): unknown[] {
  try {
    const rows: unknown = JSON.parse(localStorage.getItem(key) ?? "[]");
    return Array.isArray(rows) ? rows : [];
  } catch {
    return [];
  }
}

function run(): IntegrityReport {
  const errors: string[] = [];
  const warnings: string[] = [];
  const rows = {} as Record<Name, unknown[]>;
  const ids = {} as Record<Name, Set<string>>;
  for (const [name, key] of Object.entries(KEYS) as [Name, string][]) {
    const known = new Set<string>();
    rows[name] = rowsOf(key);
    ids[name] = known;
    rows[name].forEach((row, i) => {
      // Ids are compared as text, so 5 and "5" are duplicates; null and undefined count as
      // missing.
      const id = isObject(row) ? String(row.id ?? "") : "";
      if (!id) errors.push(`${name}[${i}] missing id`);
      else if (known.has(id)) errors.push(`${name}: duplicate id ${id}`);
      known.add(id);
    });
  }
  for (const [from, record, field, to, target] of REFERENCES) {
    for (const row of rows[from].filter(isObject) as Json[]) {
      const id = row[field];
      // An empty reference is no fault: an invoice need not belong to a job.
      if (!id || ids[to].has(String(id))) continue;
      warnings.push(`${record} ${row.id} references missing ${target} ${id}`);
    }
  }
  const counts = Object.fromEntries(Object.entries(rows).map(([name, list]) => [name, list.length]));
  return { ok: !errors.length, checkedAt: new Date().toISOString(), counts, errors, warnings };
}

export const PelmaroIntegrity = { run };

publish("PelmaroIntegrity", PelmaroIntegrity);
