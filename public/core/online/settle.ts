import { idText } from "../../common/ids.ts";
import { AppDB } from "../db.ts";
import { together } from "../ledger/entries.ts";
import { editPaymentEntry, restorePaymentToLedger, voidAllForPaymentId } from "../ledger/payments.ts";
import { settleAccounts } from "../ledger/settle.ts";
import { records } from "../ledger/store.ts";
import { CUSTOMER_DELETED } from "../ledger/values.ts";
import { reviveRows } from "../trash/ledger-rows.ts";
import { restoreReturned } from "../trash/restore.ts";
import type { Conflicts } from "./conflicts.ts";

const isBack = (customerId: unknown) => !!AppDB.findById("customers", customerId);

/**
 * Brings the accounts up to date after two phones had changed them. A payment and its row in the ledger are records
 * of their own, which may come from different sides: the payment decides.
 */
export function settleConflicts({ customers, payments }: Conflicts): void {
  restoreReturned();
  // deleted on one phone and changed on the other: he is still there, and so is his account
  reviveRows(CUSTOMER_DELETED, ({ customerId }) => isBack(customerId), {});
  together(() => {
    for (const id of new Set(payments)) {
      if (AppDB.findById("payments", id)) bookAsRecorded(id);
      else voidAllForPaymentId(id);
    }
    settleAccounts(...customers);
  });
}

function bookAsRecorded(id: string): void {
  const payment = AppDB.findById("payments", id);
  const rows = records("ledger").filter((row) => row.type === "payment" && idText(row.paymentId) === id);
  if (!payment || !rows.length) return;
  if (rows.every((row) => row.voidReason === CUSTOMER_DELETED)) return;
  if (rows.every((row) => row.voided)) restorePaymentToLedger(payment);
  const row = rows.find((one) => !one.voided);
  const amount = payment.amount - (payment.tipAmount ?? 0);
  if (row && row.amount !== amount) {
    const { allocations = [], jobId = null, invoiceId = null } = payment;
    editPaymentEntry(row.id, { amount, allocations, jobId, invoiceId });
  }
}
