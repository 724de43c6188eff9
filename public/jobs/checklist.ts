/*
 * Draws an editable checklist over an array that belongs to the caller. Ticks, texts and removals
 * change that array in place, so the caller stores whatever it holds at the end. Adding also calls
 * `redraw`, because the new row has to exist before it can be focused.
 */
import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";

export type ChecklistItem = { text: string; done: boolean };

/** The checklist of the form: its items can be written, ticked and removed. */
export function checklistEditor(items: ChecklistItem[], redraw: () => void): TemplateResult {
  // `redraw` must draw at once: the last text box is looked up straight after it, and with a later
  // drawing the focus would land on the previous row.
  const add = ({ currentTarget }: Event) => {
    items.push({ text: "", done: false });
    redraw();
    const box = (currentTarget as HTMLElement).closest(".checklist")!;
    [...box.querySelectorAll<HTMLInputElement>('input[name="checkText"]')].at(-1)?.focus();
  };
  // `live` compares with what the box really holds, not with the value drawn last. When a row is
  // removed, the rows below move up into boxes the user has typed in, and these must take the
  // right text and tick.
  return html`<div class="checklist">
    ${items.length ? "" : html`<p class="muted">هنوز بندی اضافه نشده. با دکمه زیر بند جدید بساز.</p>`}
    ${items.map(
      (item, i) => html`<div class="row">
        <input type="checkbox" aria-label="انجام شد" .checked=${live(item.done)}
          @change=${() => (item.done = !item.done)}>
        <input name="checkText" class=${item.done ? "struck" : ""} placeholder="شرح بخش کار" aria-label="شرح بخش کار"
          .value=${live(item.text)} @input=${({ target }: Event) => (item.text = (target as HTMLInputElement).value)}>
        <button class="btn-danger" type="button" @click=${() => items.splice(i, 1)}>حذف</button>
      </div>`,
    )}
    <button class="btn-neutral wide" type="button" @click=${add}>+ افزودن بند به چکلیست</button>
  </div>`;
}
