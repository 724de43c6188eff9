import type { Job } from "../common/records.ts";
import { changeJob } from "../core/jobs/change.ts";
import { findJob } from "../core/jobs/record.ts";
import { tellingMoneyLeft } from "../sheets/money-left.ts";

/** What the parts of the jobs screen share: the job open in the profile, and how to draw the screen anew. */

/** Filled in by the list and the profile, which the other parts don't import. */
export const redraw = { list: () => {}, profile: () => {} };

let profileId: string | null = null;
/** What was changed in the profile, as it was when that opened: its cancel puts this back, and nothing else. */
let before: Partial<Job> = {};
let openings = 0;
/** Whose profile was left with what is typed in it. */
let left = "";

export const profileJob = (): Job | null => findJob(profileId);

/** What a section remembers lasts while this number stays: to the profile's save or cancel, or to another job's. */
export const profileOpening = (): number => openings;

export function startProfile(job: Job): void {
  if (left !== job.id) openings++;
  left = profileId = job.id;
  before = {};
}

export function endProfile(): void {
  profileId = null;
}

/** What is still typed in the profile was stored or given up. */
export function forgetTyped(): void {
  left = "";
}

/** Changes a job from the screen. What its open profile changes, the profile's cancel can put back. */
export function changeShownJob(id: string | null, change: (job: Job) => void): boolean {
  const old: Partial<Job> = { ...findJob(id) };
  const changed = changeJob(id, (job) => {
    change(job);
    if (id !== profileId) return;
    const fields = Object.keys({ ...old, ...job }) as (keyof Job)[];
    for (const field of fields) {
      if (old[field] !== job[field] && !(field in before)) Object.assign(before, { [field]: old[field] });
    }
  });
  return !!changed;
}

/** Changes the job of the profile and shows it. False when it could not be stored. */
export function changeProfileJob(change: (job: Job) => void): boolean {
  const save = () => {
    const changed = changeShownJob(profileId, change);
    redraw.profile();
    return changed;
  };
  return tellingMoneyLeft("job", profileId ?? "", save);
}

/**
 * To be called after a money action on the profile's job (a payment, a settlement, an invoice's choice). What it did
 * to the job stays when the profile is cancelled: the customer's account holds the other half of it.
 */
export const keepMoneyAction = (): void =>
  keep("amount", "contractPrice", "shortfall", "customerId", "guestName", "guestPhone");

/** The same after a logged day or a fixed amount, whose other half is in the workers' attendance. */
export const keepWorkAction = (...also: (keyof Job)[]): void => keep("workDays", "workerFixedPay", ...also);

function keep(...fields: (keyof Job)[]): void {
  for (const field of fields) delete before[field];
}

/** Puts back what was changed in the profile. */
export const cancelChanges = (): boolean =>
  !Object.keys(before).length || !!changeJob(profileId, (job) => void Object.assign(job, before));
