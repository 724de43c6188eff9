import { parsedObject } from "../../common/json.ts";
import { getText, setText } from "../../common/texts.ts";
import type { InvoiceSettings } from "./settings.ts";

/**
 * Which of the two invoice builders opens. The choice stands in the settings and in texts of its own. It is read
 * before the first paint of a builder's page, so this module does without the store.
 */

export type BuilderMode = "modern" | "nostalgic";

export const CHOOSER_HIDDEN = "invoiceBuilderChooserHide";

const settings = (): Partial<InvoiceSettings> => parsedObject(getText("invoiceSettings"));

/** "classic" is an older name of the same. */
export const builderMode = (mode: unknown): BuilderMode =>
  mode === "nostalgic" || mode === "classic" ? "nostalgic" : "modern";

export function preferredBuilder(editing: boolean): BuilderMode {
  const own = settings().builderMode;
  const text = getText("invoiceBuilderMode");
  return builderMode((editing ? own || text : text || own) || getText("invoiceBuilderLastMode"));
}

export const isChooserHidden = (): boolean =>
  getText(CHOOSER_HIDDEN) === "1" || settings().builderChooserHide === true;

export function rememberBuilder(mode: BuilderMode): void {
  for (const key of ["invoiceBuilderMode", "invoiceBuilderLastMode"]) setText(key, mode);
}

export const isEdit = (query: URLSearchParams): boolean => ["1", "true"].includes(query.get("edit") ?? "");

/**
 * The way to either builder leads over the modern one's page. Answers the page that belongs in its place, with its
 * query; null when the modern builder is the right one.
 */
export function otherThanModern(search: string): string | null {
  const query = new URLSearchParams(search);
  const modern = query.get("mode") === "modern" || query.get("skipChooser") === "1";
  if (isEdit(query)) {
    return modern || preferredBuilder(true) === "modern" ? null : "invoice_nostalgic.html?edit=1";
  }
  if (modern) {
    rememberBuilder("modern");
    return null;
  }
  if (!isChooserHidden()) return `invoice_builder_chooser.html${search}`;
  return preferredBuilder(false) === "nostalgic" ? `invoice_nostalgic.html${search}` : null;
}

/** The chosen builder's address, with the query that led to the choice. */
export function builderAddress(mode: BuilderMode, search: string): string {
  const query = new URLSearchParams(search);
  if (mode === "modern") query.append("mode", "modern");
  const name = mode === "modern" ? "invoice_select" : "invoice_nostalgic";
  return `${name}.html${query.size ? `?${query}` : ""}`;
}
