import { html, nothing } from "lit-html";
import { formatNumber, latinDigits, wholeDigits } from "../../common/money.ts";
import { rewriteTyped } from "../../ui/dom.ts";

/** What the builder's sheets share: their head, and how amounts are typed. */

export interface SheetAction {
  label: string;
  run(): void;
}

/** The way back, the heading, and what the sheet is there for within reach of it. */
export const sheetHead = (title: string, back: () => void, action?: SheetAction, titleId?: string) => html`
  <div class="sheet-top">
    <button class="icon-btn back-btn" type="button" aria-label="برگشت" @click=${back}>‹</button>
    <h2 id=${titleId ?? nothing}>${title}</h2>
    ${
      action
        ? html`<button class="text-btn" type="button" @click=${action.run}>${action.label}</button>`
        : html`<span class="icon-btn"></span>`
    }
  </div>`;

/** Groups a typed amount by three and keeps its fraction: a price may have one, unlike the shared money fields. */
export function groupTyped(text: string): string {
  const [whole = "", ...fraction] = latinDigits(text)
    .replace(/[^0-9.]/g, "")
    .split(".");
  return formatNumber(wholeDigits(whole)) + (fraction.length ? `.${fraction.join("")}` : "");
}

/** Rewrites an amount field as it is typed, the caret staying where it was; answers the new text. */
export function typedAmount(event: Event): string {
  const input = event.target as HTMLInputElement;
  rewriteTyped(input, groupTyped(input.value));
  return input.value;
}
