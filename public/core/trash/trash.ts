import { idText, newId } from "../../common/ids.ts";
import { clone } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import { publish } from "../../common/publish.ts";
import type { CatalogFolder, Customer, Invoice, Job, Payment, Worker } from "../../common/records.ts";
import { spaceKey } from "../catalogue/spaces.ts";
import { lastMark } from "../exchange/trashed.ts";
import { Accounting } from "../ledger/accounting.ts";
import { AppDB } from "../store/db.ts";
import { type Changes, changesOf } from "./changes.ts";
import {
  ALL_WORKER_KEYS,
  get,
  hardRemove,
  hoursLeft,
  isLive,
  purgeExpired,
  RECORD_KEYS,
  stored,
  type TrashEntry,
  type TrashedItem,
  type TrashPayload,
  TTL_MS,
  WORKER_KEYS,
} from "./entries.ts";
import { voidLedgerForCustomer, voidLedgerForRef, voidLedgerForWorker } from "./ledger-rows.ts";
import { cleanOrphanWorkerData } from "./orphans.ts";
import { restore, restoreWorker } from "./restore.ts";

/**
 * The way back from every delete: for a day the record waits here, whole, while its rows in the ledger are void.
 * A delete and a restore each happen whole or not at all.
 */

export type { TrashEntry } from "./entries.ts";

interface Wage {
  space?: string;
  folders?: CatalogFolder[];
  items?: TrashedItem[];
  label?: string;
  id?: string;
}

const MAX_ENTRIES = 300;
const NO_ROOM = "حافظه دستگاه پر است و سطل زباله جا ندارد.\nبرای همیشه حذف شود؟ دیگر قابل برگشت نیست.";

/** While true, what is deleted is not kept in the trash. */
let forGood = false;

/**
 * Runs a step that deletes, whole or not at all. Where the store has no room for what the trash would keep, the user is
 * asked whether it may go for good.
 */
export function deleting<T>(work: () => T): T | null {
  let isDone = false;
  const run = (refused?: string) =>
    AppDB.atomically(() => {
      const result = work();
      isDone = !!result;
      return result;
    }, refused);
  const result = run("");
  if (result || !isDone || !confirm(NO_ROOM)) return result;
  forGood = true;
  try {
    return run();
  } finally {
    forGood = false;
  }
}

/**
 * Files a record in the trash while `remove` takes it out of its stores. Null when either could not be stored: then
 * nothing is deleted, and the user knows.
 */
function moveToTrash(
  type: string,
  refId: string,
  payload: TrashPayload,
  label: string,
  remove?: (() => void) | (() => Changes),
): TrashEntry | null {
  const now = Date.now();
  const key = own(RECORD_KEYS, type);
  const entry: TrashEntry = {
    id: newId("tr", (id) => !!get(id)),
    type,
    refId,
    label,
    // taken before the removal changes the record
    payload: clone({ ...payload, known: key && lastMark(key, refId) }),
    deletedAt: now,
    expiresAt: now + TTL_MS,
  };
  return deleting(() => {
    // the removal comes first: it makes the room that the entry needs
    const changes: unknown = remove?.();
    if (changes) entry.payload.changes = changes as Changes;
    if (forGood) return entry;
    const entries = [entry, ...stored().filter(isLive)].slice(0, MAX_ENTRIES);
    return AppDB.put("appTrash", entries) ? entry : null;
  });
}

function softDelete(type?: string, id?: unknown, payload?: TrashPayload, label?: string): TrashEntry | null {
  const { name, title, number, label: ownLabel } = payload ?? {};
  const shown = label || String(name || title || number || ownLabel || type || "مورد");
  return moveToTrash(type || "generic", idText(id), payload ?? {}, shown);
}

function softDeleteWorker(worker?: (Worker & { displayName?: string }) | null): TrashEntry | null {
  const id = idText(worker?.id);
  if (!worker || !id) return null;
  const payload: TrashPayload = { worker };
  for (const [field, prefix] of Object.entries(WORKER_KEYS)) payload[field] = AppDB.anyList(prefix + id);
  const label = worker.name || worker.displayName || "نیرو";
  return moveToTrash("worker", id, payload, label, () => purgeWorkerKeys(id));
}

