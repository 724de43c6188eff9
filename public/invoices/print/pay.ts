import { readMoney, toman } from "../../common/money.ts";
import { isolated } from "../../common/texts.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import { editPayment, invoicePaidDisc, paymentsOn } from "../../core/receipts.ts";
import { payInvoice } from "../../sheets/invoice-payment.ts";

/** Taking money against one invoice, from the invoice itself and from the list of invoices. */

/**
 * With nothing left to pay, what was paid is corrected instead. `changed` runs after either. `party` is named where the
 * invoice itself is not in sight.
 */
export function payOrCorrect(id: string, party: string | null, changed: () => void): void {
  const invoice = findInvoice(id);
  if (!invoice) return;
  const { remain } = invoicePaidDisc(invoice);
  if (remain <= 0) {
    correctPayment(id, changed);
    return;
  }
  payInvoice(invoice, {
    sheet: "payOverlay",
    heading: "ثبت پرداخت فاکتور",
    info:
      party === null
        ? `مانده قابل پرداخت: ${toman(remain)}`
        : `${isolated(party)} — مانده فاکتور: ${toman(remain)}`,
    amountMissing: party === null ? "مبلغ را وارد کنید" : "مبلغ معتبر وارد کنید",
    noteHint: "توضیح (اختیاری)",
    usualNote: `پرداخت فاکتور #${invoice.number ?? ""}`,
    idPrefix: "p",
    said: { full: "تسویه ثبت شد.", partial: "پرداخت جزئی ثبت شد.", discount: "تسویه ثبت شد." },
    stored: changed,
  });
}

function correctPayment(invoiceId: string, changed: () => void): void {
  const [payment] = paymentsOn("invoice", invoiceId);
  if (!payment) {
    alert("پرداختی ثبت نشده. در صورت نیاز از پروفایل مشتری واریزی ثبت کن.");
    return;
  }
  const typed = prompt("مبلغ جدید (تومان)", String(payment.amount));
  if (typed === null) return;
  const amount = readMoney(typed);
  if (amount <= 0) {
    alert("مبلغ نامعتبر");
    return;
  }
  const { date, method, note } = payment;
  if (!editPayment(payment.id, { amount, date, method, note })) return;
  changed();
  alert("پرداخت ویرایش شد.");
}
