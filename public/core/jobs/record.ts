import { isRealCustomer } from "../../common/ids.ts";
import { formatJalali } from "../../common/jalali.ts";
import { faDigits } from "../../common/money.ts";
import { dialable } from "../../common/phone-number.ts";
import type { Customer, Job, JobStatus } from "../../common/records.ts";
import { findCustomer } from "../customers/customers.ts";
import { AppDB } from "../store/db.ts";

export interface StatusLook {
  label: string;
  /** The form's and the profile's own wording. */
  choice: string;
  /** Class of the badge and the card in the shared style. */
  cls: string;
  /** Card colour of a job that has none of its own. */
  color: string;
  ink: string;
}

export const STATUSES: Record<Exclude<JobStatus, "new">, StatusLook> = {
  todo: { label: "در صف انجام", choice: "در صف انجام", cls: "job-todo", color: "#dbeafe", ink: "#1e40af" },
  inprogress: {
    label: "در حال انجام",
    choice: "در حال انجام",
    cls: "job-inprogress",
    color: "#ede9fe",
    ink: "#5b21b6",
  },
  postponed: { label: "تعویق", choice: "تعویق", cls: "job-postponed", color: "#fef9c3", ink: "#854d0e" },
  done: { label: "انجامشده", choice: "انجام شد", cls: "job-done", color: "#dcfce7", ink: "#166534" },
  cancelled: { label: "کنسل", choice: "کنسل", cls: "job-cancelled", color: "#fee2e2", ink: "#991b1b" },
};
export type OfferedStatus = keyof typeof STATUSES;
export const OFFERED = Object.keys(STATUSES) as OfferedStatus[];

/** How a status looks; a job of another writer may hold none, the older "new", or a text of its own. */
export function statusLook(status: string | undefined): StatusLook {
  if (status && Object.hasOwn(STATUSES, status)) return STATUSES[status as OfferedStatus];
  const label = !status || status === "new" ? STATUSES.todo.label : status;
  return { label, choice: label, cls: "job-new", color: "#ffffff", ink: "#334155" };
}

export const jobBg = (job: Job): string =>
  /^#[0-9a-f]{6}$/i.test(job.color ?? "") ? job.color! : statusLook(job.status).color;

export const isAppointment = (job: Job): boolean => job.kind === "appointment";

/** A sum on the jobs screen. */
export const formatMoney = (amount: number): string => `${faDigits(amount)} ت`;

/** A contract sets the price, as long as the job has no amount: one from an invoice or a form takes its place. */
export const isByContract = ({ contractPrice, amount }: Job): boolean => !!contractPrice && !amount;

/** The price in words; empty when the job has none. */
export function jobPrice(job: Job): string {
  const amount = job.amount ?? 0;
  return isByContract(job) ? "طبق قرارداد" : amount ? formatMoney(amount) : "";
}

export const hasCustomer = (job: Job): boolean => isRealCustomer(job.customerId);

export const customerOf = (job: Job): Customer | null =>
  hasCustomer(job) ? findCustomer(job.customerId) : null;

export function displayCustomer(job: Job): string {
  if (!hasCustomer(job)) return job.guestName?.trim() || "مشتری ناشناس";
  const customer = customerOf(job);
  return (customer ? customer.name : job.guestName) || "مشتری";
}

const jobDate = (job: Job): string => job.scheduledAt || (job.status === "done" && job.completedAt) || "";

export function displayJobDate(job: Job): string {
  const date = jobDate(job);
  return date ? formatJalali(date) : "بدون تاریخ انجام";
}

/**
 * The number that a tap on "call" dials; empty when the stored phone holds nothing that can be dialled. The customer's
 * own goes first: the one noted on the job may have been put right since.
 */
export function jobPhone(job: Job): string {
  const phone = customerOf(job)?.phone?.trim() || job.guestPhone?.trim() || "";
  return dialable(phone);
}

/** The place of work, when both coordinates are known. */
export const jobPosition = ({ lat, lng }: Pick<Job, "lat" | "lng">): { lat: number; lng: number } | null =>
  lat == null || lng == null ? null : { lat, lng };

export const findJob = (id?: string | null): Job | null => AppDB.findById("jobs", id);

/** The older names of the queued status become the one that the screens know. */
export function renameOldStatuses(): void {
  const jobs = AppDB.list("jobs");
  const old = (job: Job) => ["scheduled", "in_progress"].includes(job.status as string);
  if (!jobs.some(old)) return;
  AppDB.put(
    "jobs",
    jobs.map((job) => (old(job) ? { ...job, status: "new" as const } : job)),
    { refused: "" },
  );
}
