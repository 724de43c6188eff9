import { html } from "lit-html";
import { readAmount, shownAmount, TOLERANCE } from "../common/money.ts";
import { PAYMENT_METHODS } from "../core/receipts.ts";
import { radio } from "../ui/choice.ts";
import { type DateSelects, dateField, fillDateSelects, readDateSelects } from "../ui/date-picker.ts";
import { byId, isTicked, typedIn } from "../ui/dom.ts";
import { bindAllNumberInputs } from "../ui/money-input.ts";
import { drawSheet } from "../ui/panel.ts";
import { closeSheet } from "../ui/sheets.ts";
import { proofField } from "./proof.ts";

/** The form that takes money against one invoice or one job. */

export interface PaymentEntry {
  amount: number;
  /** What becomes of the rest when less than the remainder is paid. */
  rest: "partial" | "discount";
  date: string;
  method: string;
  note: string;
  proofImage: string | null;
}

export interface DocumentPayment {
  /** The id of the sheet; its fields are named after it: "payOverlay" has "payAmount", "payMethod", ... */
  sheet: string;
  heading: string;
  info?: unknown;
  /** What is left to pay: the form then offers to settle it whole, and to forgive the rest of a smaller sum. */
  remain?: number;
  amountLabel?: string;
  amountHint: string;
  restQuestion?: string;
  restChoices?: { partial: string; discount: string };
  /** The day first shown, year-month-day, and how many years around it are offered. */
  day: string;
  dateLabel: string;
  years?: [before: number, after: number];
  methods?: Readonly<Record<string, string>>;
  /** What the fields first hold. */
  start?: Partial<Omit<PaymentEntry, "rest">>;
  /** The placeholder of the note; without it there is no such field. */
  noteHint?: string;
  proofLabel?: string;
  /** Told of every amount typed, before the form is drawn with it. */
  amountTyped?(amount: number): void;
  /** What stands below the fields, drawn with every change of the form. */
  below?(): unknown;
  moreActions?: unknown;
  saveLabel: string;
  /** Said when no amount was typed. */
  amountMissing: string;
  /** Stores the payment and answers what to say then; the form stays open with its content when it answers null. */
  save(entry: PaymentEntry): string | null;
  closed?(): void;
}

/** Opens the form; the answer draws it anew. */
export function openDocumentPayment(choice: DocumentPayment): () => void {
  const { sheet, remain, start = {}, methods = PAYMENT_METHODS } = choice;
  const prefix = sheet.replace(/Overlay$/, "");
  const dateIds: DateSelects = [`${prefix}JYear`, `${prefix}JMonth`, `${prefix}JDay`];
  const filled = remain ?? start.amount ?? 0;
  const shown = shownAmount(filled);
  const state = {
    full: remain !== undefined,
    locked: remain !== undefined,
    /** Of an untouched field it is the stored amount, not the whole toman that it shows. */
    amount: filled,
    rest: "partial" as PaymentEntry["rest"],
    proofImage: start.proofImage ?? null,
  };
  const field = <E extends HTMLElement = HTMLInputElement>(name: string) => byId<E>(prefix + name);

  const toggleFull = (event: Event) => {
    const amount = field("Amount");
    state.full = state.locked = isTicked(event);
    if (state.full) {
      state.amount = filled;
      amount.value = shown;
    }
    draw();
    if (!state.full) amount.select();
  };
  const typed = (event: Event) => {
    state.amount = readAmount(typedIn(event), filled);
    state.full = !!remain && state.amount >= remain;
    choice.amountTyped?.(state.amount);
    draw();
  };
  const save = () => {
    // whatever is typed for a document with nothing left to pay, it takes none of it
    if (Math.min(state.amount, remain ?? state.amount) <= TOLERANCE) return alert(choice.amountMissing);
    const entry: PaymentEntry = {
      amount: state.amount,
      rest: state.rest,
      date: readDateSelects(dateIds),
      method: field<HTMLSelectElement>("Method").value,
      note: field("Note")?.value.trim() ?? "",
      proofImage: state.proofImage,
    };
    const said = choice.save(entry);
    if (said === null) return;
    closeSheet(sheet);
    alert(said);
  };

  const settleTick = () => html`
    <label class="choice field">
      <input id="${prefix}Full" type="checkbox" .checked=${state.full} @change=${toggleFull}> تسویه کل مبلغ
    </label>`;
  const restChoice = () => html`
    <div class="card" role="radiogroup" aria-label=${choice.restQuestion ?? ""}>
      <p>${choice.restQuestion}</p>
      ${(["partial", "discount"] as const).map((rest) =>
        radio(`${prefix}Rest`, rest, state.rest === rest, choice.restChoices?.[rest], () => {
          state.rest = rest;
        }),
      )}
    </div>`;
  const draw = () =>
    drawSheet(
      sheet,
      choice.heading,
      html`
        ${choice.info ? html`<p class="field">${choice.info}</p>` : ""}
        ${remain === undefined ? "" : settleTick()}
        <label class="field">
          <span class="field-label">${choice.amountLabel ?? "مبلغ (تومان)"}</span>
          <input
            id="${prefix}Amount"
            inputmode="numeric"
            placeholder=${choice.amountHint}
            ?disabled=${state.locked}
            @input=${typed}
          >
        </label>
        ${remain && state.amount > 0 && state.amount < remain ? restChoice() : ""}
        ${dateField(choice.dateLabel, dateIds)}
        <label class="field">
          <span class="field-label">روش پرداخت</span>
          <select id="${prefix}Method">
            ${Object.entries(methods).map(([value, label]) => html`<option value=${value}>${label}</option>`)}
          </select>
        </label>
        ${
          choice.proofLabel
            ? proofField(choice.proofLabel, state.proofImage, (proof) => {
                state.proofImage = proof;
                if (document.getElementById(sheet)) draw();
              })
            : ""
        }
        ${choice.noteHint ? html`<input id="${prefix}Note" class="field" placeholder=${choice.noteHint}>` : ""}
        ${choice.below?.() ?? ""}`,
      html`
        <button class="btn-primary" type="button" @click=${save}>${choice.saveLabel}</button>
        ${choice.moreActions ?? ""}
        <button class="btn-neutral" type="button" @click=${() => closeSheet(sheet)}>انصراف</button>`,
      choice.closed,
    );

  closeSheet(sheet);
  const overlay = draw();
  field("Amount").value = shown;
  field<HTMLSelectElement>("Method").value = start.method || Object.keys(methods)[0]!;
  if (choice.noteHint) field("Note").value = start.note ?? "";
  fillDateSelects(dateIds, start.date || choice.day, ...(choice.years ?? []));
  bindAllNumberInputs(overlay);
  return () => void draw();
}
