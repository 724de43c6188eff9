/*
 * Opens the shared payment form on a stored receipt. Saving goes through `editPayment`, the extra
 * button through `deletePayment`, and both look the receipt up again by its id, since it may have
 * gone while the form was open. A successful change ends with `refresh`.
 */
import { html } from "lit-html";
import { todayUtc } from "../../common/jalali.ts";
import { editPayment, findPayment } from "../../core/ledger/receipts.ts";
import { AppTrash } from "../../core/trash/trash.ts";
import { openDocumentPayment } from "../../sheets/payment.ts";
import { closeSheet } from "../../ui/sheets.ts";
import { refresh } from "./page.ts";

/** Changing a receipt, and moving it to the trash. */

const SHEET = "editPayOverlay";

export function openEditPayment(id: string): void {
  const payment = findPayment(id);
  if (!payment) return;
  // The defaults step in for fields that an existing receipt does not have.
  const { method = "transfer", note = "", date } = payment;
  openDocumentPayment({
    sheet: SHEET,
    heading: "ویرایش واریزی",
    amountHint: "مبلغ (تومان)",
    day: todayUtc(),
    dateLabel: "تاریخ (شمسی)",
    start: { amount: payment.amount, method, note, date },
    noteHint: "توضیح",
    saveLabel: "ذخیره",
    amountMissing: "مبلغ معتبر وارد کنید",
    moreActions: html`<button
      class="btn-danger"
      type="button"
      @click=${() => {
        deletePayment(id);
        closeSheet(SHEET);
      }}
    >حذف واریزی</button>`,
    save({ amount, date, method, note }) {
      // deleted on another page while the form was open
      if (!findPayment(id)) {
        alert("واریزی پیدا نشد");
        return null;
      }
      // Null means that nothing was changed; the text is returned after the profile has been drawn
      // with the new balance.
      if (!editPayment(id, { amount, date, method, note })) return null;
      refresh();
      return "واریزی ویرایش شد و مانده حساب بهروز شد.";
    },
  });
}

function deletePayment(id: string): void {
  const payment = findPayment(id);
  if (!payment) {
    alert("واریزی پیدا نشد");
    return;
  }
  const question =
    "این واریزی به سطل زباله منتقل شود؟ (تا ۲۴ ساعت قابل بازیابی)\nمبلغ به مانده حساب برمیگردد.";
  // The order matters: the receipt is not moved before the user agrees, and a failed move ends
  // here without the message of success.
  if (!confirm(question) || !AppTrash.softDeletePayment(payment)) return;
  refresh();
  alert("واریزی به سطل منتقل شد و مانده حساب بهروز شد.");
}
