import { idText, newId, sameId } from "../../common/ids.ts";
import type { Json } from "../../common/json.ts";
import type { Customer, Invoice, Job, LedgerEntry, Payment, Worker } from "../../common/records.ts";
import { spaceKey } from "../catalogue/spaces.ts";
import { Accounting } from "../ledger/accounting.ts";
import { AppDB } from "../store/db.ts";
import type { RecordKey, StoredLists } from "../store/stored-keys.ts";
import { listAsBooked } from "../workers/payments.ts";
import {
  type Changes,
  ownersIn,
  receiptsIn,
  reviveReceipts,
  undoChanges,
  withoutEarlier,
  withoutReceipts,
} from "./changes.ts";
import { get, isReadable, stored, type TrashEntry, type TrashPayload, WORKER_KEYS } from "./entries.ts";
import { reviveRows } from "./ledger-rows.ts";
import { takeNewer } from "./newer.ts";

type WithId = { id?: unknown };

const RECOVERY_FOLDER = "بازیابیشده";

/** Puts an entry's records back; false when that is not possible, and then the entry stays as it was. */
export function restore(trashId: string): boolean {
  const entry = get(trashId);
  return !!entry && restoreEntry(entry);
}

/** Brings back a customer whose account is needed again; false when he is not in the trash. */
export function restoreCustomer(id?: string): boolean {
  const entry = stored().find((one) => one?.type === "customer" && one.refId === id);
  return !!entry && restoreEntry(entry) && !!AppDB.findById("customers", id);
}

/**
 * The account of a customer who was deleted for good goes on with all that he paid: under its own id, or under that of
 * the record that he has now.
 */
export function reopenAccount(oldId: string, customer: Customer): boolean {
  const present = (id?: string) => (id === oldId ? customer.id : id);
  const move = (record: { customerId?: string; customerIds?: string[] }) => ({
    ...record,
    customerId: present(record.customerId),
    ...(record.customerIds && { customerIds: record.customerIds.map(present) }),
  });
  const isMoved =
    oldId === customer.id ||
    (["jobs", "savedInvoices", "payments", "ledger"] as const).every((key) =>
      AppDB.putAny(key, AppDB.list(key).map(move)),
    );
  return isMoved && putBackCustomer(customer.id, customer);
}

export const restoreWorker = (entry?: TrashEntry | null): boolean =>
  !!entry?.payload?.worker && restoreEntry(entry);

/** `refused` hears of it when it is only the store that has no room. */
function restoreEntry(entry: TrashEntry, refused?: () => void): boolean {
  let isBack = false;
  try {
    const isStored = AppDB.atomically(() => {
      const entries = stored();
      const place = entries.findIndex((one) => one?.id === entry.id);
      const left = entries.flatMap((one, i) => (i === place ? [] : i < place ? without(one, entry) : one));
      // the entry goes first: it makes the room that its records need
      isBack = AppDB.put("appTrash", left, { refused: "" }) && putBack(entry);
      return isBack;
    }, "");
    if (isBack && !isStored) refused?.();
    return isStored;
  } catch (error) {
    console.error("trash restore", error);
    return false;
  }
}

const without = (later: TrashEntry, { payload }: TrashEntry): TrashEntry =>
  later && payload?.changes
    ? { ...later, payload: withoutEarlier(later.payload ?? {}, payload.changes) }
    : later;

/**
 * What another phone has kept and given back has left the trash. What its deletion took along, as the receipts of a job,
 * comes back with it, except what the other phone has deleted too. False when the store has no room for all of it.
 */
export function restoreReturned(deleted: readonly string[] = []): boolean {
  let hasRoom = true;
  for (const entry of stored()) {
    if (!entry || !isBack(entry)) continue;
    const changes = entry.payload.changes && withoutReceipts(entry.payload.changes, deleted);
    restoreEntry(changes ? { ...entry, payload: { ...entry.payload, changes } } : entry, () => {
      hasRoom = false;
    });
  }
  return hasRoom;
}

/** The trash of an older state has nothing to say of records that are there: what was done since holds. */
export function forgetReturned(): void {
  const left = stored().filter((entry) => !entry || !isBack(entry));
  if (left.length < stored().length) AppDB.put("appTrash", left, { refused: "" });
}

