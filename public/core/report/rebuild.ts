/*
 * Rebuilds the customers' accounts one by one within a single Accounting.together call, and counts
 * successes and failures.
 */
import { Accounting } from "../ledger/accounting.ts";
import { AppDB } from "../store/db.ts";
import { AppTrash } from "../trash/trash.ts";

/** Writes every customer's account anew from the documents; what belongs to vanished workers goes. */
export function rebuildFinance(): { rebuilt: number; failed: number } {
  AppTrash.clean();
  Accounting.migrateIfNeeded();
  const customers = AppDB.list("customers").filter(({ id }) => id);
  let rebuilt = 0;
  const stored = Accounting.together(() => {
    for (const { id } of customers) {
      try {
        if (Accounting.rebuildCustomerFinance(id)) rebuilt++;
      } catch (error) {
        // One customer's error is logged and he counts as failed; the others still get their turn.
        console.error("rebuild", error);
      }
    }
    return true;
  });
  // With 5 customers rebuilt but not stored, the answer is 0 rebuilt and 5 failed.
  if (!stored) rebuilt = 0;
  return { rebuilt, failed: customers.length - rebuilt };
}
