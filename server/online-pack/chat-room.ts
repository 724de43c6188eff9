/*
 * Reads and adds to one message table shared by all signed-in callers; a message's sender id and
 * name come from the caller, while the request gives only the text.
 */
import { Refusal } from "../fields.ts";
import { newestFairly } from "../shares.ts";
import { now, type Router } from "./http.ts";
import type { People } from "./people.ts";
import type { PackStore } from "./store.ts";

/** One room for everybody. */
export function chatRoutes({ signedIn }: Router, { chat, newId }: PackStore, { nameOf }: People): void {
  signedIn("GET /online/chat", () => ({ messages: newestFairly(chat.list, 300, ({ from }) => from) }));

  signedIn("POST /online/chat", ({ given, caller }) => {
    // Trimmed before the check, so blanks alone are refused too.
    const text = given.text.trim();
    if (!text) throw new Refusal("empty");
    const id = newId("m", chat);
    const message = chat.set(id, { id, from: caller.id, name: nameOf(caller), text, at: now() });
    chat.cap(2000, 1500);
    return { message };
  });
}