/** The receipts that went with the deletion of something else. */
export const receiptsInTrash = (): string[] =>
  stored().flatMap((entry) => receiptsIn(entry?.payload?.changes ?? {}).map(({ id }) => id));

export const isBack = ({ payload }: TrashEntry): boolean =>
  !!(
    isThere("customers", payload?.customer) ||
    isThere("workers", payload?.worker) ||
    isThere("savedInvoices", payload?.invoice) ||
    isThere("jobs", payload?.job) ||
    isThere("payments", payload?.payment)
  );

function putBack(entry: TrashEntry): boolean {
  const { type, refId, payload } = entry;
  const { worker, customer, invoice, job, payment } = payload ?? {};
  if (!takeNewer(payload ?? {}, isThere)) return false;
  if ((customer || payment) && isBack(entry)) return true;
  switch (type) {
    case "worker":
      return !!worker && putBackWorker(refId, worker, payload);
    case "customer":
      return !!customer && putBackCustomer(refId, customer);
    case "invoice":
      return (
        !!invoice && putBackDocument(type, refId, append("savedInvoices", invoice, "inv"), payload.changes)
      );
    case "job":
      return !!job && putBackDocument(type, refId, append("jobs", job, "job"), payload.changes);
    case "payment":
      return !!payment && putBackPayment(payment, payload.changes);
    case "folder":
    case "item":
    case "wage_batch":
      return putBackWage(payload ?? {});
    default:
      return false;
  }
}

function putBackCustomer(oldId: string, customer: Customer): boolean {
  const back = append("customers", customer, "c");
  const wasTheirs = (row: LedgerEntry) => idText(row.customerId) === oldId;
  if (!back || !reviveRows("customer_deleted", wasTheirs, { customerId: idText(back.id) })) return false;
  // his documents may have changed meanwhile
  return settle([back.id]);
}

function putBackDocument(
  type: "invoice" | "job",
  oldId: string,
  back: Invoice | Job | null,
  changes: Changes = {},
): boolean {
  if (!back || !undoChanges(back.id === oldId ? changes : renamed(changes, oldId, back.id))) return false;
  const ofDocument = (row: LedgerEntry) => idText(row.refId) === oldId;
  if (!reviveRows(`${type}_deleted`, ofDocument, { refId: back.id })) return false;
  const charged =
    type === "job"
      ? Accounting.recordChargeForJob(back as Job)
      : Accounting.recordChargeForInvoice(back as Invoice);
  // an invoice may have changed while the job that holds it was away, and the other way round
  const jobId = type === "job" ? back.id : Accounting.linkedJobId(back as Invoice);
  const job = AppDB.findById("jobs", jobId);
  if (job && !Accounting.fitJobAmounts(job.id)) return false;
  // an invoice that is back may be part of what its job charges
  return charged && settle([job?.customerId ?? "", ...ownersIn(changes)]);
}

/** Everything that names the record by its old id names it by the new one. */
const renamed = (changes: Changes, from: string, to: string): Changes =>
  JSON.parse(JSON.stringify(changes).replaceAll(JSON.stringify(from), JSON.stringify(to)));

function putBackPayment(payment: Payment, changes?: Changes): boolean {
  const back = append("payments", payment, "p");
  if (!back) return false;
  // its rows are known as they were, unless its id is another's now
  if (!changes || back !== payment) return Accounting.restorePaymentToLedger(back);
  // nobody's invoice may have got its customer meanwhile
  const owners = (payment.allocations ?? []).map(({ type, refId }) => Accounting.documentOwner(type, refId));
  return (
    undoChanges(changes) &&
    reviveReceipts([payment]) &&
    settle([payment.customerId, ...owners, ...ownersIn(changes)])
  );
}

const settle = (customerIds: string[]): boolean =>
  customerIds.every((id) => !id || Accounting.releaseGoneDocuments(id)) &&
  Accounting.settleAccounts(...customerIds);

