import type { LedgerEntry, Profile, WorkDay, Worker } from "../../common/records.ts";
import { displayNameOf, phonesOf } from "../social/profile.ts";
import { AppDB } from "../store/db.ts";
import { WORKER_KEYS } from "../trash/entries.ts";
import { ofWorker } from "../trash/ledger-rows.ts";
import { orderedWorkers, saveWorkers } from "./store.ts";
import { workSettings } from "./work-settings.ts";

/** The user, listed as one of the workers: one record, whose name, phones, role and photo are the profile's. */

export const SELF_WORKER_ID = "wk_self";
const SELF_NOTE = "پروفایل شخصی (همگام با پروفایل اصلی)";

export const isSelfWorker = ({ id, isSelf, selfProfile }: Worker): boolean =>
  !!isSelf || !!selfProfile || [SELF_WORKER_ID, "__self__"].includes(id);

/**
 * Brings the user's own worker in line with the profile, and makes one of several; nothing happens without one.
 * False when the store refused.
 */
export function syncSelfWorkerFromProfile(): boolean {
  const workers = orderedWorkers();
  const own = workers.find(isSelfWorker);
  if (!own) return true;
  const self = { ...withProfile(own), note: own.note || SELF_NOTE };
  const others = workers.filter((worker) => worker === own || !isSelfWorker(worker));
  const synced = others.map((worker) => (worker === own ? self : worker));
  if (synced.length === workers.length && JSON.stringify(self) === JSON.stringify(own)) return true;
  return AppDB.atomically(() => {
    for (const { id } of workers.filter(isSelfWorker)) if (id !== SELF_WORKER_ID) handOver(id);
    return saveWorkers(synced);
  });
}

/** Lists the user as a worker, first of all. False when they are listed already, or the store refused. */
export function addSelfWorker(): boolean {
  const workers = orderedWorkers();
  if (workers.some(isSelfWorker)) return false;
  const own: Worker = {
    ...{ id: SELF_WORKER_ID, name: "", payType: "custom", wage: 0, note: SELF_NOTE },
    workSettings: workSettings(),
  };
  return saveWorkers([{ ...withProfile(own), createdAt: new Date().toISOString() }, ...workers]);
}

function withProfile({ selfProfile: _, ...worker }: Worker): Worker {
  const profile = AppDB.get("myProfile") ?? {};
  const phones = [profile, worker].map(phonesOf).find((list) => list.length) ?? [];
  return {
    ...worker,
    id: SELF_WORKER_ID,
    isSelf: true,
    name: displayNameOf(profile) || "من (پلمارو)",
    phones,
    phone: phones[0] ?? "",
    role: occupationOf(profile) || worker.role || "پلمارو",
    photo: profile.avatar || null,
  };
}

/** What the user does. A server's account has a role too, which is a right and no trade. */
const occupationOf = ({ role = "", tagline }: Profile): string | undefined =>
  ["user", "admin", "manager"].includes(role) ? tagline : role || tagline;

/** What is kept under an older id of the user's worker, pay and days on jobs included, goes to the present one. */
function handOver(from: string): void {
  for (const prefix of Object.values(WORKER_KEYS)) {
    const records = AppDB.anyList(prefix + from);
    if (!records.length) continue;
    AppDB.putAny(prefix + SELF_WORKER_ID, [...AppDB.anyList(prefix + SELF_WORKER_ID), ...records], {
      refused: "",
    });
    AppDB.remove(prefix + from);
  }
  const renamed = <T>(id: T) => (String(id) === from ? SELF_WORKER_ID : id);
  const rows = AppDB.list("ledger");
  const isTheirs = ofWorker(from);
  if (rows.some(isTheirs)) {
    const moved = (row: LedgerEntry) =>
      isTheirs(row) ? { ...row, workerId: SELF_WORKER_ID, refId: renamed(row.refId) } : row;
    AppDB.put("ledger", rows.map(moved));
  }
  const days = (list: WorkDay[]) =>
    list.map((day) => ({
      ...day,
      workerIds: day.workerIds?.map(renamed),
      assignments: day.assignments?.map((one) => ({ ...one, workerId: renamed(one.workerId) })),
    }));
  const fixedPay = (pay: Record<string, number>) =>
    Object.fromEntries(Object.entries(pay).map(([id, amount]) => [renamed(id), amount]));
  const jobs = AppDB.list("jobs").map((job) => ({
    ...job,
    ...(job.workerIds && { workerIds: job.workerIds.map(renamed) }),
    ...(job.workDays && { workDays: days(job.workDays) }),
    ...(job.workerFixedPay && { workerFixedPay: fixedPay(job.workerFixedPay) }),
  }));
  if (jobs.length) AppDB.put("jobs", jobs);
}
