import { latinDigits } from "./money.ts";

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

/** Lists are searched anew with every key: the form of each text is worked out once. */
const forms = new Map<string, string>();
const MOST_FORMS = 100_000;

function searchable(value: unknown): string {
  const text = String(value ?? "");
  let form = forms.get(text);
  if (form === undefined) {
    if (forms.size >= MOST_FORMS) forms.clear();
    form = formOf(text);
    forms.set(text, form);
  }
  return form;
}

/** Tells whether any of a record's texts holds the typed one. */
export type Finder = (...texts: unknown[]) => boolean;

/** Null while nothing is searched for. */
export function finderOf(typed: string): Finder | null {
  const wanted = searchable(typed);
  return wanted ? (...texts) => texts.some((text) => searchable(text).includes(wanted)) : null;
}
