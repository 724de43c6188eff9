/*
 * Draws the cards of the invoice settings page: lists of entries, payment fields, footer text and
 * the choice of builder. The functions are plain lit-html renderers that hold no state; they show
 * the settings record and pass edits back to it. Switches, list choices and the footer write
 * through `change`, which stores and then redraws. Longer texts open a sheet from `edit-sheet.ts`
 * instead. The builder card stores through `preferBuilder` and `hideChooser`, so it has to call
 * `redraw` itself.
 */
import { html, type TemplateResult } from "lit-html";
import {
  type BuilderMode,
  isChooserHidden,
  builderMode as modeOf,
} from "../../core/invoices/builder-choice.ts";
import { hideChooser, type InvoiceSettings, preferBuilder } from "../../core/invoices/settings.ts";
import { openPage } from "../../shell/links.ts";
import { isTicked, typedIn } from "../../ui/dom.ts";
import { written } from "../../ui/written.ts";
import {
  type EditedField,
  FIELDS,
  LISTS,
  type ListKind,
  openEntryEdit,
  openFieldEdit,
} from "./edit-sheet.ts";
import { change, current, redraw } from "./state.ts";

/** The parts of the settings page that are lists, switches and fields. */

type Switch =
  "autoNum" | "showSign" | "showStamp" | "taxEnabled" | "showPayInfo" | "roundEnabled" | "footerEnabled";

/**
 * The record is read at the moment of the click, so the switch flips what is stored then and not
 * what was stored when the button was drawn.
 */
const toggle = (key: Switch): void => void change({ [key]: !current()[key] });

/** A switch with what belongs to it, which shows while `open`. */
export const switched = (
  id: string,
  label: string,
  key: Switch,
  panel: unknown,
  open = !!current()[key],
): TemplateResult => {
  // The panel is rendered in both states and just loses its `open` class, so its fields stay in
  // the page. A caller can pass `open` to show the panel by another rule than the switch itself.
  // In a plain attribute lit-html writes a boolean as the word true or false, which `aria-checked`
  // needs.
  const on = !!current()[key];
  return html`
    <button id="sw${id}" class="switch ${on ? "on" : ""}" type="button" role="switch" aria-checked=${on} @click=${() => toggle(key)}>${label}</button>
    <div id="sub${id}" class="switch-panel ${open ? "open" : ""}">${panel}</div>`;
};

/** A field that is written in the sheet: here it is only shown. */
export const sheetField = (key: EditedField): TemplateResult => {
  // An empty, missing or zero value shows as an empty box, except for `nextNum`, which then shows
  // 1001. That is display alone: nothing is stored until the sheet saves.
  const value = current()[key];
  const open = () => openFieldEdit(key);
  return html`<label class="field">
    <span class="field-label">${FIELDS[key].title}</span>
    <input id=${key} dir="auto" readonly data-no-format="1" .value=${String(value || (key === "nextNum" ? 1001 : ""))} placeholder="برای نوشتن بزنید" @click=${open}>
  </label>`;
};

/** What is chosen, on a button that opens the choice. */
export const choiceRow = (
  label: string,
  id: string,
  value: unknown,
  open: () => void,
): TemplateResult => html`
  <button class="setting-row" type="button" @click=${open}><span>${label}</span><b id=${id}>${value}</b></button>`;

export const identity = (): TemplateResult => html`
  <section class="card">
    <h2>فروشنده</h2>
    ${(Object.keys(LISTS) as ListKind[]).map(entries)}
  </section>`;

/**
 * One renderer serves each kind of list. `LISTS` names the record's key for the entries and the
 * key for the position of the default one, so both are reached by computed key.
 */
