import { readMoney } from "../../common/money.ts";
import type { CatalogItem, InvoiceDraftRow } from "../../common/records.ts";
import { descriptionOf } from "./tree.ts";

/** The line that an item makes on the next invoice. */
export const invoiceRow = (item: CatalogItem): InvoiceDraftRow => ({
  name: item.name || "",
  price: readMoney(item.price),
  unit: item.unit || "عدد",
  qty: 1,
  count: 1,
  note: descriptionOf(item),
  fromWage: true,
  itemId: item.id || null,
});
