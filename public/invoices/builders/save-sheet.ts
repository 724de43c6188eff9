import { render as draw, html } from "lit-html";
import { faDigits } from "../../common/money.ts";
import type { Invoice } from "../../common/records.ts";
import { closeSheet, openSheet } from "../../common/sheets.ts";
import type { JobAmountProposal, LinkChoice } from "../../core/accounting.ts";
import { isShipped, openPage } from "../../shell/pages.ts";
import { askJobAmount } from "../job-amount-sheet.ts";
import { jobQuestion, newInvoiceId, saveInvoice as store } from "../save.ts";
import { dropDraft } from "./draft.ts";
import { currentRecord, page } from "./page.ts";

/** Saving: the menu, and the question how the invoice bears on its job's amount. */

export function openSaveMenu(): void {
  const element = document.getElementById("saveSheet")!;
  const close = () => closeSheet(element);
  draw(
    html`
      <div class="sheet" role="dialog" aria-label="فاکتور">
        <div class="sheet-top"><h2>فاکتور</h2></div>
        <div class="sheet-body stack">
          <button
            class="btn-primary"
            type="button"
            @click=${() => {
              close();
              saveInvoice();
            }}
          >ذخیره و بازگشت به لیست</button>
          <button class="btn-neutral" type="button" @click=${close}>لغو</button>
        </div>
      </div>`,
    element,
  );
  openSheet(element);
}

export const hasLines = (): boolean => {
  if (!page.form.items.length) alert("حداقل یک آیتم لازم است");
  return page.form.items.length > 0;
};

export function saveInvoice(): void {
  if (!hasLines()) return;
  const record = currentRecord(page.id ?? newInvoiceId());
  const question = jobQuestion(record);
  if (question) openJobRaiseSheet(record, question);
  else finish(record);
}

/** Everything is stored in one step, after the answer: however the question ends, there is one invoice. */
function finish(record: Invoice, choice?: LinkChoice): void {
  if (!store(record, choice)) return;
  dropDraft(page);
  leaveForList();
}

export const leaveForList = (): void => openPage(isShipped("invoices_list") ? "invoices_list" : "app");

function openJobRaiseSheet(record: Invoice, proposal: JobAmountProposal): void {
  const job = faDigits(proposal.current);
  const invoice = faDigits(proposal.invTotal);
  askJobAmount(
    {
      title: "نحوه اعمال مبلغ فاکتور روی کار",
      about: html`مبلغ فعلی کار: <b>${job} تومان</b><br>مبلغ این فاکتور: <b>${invoice} تومان</b>`,
      options: {
        add: [
          "اضافه به مبلغ کار",
          html`مبلغ جدید کار: <b>${faDigits(proposal.amountIfAdd)} تومان</b><br><small>کار ${job} + فاکتور ${invoice}</small>`,
        ],
        replace: ["جایگزین مبلغ کار", html`مبلغ کار دقیقاً ${faDigits(proposal.amountIfReplace)} تومان شود`],
        keep: ["ثبت جداگانه در حساب مشتری", html`مانده مشتری = کار (${job}) + فاکتور (${invoice}) جداگانه`],
      },
    },
    (choice) => finish(record, choice),
  );
}
