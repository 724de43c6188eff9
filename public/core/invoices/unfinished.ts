import { isRealCustomer } from "../../common/ids.ts";
import type { Invoice, InvoiceDraftRow } from "../../common/records.ts";
import { AppDB } from "../store/db.ts";

/**
 * Unfinished new invoices. The builders keep one; it makes room for an invoice to another customer or job, waits under
 * its own party, and is taken up when that is invoiced again.
 */

type Party = Pick<Invoice, "customerId" | "customerName" | "jobId">;

interface Unfinished {
  rows: InvoiceDraftRow[];
  /** What each builder holds besides, by its key. */
  forms: Record<string, unknown>;
}

declare module "../store/stored-keys.ts" {
  interface BookValues {
    unfinishedInvoices: Record<string, Unfinished>;
  }
}

const FORMS = ["invoiceDraft", "nostalgicInvoiceDraft"];
/** All that is stored of invoices until they are saved. */
export const UNFINISHED: readonly string[] = [
  ...FORMS,
  ...["invoice", "invoiceDraftItems", "pendingInvoiceItem", "unfinishedInvoices"],
  ...["invoiceEditDrafts", "nostalgicEditDrafts"],
];

/** Empty for an invoice to nobody yet. */
function ownerOf({ jobId, customerId, customerName }: Party): string {
  if (jobId) return `job ${jobId}`;
  return isRealCustomer(customerId) ? `customer ${customerId}` : (customerName ?? "").trim();
}

/** The builder used last knows best. */
function currentOwner(forms: Unfinished["forms"]): string {
  const [modern, classic] = FORMS.map((key) => forms[key]) as [
    { form?: Party; at?: number } | null,
    (Party & { at?: number }) | null,
  ];
  const isClassic = !!classic && (classic.at ?? 0) > (modern?.at ?? 0);
  return ownerOf((isClassic ? classic : (modern?.form ?? classic)) ?? {});
}

/**
 * Readies the builders for an invoice to a party. True when one to it is under way already; null when another's could
 * not be put aside, and the user has been told.
 */
export function takeUpInvoice(party: Party): boolean | null {
  const forms = Object.fromEntries(FORMS.map((key) => [key, AppDB.anyValue(key)]));
  const rows = AppDB.list("invoice");
  const owner = currentOwner(forms);
  const wanted = ownerOf(party);
  if (owner && owner === wanted) return rows.length > 0;

  const unfinished = { ...AppDB.get("unfinishedInvoices") };
  const waiting = unfinished[wanted];
  // lines that were picked since, as in the catalogue, are for the invoice that begins now
  const own = owner ? rows.length - AppDB.list("invoiceDraftItems").length : 0;
  if (own > 0) unfinished[owner] = { rows: rows.slice(0, own), forms };
  delete unfinished[wanted];
  if ((own > 0 || waiting) && !AppDB.put("unfinishedInvoices", unfinished)) return null;

  for (const key of FORMS) {
    if (waiting?.forms[key]) AppDB.putAny(key, waiting.forms[key], { refused: "" });
    else if (owner) AppDB.remove(key);
  }
  if (owner || waiting) AppDB.put("invoice", [...(waiting?.rows ?? []), ...rows.slice(Math.max(0, own))]);
  return !!waiting;
}
