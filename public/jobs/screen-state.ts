import type { Job } from "../common/records.ts";
import { changeJob } from "./change.ts";
import { findJob } from "./record.ts";

/** What the parts of the jobs screen share: the job open in the profile, and how to draw the screen anew. */

/** Filled in by the list and the profile, which the other parts don't import. */
export const redraw = { list: () => {}, profile: () => {} };

let profileId: string | null = null;
/** The job as it was when its profile opened; the profile's cancel goes back to it. */
let snapshot: Job | null = null;

export const profileJob = (): Job | null => findJob(profileId);

export function startProfile(job: Job): void {
  profileId = job.id;
  snapshot = structuredClone(job);
}

export function endProfile(): void {
  profileId = snapshot = null;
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
export function keepMoneyAction(): void {
  const job = profileJob();
  if (!job || !snapshot) return;
  const { amount, contractPrice, customerId, guestName, guestPhone } = job;
  Object.assign(snapshot, { amount, contractPrice, customerId, guestName, guestPhone });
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
