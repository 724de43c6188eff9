/*
 * Turns the open classic sheet into an invoice record and takes it to the preview or into the
 * store, or throws the sheet away. Viewing and saving both go through `currentRecord`, which
 * checks the lines and settles the number, and both stop when it answers null. Once a save reports
 * success, the draft is dropped before the page is left for the list. The question about the
 * linked job's amount is handed to `saveRecord` as a function.
 */
import { html } from "lit-html";
import type { Invoice } from "../../common/records.ts";
import { classicRecord, unnamedLine } from "../../core/invoices/classic.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import { nextInvoiceNumber } from "../../core/invoices/numbering.ts";
import { newInvoiceId } from "../../core/invoices/save.ts";
import { loadSettings } from "../../core/invoices/settings.ts";
import type { JobAmountProposal } from "../../core/ledger/accounting.ts";
import { addition, type JobAmountQuestion } from "../../sheets/job-amount.ts";
import { openPreview } from "../../shell/links.ts";
import { dropSheet, keepSheet } from "./classic-draft.ts";
import { latin, onChange, open } from "./classic-sheet.ts";
import { takeMarked } from "./marked-paid.ts";
import { leaveForList } from "./page.ts";
import { saveRecord } from "./save-record.ts";

/** The sheet as a record, over the invoice as it is stored now; null, and the user has been told, with a line amiss. */
function currentRecord(id: string): Invoice | null {
  // The next free number goes into a copy of the form, so a sheet without a number stays without
  // one after a preview.
  const { form } = open;
  const stored = form.editingId ? findInvoice(form.editingId) : null;
  const unnamed = unnamedLine(form, stored);
  if (unnamed) alert(`ردیف ${unnamed} مبلغ دارد ولی شرح ندارد. شرح آن را بنویسید.`);
  else if (!form.items.some((line) => line.name.trim())) alert("حداقل یک آیتم وارد کنید");
  else
    return classicRecord(id, { ...form, number: form.number || nextInvoiceNumber() }, loadSettings(), stored);
  return null;
}

export function doView(): void {
  // The record carries a placeholder id here; for an edit, the real id travels beside it as
  // `editing`. The preview opens only if `keepSheet` succeeds.
  const record = currentRecord("preview");
  if (!record || !keepSheet(open, true)) return;
  const { editingId } = open.form;
  openPreview(editingId ? { ...record, editing: editingId } : record);
}

export function doSave(): void {
  // An edit keeps its id, so it is saved as the same invoice; a new id is made only for a sheet
  // that edits none.
  const record = currentRecord(open.form.editingId ?? newInvoiceId());
  if (!record) return;
  saveRecord(record, classicQuestion, () => {
    // saved: whoever leaves before the answer does not find it as a new one again
    drop();
    takeMarked(record.id);
    leaveForList();
  });
}

export function doCancel(): void {
  if (!confirm("آیا تمام دادهها حذف شود؟")) return;
  drop();
  leaveForList();
}

/** Nothing that still happens on the page may bring the draft back. */
function drop(): void {
  // `changed()` looks up the current reaction at each call, so putting an empty one in place
  // silences handlers that are still bound to the page. This has to come before the draft is
  // dropped.
  onChange(() => {});
  dropSheet(open.stored);
}

/**
 * The texts say toman whatever currency the sheet is in, so the amounts in the proposal have to be
 * in toman.
 */
export function classicQuestion(proposal: JobAmountProposal): JobAmountQuestion {
  const { current, invTotal, amountIfAdd, amountIfReplace, proposed } = proposal;
  const [job, invoice] = [latin(current), latin(invTotal)];
  // When this is empty, the brackets behind the new amount are left out.
  const sum = addition(proposal, latin);
  return {
    proposed,
    title: "اتصال فاکتور به کار",
    about: `مبلغ کار فعلی: ${job} تومان — مبلغ فاکتور: ${invoice} تومان`,
    options: {
      add: [
        "مبلغ فاکتور به کار اضافه شود",
        html`مبلغ جدید کار: <b>${latin(amountIfAdd)} تومان</b>${sum && ` (${sum})`}`,
      ],
      replace: [
        "مبلغ کار دقیقاً برابر این فاکتور شود",
        `مبلغ کار دقیقاً برابر فاکتور: ${latin(amountIfReplace)} تومان`,
      ],
      keep: ["جداگانه در پروفایل حساب شود", "با مبلغ کار قاطی نشود"],
    },
  };
}
