/*
 * Lists the discounts that Accounting holds for the customer, newest first, with their sum. A card
 * offers two ways to take a discount back, as a debt or by voiding it; both ask first and redraw
 * through refresh once Accounting has accepted.
 */
import { html } from "lit-html";
import { formatDate } from "../../common/jalali.ts";
import { toman } from "../../common/money.ts";
import { newestFirst } from "../../common/order.ts";
import { Accounting } from "../../core/ledger/accounting.ts";
import { written } from "../../ui/written.ts";
import { DOCUMENT_NAMES } from "./badges.ts";
import { customer, refresh } from "./page.ts";
import { panel } from "./panel.ts";

/** What the customer was forgiven; each discount can become his debt again. */

export const openDiscountPanel = (): void => given.open();

const given = panel("discountOverlay", "تخفیفهای ثبتشده", () => {
  const discounts = newestFirst(Accounting.discountsForCustomer(customer()), ({ date }) => date);
  // The sum starts from 0 and covers the same list as the cards: discounts of 100 and 50 give 150.
  const sum = discounts.reduce((all, { amount }) => all + amount, 0);
  return discounts.length
    ? html`<p class="field">جمع تخفیف: <b>${toman(sum)}</b></p>${discounts.map(discountCard)}`
    : html`<p class="empty">تخفیفی ثبت نشده.</p>`;
});

const discountCard = (discount: ReturnType<typeof Accounting.discountsForCustomer>[number]) => {
  // A note wins as the card's caption. Without one, a refType of job or invoice gives the
  // document's name, and otherwise the general word for a discount is shown.
  const { id, amount, date, note, refType } = discount;
  return html`
    <article class="card">
      <div class="row spread"><b class="amount discount">${toman(amount)}</b><small>${formatDate(date)}</small></div>
      <small><bdi>${written(note || DOCUMENT_NAMES[refType ?? ""] || "تخفیف")}</bdi></small>
      <div class="buttons">
        <button class="btn-neutral" type="button" @click=${() => convertDiscountToDebt(id)}>تبدیل به بدهی</button>
        <button class="btn-danger" type="button" @click=${() => removeDiscount(id)}>حذف</button>
      </div>
    </article>`;
};

function convertDiscountToDebt(id: string): void {
  if (!confirm("این تخفیف حذف شود و مبلغ به بدهی مشتری برگردد؟")) return;
  if (Accounting.convertDiscountToDebt(id)) refresh();
}

/**
 * Declining the question skips voidDiscount altogether, as the right side of the condition is then
 * not evaluated.
 */
function removeDiscount(id: string): void {
  if (confirm("این تخفیف حذف شود؟") && Accounting.voidDiscount(id)) refresh();
}
