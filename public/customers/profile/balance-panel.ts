/*
 * Draws the balance sheet of the open customer from calcFinance: the sign of net decides the
 * wording, the list and the action on offer. Above zero the debt can be discounted, below zero the
 * credit can become a tip, and a single line can have its rest discounted or be opened through the
 * charges panel. The functions that change something ask first, hand the booking to Accounting and
 * then call refresh, so no figures are kept here between draws.
 */
import { html } from "lit-html";
import { formatDate, todayUtc } from "../../common/jalali.ts";
import { toman } from "../../common/money.ts";
import { newestFirst } from "../../common/order.ts";
import { Accounting, type ChargeLine } from "../../core/ledger/accounting.ts";
import { dot } from "../../ui/dotted.ts";
import { written } from "../../ui/written.ts";
import { editChargeItem } from "./charges-panel.ts";
import { calcFinance, customer, refresh } from "./page.ts";
import { panel } from "./panel.ts";

/** What the customer's balance is made of, and the ways to bring it to nothing without money. */

export const openBalancePanel = (): void => balance.open();

/**
 * The callback uses discountAction and lineCard, constants declared further down, so it must not
 * run before the module has finished loading.
 */
const balance = panel("balanceOverlay", "مانده حساب", () => {
  const { net, lines, openLines } = calcFinance();
  const [standing, tone, heading] =
    net > 0
      ? ["بدهکار", "debt", "بابت این کارها / فاکتورها بدهکار است"]
      : net < 0
        ? ["بستانکار", "credit", "فاکتورها و کارها"]
        : ["تسویه", "", "اقلام"];
  // With a credit the full list is shown, newest first; for a debt or a settled account only
  // openLines, in the order calcFinance gave them.
  const shown = net < 0 ? newestFirst(lines, (line) => line.date) : openLines;
  return html`
      <div class="card balance-head">
        <small>مانده حساب</small>
        <b class="amount ${tone}">${toman(Math.abs(net))}</b>
        <span>${standing}</span>
      </div>
      ${net > 0 ? discountAction() : ""}
      ${
        net < 0
          ? html`<button class="btn-primary wide" type="button" @click=${convertCreditToTip}>تبدیل به انعام</button>`
          : ""
      }
      <h3 class="list-heading">${heading}</h3>
      ${shown.length ? shown.map(lineCard) : html`<p class="empty">موردی برای نمایش نیست.</p>`}`;
});

const discountAction = () => html`
  <button class="btn-primary wide" type="button" @click=${applyBalanceDiscount}>تخفیف</button>
  <p class="muted">فقط مبلغ مانده صفر و به تخفیف اضافه میشود — نه کل مبلغ فاکتور یا کار</p>`;

const lineCard = ({ type, refId, title, date, total, paid, remain }: ChargeLine) => html`
  <article class="card">
    <b><bdi dir="rtl">${written(title || (type === "invoice" ? "فاکتور" : "کار"))}</bdi></b>
    <small class="line-sums">${formatDate(date)}${dot}مبلغ ${toman(total)}${dot}پرداخت ${toman(paid)}${
      remain > 0 ? html`${dot}مانده ${toman(remain)}` : ""
    }</small>
    <div class="buttons">
      <button class="btn-neutral" type="button" @click=${() => editChargeItem(type, refId)}>ویرایش</button>
      <button
        class="btn-neutral"
        type="button"
        ?disabled=${remain <= 0}
        @click=${() => clearLineRemain(type, refId, remain)}
      >تبدیل به تخفیف</button>
    </div>
  </article>`;

/**
 * The amount is the rest the card was drawn with: a card showing 200 left books a discount of 200
 * on that one document, whatever its total is.
 */
function clearLineRemain(type: ChargeLine["type"], refId: string, amount: number): void {
  const question = `مانده ${toman(amount)} این قلم به تخفیف تبدیل شود؟\nخود کار/فاکتور باقی میماند و در صورت تسویه کامل، وضعیت «تسویه با تخفیف» میشود.`;
  if (!confirm(question)) return;
  if (Accounting.recordDiscount(customer().id, amount, type, refId, todayUtc())) refresh();
}

/**
 * The net is worked out again at the click, for the check and the question. It is not passed on:
 * discountBalance gets only the customer and the date.
 */
function applyBalanceDiscount(): void {
  const { net } = calcFinance();
  if (net <= 0) {
    alert("مانده بدهکاری نیست");
    return;
  }
  if (!confirm(`مانده ${toman(net)} تخفیف شود و صفر گردد؟\nفقط همین مبلغ مانده.`)) return;
  if (Accounting.discountBalance(customer(), todayUtc())) refresh();
}

function convertCreditToTip(): void {
  const { credit } = calcFinance();
  if (credit <= 0) {
    alert("بستانکاری وجود ندارد");
    return;
  }
  if (!confirm(`بستانکاری ${toman(credit)} به انعام تبدیل شود؟`)) return;
  const converted = Accounting.convertCreditToTip(customer().id, credit);
  // Null ends it without a message or redraw. Zero is a valid answer that goes on to the second
  // text below, and a positive answer is shown instead of the credit that was asked for.
  if (converted === null) return;
  refresh();
  alert(
    converted > 0
      ? `بستانکاری ${toman(converted)} به انعام تبدیل شد.`
      : "مبلغ بستانکار قابل تبدیل پیدا نشد (پرداخت آزاد موجود نیست).",
  );
}
