import { dialable } from "../../common/phone-number.ts";
import type { Worker } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import { storedKeys, storedText } from "../store/whole-store.ts";
import { ALL_WORKER_KEYS } from "../trash/entries.ts";

/** The workers of the shop. What each of them worked and was paid lies under keys of its own (`WORKER_KEYS`). */

export const loadWorkersList = (): Worker[] => AppDB.list("workers");

/** In the order that the user gave them; those without a place come last. */
export function orderedWorkers(): Worker[] {
  const place = ({ sortOrder }: Worker) => sortOrder ?? Number.MAX_SAFE_INTEGER;
  return [...loadWorkersList()].sort((a, b) => place(a) - place(b));
}

/** Stores the workers, their places numbered anew. */
export const saveWorkers = (workers: Worker[]): boolean =>
  AppDB.put(
    "workers",
    workers.map((worker, sortOrder) => ({ ...worker, sortOrder })),
  );

/** Changes a stored worker; false without one, or when the store refuses. */
export function changeWorker(id: string, change: Partial<Worker>): boolean {
  const workers = loadWorkersList();
  const stored = workers.find((worker) => worker.id === id);
  const changed = (worker: Worker) => (worker === stored ? { ...worker, ...change } : worker);
  return !!stored && AppDB.put("workers", workers.map(changed));
}

/** What a worker on a job is called, whom the list may no longer hold. */
export function workerNamer(): (one: { workerId: string; workerName?: string }) => string {
  const names = new Map(loadWorkersList().map(({ id, name }) => [id, name || "نیرو"]));
  return ({ workerId, workerName }) => names.get(workerId) || workerName || "نیروی حذفشده";
}

/** Whether the phone holds days or pay of a worker, which nobody else could give back. */
export const hasRecords = (id: string): boolean =>
  ALL_WORKER_KEYS.some((prefix) => !["[]", "{}", "", null].includes(storedText(prefix + id)));

/** The keys under which the phone has days or pay of any worker. */
export const recordKeys = (): string[] =>
  storedKeys()
    .filter((key) => ALL_WORKER_KEYS.some((prefix) => key.startsWith(prefix)))
    .sort();

/** Typed phones as they are stored: digits and a plus sign. */
export const dialled = (phones: readonly string[]): string[] => phones.map(dialable).filter(Boolean);
