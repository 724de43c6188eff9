import { isObject } from "../../public/common/json.ts";
import { now, type Router } from "./http.ts";
import { jsonChunks, toBytes } from "./json-reader.ts";
import type { Raw } from "./records.ts";
import { emptyList, type PackStore } from "./store.ts";

/** What a phone may keep in its user's slot. */
export const USER_KEYS = [
  "customers",
  "jobs",
  "savedInvoices",
  "payments",
  "ledger",
  "workers",
  "attendance",
  "expenses",
  "myProfile",
  "portfolio",
  "userCategories",
  "appChatThreads",
  "appChatMessages",
] as const;

export function backupRoutes({ signedIn }: Router, { users, official, save }: PackStore): void {
  signedIn("post", "/backup/push", ({ body, caller }) => {
    const sent = isObject(body.collections) ? body.collections : {};
    const { id, phone, name, role, isAdmin } = caller;
    const stored = users.get(id)?.collections;
    const changed = new Map<string, Raw>();
    for (const key of USER_KEYS) {
      if (!Object.hasOwn(sent, key)) continue;
      const text = Buffer.from(JSON.stringify(sent[key]));
      if (!stored?.get(key)?.equals(text)) changed.set(key, text);
    }
    const at = now();
    if (isAdmin && Object.hasOwn(sent, "categories") && Array.isArray(sent.categories)) {
      official.set("", { categories: Buffer.from(JSON.stringify(sent.categories)), at, by: id });
    }
    users.set(id, { collections: changed, at, phone, name, role });
    save();
    return { at };
  });

  signedIn("get", "/backup/pull", ({ caller }) => {
    const slot = users.get(caller.id);
    const catalogue = official.get("");
    const answer = new Map<string, unknown>([
      ["ok", true],
      ["collections", slot?.collections ?? {}],
      ["officialCategories", catalogue?.categories ?? emptyList()],
      ["officialAt", catalogue?.at ?? null],
      ["at", slot?.at ?? null],
    ]);
    return toBytes(jsonChunks(answer));
  });
}
