import { invoiceWorth } from "../../common/currency.ts";
import { idText, isRealCustomer } from "../../common/ids.ts";
import type { Invoice, Job } from "../../common/records.ts";
import { debtOf } from "./debt.ts";
import {
  type CustomerRef,
  type DocumentType,
  documentOwner,
  documentsComplete,
  findInvoicesForJob,
  invoiceCharge,
  invoicesForCustomer,
  jobEffectiveChargeAmount,
  jobsForCustomer,
} from "./documents.ts";
import {
  addEntry,
  allRowsOf,
  change,
  changed,
  chargesOf,
  followUp,
  isStanding,
  MOVED_AWAY,
  NOTHING_OWED,
  reviveRow,
  voidRow,
} from "./entries.ts";
import { syncAllPaidFlags } from "./flags.ts";
import { claimMoney, passOn } from "./follow.ts";
import { releaseDocumentsOfOthers } from "./shares.ts";
import { touchGroups } from "./store.ts";
import { CUSTOMER_DELETED, dayOf, refKey, sum, todayISO } from "./values.ts";

/** Keeps one charge row for each document in step with what the document charges. Nobody's documents have none. */

interface Charge {
  refType: DocumentType;
  refId: string;
  amount: number;
  date?: string;
  note: string;
}

export function syncChargesFromDocuments(customer: CustomerRef): boolean {
  const customerId = idText(customer?.id);
  if (!isRealCustomer(customerId)) return true;
  return change(() => {
    const live = new Set<string>();
    const write = (charge: Charge) => {
      live.add(refKey(charge.refType, charge.refId));
      writeCharge(customerId, charge);
    };
    for (const job of jobsForCustomer(customer)) if (job.id) write(chargeOfJob(job));
    const invoices = invoicesForCustomer(customer);
    for (const invoice of invoices) if (invoice.id) write(chargeOfInvoice(invoice));
    if (documentsComplete()) {
      for (const row of allRowsOf(customerId)) {
        const ofDocument = row.refType === "invoice" || row.refType === "job";
        if (
          row.type === "charge" &&
          isStanding(row) &&
          ofDocument &&
          !live.has(refKey(row.refType, row.refId))
        )
          voidRow(row);
      }
    }
    fitDiscounts(customerId);
    adopt(customerId, invoices);
    if (claimMoney(customerId, live)) followUp(() => void syncAllPaidFlags(customerId));
    giveAway(customerId);
    releaseDocumentsOfOthers(customerId);
    return true;
  }, false);
}

/** After money or a discount came, went or changed: what is forgiven fits it again, and the documents say so. */
export const refit = (customerId: unknown): void =>
  followUp(() => {
    syncChargesFromDocuments({ id: idText(customerId) });
    syncAllPaidFlags(customerId);
  });

/**
 * What is forgiven on a document counts for what is left of it after the money, and no more; the rest of the discount
 * waits until the document needs it again. A job and the invoices under it are one debt.
 */
export function fitDiscounts(customerId: string): void {
  const left = new Map<string, number>();
  for (const row of allRowsOf(customerId)) {
    if (row.type !== "discount" || (row.voided && !FITS_AGAIN.includes(row.voidReason ?? ""))) continue;
    const debt = row.refId ? debtOf(row.refType, row.refId) : null;
    if (!debt || documentOwner(row.refType, row.refId) !== customerId) continue;
    const open = left.get(debt.key) ?? Math.max(0, debt.charged - debt.paid);
    const given = row.given ?? row.amount;
    const amount = Math.min(given, open);
    left.set(debt.key, open - amount);
    if (!amount) {
      if (!row.voided) voidRow(row, NOTHING_OWED);
      continue;
    }
    if (row.voided) reviveRow(row);
    if (row.amount === amount) continue;
    row.amount = amount;
    if (amount < given) row.given = given;
    else delete row.given;
    changed(row);
  }
}

const FITS_AGAIN = [NOTHING_OWED, MOVED_AWAY];

/** What was ever forgiven on these documents, also where money has taken its place since. */
export const givenOn = (customerId: string, documents: ReadonlySet<string>): number =>
  sum(
    allRowsOf(customerId).filter(
      (row) =>
        row.type === "discount" &&
        documents.has(refKey(row.refType, row.refId)) &&
        (!row.voided || FITS_AGAIN.includes(row.voidReason ?? "")),
    ),
    (row) => row.given ?? row.amount,
  );

/** Invoices that name no customer get the one they were found to belong to. */
function adopt(customerId: string, invoices: readonly Invoice[]): void {
  const unnamed = invoices.filter((invoice) => !invoice.customerId);
  for (const invoice of unnamed) invoice.customerId = customerId;
  if (unnamed.length) touchGroups("savedInvoices");
}

/** What was taken for documents that are somebody else's now goes to him, and his account follows. */
export function giveAway(customerId: string, moved?: ReadonlySet<string>): void {
  for (const receiver of passOn(customerId, moved)) refit(receiver);
}

function chargeOfJob(job: Job): Charge {
  const billed = sum(findInvoicesForJob(job.id), invoiceWorth);
  const withInvoices = billed > (job.amount ?? 0);
  return {
    refType: "job",
    refId: job.id,
    amount: jobEffectiveChargeAmount(job),
    date: dayOf(job.scheduledAt) || dayOf(job.createdAt),
    note: (job.title || "کار") + (withInvoices ? " (شامل فاکتور)" : ""),
  };
}

const chargeOfInvoice = (invoice: Invoice): Charge => ({
  refType: "invoice",
  refId: invoice.id,
  amount: invoiceCharge(invoice),
  date: invoice.date,
  note: `فاکتور ${invoice.number ?? ""}`,
});

/** The document's row is its first active one, else its first voided one; any other is void, whoever's it is. */
function writeCharge(customerId: string, { refType, refId, amount, date, note }: Charge): void {
  const rows = chargesOf(refType, refId);
  const own = rows.filter((row) => row.customerId === customerId);
  const row = own.find((candidate) => !candidate.voided) ?? own.find(isStanding) ?? own[0];
  for (const other of rows) if (isStanding(other) && (other !== row || amount <= 0)) voidRow(other);
  if (amount <= 0) return;
  if (!row) {
    const charge = { customerId, type: "charge" as const, amount, date: date || todayISO(), note };
    addEntry({ ...charge, refType, refId, synced: true }, "chg");
    return;
  }
  if (row.voided && row.voidReason !== CUSTOMER_DELETED) reviveRow(row);
  if (row.amount === amount && row.note === note && (!date || row.date === date)) return;
  Object.assign(row, { amount, note, date: date || row.date });
  changed(row);
}
