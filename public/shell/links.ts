import { dialable } from "../common/phone-number.ts";
import type { Invoice, InvoiceDraftRow } from "../common/records.ts";
import { STORE_FULL, setText } from "../common/texts.ts";
import type { Space } from "../core/catalogue/spaces.ts";
import { customers, findCustomer } from "../core/customers/customers.ts";
import { builderMode, preferredBuilder } from "../core/invoices/builder-choice.ts";
import { takeUpInvoice } from "../core/invoices/unfinished.ts";
import { AppDB } from "../core/store/db.ts";
import type { BookText } from "../core/store/stored-keys.ts";
import type { PageName } from "./pages.ts";

/**
 * Every way from page to page. What a page needs to know travels in its address, or in keys of the store that are
 * written here and nowhere else; the page reads them at its start.
 */

interface Builder {
  jobId?: string;
  edit?: string;
  mode?: string;
  skipChooser?: string;
}

/** What pages take in their address. */
interface Queries {
  customers: { action?: "new" };
  jobs: {
    open?: string;
    filter?: "today" | "todo" | "inprogress" | "postponed" | "done";
    action?: "new" | "appointment";
    date?: string;
    customerId?: string;
  };
  invoices_list: { filter?: "paid" | "unpaid" | "open" };
  invoice_select: Builder;
  invoice_nostalgic: Builder;
  invoice_builder_chooser: Builder;
  workers: { action?: "new" };
  worker_view: { id: string };
  category_manager: { space?: Space; folder?: string };
  contracts: { action?: "new"; filter?: "active" | "finished" | "templates" };
  login: { loggedout?: "1" };
  user_profile: { id: string; name?: string; avatar?: string; key?: string };
  chat: { peer?: string; name?: string; avatar?: string; key?: string };
  portfolio: { tab?: "saved" | "others"; post?: string; new?: "1" };
  learning: { tab?: string };
}

type Query<P extends PageName> = (P extends keyof Queries ? Queries[P] : unknown) & {
  /** Shows the page's tour once more. */
  tour?: "1";
};

/** The address of a page; `part` names the place on it that is shown first. */
export function pageAddress<P extends PageName>(page: P, query?: Query<P>, part = ""): string {
  const given = Object.entries<string | undefined>({ ...query }).filter(([, value]) => value);
  const search = new URLSearchParams(given as [string, string][]).toString();
  return `${page}.html${search && `?${search}`}${part && `#${part}`}`;
}

export function openPage<P extends PageName>(page: P, query?: Query<P>, part?: string): void {
  location.href = pageAddress(page, query, part);
}

/** Opens a page in the place of this one: the web view's own way back does not return here. */
export function replacePage<P extends PageName>(page: P, query?: Query<P>): void {
  location.replace(pageAddress(page, query));
}

/** They name what stands in the price lists, which stay with their user; all others name records of the books. */
type PriceListText = keyof ReturnType<typeof itemTexts> | "itemViewTab";

/**
 * Leaves texts for the page that opens next. False, and the user has been told, when one does not fit: the page would
 * take up what an earlier hand-off left.
 */
function handOver<K extends BookText | PriceListText>(texts: Readonly<Record<K, string>>): boolean {
  if (Object.entries<string>(texts).every(([key, text]) => setText(key, text))) return true;
  alert(STORE_FULL);
  return false;
}

/** Hands a number to the phone's dialler. */
export function callNumber(phone: unknown): void {
  location.href = `tel:${dialable(phone)}`;
}

/** Opens a customer's profile; says so when there is no such customer. */
export function openCustomer(id?: string | null): void {
  const customer = findCustomer(id);
  if (!customer) alert("مشتری پیدا نشد");
  else if (handOver(profileTexts(customer.id))) openPage("customer_view");
}

const positionText = (id: string) => String(customers().findIndex((customer) => customer.id === id));

/** The profile finds the customer by his id; his position in the list is for those who know only that. */
const profileTexts = (id: string) => ({ viewCustomer: positionText(id), viewCustomerId: id });

/** Opens the customer's form, which leads back to his profile. */
export function openCustomerForm(id: string): void {
  const handed = { editCustomerIndex: positionText(id), ...profileTexts(id) };
  if (handOver(handed)) openPage("customers");
}

export const showJobDetail = (id: string): void => {
  if (id) openPage("jobs", { open: id });
};

export function newJobOn(date: string): void {
  if (handOver({ jobPrefillDate: date })) openPage("jobs", { action: "new", date });
}

