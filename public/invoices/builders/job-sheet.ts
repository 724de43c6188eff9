import { render as draw, html } from "lit-html";
import { isRealCustomer } from "../../common/ids.ts";
import { readNumber, toman } from "../../common/money.ts";
import { compare } from "../../common/order.ts";
import type { Job } from "../../common/records.ts";
import { findCustomer } from "../../core/customers/customers.ts";
import { AppDB } from "../../core/db.ts";
import { byId } from "../../ui/dom.ts";
import { closeSheet, openSheet } from "../../ui/sheets.ts";
import { linkJob } from "./draft.ts";
import { page, render } from "./page.ts";
import { PORTION, pickFrame, pickRow } from "./pick.ts";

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

const sheet = { jobId: "", search: "", shown: PORTION, jobs: [] as AnyJob[] };
const element = () => byId("jobLinkSheet");

export function openJobLinkSheet(): void {
  Object.assign(sheet, { jobId: page.form.jobId, search: "", shown: PORTION, jobs: offeredJobs() });
  renderJobLinkList();
  openSheet(element());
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

function renderJobLinkList(): void {
  const wanted = sheet.search.trim().toLowerCase();
  const matches = (job: AnyJob) =>
    [job.title, customerOf(job), job.guestName].some((text) =>
      String(text ?? "")
        .toLowerCase()
        .includes(wanted),
    );
  const found = wanted ? sheet.jobs.filter(matches) : sheet.jobs;
  const nothingFound = wanted
    ? "نتیجهای پیدا نشد"
    : isRealCustomer(page.form.customerId)
      ? "کاری برای این مشتری ثبت نشده"
      : "کاری برای نمایش نیست";
  draw(
    pickFrame({
      title: "انتخاب کار مرتبط",
      back: closeJobLinkSheet,
      action: { label: "تأیید", run: confirmJobLinkPick },
      search: {
        id: "jobLinkSearch",
        placeholder: "جستجوی عنوان کار یا مشتری...",
      },
      state: sheet,
      redraw: renderJobLinkList,
      listId: "jobLinkList",
      list: html`
        ${pickRow({
          mark: "—",
          title: "بدون اتصال به کار",
          detail: "فاکتور مستقل",
          none: true,
          chosen: !sheet.jobId,
          pick: () => choose(""),
        })}
        ${found.slice(0, sheet.shown).map(jobRow)}
        ${found.length ? "" : html`<p class="empty">${nothingFound}</p>`}`,
      length: found.length,
      below: html`<button id="jobLinkConfirmBtn" class="btn-primary" type="button" @click=${confirmJobLinkPick}>تأیید انتخاب</button>`,
    }),
    element(),
  );
}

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
    chosen: job.id === sheet.jobId,
    pick: () => choose(job.id),
  });
}

function choose(id: string): void {
  sheet.jobId = id;
  renderJobLinkList();
}

const closeJobLinkSheet = () => closeSheet(element());

function confirmJobLinkPick(): void {
  if (sheet.jobId) {
    const { customerName } = page.form;
    linkJob(page.form, sheet.jobId);
    // a guest's job leaves the party as it was
    if (!page.form.customerId) page.form.customerName = customerName;
  } else {
    page.form.jobId = "";
  }
  closeJobLinkSheet();
  render();
}
