/*
 * Shows the bonuses of the customer on the page, each as a card with its amount, date and note.
 * The two buttons on a card hand its id to Accounting, which turns the bonus into credit or
 * deletes it. Both ask first, and the page is refreshed only when Accounting answers that the
 * change was made.
 */
import { html } from "lit-html";
import { formatDate } from "../../common/jalali.ts";
import { toman } from "../../common/money.ts";
import { Accounting } from "../../core/ledger/accounting.ts";
import { written } from "../../ui/written.ts";
import { customer, refresh } from "./page.ts";
import { panel } from "./panel.ts";

/** Money the customer gave beyond what he owed. */

export const openBonusPanel = (): void => given.open();

const given = panel("bonusOverlay", "پاداش / اضافه واریزیها", () => {
  const tips = Accounting.bonusesForCustomer(customer());
  return tips.length ? tips.map(tipCard) : html`<p class="empty">انعام ثبتشدهای نیست.</p>`;
});

/**
 * The parameter's type is taken from what bonusesForCustomer returns, so a field renamed there
 * becomes a type error here.
 */
const tipCard = ({
  id,
  amount,
  date,
  note,
}: ReturnType<typeof Accounting.bonusesForCustomer>[number]) => html`
  <article class="card">
    <div class="row spread"><b class="amount tip">${toman(amount)}</b><small>${formatDate(date)}</small></div>
    <small><bdi>${written(note)}</bdi></small>
    <div class="buttons">
      <button class="btn-neutral" type="button" @click=${() => convertBonus(id)}>تبدیل به بستانکار</button>
      <button class="btn-danger" type="button" @click=${() => removeBonus(id)}>حذف</button>
    </div>
  </article>`;

function convertBonus(id: string): void {
  if (!confirm("این مبلغ به بستانکاری مشتری اضافه شود؟")) return;
  if (Accounting.convertBonusToCredit(id)) refresh();
}

function removeBonus(id: string): void {
  if (confirm("حذف شود؟") && Accounting.deleteBonus(id)) refresh();
}