/** The customer's jobs, invoices and payments stay in their stores. */
function softDeleteCustomer(customer?: Customer | null, indexHint?: number): TrashEntry | null {
  if (!customer) return null;
  const id = idText(customer.id) || idText(AppDB.list("customers")[indexHint ?? -1]?.id);
  return moveToTrash("customer", id, { customer, indexHint }, customer.name || "مشتری", () => {
    AppDB.drop("customers", id);
    voidLedgerForCustomer(id);
  });
}

function softDeleteInvoice(invoice?: Invoice | null): TrashEntry | null {
  if (!invoice?.id) return null;
  const number = invoice.number ? `#${invoice.number} ` : "";
  const label = number + (invoice.title || invoice.customerName || "فاکتور");
  return trashDocument("invoice", "savedInvoices", invoice, { invoice }, label);
}

function softDeleteJob(job?: Job | null): TrashEntry | null {
  if (!job?.id) return null;
  return trashDocument("job", "jobs", job, { job }, job.title || "کار");
}

function trashDocument(
  type: "invoice" | "job",
  key: "savedInvoices" | "jobs",
  record: Invoice | Job,
  payload: TrashPayload,
  label: string,
): TrashEntry | null {
  const id = idText(record.id);
  const remove = () => {
    try {
      Accounting.removeDocument(type, id, record.customerId);
    } catch (error) {
      console.error(error);
      voidLedgerForRef(type, id);
    }
    AppDB.drop(key, id);
  };
  return moveToTrash(type, id, payload, label, () => changesOf(remove, id));
}

function softDeletePayment(payment?: Payment | null): TrashEntry | null {
  const id = idText(payment?.id);
  if (!payment || !id) return null;
  const remove = () => {
    AppDB.drop("payments", id);
    Accounting.voidAllForPaymentId(id, payment.ledgerId);
    Accounting.settleAccounts(payment.customerId);
    Accounting.syncAllPaidFlags(payment.customerId);
  };
  return moveToTrash("payment", id, { payment }, `واریزی ${payment.amount ?? ""}`, () =>
    changesOf(remove, id),
  );
}

/** Files catalogue records that the caller takes out of its array itself. */
function softDeleteWage({ space, folders = [], items = [], label, id }: Wage = {}): TrashEntry | null {
  const from = space === "mine" ? "mine" : "main";
  const type =
    folders.length && !items.length ? "folder" : items.length && !folders.length ? "item" : "wage_batch";
  const counts = [folders.length && `${folders.length} پوشه`, items.length && `${items.length} آیتم`];
  const shown = label || counts.filter(Boolean).join(" و ") || "موارد دستمزد";
  return moveToTrash(type, idText(id), { space: from, key: spaceKey(from), folders, items }, shown);
}

function purgeWorkerKeys(workerId: string): void {
  const id = idText(workerId);
  if (!id) return;
  for (const prefix of ALL_WORKER_KEYS) AppDB.remove(prefix + id);
  AppDB.drop("workers", id);
  voidLedgerForWorker(id);
}

/** Tidies up; the pages that offer a delete run it once at their start. */
function clean(): void {
  try {
    purgeExpired();
    cleanOrphanWorkerData();
  } catch (error) {
    console.error(error);
  }
}

export const AppTrash = {
  TTL_MS,
  deleting,
  softDelete,
  softDeleteWorker,
  softDeleteCustomer,
  softDeleteInvoice,
  softDeleteJob,
  softDeletePayment,
  softDeleteWage,
  restore,
  restoreWorker,
  list: purgeExpired,
  get,
  hardRemove,
  purgeExpired,
  cleanOrphanWorkerData,
  voidLedgerForWorker,
  voidLedgerForCustomer,
  voidLedgerForRef,
  purgeWorkerKeys,
  hoursLeft,
  clean,
};

publish("AppTrash", AppTrash);
