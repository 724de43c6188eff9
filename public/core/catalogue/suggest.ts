import { readMoney } from "../../common/money.ts";
import { finderOf } from "../../common/search.ts";
import { loadMainCategories, loadUserCategories } from "./spaces.ts";

/** What an invoice line takes from the catalogue. */
export interface Suggestion {
  name: string;
  price: number;
  unit: string;
}

/** The items whose name holds a text, as they lie in the folders; the user's own first, for their prices are his. */
export function suggestItems(typed: string, most = 40): Suggestion[] {
  const holds = finderOf(typed);
  const found = new Map<string, Suggestion>();
  if (!holds) return [];
  for (const folder of [...loadUserCategories(), ...loadMainCategories()]) {
    for (const { name, price, unit } of folder.items ?? []) {
      if (!holds(name)) continue;
      const item = { name: name.trim(), price: readMoney(price), unit: unit || "عدد" };
      const key = JSON.stringify(item);
      if (found.has(key)) continue;
      found.set(key, item);
      if (found.size === most) return [...found.values()];
    }
  }
  return [...found.values()];
}
