import type { Invoice } from "../common/records.ts";
import { getText, handOver } from "../common/texts.ts";
import { customerPosition } from "../core/customers/customers.ts";
import { storedSettings } from "../core/invoices/settings.ts";
import { isShipped, openPage } from "./pages.ts";

/** Opens a customer's profile, which goes by position; says so when there is no such customer. */
export function openCustomer(id: unknown): void {
  const position = customerPosition(id);
  if (position < 0) alert("مشتری پیدا نشد");
  else if (handOver({ viewCustomer: String(position) })) openPage("customer_view");
}

/** Hands a number to the phone's dialler. */
export function callNumber(phone: unknown): void {
  location.href = `tel:${String(phone).replace(/\s/g, "")}`;
}

export const showJobDetail = (id: string): void => {
  if (id) openPage("jobs", { open: id });
};

export const isClassic = (mode: unknown): boolean => mode === "nostalgic" || mode === "classic";

/** Opens a saved invoice for editing, in the builder the user has chosen. */
export function editInvoice(id: string): void {
  if (!handOver({ editInvoiceId: id })) return;
  const mode =
    storedSettings().builderMode || getText("invoiceBuilderMode") || getText("invoiceBuilderLastMode");
  const classic = isClassic(mode) && isShipped("invoice_nostalgic");
  openPage(classic ? "invoice_nostalgic" : "invoice_select", { edit: "1" });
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
  const name = isClassic(builder) ? "invoice_nostalgic" : "invoice_select";
  if (!editing) return openPage(name, { mode: "modern", skipChooser: "1" });
  if (handOver({ editInvoiceId: editing })) openPage(name, { edit: "1", mode: "modern" });
}
