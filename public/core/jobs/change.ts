import type { Job } from "../../common/records.ts";
import { Accounting } from "../ledger/accounting.ts";
import { withoutLeft } from "../ledger/job-amount.ts";
import { AppDB } from "../store/db.ts";

/** What a job charges, and whom, follows from these. */
const CHARGING = [
  "customerId",
  "amount",
  "contractPrice",
  "status",
  "kind",
  "title",
  "scheduledAt",
] as const satisfies (keyof Job)[];

/**
 * Changes a stored job. When the change bears on what it charges, the accounts of the customers concerned follow at
 * once. Answers the stored job, or null when there is none or the store refused; then nothing has changed, and a
 * full store has told the user.
 */
export function changeJob(id: string | null | undefined, change: (job: Job) => void): Job | null {
  return AppDB.atomically(() => {
    const old = AppDB.list("jobs").find((job) => job.id === id);
    if (!old) return null;
    let job = { ...old };
    change(job);
    if (job.amount !== old.amount) job = withoutLeft(job);
    // the change may bear on other jobs too
    const changed = AppDB.list("jobs").map((one) => (one.id === id ? job : one));
    if (!AppDB.put("jobs", changed)) return null;
    if (CHARGING.some((field) => job[field] !== old[field])) {
      Accounting.recordChargeForJob(job, old.customerId);
    }
    return job;
  });
}
