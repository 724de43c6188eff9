/*
 * Runs one shared sheet for editing a single text. A caller describes its edit with a title, a
 * keyboard, a starting value and a store function; open() makes that the current edit, the field
 * writes into its `value`, and confirming hands the trimmed text to `store`. Single settings come
 * in through openFieldEdit, entries of the seller's lists through openEntryEdit, and both store
 * through change().
 */
import { html } from "lit-html";
import { latinDigits, readCount, readMoney } from "../../common/money.ts";
import type { InvoiceSettings } from "../../core/invoices/settings.ts";
import { cancelButton, formSheet } from "../../ui/drawn-sheet.ts";
import { field } from "../../ui/fields.ts";
import { toast } from "../../ui/toast.ts";
import { change, current } from "./state.ts";

/** The one sheet in which a value of the settings is written: a field, or an entry of the seller's lists. */

interface Edit {
  title: string;
  label: string;
  keyboard: "text" | "numeric" | "decimal" | "tel";
  lines?: number;
  value: string;
  /** Answers whether the sheet is done. */
  store(text: string): boolean;
}

let edit: Edit = { title: "", label: "", keyboard: "text", value: "", store: () => true };

const sheet = formSheet("editSheet", () => ({
  title: edit.title,
  titleId: "editSheetTitle",
  body: field(edit.label, edit, "value", {
    id: edit.lines ? "editSheetArea" : "editSheetInput",
    lines: edit.lines,
    keyboard: edit.keyboard,
  }),
  actions: html`<button class="btn-primary" type="button" @click=${confirmEditSheet}>تأیید</button>${cancelButton()}`,
}));

function open(wanted: Edit): void {
  // The sheet draws itself from `edit`, so this comes before open(); the input can be focused only
  // after it.
  edit = wanted;
  sheet.open();
  const input = document.querySelector<HTMLInputElement>("#editSheet :is(input, textarea)");
  input?.focus();
  input?.select();
}

function confirmEditSheet(): void {
  // When `store` answers no, the sheet stays open with the typed text and nothing is reported as
  // saved.
  if (!edit.store(edit.value.trim())) return;
  sheet.close();
  toast("ذخیره شد");
}

/**
 * Reads the digits at the start and gives 0 where there are none: "12a" is 12, "a" is 0. For
 * nextNum that 0 then becomes 1001.
 */
const whole = (text: string) => Number.parseInt(latinDigits(text), 10) || 0;
/** A number that the text begins with: what follows is a remark, such as "12 (new)". */
const leading = (text: string) => /^[\d۰-۹٠-٩.,،٫٬/]*/.exec(text)![0];

interface Field {
  title: string;
  keyboard: Edit["keyboard"];
  read(text: string): string | number;
}

const text = (title: string, keyboard: Edit["keyboard"] = "text"): Field => ({
  title,
  keyboard,
  read: (typed) => typed,
});

export const FIELDS = {
  nextNum: { title: "شماره بعدی فاکتور", keyboard: "numeric", read: (typed) => whole(typed) || 1001 },
  taxPercent: { title: "درصد مالیات", keyboard: "decimal", read: (typed) => readCount(leading(typed)) },
  roundAmount: { title: "کسر رند", keyboard: "numeric", read: (typed) => readMoney(leading(typed)) },
  payName: text("نام صاحب حساب"),
  payCard: text("شماره کارت", "numeric"),
  payIban: text("شماره حساب / شبا"),
} satisfies Partial<Record<keyof InvoiceSettings, Field>>;

export type EditedField = keyof typeof FIELDS;

export function openFieldEdit(key: EditedField): void {
  const { title, keyboard, read } = FIELDS[key];
  // A stored 0 shows as an empty field, just as a missing value does.
  const value = String(current()[key] || "");
  open({ title, label: title, keyboard, value, store: (typed) => change({ [key]: read(typed) }) });
}

export const LISTS = {
  names: { list: "bizNames", index: "bizNameIdx", noun: "نام کسبوکار", keyboard: "text", lines: 0 },
  phones: { list: "bizPhones", index: "bizPhoneIdx", noun: "شماره تلفن", keyboard: "tel", lines: 0 },
  addresses: { list: "bizAddresses", index: "bizAddressIdx", noun: "آدرس", keyboard: "text", lines: 3 },
} as const;

export type ListKind = keyof typeof LISTS;

/** Opens an entry of a list; without a position, a new one. */
export function openEntryEdit(kind: ListKind, at?: number): void {
  const { list, noun, keyboard, lines } = LISTS[kind];
  open({
    title: `${at === undefined ? "افزودن" : "ویرایش"} ${noun}`,
    label: noun,
    keyboard,
    lines,
    value: current()[list]?.[at ?? -1] ?? "",
    store(typed) {
      // An entry can't be emptied here; the text arrives trimmed, so blanks alone count as empty
      // too.
      if (!typed) {
        toast("مقدار خالی است");
        return false;
      }
      const entries = [...(current()[list] ?? [])];
      // Without a position the entry goes behind the last one: in a list of three it gets index 3.
      // `??` matters, as position 0 is a real one. The list is a copy, so the current settings
      // stay untouched until change() takes it.
      entries[at ?? entries.length] = typed;
      return change({ [list]: entries });
    },
  });
}
