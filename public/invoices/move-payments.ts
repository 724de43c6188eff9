/*
 * Adjusts what was paid on an invoice when its customer changes. movePayments compares the
 * customers before and after: releasePayments detaches the invoice from a real customer's
 * payments, while handOver gives nobody's payments to a real one. Both change the ledger through
 * Accounting first and then the matching `payments` records through changePayments. False means
 * that a step was refused, and the steps after it are left out.
 */
import type { Invoice, LedgerEntry, Payment } from "../common/records.ts";
import { Accounting } from "../core/accounting.ts";
import { AppDB } from "../core/db.ts";
import { isRealCustomer } from "./invoice.ts";

/**
 * What was paid on an invoice that has changed hands. Nobody's payments go with it to the customer it turned out to
 * belong to; a customer's own money stays with him, as credit.
 */
export function movePayments(before: Invoice, after: Invoice): boolean {
  const [from, to] = [String(before.customerId ?? ""), String(after.customerId ?? "")];
  if (from === to) return true;
  if (isRealCustomer(from)) return releasePayments(from, after.id);
  // When neither side is a real customer, nothing has to move and that counts as success.
  return !isRealCustomer(to) || handOver(to, after.id);
}

type OnDocuments = Pick<LedgerEntry, "allocations" | "refType" | "refId" | "invoiceId">;

/**
 * A row can point to an invoice through a share of its allocations, its reference or its
 * `invoiceId`; one of them is enough.
 */
const names = ({ allocations, refType, refId, invoiceId }: Partial<OnDocuments>, id: string): boolean =>
  allocations?.some((share) => share.type === "invoice" && share.refId === id) ||
  (refType === "invoice" && refId === id) ||
  invoiceId === id;

function releasePayments(customerId: string, invoiceId: string): boolean {
  const released = new Set<string>();
  for (const row of Accounting.activeLedger(customerId).filter((row) => names(row, invoiceId))) {
    // A discount is voided, a payment is kept but loses its tie to the invoice, and rows of other
    // types stay as they are.
    if (row.type === "discount" && !Accounting.voidEntry(row.id)) return false;
    if (row.type !== "payment") continue;
    if (!Accounting.editPaymentEntry(row.id, without(row, invoiceId))) return false;
    released.add(row.id);
  }
  // A payment without a `ledgerId` is matched by the id derived from its own: payment "7" belongs
  // to row "led_7".
  const ofRow = (payment: Payment) => released.has(payment.ledgerId ?? `led_${payment.id}`);
  const changed = changePayments(ofRow, (payment) => without(payment, invoiceId));
  // Credit is applied only once ledger and records have both let go of the invoice, and only if a
  // payment was released.
  if (changed && released.size) Accounting.applyCustomerCredit(customerId);
  return changed;
}

/**
 * Gives only the fields to change, for a ledger row and a payment record alike. A payment split
 * between invoices A and B keeps its share for B when A is taken out, and references to other
 * documents stay.
 */
function without(payment: Partial<OnDocuments>, invoiceId: string): Partial<LedgerEntry & Payment> {
  const allocations = payment.allocations?.filter(
    (share) => share.type !== "invoice" || share.refId !== invoiceId,
  );
  const direct = payment.refType === "invoice" && payment.refId === invoiceId;
  return {
    allocations: allocations ?? [],
    ...(payment.invoiceId === invoiceId ? { invoiceId: null } : {}),
    ...(direct ? { refType: null, refId: null } : {}),
  };
}

function handOver(customerId: string, invoiceId: string): boolean {
  const rows = Accounting.activeLedger("anon").filter((row) => names(row, invoiceId));
  for (const { id, type } of rows) {
    // Charges are passed over; the other rows are assigned to the new customer.
    if (type !== "charge" && !Accounting.editPaymentEntry(id, { customerId })) return false;
  }
  const booked = new Set(rows.map((row) => row.id));
  const ofInvoice = (payment: Payment) =>
    names(payment as Partial<OnDocuments>, invoiceId) && !isRealCustomer(payment.customerId);
  return changePayments(ofInvoice, (payment) => {
    const ledgerId = payment.ledgerId ?? `led_${payment.id}`;
    // A payment with no row among those just moved is recorded for the customer now, under the
    // same ledger id that its record gets below.
    if (!booked.has(ledgerId)) {
      const { id: paymentId, amount, date, method, note, allocations } = payment;
      const options = { id: ledgerId, paymentId, amount, date, method, note, allocations, invoiceId };
      if (!Accounting.recordPayment(customerId, options)) return null;
    }
    return { customerId, ledgerId };
  });
}

/** Changes some of the `payments` records; false when the store refuses or a change does. */
function changePayments(
  which: (payment: Payment) => boolean,
  change: (payment: Payment) => Partial<Payment> | null,
): boolean {
  // After a refusal the remaining records pass through unchanged, and the list is not stored.
  let refused = false;
  let any = false;
  const payments = AppDB.list<Payment>("payments").map((payment) => {
    if (refused || !payment || !which(payment)) return payment;
    const fields = change(payment);
    if (!fields) refused = true;
    any = true;
    return { ...payment, ...fields };
  });
  // No matching payment is a success without a write; otherwise the whole list is stored in one
  // go.
  return !refused && (!any || AppDB.setSync("payments", payments));
}
