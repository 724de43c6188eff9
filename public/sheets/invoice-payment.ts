import { isRealCustomer } from "../common/ids.ts";
import { todayUtc } from "../common/jalali.ts";
import { toman } from "../common/money.ts";
import type { Invoice } from "../common/records.ts";
import { findInvoice } from "../core/invoices/invoice.ts";
import { invoicePaidDisc, payerOf, savePayment } from "../core/ledger/receipts.ts";
import { shareOf } from "../core/ledger/share-out.ts";
import { type DocumentPayment, openDocumentPayment, type PaymentEntry } from "./payment.ts";

/** Taking money against one invoice, wherever it is shown, with the words of that place. */
export interface InvoicePayment extends Partial<Omit<DocumentPayment, "remain" | "save">> {
  sheet: string;
  heading: string;
  /** Whose account takes a payment of an invoice that names nobody. */
  customerId?: string;
  /** The note of a payment that the user wrote none for. */
  usualNote: string;
  /** How the id of a stored payment begins. */
  idPrefix: string;
  said: Record<"full" | "partial" | "discount", string>;
  stored(entry: PaymentEntry): void;
}

export function payInvoice(invoice: Invoice, place: InvoicePayment): void {
  const { customerId, usualNote, idPrefix, said, stored, ...words } = place;
  const { remain } = invoicePaidDisc(invoice);
  openDocumentPayment({
    amountHint: "مبلغ را وارد کنید",
    restQuestion: "مبلغ کمتر از مانده است:",
    restChoices: { partial: "پرداخت جزئی", discount: "مابقی تخفیف داده شد (تسویه)" },
    day: todayUtc(),
    dateLabel: "تاریخ (شمسی)",
    saveLabel: "ذخیره",
    amountMissing: "مبلغ معتبر وارد کنید",
    ...words,
    remain,
    save(entry) {
      // deleted on another page, or by a colleague, while the form was open
      if (!findInvoice(invoice.id)) {
        alert("فاکتور پیدا نشد");
        return null;
      }
      const share = shareOf("invoice", invoice.id, remain, entry.amount, entry.rest);
      const { date, method } = entry;
      const payer = payerOf(invoice, customerId);
      // without a customer there is no account for what is beyond the invoice
      const amount = isRealCustomer(payer) ? entry.amount : share.amount;
      const receipt = {
        customerId: payer,
        amount,
        forDocument: true as const,
        date,
        method,
        note: entry.note || usualNote,
        allocations: [share],
      };
      if (!savePayment(receipt, idPrefix)) return null;
      stored(entry);
      const beyond =
        amount > share.amount
          ? "\nمازاد بهعنوان بستانکاری لحاظ شد."
          : entry.amount > amount
            ? `\nفاکتور مشتری ندارد؛ فقط باقیمانده آن (${toman(amount)}) ثبت شد.`
            : "";
      return said[share.settlement ?? "full"] + beyond;
    },
  });
}
