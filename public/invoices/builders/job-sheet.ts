import { html } from "lit-html";
import { isRealCustomer } from "../../common/ids.ts";
import { readNumber, toman } from "../../common/money.ts";
import { compare } from "../../common/order.ts";
import type { Job } from "../../common/records.ts";
import { findCustomer } from "../../core/customers/customers.ts";
import { AppDB } from "../../core/db.ts";
import { formSheet } from "../../ui/drawn-sheet.ts";
import { searchField } from "../../ui/fields.ts";
import { pickRow } from "../../ui/pick-row.ts";
import { sheetList } from "../../ui/portions.ts";
import { linkJob } from "./draft.ts";
import { page, render } from "./page.ts";

/** The sheet that links the invoice to a job. */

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

const picked = { jobId: "", search: "", jobs: [] as AnyJob[] };

export function openJobLinkSheet(): void {
  Object.assign(picked, { jobId: page.form.jobId, search: "", jobs: offeredJobs() });
  sheet.open();
  setTimeout(() => document.getElementById("jobLinkSearch")?.focus(), 200);
}

/** The jobs of the invoice's customers, or everybody's; the customer's own first, then the newest. */
function offeredJobs(): AnyJob[] {
  const { customerId, customerIds } = page.form;
  const owners = new Set(isRealCustomer(customerId) ? [customerId, ...customerIds] : customerIds);
  const own = (job: AnyJob) => (customerId && job.customerId === customerId ? 1 : 0);
  const day = (job: AnyJob) => String(job.scheduledAt || job.createdAt || job.date || "");
  return AppDB.list("jobs")
    .filter((job) => job && job.status !== "cancelled" && job.kind !== "appointment")
    .filter((job) => !owners.size || owners.has(job.customerId ?? ""))
    .sort((a, b) => own(b) - own(a) || compare(day(b), day(a)));
}

const customerOf = (job: AnyJob) =>
  isRealCustomer(job.customerId) ? (findCustomer(job.customerId)?.name ?? "") : "";

function foundJobs(): AnyJob[] {
  const wanted = picked.search.trim().toLowerCase();
  const matches = (job: AnyJob) =>
    [job.title, customerOf(job), job.guestName].some((text) =>
      String(text ?? "")
        .toLowerCase()
        .includes(wanted),
    );
  return wanted ? picked.jobs.filter(matches) : picked.jobs;
}

const nothingFound = () =>
  picked.search.trim()
    ? "نتیجهای پیدا نشد"
    : isRealCustomer(page.form.customerId)
      ? "کاری برای این مشتری ثبت نشده"
      : "کاری برای نمایش نیست";

const sheet = formSheet(
  "jobLinkSheet",
  () => ({
    title: "انتخاب کار مرتبط",
    back: () => sheet.close(),
    action: { label: "تأیید", run: confirmJobLinkPick },
    head: searchField(picked, "jobLinkSearch", "جستجوی عنوان کار یا مشتری..."),
    body: html`
      ${pickRow({
        mark: "—",
        title: "بدون اتصال به کار",
        detail: "فاکتور مستقل",
        none: true,
        chosen: !picked.jobId,
        pick: () => choose(""),
      })}
      ${sheetList("jobLinkList", foundJobs(), jobRow, () => html`<p class="empty">${nothingFound()}</p>`, picked.search)}`,
    actions: html`<button id="jobLinkConfirmBtn" class="btn-primary" type="button" @click=${confirmJobLinkPick}>تأیید انتخاب</button>`,
  }),
  { full: true },
);

function jobRow(job: AnyJob) {
  const title = job.title || "بدون عنوان";
  const amount = readNumber(job.amount);
  const day = job.scheduledAt || job.date;
  const status = STATUS[job.status ?? ""] ?? job.status;
  return pickRow({
    mark: title.slice(0, 1),
    title,
    detail: [
      amount ? toman(amount) : "",
      customerOf(job) || job.guestName,
      day && `\u2066${day}\u2069`, // else its parts change places among the Persian text
      status,
    ]
      .filter(Boolean)
      .join(" · "),
    chosen: job.id === picked.jobId,
    pick: () => choose(job.id),
  });
}

function choose(id: string): void {
  picked.jobId = id;
}

function confirmJobLinkPick(): void {
  if (picked.jobId) {
    const { customerName } = page.form;
    linkJob(page.form, picked.jobId);
    // a guest's job leaves the party as it was
    if (!page.form.customerId) page.form.customerName = customerName;
  } else {
    page.form.jobId = "";
  }
  sheet.close();
  render();
}
