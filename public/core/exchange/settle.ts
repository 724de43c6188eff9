import { idText } from "../../common/ids.ts";
import type { Customer, LedgerEntry, Payment } from "../../common/records.ts";
import { together } from "../ledger/entries.ts";
import { fitJobAmounts } from "../ledger/links.ts";
import { editPaymentEntry, revivePayment, voidAllForPaymentId } from "../ledger/payments.ts";
import { settleAccounts } from "../ledger/settle.ts";
import { releaseGoneDocuments } from "../ledger/shares.ts";
import { records } from "../ledger/store.ts";
import { CUSTOMER_DELETED } from "../ledger/values.ts";
import { AppDB } from "../store/db.ts";
import { WORKER_KEYS } from "../trash/entries.ts";
import { reviveRows } from "../trash/ledger-rows.ts";
import { reopenAccount, restoreCustomer, restoreReturned } from "../trash/restore.ts";
import { listAsBooked } from "../workers/payments.ts";
import type { Conflicts } from "./conflicts.ts";

const isBack = (key: "customers" | "workers", id: unknown) => !!AppDB.findById(key, id);

declare module "../store/stored-keys.ts" {
  interface BookValues {
    /** Since an exchange has stored its records until the accounts are settled: the application may end in between. */
    pelmaro_unsettled: { conflicts: Conflicts | null };
  }
}

const UNSETTLED = "pelmaro_unsettled";

/** To be stored in one step with what an exchange brings; `conflicts` where both phones had changed the accounts. */
export function noteUnsettled(conflicts: Conflicts | null): boolean {
  const left = AppDB.get(UNSETTLED);
  if (left && !conflicts) return true;
  const all = left?.conflicts && conflicts ? bothOf(left.conflicts, conflicts) : conflicts;
  return AppDB.put(UNSETTLED, { conflicts: all }, { refused: "" });
}

/** An earlier exchange may have found no room to settle what it had brought. */
const bothOf = (earlier: Conflicts, later: Conflicts): Conflicts => ({
  customers: [...new Set([...earlier.customers, ...later.customers])],
  payments: [...new Set([...earlier.payments, ...later.payments])],
  wanted: [...new Map([...earlier.wanted, ...later.wanted])],
  deleted: [...new Set([...earlier.deleted, ...later.deleted])],
});

/** Whether the accounts are still to be brought up to date. */
export const isUnsettled = (): boolean => !!AppDB.get(UNSETTLED);

/**
 * Brings the accounts up to date after an exchange. A payment and its row in the ledger are records of their own, which
 * may come from different sides: the payment decides. False while the store has no room for it: the next exchange tries
 * again.
 */
export function settleExchange(): boolean {
  const left = AppDB.get(UNSETTLED);
  if (!left) return true;
  try {
    return (
      restoreReturned(left.conflicts?.deleted) &&
      AppDB.atomically(() => {
        settle(left.conflicts);
        listWithTheirRows();
        AppDB.remove(UNSETTLED);
        return true;
      }, "")
    );
  } catch (error) {
    // it would fail each time, and no exchange would come to its end any more
    AppDB.remove(UNSETTLED);
    throw error;
  }
}

function settle(conflicts: Conflicts | null): void {
  // deleted on one phone and changed on the other: he is still there, and so is his account
  reviveRows(CUSTOMER_DELETED, ({ customerId }) => isBack("customers", customerId), {});
  const workers = new Set<string>();
  for (const reason of ["worker_deleted", "orphan_worker"]) {
    const isOfReturned = ({ workerId, refId }: LedgerEntry) => {
      const id = workerId || refId || "";
      return isBack("workers", id) && !!workers.add(id);
    };
    reviveRows(reason, isOfReturned, {});
  }
  for (const id of workers) listAsBooked(id);
  if (!conflicts) return;
  const { customers, payments, wanted } = conflicts;
  for (const [id, customer] of wanted) {
    if (AppDB.findById("customers", id) || restoreCustomer(id)) continue;
    if (customer) reopenAccount(id, customer as Customer);
  }
  together(() => {
    for (const id of new Set(payments)) {
      if (AppDB.findById("payments", id)) bookAsRecorded(id);
      else voidAllForPaymentId(id);
    }
    fitJobAmounts();
    // money taken for a document that the other phone has deleted meanwhile is the customer's credit
    for (const id of customers) releaseGoneDocuments(id);
    settleAccounts(...customers);
  });
  bookWorkersAsRecorded();
}

/** One phone may have moved a receipt while the other corrected it: it is the customer's who has its row by now. */
function listWithTheirRows(): void {
  const owners = new Map<string | undefined, string | undefined>();
  for (const row of AppDB.list("ledger")) if (row.type === "payment") owners.set(row.id, row.customerId);
  const ownerOf = ({ ledgerId, customerId }: Payment) => (customerId && owners.get(ledgerId)) || customerId;
  const receipts = AppDB.list("payments");
  if (receipts.every((one) => ownerOf(one) === one.customerId)) return;
  const listed = receipts.map((one) => ({ ...one, customerId: ownerOf(one) }));
  AppDB.put("payments", listed, { refused: "" });
}

/** Of the rows that a worker's payment has had in the ledger, the one that it names counts and no other. */
function bookWorkersAsRecorded(): void {
  const named = new Map<string, string>();
  for (const { id } of AppDB.list("workers")) {
    for (const prefix of [WORKER_KEYS.payments, WORKER_KEYS.bonuses, WORKER_KEYS.penalties]) {
      for (const one of AppDB.list(`${prefix}${id}`)) if (one.ledgerId) named.set(one.id, one.ledgerId);
    }
  }
  const rows = AppDB.list("ledger");
  const isWrong = ({ id, paymentId, voided, workerId }: LedgerEntry) => {
    const counts = workerId ? named.get(paymentId ?? "") : undefined;
    return counts !== undefined && (counts === id) === !!voided;
  };
  if (!rows.some(isWrong)) return;
  const turned = (row: LedgerEntry) => (isWrong(row) ? { ...row, voided: !row.voided } : row);
  AppDB.put("ledger", rows.map(turned), { refused: "" });
}

function bookAsRecorded(id: string): void {
  const payment = AppDB.findById("payments", id);
  const rows = records("ledger").filter((row) => row.type === "payment" && idText(row.paymentId) === id);
  if (!payment || !rows.length) return;
  if (rows.every((row) => row.voidReason === CUSTOMER_DELETED)) return;
  if (rows.every((row) => row.voided)) revivePayment(payment);
  const row = rows.find((one) => !one.voided);
  const amount = payment.amount - (payment.tipAmount ?? 0);
  if (row && row.amount !== amount) {
    const { allocations = [], jobId = null, invoiceId = null } = payment;
    editPaymentEntry(row.id, { amount, allocations, jobId, invoiceId });
  }
}
