import { converted, TOMAN } from "../../common/currency.ts";
import { readNumber } from "../../common/money.ts";
import { setText } from "../../common/texts.ts";
import { AppDB, type PutOptions } from "../store/db.ts";
import { type BuilderMode, CHOOSER_HIDDEN, rememberBuilder } from "./builder-choice.ts";

/** The one record that shapes every invoice: seller, numbering, print template, tax, rounding, marks. */
export interface InvoiceSettings {
  template: string;
  bizNames?: string[];
  bizNameIdx?: number;
  bizPhones?: string[];
  bizPhoneIdx?: number;
  bizAddresses?: string[];
  bizAddressIdx?: number;
  bizName: string;
  bizPhone: string;
  bizAddress: string;
  autoNum: boolean;
  nextNum: number;
  currency: string;
  currencies?: string[];
  taxEnabled: boolean;
  taxPercent: number;
  roundEnabled: boolean;
  roundAmount: number;
  dueDays: number;
  dueMode: "days" | "date";
  dueJalali?: string;
  footer: string;
  footerEnabled: boolean;
  showPayInfo: boolean;
  payName: string;
  payCard: string;
  payAccount: string;
  payIban: string;
  payInfo: string;
  showSign: boolean;
  signatureData: string;
  signatureSize: number;
  signatureRot: number;
  showStamp: boolean;
  stampData: string;
  stampSize: number;
  stampRot: number;
  builderMode?: "modern" | "nostalgic" | "classic";
  builderChooserHide?: boolean;
  /** Whether a discount on the whole invoice counts; missing on most records, which means yes. */
  discountEnabled?: boolean;
}

export const DEFAULTS: InvoiceSettings = {
  template: "simple",
  bizName: "پلمارو",
  bizPhone: "",
  bizAddress: "",
  autoNum: true,
  nextNum: 1001,
  currency: "تومان",
  taxEnabled: false,
  taxPercent: 0,
  roundEnabled: false,
  roundAmount: 0,
  dueDays: 30,
  dueMode: "days",
  footer: "از همکاری شما سپاسگزاریم",
  footerEnabled: true,
  showPayInfo: true,
  payName: "",
  payCard: "",
  payAccount: "",
  payIban: "",
  payInfo: "",
  showSign: true,
  signatureData: "",
  signatureSize: 48,
  signatureRot: 0,
  showStamp: false,
  stampData: "",
  stampSize: 48,
  stampRot: 0,
};

/** The record as stored, without defaults; empty when there is none. */
export function storedSettings(): Partial<InvoiceSettings> {
  const stored = AppDB.get("invoiceSettings");
  const settings = stored && typeof stored === "object" && !Array.isArray(stored) ? { ...stored } : {};
  const nextNum = AppDB.get(COUNTER);
  return nextNum ? { ...settings, nextNum } : settings;
}

/** There while a workshop's books are on the phone: their numbers are not the user's own. */
const COUNTER = "workshopNextNum";

export function storeSettings(settings: Partial<InvoiceSettings>, options: PutOptions): boolean {
  const counter = AppDB.get(COUNTER);
  if (!counter) return AppDB.put("invoiceSettings", settings, options);
  const { nextNum } = AppDB.get("invoiceSettings") ?? {};
  return AppDB.atomically(
    () =>
      AppDB.put(COUNTER, settings.nextNum || counter, options) &&
      AppDB.put("invoiceSettings", { ...settings, nextNum }, options),
  );
}

/** The settings, complete: what is stored over the defaults. A new object each time. */
export function loadSettings(): InvoiceSettings {
  const settings = { ...DEFAULTS, ...storedSettings() };
  settings.payInfo = resolvePayInfo(settings) || settings.payInfo;
  settings.bizName = selected(settings.bizName, settings.bizNames, settings.bizNameIdx);
  settings.bizPhone = selected(settings.bizPhone, settings.bizPhones, settings.bizPhoneIdx);
  settings.bizAddress = selected(settings.bizAddress, settings.bizAddresses, settings.bizAddressIdx);
  return settings;
}

/** The percent that a new invoice begins with. */
export const usualTax = ({ taxEnabled, taxPercent }: Partial<InvoiceSettings>): number =>
  taxEnabled ? readNumber(taxPercent) : 0;

/** Changes some fields of the stored record and no others. */
export function changeSettings(change: Partial<InvoiceSettings>): boolean {
  return storeSettings({ ...storedSettings(), ...change }, { refused: "" });
}

function selected(single: string, list: string[] | undefined, index = 0): string {
  if (String(single ?? "").trim() || !Array.isArray(list) || !list.length) return single;
  return list[index] || list[0] || "";
}

const text = (...values: unknown[]): string => String(values.find(Boolean) ?? "").trim();

/** What an invoice is rounded by, in its own currency; 0 while rounding is off. */
export function roundingOf(
  { roundEnabled, roundAmount, currency }: Partial<InvoiceSettings>,
  invoiceCurrency = TOMAN,
): number {
  if (!roundEnabled) return 0;
  return Math.max(
    0,
    Math.round(converted(readNumber(roundAmount), currency || invoiceCurrency, invoiceCurrency)),
  );
}

/**
 * The payment details as printed. Those written on the invoice come first, and the settings fill what it lacks; without
 * any it is the ready text of the settings, else one built from their fields, else the invoice's ready text.
 */
export function resolvePayInfo(given: object, invoice?: object): string {
  const from = { ...given, ...writtenPay(invoice) } as Record<string, unknown>;
  const ready = text(from.payInfo, from.paymentInfo, from.paymentText);
  if (ready) return ready;
  const labelled = (label: string, value: string) =>
    value && !value.includes(label) ? `${label}: ${value}` : value;
  const lines = [
    text(from.payName, from.accountName, from.receiverName),
    labelled("کارت", text(from.payCard, from.cardNumber, from.card)),
    labelled("حساب", text(from.payAccount, from.accountNumber, from.account)),
    labelled("شبا", text(from.payIban, from.iban, from.shaba)),
  ].filter(Boolean);
  if (!lines.length && Array.isArray(from.paymentLines)) {
    lines.push(...from.paymentLines.map((line) => text(line)).filter(Boolean));
  }
  if (lines.length || !invoice) return lines.join("\n");
  const own = invoice as Record<string, unknown>;
  return text(own.payInfo, own.paymentInfo);
}

/** The payment fields of an invoice, which leave no place for a ready text; null when all are empty. */
function writtenPay(invoice: object = {}): object | null {
  const { payName, payCard, payAccount, payIban } = invoice as Partial<InvoiceSettings>;
  const written = Object.entries({ payName, payCard, payAccount, payIban }).filter(([, value]) =>
    text(value),
  );
  return written.length
    ? { payInfo: "", paymentInfo: "", paymentText: "", ...Object.fromEntries(written) }
    : null;
}

/** Keeps the choice of a builder. A full store is not reported: the builder opens all the same. */
export function preferBuilder(mode: BuilderMode): void {
  rememberBuilder(mode);
  changeSettings({ builderMode: mode });
}

export function hideChooser(hidden: boolean): void {
  if (hidden) setText(CHOOSER_HIDDEN, "1");
  else AppDB.remove(CHOOSER_HIDDEN);
  changeSettings({ builderChooserHide: hidden });
}
