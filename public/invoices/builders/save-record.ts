import { isRealCustomer } from "../../common/ids.ts";
import { todayUtc } from "../../common/jalali.ts";
import { readMoney, toman } from "../../common/money.ts";
import type { Invoice } from "../../common/records.ts";
import { findInvoice, isClassic } from "../../core/invoices/invoice.ts";
import { jobQuestion, saveInvoice } from "../../core/invoices/save.ts";
import type { JobAmountProposal, LinkChoice } from "../../core/ledger/accounting.ts";
import { shareOf } from "../../core/ledger/share-out.ts";
import { invoicePaidDisc, savePayment } from "../../core/receipts.ts";
import { askJobAmount, type JobAmountQuestion } from "../../sheets/job-amount.ts";

/**
 * Stores an invoice of either builder, after the question how it bears on its job's amount. Everything is stored in one
 * step, after the answer: however the question ends, there is one invoice.
 */
export function saveRecord(
  record: Invoice,
  words: (proposal: JobAmountProposal) => JobAmountQuestion,
  dropDraft: () => void,
  leave: () => void,
): void {
  const finish = (choice?: LinkChoice) => {
    if (!saveInvoice(record, choice)) return;
    dropDraft();
    if (isClassic(record)) takeMarked(record.id);
    leave();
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

/**
 * The classic sheet marks an invoice as paid, whole or in part. On a customer's account that takes a payment: without
 * one the invoice stays open.
 */
function takeMarked(id: string): void {
  const invoice = findInvoice(id);
  if (!invoice || !isRealCustomer(invoice.customerId)) return;
  const { payStatus, customerId, number } = invoice;
  const { paid, remain } = invoicePaidDisc(invoice);
  if (!remain || !(payStatus === "paid" || (payStatus === "partial" && !paid))) return;
  const amount = payStatus === "paid" ? askWhole(remain) : askPart(remain);
  if (amount <= 0) return;
  savePayment({
    customerId,
    amount,
    date: todayUtc(),
    method: "cash",
    note: `پرداخت فاکتور #${number ?? ""}`,
    allocations: [shareOf("invoice", id, remain, amount)],
  });
}

const askWhole = (remain: number): number =>
  confirm(
    `فاکتور ذخیره شد و وضعیت آن «تسویه شده» است.\n${toman(remain)} از مشتری دریافت شده؟\n\nبا «لغو» این مبلغ در حساب مشتری باز میماند.`,
  )
    ? remain
    : 0;

const askPart = (remain: number): number =>
  readMoney(
    prompt(
      `فاکتور ذخیره شد و وضعیت آن «پرداخت جزئی» است.\nچه مبلغی از ${toman(remain)} دریافت شده؟ (تومان)`,
      "",
    ),
  );