function putBackWorker(oldId: string, worker: Worker, payload: TrashPayload): boolean {
  const back = append("workers", worker, "w");
  if (!back) return false;
  const id = idText(back.id);
  for (const [field, prefix] of Object.entries(WORKER_KEYS)) {
    const kept = payload[field] as Booked[] | undefined;
    if (!Array.isArray(kept)) continue;
    // another phone that has kept him may have more of them
    const there = (AppDB.anyList(prefix + id) as Booked[]).map((one) => fullerOf(one, kept));
    const missing = kept.filter((one) => !isTaken(there, idText(one?.id)) && !isTakenBack(one));
    if (!AppDB.putAny(prefix + id, [...there, ...missing], { refused: "" })) return false;
  }
  const wasTheirs = (row: LedgerEntry) => [oldId, id].includes(idText(row.workerId || row.refId));
  return reviveRows("worker_deleted", wasTheirs, { workerId: id, refId: id }) && listAsBooked(id);
}

type Booked = { id?: unknown; ledgerId?: unknown };

/** Where another phone knows of a payment only from the ledger, the deleted record still has its day and its receipt. */
function fullerOf(one: Booked, kept: readonly Booked[]): Booked {
  const same = one?.ledgerId && kept.find((own) => own?.id === one.id && own.ledgerId === one.ledgerId);
  return same && Object.keys(same).length > Object.keys(one).length ? same : one;
}

/** Another phone has removed the payment itself meanwhile. */
function isTakenBack({ ledgerId }: Booked): boolean {
  const row = ledgerId ? AppDB.findById("ledger", ledgerId) : null;
  return !!row?.voided && row.voidReason !== "worker_deleted";
}

/** Adds the record at the end of its array, with a new id if another has taken its own. */
function append<K extends RecordKey>(key: K, record: StoredLists[K], prefix: string): StoredLists[K] | null {
  if (!isReadable(key)) return null;
  const known = isThere(key, record);
  if (known) return known;
  const records: StoredLists[K][] = AppDB.list(key);
  const clash = idText(record.id) && isTaken(records, idText(record.id));
  const back = clash ? { ...record, id: freshId(prefix, records) } : record;
  return AppDB.putAny(key, [...records, back], { refused: "" }) ? back : null;
}

/** The record itself, when another phone of the user has kept it and given it back; another one may have its id. */
function isThere<K extends RecordKey>(key: K, record?: StoredLists[K]): StoredLists[K] | undefined {
  const known = record?.id ? (AppDB.findById(key, record.id) as Json | null) : null;
  const same = (field: string) => idText(known?.[field]) === idText((record as Json)[field]);
  const both = known?.createdAt && (record as Json).createdAt;
  // what was put right on the other phone may differ
  const isSame = known && (both ? same("createdAt") : TELLING.some((field) => known[field] && same(field)));
  return isSame ? (known as StoredLists[K]) : undefined;
}

/** What tells two records of one id apart where it is not known when they were made. */
const TELLING = ["customerId", "name", "phone", "title", "date"];

const isTaken = (records: WithId[], id: string) => records.some((record) => idText(record?.id) === id);

function freshId(prefix: string, records: WithId[]): string {
  for (let time = Date.now(); ; time++) {
    const id = `${prefix}_${time}`;
    if (!isTaken(records, id)) return id;
  }
}

function putBackWage({ space, key, folders = [], items = [] }: TrashPayload): boolean {
  const target = spaceKey(key === "userCategories" || (!key && space === "mine") ? "mine" : "main");
  if (!isReadable(target)) return false;
  const cats = [...AppDB.list(target)];
  for (const folder of folders) {
    const id = isTaken(cats, idText(folder.id)) ? newId("f", (one) => isTaken(cats, one), 10_000) : folder.id;
    cats.push({ ...folder, id });
  }
  for (const { folderId, item } of items) {
    if (!item) continue;
    let home = cats.find((folder) => sameId(folder?.id, folderId));
    if (!home) {
      home = { id: freshId("f_restored", cats), name: RECOVERY_FOLDER, parentId: null, items: [] };
      cats.push(home);
    }
    home.items = [...(home.items ?? []), item];
  }
  return AppDB.put(target, cats, { refused: "" });
}
