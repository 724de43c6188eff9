import { COLLECTIONS } from "./team-collections.ts";

/** What a signed-in phone keeps in its user's slot on the server. */
export const BACKUP_KEYS = [
  ...COLLECTIONS,
  "myProfile",
  "portfolio",
  "userCategories",
  "appChatThreads",
  "appChatMessages",
] as const;

export type BackupKey = (typeof BACKUP_KEYS)[number];
