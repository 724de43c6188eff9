/*
 * Stores a previewed invoice under the id being edited or a new one. The draft is dropped and
 * `saved` called only from saveRecord's callback, so an invoice that was not stored keeps its
 * draft.
 */
import type { Invoice } from "../../common/records.ts";
import { isClassic } from "../../core/invoices/invoice.ts";
import { newInvoiceId } from "../../core/invoices/save.ts";
import { jobAmountQuestion } from "../../sheets/job-amount.ts";
import type { Preview } from "../../shell/links.ts";
import { dropSheet } from "./classic-draft.ts";
import { classicQuestion } from "./classic-save.ts";
import { dropDraft } from "./draft.ts";
import { takeMarked } from "./marked-paid.ts";
import { saveRecord } from "./save-record.ts";

/** Saves what a builder shows as a preview, as that builder would have; `saved` gets its id. */
export function savePreview({ editing, ...shown }: Preview, saved: (id: string) => void): void {
  const record: Invoice = { ...shown, id: editing ?? newInvoiceId() };
  // The question and the way to drop the draft belong to the same builder, so they are chosen as a
  // pair.
  const [words, drop] = isClassic(record) ? [classicQuestion, dropSheet] : [jobAmountQuestion, dropDraft];
  saveRecord(record, words, () => {
    drop(editing ? { id: editing } : null);
    if (isClassic(record)) takeMarked(record.id);
    saved(record.id);
  });
}
