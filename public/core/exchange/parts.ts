import { isObject, type Json } from "../../common/json.ts";
import type { Invoice, Job, Payment, Worker } from "../../common/records.ts";
import type { InvoiceSettings } from "../invoices/settings.ts";
import { withAmount, withPrice } from "../ledger/job-price.ts";
import { withDaysApart, withDaysShared } from "./worker-records.ts";

/**
 * A record taken apart into what two phones can change without touching each other's change. A place names a part by
 * the fields that lead to it, as "jobs/workDays"; rows of one list share a place.
 */

type AmountOf<T> = {
  [K in keyof T]-?: string extends K ? never : [NonNullable<T[K]>] extends [number] ? K : never;
}[keyof T];

/** Names what stands together in a record of this type. The compiler asks for a group for each number that it has. */
const groupsOf =
  <T>() =>
  <const G extends readonly (readonly (keyof T & string)[])[]>(
    ...groups: [AmountOf<T>] extends [G[number][number]]
      ? G
      : [without: Exclude<AmountOf<T>, G[number][number]>]
  ): readonly (readonly string[])[] =>
    groups as G;

/** Fields that say one thing together: no half of it may come from another phone. Money above all must add up. */
const TOGETHER: Readonly<Record<string, readonly (readonly string[])[]>> = {
  jobs: groupsOf<Job>()(
    ["amount", "contractPrice", "shortfall"],
    ["address", "lat", "lng"],
    ["status", "completedAt"],
    ["scheduledAt", "scheduledEnd", "endUnknown"],
    ["customerId", "guestName", "guestPhone"],
    ["paidAmount", "settledDiscount", "payStatus"],
  ),
  "jobs/workDays": [["date", "from", "to", "hours", "dayType", "fromWorkerAttendance", "attendanceId"]],
  savedInvoices: groupsOf<Invoice>()(
    [
      ...([
        "items",
        "lines",
        "subtotal",
        "lineDiscount",
        "itemDiscount",
        "discount",
        "globalDiscount",
      ] as const),
      ...([
        "globalDisc",
        "globalDiscMode",
        "globalDiscOn",
        "tax",
        "taxPercent",
        "roundCut",
        "total",
      ] as const),
      ...(["itemsSum", "builder", "currency"] as const),
    ],
    // what the job's amount holds of it is settled after an exchange
    [
      ...([
        "jobId",
        "linkedJobId",
        "lostJobId",
        "insteadIn",
        "separateCharge",
        "accountingMode",
        "jobAmountMode",
        "jobLinkChoice",
      ] as const),
      ...(["jobAmountApplied", "mergedWithJob", "chargeMode"] as const),
    ],
    ["_lastAppliedTotal"],
    [
      ...(["customerId", "customerIds", "customerName", "realCustomerName", "alias", "formerParty"] as const),
      ...(["customerPhone", "customerAddress", "buyerNames", "buyerPhones", "buyerAddresses"] as const),
    ],
    ["paidAmount", "settledDiscount", "status", "payStatus", "payCash", "payCheck"],
    ["date", "jalaliDate"],
    ["sellerName", "sellerNames"],
    ["sellerPhone", "sellerPhones"],
    ["sellerAddress", "sellerAddresses"],
  ),
  payments: groupsOf<Payment>()([
    ...(["amount", "tipAmount", "madeUp", "allocations", "invoiceId", "jobId", "ledgerId"] as const),
  ]),
  // money goes along with its job, whatever the other phone corrects
  ledger: [
    ["voided", "voidReason"],
    ["customerId", "cameFrom"],
  ],
  workers: groupsOf<Worker>()(["payType", "wage", "earlierPay", "workSettings"], ["sortOrder"]),
  invoiceSettings: groupsOf<InvoiceSettings>()(
    ["bizName", "bizNames", "bizNameIdx"],
    ["bizPhone", "bizPhones", "bizPhoneIdx"],
    ["bizAddress", "bizAddresses", "bizAddressIdx"],
    ["payInfo", "payName", "payCard", "payAccount", "payIban"],
    ["autoNum", "nextNum"],
    ["dueMode", "dueDays", "dueJalali"],
    ["taxEnabled", "taxPercent"],
    ["roundEnabled", "roundAmount"],
    ["footerEnabled", "footer"],
    ["signatureData", "signatureSize", "signatureRot"],
    ["stampData", "stampSize", "stampRot"],
  ),
};

