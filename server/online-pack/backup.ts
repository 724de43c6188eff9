import { Refusal } from "../fields.ts";
import { toJson } from "../raw-json.ts";
import { MOST_KEPT } from "../takes.ts";
import { withHeld } from "./given-up.ts";
import { now, type Router } from "./http.ts";
import type { Raw } from "./records.ts";
import { emptyList, OFFICIAL, type PackStore } from "./store.ts";

const TOO_LARGE =
  "پشتیبان تو از جای هر حساب روی سرور بزرگتر شده است و تازه نمیشود. اطلاعات این گوشی سر جایش است؛ از آن پشتیبان کامل بگیر.";

export function backupRoutes({ signedIn }: Router, { users, official }: PackStore): void {
  signedIn("POST /online/backup/push", ({ given: { since, collections }, caller }) => {
    const { id, phone, name, role, isAdmin } = caller;
    const slot = users.get(id);
    // a phone that names the state it knows does not write over what another has sent since
    if (since !== undefined && since !== (slot?.at ?? null)) throw new Refusal("SLOT_CHANGED", 409);
    const categories = collections.get("categories");
    collections.delete("categories");
    const stored = slot?.collections ?? new Map<string, Raw>();
    const whole = [...collections].map(([key, text]) => [key, withHeld(key, text, stored.get(key))] as const);
    const changed = new Map(whole.filter(([key, text]) => !stored.get(key)?.equals(text)));
    const grows = sizeOf(changed) > sizeOf(new Map([...stored].filter(([key]) => changed.has(key))));
    if (grows && sizeOf(new Map([...stored, ...changed])) > MOST_KEPT.backup)
      throw new Refusal(TOO_LARGE, 413);
    const at = later(slot?.at);
    // a list, as its first sign tells
    if (isAdmin && categories?.[0] === emptyList()[0]) official.set(OFFICIAL, { categories, at, by: id });
    users.set(id, { collections: changed, at, phone, name, role });
    return { at };
  });

  /** What the phone has already, by the times it names, is not sent again. */
  signedIn("GET /online/backup/pull", ({ given: { since, officialSince }, caller }) => {
    const slot = users.get(caller.id);
    const catalogue = official.get(OFFICIAL);
    const answer = new Map<string, unknown>([
      ["ok", true],
      ["collections", slot && slot.at !== since ? slot.collections : {}],
      [
        "officialCategories",
        catalogue && catalogue.at !== officialSince ? catalogue.categories : emptyList(),
      ],
      ["officialAt", catalogue?.at ?? null],
      ["at", slot?.at ?? null],
    ]);
    return toJson(answer);
  });
}

const sizeOf = (collections: ReadonlyMap<string, Raw>): number =>
  [...collections.values()].reduce((sum, { length }) => sum + length, 0);

/** Now, but never the same time twice: phones tell two states of a slot by it. */
function later(last: string | null | undefined): string {
  const at = now();
  return last && at <= last ? new Date(Date.parse(last) + 1).toISOString() : at;
}
