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

/** What a slot holds. */
export const SLOT_KEYS = [...BACKUP_KEYS, WORKER_RECORDS, TEAM_EXCHANGED] as const;
