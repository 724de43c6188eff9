import { html, nothing, render, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { ref } from "lit-html/directives/ref.js";
import { isoToJalaliParts, JALALI_MONTHS, jalaliMonthDays, jalaliPartsToIso } from "../common/jalali.ts";
import {
  groupExact,
  groupPrice,
  latinDigits,
  latinNumber,
  readCount,
  readMoney,
  shownAmount,
} from "../common/money.ts";
import { rewriteTyped, typedIn } from "./dom.ts";

/**
 * The fields of all forms. Each writes what is typed into its form's state at once, under `key`, and shows what
 * stands there. Numbers are typed in any digits and kept as numbers, phones in Latin ones.
 */

type KeyOf<S, V> = { [K in keyof S]-?: S[K] extends V ? K : never }[keyof S] & string;
type Text = string | null | undefined;

export interface FieldLook {
  id?: string;
  /** Says what belongs here while the field is empty; without a label it is also the field's name. */
  placeholder?: string;
  /** A line below the field. */
  hint?: unknown;
  disabled?: boolean;
  readonly?: boolean;
  /** The most characters that it takes. */
  maxLength?: number;
  /** Told after each change, for what has to follow it. */
  changed?(): void;
  /** Told when the field is entered. */
  entered?(event: Event): void;
}

const labelled = (label: unknown, control: TemplateResult, hint?: unknown): TemplateResult => html`
  <label class="field">
    ${label ? html`<span class="field-label">${label}</span>` : nothing}
    ${control}
    ${hint ? html`<small>${hint}</small>` : nothing}
  </label>`;

/** A line of text; `lines` makes it a box for several. `latin` keeps its digits as Latin ones, as of a number in a text. */
export function field<S extends object>(
  label: unknown,
  state: S,
  key: KeyOf<S, Text>,
  look: FieldLook & {
    lines?: number;
    latin?: boolean;
    type?: "tel" | "time";
    keyboard?: "text" | "numeric" | "decimal" | "tel";
  } = {},
): TemplateResult {
  const {
    id,
    placeholder,
    lines,
    latin,
    type = "text",
    keyboard,
    readonly,
    disabled,
    maxLength,
    entered,
  } = look;
  const typed = (event: Event) => {
    if (latin) rewriteTyped(event.target as HTMLInputElement, latinDigits(typedIn(event)));
    Object.assign(state, { [key]: typedIn(event) });
    look.changed?.();
  };
  const value = live(String(state[key] ?? ""));
  const name = label ? nothing : (placeholder ?? nothing);
  const control = lines
    ? html`<textarea id=${id ?? nothing} name=${key} rows=${lines} placeholder=${placeholder ?? nothing}
        aria-label=${name} ?readonly=${readonly} ?disabled=${disabled} .value=${value} @input=${typed}></textarea>`
    : html`<input id=${id ?? nothing} name=${key} type=${type} inputmode=${keyboard ?? nothing} placeholder=${placeholder ?? nothing} autocomplete="off"
        maxlength=${maxLength ?? nothing} data-no-format="1" aria-label=${name} ?readonly=${readonly} ?disabled=${disabled} .value=${value}
        @input=${typed} @focusin=${entered ?? nothing}>`;
  return labelled(label, control, look.hint);
}

/** What a list is searched by. */
export const searchField = <S extends { search: string }>(
  state: S,
  id: string,
  placeholder: string,
): TemplateResult => html`
  <input id=${id} type="search" placeholder=${placeholder} aria-label=${placeholder} autocomplete="off"
    .value=${live(state.search)} @input=${(event: Event) => (state.search = typedIn(event))}>`;

export const phoneField = <S extends object>(
  label: unknown,
  state: S,
  key: KeyOf<S, Text>,
  look: FieldLook = {},
): TemplateResult => field(label, state, key, { ...look, type: "tel", latin: true });

/**
 * Any number of phones, a row each; there is always one to write into. The list is changed in place. A row has room for
 * the blanks of a pasted number as well.
 */
export function phonesField(label: string, phones: string[], placeholder: string): TemplateResult {
  if (!phones.length) phones.push("");
  const add = ({ currentTarget }: Event) => {
    phones.push("");
    const box = (currentTarget as Element).closest(".field")!;
    // the row is there once the form has been drawn
    setTimeout(() => box.querySelector<HTMLElement>(".phone-row:last-of-type input")?.focus());
  };
  const typed = (i: number) => (event: Event) => {
    rewriteTyped(event.target as HTMLInputElement, latinDigits(typedIn(event)));
    phones[i] = typedIn(event);
  };
  return html`<div class="field">
    <span class="field-label">${label}</span>
    ${phones.map(
      (phone, i) => html`<div class="row phone-row">
        <input type="tel" maxlength="20" placeholder=${placeholder} aria-label=${label} data-no-format="1" autocomplete="off"
          .value=${live(phone)} @input=${typed(i)}>
        <button type="button" class="btn-danger" @click=${() => phones.splice(i, 1)}>حذف</button>
      </div>`,
    )}
    <button type="button" class="btn-neutral wide" @click=${add}>+ افزودن شماره دیگر</button>
  </div>`;
}

/** An amount in whole toman, grouped while it is typed. `exact` lets a price have a fraction. */
export function moneyField<S extends object>(
  label: unknown,
  state: S,
  key: KeyOf<S, number>,
  look: FieldLook & { exact?: boolean } = {},
): TemplateResult {
  return numeric(label, state, key, look, {
    keyboard: look.exact ? "decimal" : "numeric",
    read: look.exact ? readMoney : (typed) => Math.trunc(readMoney(typed)),
    show: look.exact ? groupPrice : shownAmount,
    // a point that vanished would leave its digits behind, as thousands
    group: groupExact,
  });
}

/** A count, a length or a percent: it may have a fraction. */
export const numberField = <S extends object>(
  label: unknown,
  state: S,
  key: KeyOf<S, number>,
  look: FieldLook = {},
): TemplateResult =>
  numeric(label, state, key, look, {
    keyboard: "decimal",
    read: readCount,
    show: String,
    group: latinNumber,
  });

interface Numeric {
  keyboard: "numeric" | "decimal";
  read(text: string): number;
  show(value: number): string;
  /** The text as the field shows it while it is typed. */
  group(text: string): string;
}

function numeric<S extends object>(
  label: unknown,
  state: S,
  key: KeyOf<S, number>,
  { id, placeholder, hint, disabled, readonly, changed, entered }: FieldLook,
  { keyboard, read, show, group }: Numeric,
): TemplateResult {
  const value = state[key] as number;
  const typed = (event: Event) => {
    rewriteTyped(event.target as HTMLInputElement, group(typedIn(event)));
    Object.assign(state, { [key]: read(typedIn(event)) });
    changed?.();
  };
  // a half-typed "2." and an empty field mean their number already: they are left as they stand
  const fill = (element?: Element) => {
    const input = element as HTMLInputElement | undefined;
    if (input && read(input.value) !== value) input.value = value ? show(value) : "";
  };
  return labelled(
    label,
    html`<input id=${id ?? nothing} name=${key} inputmode=${keyboard} placeholder=${placeholder ?? nothing}
      autocomplete="off" data-no-format="1" aria-label=${label ? nothing : (placeholder ?? nothing)}
      ?readonly=${readonly} ?disabled=${disabled} @input=${typed} @focusin=${entered ?? nothing} ${ref(fill)}>`,
    hint,
  );
}

/**
 * One of several values: the state holds the key of the label that is chosen. Keys that are numbers come as pairs, for
 * an object puts those first.
 */
export function selectField<S extends object>(
  label: unknown,
  state: S,
  key: KeyOf<S, Text>,
  options: Readonly<Record<string, string>> | readonly (readonly [value: string, label: string])[],
  { id, placeholder, disabled, changed, hint }: FieldLook = {},
): TemplateResult {
  const choose = (event: Event) => {
    Object.assign(state, { [key]: typedIn(event) });
    changed?.();
  };
  const chosen = state[key] as Text;
  const pairs = Array.isArray(options) ? options : Object.entries(options);
  const offered: (readonly [string, string])[] = [...pairs];
  // an older record may hold one that is no longer offered
  if (chosen && !offered.some(([value]) => value === chosen)) offered.push([chosen, chosen]);
  return labelled(
    label,
    html`<select id=${id ?? nothing} name=${key} aria-label=${label ? nothing : (placeholder ?? nothing)}
      ?disabled=${disabled} @change=${choose}>
      ${offered.map(
        ([value, text]) => html`<option value=${value} .selected=${live(value === chosen)}>${text}</option>`,
      )}
    </select>`,
    hint,
  );
}

export function tickField<S extends object>(
  label: unknown,
  state: S,
  key: KeyOf<S, boolean | undefined>,
  { id, changed }: Pick<FieldLook, "id" | "changed"> = {},
): TemplateResult {
  const tick = ({ target }: Event) => {
    Object.assign(state, { [key]: (target as HTMLInputElement).checked });
    changed?.();
  };
  return html`<label class="choice">
    <input id=${id ?? nothing} name=${key} type="checkbox" .checked=${live(!!state[key])} @change=${tick}>
    <span>${label}</span></label>`;
}

/** Answers below each other, one of them chosen. */
export const radioField = <S extends object>(
  state: S,
  key: KeyOf<S, Text>,
  options: Readonly<Record<string, unknown>>,
  name: string = key,
): TemplateResult[] =>
  Object.entries(options).map(
    ([value, label]) => html`<label class="choice">
      <input type="radio" name=${name} value=${value} .checked=${live(value === state[key])}
        @change=${() => Object.assign(state, { [key]: value })}>
      <span>${label}</span></label>`,
  );

/** The ids of a date's three selects: year, month, day. */
export type DateSelects = readonly [year: string, month: string, day: string];

export interface DateLook {
  ids?: DateSelects;
  /** How many years are offered before and after the date and this year. */
  years?: readonly [before: number, after: number];
  /** The last day that can be chosen, year-month-day. */
  latest?: string;
  changed?(): void;
}

/** A Jalali date, kept as year-month-day text. An empty date becomes today: the form keeps what it shows. */
export function dateField<S extends object>(
  label: unknown,
  state: S,
  key: KeyOf<S, Text>,
  look: DateLook = {},
): TemplateResult {
  const draw = (box?: Element) => {
    if (box) drawDate(box as HTMLElement, state, key, look);
  };
  return html`<div class="field">
    ${label ? html`<span class="field-label">${label}</span>` : nothing}
    <div class="date-selects" ${ref(draw)}></div></div>`;
}

function drawDate<S extends object>(box: HTMLElement, state: S, key: KeyOf<S, Text>, look: DateLook): void {
  const {
    ids: [yearId, monthId, dayId] = ["", "", ""],
    years: [before, after] = [5, 5],
    latest,
    changed,
  } = look;
  const last = latest ? isoToJalaliParts(latest) : null;
  const stored = isoToJalaliParts(state[key] as Text);
  const { jy, jm, jd } = Number.isFinite(stored.jd) ? stored : isoToJalaliParts();
  const days = (year: number, month: number) =>
    last && year === last.jy && month === last.jm ? last.jd : jalaliMonthDays(year, month);
  const keep = (year: number, wanted: number, day: number) => {
    const month = last && year === last.jy ? Math.min(wanted, last.jm) : wanted;
    Object.assign(state, { [key]: jalaliPartsToIso(year, month, Math.min(day, days(year, month))) });
  };
  keep(jy, jm, jd);
  const choose = (part: "year" | "month" | "day") => (event: Event) => {
    const chosen = { year: jy, month: jm, day: jd, [part]: Number(typedIn(event)) };
    keep(chosen.year, chosen.month, chosen.day);
    drawDate(box, state, key, look);
    changed?.();
  };
  const select = (
    id: string,
    name: string,
    part: "year" | "month" | "day",
    chosen: number,
    options: number[],
  ) => html`
    <select id=${id || nothing} aria-label=${name} @change=${choose(part)}>
      ${options.map(
        (value) =>
          html`<option value=${value} .selected=${live(value === chosen)}>${
            part === "month" ? JALALI_MONTHS[value - 1] : value
          }</option>`,
      )}
    </select>`;
  const count = (length: number, first = 1) => Array.from({ length }, (_, i) => first + i);
  const now = isoToJalaliParts().jy;
  const [from, to] = [Math.min(jy, now) - before, Math.max(jy, now) + after];
  const years = count((last ? Math.min(to, last.jy) : to) - from + 1, from);
  render(
    [
      select(dayId, "روز", "day", jd, count(days(jy, jm))),
      select(monthId, "ماه", "month", jm, count(12)),
      select(yearId, "سال", "year", jy, years),
    ],
    box,
  );
}
