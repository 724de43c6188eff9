/*
 * Draws the top of the profile: the worker's name, picture and phone, then the sums of the
 * account, the balance and a summary of the days worked. drawHead fills its own elements and
 * passes on to drawStats, so one call refreshes everything. Nothing is kept between calls; worker,
 * terms and account are read from the page each time. The elements `topBar`, `workerHead` and
 * `workerStats` must exist beforehand.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { faDigits } from "../../common/money.ts";
import { onDemand } from "../../common/on-demand.ts";
import { pictureAddress } from "../../common/picture-address.ts";
import type { AttendanceRecord } from "../../common/records.ts";
import { inOrder } from "../../common/texts.ts";
import { phonesOf } from "../../core/social/profile.ts";
import { isWageUnset, NOTHING_HERE, standingOf, WAGE_UNSET } from "../../core/workers/account.ts";
import { tenths } from "../../core/workers/attendance.ts";
import { hasRecords } from "../../core/workers/store.ts";
import { isByTheHour } from "../../core/workers/terms.ts";
import { recordHours } from "../../core/workers/wage.ts";
import { byId } from "../../ui/dom.ts";
import { dot } from "../../ui/dotted.ts";
import { written } from "../../ui/written.ts";
import { accountOf, page, terms, workedDays, worker } from "./page.ts";

/** The head of the profile: who the worker is, and the account. */

export function drawHead(openPhoto: () => void, showDays: () => void): void {
  const { name, role, photo } = worker();
  const picture = pictureAddress(photo);
  // Only the first phone is shown here; without any, the separating dot is left out as well.
  const [phone] = phonesOf(worker());
  byId("topBar").querySelector("h1")!.textContent = inOrder(name || "نیرو");
  render(
    html`<button class="worker-photo" type="button" aria-label="عکس نیرو" @click=${openPhoto}>
        ${picture ? html`<img src=${picture} alt="">` : "👷"}<span>📷 عکس</span></button>
      <div class="who"><h2><bdi>${written(name || "—")}</bdi></h2>
        <p class="muted"><bdi>${written(role || "بدون سمت")}</bdi>${phone ? html`${dot}<bdi dir="ltr">${phone}</bdi>` : nothing}</p></div>`,
    byId("workerHead"),
  );
  drawStats(showDays);
}

function drawStats(showDays: () => void): void {
  // `earned` is the net of wage, bonus and penalty according to its label, and `balance` gets a
  // card of its own because its sign decides the wording.
  const { wage, bonus, penalty, earned, paid, balance } = accountOf();
  const stat = (value: unknown, label: string, tone = "") => html`
    <div class="worker-sum"><b class="amount ${tone}">${value}</b><small>${label}</small></div>`;
  render(
    [
      html`<div class="worker-sums">
        <button class="worker-sum" type="button" @click=${showDays}>
          <b>${presence(workedDays())}</b><small>حضور — لمس برای جزئیات</small></button>
        ${stat(faDigits(wage), "حقوق حضور")}
        ${stat(faDigits(bonus), "تشویق", "credit")}
        ${stat(faDigits(penalty), "جریمه", "debt")}
        ${stat(faDigits(earned), "جمع حقوق خالص")}
        ${stat(faDigits(paid), "کل پرداختی")}
      </div>`,
      balanceCard(balance),
      isWageUnset(worker(), terms())
        ? html`<button class="btn-primary wide" type="button" @click=${openForm}>تعیین حقوق</button>`
        : nothing,
    ],
    byId("workerStats"),
  );
}

/**
 * worker() is evaluated after the form has loaded, so the form opens with the record as it stands
 * by then.
 */
const openForm = async (): Promise<void> => (await loadForm()).openWorkerForm(worker());

/**
 * The redraw is registered as part of loading, before the form can be opened from here, so that a
 * save shows on the profile at once.
 */
const loadForm = onDemand(async () => {
  const form = await import("../worker-form.ts");
  form.onWorkerSaved(() => page.redraw());
  return form;
});

/**
 * The sign is told by the tone and the words, never by the number: a balance of -200000 gets the
 * tone "over" and is printed as 200000. At exactly 0 an unset wage is named first, then whether
 * the worker has records at all; a balance other than 0 always gets its standing, even with the
 * wage unset.
 */
function balanceCard(balance: number): TemplateResult {
  const tone = balance > 0 ? "owed" : balance < 0 ? "over" : "";
  const isUnset = !balance && isWageUnset(worker(), terms());
  const standing = isUnset
    ? WAGE_UNSET
    : balance || hasRecords(worker().id)
      ? standingOf(balance)
      : NOTHING_HERE;
  return html`<div class="worker-sum balance ${tone}"><b class="amount">${faDigits(Math.abs(balance))}</b><span>${standing}</span></div>`;
}

/** "۳ روز و ۲ نصف روز و 4٫5 ساعت": hours in Latin digits, like the times */
function presence(days: readonly AttendanceRecord[]): string {
  const halves = days.filter((day) => day.dayType === "half");
  // Half days are excluded here because they are counted already; without that a day could fall
  // into both groups and `full` would come out too low.
  const measured = days.filter((day) => day.dayType !== "half" && isByTheHour(day));
  // Whatever is neither half nor by the hour is a full day: of 5 days with 1 half and 1 by the
  // hour, 3 are full.
  const full = days.length - halves.length - measured.length;
  // A record with no hours, or with 0, has them worked out by recordHours.
  const hours = tenths(measured.reduce((sum, day) => sum + (day.hours || recordHours(day)), 0));
  const parts = [
    full && `${faDigits(full)} روز`,
    halves.length && `${faDigits(halves.length)} نصف روز`,
    hours && `${String(hours).replace(".", "٫")} ساعت`,
  ];
  // Parts that are 0 are falsy and drop out, so no "0 days" is printed; with nothing left a single
  // zero stands.
  return parts.filter(Boolean).join(" و ") || "۰";
}
