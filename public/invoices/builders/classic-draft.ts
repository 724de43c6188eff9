import { TOMAN } from "../../common/currency.ts";
import { isRealCustomer } from "../../common/ids.ts";
import { dateText, isoToJalaliParts, todayLocal } from "../../common/jalali.ts";
import type { Customer, Invoice, InvoiceDraftRow } from "../../common/records.ts";
import { getText } from "../../common/texts.ts";
import { findCustomer, getCustomerPhonesArr } from "../../core/customers/customers.ts";
import {
  type ClassicForm,
  type ClassicLine,
  classicForm,
  recordLine,
  sheetLine,
  wholeForm,
} from "../../core/invoices/classic.ts";
import { findInvoice, invoiceRecord } from "../../core/invoices/invoice.ts";
import { nextInvoiceNumber } from "../../core/invoices/numbering.ts";
import { type InvoiceSettings, loadSettings } from "../../core/invoices/settings.ts";
import { findJob } from "../../core/jobs/record.ts";
import { AppDB, type PutOptions } from "../../core/store/db.ts";
import { dayLeft, emptyForm, HANDED_OVER, isNewer, lineOfRow, rowOfLine, waitingRows } from "./draft.ts";
import { type EditDrafts, editDrafts } from "./edit-drafts.ts";

/**
 * What the classic builder opens with, and the drafts that it keeps. As in the modern builder, a new invoice and an
 * edit have one each.
 */

export interface OpenSheet {
  form: ClassicForm;
  /** The invoice being edited, as it is stored. */
  stored: Invoice | null;
}

/** With the moment when it was written; missing on older ones. */
type SheetDraft = ClassicForm & { at?: number };

declare module "../../core/store/stored-keys.ts" {
  interface BookValues {
    nostalgicInvoiceDraft: SheetDraft;
    nostalgicEditDrafts: EditDrafts;
  }
}

export const newLine = (): ClassicLine => ({
  name: "",
  qty: 1,
  unit: "عدد",
  price: 0,
  disc: 0,
  discMode: "fixed",
  suggestPrice: 0,
});

export function openSheet(query: URLSearchParams): OpenSheet {
  const editing = ["1", "true"].includes(query.get("edit") ?? "") ? getText("editInvoiceId") : "";
  if (!editing) AppDB.remove("editInvoiceId");
  const stored = editing ? findInvoice(editing) : null;
  const form = stored
    ? (edits.of(stored.id, classicForm(stored)) ?? editForm(stored))
    : newForm(query.get("jobId") ?? "");
  if (!form.items.length) form.items.push(newLine());
  return { form, stored };
}

const edits = editDrafts<ClassicForm>("nostalgicEditDrafts");

const editForm = (stored: Invoice): ClassicForm => withDefaults(classicForm(stored));

function newForm(jobId: string): ClassicForm {
  const customerId = getText("invoiceCustomerId");
  const job = findJob(jobId || getText("invoiceJobId"));
  const draft = latestDraft();
  const sameOrNone = (handed: string | undefined, own: string) => !handed || !own || handed === own;
  const going =
    !!draft &&
    !draft.editingId &&
    sameOrNone(customerId, draft.customerId) &&
    sameOrNone(job?.id, draft.jobId);

  const form = withDefaults({
    ...wholeForm(going ? draft : null),
    ...(going && hasPickedDay(draft) ? {} : isoToJalaliParts(todayLocal())),
    editingId: null,
  });
  const leftToday = going && dayLeft(draft) === todayLocal();
  if (form.status !== "partial" && !leftToday) form.status = "unpaid";
  form.items = withRows(
    form.items.filter((line) => line.name.trim() || line.price),
    waitingRows(),
    form.currency,
  );

  const customer = findCustomer(customerId);
  const name = getText("invoiceCustomerName");
  if (customer) takeParty(form, customer, getText("invoiceCustomerAlias"));
  else if (name) form.buyerNames = [name];
  if (job) linkJob(form, job.id);
  return form;
}

/** A date that was simply the day of writing follows the day on which the draft is taken up again. */
const hasPickedDay = (draft: SheetDraft): boolean =>
  !!draft.at && dateText(draft) !== dateText(isoToJalaliParts(dayLeft(draft)));

/** As in the modern builder: what both know of the invoice comes from the one used last. */
function latestDraft(): SheetDraft | null {
  const own = AppDB.get("nostalgicInvoiceDraft");
  const modern = AppDB.get("invoiceDraft");
  if (!modern?.form || !isNewer(modern, own)) return own;
  const sheet = wholeForm(own);
  const record = invoiceRecord("", { ...emptyForm(), currency: TOMAN, ...modern.form }, loadSettings());
  const { customerId, customerName, alias, ...form } = classicForm(record);
  // a name written over the party's own is its alias in the other builder
  const called = sheet.buyerNames.find((name) => name.trim()) || sheet.alias || sheet.customerName;
  if (customerId !== sheet.customerId || (alias || customerName) !== called) {
    takeParty(sheet, findCustomer(customerId), alias, customerName);
  }
  const { title, jobId, globalDiscOn, globalDiscMode, globalDisc, currency } = form;
  const number = modern.form.number ? form.number : "";
  return Object.assign(sheet, {
    ...{ customerId, title, number, jobId, globalDiscOn, globalDiscMode, globalDisc, currency },
    ...isoToJalaliParts(modern.form.date || dayLeft(modern)),
    at: modern.at,
  });
}

/**
 * The draft's lines with those that wait. Both builders keep their lines among the waiting rows, where other screens
 * add further ones: an invoice begun in one builder goes on in the other, and no line of the draft is lost.
 */
