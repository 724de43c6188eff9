/*
 * Opens the right dialogue for money on an invoice: a payment while something is still owed, a
 * correction of a recorded payment once nothing is. What is owed is worked out afresh at each
 * call. The caller's `changed` runs only after something was stored.
 */
import { readMoney, toman } from "../../common/money.ts";
import { isolated } from "../../common/texts.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import { editPayment, invoicePaidDisc, partsOnInvoice, paymentsOn } from "../../core/ledger/receipts.ts";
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
  // An invoice worth nothing also comes here without ever having been paid; `correctPayment` then
  // finds no payment and says so.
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
  const { here, elsewhere, tip } = partsOnInvoice(payment, invoiceId);
  // One payment may cover several things, and only this invoice's share is edited. Of 500 with 200
  // elsewhere, `own` is 300; with 250 here and a tip of 20, the credit is 30.
  const own = payment.amount - elsewhere;
  const credit = payment.customerId ? own - here - tip : 0;
  const question = [
    elsewhere ? "مبلغ جدید برای این فاکتور (تومان)" : "مبلغ جدید (تومان)",
    elsewhere &&
      `کل واریزی ${toman(payment.amount)} بوده و ${toman(elsewhere)} آن برای فاکتورها و کارهای دیگر ثبت شده که میماند.`,
    tip > 0 && `${toman(tip)} از این مبلغ انعام است.`,
    credit > 0 && `${toman(credit)} از این مبلغ بستانکاری مشتری است.`,
  ];
  const typed = prompt(question.filter(Boolean).join("\n"), String(own));
  if (typed === null) return;
  const amount = readMoney(typed);
  if (amount <= 0) {
    alert("مبلغ نامعتبر");
    return;
  }
  const { date, method, note } = payment;
  // The part recorded elsewhere is added back, since the payment is stored as a whole: typing 350
  // in that example stores 550.
  const change = { amount: amount + elsewhere, date, method, note };
  // When the edit is not accepted, neither `changed` nor the success message follows.
  if (!editPayment(payment.id, change, { type: "invoice", refId: invoiceId })) return;
  changed();
  alert("پرداخت ویرایش شد.");
}
