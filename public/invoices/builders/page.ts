import { faDigits } from "../../common/money.ts";
import type { Invoice } from "../../common/records.ts";
import {
  findInvoice,
  formTotals,
  type InvoiceForm,
  invoiceRecord,
  type Totals,
} from "../../core/invoices/invoice.ts";
import { type InvoiceSettings, loadSettings } from "../../core/invoices/settings.ts";
import { openPage } from "../../shell/links.ts";
import type { OpenInvoice } from "./draft.ts";

/** The one invoice on the page of the modern builder, shared by its sheets. */
export const page: OpenInvoice & { settings: InvoiceSettings } = {
  form: {} as InvoiceForm,
  stored: null,
  id: null,
  settings: loadSettings(),
};

/** The record of the page as it would be saved now, over the invoice as it is stored now. */
export function currentRecord(id: string): Invoice {
  page.stored = page.id ? findInvoice(page.id) : null;
  const record = invoiceRecord(id, page.form, page.settings, page.stored);
  record.number ||= page.settings.nextNum;
  return record;
}

/** An amount of this invoice, in its own currency. */
export const rial = (amount: number): string => `${faDigits(amount)} ${page.form.currency}`;

export interface Calculated extends Totals {
  /** What stands in the row "جمع کل": before the rounding deduction. */
  beforeCut: number;
}

export function calc(): Calculated {
  const totals = formTotals(page.form, page.settings, page.stored);
  return { ...totals, beforeCut: totals.total + totals.roundCut };
}

export const hasLines = (): boolean => {
  if (!page.form.items.length) alert("حداقل یک آیتم لازم است");
  return page.form.items.length > 0;
};

/** Leaves a saved or cancelled invoice. A late tap or redraw must not save it again or bring its draft back. */
export function leaveForList(): void {
  onRender(() => {});
  window.addEventListener("click", (event) => event.stopImmediatePropagation(), true);
  openPage("invoices_list");
}

let redraw = () => {};

/** Every change of the invoice ends here: it is shown and its draft kept. */
export const render = (): void => redraw();
export function onRender(draw: () => void): void {
  redraw = draw;
}
