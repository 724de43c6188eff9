import { COLLECTIONS, TEAM_EXCHANGED, WORKER_RECORDS } from "./team-collections.ts";

/** What a signed-in phone keeps in its user's slot on the server. */
export const BACKUP_KEYS = [
  ...COLLECTIONS,
  "myProfile",
  "portfolio",
  "userCategories",
  "appChatThreads",
  "appChatMessages",
  "invoiceSettings",
] as const;

export type BackupKey = (typeof BACKUP_KEYS)[number];

/** What a slot can hold. The server says so in each answer; one of an earlier version says nothing. */
export const SLOT_KEYS = [...BACKUP_KEYS, WORKER_RECORDS, TEAM_EXCHANGED] as const;

/** What a server that says nothing keeps none of. */
export const LATER_KEYS: readonly string[] = ["invoiceSettings", WORKER_RECORDS, TEAM_EXCHANGED];
