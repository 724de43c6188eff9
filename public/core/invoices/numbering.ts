import { latinDigits } from "../../common/money.ts";
import type { Invoice } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";
import { type InvoiceSettings, loadSettings } from "./settings.ts";

/** The whole number that an invoice's number begins with; 0 for none. Numbers are typed with any digits. */
export const leadingNumber = ({ number }: Pick<Invoice, "number">): number =>
  Number.parseInt(latinDigits(String(number ?? "")), 10) || 0;

const FIRST = 1001;

/** The number that follows all stored ones, and with automatic numbering the counter as well. */
export function nextInvoiceNumber({ autoNum, nextNum }: Partial<InvoiceSettings> = loadSettings()): string {
  const counter = autoNum === false ? 0 : Number(nextNum) || 0;
  const after = AppDB.list("savedInvoices").reduce(
    (most, invoice) => Math.max(most, leadingNumber(invoice) + 1),
    FIRST,
  );
  return String(Math.max(after, counter));
}

/** The settings with a counter that no stored invoice has used yet: it may have been set back, or an import brought more. */
export function withFreeNumber(settings: InvoiceSettings = loadSettings()): InvoiceSettings {
  const taken = new Set(AppDB.list("savedInvoices").map(leadingNumber));
  let nextNum = Number(settings.nextNum) || FIRST;
  while (taken.has(nextNum)) nextNum++;
  return { ...settings, nextNum };
}
