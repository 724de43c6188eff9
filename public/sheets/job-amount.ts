import { render as draw, html } from "lit-html";
import { faDigits } from "../common/money.ts";
import type { JobAmountProposal, LinkChoice } from "../core/ledger/accounting.ts";
import { radio } from "../ui/choice.ts";
import { byId } from "../ui/dom.ts";
import { sheetFrame } from "../ui/panel.ts";
import { closeSheet, openSheet } from "../ui/sheets.ts";

/** The question how an invoice bears on its job's amount. */

const CHOICES: LinkChoice[] = ["add", "replace", "keep"];

export interface JobAmountQuestion {
  title: string;
  about: unknown;
  /** What each answer is called and what it does. */
  options: Record<LinkChoice, [heading: string, text: unknown]>;
}

/** The question as most screens put it. */
export function jobAmountQuestion(proposal: JobAmountProposal) {
  const { current, invTotal, prevInvTotal, amountIfAdd, amountIfReplace } = proposal;
  const before = faDigits(Math.max(0, current - prevInvTotal));
  const [job, invoice] = [faDigits(current), faDigits(invTotal)];
  return {
    title: "نحوه اعمال مبلغ فاکتور روی کار",
    about: html`مبلغ فعلی کار: <b>${job} تومان</b><br>مبلغ این فاکتور: <b>${invoice} تومان</b>`,
    options: {
      add: [
        "اضافه به مبلغ کار",
        html`مبلغ جدید کار: <b>${faDigits(amountIfAdd)} تومان</b><br><small>کار ${before} + فاکتور ${invoice}</small>`,
      ],
      replace: ["جایگزین مبلغ کار", html`مبلغ کار دقیقاً ${faDigits(amountIfReplace)} تومان شود`],
      keep: ["ثبت جداگانه در حساب مشتری", html`مانده مشتری = کار (${job}) + فاکتور (${invoice}) جداگانه`],
    },
  } satisfies JobAmountQuestion;
}

/**
 * Shows it in the page's `jobRaiseSheet`, above what is open. Whoever leaves it without an answer means "keep";
 * `left` tells this from a chosen "keep".
 */
export function askJobAmount(
  question: JobAmountQuestion,
  answered: (choice: LinkChoice, left: boolean) => void,
): void {
  const element = byId("jobRaiseSheet");
  document.body.append(element);
  const { title, about, options } = question;
  let choice: LinkChoice | null = null;
  const confirm = () => {
    const picked = element.querySelector<HTMLInputElement>("[name=jobRaiseChoice]:checked")?.value;
    choice = CHOICES.find((one) => one === picked) ?? "add";
    closeSheet(element);
  };
  // drawn anew each time, so that "add" is the one selected
  draw("", element);
  draw(
    sheetFrame({
      title,
      titleId: "jobRaiseTitle",
      body: html`
        <p id="jobRaiseDesc">${about}</p>
        ${CHOICES.map((value) => {
          const [heading, text] = options[value];
          return radio("jobRaiseChoice", value, value === "add", html`<b>${heading}</b><br>${text}`);
        })}`,
      actions: html`
        <button class="btn-primary" type="button" @click=${confirm}>ذخیره</button>
        <button class="btn-neutral" type="button" @click=${() => closeSheet(element)}>انصراف</button>`,
    }),
    element,
  );
  openSheet(element, () => answered(choice ?? "keep", !choice));
}
