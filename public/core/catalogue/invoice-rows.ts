import { readNumber } from "../../common/money.ts";
import type { CatalogItem, InvoiceDraftRow } from "../../common/records.ts";
import { AppDB } from "../db.ts";
import { descriptionOf } from "./tree.ts";

/** The line that an item makes on the next invoice. */
export const invoiceRow = (item: CatalogItem): InvoiceDraftRow => ({
  name: item.name || "",
  price: readNumber(item.price),
  unit: item.unit || "عدد",
  qty: 1,
  count: 1,
  note: descriptionOf(item),
  fromWage: true,
  itemId: item.id || null,
});

/** Leaves lines for the next invoice, all or none; a full store has been told to the user. */
export function pushInvoiceDraft(rows: readonly InvoiceDraftRow[]): boolean {
  const last = rows.at(-1);
  if (!last) return true;
  const add = (key: "invoice" | "invoiceDraftItems") => AppDB.setSync(key, [...AppDB.list(key), ...rows]);
  return AppDB.atomically(
    () => add("invoice") && add("invoiceDraftItems") && AppDB.setSync("pendingInvoiceItem", last),
  );
}
