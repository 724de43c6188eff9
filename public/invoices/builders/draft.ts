import { converted, TOMAN } from "../../common/currency.ts";
import { isRealCustomer } from "../../common/ids.ts";
import { todayLocal } from "../../common/jalali.ts";
import { readMoney, readNumber } from "../../common/money.ts";
import type { Invoice, InvoiceDraftRow } from "../../common/records.ts";
import { getText } from "../../common/texts.ts";
import { findCustomer } from "../../core/customers/customers.ts";
import { CLASSIC_TITLE, classicRecord, wholeForm } from "../../core/invoices/classic.ts";
import {
  type FormLine,
  findInvoice,
  type InvoiceForm,
  invoiceForm,
  UNTITLED,
} from "../../core/invoices/invoice.ts";
import { type InvoiceSettings, loadSettings, usualTax } from "../../core/invoices/settings.ts";
import { findJob } from "../../core/jobs/record.ts";
import { AppDB, type PutOptions } from "../../core/store/db.ts";
import { type EditDrafts, editDrafts } from "./edit-drafts.ts";

/**
 * What the modern builder opens with, and the draft that it keeps while the user moves between screens. A new
 * invoice and an edit have a draft each, so that neither can end up in the other's place.
 */

export interface OpenInvoice {
  form: InvoiceForm;
  /** The invoice being edited, as it is stored. */
  stored: Invoice | null;
  /** The id to save under, when it is settled already. */
  id: string | null;
}

interface Draft {
  form: Partial<InvoiceForm> & { items: FormLine[] };
  /** When it was written; missing on older ones. */
  at?: number;
}

declare module "../../core/store/stored-keys.ts" {
  interface BookValues {
    invoiceDraft: Draft;
    invoiceEditDrafts: EditDrafts;
  }
}

const NEW_DRAFT = "invoiceDraft";
const edits = editDrafts<InvoiceForm>("invoiceEditDrafts");
/** What other screens hand over. It is taken once: left in place, a row would come back on the next invoice. */
export const HANDED_OVER = [
  "invoiceDraftItems",
  "pendingInvoiceItem",
  "invoiceCustomerId",
  "invoiceCustomerName",
  "invoiceCustomerAlias",
  "invoiceJobId",
];

export function openInvoice(query: URLSearchParams): OpenInvoice {
  const jobId = query.get("jobId") ?? "";
  const editing = ["1", "true"].includes(query.get("edit") ?? "") ? getText("editInvoiceId") : "";
  if (!editing) AppDB.remove("editInvoiceId");
  const stored = editing ? findInvoice(editing) : null;
  if (!stored) return { form: newForm(jobId), stored: null, id: editing || null };

  const form = editForm(stored);
  const going = edits.of(editing, form);
  if (!going) linkJob(form, form.jobId || jobId);
  return { form: going ?? form, stored, id: editing };
}

/** The form that an edit starts from. */
function editForm(stored: Invoice): InvoiceForm {
  const form = invoiceForm(stored);
  form.date ||= todayLocal();
  return form;
}

/** The form that a new invoice starts from. */
export function emptyForm(settings: InvoiceSettings = loadSettings()): InvoiceForm {
  return {
    title: UNTITLED,
    number: settings.autoNum === false ? "" : settings.nextNum,
    date: todayLocal(),
    taxPercent: usualTax(settings),
    dueDays: readNumber(settings.dueDays) || 30,
    customerId: "",
    customerName: "",
    customerIds: [],
    alias: "",
    items: [],
    invDiscount: 0,
    currency: settings.currency || TOMAN,
    jobId: "",
  };
}

function newForm(jobId: string): InvoiceForm {
  const rows = waitingRows();
  const customerId = getText("invoiceCustomerId");
  const customerName = getText("invoiceCustomerName");
  const draft = latestDraft();
  const going = !!draft?.items && continues(draft, rows, { jobId, customerId });
  const form = { ...emptyForm(), ...(going ? draft : {}) };
  const own = going ? draft.items : [];
  form.items = [...own, ...rows.slice(own.length).map((row) => lineOfRow(row, form.currency))];

  if (customerId || customerName) {
    const alias = getText("invoiceCustomerAlias");
    Object.assign(form, { customerId, customerName, alias, customerIds: idsOf(customerId) });
  }
  linkJob(form, jobId || (rows.length ? getText("invoiceJobId") : "") || form.jobId);
  return form;
}

/** A new invoice is one, whichever builder it is open in: what both know of it comes from the one used last. */
function latestDraft(): Draft["form"] | null {
  const own = AppDB.get(NEW_DRAFT);
  const sheet = AppDB.get("nostalgicInvoiceDraft");
  if (!sheet || !isNewer(sheet, own)) return own && { currency: TOMAN, ...own.form };
  const form = invoiceForm(classicRecord("", wholeForm(sheet), loadSettings()));
  const { title, number, customerId, customerName, customerIds, alias, jobId, invDiscount, currency } = form;
  const isPicked = form.date !== dayLeft(sheet);
  return {
    ...own?.form,
    // its lines are the rows that wait
    items: [],
    ...(number ? { number } : {}),
    title: title === CLASSIC_TITLE ? UNTITLED : title,
    ...{ customerId, customerName, customerIds, alias, jobId, invDiscount, currency },
    date: isPicked ? form.date : todayLocal(),
  };
}

/** The day on which a draft was written last. */
export const dayLeft = ({ at }: { at?: number }): string => (at ? todayLocal(new Date(at)) : "");

