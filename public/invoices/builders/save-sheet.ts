import { render as draw, html } from "lit-html";
import type { Invoice } from "../../common/records.ts";
import { jobQuestion, newInvoiceId, saveInvoice as store } from "../../core/invoices/save.ts";
import type { LinkChoice } from "../../core/ledger/accounting.ts";
import { askJobAmount, jobAmountQuestion } from "../../sheets/job-amount.ts";
import { byId } from "../../ui/dom.ts";
import { sheetFrame } from "../../ui/panel.ts";
import { closeSheet, openSheet } from "../../ui/sheets.ts";
import { dropDraft } from "./draft.ts";
import { currentRecord, hasLines, leaveForList, page } from "./page.ts";

/** Saving: the menu, and the question how the invoice bears on its job's amount. */

export function openSaveMenu(): void {
  const element = byId("saveSheet");
  const close = () => closeSheet(element);
  const save = () => {
    close();
    saveInvoice();
  };
  const body = html`<div class="stack">
    <button class="btn-primary" type="button" @click=${save}>ذخیره و بازگشت به لیست</button>
    <button class="btn-neutral" type="button" @click=${close}>لغو</button>
  </div>`;
  draw(sheetFrame({ title: "فاکتور", body }), element);
  openSheet(element);
}

function saveInvoice(): void {
  if (!hasLines()) return;
  const record = currentRecord(page.id ?? newInvoiceId());
  const question = jobQuestion(record);
  if (question) askJobAmount(jobAmountQuestion(question), (choice) => finish(record, choice));
  else finish(record);
}

/** Everything is stored in one step, after the answer: however the question ends, there is one invoice. */
function finish(record: Invoice, choice?: LinkChoice): void {
  if (!store(record, choice)) return;
  dropDraft(page);
  leaveForList();
}
