import { editableSettings, saveSettings } from "../../core/invoices/edit-settings.ts";
import type { InvoiceSettings } from "../../core/invoices/settings.ts";

/** The record that the screen edits. It is read anew for every change and stored at once, so that nothing waits. */

/** The user has taken out the last name; the invoices then print the usual one. */
let noNames = false;

export const current = (): InvoiceSettings =>
  noNames ? { ...editableSettings(), bizNames: [] } : editableSettings();

/**
 * Stores some fields and shows them; false when the store refused. The user has been told that, unless a value is still
 * `moving` under his finger.
 */
export function change(fields: Partial<InvoiceSettings>, moving = false): boolean {
  const stored = saveSettings({ ...current(), ...fields }, moving ? { refused: "" } : {});
  if (stored && fields.bizNames) noNames = !fields.bizNames.length;
  redraw();
  return stored;
}

let draw = () => {};
export const redraw = (): void => draw();
export function onRedraw(drawn: () => void): void {
  draw = drawn;
}
