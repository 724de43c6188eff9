import type { Invoice } from "../../common/records.ts";
import { jobQuestion, saveInvoice } from "../../core/invoices/save.ts";
import type { JobAmountProposal, LinkChoice } from "../../core/ledger/accounting.ts";
import { askJobAmount, type JobAmountQuestion } from "../../sheets/job-amount.ts";
import { tellingMoneyLeft } from "../../sheets/money-left.ts";

/**
 * Stores an invoice of either builder, after the question how it bears on its job's amount. Everything is stored in one
 * step, after the answer: however the question ends, there is one invoice.
 */
export function saveRecord(
  record: Invoice,
  words: (proposal: JobAmountProposal) => JobAmountQuestion,
  saved: () => void,
): void {
  const finish = (choice?: LinkChoice) => {
    if (tellingMoneyLeft("invoice", record.id, () => saveInvoice(record, choice))) saved();
  };
  const question = jobQuestion(record);
  if (!question) {
    finish();
    return;
  }
  askJobAmount(words(question), (choice, left) => {
    // a job that holds the invoice already goes on holding it, at its new total
    finish(left && question.alreadyInJobAmount ? undefined : choice);
  });
}