/** Here all fields without a group of their own are one part too: a row of the ledger counts or not, whatever it says. */
const REST_TOGETHER: readonly string[] = ["ledger"];

/** Rows that are one thing each, with all that they hold. */
const WHOLE: readonly string[] = [
  "appChatMessages",
  "jobs/media",
  "jobs/workDays/assignments",
  "savedInvoices/media",
  "workers/records/attendance",
  "workers/records/payments",
  "workers/records/bonuses",
  "workers/records/penalties",
];

export const isWhole = (place: string): boolean => WHOLE.includes(place);

/** Their fields are rows: one that has lost its last says the same as one that is missing. */
const MAPS: readonly string[] = ["jobs/workerFixedPay", "workers/records"];

export const isMap = (place: string): boolean => MAPS.includes(place);

/**
 * A job is joined by its own price: what invoices add to its amount is joined with them. A worker's day that several jobs
 * share is joined by what each of them has of it.
 */
export function apart(key: string, row: unknown): unknown {
  if (!isRecord(row)) return row;
  if (key === "workers") return withDaysApart(row);
  return key === "jobs" ? withPrice(row as unknown as Job) : row;
}
export function whole(key: string, row: unknown): unknown {
  if (!isRecord(row)) return row;
  if (key === "workers") return withDaysShared(row);
  return key === "jobs" ? withAmount(row) : row;
}

/** A document without what the accounts have made of it; null where money has come in on it. */
export function withoutFlags(key: string, row: unknown): unknown {
  const flags = TOGETHER[key]?.find(([first]) => first === "paidAmount");
  if (!flags || !isRecord(row)) return row;
  return row.paidAmount
    ? null
    : Object.fromEntries(Object.entries(row).filter(([field]) => !flags.includes(field)));
}

export interface Part {
  fields: readonly string[];
  /** Of fields that stand together, their text. */
  value: unknown;
}

/** A record's parts by name: its fields, and those that stand together as one. */
export function partsOf(record: Json, place: string): Map<string, Part> {
  const parts = new Map<string, Part>();
  const groups = TOGETHER[place];
  const isLoose = (field: string) => field !== "id" && !groups?.some((group) => group.includes(field));
  const rest = REST_TOGETHER.includes(place)
    ? ["id", ...Object.keys(record).filter(isLoose).sort()]
    : undefined;
  for (const [field, value] of Object.entries(record)) {
    if (value === undefined) continue;
    const fields = groups?.find((group) => group.includes(field)) ?? rest;
    if (!fields || fields.length === 1) parts.set(field, { fields: [field], value });
    else if (!parts.has(fields[0]!)) {
      parts.set(fields[0]!, { fields, value: JSON.stringify(fields.map((name) => record[name])) });
    }
  }
  return parts;
}

/** What tells the rows of a list apart, where it is no id. A job's log holds one day a date, whoever logged it. */
const KEYS: Readonly<Record<string, string>> = {
  "jobs/workDays": "date",
  "jobs/workDays/assignments": "workerId",
  "jobs/checklist": "text",
};

/** The rows of a list by what tells them apart; null for any other value, and where nothing does. */
export function keyedRows(value: unknown, kind: string): Map<string, unknown> | null {
  if (!Array.isArray(value)) return null;
  const rows = new Map<string, unknown>();
  for (const row of value) {
    const key = isObject(row) ? row[KEYS[kind] ?? "id"] || row.mediaId : row;
    if (typeof key !== "string" && typeof key !== "number") return null;
    let free = String(key);
    for (let n = 2; rows.has(free); n++) free = `${key} ${n}`;
    rows.set(free, row);
  }
  return rows;
}

export const isRecord = (value: unknown): value is Json => isObject(value) && !Array.isArray(value);
