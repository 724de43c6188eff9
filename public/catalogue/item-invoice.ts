/*
 * Asks for a price and a count and adds the item to the invoice draft as one row. The sheet is
 * built once for the module, so the chosen item and the form sit in module variables that
 * `openInvoiceSheet` must fill before it opens the sheet. Both the drawn body and `add` read them
 * from there.
 */
import { html } from "lit-html";
import { readMoney } from "../common/money.ts";
import type { CatalogItem } from "../common/records.ts";
import { invoiceRow } from "../core/catalogue/invoice-rows.ts";
import { shownPrice } from "../core/catalogue/price.ts";
import { openPage, pushInvoiceDraft } from "../shell/links.ts";
import { cancelButton, formSheet } from "../ui/drawn-sheet.ts";
import { moneyField, numberField, tickField } from "../ui/fields.ts";
import { written } from "../ui/written.ts";

/** The sheet that puts an item on the next invoice, with a price and a count. */

let item: CatalogItem;
/**
 * `suggested` and `price` move together: ticking the box restores the official price, and typing a
 * price clears the tick.
 */
const form = { suggested: true, price: 0, count: 1 };

export function openInvoiceSheet(chosen: CatalogItem): void {
  item = chosen;
  // Nothing carries over from the item before; the price starts at the official one.
  Object.assign(form, { suggested: true, price: readMoney(item.price), count: 1 });
  sheet.open();
}

const sheet = formSheet("addToInvoiceSheet", () => {
  // At 0 there is no official price to use, so the price field stays editable even while the box
  // is ticked.
  const official = readMoney(item.price);
  // With an official price of 500 and 700 typed in, ticking the box brings back 500. Without a
  // tick or an official price, the cursor goes to the price field.
  const ticked = () => {
    if (form.suggested && official) form.price = official;
    else document.getElementById("invoicePrice")?.focus();
  };
  const unit = item.unit ? ` / ${item.unit}` : "";
  return {
    title: "افزودن به فاکتور",
    body: html`
      <h3><bdi>${written(item.name || "آیتم")}</bdi></h3>
      <p class="muted">${
        official
          ? `قیمت پیشنهادی: ${shownPrice(official)} تومان${unit}`
          : "قیمت پیشنهادی ثبت نشده — قیمت را خودتان وارد کنید"
      }</p>
      ${tickField("استفاده از قیمت پیشنهادی", form, "suggested", { changed: ticked })}
      ${moneyField("قیمت را وارد کنید", form, "price", {
        id: "invoicePrice",
        placeholder: "مثلاً 1,500,000",
        readonly: form.suggested && official > 0,
        exact: true,
        changed: () => {
          form.suggested = false;
        },
      })}
      ${numberField("تعداد", form, "count", { id: "invoiceCount" })}`,
    actions: html`<button class="btn-primary" type="button" @click=${add}>افزودن</button>${cancelButton()}`,
  };
});

function add(): void {
  // A zero price is allowed once confirmed; refusing leaves the sheet open.
  if (!form.price && !confirm("قیمت صفر است. ادامه؟")) return;
  // An empty or zero count becomes 1.
  const count = form.count || 1;
  // The spread comes first so that the values from the form win over those of `invoiceRow`. The
  // count is written under both names.
  const row = {
    ...invoiceRow(item),
    name: item.name || "آیتم",
    price: form.price,
    count,
    qty: count,
    discount: 0,
  };
  // When the row is not stored, the sheet stays open with its values.
  if (!pushInvoiceDraft(row)) return;
  sheet.close();
  if (confirm("به فاکتور اضافه شد.\nرفتن به ساخت فاکتور؟")) {
    openPage("invoice_select", { mode: "modern", skipChooser: "1" });
  }
}