/** Opens the form of a new job for a customer; the way back leads to his profile. */
export function newJobFor(customerId: string): void {
  const handed = { jobPrefillCustomerId: customerId, ...profileTexts(customerId) };
  if (handOver(handed)) openPage("jobs", { action: "new", customerId });
}

export interface NewInvoice {
  customerId?: string;
  customerName?: string;
  jobId?: string;
  /** The line that a new one begins with. */
  row?: InvoiceDraftRow;
}

/** Starts an invoice for a customer or a job, or goes on with the unfinished one. */
export function newInvoice({ customerId = "", customerName = "", jobId = "", row }: NewInvoice): void {
  const underWay = takeUpInvoice({ customerId, customerName, jobId });
  if (underWay) openPage("invoice_select", { jobId });
  if (underWay !== false) return;
  const handed = {
    invoiceCustomerId: customerId,
    invoiceCustomerName: customerName,
    invoiceCustomerAlias: "",
    invoiceJobId: jobId,
  };
  if (!handOver(handed)) return;
  if (row) AppDB.put("invoice", [...AppDB.list("invoice"), row], { refused: "" });
  openPage("invoice_select", { jobId });
}

/** Adds rows to the draft that the next new invoice starts with; false when the store refused. */
export function pushInvoiceDraft(...rows: InvoiceDraftRow[]): boolean {
  const last = rows.at(-1);
  const append = (key: "invoice" | "invoiceDraftItems") => AppDB.put(key, [...AppDB.list(key), ...rows]);
  return (
    !last ||
    AppDB.atomically(
      () => append("invoice") && append("invoiceDraftItems") && AppDB.put("pendingInvoiceItem", last),
    )
  );
}

/** Opens a saved invoice for editing, in the builder the user has chosen. */
export function editInvoice(id: string): void {
  if (!handOver({ editInvoiceId: id })) return;
  openPage(preferredBuilder(true) === "nostalgic" ? "invoice_nostalgic" : "invoice_select", { edit: "1" });
}

/** Opens a saved invoice as it prints. */
export function viewInvoice(id: string): void {
  if (handOver({ viewInvoiceId: id })) openPage("invoice_view");
}

/** The unsaved invoice that a builder shows in the invoice view. */
export type Preview = Invoice & {
  /** The saved invoice that is being edited; the way back goes on with it. */
  editing?: string;
};

export function openPreview(preview: Preview): void {
  sessionStorage.setItem("previewInvoice", JSON.stringify(preview));
  viewInvoice(preview.id);
}

/** From the preview back to the builder that sent it, with everything as it was. */
export function returnToBuilder({ builder, editing }: Preview) {
  const name = builderMode(builder) === "nostalgic" ? "invoice_nostalgic" : "invoice_select";
  if (!editing) return openPage(name, { mode: "modern", skipChooser: "1" });
  if (handOver({ editInvoiceId: editing })) openPage(name, { edit: "1", mode: "modern" });
}

/** A folder of the catalogue; without an id the top of the list. */
export interface FolderPlace {
  space: Space;
  folderId?: string;
}

/** An item of the catalogue, by its id and, for one that has none yet, by where it stands. */
export interface ItemPlace extends FolderPlace {
  folderPosition: number;
  itemId?: string;
  itemPosition: number;
}

const folderTexts = ({ space, folderId = "" }: FolderPlace) => ({
  wageSpace: space,
  openFolderSpace: space,
  openFolder: folderId,
});

/** Keeps the folder that the catalogue shows, for its next opening and the forms that add to it. */
export const keepOpenFolder = (place: FolderPlace): boolean => handOver(folderTexts(place));

export function openItem(item: ItemPlace, tab: "" | "prices" | "comments" = ""): void {
  if (handOver({ ...itemTexts(item), itemViewTab: tab })) openPage("item_view");
}

export function editItem(item: ItemPlace): void {
  if (handOver(itemTexts(item))) openPage("edit_item");
}

export function newItem(folder: FolderPlace): void {
  if (keepOpenFolder(folder)) openPage("new_item");
}

/** Each value stands under every name by which the item's pages may ask for it. */
function itemTexts({ itemId = "", folderPosition, itemPosition, ...folder }: ItemPlace) {
  const [folderAt, itemAt] = [String(folderPosition), String(itemPosition)];
  return {
    ...folderTexts(folder),
    ...{ openItemId: itemId, editItemId: itemId, viewItemId: itemId },
    ...{ viewCat: folderAt, editCat: folderAt },
    ...{ openItemIndex: itemAt, viewItem: itemAt, editItem: itemAt },
  };
}
