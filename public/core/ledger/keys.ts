/** The records that say together what each customer owes and has paid: they are exchanged all or none. */
export const ACCOUNT_KEYS = ["customers", "jobs", "savedInvoices", "payments", "ledger"] as const;
export type AccountKey = (typeof ACCOUNT_KEYS)[number];
export const isAccountKey = (key: string): key is AccountKey => ACCOUNT_KEYS.some((one) => one === key);

/** The form of the ledger's rows, as stored under `ledgerVersion`; a ledger without it is built from the records. */
export const LEDGER_VERSION = 3;
