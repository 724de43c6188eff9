/*
 * Lists the customer's receipts, newest first, under their sum, and lets each be edited or
 * deleted. The list is read from the store whenever the panel's body is built, so a `refresh`
 * after a change is enough to bring it up to date.
 */
import { html } from "lit-html";
import { formatDate } from "../../common/jalali.ts";
import { toman } from "../../common/money.ts";
import { newestFirst } from "../../common/order.ts";
import type { Payment } from "../../common/records.ts";
import { methodLabel, removePayment } from "../../core/ledger/receipts.ts";
import { dot } from "../../ui/dotted.ts";
import { written } from "../../ui/written.ts";
import { customerPayments, refresh } from "./page.ts";
import { panel } from "./panel.ts";
import { openEditPayment } from "./payment-edit.ts";

/** All receipts of the customer, whole: their tips are part of the sum. */
export const openReceiptsPanel = (): void => receipts.open();

const receipts = panel("receiptsOverlay", "کل دریافتیها", () => {
  const payments = newestFirst(customerPayments(), (payment) => payment.date);
  // Adds the full amounts: receipts of 300 and 200 give 500, even if 50 of that was a tip. An
  // empty list gives 0.
  const sum = payments.reduce((all, payment) => all + payment.amount, 0);
  return html`
    <p class="field">جمع دریافتی: <b>${toman(sum)}</b></p>
    ${payments.length ? payments.map(receipt) : html`<p class="empty">واریزی ثبت نشده.</p>`}`;
});

const receipt = (payment: Payment) => html`
  <article class="card">
    <div class="row spread">
      <b class="amount">${toman(payment.amount)}</b>
      <small>${formatDate(payment.date)}${dot}${methodLabel(payment.method)}</small>
    </div>
    ${payment.note ? html`<small><bdi>${written(payment.note)}</bdi></small>` : ""}
    <div class="buttons">
      <button class="btn-neutral" type="button" @click=${() => editReceiptItem(payment.id)}>ویرایش</button>
      <button class="btn-danger" type="button" @click=${() => deleteReceiptItem(payment)}>حذف</button>
    </div>
  </article>`;

/**
 * Closes the list first, so the edit form does not open on top of it.
 */
function editReceiptItem(id: string): void {
  receipts.close();
  openEditPayment(id);
}

/**
 * Deletes for good through `removePayment`, unlike the edit form, which moves a receipt to the
 * trash. Declining the question or a failed removal leaves the profile as it is.
 */
function deleteReceiptItem(payment: Payment): void {
  if (confirm("این واریزی برای همیشه حذف شود؟ دیگر قابل برگشت نیست.") && removePayment(payment)) refresh();
}
