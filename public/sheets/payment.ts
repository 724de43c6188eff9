import { html } from "lit-html";
import { PAYMENT_METHODS } from "../core/ledger/receipts.ts";
import { byId } from "../ui/dom.ts";
import { cancelButton, formSheet, saveButton } from "../ui/drawn-sheet.ts";
import { dateField, field, moneyField, radioField, selectField, tickField } from "../ui/fields.ts";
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
}

/** Opens the form; the answer draws it anew. */
export function openDocumentPayment(choice: DocumentPayment): () => void {
  const { sheet: id, remain, start = {}, methods = PAYMENT_METHODS } = choice;
  const prefix = id.replace(/Overlay$/, "");
  const owed = remain ?? 0;
  const state = {
    full: remain !== undefined,
    amount: remain ?? start.amount ?? 0,
    rest: "partial" as PaymentEntry["rest"],
    date: start.date || choice.day,
    method: start.method || Object.keys(methods)[0]!,
    note: start.note ?? "",
    proofImage: start.proofImage ?? null,
    pending: 0,
  };

  const toggleFull = () => {
    if (state.full) state.amount = owed;
    else selectAmount();
  };
  const selectAll = ({ target }: Event) => (target as HTMLInputElement).select();
  const selectAmount = () => {
    sheet.draw();
    byId<HTMLInputElement>(`${prefix}Amount`).select();
  };
  const typed = () => {
    state.full = !!remain && state.amount >= remain;
    choice.amountTyped?.(state.amount);
  };
  const save = () => {
    // whatever is typed for a document with nothing left to pay, it takes none of it
    if (Math.min(state.amount, remain ?? state.amount) <= 0) return alert(choice.amountMissing);
    const said = choice.save({ ...state, note: state.note.trim() });
    if (said === null) return;
    sheet.close();
    alert(said);
  };

  const restChoice = () => html`
    <div class="card" role="radiogroup" aria-label=${choice.restQuestion ?? ""}>
      <p>${choice.restQuestion}</p>
      ${radioField(state, "rest", { ...choice.restChoices }, `${prefix}Rest`)}
    </div>`;
  const sheet = formSheet(id, () => ({
    title: choice.heading,
    body: html`
      ${choice.info ? html`<p class="field">${choice.info}</p>` : ""}
      ${remain === undefined ? "" : tickField("تسویه کل مبلغ", state, "full", { id: `${prefix}Full`, changed: toggleFull })}
      ${moneyField(choice.amountLabel ?? "مبلغ (تومان)", state, "amount", {
        id: `${prefix}Amount`,
        placeholder: choice.amountHint,
        entered: selectAll,
        changed: typed,
      })}
      ${remain && state.amount > 0 && state.amount < remain ? restChoice() : ""}
      ${dateField(choice.dateLabel, state, "date", {
        ids: [`${prefix}JYear`, `${prefix}JMonth`, `${prefix}JDay`],
        years: choice.years,
      })}
      ${selectField("روش پرداخت", state, "method", methods, { id: `${prefix}Method` })}
      ${choice.proofLabel ? proofField(choice.proofLabel, state, sheet.draw) : ""}
      ${choice.noteHint ? field("", state, "note", { id: `${prefix}Note`, placeholder: choice.noteHint }) : ""}
      ${choice.below?.() ?? ""}`,
    actions: html`
      ${saveButton(choice.saveLabel, save, state.pending)}
      ${choice.moreActions ?? ""}
      ${cancelButton()}`,
  }));
  sheet.open();
  return sheet.draw;
}
