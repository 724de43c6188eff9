import { idText, isRealCustomer, sameId } from "../../common/ids.ts";
import type { Invoice, Job } from "../../common/records.ts";
import { syncChargesFromDocuments } from "./charges.ts";
import { debtOf } from "./debt.ts";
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
  moveToJob,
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
    for (const id of [...concerned, ...invoices.map(invoiceOwner)]) {
      if (!id) continue;
      followUp(() => {
        cleanupOrphanLedger(id);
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
  const stays = staysOnJob(invoice);
  takeOut("invoice", invoice.id);
  if (!job || !stays) return;
  const rows = records("ledger").filter((row) => row.customerId === job.customerId);
  moveToJob(rows, invoice.id, job.id, stays);
}

/**
 * What was paid and forgiven on an invoice that its job carries was for the job, and stays there. Only where the job
 * would charge less, because the invoice is its amount, does the money beyond it go with the invoice.
 */
function staysOnJob(invoice: Invoice): number {
  const job = findJob(linkedJobId(invoice));
  if (!job || !invoiceCoveredByJob(invoice)) return 0;
  const total = ({ paid, discount }: Paid) => paid + discount;
  const debt = debtOf("job", job.id)!;
  const charges = jobEffectiveChargeAmount(job, invoice);
  const onJob = total(debt);
  const onInvoice = total(paidOnRef(invoiceOwner(invoice), "invoice", invoice.id));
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
    type === "invoice" ? staysOnJob(document as Invoice) : 0,
    shares.map((share) => share.amount),
  );
  return sum(shares, (share) => (share.autoCredit ? 0 : share.amount - parts[shares.indexOf(share)]!));
}
