import { AppDB } from "../store/db.ts";

const ACCOUNTS = ["savedInvoices", "payments", "ledger"] as const;

/**
 * Calls `then` once the accounts are read, which takes a cheap phone longer than the screen that waits for them: a list
 * first shows how its records were paid by what the ledger noted on them. Each key is read by itself, so that a tap in
 * between is answered.
 */
export function onceAccountsAreRead(
  then: () => void,
  left: readonly (typeof ACCOUNTS)[number][] = ACCOUNTS,
): void {
  const [key, ...others] = left;
  requestAnimationFrame(() =>
    setTimeout(() => {
      if (!key) return then();
      AppDB.list(key);
      onceAccountsAreRead(then, others);
    }),
  );
}
