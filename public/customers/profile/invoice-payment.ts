import { html } from "lit-html";
import { todayUtc } from "../../common/jalali.ts";
import { formatNumber, toman } from "../../common/money.ts";
import type { Invoice } from "../../common/records.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import {
  invoicePaidDisc,
  methodLabel,
  PAYMENT_METHODS,
  payerOf,
  paymentsOn,
  savePayment,
  shareOf,
} from "../../core/receipts.ts";
import { type DocumentPayment, openDocumentPayment } from "../../sheets/payment.ts";
import { customer, refresh } from "./page.ts";

/** Money against one invoice: the settle form of its detail sheet, and the pay form of its menu. */

/** The settle form offers the method that it was last used with. */
let lastMethod = "cash";

/** `settled` runs once the payment is stored, to close what the form was opened from. */
export function openSettleForm(invoiceId: string, settled?: () => void): void {
  const invoice = findInvoice(invoiceId);
  if (!invoice) return;
  const { remain } = invoicePaidDisc(invoice);
  openDocumentPayment({
    ...common(remain),
    sheet: "settleOverlay",
    heading: "تسویه فاکتور",
    info: html`فاکتور <b>${invoice.number ?? ""}</b><br>مانده قابل تسویه: <b>${toman(remain)}</b>`,
    amountLabel: "مبلغ را وارد کنید",
    amountHint: "مبلغ (تومان)",
    restQuestion: "مبلغ کمتر از مانده است. کدام؟",
    restChoices: {
      partial: "پرداخت جزئی (منتظر میماند)",
      discount: "مابقی تخفیف داده شد (تسویه با تخفیف)",
    },
    methods: { ...PAYMENT_METHODS, card: "کارت", transfer: "کارت به کارت / واریز" },
    start: { method: lastMethod },
    saveLabel: "ثبت تسویه و واریزی",
    amountMissing: "مبلغ را وارد کنید",
    save(entry) {
      const note = `تسویه فاکتور ${invoice.number ?? ""}`;
      const said = pay(invoice, remain, { ...entry, note }, "id", {
        full: "تسویه ثبت شد.",
        partial: "پرداخت جزئی ثبت شد.",
        discount: "تسویه با تخفیف ثبت شد.",
      });
      if (said === null) return null;
      lastMethod = entry.method;
      settled?.();
      return said;
    },
  });
}

export function openInvoicePayForm(invoiceId: string): void {
  const invoice = findInvoice(invoiceId);
  if (!invoice) {
    alert("فاکتور پیدا نشد");
    return;
  }
  const { remain } = invoicePaidDisc(invoice);
  openDocumentPayment({
    ...common(remain),
    sheet: "invPayOverlay",
    heading: "ثبت / اصلاح پرداخت فاکتور",
    info: `فاکتور ${invoice.number || invoice.title || invoice.id} — مانده: ${grouped(remain)} تومان`,
    amountHint: "مبلغ را وارد کنید",
    restQuestion: "مبلغ کمتر از مانده است:",
    restChoices: { partial: "پرداخت جزئی", discount: "مابقی تخفیف داده شد (تسویه)" },
    noteHint: "توضیح (اختیاری)",
    below: () => earlierPayments(invoice.id),
    saveLabel: "ذخیره",
    amountMissing: "مبلغ معتبر وارد کنید",
    save: (entry) =>
      pay(invoice, remain, { ...entry, note: entry.note || `پرداخت فاکتور ${invoice.number ?? ""}` }, "p", {
        full: "پرداخت ثبت شد.",
        partial: "پرداخت جزئی ثبت شد.",
        discount: "پرداخت ثبت شد.",
      }),
  });
}

const common = (remain: number) => ({ remain, day: todayUtc(), dateLabel: "تاریخ (شمسی)" });

const grouped = (amount: number): string => formatNumber(Math.round(amount)) || "۰";

function pay(
  invoice: Invoice,
  remain: number,
  { amount, rest, date, method, note }: Parameters<DocumentPayment["save"]>[0],
  idPrefix: string,
  said: Record<"full" | "partial" | "discount", string>,
): string | null {
  const share = shareOf("invoice", invoice.id, remain, amount, rest);
  const customerId = payerOf(invoice, customer().id);
  const receipt = { customerId, amount: share.amount, date, method, note, allocations: [share] };
  if (!savePayment(receipt, idPrefix)) return null;
  refresh();
  return said[share.settlement ?? "full"];
}

function earlierPayments(invoiceId: string) {
  const payments = paymentsOn("invoice", invoiceId);
  if (!payments.length) return html`<p class="muted">واریزی قبلی برای این فاکتور نیست.</p>`;
  return html`
    <h3>واریزیهای قبلی</h3>
    ${payments.map(
      ({ amount, method, date }) =>
        html`<p>${formatNumber(amount)} تومان · ${methodLabel(method)} · ${date}</p>`,
    )}`;
}
