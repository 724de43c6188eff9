import { copyText } from "../../common/clipboard.ts";
import { currencyOf } from "../../common/currency.ts";
import { faDigits, readNumber } from "../../common/money.ts";
import type { Invoice } from "../../common/records.ts";
import { UNTITLED } from "../../core/invoices/invoice.ts";
import { printedDate } from "./facts.ts";
import { DASH } from "./pieces.ts";

/** The name of an invoice outside the application: of its print job, its message and its picture. */
export function exportTitle({ number, title }: Invoice): string {
  if (number) return `فاکتور #${number}`;
  return title && title !== UNTITLED ? title : "فاکتور";
}

/** It names the unit and the day that stand on the paper. */
export function shareText(invoice: Invoice): string {
  const { customerName, total } = invoice;
  const date = printedDate(invoice);
  const lines = [
    exportTitle(invoice),
    customerName && `طرف حساب: ${customerName}`,
    total != null && `مبلغ: ${faDigits(readNumber(total))} ${currencyOf(invoice)}`,
    date !== DASH && `تاریخ: ${date}`,
  ];
  return `${lines.filter(Boolean).join("\n")}\n\n— پلمارو`;
}

export async function shareInvoiceText(invoice: Invoice): Promise<void> {
  const text = shareText(invoice);
  try {
    if (navigator.share) return await navigator.share({ title: exportTitle(invoice), text });
  } catch {
    return; // the user thought better of it
  }
  alert((await copyText(text)) ? "متن فاکتور در کلیپبورد کپی شد" : text);
}
