/*
 * Draws the worker's attendance records as cards with their hours, wage and settlement, and offers
 * to edit or delete each. The function that dayList answers works out the settlement of the whole
 * list first, and each card then looks up its own entry by the day's id. What is paid is thus
 * decided over all days and payments together, while the cards only put it into words. Editing and
 * the sheet of jobs are loaded when their button is pressed.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { jalaliText } from "../../common/jalali.ts";
import { faDigits } from "../../common/money.ts";
import type { AttendanceRecord } from "../../common/records.ts";
import { removeDayOf } from "../../core/workers/days.ts";
import { attSettlementMap, type DaySettlement } from "../../core/workers/settlement.ts";
import { fixedAmount, isByTheHour, type PayTerms } from "../../core/workers/terms.ts";
import { dot } from "../../ui/dotted.ts";
import { portionedList } from "../../ui/portions.ts";
import { written } from "../../ui/written.ts";
import { loadMore } from "./on-demand.ts";
import { money, page, terms, workedDays, worker } from "./page.ts";

/** The worked days, each with what it earns and whether that is paid. */

export function dayList(box: HTMLElement): () => void {
  // Shared by `row` and the draw function below: `row` reads both at the moment it is called, so
  // they have to be set before the list is drawn.
  let settlement: Map<string, DaySettlement>;
  let present: PayTerms;
  // The `!` relies on the settlement map holding an entry for the id of every day that is handed
  // to the list.
  const row = (day: AttendanceRecord) => dayCard(day, settlement.get(day.id)!, present);
  const list = portionedList(box, row, () => html`<p class="empty">حضور ثبت نشده</p>`);
  return () => {
    const days = workedDays();
    present = terms();
    // The map is made from the same `days` that are drawn next; another selection here would leave
    // cards without an entry.
    settlement = attSettlementMap(days, money("payments"), present);
    list.draw(days);
  };
}

/**
 * Half days are told apart first, so a half day stays "half" even where isByTheHour would also
 * hold for it.
 */
function dayCard(day: AttendanceRecord, row: DaySettlement, present: PayTerms): TemplateResult {
  const [kind, tone] =
    day.dayType === "half"
      ? ["نصف روز", "half"]
      : isByTheHour(day)
        ? ["ساعتی", "hours"]
        : ["روز کامل", "full"];
  return html`<article class="day-card ${row.status}" data-key=${day.id}>
    <div class="day-head"><b>${jalaliText(day.date)}</b> ${attStatusBadge(row)} <span class="kind ${tone}">(${kind})</span></div>
    <p class="muted">${times(day)}</p>
    ${moneyLines(day, row, present)}
    ${
      day.jobTitle
        ? html`<button class="day-jobs" type="button" @click=${async () => (await loadMore()).showJobsOfAttendance(day)}>🛠 <bdi>${written(day.jobTitle)}</bdi> — لمس برای مشاهده</button>`
        : nothing
    }
    <div class="buttons">
      <button class="btn-neutral" type="button" @click=${async () => (await loadMore()).openEditAtt(day)}>ویرایش</button>
      <button class="btn-danger" type="button" @click=${() => removeAtt(day)}>حذف</button>
    </div></article>`;
}

/** A day that was recorded as whole or half has no times of its own: those it holds are made up. */
function times({ ranges, from, to, hours, dayType, mode }: AttendanceRecord): string {
  const worked = hours || 0;
  if (dayType === "half" || mode === "day") return `${worked} ساعت`;
  // Several ranges are listed with their sum: 08:00–12:00 and 14:00–18:00 with 8 recorded hours
  // give both spans and then 8. A single range falls through to the record's own `from` and `to`.
  if (ranges && ranges.length > 1)
    return `${ranges.map((range) => `${range.from}–${range.to}`).join(" · ")} (جمع ${worked} ساعت)`;
  return `${from ?? "?"} تا ${to ?? "?"} (${worked} ساعت)`;
}

function attStatusBadge({ status, remain, wage, fixedJob }: DaySettlement): TemplateResult {
  if (status === "settled") return html`<span class="badge good">تسویه شده</span>`;
  if (status === "partial") return html`<span class="badge warn">مانده ${faDigits(remain)}</span>`;
  // On an unpaid day the whole wage is what remains. With a wage of 0 no amount can be named, so
  // the badge only says that something is open, and whether it hangs on a fixed job.
  const text = wage > 0 ? `مانده ${faDigits(wage)}` : fixedJob ? "مانده (ثابت کار)" : "مانده";
  return html`<span class="badge bad">${text}</span>`;
}

/**
 * For days of a fixed-price job that carry no amount themselves: the text sends the reader to the
 * job's first day, where the amount stands. Needs a key for each settlement status.
 */
const FOLLOWS = {
  settled: ["good", "ثابت کار — تسویه با روز اول همان کار"],
  partial: ["warn", "ثابت کار — جزئی (مانده روی روز اول همان کار)"],
  unpaid: ["muted", "ثابت کار (حسابشده در روز اول همان کار)"],
} as const;

/**
 * A partial or unpaid day whose wage is 0 gets no line about the remainder, since there is no
 * amount to set it against.
 */
function moneyLines(day: AttendanceRecord, row: DaySettlement, present: PayTerms): TemplateResult {
  const { status, wage, paid, remain } = row;
  const overtime = day.otAmount ?? 0;
  return html`${amountLine(day, row, present)}
    ${overtime > 0 ? html`<p class="special">اضافهکار دلخواه: ${faDigits(overtime)} تومان</p>` : nothing}
    ${
      status === "settled"
        ? html`<p class="good">✓ تسویه کامل</p>`
        : status === "partial" && wage > 0
          ? html`<p>پرداختشده: ${faDigits(paid)}${dot}<b class="bad">مانده ${faDigits(remain)}</b></p>`
          : wage > 0
            ? html`<p><b class="bad">مانده ${faDigits(wage)} تومان</b></p>`
            : nothing
    }`;
}

function amountLine(
  day: AttendanceRecord,
  { fixedJob, wage, status }: DaySettlement,
  present: PayTerms,
): unknown {
  // Fixed jobs are dealt with before the plain wage, because their amount needs another label and
  // a 0 here means "counted on another day", not "no wage set".
  if (fixedJob) {
    if (wage > 0) return html`<p class="special">ثابت کار: ${faDigits(wage)} تومان</p>`;
    const [tone, text] = FOLLOWS[status];
    return html`<p class=${tone}>${text}</p>`;
  }
  if (wage > 0) return html`<p>مبلغ روز: ${faDigits(wage)} تومان</p>`;
  // Only days without a wage get this far. The pay type is the one in force on the day's own date,
  // so a later change of terms doesn't alter the explanation on older days.
  const { payType } = present.on(day.date);
  if (payType === "custom") return html`<p class="warn">مبلغ ثبت نشده</p>`;
  if (payType === "per_job")
    return html`<p class="special">ثابت کار: ${faDigits(fixedAmount(day, present))} ت</p>`;
  return nothing;
}

function removeAtt(day: AttendanceRecord): void {
  // The page is redrawn only after the user has agreed and removeDayOf has reported success.
  if (confirm("این حضور حذف شود؟") && removeDayOf(worker().id, day)) page.redraw();
}
