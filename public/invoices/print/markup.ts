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
 * same way goes in as it is; lists are joined, and false and missing values leave nothing.
 */
export function markup(strings: TemplateStringsArray, ...values: unknown[]): Markup {
  return new Markup(strings.reduce((html, string, i) => html + insert(values[i - 1]) + string));
}

function insert(value: unknown): string {
  if (Array.isArray(value)) return value.map(insert).join("");
  if (value instanceof Markup) return value.html;
  return value === false ? "" : escapeText(value);
}