function entries(kind: ListKind): TemplateResult {
  const { list, index, noun } = LISTS[kind];
  const settings = current();
  const values = settings[list] ?? [];
  // `values` and `at` come from the same drawing, so the position fits the array it is taken from.
  // `filter` makes a new array and leaves the record's own array alone.
  const remove = (at: number) => {
    if (!confirm("حذف شود؟")) return;
    const rest = values.filter((_, i) => i !== at);
    // List and default position go into one `change`, so they are stored together. The position is
    // kept inside the shorter list: with three entries and position 2, removing the last leaves
    // two, and min(2, 1) gives 1. When the only entry goes, min gives -1 and max lifts it to 0.
    change({ [list]: rest, [index]: Math.max(0, Math.min(settings[index] ?? 0, rest.length - 1)) });
  };
  // With no stored position the first entry counts as the default. An entry of blanks gets a muted
  // prompt, since an empty button would give nothing to tap. The same sheet opens with `i` to edit
  // an entry and without it to add one.
  const row = (value: string, i: number) => html`
    <div class="row ruled list-item">
      <input type="radio" name=${list} title="پیشفرض" aria-label="پیشفرض" .checked=${i === (settings[index] ?? 0)} @change=${() => change({ [index]: i })}>
      <button class="entry" type="button" @click=${() => openEntryEdit(kind, i)}>
        ${value.trim() ? html`<bdi>${written(value)}</bdi>` : html`<span class="muted">خالی — برای نوشتن بزنید</span>`}
        <small>ویرایش</small>
      </button>
      <button class="icon-btn" type="button" aria-label="حذف" title="حذف" @click=${() => remove(i)}>✕</button>
    </div>`;
  return html`
    <div class="row spread">
      <h3>${noun}</h3>
      <button class="text-btn" type="button" @click=${() => openEntryEdit(kind)}>+ افزودن</button>
    </div>
    <div id=${list} class="entries">
      ${values.length ? values.map(row) : html`<p class="muted">موردی ثبت نشده — از دکمه افزودن استفاده کنید</p>`}
    </div>`;
}

export const payment = (): TemplateResult => html`
  <section class="card">
    ${switched("Pay", "اطلاعات پرداخت روی فاکتور", "showPayInfo", (["payName", "payCard", "payIban"] as const).map(sheetField))}
  </section>`;

export function footer({ footer }: InvoiceSettings): TemplateResult {
  // Runs on each keystroke and again when the field is left. During `input` the second argument is
  // true, so a refused store stays quiet while the user types; the closing `change` event stores
  // once more and may then tell him.
  const put = (event: Event) => change({ footer: typedIn(event).trim() }, event.type === "input");
  const text = html`<textarea id="footerText" rows="2" aria-label="متن پایین فاکتور" .value=${footer} @input=${put} @change=${put}></textarea>`;
  return html`<section class="card">${switched("Footer", "متن پایین فاکتور", "footerEnabled", text)}</section>`;
}

const BUILDERS: [mode: BuilderMode, id: string, label: string][] = [
  ["modern", "btnModeModern", "مدرن"],
  ["nostalgic", "btnModeNostalgic", "کلاسیک"],
];

export function builder({ builderMode }: InvoiceSettings): TemplateResult {
  // Returns a handler, so that the mode is bound while the buttons are drawn and stored on the
  // click.
  const choose = (mode: BuilderMode) => () => {
    preferBuilder(mode);
    redraw();
  };
  const hide = (event: Event) => {
    hideChooser(isTicked(event));
    redraw();
  };
  // The flag is cleared before the page opens. Nothing here sets it again afterwards, so the
  // chooser stays allowed until the box is ticked. No redraw is needed, as the user is led to
  // another page.
  const showChooserOnce = () => {
    hideChooser(false);
    openPage("invoice_builder_chooser");
  };
  // The stored setting goes through `modeOf` first, and the tabs compare with its result, not with
  // the raw field.
  const chosen = modeOf(builderMode);
  return html`
    <section class="card">
      <h2>حالت فاکتورساز</h2>
      <div class="tabs">
        ${BUILDERS.map(
          ([mode, id, label]) =>
            html`<button id=${id} class="tab-btn ${mode === chosen ? "active" : ""}" type="button" aria-pressed=${mode === chosen} @click=${choose(mode)}>${label}</button>`,
        )}
      </div>
      <label class="choice">
        <input id="chkChooserHide" type="checkbox" .checked=${isChooserHidden()} @change=${hide}>
        <span>صفحه انتخاب فاکتورساز نمایش داده نشود</span>
      </label>
      <button class="btn-neutral wide" type="button" @click=${showChooserOnce}>نمایش دوباره صفحه انتخاب</button>
    </section>`;
}
