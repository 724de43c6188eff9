import { idText, isRealCustomer, sameId } from "../../common/ids.ts";
import type { Invoice, Job, PaymentAllocation } from "../../common/records.ts";
import { syncChargesFromDocuments } from "./charges.ts";
import { debtOf, invoiceRemainAmount } from "./debt.ts";
import {
  type DocumentType,
  documentOwner,
  findDocument,
  findInvoicesForJob,
  findJob,
  invoiceCoveredByJob,
  invoiceOwner,
  jobEffectiveChargeAmount,
  linkedJobId,
  newestFor,
  olderThan,
} from "./documents.ts";
import type { Paid } from "./entries.ts";
import { accountOf, activeLedger, change, followUp, isStanding, standingLedger, voidRow } from "./entries.ts";
import { syncAllPaidFlags } from "./flags.ts";
import { paidOnRef } from "./paid.ts";
import { settle } from "./settle.ts";
import { shareOut } from "./share-out.ts";
import {
  cleanupOrphanLedger,
  cutPayments,
  cutUnbookedPayments,
  type Gone,
  moveFromInvoice,
  releaseGoneDocuments,
  sharesIn,
} from "./shares.ts";
import { records, replaceRecords } from "./store.ts";
import { refKey, sum } from "./values.ts";

/** Deleting a job or an invoice takes its debt, and what was paid on it, out of the account. */

const isDocument =
  (refType: unknown, refId: unknown): Gone =>
  (type, id) =>
    refKey(type, id) === refKey(refType, refId);

/** Voids the charges and discounts of a document, whoever's they are. */
export const voidChargesForRef = (refType: unknown, refId: unknown): boolean =>
  change(() => {
    if (!refType || !idText(refId)) return true;
    const named = isDocument(refType, refId);
    for (const row of records("ledger")) {
      const ofDocument = row.type === "charge" || row.type === "discount";
      if (ofDocument && isStanding(row) && named(row.refType, row.refId)) voidRow(row);
    }
    return true;
  }, false);

export const voidPaymentsAndDiscountsForRef = (
  refType: unknown,
  refId: unknown,
  customerId?: unknown,
): boolean =>
  change(() => {
    if (!refType || !idText(refId)) return true;
    const named = isDocument(refType, refId);
    const rows = records("ledger").filter(
      (row) => isStanding(row) && (!customerId || sameId(row.customerId, customerId)),
    );
    for (const row of rows) if (row.type === "discount" && named(row.refType, row.refId)) voidRow(row);
    cutPayments(rows, named);
    cutUnbookedPayments(named, customerId);
    return true;
  }, false);

export function removeDocument(refType: DocumentType, refId: unknown, customerId?: unknown): boolean {
  if (!refType || !idText(refId)) return true;
  return change(() => {
    const concerned = new Set([idText(customerId), documentOwner(refType, refId)]);
    const invoices = refType === "job" ? findInvoicesForJob(refId) : [];
    for (const invoice of invoices) concerned.add(invoiceOwner(invoice));

    const document = findDocument(refType, refId);
    if (refType === "invoice" && document) takeOutInvoice(document as Invoice, concerned);
    else takeOut(refType, refId);

    voidChargesForRef(refType, refId);
    voidPaymentsAndDiscountsForRef(refType, refId);
    for (const id of new Set([...concerned, ...invoices.map(invoiceOwner)])) {
      if (!id) continue;
      followUp(() => {
        cleanupOrphanLedger(id);
        // the money that stays is for all of the job's invoices
        if (refType === "job") return settle(id);
        syncChargesFromDocuments({ id });
        syncAllPaidFlags(id);
      });
    }
    return true;
  }, false);
}

/** Takes out a job alone: its receipts stay, and what they paid on it is the customers' credit. */
export const removeJobOnly = (jobId: string): boolean =>
  change(() => {
    const concerned = new Set([documentOwner("job", jobId), ...findInvoicesForJob(jobId).map(invoiceOwner)]);
    takeOut("job", jobId);
    voidChargesForRef("job", jobId);
    for (const id of concerned) if (id) releaseGoneDocuments(id);
    settle(...concerned);
    return true;
  }, false);

