/*
 * Sums what is paid and what is forgiven on each document of a customer's account, keyed by
 * `refKey`. `paidOnRef` has the ledger migrated first, finds the account and looks one document up
 * in the map that `paidByDocument` builds. That map is kept in the book under the account, and a
 * later read that finds it there needs no second pass.
 */
import { isRealCustomer } from "../../common/ids.ts";
import type { LedgerEntry } from "../../common/records.ts";
import { type DocumentType, documentOwner } from "./documents.ts";
import { accountOf, allRowsOf, book, countsForDocuments, type Paid } from "./entries.ts";
import { ensureMigrated, ledgerVersion } from "./migration.ts";
import { records } from "./store.ts";
import { refKey } from "./values.ts";

/** What has been paid and forgiven on each document, and its mark on invoices and jobs. */

export function paidOnRef(customerId: unknown, refType: DocumentType, refId: unknown): Paid {
  ensureMigrated();
  const account = accountOf(isRealCustomer(customerId) ? customerId : documentOwner(refType, refId));
  const { paid, discount } = paidByDocument(account).get(refKey(refType, refId)) ?? { paid: 0, discount: 0 };
  // A fresh object, so a caller that changes it can't alter the sums kept in the book.
  return { paid, discount };
}

/** One pass over the customer's rows serves all of its documents. */
export function paidByDocument(account: string): Map<string, Paid> {
  const known = book().paid.get(account);
  if (known) return known;
  const result = new Map<string, Paid>();
  const add = (key: string, part: keyof Paid, amount: number) => {
    const sums = result.get(key) ?? { paid: 0, discount: 0 };
    sums[part] += amount;
    result.set(key, sums);
  };
  const rows = allRowsOf(account).filter(countsForDocuments);
  for (const row of rows) {
    if (row.type === "discount" && row.refId) {
      add(refKey(row.refType, row.refId), "discount", row.amount);
    }
    if (row.type === "payment") addPayment(row, row.amount);
  }
  if (ledgerVersion() < 2) addUnbookedPayments();
  book().paid.set(account, result);
  return result;

  function addPayment(payment: PaymentLike, amount: number) {
    // Where there are shares, they alone count and the other references are ignored. Without them
    // the full amount goes to each document named: 300 that names an invoice and a job counts 300
    // on both.
    if (payment.allocations?.length) {
      for (const share of payment.allocations) {
        add(refKey(share.type, share.refId), "paid", share.amount);
      }
    } else {
      for (const key of documentsNamed(payment)) add(key, "paid", amount);
    }
  }

  /** While the migration could not be stored, the older payments count as they are. */
  function addUnbookedPayments() {
    const booked = new Set(
      rows.filter((row) => row.type === "payment").flatMap((row) => [row.paymentId ?? "", row.id]),
    );
    for (const payment of records("payments")) {
      if (booked.has(payment.id)) continue;
      // A payment that names no customer passes here for whichever account is asked, and counts on
      // the documents it names.
      if (payment.customerId && payment.customerId !== account) continue;
      // Without shares, 500 with a tip of 100 counts as 400; a tip above the amount gives 0.
      addPayment(payment, Math.max(0, payment.amount - (payment.tipAmount ?? 0)));
    }
  }
}

export type PaymentLike = Partial<
  Pick<LedgerEntry, "allocations" | "refType" | "refId" | "invoiceId" | "jobId">
>;

/** The documents that a payment names outside its shares. */
export function documentsNamed(payment: PaymentLike): Set<string> {
  const keys = new Set<string>();
  if (payment.refType && payment.refId) keys.add(refKey(payment.refType, payment.refId));
  if (payment.invoiceId) keys.add(refKey("invoice", payment.invoiceId));
  if (payment.jobId) keys.add(refKey("job", payment.jobId));
  return keys;
}
