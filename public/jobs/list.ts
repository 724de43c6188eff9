/*
 * Draws the job list with its filter chips, sort modes and three views. startList wires it up
 * once; afterwards a chip changes the filter and the list reads it anew. Other modules redraw the
 * list through redraw.list, which is set here. Pay badges begin with the noted states and are
 * drawn again from the ledger once the accounts are read.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { faDigits } from "../common/money.ts";
import type { Job } from "../common/records.ts";
import { jobPayState, notedPayState, PAY_BADGES } from "../core/jobs/pay-state.ts";
import {
  displayCustomer,
  displayJobDate,
  jobBg,
  jobPhone,
  jobPrice,
  statusLook,
} from "../core/jobs/record.ts";
import { onceAccountsAreRead } from "../core/ledger/accounts-read.ts";
import { AppDB } from "../core/store/db.ts";
import { badge, payBadge } from "../ui/badge.ts";
import { byId } from "../ui/dom.ts";
import { dotted } from "../ui/dotted.ts";
import { keepPlace } from "../ui/kept-place.ts";
import { recordList } from "../ui/record-list.ts";
import { written } from "../ui/written.ts";
import { FILTERS, type JobFilter, listedJobs, matchesSearch, SORTS } from "./listing.ts";
import { openJobMenu, openJobProfile } from "./on-demand.ts";
import { redraw } from "./screen-state.ts";

/**
 * Shared by all rows and swapped only once, so a row must call it through this variable and not
 * keep the function.
 */
let payState = notedPayState;

/** Binds the list's controls and draws it. */
export function startList(first: JobFilter): void {
  // A filter kept from before goes ahead of the one asked for. The function handed to keepPlace
  // reads the variable later, so it gives the filter of that moment.
  let filter: JobFilter = keepPlace("filter", () => filter) ?? first;
  const list = recordList<Job>({
    records: "jobs",
    box: "jobList",
    // Reads the filter at each call, which is why setFilter only has to assign it.
    items: (sort) => listedJobs(filter, sort),
    matches: matchesSearch,
    row: jobRow,
    empty,
    sort: { key: "jobsSortMode", modes: SORTS },
    view: { key: "jobsViewMode", modes: { list: "☰", "card-sm": "⊞", "card-lg": "▦" } },
    onHold: (id, { x, y }) => openJobMenu(id, x, y),
  });
  redraw.list = list.draw;
  // Registered after the list exists, as the callback draws it.
  onceAccountsAreRead(() => {
    payState = jobPayState;
    list.draw();
  });

  const chips = byId("jobFilters");
  const setFilter = (chosen: JobFilter) => {
    filter = chosen;
    for (const chip of chips.querySelectorAll<HTMLElement>(".chip")) {
      // With the filter "new" no chip matches, so none is lit.
      chip.classList.toggle("active", chip.dataset.filter === chosen);
    }
    list.fromStart();
  };
  // The chips must stand before the first setFilter below, which marks one of them and also brings
  // up the first rows.
  chips.replaceChildren(
    ...Object.entries(FILTERS).map(([name, label]) => {
      const chip = document.createElement("button");
      Object.assign(chip, { type: "button", className: "chip", textContent: label });
      chip.dataset.filter = name;
      chip.onclick = () => setFilter(name as JobFilter);
      return chip;
    }),
  );
  setFilter(filter);
}

function empty(): TemplateResult {
  // Tells a filter or search that matches nothing from a store without jobs.
  return AppDB.list("jobs").length
    ? html`<p class="empty">موردی با این فیلتر پیدا نشد.</p>`
    : html`<p class="empty">هنوز کاری ثبت نشده.<br>با «کار جدید» شروع کن.</p>`;
}

function jobRow(job: Job, view: string): TemplateResult {
  const { cls, label } = statusLook(job.status);
  const badges = html`${badge({ label, cls })} ${payBadge(PAY_BADGES[payState(job)])}`;
  // Any view other than the two card sizes falls back to the plain list row.
  const content = view === "card-sm" ? smallCard : view === "card-lg" ? largeCard : listCard;
  return html`<article class="job-tile ${cls}" data-key=${job.id} style="--tint:${jobBg(job)}"
    role="button" tabindex="0" @click=${() => openJobProfile(job.id)}>
    <div class="job-text">${content(job, badges)}</div>${callButton(job)}</article>`;
}

const title = (job: Job) => html`<b><bdi>${written(job.title || "بدون عنوان")}</bdi></b>`;

const listCard = (job: Job, badges: TemplateResult) => html`
  <div class="job-head">${title(job)} ${badges}</div>
  <span class="job-line">👤 ${dotted(displayCustomer(job), displayJobDate(job), jobPrice(job) && html`<span class="sum">${jobPrice(job)}</span>`)}</span>`;

const smallCard = (job: Job, badges: TemplateResult) => html`
  ${title(job)}<span class="job-line"><bdi>${written(displayCustomer(job))}</bdi></span><div class="job-head">${badges}</div>`;

function largeCard(job: Job, badges: TemplateResult): TemplateResult {
  const items = job.checklist ?? [];
  const done = items.filter((item) => item.done).length;
  // With a checklist, progress takes the place of the description: 2 of 5 items done shows as
  // "2/5" in Persian digits. Without one the description appears, and the line is left out if that
  // is empty too.
  const more = items.length ? `${faDigits(done)}/${faDigits(items.length)} بند انجامشده` : job.description;
  return html`<div class="job-head">${title(job)} ${badges}</div>
    <span class="job-line">👤 <bdi>${written(displayCustomer(job))}</bdi></span><span class="job-line">📅 ${displayJobDate(job)}</span>
    ${jobPrice(job) ? html`<span class="job-line">💰 ${jobPrice(job)}</span>` : nothing}
    ${more ? html`<span class="job-line"><bdi>${written(more)}</bdi></span>` : nothing}`;
}

function callButton(job: Job): unknown {
  const phone = jobPhone(job);
  if (!phone) return nothing;
  // Keeps the tap from reaching the row, which would open the profile; the link itself still
  // starts the call.
  const stay = (event: Event) => event.stopPropagation();
  return html`<a class="call" href="tel:${phone}" title="تماس با مشتری" aria-label="تماس" @click=${stay}>📞</a>`;
}
