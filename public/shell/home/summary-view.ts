/*
 * Draws the parts of the summary, each into its own element of the page, from what summary.ts
 * selects and sorts. The functions don't depend on each other's order, and calling one again
 * updates its element in place. Both job lists share one row template and differ in the link and
 * the facts they pass. Card pictures are only named here: their spans stay empty until the home
 * screen's icons are painted after drawStats.
 */
import { html, nothing, render } from "lit-html";
import { formatDate, formatLongDate, todayLocal } from "../../common/jalali.ts";
import type { Customer, Job } from "../../common/records.ts";
import { displayCustomer, formatMoney, isByContract } from "../../core/jobs/record.ts";
import { byId } from "../../ui/dom.ts";
import { dot } from "../../ui/dotted.ts";
import { written } from "../../ui/written.ts";
import { openCustomer, pageAddress } from "../links.ts";
import { greeting, jobDay, postponedJobs, statusLabel, topBalances, upcomingJobs } from "./summary.ts";

/** The summary as both home screens draw it. */

export interface StatCard {
  label: string;
  /**
   * Shown as given, so a text has to arrive already formatted.
   */
  count: number | string;
  /** Colours the card's upper edge. */
  tone: "warn" | "live" | "danger" | "good";
  /** Colours the number. */
  shade?: "hot" | "warn" | "danger" | "good" | "";
  /** A faint picture behind the number, by its name in `DashIcons`. */
  icon?: string;
  open(): void;
}

export function drawGreeting(now = new Date()): void {
  // The hour is the device's local one: 11 still counts as morning, 12 as noon, and 21 to 4 as
  // night.
  byId("greeting").textContent = greeting(now.getHours());
  byId("todayDate").textContent = formatLongDate(now);
}

export function drawStats(cards: readonly StatCard[]): void {
  render(
    cards.map(
      ({ label, count, tone, shade, icon, open }) => html`
        <button class=${`stat-card tone-${tone}`} type="button" @click=${open}>
          ${icon ? html`<span class="stat-back" data-icon=${icon}></span>` : nothing}
          <b class=${`stat-num ${shade ?? ""}`}>${count}</b><span class="stat-lbl">${label}</span>
        </button>`,
    ),
    byId("stats"),
  );
}

export function drawJobs(): void {
  const upcoming = upcomingJobs(todayLocal());
  render(
    upcoming.length
      ? upcoming.map((job) => jobRow(job, pageAddress("jobs"), upcomingFacts(job)))
      : html`<div class="nothing">
          <p>نوبت نزدیکی ثبت نشده.</p>
          <a class="btn-accent" href=${pageAddress("jobs", { action: "new" })}>ثبت کار جدید</a>
        </div>`,
    byId("upcomingJobs"),
  );

  // Without postponed jobs the whole section is hidden, so this list has no text for the empty
  // case. Rendering still runs then and clears the rows of an earlier call.
  const postponed = postponedJobs();
  byId("postponedSection").hidden = !postponed.length;
  render(
    postponed.map((job) =>
      jobRow(job, pageAddress("jobs", { filter: "postponed" }), [customerFact(job), shortDate(jobDay(job))]),
    ),
    byId("postponedJobs"),
  );
}

/**
 * The separator precedes each fact but the first, so three facts get two dots.
 */
const jobRow = (job: Job, href: string, facts: unknown[]) => html`
  <a class="list-card dash-row" href=${href}><b><bdi>${written(job.title || "بدون عنوان")}</bdi></b>
    <small>${facts.map((fact, i) => [i ? dot : "", fact])}</small></a>`;

const customerFact = (job: Job) => html`👤 <bdi>${written(displayCustomer(job))}</bdi>`;

function upcomingFacts(job: Job): unknown[] {
  const amount = job.amount ?? 0;
  const sum = amount ? html`<span class="amount">${formatMoney(amount)}</span>` : null;
  // A contract job shows the contract wording even when it has an amount. Otherwise a missing or
  // zero amount gives null, and the row keeps three facts instead of four.
  const price = isByContract(job) ? "طبق قرارداد" : sum;
  const facts = [customerFact(job), `📅 ${shortDate(jobDay(job))}`, statusLabel(job.status)];
  return price ? [...facts, price] : facts;
}

/** The day at local noon, which no time zone moves to another one. */
function shortDate(day: string): string {
  const noon = `${day}T12:00`;
  // An empty day gives "T12:00", which doesn't parse, and shows a dash; other unreadable text is
  // shown as stored.
  return Number.isNaN(Date.parse(noon)) ? day || "—" : formatDate(noon);
}

/**
 * The caller supplies the calculation of a balance. Accounts at zero have been filtered out, so
 * the sign alone decides between debt and credit: -250 is written as a credit of 250.
 */
export function drawBalances(netOf: (customer: Customer) => number): void {
  const balances = topBalances(netOf);
  render(
    balances.length
      ? balances.map(
          ({ customer, net }) => html`
            <button class="list-card dash-row row spread" type="button" @click=${() => openCustomer(customer.id)}>
              <b><bdi>${written(customer.name || "بدون نام")}</bdi></b>
              <span class=${`amount ${net > 0 ? "debt" : "credit"}`}
                >${net > 0 ? "بدهکار" : "بستانکار"} ${formatMoney(Math.abs(net))}</span>
            </button>`,
        )
      : html`<p class="nothing">ماندهحساب بازی ثبت نشده.</p>`,
    byId("balances"),
  );
}