export const isNewer = (draft: { at?: number }, than?: { at?: number } | null): boolean =>
  !than || (draft.at ?? 0) > (than.at ?? 0);

/**
 * Whether the rows and the hand-off go on with the draft. Other screens add rows behind its own; one that has put its
 * rows in their place, or names another job or customer, begins another invoice. So does an empty page: the party
 * left on it would land on the next customer's invoice.
 */
function continues(
  form: Draft["form"],
  rows: InvoiceDraftRow[],
  handed: { jobId: string; customerId: string },
): boolean {
  const own = form.items.map((line) => rowOfLine(line, form.currency));
  return (
    rows.length > 0 &&
    JSON.stringify(own) === JSON.stringify(rows.slice(0, own.length)) &&
    (!handed.jobId || !form.jobId || handed.jobId === form.jobId) &&
    (!handed.customerId || !form.customerId || handed.customerId === form.customerId)
  );
}

/** The draft's rows and those handed over since. The catalogue writes each addition to three keys. */
export function waitingRows(): InvoiceDraftRow[] {
  const rows = AppDB.list("invoice").filter(Boolean);
  const known = (row: InvoiceDraftRow) =>
    rows.some((other) => other.name === row.name && readMoney(other.price) === readMoney(row.price));
  const added = AppDB.list("invoiceDraftItems").filter(Boolean);
  rows.push(...(rows.length ? added.filter((row) => !known(row)) : added));
  const last = AppDB.get("pendingInvoiceItem");
  if (last?.name && !known(last)) rows.push(last);
  return rows;
}

/** A waiting row as a line of an invoice in this currency. */
export function lineOfRow(row: InvoiceDraftRow, currency: string): FormLine {
  const count = Math.abs(readNumber(row.count ?? row.qty)) || 1;
  return {
    name: row.name ?? "",
    count,
    qty: count,
    price: converted(Math.abs(readMoney(row.price)), row.currency, currency),
    unit: row.unit || "عدد",
    discount: converted(readMoney(row.discount), row.currency, currency),
    discountPercent: readNumber(row.discountPercent),
    discMode: row.discMode ?? "fixed",
    note: row.note ?? "",
    showNote: true,
    showPriceCount: true,
    ...(row.ofJob && { ofJob: row.ofJob }),
  };
}

export const rowOfLine = (line: FormLine, currency = TOMAN): InvoiceDraftRow => ({
  name: line.name,
  price: line.price,
  unit: line.unit,
  count: line.count,
  discount: line.discount,
  discountPercent: line.discountPercent,
  discMode: line.discMode,
  note: line.note,
  ...(line.ofJob && { ofJob: line.ofJob }),
  ...(currency === TOMAN ? {} : { currency }),
});

export const idsOf = (customerId: string): string[] => (isRealCustomer(customerId) ? [customerId] : []);

/** Links the invoice to a job; an invoice without a party takes the job's. */
export function linkJob(form: InvoiceForm, jobId: string): void {
  form.jobId = jobId;
  if (jobId) delete form.lostJobId;
  const job = jobId && !form.customerId && findJob(jobId);
  if (!job) return;
  if (isRealCustomer(job.customerId)) {
    form.customerId = job.customerId;
    form.customerName = findCustomer(job.customerId)?.name ?? form.customerName;
    form.customerIds = idsOf(form.customerId);
  } else {
    form.customerName ||= job.guestName ?? "";
  }
}

/** The user knows that the draft no longer fits into the store. */
let told = false;

/** Answers whether the draft is safe. A refusal is told once, and again to a user who is about to leave. */
export function keepDraft(open: OpenInvoice, leaving = false): boolean {
  const options = told && !leaving ? { refused: "" } : {};
  const kept = storeDraft(open, options);
  told = !kept;
  return kept;
}

function storeDraft({ form, stored, id }: OpenInvoice, options: PutOptions): boolean {
  if (stored && id) {
    const start = editForm(stored);
    return edits.keep(id, start, start, form, options);
  }
  // only what the user has set: the rest follows the settings and the day on which the draft is taken up again
  const settings = loadSettings();
  const start = emptyForm(settings);
  if (settings.autoNum !== false) start.number = form.number;
  const kept = Object.entries(form).filter(
    ([field, value]) => JSON.stringify(value) !== JSON.stringify(start[field as keyof InvoiceForm]),
  );
  const { items, currency } = form;
  const rows = items.map((line) => rowOfLine(line, currency));
  const draft: Draft = { form: { ...Object.fromEntries(kept), items, currency }, at: Date.now() };
  const handed = HANDED_OVER.filter((key) => getText(key));
  // most openings change nothing: the first frame does not wait for the store then
  const known = [AppDB.list("invoice"), AppDB.get(NEW_DRAFT)?.form ?? { items: [], currency }];
  if (!handed.length && JSON.stringify(known) === JSON.stringify([rows, draft.form])) return true;
  const safe = AppDB.atomically(
    () => AppDB.put("invoice", rows, options) && AppDB.put(NEW_DRAFT, draft, options),
  );
  if (safe) for (const key of handed) AppDB.remove(key);
  return safe;
}

/** Drops the draft of an edited invoice, or that of the new one; the other kind stays. */
export function dropDraft(stored: Pick<Invoice, "id"> | null): void {
  AppDB.remove("editInvoiceId");
  if (stored) edits.drop(stored.id);
  else for (const key of [NEW_DRAFT, "invoice", "nostalgicInvoiceDraft", ...HANDED_OVER]) AppDB.remove(key);
}
