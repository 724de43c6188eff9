/*
 * Sets up two forms for paying an invoice; both hand their texts and callbacks to payInvoice,
 * which does the work. The settle form offers a choice between a partial payment and a discount
 * when less than the rest is paid, and remembers the method. The pay form lists the earlier
 * payments below its fields. Both look the invoice up first and refresh the profile through the
 * stored callback.
 */
import { html } from "lit-html";
import { formatDate } from "../../common/jalali.ts";
import { formatNumber, toman } from "../../common/money.ts";
import { isolated } from "../../common/texts.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import { invoicePaidDisc, methodLabel, PAYMENT_METHODS, paymentsOn } from "../../core/ledger/receipts.ts";
import { payInvoice } from "../../sheets/invoice-payment.ts";
import { dot } from "../../ui/dotted.ts";
import { customer, refresh } from "./page.ts";

/** Money against one invoice: the settle form of its detail sheet, and the pay form of its menu. */

/** The settle form offers the method that it was last used with. */
let lastMethod = "cash";

/** `settled` runs once the payment is stored, to close what the form was opened from. */
export function openSettleForm(invoiceId: string, settled?: () => void): void {
  const invoice = findInvoice(invoiceId);
  // An unknown invoice ends this quietly, while the pay form below tells the user.
  if (!invoice) return;
  payInvoice(invoice, {
    sheet: "settleOverlay",
    heading: "تسویه فاکتور",
    info: html`فاکتور <b>${invoice.number ?? ""}</b><br>مانده قابل تسویه: <b>${toman(invoicePaidDisc(invoice).remain)}</b>`,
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
    customerId: customer().id,
    usualNote: `تسویه فاکتور ${invoice.number ?? ""}`,
    idPrefix: "id",
    said: {
      full: "تسویه ثبت شد.",
      partial: "پرداخت جزئی ثبت شد.",
      discount: "تسویه با تخفیف ثبت شد.",
    },
    // The method is remembered until the page is loaded again. The refresh comes before settled,
    // so the profile is redrawn by the time the sheet behind the form is closed.
    stored({ method }) {
      lastMethod = method;
      refresh();
      settled?.();
    },
  });
}

export function openInvoicePayForm(invoiceId: string): void {
  const invoice = findInvoice(invoiceId);
  if (!invoice) {
    alert("فاکتور پیدا نشد");
    return;
  }
  // The first that is filled names the invoice: its number, its title, or its id as the last
  // resort.
  const name = invoice.number || invoice.title || invoice.id;
  payInvoice(invoice, {
    sheet: "invPayOverlay",
    heading: "ثبت / اصلاح پرداخت فاکتور",
    info: `فاکتور ${isolated(String(name))} — مانده: ${grouped(invoicePaidDisc(invoice).remain)} تومان`,
    noteHint: "توضیح (اختیاری)",
    // Passed as a function, so the payments are read when the form asks for them and not when it
    // is set up.
    below: () => earlierPayments(invoice.id),
    customerId: customer().id,
    usualNote: `پرداخت فاکتور ${invoice.number ?? ""}`,
    idPrefix: "p",
    said: { full: "پرداخت ثبت شد.", partial: "پرداخت جزئی ثبت شد.", discount: "پرداخت ثبت شد." },
    stored: refresh,
  });
}

/**
 * Rounds to whole units, so 1249.6 is shown as 1250. The written zero steps in when formatNumber
 * returns an empty text, so that a paid invoice still shows a figure.
 */
const grouped = (amount: number): string => formatNumber(Math.round(amount)) || "۰";

/**
 * An invoice without payments gets a sentence instead of a heading over an empty list.
 */
function earlierPayments(invoiceId: string) {
  const payments = paymentsOn("invoice", invoiceId);
  if (!payments.length) return html`<p class="muted">واریزی قبلی برای این فاکتور نیست.</p>`;
  return html`
    <h3>واریزیهای قبلی</h3>
    ${payments.map(
      ({ amount, method, date }) =>
        html`<p>${formatNumber(amount)} تومان${dot}${methodLabel(method)}${dot}${formatDate(date)}</p>`,
    )}`;
}
