/*
 * Describes the fields of each stored list and checks records against that description. validate
 * judges a single record and is what the repository asks before it stores one. audit applies the
 * same check to everything in localStorage and also looks for repeated ids, which one record alone
 * cannot show. Both gather messages and leave the records as they are.
 */
import { isObject } from "../../common/json.ts";
import { latinNumber } from "../../common/money.ts";
import { publish } from "../../common/publish.ts";

/** What the records of the shared lists look like, and a check of all that is stored. */

type FieldType = "id" | "ref" | "string" | "money" | "date" | "iso" | "array" | "ref|null" | "string|null";

const VERSION = 1;

/**
 * The outer names are storage keys, which is why invoices stand under savedInvoices. Only money,
 * date, iso and array lead to a check of the value; for the other types the entry is a
 * description, and the id is tested separately for being there.
 */
const DEFINITIONS: Readonly<Record<string, Readonly<Record<string, FieldType>>>> = {
  customers: { id: "id", name: "string", phone: "string", createdAt: "iso", updatedAt: "iso" },
  jobs: {
    id: "id",
    customerId: "ref",
    title: "string",
    amount: "money",
    status: "string",
    createdAt: "iso",
    updatedAt: "iso",
  },
  savedInvoices: {
    id: "id",
    customerId: "ref",
    jobId: "ref|null",
    number: "string",
    total: "money",
    date: "date",
    createdAt: "iso",
    updatedAt: "iso",
  },
  payments: {
    id: "id",
    customerId: "ref",
    amount: "money",
    date: "date",
    method: "string",
    invoiceId: "ref|null",
    jobId: "ref|null",
    allocations: "array",
  },
  ledger: {
    id: "id",
    type: "string",
    amount: "money",
    customerId: "ref|null",
    refId: "ref|null",
    date: "date",
  },
  workers: { id: "id", name: "string", createdAt: "iso", updatedAt: "iso" },
  attendance: {
    id: "id",
    workerId: "ref",
    date: "date",
    checkIn: "string|null",
    checkOut: "string|null",
  },
  expenses: { id: "id", amount: "money", date: "date", jobId: "ref|null", description: "string" },
};

/** What a field may lack although its type is not "or null". */
const MAY_BE_EMPTY = [
  "createdAt",
  "updatedAt",
  "customerId",
  "jobId",
  "workerId",
  "invoiceId",
  "description",
  "amount",
  "date",
  "number",
  "title",
  "name",
];

export interface RecordCheck {
  ok: boolean;
  errors: string[];
}

export interface AuditReport {
  schemaVersion: number;
  keys: Record<string, { count: number; valid: number }>;
  errors: string[];
  duplicates: string[];
}

/** The number that a value spells, in any digits and with separators; not a number for an empty or another text. */
export function spelledNumber(value: unknown): number {
  const text = latinNumber(String(value ?? "")).replace(/[,٬\s]/g, "");
  // Number("") is 0, so an empty text is caught first; otherwise a blank amount would pass for a
  // payment of 0. A text like "12,500" loses its separator above and gives 12500.
  return text ? Number(text) : Number.NaN;
}

/**
 * Each test returns true for a faulty value. A type without an entry here is not tested.
 */
const FAULTS: Partial<Record<FieldType, (value: unknown) => boolean>> = {
  money: (value) => value !== "" && !Number.isFinite(spelledNumber(value)),
  date: (value) => typeof value !== "string" || Number.isNaN(Date.parse(value)),
  array: (value) => !Array.isArray(value),
};

/**
 * The time in base 36 keeps ids of different milliseconds apart, and the random part those made
 * within the same one.
 */
const newId = (prefix = "id"): string =>
  `${prefix}_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 9)}`;

const now = (): string => new Date().toISOString();

/**
 * Trimmed, so an id of blanks counts as missing.
 */
const idOf = (row: unknown): string => (isObject(row) ? String(row.id ?? "").trim() : "");

function validate(key: string, row: unknown): RecordCheck {
  // Only own keys count, or a name such as "constructor" would find something inherited. A list
  // without a definition passes unchecked.
  const fields = Object.hasOwn(DEFINITIONS, key) ? DEFINITIONS[key]! : null;
  if (!fields) return { ok: true, errors: [] };
  if (!isObject(row)) return { ok: false, errors: ["record must be object"] };
  const errors = idOf(row) ? [] : ["missing id"];
  for (const [field, type] of Object.entries(fields)) {
    const value = row[field];
    // Only fields that are present are judged: a payment without an amount is valid here, and it
    // is for the service to require one.
    if (value === undefined || value === null) continue;
    if (value === "" && (type.endsWith("|null") || MAY_BE_EMPTY.includes(field))) continue;
    // An iso field is tested as a date and is also called one in the message, as in "createdAt
    // must be date".
    const kind = type === "iso" ? "date" : type;
    if (FAULTS[kind]?.(value)) errors.push(`${field} must be ${kind}`);
  }
  return { ok: !errors.length, errors };
}

/** Goes through the stored texts as they are, not as the application reads them. */
function audit(): AuditReport {
  const report: AuditReport = { schemaVersion: VERSION, keys: {}, errors: [], duplicates: [] };
  for (const key of Object.keys(DEFINITIONS)) {
    let rows: unknown;
    try {
      rows = JSON.parse(localStorage.getItem(key) ?? "[]");
    } catch {
      report.errors.push(`${key}: invalid JSON`);
      // A list that cannot be parsed gets an error but no entry under keys, and the audit goes on
      // with the next.
      continue;
    }
    if (Array.isArray(rows)) auditRows(key, rows, report);
    else report.errors.push(`${key}: not an array`);
  }
  return report;
}

function auditRows(key: string, rows: readonly unknown[], report: AuditReport): void {
  const seen = new Set<string>();
  let valid = 0;
  rows.forEach((row, i) => {
    const { ok, errors } = validate(key, row);
    if (ok) valid++;
    else report.errors.push(`${key}[${i}]: ${errors.join(", ")}`);
    const id = idOf(row);
    // A repeated id is listed apart and does not lower the valid count: three sound rows, two of
    // them sharing an id, give count 3, valid 3 and one duplicate. Rows without an id are not
    // taken for duplicates of each other.
    if (id && seen.has(id)) report.duplicates.push(`${key}:${id}`);
    seen.add(id);
  });
  report.keys[key] = { count: rows.length, valid };
}

export const PelmaroDomain = { VERSION, DEFINITIONS, newId, now, validate, audit };

publish("PelmaroDomain", PelmaroDomain);
