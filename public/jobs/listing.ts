import { todayLocal } from "../common/jalali.ts";
import { compare } from "../common/order.ts";
import type { Job } from "../common/records.ts";
import type { Finder } from "../common/search.ts";
import { displayCustomer } from "../core/jobs/record.ts";
import { AppDB } from "../core/store/db.ts";

export const FILTERS = {
  all: "همه",
  today: "امروز",
  todo: "در صف انجام",
  inprogress: "در حال انجام",
  postponed: "تعویق",
  done: "انجامشده",
  cancelled: "کنسل",
} as const;
/** "new" comes from links only; no chip stands for it. */
export type JobFilter = keyof typeof FILTERS | "new";

export const isFilter = (text: string | null): text is JobFilter =>
  text === "new" || (!!text && Object.hasOwn(FILTERS, text));

/** Sort modes with their labels; the first is the default. */
export const SORTS = {
  "date-desc": "مرتبسازی: تاریخ انجام (دورتر اول)",
  "date-asc": "مرتبسازی: تاریخ انجام (نزدیکتر اول)",
};

function passes(job: Job, filter: JobFilter, today: string): boolean {
  const status = job.status || "new";
  if (filter === "all") return true;
  if (filter === "today") return job.scheduledAt === today && status !== "cancelled";
  return status === filter || (filter === "todo" && status === "new");
}

export const matchesSearch = (job: Job, found: Finder): boolean =>
  found(job.title, displayCustomer(job), job.description);

/** The jobs of a filter by start date; those without one come last either way. */
export function listedJobs(filter: JobFilter, sort: string): Job[] {
  const today = todayLocal();
  const direction = sort === "date-asc" ? 1 : -1;
  return AppDB.list("jobs")
    .filter((job) => passes(job, filter, today))
    .sort((a, b) => {
      const x = a.scheduledAt || "";
      const y = b.scheduledAt || "";
      return Number(!x) - Number(!y) || direction * compare(x, y);
    });
}
