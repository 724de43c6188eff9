/*
 * Links the invoice on the page to a job through the shared job picker. It chooses and sorts the
 * jobs on offer and describes each one; the picker hands back an id, which is then linked or, if
 * empty, takes the link away. Changes go to `page.form` and end in render.
 */
import { isRealCustomer } from "../../common/ids.ts";
import { formatDate } from "../../common/jalali.ts";
import { toman } from "../../common/money.ts";
import { compare } from "../../common/order.ts";
import type { Job } from "../../common/records.ts";
import { AppDB } from "../../core/store/db.ts";
import { mayUnlink } from "../../sheets/job-amount.ts";
import { dotted } from "../../ui/dotted.ts";
import { linkJob } from "./draft.ts";
import { jobCustomer, openJobPicker } from "./job-picker.ts";
import { page, render } from "./page.ts";

const STATUS: Record<string, string> = {
  done: "انجامشده",
  todo: "در صف",
  pending: "در صف",
  new: "در صف",
  inprogress: "در حال انجام",
  in_progress: "در حال انجام",
  postponed: "تعویق",
  cancelled: "کنسل",
};

type AnyJob = Job & { date?: string };

export function openJobLinkSheet(): void {
  openJobPicker({
    jobId: page.form.jobId,
    jobs: offeredJobs(),
    untitled: "بدون عنوان",
    detail,
    none(searching) {
      if (searching) return "نتیجهای پیدا نشد";
      return isRealCustomer(page.form.customerId) ? "کاری برای این مشتری ثبت نشده" : "کاری برای نمایش نیست";
    },
    unlink: { title: "بدون اتصال به کار", detail: "فاکتور مستقل" },
    picked: takeJob,
  });
}

/** The jobs of the invoice's customers, or everybody's; the customer's own first, then the newest. */
function offeredJobs(): AnyJob[] {
  const { customerId, customerIds } = page.form;
  // An empty set means that jobs are not limited by customer. An id that is no real customer is
  // left out, but the other customerIds still count.
  const owners = new Set(isRealCustomer(customerId) ? [customerId, ...customerIds] : customerIds);
  // Gives 1 or 0 for sorting in descending order: for an own job a and another's b, 0 - 1 = -1
  // puts a first. Days are compared only when both are equal.
  const own = (job: AnyJob) => (customerId && job.customerId === customerId ? 1 : 0);
  const day = (job: AnyJob) => String(job.scheduledAt || job.createdAt || job.date || "");
  return AppDB.list("jobs")
    .filter((job) => job.status !== "cancelled" && job.kind !== "appointment")
    .filter((job) => !owners.size || owners.has(job.customerId ?? ""))
    .sort((a, b) => own(b) - own(a) || compare(day(b), day(a)));
}

function detail(job: AnyJob): unknown {
  const amount = job.amount ?? 0;
  // A status without an entry in STATUS is shown as it is stored.
  return dotted(
    amount ? toman(amount) : "",
    jobCustomer(job) || job.guestName,
    job.scheduledAt ? formatDate(job.scheduledAt) : job.date,
    STATUS[job.status ?? ""] ?? job.status,
  );
}

function takeJob(jobId: string): void {
  if (!jobId) {
    clearJobLink();
    return;
  }
  // Read before linkJob, which may change the form; it is put back if the form has no customerId
  // afterwards.
  const { customerName } = page.form;
  linkJob(page.form, jobId);
  // a guest's job leaves the party as it was
  if (!page.form.customerId) page.form.customerName = customerName;
  render();
}

export function clearJobLink(): void {
  const { form, stored } = page;
  // mayUnlink can refuse for the stored invoice; then the link stays and nothing is redrawn.
  if (!form.jobId || !mayUnlink(stored, form.jobId)) return;
  form.jobId = "";
  render();
}
