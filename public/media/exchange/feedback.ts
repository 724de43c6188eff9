import { isObject, type Json } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import { AppDB } from "../../core/db.ts";

/** What users say of the price list and of each other's work, on its way from one device to another. */

/** What is stored then; null for an incoming value of another kind. */
type Merge = (mine: unknown, incoming: unknown) => unknown;

const isRecord = (value: unknown): value is Json => isObject(value) && !Array.isArray(value);

/** This device's entries stay as they are; those it does not know come first. */
const lists: Merge = (mine, incoming) => {
  if (!Array.isArray(incoming)) return null;
  const known = Array.isArray(mine) ? mine : [];
  const ids = new Set(known.map((entry) => entry?.id));
  return [...incoming.filter((entry) => isRecord(entry) && entry.id && !ids.has(entry.id)), ...known];
};

/** Merges two maps, entry by entry. */
const maps =
  (merge: Merge): Merge =>
  (mine, incoming) => {
    if (!isRecord(incoming)) return null;
    const known = isRecord(mine) ? mine : {};
    const merged = Object.entries(incoming).map(
      ([key, value]) => [key, merge(own(known, key), value)] as const,
    );
    return { ...known, ...Object.fromEntries(merged.filter(([, both]) => both !== null)) };
  };

const fields: Merge = (mine, incoming) =>
  isRecord(incoming) ? { ...(isRecord(mine) ? mine : {}), ...incoming } : null;

/** A player's records are nobody else's. */
const mineFirst: Merge = (mine, incoming) => (isRecord(incoming) ? (mine ?? incoming) : null);

const MERGES: Record<string, Merge> = {
  itemComments: maps(lists),
  priceSuggestions: maps(lists),
  priceTips: maps(lists),
  itemReactions: maps(fields),
  bugReports: lists,
  portfolio: lists,
  pelmaroGameLeaderboard: mineFirst,
  pelmaroGameScores: mineFirst,
};

/** The stored texts of all feedback on this device. */
export function feedbackTexts(): Json {
  AppDB.flush();
  const texts = Object.keys(MERGES).map((key) => [key, localStorage.getItem(key)] as const);
  return Object.fromEntries(texts.filter(([, text]) => text !== null));
}

/**
 * Takes feedback out of another device's store; every other key of it is left alone. A user does not get others'
 * bug notes. Answers the number of keys written.
 */
export function mergeFeedback(store: Json, byUser: boolean): number {
  let written = 0;
  for (const [key, text] of Object.entries(store)) {
    const merge = own(MERGES, key);
    if (!merge || (byUser && key === "bugReports")) continue;
    const mine = AppDB.anyValue(key);
    const merged = merge(mine, parsed(text));
    if (merged !== null && merged !== mine && AppDB.setAny(key, merged)) written++;
  }
  return written;
}

export function parsed(text: unknown): unknown {
  try {
    return JSON.parse(String(text));
  } catch {
    return null;
  }
}
