import type { Job } from "../common/records.ts";
import { changeJob } from "../core/jobs/change.ts";
import { findJob } from "../core/jobs/record.ts";

/** What the parts of the jobs screen share: the job open in the profile, and how to draw the screen anew. */

/** Filled in by the list and the profile, which the other parts don't import. */
export const redraw = { list: () => {}, profile: () => {} };

let profileId: string | null = null;
/** The job as it was when its profile opened; the profile's cancel goes back to it. */
let snapshot: Job | null = null;
let openings = 0;
/** Whose profile was left with what is typed in it. */
let left = "";

export const profileJob = (): Job | null => findJob(profileId);

/** What a section remembers lasts while this number stays: to the profile's save or cancel, or to another job's. */
export const profileOpening = (): number => openings;

export function startProfile(job: Job): void {
  if (left !== job.id) openings++;
  left = profileId = job.id;
  snapshot = structuredClone(job);
}

export function endProfile(): void {
  profileId = snapshot = null;
}

/** What is still typed in the profile was stored or given up. */
export function forgetTyped(): void {
  left = "";
}

/** Changes the job of the profile and shows it. False when it could not be stored. */
export function changeProfileJob(change: (job: Job) => void): boolean {
  const changed = !!changeJob(profileId, change);
  redraw.profile();
  return changed;
}

/**
 * To be called after a money action on the profile's job (a payment, a settlement, an invoice's choice). What it did
 * to the job stays when the profile is cancelled: the customer's account holds the other half of it.
 */
export const keepMoneyAction = (): void =>
  keep("amount", "contractPrice", "customerId", "guestName", "guestPhone");

/** The same after a logged day or a fixed amount, whose other half is in the workers' attendance. */
export const keepWorkAction = (...also: (keyof Job)[]): void => keep("workDays", "workerFixedPay", ...also);

function keep(...fields: (keyof Job)[]): void {
  const job = profileJob();
  if (!job || !snapshot) return;
  for (const field of fields) Object.assign(snapshot, { [field]: job[field] });
}

/** Puts the job back as it was. The paid figures are the ledger's and stay. */
export function restoreSnapshot(): boolean {
  if (!snapshot) return true;
  const before = snapshot;
  return !!changeJob(before.id, (job) => {
    const { paidAmount, settledDiscount, payStatus } = job;
    for (const field of Object.keys(job)) delete job[field as keyof Job];
    Object.assign(job, before, { paidAmount, settledDiscount, payStatus });
  });
}
