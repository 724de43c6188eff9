import type { Worker, WorkSettings } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import type { TrashEntry } from "../trash/entries.ts";
import { accountOf } from "./account.ts";
import {
  firstDay,
  isOtherWorkDay,
  lastChangeOf,
  type PaidFrom,
  paidSince,
  type WorkedDays,
  workedDaysOf,
} from "./pay-history.ts";
import { loadWorkersList } from "./store.ts";

/** Another working day in the settings: which recorded days of the workers it counts for. */

/** Those in the trash too: they may come back. */
const everybody = (): WorkedDays[] => [...loadWorkersList().map(workedDaysOf), ...trashed()];

const trashed = (): WorkedDays[] =>
  AppDB.list("appTrash").flatMap(({ payload }) =>
    payload?.worker
      ? [{ worker: payload.worker, days: (payload.attendance ?? []) as WorkedDays["days"] }]
      : [],
  );

/** Whether these settings would pay recorded days differently, unless they are told not to. */
export const touchesWorkedDays = (workSettings: WorkSettings): boolean =>
  everybody().some((one) => one.days.length > 0 && isOtherWorkDay(one.worker, { workSettings }));

/** The day of the last change, where days were worked both before and since. */
export const lastDayChange = (): string | undefined => lastChangeOf(everybody(), isOtherWorkDay);

/** What is owed to all workers once the settings hold for these days. */
export const owedWith = (workSettings: WorkSettings, from: PaidFrom): number =>
  loadWorkersList()
    .map(changeFor(workSettings, from))
    .reduce((sum, worker) => sum + Math.max(0, accountOf(worker).balance), 0);

function changeFor(workSettings: WorkSettings, from: PaidFrom): (worker: Worker) => Worker {
  const since = firstDay(from, everybody(), isOtherWorkDay);
  return (worker) => paidSince(worker, { workSettings }, since);
}

/** A day of 1 to 24 hours. */
export const withSoundDay = (settings: WorkSettings): WorkSettings => ({
  ...settings,
  standardDayHours: Math.min(24, Math.max(1, settings.standardDayHours || 8)),
});

/**
 * Stores the settings, and with each worker since when they hold. Answers what was stored, or null when the store
 * refused.
 */
export function saveWorkSettings(changed: WorkSettings, from?: PaidFrom): WorkSettings | null {
  const workSettings = withSoundDay(changed);
  const isOther = !!from || everybody().some(({ worker }) => isOtherWorkDay(worker, { workSettings }));
  // what held so far is read from the settings themselves where a worker doesn't bear it yet
  const change = changeFor(workSettings, from ?? "lastChange");
  const workers = isOther ? loadWorkersList().map(change) : [];
  const trash = isOther && trashed().length ? AppDB.list("appTrash").map(changedInTrash(change)) : [];
  const stored = AppDB.atomically(
    () =>
      AppDB.put("workSettings", workSettings) &&
      (!workers.length || AppDB.put("workers", workers)) &&
      (!trash.length || AppDB.put("appTrash", trash)),
  );
  return stored ? workSettings : null;
}

const changedInTrash =
  (change: (worker: Worker) => Worker) =>
  (entry: TrashEntry): TrashEntry => {
    const { worker } = entry.payload ?? {};
    return worker ? { ...entry, payload: { ...entry.payload, worker: change(worker) } } : entry;
  };
