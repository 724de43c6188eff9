import { withNumbers } from "../../common/texts.ts";

/** HTML as text, for documents that leave the page: to the printer, or into a picture. */
export class Markup {
  constructor(readonly html: string) {}
  toString(): string {
    return this.html;
  }
}

const REFERENCES: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

export const escapeText = (value: unknown): string =>
  String(value ?? "").replace(/[&<>"]/g, (character) => REFERENCES[character]!);

/**
 * The tag of a template: whatever is put into it stands there as text, in quoted attributes too. Only markup made the
 * same way goes in as it is; lists are joined, and false and missing values leave nothing. Words between the elements
 * stand isolated: a Latin name turns no amount or bracket beside it around, and phone numbers in them keep their order.
 */
export function markup(strings: TemplateStringsArray, ...values: unknown[]): Markup {
  return new Markup(
    strings.reduce((html, string, i) => {
      const between = html.lastIndexOf("<") <= html.lastIndexOf(">");
      return html + insert(values[i - 1], between) + string;
    }),
  );
}

const WORDS = /[\p{L}\p{Cf}]/u;

function insert(value: unknown, between: boolean): string {
  if (Array.isArray(value)) return value.map((one) => insert(one, between)).join("");
  if (value instanceof Markup) return value.html;
  const text = value === false ? "" : escapeText(value);
  if (!between) return text;
  const html = [withNumbers(text, (number) => `<bdi dir="ltr">${number}</bdi>`)].flat().join("");
  return WORDS.test(text) ? `<bdi>${html}</bdi>` : html;
}
