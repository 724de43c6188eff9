import { sameId } from "../../common/ids.ts";
import type {
  CatalogFolder,
  CatalogItem,
  Customer,
  Invoice,
  Job,
  Payment,
  Worker,
} from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import type { Changes } from "./changes.ts";

export interface TrashPayload {
  worker?: Worker;
  attendance?: unknown[];
  payments?: unknown[];
  bonuses?: unknown[];
  penalties?: unknown[];
  customer?: Customer;
  indexHint?: number;
  invoice?: Invoice;
  job?: Job;
  payment?: Payment;
  space?: "main" | "mine";
  key?: "categories" | "userCategories";
  folders?: CatalogFolder[];
  items?: TrashedItem[];
  /** What the other phones may have of the record, by its parts. */
  known?: string;
  /** What the deletion changed beside the record. */
  changes?: Changes;
  [field: string]: unknown;
}

/** An item taken out of a folder that stays. */
export interface TrashedItem {
  folderId: string;
  index: number;
  item: CatalogItem;
}

export interface TrashEntry {
  id: string;
  /** "worker", "customer", "invoice", "job", "payment", "folder", "item", "wage_batch" or "generic". */
  type: string;
  refId: string;
  label: string;
  payload: TrashPayload;
  deletedAt: number;
  expiresAt: number;
}

/** Where the records of these entries are kept otherwise. */
export const RECORD_KEYS = {
  worker: "workers",
  customer: "customers",
  invoice: "savedInvoices",
  job: "jobs",
  payment: "payments",
} as const;

export type TrashedKey = (typeof RECORD_KEYS)[keyof typeof RECORD_KEYS];

export const TTL_MS = 86_400_000;
/** Where the trash keeps a worker's own records, and what their keys begin with. */
export const WORKER_KEYS = {
  attendance: "workerAttendance_",
  payments: "workerPayments_",
  bonuses: "workerBonuses_",
  penalties: "workerPenalties_",
} as const;
export const ALL_WORKER_KEYS = [...Object.values(WORKER_KEYS), "workerFixedPay_"];

/** False for a text that is no list of records: adding to it would push it out of sight. */
export function isReadable(key: string): boolean {
  try {
    return Array.isArray(JSON.parse(localStorage.getItem(key) || "[]"));
  } catch {
    return false;
  }
}

export const stored = () => AppDB.list("appTrash");
export const isLive = (entry: TrashEntry) => !!entry && entry.expiresAt > Date.now();

/** Drops what has waited its day out; answers what is left. */
export function purgeExpired(): TrashEntry[] {
  const entries = stored();
  const left = entries.filter(isLive);
  if (left.length === entries.length) return entries;
  if (!AppDB.put("appTrash", left, { refused: "" })) console.error("trash save");
  return left;
}

export const get = (id: string): TrashEntry | undefined => stored().find((entry) => sameId(entry?.id, id));

export function hardRemove(id: string): boolean {
  return AppDB.put(
    "appTrash",
    stored().filter((entry) => entry && !sameId(entry.id, id)),
  );
}

export function hoursLeft(entry?: TrashEntry | null): number {
  return Math.max(0, ((entry?.expiresAt || 0) - Date.now()) / 3_600_000);
}
