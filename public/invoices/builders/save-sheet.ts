import { html } from "lit-html";
import type { Invoice } from "../../common/records.ts";
import { jobQuestion, newInvoiceId, saveInvoice as store } from "../../core/invoices/save.ts";
import type { LinkChoice } from "../../core/ledger/accounting.ts";
import { askJobAmount, jobAmountQuestion } from "../../sheets/job-amount.ts";
import { cancelButton, listSheet, saveButton } from "../../ui/drawn-sheet.ts";
import { dropDraft } from "./draft.ts";
import { currentRecord, hasLines, leaveForList, page } from "./page.ts";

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
  if (!hasLines()) return;
  const record = currentRecord(page.id ?? newInvoiceId());
  const question = jobQuestion(record);
  if (!question) {
    finish(record);
    return;
  }
  askJobAmount(jobAmountQuestion(question), (choice, left) => {
    // a job that holds the invoice already goes on holding it, at its new total
    finish(record, left && question.alreadyInJobAmount ? undefined : choice);
  });
}

/** Everything is stored in one step, after the answer: however the question ends, there is one invoice. */
function finish(record: Invoice, choice?: LinkChoice): void {
  if (!store(record, choice)) return;
  dropDraft(page);
  leaveForList();
}