function withRows(typed: ClassicLine[], rows: InvoiceDraftRow[], currency: string): ClassicLine[] {
  const own = rowsOf(typed, currency);
  const lines = rows.map((row) => sheetLine(lineOfRow(row, currency)));
  if (JSON.stringify(own) === JSON.stringify(rows.slice(0, own.length))) {
    return [...typed, ...lines.slice(own.length)];
  }
  const waits = (line: ClassicLine) =>
    lines.some(({ name, price }) => name === line.name && price === line.price);
  return [...lines, ...typed.filter((line) => !waits(line))];
}

const rowsOf = (lines: readonly ClassicLine[], currency: string): InvoiceDraftRow[] =>
  lines.filter((line) => line.name.trim()).map((line) => rowOfLine(recordLine(line), currency));

/** Fills what the sheet lacks out of the settings. */
function withDefaults(form: ClassicForm, settings: InvoiceSettings = loadSettings()): ClassicForm {
  const { bizName, bizNames, bizPhone, bizPhones, bizAddress, bizAddresses } = settings;
  const fill = (own: string[], ...choices: (string[] | undefined)[]) =>
    own.some((entry) => entry.trim())
      ? own
      : (choices.find((list) => Array.isArray(list) && list[0]) ?? [""]);
  return {
    ...form,
    number: form.number || nextInvoiceNumber(settings),
    currency: form.currency || settings.currency || TOMAN,
    sellerNames: fill(form.sellerNames, [bizName], bizNames),
    sellerPhones: fill(form.sellerPhones, chosenFirst(bizPhone, bizPhones)),
    sellerAddresses: fill(form.sellerAddresses, chosenFirst(bizAddress, bizAddresses)),
    payName: form.payName || settings.payName,
    payCard: form.payCard || settings.payCard,
    payAccount: form.payAccount || settings.payAccount,
    payIban: form.payIban || settings.payIban,
  };
}

/** The first of several is the one that other papers print. */
const chosenFirst = (chosen: string, all?: string[]): string[] =>
  [...new Set([chosen, ...(Array.isArray(all) ? all : [])])].filter(Boolean);

const FILLED = [
  "number" as const,
  ...(["sellerNames", "sellerPhones", "sellerAddresses"] as const),
  ...(["payName", "payCard", "payAccount", "payIban"] as const),
];

/** What nobody typed follows the settings and the invoices saved before the draft is taken up again. */
function withoutDefaults(form: ClassicForm): ClassicForm {
  const empty = wholeForm(null);
  const filled = withDefaults(empty);
  const untouched = FILLED.filter((key) => JSON.stringify(form[key]) === JSON.stringify(filled[key]));
  return { ...form, ...Object.fromEntries(untouched.map((key) => [key, empty[key]])) };
}

/**
 * Gives the invoice its party, and the buyer's box that customer's details. What the former party left there goes with
 * it; what the user typed stays when the new party has nothing to put in its place.
 */
export function takeParty(
  form: ClassicForm,
  customer: Customer | null,
  alias: string,
  name = customer?.name ?? "",
): void {
  const before = findCustomer(form.customerId);
  const next = (own: string[], former: string[], wanted: string[]) => {
    if (wanted.length) return wanted;
    return former.length && own.join() === former.join() ? [""] : own;
  };
  const addressOf = (party: Customer | null) => [party?.address ?? ""].filter(Boolean);
  const phonesOf = (party: Customer | null) => (party ? getCustomerPhonesArr(party) : []);
  form.buyerPhones = next(form.buyerPhones, phonesOf(before), phonesOf(customer));
  form.buyerAddresses = next(form.buyerAddresses, addressOf(before), addressOf(customer));
  if (alias || name) form.buyerNames = [alias || name];
  Object.assign(form, { customerId: customer?.id ?? "", customerName: name, alias });
}

/** Links the invoice to a job; an invoice without a party takes the job's. */
export function linkJob(form: ClassicForm, jobId: string): void {
  form.jobId = jobId;
  const job = findJob(jobId);
  if (form.customerId || !isRealCustomer(job?.customerId)) return;
  const customer = findCustomer(job.customerId);
  if (customer) takeParty(form, customer, form.alias);
  else form.customerId = job.customerId;
}

/** The user knows that the draft no longer fits into the store. */
let told = false;

/** Answers whether the draft is safe. A refusal is told once, and again to a user who is about to leave. */
export function keepSheet(open: OpenSheet, leaving = false): boolean {
  const options = told && !leaving ? { refused: "" } : {};
  told = !storeDraft(open, options);
  return !told;
}

function storeDraft({ form, stored }: OpenSheet, options: PutOptions): boolean {
  if (stored) return edits.keep(stored.id, classicForm(stored), editForm(stored), form, options);
  const safe = AppDB.atomically(
    () =>
      AppDB.put("invoice", rowsOf(form.items, form.currency), options) &&
      AppDB.put("nostalgicInvoiceDraft", { ...withoutDefaults(form), at: Date.now() }, options),
  );
  // taken once: left in place, it would come back on the next invoice
  if (safe) drop(HANDED_OVER);
  return safe;
}

function drop(keys: readonly string[]): void {
  for (const key of keys) if (getText(key)) AppDB.remove(key);
}

/** Drops the draft of an edited invoice, or that of the new one; the other kind stays. */
export function dropSheet(stored: Pick<Invoice, "id"> | null): void {
  AppDB.remove("editInvoiceId");
  if (stored) edits.drop(stored.id);
  else drop(["nostalgicInvoiceDraft", "invoiceDraft", "invoice", ...HANDED_OVER]);
}
