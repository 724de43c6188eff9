/*
 * Draws the panel for bonuses or for penalties, with a form for a new entry above the list of
 * recorded ones. Both kinds run through the same code and differ only in their KINDS texts and in
 * the `kind` passed to the store. Adding and removing change the store and then redraw the whole
 * page, since the account in the head depends on these sums too.
 */
import { html, render, type TemplateResult } from "lit-html";
import { faDigits } from "../../common/money.ts";
import type { WorkerMoney } from "../../common/records.ts";
import { addBonusOrPenalty, removeMoney } from "../../core/workers/payments.ts";
import { drawOnChange } from "../../ui/drawn-sheet.ts";
import { field, moneyField } from "../../ui/fields.ts";
import { money, page, worker } from "./page.ts";
import { dateAndNote } from "./payments.ts";

/** Bonuses and penalties: what is added to the wage and what is taken off. */

const KINDS = {
  bonuses: {
    ...{
      amount: "مبلغ تشویق (تومان)",
      reason: "مثلاً سرعت کار",
      save: "ثبت تشویق",
      sign: "+",
      tone: "credit",
    },
    ...{ remove: "این تشویق حذف شود؟", empty: "تشویقی ثبت نشده" },
  },
  penalties: {
    ...{ amount: "مبلغ جریمه (تومان)", reason: "مثلاً تأخیر", save: "ثبت جریمه", sign: "−", tone: "debt" },
    ...{ remove: "این جریمه حذف شود؟", empty: "جریمهای ثبت نشده" },
  },
} as const;

/** The panel of one kind; the answer draws it. */
export function extrasPanel(root: HTMLElement, kind: keyof typeof KINDS): () => void {
  const texts = KINDS[kind];
  // Lives as long as the panel, outside `draw`, so what has been typed survives a redraw.
  const draft = { amount: 0, note: "" };
  const add = () => {
    // An amount of 0 counts as not filled in; the reason may stay empty.
    if (!draft.amount) {
      alert("مبلغ را وارد کن");
      return;
    }
    // When the store refuses, the draft is left untouched and the user can try again without
    // typing it anew.
    if (!addBonusOrPenalty(kind, worker(), draft.amount, draft.note.trim())) return;
    // Emptied in place: the fields and `add` hold this very object, so it can't be swapped for a
    // new one.
    Object.assign(draft, { amount: 0, note: "" });
    page.redraw();
  };
  const remove = ({ id }: WorkerMoney) => {
    if (confirm(texts.remove) && removeMoney(kind, worker(), id)) page.redraw();
  };
  const card = (record: WorkerMoney): TemplateResult => html`<article class="card row">
    <div class="who"><b class="amount ${texts.tone}">${texts.sign}${faDigits(record.amount)} تومان</b>
      <small>${dateAndNote(record)}</small></div>
    <button class="btn-danger" type="button" @click=${() => remove(record)}>حذف</button></article>`;
  const draw = () => {
    // Read anew at each draw, so an added or removed record shows without any list being kept
    // here.
    const records = money(kind);
    render(
      html`
        ${moneyField(texts.amount, draft, "amount", { placeholder: "۰" })}
        ${field("دلیل", draft, "note", { placeholder: texts.reason })}
        <button class="btn-primary wide" type="button" @click=${add}>${texts.save}</button>
        <div class="money-list">${records.length ? records.map(card) : html`<p class="empty">${texts.empty}</p>`}</div>`,
      root,
    );
  };
  drawOnChange(root, draw);
  return draw;
}
