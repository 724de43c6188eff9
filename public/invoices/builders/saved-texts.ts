import { AppDB } from "../../core/store/db.ts";

/** The user's own lists that both builders offer: invoice titles, newest first, and units, in the order added. */

const texts = (key: "invoiceTitles" | "invoiceUnits"): string[] =>
  AppDB.list(key)
    .map((entry) => String(entry ?? "").trim())
    .filter(Boolean);

const MOST_TITLES = 50;

export const savedTitles = (): string[] => texts("invoiceTitles");

export const saveTitle = (title: string): boolean =>
  AppDB.put("invoiceTitles", [title, ...savedTitles()].slice(0, MOST_TITLES), { refused: "" });

export const removeTitle = (title: string): boolean =>
  AppDB.put(
    "invoiceTitles",
    savedTitles().filter((other) => other !== title),
    { refused: "" },
  );

/** The given units and then the user's own. */
export const loadUnits = (builtIn: readonly string[]): string[] => [
  ...new Set([...builtIn, ...texts("invoiceUnits")]),
];

/** Offers to keep a unit that is in no list; the invoice takes it either way. */
export function offerUnit(unit: string, builtIn: readonly string[]): void {
  if (loadUnits(builtIn).includes(unit)) return;
  if (confirm(`این واحد در لیست نیست.\n\n«${unit}»\n\nبه لیست واحدها اضافه شود؟`)) {
    AppDB.put("invoiceUnits", [...texts("invoiceUnits"), unit], { refused: "" });
  }
}
