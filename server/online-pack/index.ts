import { fileURLToPath } from "node:url";
import type { Application } from "express";
import { settled } from "../data-file.ts";
import { openTokens } from "../tokens.ts";
import { backupRoutes } from "./backup.ts";
import { chatRoutes } from "./chat-room.ts";
import { feedRoutes } from "./feed.ts";
import { allowOrigins, answerFailures, router } from "./http.ts";
import { mediaRoutes } from "./media.ts";
import { people } from "./people.ts";
import { messages, socialRoutes } from "./social.ts";
import { openStore } from "./store.ts";

/**
 * The online service as a pack of routes for a host: a backup slot for each user, the official price list, the public
 * feed with its media, public ids, friends and direct messages. The host parses JSON bodies before the pack's routes
 * run. Settings: `PELMARO_JWT_SECRET`, the key of the session tokens, `PELMARO_ENDED_TOKENS`, the account server's file
 * of those that it has ended, and `PELMARO_ONLINE_DATA`, the data file.
 *
 * The answer is what the host's own social routes need of it.
 */
export function attachOnlinePack(app: Application) {
  if (typeof app?.use !== "function") throw new Error("attachOnlinePack: an HTTP application is required");
  const key = process.env.PELMARO_JWT_SECRET;
  if (!key) throw new Error("attachOnlinePack: the setting PELMARO_JWT_SECRET is required");
  const path = process.env.PELMARO_ONLINE_DATA;
  const store = openStore(path || fileURLToPath(new URL("online-data.json", import.meta.url)));

  allowOrigins(app);
  const routes = router(app, openTokens(key, process.env.PELMARO_ENDED_TOKENS), store.change);
  const known = people(store);
  routes.open("GET /online/health", () => ({
    pack: "online",
    model: "per-user-backup",
    version: "3.5.1",
    directory: store.directory.list.length,
  }));
  backupRoutes(routes, store);
  feedRoutes(routes, store, known, mediaRoutes(routes, store));
  chatRoutes(routes, store, known);
  socialRoutes(routes, store, known);
  answerFailures(app);
  console.log("[pelmaro-online-pack] per-user backup + social mounted");

  const { addMessage, hasMessage, unseenFiles, markSeen } = messages(store);
  /** As the pack's own routes do it. */
  const kept =
    <A extends unknown[]>(act: (...args: A) => unknown) =>
    (...args: A): void =>
      void store.change(() => act(...args));
  return {
    publicIdOf: known.publicIdOf,
    areFriends: known.areFriends,
    endFriendship: kept(known.endFriendship),
    addMessage: kept(addMessage),
    hasMessage,
    unseenFiles,
    markSeen: kept(markSeen),
    /** Resolves when nothing is left to write. */
    settled,
  };
}
