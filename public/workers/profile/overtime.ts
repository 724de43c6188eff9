/*
 * Draws the overtime panel: the totals over the worker's days, then the single days that run over
 * their expected hours or carry an amount entered by hand. The totals come from calcOtBreakdown,
 * which looks at all days together, whereas the list compares each day with its own terms. The two
 * can differ, so there may be overtime in total without a single day to show for it.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { jalaliText } from "../../common/jalali.ts";
import { faDigits, faExact, persianDigits } from "../../common/money.ts";
import type { AttendanceRecord } from "../../common/records.ts";
import { tenths } from "../../core/workers/attendance.ts";
import { calcOtBreakdown, dayWageFactor } from "../../core/workers/wage.ts";
import { terms, workedDays } from "./page.ts";

/** What the worker's overtime is made of. */
export function renderOtPanel(root: HTMLElement): void {
  // Used in two ways: its settings give the standard day and mode shown in the card, while
  // `present.on` gives the terms of a particular date.
  const present = terms();
  const { standardDayHours, otMode } = present.settings;
  const days = workedDays();
  const { units, hours, expected, overtime, money, manual } = calcOtBreakdown(days, present);
  const row = (label: string, value: string, cls = "") => html`
    <div class="row spread ruled ${cls}"><span>${label}</span><b class="amount">${value}</b></div>`;
  const mode = otMode === "hourly" ? "ساعتی" : "روزانه (نسبت به روز کامل)";
  // Expected hours are the day's wage factor times the standard day of its date: a factor of 0.5
  // on 8 hours expects 4, so 5 recorded hours are 1 over. Less than 0.05 hours over is ignored,
  // unless the day has an amount entered by hand.
  const longDays = days
    .map((day) => {
      // Shadows the imported `terms` on purpose of the date: inside this callback the name means
      // the terms of that day.
      const terms = present.on(day.date);
      return { day, expected: dayWageFactor(day, terms) * terms.settings.standardDayHours };
    })
    .filter(({ day, expected }) => (day.hours ?? 0) - expected >= 0.05 || (day.otAmount ?? 0) > 0);
  const total = money + Math.round(manual);
  render(
    html`<div class="card"><h3>جمع و جزئیات اضافهکاری</h3>
        ${row("ساعت استاندارد روزانه", `${faExact(standardDayHours)} ساعت`)}
        ${row("واحد روز حضور (کامل/نصف)", `${faExact(tenths(units))} روز`)}
        ${row("جمع ساعت ثبتشده", `${faExact(tenths(hours))} ساعت`)}
        ${row("ساعت مورد انتظار", `${faExact(tenths(expected))} ساعت`)}
        ${row("ساعت اضافهکار خودکار", `${faExact(tenths(overtime))} ساعت`, "special")}
        ${row(`مبلغ اضافهکار خودکار (${mode})`, `${faDigits(money)} تومان`)}
        ${row("جمع مبالغ دلخواه اضافهکار", `${faDigits(manual)} تومان`)}
        ${row("جمع کل اضافهکاری", `${faDigits(total)} تومان`, "total")}</div>
      ${longDays.length || total ? details() : html`<p class="empty">در این بازه اضافهکاری ثبت یا محاسبه نشده است.</p>`}`,
    root,
  );

  // Called only if there is a long day or a total other than 0. The last line turns the overtime
  // into standard days, rounded to two decimals: 3 hours over at 8 hours a day are 0.38 days.
  function details(): TemplateResult {
    return html`<div class="card"><h3>جزئیات به تفکیک روز</h3>
      ${
        longDays.length
          ? longDays.map(({ day, expected }) => dayRow(day, expected))
          : html`<p class="muted">روز تکی با اضافه ندارد؛ اضافهکار از جمع کل ساعتها بهدست آمده.</p>`
      }
      ${
        overtime > 0.05
          ? html`<p class="muted">جمع ساعت اضافه از کل روزها: <b>${faExact(tenths(overtime))} ساعت</b> ≈ <b>${faExact(Math.round((100 * overtime) / standardDayHours) / 100)} روز</b> حقوق پایه</p>`
          : nothing
      }</div>`;
  }
}

function dayRow(day: AttendanceRecord, expected: number): TemplateResult {
  const hours = day.hours || 0;
  // May be negative for a day that is listed only for its manual amount; the hours are then left
  // out and just the amount is printed.
  const extra = hours - expected;
  const manual = day.otAmount ?? 0;
  const kind = day.dayType === "half" ? "نصف" : "کامل";
  return html`<div class="row spread ruled">
    <span>${persianDigits(jalaliText(day.date))} <small>(${kind} · ${faExact(hours)}س / انتظار ${faExact(tenths(expected))}س)</small></span>
    <b>${extra > 0.05 ? `+${faExact(tenths(extra))}س ` : ""}${manual > 0 ? `${faDigits(manual)} تومان` : ""}</b></div>`;
}
