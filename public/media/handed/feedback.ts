import { isObject, type Json } from "../../common/json.ts";
import { mergeActivityIntoLive } from "../../core/community/live.ts";
import { type Incoming, withEntries } from "../../core/community/remarks.ts";
import { AppDB } from "../../core/store/db.ts";

/** What users say of the price list and of each other's work, on its way from one device to another. */

const KEYS = [
  "itemComments",
  "priceSuggestions",
  "priceTips",
  "itemReactions",
  "bugReports",
  "portfolio",
  "pelmaroGameLeaderboard",
  "pelmaroGameScores",
] as const;

/** The stored texts of all feedback on this device. */
export function feedbackTexts(): Json {
  AppDB.flush();
  const texts = KEYS.map((key) => [key, localStorage.getItem(key)] as const);
  return Object.fromEntries(texts.filter(([, text]) => text !== null));
}

/**
 * Takes feedback out of another device's store, beside this device's own; every other key of it is left alone. A user
 * does not get others' bug notes. Answers the number of keys that changed.
 */
export function mergeFeedback(
  store: Json,
  byUser: boolean,
  from: { at?: string; displayName: string },
): number {
  const before = feedbackTexts();
  const given = (key: (typeof KEYS)[number]) => (Object.hasOwn(store, key) ? parsed(store[key]) : null);
  mergeActivityIntoLive({
    at: from.at,
    user: { deviceId: "bridge", displayName: from.displayName },
    activity: {
      portfolio: given("portfolio"),
      itemComments: given("itemComments"),
      priceTips: given("priceTips"),
      itemReactions: given("itemReactions"),
    },
  });
  addEntries("priceSuggestions", given("priceSuggestions"));
  if (!byUser) addEntries("bugReports", { "": given("bugReports") });
  // a player's records are nobody else's
  for (const key of ["pelmaroGameLeaderboard", "pelmaroGameScores"] as const) {
    if (isObject(given(key)) && !before[key]) AppDB.putAny(key, given(key), { refused: "" });
  }
  const after = feedbackTexts();
  return KEYS.filter((key) => after[key] !== before[key]).length;
}

/** The entries that this device does not know come first; a bare list counts as one under no name. */
function addEntries(key: "priceSuggestions" | "bugReports", incoming: unknown): void {
  const news = Object.entries(isObject(incoming) ? incoming : {}).flatMap(([name, list]) =>
    (Array.isArray(list) ? list : [])
      .filter((entry) => isObject(entry) && entry.id)
      .map((entry): Incoming<{ id: string }> => ({ key: name, entry }))
      .reverse(),
  );
  const mine = AppDB.anyValue(key);
  const { lists, changed } = withEntries(key === "bugReports" ? { "": mine } : mine, news);
  if (changed) AppDB.putAny(key, key === "bugReports" ? lists[""] : lists, { refused: "" });
}

function parsed(text: unknown): unknown {
  try {
    return JSON.parse(String(text));
  } catch {
    return null;
  }
}