/** The document leaves its store first, so that no sync charges it again. */
function takeOut(refType: DocumentType, refId: unknown): void {
  const id = idText(refId);
  if (!findDocument(refType, id)) return;
  if (refType === "job") {
    replaceRecords(
      "jobs",
      records("jobs").filter((job) => job.id !== id),
    );
  } else {
    replaceRecords(
      "savedInvoices",
      records("savedInvoices").filter((invoice) => invoice.id !== id),
    );
  }
}

function takeOutInvoice(invoice: Invoice, concerned: Set<string>): void {
  const job = findJob(linkedJobId(invoice));
  if (job) concerned.add(job.customerId ?? "");
  const account = accountOf(invoiceOwner(invoice));
  const heirs = heirsOf(invoice);
  let stays = staysBehind(invoice, heirs);
  takeOut("invoice", invoice.id);
  const rows = records("ledger").filter((row) => row.customerId === account);
  for (const { room, ...heir } of heirs) {
    const part = Math.min(stays, room);
    if (part > 0) moveFromInvoice(rows, invoice.id, heir, part);
    stays -= part;
  }
}

type Heir = Pick<PaymentAllocation, "type" | "refId"> & { room: number };

/** The documents that go on billing the same without the invoice, in the order in which its money pays them. */
function heirsOf(invoice: Invoice): Heir[] {
  const newest = newestFor(invoice);
  const room = Number.POSITIVE_INFINITY;
  if (newest.id !== invoice.id) return [{ type: "invoice", refId: newest.id, room }];
  const older = olderThan(invoice);
  const heirs = older
    .filter(({ id }) => !older.some(({ insteadIn }) => insteadIn?.includes(id)))
    .map((one): Heir => ({ type: "invoice", refId: one.id, room: invoiceRemainAmount(null, one) }));
  const jobId = invoiceCoveredByJob(invoice) && linkedJobId(invoice);
  return jobId ? [...heirs, { type: "job", refId: jobId, room }] : heirs;
}

/**
 * What was paid and forgiven on an invoice that its job carries, or that bills the same as another one, was for that
 * work, and stays there. Only where less is charged without the invoice does the money beyond it go with the invoice.
 */
function staysBehind(invoice: Invoice, heirs = heirsOf(invoice)): number {
  const total = ({ paid, discount }: Paid) => paid + discount;
  const onInvoice = total(paidOnRef(invoiceOwner(invoice), "invoice", invoice.id));
  const job = findJob(linkedJobId(invoice));
  if (!job || !invoiceCoveredByJob(invoice))
    return Math.min(
      onInvoice,
      sum(heirs, ({ room }) => room),
    );
  const debt = debtOf("job", job.id)!;
  const charges = jobEffectiveChargeAmount(job, invoice);
  const onJob = total(debt);
  return onInvoice - Math.min(onInvoice, debt.charged - charges, Math.max(0, onJob - charges));
}

/** What was received of a customer, tips included: it leaves the accounts and the reports when he is deleted. */
export const moneyOfCustomer = (customerId: string): number =>
  sum(
    activeLedger(customerId).filter(({ type }) => type === "payment" || type === "bonus"),
    (row) => row.amount,
  );

/** The money received on a document that leaves the account when it is deleted. */
export function moneyGoingWith(type: DocumentType, document: Invoice | Job): number {
  const { id, paidAmount = 0 } = document;
  const owner = documentOwner(type, id);
  const shares = standingLedger(accountOf(owner))
    .filter((row) => row.type === "payment")
    .flatMap(sharesIn)
    .filter((share) => refKey(share.type, share.refId) === refKey(type, id));
  if (!shares.length && !isRealCustomer(owner)) return paidAmount;
  const parts = shareOut(
    type === "invoice" ? staysBehind(document as Invoice) : 0,
    shares.map((share) => share.amount),
  );
  return sum(shares, (share) => (share.autoCredit ? 0 : share.amount - parts[shares.indexOf(share)]!));
}
