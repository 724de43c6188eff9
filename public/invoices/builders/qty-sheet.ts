/*
 * Takes price and quantity for one catalogue item and appends it to the invoice form as a line.
 * openQtySheet resets the shared `picked` state; the fields and keypad change it, and the sheet is
 * drawn from it. The quantity stays text while it is typed, so that an unfinished "2." can be
 * shown, and becomes a number only in confirmQtySheet.
 */
import { html } from "lit-html";
import { byId } from "../../ui/dom.ts";
import { cancelButton, formSheet, saveButton } from "../../ui/drawn-sheet.ts";
import { moneyField, tickField } from "../../ui/fields.ts";
import { toast } from "../../ui/toast.ts";
import { written } from "../../ui/written.ts";
import { page, render, rial } from "./page.ts";

/** The sheet over the catalogue that takes the price and, on a keypad, the quantity of a picked item. */

export interface PickedItem {
  name: string;
  /** In the invoice's currency. */
  price: number;
  unit: string;
  note: string;
}

const KEYS = ["1", "2", "3", "4", "5", "6", "7", "8", "9", ".", "0", "del"];
/**
 * In characters, the decimal point included; digits beyond it are ignored.
 */
const LONGEST = 10;

const picked = {
  item: { name: "", price: 0, unit: "", note: "" } as PickedItem,
  quantity: "1",
  /** The next key replaces the quantity. */
  fresh: true,
  useSuggested: true,
  price: 0,
};

export function openQtySheet(item: PickedItem): void {
  // Everything is reset, so that no quantity or price of the item before carries over.
  Object.assign(picked, { item, quantity: "1", fresh: true, useSuggested: true, price: item.price });
  sheet.open();
}

/** The price is the suggested one and cannot be typed over. */
const isFixed = () => picked.useSuggested && picked.item.price > 0;

/** The quantity after one key of the keypad. */
function press(key: string, { quantity, fresh }: { quantity: string; fresh: boolean }) {
  // Deleting from "12" leaves "1", and deleting again gives "0". A fresh quantity is cleared at
  // once, whatever its length.
  if (key === "del") {
    return fresh || quantity.length <= 1
      ? { quantity: "0", fresh: true }
      : { quantity: quantity.slice(0, -1), fresh: false };
  }
  // On a fresh quantity the point starts "0."; a second point changes nothing.
  if (key === ".") {
    if (fresh) return { quantity: "0.", fresh: false };
    return { quantity: quantity.includes(".") ? quantity : `${quantity}.`, fresh: false };
  }
  // A lone "0" is replaced, so "0" then "5" gives "5" and not "05", while "0." goes on to "0.5".
  if (fresh || quantity === "0") return { quantity: key, fresh: false };
  return { quantity: quantity.length < LONGEST ? quantity + key : quantity, fresh: false };
}

const qtyKey = (key: string) => () => Object.assign(picked, press(key, picked));

function onQtyUseSuggestedChange(): void {
  // With a suggested price in force, a price typed before gives way to it. An item without one
  // never gets here, and its price stays open to typing.
  if (isFixed()) {
    picked.price = picked.item.price;
    return;
  }
  // Drawn first, so that the price field is no longer read-only when it gets the focus.
  sheet.draw();
  byId("qtyCustomPrice").focus();
}

const sheet = formSheet("qtySheet", () => {
  const { item } = picked;
  const unit = item.unit ? ` / ${item.unit}` : "";
  return {
    title: "افزودن به فاکتور",
    back: () => sheet.close(),
    action: { label: "افزودن", run: confirmQtySheet },
    body: html`
      <h3 id="qtyItemName"><bdi>${written(item.name || "کالا")}</bdi></h3>
      <p id="qtyItemMeta" class="muted">
        ${
          item.price
            ? `قیمت پیشنهادی: ${rial(item.price)}${unit}`
            : "قیمت پیشنهادی ثبت نشده — قیمت را خودتان وارد کنید"
        }
      </p>
      ${tickField("استفاده از قیمت پیشنهادی", picked, "useSuggested", {
        id: "qtyUseSuggested",
        changed: onQtyUseSuggestedChange,
      })}
      ${moneyField("قیمت را وارد کنید", picked, "price", {
        id: "qtyCustomPrice",
        placeholder: "قیمت خود را وارد کنید",
        readonly: isFixed(),
        exact: true,
        changed: () => (picked.useSuggested = false),
      })}
      <div class="row spread">
        <span class="field-label">تعداد</span>
        <output id="qtyDisplay">${picked.quantity}</output>
      </div>
      <div class="keypad">
        ${KEYS.map(
          (key) =>
            html`<button type="button" aria-label=${key === "del" ? "پاک کردن" : key} @click=${qtyKey(key)}>${key === "del" ? "⌫" : key}</button>`,
        )}
      </div>`,
    actions: [saveButton("افزودن به فاکتور", confirmQtySheet), cancelButton("لغو")],
  };
});

function confirmQtySheet() {
  const { item, price } = picked;
  // Zero or unreadable text counts as one: "0" and "0." give 1, "2.5" stays 2.5.
  const count = Math.max(0, Number(picked.quantity)) || 1;
  // Declining leaves the sheet open with its input, and no line is added.
  if (!price && !confirm("قیمت صفر است. با قیمت ۰ اضافه شود؟")) return;
  // `price` comes after the spread, so the price from the sheet replaces the item's suggested one.
  page.form.items.push({
    ...item,
    price,
    count,
    qty: count,
    discount: 0,
    discountPercent: 0,
    discMode: "fixed",
    showPriceCount: true,
    showNote: true,
    usedSuggested: isFixed(),
  });
  sheet.close();
  render();
  // the catalogue stays open for the next one, over the lines
  toast(`«${item.name || "کالا"}» به فاکتور اضافه شد`);
}
