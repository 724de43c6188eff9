import { converted, invoiceWorth } from "../../common/currency.ts";
import { idText } from "../../common/ids.ts";
import type { Invoice, LedgerEntry, PaymentAllocation } from "../../common/records.ts";
import { findJob, linkedJobId } from "./documents.ts";
import { changed, chargesOf, isStanding } from "./entries.ts";
import { saveInvoice } from "./links.ts";
import { resizeTips } from "./payments.ts";
import { totalOf } from "./share-out.ts";
import { mirrorInPayments, sharesIn } from "./shares.ts";
import { records, runStep, touch, touchRecord } from "./store.ts";

/**
 * Earlier versions counted an invoice's total as toman, whatever its currency: one in rial was owed ten times over, and
 * paid and put into its job's amount in that number. All of that becomes what the invoice is worth.
 */
export const countRialWorth = (): boolean =>
  runStep(() => {
    const former = records("savedInvoices").filter(wasCountedInFull);
    // the money first: what the invoices no longer charge would be credit
    if (former.length) countMoney(former);
    for (const invoice of former) {
      const job = findJob(linkedJobId(invoice));
      const amount = job?.amount ?? 0;
      const isTyped =
        amount < (invoice.total ?? 0) ||
        ((invoice as { _jobAmount?: number })._jobAmount ?? amount) !== amount;
      if (job && invoice._lastAppliedTotal && isTyped) {
        touchRecord("savedInvoices", invoice);
        invoice._lastAppliedTotal = invoiceWorth(invoice);
      }
      saveInvoice(invoice);
    }
    return true;
  }, false);

/** What it charged, or put into its job's amount, says so; since then that is its worth. */
function wasCountedInFull(invoice: Invoice): boolean {
  const { total, _lastAppliedTotal } = invoice;
  if (!total || invoiceWorth(invoice) === total) return false;
  return (
    _lastAppliedTotal === total ||
    chargesOf("invoice", invoice.id).some((row) => isStanding(row) && row.amount === total)
  );
}

function countMoney(former: readonly Invoice[]): void {
  const payments = records("ledger").filter((row) => row.type === "payment" && isStanding(row));
  const paid = new Map<string, number>();
  for (const { type, refId, amount } of payments.flatMap(ownShares)) {
    if (type === "invoice") paid.set(refId, (paid.get(refId) ?? 0) + amount);
  }
  // not more than an invoice is worth was toman all along
  const over = former.filter((invoice) => (paid.get(invoice.id) ?? 0) > invoiceWorth(invoice));
  const worthOf = new Map(over.map(({ id }) => [id, inParts()]));
  const isOver = ({ type, refId }: PaymentAllocation) => type === "invoice" && worthOf.has(refId);

  const cut = new Map<LedgerEntry, number>();
  for (const row of payments) {
    const own = ownShares(row);
    if (!own.some(isOver)) continue;
    const allocations = own.map((share) => (isOver(share) ? worthOf.get(share.refId)!(share) : share));
    const free = row.amount - totalOf(own);
    // what a receipt for nothing else held beyond that was typed in the same number
    const isWhole = own.every(isOver);
    const amount = totalOf(allocations) + (isWhole ? tenth(free) : free);
    if (isWhole) countTip(row);
    else allocations.push(...sharesIn(row).filter((share) => share.autoCredit));
    cut.set(row, row.amount - amount);
    Object.assign(row, { amount, allocations });
    changed(row);
  }
  for (const row of records("ledger")) {
    const worth = row.type === "discount" && row.refType === "invoice" && worthOf.get(idText(row.refId));
    if (!worth || !isStanding(row)) continue;
    row.amount = worth({ type: "invoice", refId: row.refId!, amount: row.amount }).amount;
    delete row.given;
    changed(row);
  }
  if (cut.size) mirrorInPayments(cut);
}

/** Without the credit that the ledger itself placed there: that was paid for something else. */
const ownShares = (row: LedgerEntry): PaymentAllocation[] =>
  sharesIn(row).filter((share) => !share.autoCredit);

const tenth = (amount: number): number => Math.round(converted(amount, "ریال"));

/** What the shares of one invoice become, one after the other: together exactly a tenth. */
function inParts() {
  let [counted, given] = [0, 0];
  return (share: PaymentAllocation): PaymentAllocation => {
    const { remainBefore, discountAmount } = share;
    counted += share.amount;
    const amount = tenth(counted) - given;
    given += amount;
    return {
      ...share,
      amount,
      ...(remainBefore && { remainBefore: tenth(remainBefore) }),
      ...(discountAmount && { discountAmount: tenth(discountAmount) }),
    };
  };
}

function countTip({ paymentId }: LedgerEntry): void {
  const payment = records("payments").find(({ id }) => id === paymentId);
  if (!payment?.tipAmount) return;
  const tipAmount = tenth(payment.tipAmount);
  resizeTips(payment, tipAmount);
  payment.amount += tipAmount - payment.tipAmount;
  payment.tipAmount = tipAmount;
  delete payment.madeUp;
  touch("payments");
}
