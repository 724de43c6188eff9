import { todayUtc } from "../../common/jalali.ts";
import { readNumber, TOLERANCE, toman } from "../../common/money.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import {
  editPayment,
  invoicePaidDisc,
  payerOf,
  paymentsOn,
  savePayment,
  shareOf,
  tipOf,
} from "../../core/receipts.ts";
import { openDocumentPayment } from "../../sheets/payment.ts";

/** Taking money against one invoice, from the invoice itself and from the list of invoices. */

/** With nothing left to pay, what was paid is corrected instead. `changed` runs after either. */
export function payInvoice(id: string, party: string, changed: () => void): void {
  const invoice = findInvoice(id);
  if (!invoice) return;
  const { remain } = invoicePaidDisc(invoice);
  if (remain <= TOLERANCE) {
    correctPayment(id, changed);
    return;
  }
  openDocumentPayment({
    sheet: "payOverlay",
    heading: "ثبت پرداخت فاکتور",
    info: `${party} — مانده فاکتور: ${toman(remain)}`,
    remain,
    amountHint: "مبلغ را وارد کنید",
    restQuestion: "مبلغ کمتر از مانده است:",
    restChoices: { partial: "پرداخت جزئی", discount: "مابقی تخفیف داده شد (تسویه)" },
    day: todayUtc(),
    dateLabel: "تاریخ (شمسی)",
    years: [5, 5],
    noteHint: "توضیح (اختیاری)",
    saveLabel: "ذخیره",
    amountMissing: "مبلغ معتبر وارد کنید",
    save({ amount, rest, date, method, note }) {
      const share = shareOf("invoice", id, remain, amount, rest);
      const receipt = {
        customerId: payerOf(invoice),
        amount: share.amount,
        date,
        method,
        note: note || `پرداخت فاکتور #${invoice.number ?? ""}`,
        allocations: [share],
      };
      if (!savePayment(receipt, "p")) return null;
      changed();
      return share.settlement === "partial" ? "پرداخت جزئی ثبت شد." : "تسویه ثبت شد.";
    },
  });
}

function correctPayment(invoiceId: string, changed: () => void): void {
  const [payment] = paymentsOn("invoice", invoiceId);
  if (!payment) {
    alert("پرداختی ثبت نشده. در صورت نیاز از پروفایل مشتری واریزی ثبت کن.");
    return;
  }
  const typed = prompt("مبلغ جدید (تومان)", String(readNumber(payment.amount)));
  if (typed === null) return;
  const amount = readNumber(typed);
  if (amount <= 0 || amount < tipOf(payment)) {
    alert("مبلغ نامعتبر");
    return;
  }
  const { date, method, note } = payment;
  if (!editPayment(payment.id, { amount, date, method, note })) return;
  changed();
  alert("پرداخت ویرایش شد.");
}
