import { readMoney } from "../../common/money.ts";
import { finderOf } from "../../common/search.ts";
import { loadMainCategories, loadUserCategories } from "./spaces.ts";

/** What an invoice line takes from the catalogue. */
export interface Suggestion {
  name: string;
  price: number;
  unit: string;
}

/** The items whose name holds a text, as they lie in the folders; of two of one name the official one. */
export function suggestItems(typed: string, most = 40): Suggestion[] {
  const holds = finderOf(typed);
  const found = new Map<string, Suggestion>();
  if (!holds) return [];
  for (const folder of [...loadMainCategories(), ...loadUserCategories()]) {
    for (const { name, price, unit } of folder.items ?? []) {
      const key = String(name ?? "").trim();
      if (!holds(key) || found.has(key)) continue;
      found.set(key, { name: key, price: readMoney(price), unit: unit || "عدد" });
      if (found.size === most) return [...found.values()];
    }
  }
  return [...found.values()];
}
