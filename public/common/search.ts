import { latinDigits } from "./money.ts";
import { phoneKey } from "./phone-number.ts";

/**
 * A text as it is searched: the same for both forms of ي and ك, for any digits, and for words that are written apart,
 * together or with a half-space between them.
 */
const formOf = (text: string): string =>
  latinDigits(text.toLowerCase())
    .replaceAll("ي", "ی")
    .replaceAll("ى", "ی")
    .replaceAll("ك", "ک")
    .replaceAll("٫", ".")
    .replace(/[\s\u200b-\u200f\u202a-\u202e\u2066-\u2069\u0640\u064b-\u0652]/g, "");

const NUMBER = /^(?:\+[\d()-]+|[\d()-]{7,})$/;

/** A phone number in its national form, be it whole or half typed; nothing for any other text. */
const numberOf = (form: string): string =>
  NUMBER.test(form) ? phoneKey(form).replace(/^00980?(?=[1-9])/, "0") : "";

/**
 * Lists are searched anew with every key: the form of each text is worked out once. That of a phone number stands in
 * two lines, as it is written and as it is dialled here.
 */
const forms = new Map<string, string>();
const MOST_FORMS = 100_000;

function searchable(value: unknown): string {
  const text = String(value ?? "");
  let form = forms.get(text);
  if (form === undefined) {
    if (forms.size >= MOST_FORMS) forms.clear();
    form = formOf(text);
    const number = numberOf(form);
    if (number && number !== form) form += `\n${number}`;
    forms.set(text, form);
  }
  return form;
}

/** Whether two texts are the same for somebody who searches. */
export const isSameText = (one: unknown, other: unknown): boolean => searchable(one) === searchable(other);

/** Tells whether any of a record's texts holds the typed one. */
export type Finder = (...texts: unknown[]) => boolean;

/** Null while nothing is searched for. */
export function finderOf(typed: string): Finder | null {
  const wanted = searchable(typed);
  if (!wanted) return null;
  const ways = wanted.split("\n");
  return (...texts) =>
    texts.some((text) => {
      const form = searchable(text);
      return ways.some((way) => form.includes(way));
    });
}
