/*
 * Offers the save menu and stores the form's invoice through saveRecord. Only after that has
 * succeeded is the draft dropped and the builder left for the list.
 */
import { html } from "lit-html";
import { newInvoiceId } from "../../core/invoices/save.ts";
import { jobAmountQuestion } from "../../sheets/job-amount.ts";
import { cancelButton, listSheet, saveButton } from "../../ui/drawn-sheet.ts";
import { dropDraft } from "./draft.ts";
import { currentRecord, hasLines, leaveForList, page } from "./page.ts";
import { saveRecord } from "./save-record.ts";

/** Saving: the menu, and the question how the invoice bears on its job's amount. */

export const openSaveMenu = (): void => menu.open();

const menu = listSheet("saveSheet", () => {
  const save = () => {
    menu.close();
    saveInvoice();
  };
  return {
    title: "فاکتور",
    body: html`<div class="stack">${saveButton("ذخیره و بازگشت به لیست", save)} ${cancelButton("لغو")}</div>`,
  };
});

function saveInvoice(): void {
  // Without lines nothing is stored, and the user stays in the builder with the menu closed.
  if (!hasLines()) return;
  // An invoice that has an id keeps it; a new id is made only at this point.
  saveRecord(currentRecord(page.id ?? newInvoiceId()), jobAmountQuestion, () => {
    dropDraft(page.stored);
    leaveForList();
  });
}
