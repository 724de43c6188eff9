/** The record lists that a workshop's members share, each under its key in the store. */
export const COLLECTIONS = [
  "customers",
  "jobs",
  "savedInvoices",
  "payments",
  "ledger",
  "workers",
  "attendance",
  "expenses",
] as const;
export type Collection = (typeof COLLECTIONS)[number];

/** What each worker worked and was paid: a record for each, by his id. */
export const WORKER_RECORDS = "workerRecords";

/** In the backup slot: what the workshop has of the user's books, as his phones tell each other. */
export const TEAM_EXCHANGED = "teamExchanged";
