import { now, Refusal, type Router, textOf } from "./http.ts";
import type { People } from "./people.ts";
import type { PackStore } from "./store.ts";

/** One room for everybody. */
export function chatRoutes({ signedIn }: Router, { chat, newId, save }: PackStore, { nameOf }: People): void {
  signedIn("get", "/chat", () => ({ messages: chat.list.slice(-300) }));

  signedIn("post", "/chat", ({ body, caller }) => {
    const text = textOf(body.text).trim().slice(0, 2000);
    if (!text) throw new Refusal("empty");
    const id = newId("m", chat);
    const message = chat.set(id, { id, from: caller.id, name: nameOf(caller), text, at: now() });
    chat.cap(2000, 1500);
    save();
    return { message };
  });
}
