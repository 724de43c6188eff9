import { html } from "lit-html";
import { faDigits, toman } from "../common/money.ts";
import type { Invoice, Job } from "../common/records.ts";
import {
  Accounting,
  type DocumentType,
  type JobAmountProposal,
  type LinkChoice,
} from "../core/ledger/accounting.ts";
import { cancelButton, formSheet, saveButton } from "../ui/drawn-sheet.ts";
import { radioField } from "../ui/fields.ts";

/** The question how an invoice bears on its job's amount. */

export interface JobAmountQuestion {
  title: string;
  /** The answer that is ticked when it opens. */
  proposed?: LinkChoice;
  about: unknown;
  /** What each answer is called and what it does. */
  options: Record<LinkChoice, [heading: string, text: unknown]>;
}

/** The question as most screens put it. */
export function jobAmountQuestion(proposal: JobAmountProposal) {
  const { current, invTotal, amountIfAdd, amountIfReplace, amountIfKeep, proposed } = proposal;
  const [job, invoice] = [faDigits(current), faDigits(invTotal)];
  return {
    title: "نحوه اعمال مبلغ فاکتور روی کار",
    proposed,
    about: html`مبلغ فعلی کار: <b>${job} تومان</b><br>مبلغ این فاکتور: <b>${invoice} تومان</b>`,
    options: {
      add: [
        "اضافه به مبلغ کار",
        html`مبلغ جدید کار: <b>${faDigits(amountIfAdd)} تومان</b><br><small>${addition(proposal, faDigits)}</small>`,
      ],
      replace: ["جایگزین مبلغ کار", html`مبلغ کار دقیقاً ${faDigits(amountIfReplace)} تومان شود`],
      keep: [
        "ثبت جداگانه در حساب مشتری",
        html`مانده مشتری = کار (${faDigits(amountIfKeep)}) + فاکتور (${invoice}) جداگانه`,
      ],
    },
  } satisfies JobAmountQuestion;
}

/**
 * What the amount would be made of. A job that was priced below its invoices has nothing of its own to add to: there the
 * amount says it all.
 */
export function addition({ amountIfAdd, invTotal }: JobAmountProposal, shown: (amount: number) => string) {
  const before = amountIfAdd - invTotal;
  return before < 0 ? "" : `کار ${shown(before)} + فاکتور ${shown(invTotal)}`;
}

/** Before a link is cut: what an invoice has put into its job's amount stays there. */
export const unlinkQuestion = (question: string, invoice: Invoice): string =>
  invoice.jobAmountApplied
    ? `${question}\n\nمبلغ فاکتور در مبلغ کار میماند و مشتری خود فاکتور را هم جداگانه بدهکار میشود.`
    : question;

/** Asks before a link is cut that has consequences; `jobId` is the one that is linked on a form. */
export const mayUnlink = (invoice: Invoice | null, jobId = Accounting.linkedJobId(invoice)): boolean =>
  !invoice?.jobAmountApplied ||
  Accounting.linkedJobId(invoice) !== jobId ||
  confirm(unlinkQuestion("اتصال فاکتور به کار برداشته شود؟", invoice));

/** Before an invoice is deleted: what its job goes on charging, and the money that goes with it. */
export function deletionQuestion(question: string, invoice?: Invoice | null): string {
  const isHeld = invoice?.jobAmountApplied && Accounting.linkedJobId(invoice);
  return withMoney(isHeld ? `${question}\n\nمبلغ فاکتور در مبلغ کار میماند.` : question, "invoice", invoice);
}

/** Before a job is deleted with the money received on it. */
export const jobDeletionQuestion = (question: string, job: Job | null): string =>
  withMoney(question, "job", job);

/** Before customers are deleted with all that was received of them. */
export function customerDeletionQuestion(question: string, ids: readonly string[]): string {
  const money = ids.reduce((sum, id) => sum + Accounting.moneyOfCustomer(id), 0);
  const whose = ids.length > 1 ? "این مشتریها هم با آنها" : "این مشتری هم با او";
  return money ? `${question}\n\n${toman(money)} دریافتی ${whose} از حسابها و گزارشها حذف میشود.` : question;
}

function withMoney(question: string, type: DocumentType, document?: Invoice | Job | null): string {
  const money = document ? Accounting.moneyGoingWith(type, document) : 0;
  const name = type === "invoice" ? "فاکتور" : "کار";
  return money ? `${question}\n\n${toman(money)} دریافتی این ${name} هم با آن از حساب حذف میشود.` : question;
}

export const mayTrash = (invoice: Invoice | null): boolean =>
  confirm(deletionQuestion("این فاکتور به سطل زباله منتقل شود؟ (تا ۲۴ ساعت قابل بازیابی)", invoice));

/**
 * Asks it above what is open. Whoever leaves it without an answer means "keep"; `left` tells this from a chosen
 * "keep".
 */
export function askJobAmount(
  { title, about, options, proposed = "add" }: JobAmountQuestion,
  answered: (choice: LinkChoice, left: boolean) => void,
): void {
  const answer = { choice: proposed, confirmed: false };
  const confirm = () => {
    answer.confirmed = true;
    sheet.close();
  };
  const words = ([heading, text]: [string, unknown]) => html`<b>${heading}</b><br>${text}`;
  const labels = { add: words(options.add), replace: words(options.replace), keep: words(options.keep) };
  const sheet = formSheet("jobRaiseSheet", () => ({
    title,
    titleId: "jobRaiseTitle",
    body: html`<p id="jobRaiseDesc">${about}</p>${radioField(answer, "choice", labels, "jobRaiseChoice")}`,
    actions: [saveButton("ذخیره", confirm), cancelButton()],
  }));
  sheet.open(() => answered(answer.confirmed ? answer.choice : "keep", !answer.confirmed));
}
