import { getText } from "../../common/texts.ts";
import type { PutOptions } from "../store/db.ts";
import { DEFAULTS, type InvoiceSettings, resolvePayInfo, storedSettings, storeSettings } from "./settings.ts";

/**
 * The settings as a screen edits them: complete, with the lists that older records lack made out of their single
 * fields; and back into the store, with the single fields and the payment text that the invoices print.
 */

const CURRENCIES = ["تومان", "ریال"];

export function editableSettings(stored = storedSettings()): InvoiceSettings {
  const settings: InvoiceSettings = { ...DEFAULTS, ...stored };
  const listed = (list: unknown): list is string[] => Array.isArray(list);
  const only = (value: string) => (value ? [value] : []);

  if (!listed(stored.bizNames) || !stored.bizNames.length) {
    Object.assign(settings, { bizNames: [settings.bizName || DEFAULTS.bizName], bizNameIdx: 0 });
  }
  if (!listed(stored.bizPhones)) {
    Object.assign(settings, { bizPhones: only(settings.bizPhone), bizPhoneIdx: 0 });
  }
  if (!listed(stored.bizAddresses)) {
    Object.assign(settings, { bizAddresses: only(settings.bizAddress), bizAddressIdx: 0 });
  }
  settings.footerEnabled = stored.footerEnabled ?? !!settings.footer;
  settings.roundEnabled = stored.roundEnabled ?? !!settings.roundAmount;
  settings.builderMode =
    stored.builderMode || (getText("invoiceBuilderMode") as InvoiceSettings["builderMode"]) || "modern";
  settings.builderChooserHide = stored.builderChooserHide ?? getText("invoiceBuilderChooserHide") === "1";

  const currencies = listed(stored.currencies) ? stored.currencies : CURRENCIES;
  const known = !settings.currency || currencies.includes(settings.currency);
  settings.currencies = known ? [...currencies] : [...currencies, settings.currency];
  if (!settings.payName && !settings.payCard && !settings.payIban) {
    Object.assign(settings, readPayInfo(settings.payInfo));
  }
  return settings;
}

/** The fields behind an older payment text of up to three lines. */
function readPayInfo(text: string): Partial<InvoiceSettings> {
  const [first = "", second = "", third = ""] = String(text ?? "")
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);
  const hasIr = (line: string) => /ir/i.test(line);
  const isIban = (line: string) => hasIr(line) || /\d{10}/.test(line);
  const found: Partial<InvoiceSettings> = {};
  if (first) found[isIban(first) ? "payIban" : "payName"] = first;
  if (/^\d{12,}$/.test(second.replace(/\s/g, ""))) found.payCard = second;
  else if (hasIr(second)) found.payIban = second;
  if (third) found[isIban(third) ? "payIban" : "payName"] ||= third;
  return found;
}

/** Stores the edited settings whole; false when the store refuses, which the options may leave unsaid. */
export function saveSettings(settings: InvoiceSettings, options: PutOptions = {}): boolean {
  const chosen = (list: string[] = [], index = 0, fallback = "") => list[index] || list[0] || fallback;
  settings.bizName = chosen(settings.bizNames, settings.bizNameIdx, DEFAULTS.bizName);
  settings.bizPhone = chosen(settings.bizPhones, settings.bizPhoneIdx);
  settings.bizAddress = chosen(settings.bizAddresses, settings.bizAddressIdx);
  const { payName, payCard, payAccount, payIban } = settings;
  const iban = String(payIban ?? "").trim();
  const payInfo = resolvePayInfo({
    payName,
    payCard,
    payAccount,
    payIban: iban.startsWith("IR") ? "" : iban,
  });
  settings.payInfo = [payInfo, iban.startsWith("IR") ? iban : ""].filter(Boolean).join("\n");
  return storeSettings(settings, options);
}
