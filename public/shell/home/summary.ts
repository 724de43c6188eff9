import { addDays } from "../../common/jalali.ts";
import { compare, newestFirst } from "../../common/order.ts";
import { own } from "../../common/own.ts";
import type { Customer, Job } from "../../common/records.ts";
import { attempt } from "../../core/invoices/open.ts";
import { dayOf } from "../../core/ledger/values.ts";
import { AppDB } from "../../core/store/db.ts";

/** What the home screen says of the business: counts, the coming work, and who owes or is owed the most. */

const NEAR_DAYS = 7;
const UPCOMING = 5;
const POSTPONED = 3;
const BALANCES = 6;

const STATUS_LABELS: Record<string, string> = {
  new: "جدید",
  todo: "در صف",
  scheduled: "نوبت",
  inprogress: "در حال انجام",
  in_progress: "در حال انجام",
  postponed: "تعویق",
  done: "انجامشده",
  cancelled: "کنسل",
};

/** A status in words; one of another writer as it is stored. */
export const statusLabel = (status: string | undefined): string =>
  own(STATUS_LABELS, status ?? "") ?? status ?? "";

export const jobs = (): Job[] => AppDB.list("jobs");

export const hasStatus = (job: Job, ...statuses: string[]): boolean => statuses.includes(job.status ?? "");

/** Counts the jobs in some statuses; asked many times, it has looked at them once. */
export function jobCounter(): (...statuses: string[]) => number {
  const counts = new Map<string | undefined, number>();
  for (const { status } of jobs()) counts.set(status, (counts.get(status) ?? 0) + 1);
  return (...statuses) => statuses.reduce((sum, status) => sum + (counts.get(status) ?? 0), 0);
}

/** The day that stands for a job, whichever is known; stored dates may be whole moments. */
export const jobDay = ({ scheduledAt, completedAt, createdAt }: Job): string =>
  dayOf(scheduledAt || completedAt || createdAt);

export function greeting(hour: number): string {
  if (hour >= 5 && hour < 12) return "صبح بخیر";
  if (hour >= 12 && hour < 17) return "ظهر بخیر";
  if (hour >= 17 && hour < 21) return "عصر بخیر";
  return "شب بخیر";
}

/** The open jobs of the coming week; those without a date come first. */
export function upcomingJobs(today: string): Job[] {
  const last = addDays(today, NEAR_DAYS);
  const near = (day: string) => !day || (day >= today && day <= last);
  return jobs()
    .filter((job) => near(jobDay(job)) && !hasStatus(job, "done", "cancelled", "postponed"))
    .sort((a, b) => compare(jobDay(a), jobDay(b)))
    .slice(0, UPCOMING);
}

export const postponedJobs = (): Job[] =>
  newestFirst(
    jobs().filter((job) => hasStatus(job, "postponed")),
    jobDay,
  ).slice(0, POSTPONED);

export interface Balance {
  customer: Customer;
  /** Positive is debt, negative is credit. */
  net: number;
}

/** The largest open accounts. */
export const topBalances = (netOf: (customer: Customer) => number): Balance[] =>
  AppDB.list("customers")
    .map((customer) => ({ customer, net: attempt(() => netOf(customer), 0) }))
    .filter(({ net }) => net)
    .sort((a, b) => Math.abs(b.net) - Math.abs(a.net))
    .slice(0, BALANCES);
