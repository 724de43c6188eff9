/*
 * Sums up the shown worker's attendance and account between two chosen days. The dates live in a
 * draft that outlasts redraws, and the result is worked out afresh at each draw once it has been
 * asked for.
 */
import { html, nothing, render } from "lit-html";
import { todayLocal } from "../../common/jalali.ts";
import { faDigits, toman } from "../../common/money.ts";
import { isWageUnset, WAGE_UNSET } from "../../core/workers/account.ts";
import { tenths } from "../../core/workers/attendance.ts";
import { dot } from "../../ui/dotted.ts";
import { drawOnChange } from "../../ui/drawn-sheet.ts";
import { dateField } from "../../ui/fields.ts";
import { accountOf, terms, workedDays, worker } from "./page.ts";

/** The worker's account between two days. */

const draft = { from: todayLocal(), to: todayLocal() };
/**
 * Never set back to false, so after the first request each later draw includes the result for the
 * dates then chosen.
 */
let calculated = false;

export function startRange(root: HTMLElement): () => void {
  const draw = () =>
    render(
      html`${dateField("از تاریخ (شمسی)", draft, "from", { years: [5, 2] })}
        ${dateField("تا تاریخ (شمسی)", draft, "to", { years: [5, 2] })}
        <button class="btn-primary wide" type="button" @click=${() => (calculated = true)}>محاسبه</button>
        ${calculated ? result() : nothing}`,
      root,
    );
  // The calculate button merely sets the flag; the drawing that shows the result is left to this
  // registration. The caller gets the same function to draw by itself.
  drawOnChange(root, draw);
  return draw;
}

function result() {
  // Dates are compared as text and both ends count, so equal dates cover that one day, and a start
  // after the end matches nothing.
  const isIn = ({ date }: { date: string }) => date >= draft.from && date <= draft.to;
  const days = workedDays().filter(isIn);
  // A day without hours still counts as a day of attendance but adds 0 hours.
  const hours = tenths(days.reduce((sum, day) => sum + (day.hours || 0), 0));
  const { wage, bonus, penalty, earned, paid, balance } = accountOf(isIn);
  // A balance of 300 reads as 300 still to pay, and -200 as 200 overpaid, with the sign turned. At
  // 0 a worker whose wage is not set is told apart from one who is settled.
  const standing =
    balance > 0
      ? `باید پرداخت شود ${toman(balance)}`
      : balance < 0
        ? `اضافه پرداخت شد ${toman(-balance)}`
        : isWageUnset(worker(), terms())
          ? WAGE_UNSET
          : "تسویه";
  return html`<div class="card range-result">
    <p>${days.length} روز حضور${dot}${hours} ساعت</p>
    <p>حقوق حضور: ${toman(wage)}</p>
    <p>تشویق: ${faDigits(bonus)}${dot}جریمه: ${faDigits(penalty)}</p>
    <p>حقوق خالص: ${toman(earned)}</p>
    <p>پرداخت در بازه: ${toman(paid)}</p>
    <p><b>وضعیت بازه: ${standing}</b></p></div>`;
}
