import { BACKUP_KEYS } from "../../public/common/backup-keys.ts";
import { isObject } from "../../public/common/json.ts";
import { withHeld } from "./given-up.ts";
import { now, Refusal, type Router } from "./http.ts";
import { jsonChunks, toBytes } from "./json-reader.ts";
import type { Raw } from "./records.ts";
import { emptyList, type PackStore } from "./store.ts";

export function backupRoutes({ signedIn }: Router, { users, official, save }: PackStore): void {
  signedIn("post", "/backup/push", ({ body, caller }) => {
    const sent = isObject(body.collections) ? body.collections : {};
    const { id, phone, name, role, isAdmin } = caller;
    const slot = users.get(id);
    // a phone that names the state it knows does not write over what another has sent since
    if ("since" in body && body.since !== (slot?.at ?? null)) throw new Refusal("SLOT_CHANGED", 409);
    const stored = slot?.collections;
    const changed = new Map<string, Raw>();
    for (const key of BACKUP_KEYS) {
      if (!Object.hasOwn(sent, key)) continue;
      const text = withHeld(key, Buffer.from(JSON.stringify(sent[key])), stored?.get(key));
      if (!stored?.get(key)?.equals(text)) changed.set(key, text);
    }
    const at = later(slot?.at);
    if (isAdmin && Object.hasOwn(sent, "categories") && Array.isArray(sent.categories)) {
      official.set("", { categories: Buffer.from(JSON.stringify(sent.categories)), at, by: id });
    }
    users.set(id, { collections: changed, at, phone, name, role });
    save();
    return { at };
  });

  /** What the phone has already, by the times it names, is not sent again. */
  signedIn("get", "/backup/pull", ({ request, caller }) => {
    const { since, officialSince } = request.query;
    const slot = users.get(caller.id);
    const catalogue = official.get("");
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
    return toBytes(jsonChunks(answer));
  });
}

/** Now, but never the same time twice: phones tell two states of a slot by it. */
function later(last: string | null | undefined): string {
  const at = now();
  return last && at <= last ? new Date(Date.parse(last) + 1).toISOString() : at;
}
