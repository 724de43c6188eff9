import { formatNumber, readNumber } from "../../common/money.ts";
import { type ClassicForm, classicTotals } from "../../core/invoices/classic.ts";
import type { Totals } from "../../core/invoices/invoice.ts";
import { taxPercentOf } from "../../core/invoices/invoice.ts";
import { loadSettings } from "../../core/invoices/settings.ts";
import type { OpenSheet } from "./classic-draft.ts";

/** The one invoice on the page of the classic builder. */
export const open: OpenSheet = { form: {} as ClassicForm, stored: null };

let react = () => {};
/** Every change of the sheet ends here: it is shown and its draft kept. */
export const changed = (): void => react();
export function onChange(reaction: () => void): void {
  react = reaction;
}

/** An amount as this builder shows it. */
export const latin = (amount: number): string => formatNumber(Math.round(amount)) || "0";
export const money = (amount: number): string => `${latin(amount)} ${open.form.currency}`;

export interface SheetTotals extends Totals {
  taxPercent: number;
}

export function totals(): SheetTotals {
  const settings = loadSettings();
  const { form, stored } = open;
  const taxPercent = stored ? taxPercentOf(stored) : readNumber(settings.taxPercent);
  return { ...classicTotals(form, settings, stored), taxPercent };
}

/** Marks what stands in a field, so that typing replaces it. */
export const selectAll = ({ target }: Event): void => (target as HTMLInputElement).select();
