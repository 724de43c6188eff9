import { render as draw, html } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { readNumber, toman } from "../../common/money.ts";
import { byId, isTicked } from "../../ui/dom.ts";
import { closeSheet, openSheet } from "../../ui/sheets.ts";
import { groupTyped, sheetHead, typedAmount } from "./fields.ts";
import { page, render } from "./page.ts";

/** The sheet over the catalogue that takes the price and, on a keypad, the quantity of a picked item. */

export interface PickedItem {
  name: string;
  price: number;
  unit: string;
  note: string;
}

const KEYS = ["1", "2", "3", "4", "5", "6", "7", "8", "9", ".", "0", "del"];
const LONGEST = 10;

const sheet = {
  item: null as PickedItem | null,
  quantity: "1",
  /** The next key replaces the quantity. */
  fresh: true,
  useSuggested: true,
  price: "",
};
const element = () => byId("qtySheet");
const close = () => closeSheet(element());

export function openQtySheet(item: PickedItem): void {
  Object.assign(sheet, { item, quantity: "1", fresh: true, useSuggested: true, price: suggested(item) });
  drawSheet();
  openSheet(element(), () => {
    sheet.item = null;
  });
}

const suggested = (item: PickedItem | null) => (item?.price ? groupTyped(String(item.price)) : "");

/** The quantity after one key of the keypad. */
function press(key: string, { quantity, fresh }: { quantity: string; fresh: boolean }) {
  if (key === "del") {
    return fresh || quantity.length <= 1
      ? { quantity: "0", fresh: true }
      : { quantity: quantity.slice(0, -1), fresh: false };
  }
  if (key === ".") {
    if (fresh) return { quantity: "0.", fresh: false };
    return { quantity: quantity.includes(".") ? quantity : `${quantity}.`, fresh: false };
  }
  if (fresh || quantity === "0") return { quantity: key, fresh: false };
  return { quantity: quantity.length < LONGEST ? quantity + key : quantity, fresh: false };
}

function qtyKey(key: string): void {
  Object.assign(sheet, press(key, sheet));
  drawSheet();
}

function onQtyUseSuggestedChange(event: Event): void {
  sheet.useSuggested = isTicked(event);
  const fixed = sheet.useSuggested && !!sheet.item?.price;
  if (fixed) sheet.price = suggested(sheet.item);
  drawSheet();
  if (!fixed) document.getElementById("qtyCustomPrice")?.focus();
}

function onQtyPriceTyped(event: Event): void {
  sheet.price = typedAmount(event);
  sheet.useSuggested = false;
  drawSheet();
}

function drawSheet(): void {
  const { item, useSuggested } = sheet;
  const unit = item?.unit ? ` / ${item.unit}` : "";
  draw(
    html`
      <div class="sheet" role="dialog" aria-label="افزودن به فاکتور">
        ${sheetHead("افزودن به فاکتور", close, { label: "افزودن", run: confirmQtySheet })}
        <div class="sheet-body">
          <h3 id="qtyItemName">${item?.name || "کالا"}</h3>
          <p id="qtyItemMeta" class="muted">
            ${
              item?.price
                ? `قیمت پیشنهادی: ${toman(item.price)}${unit}`
                : "قیمت پیشنهادی ثبت نشده — قیمت را خودتان وارد کنید"
            }
          </p>
          <label class="choice">
            <input id="qtyUseSuggested" type="checkbox" .checked=${live(useSuggested)} @change=${onQtyUseSuggestedChange}>
            <span>استفاده از قیمت پیشنهادی</span>
          </label>
          <label class="field">
            <span class="field-label">قیمت را وارد کنید</span>
            <input
              id="qtyCustomPrice"
              inputmode="numeric"
              data-no-format="1"
              placeholder="قیمت خود را وارد کنید"
              ?readonly=${useSuggested && !!item?.price}
              .value=${live(sheet.price)}
              @input=${onQtyPriceTyped}
            >
          </label>
          <div class="row spread">
            <span class="field-label">تعداد</span>
            <output id="qtyDisplay">${sheet.quantity}</output>
          </div>
          <div class="keypad">
            ${KEYS.map(
              (key) =>
                html`<button type="button" aria-label=${key === "del" ? "پاک کردن" : key} @click=${() => qtyKey(key)}>${key === "del" ? "⌫" : key}</button>`,
            )}
          </div>
        </div>
        <div class="sheet-actions">
          <button class="btn-primary" type="button" @click=${confirmQtySheet}>افزودن به فاکتور</button>
          <button class="btn-neutral" type="button" @click=${close}>لغو</button>
        </div>
      </div>`,
    element(),
  );
}

function confirmQtySheet() {
  const { item } = sheet;
  if (!item) return close();
  const count = Math.max(0, Number(sheet.quantity)) || 1;
  const usedSuggested = sheet.useSuggested && item.price > 0;
  const price = usedSuggested ? item.price : readNumber(sheet.price);
  if (!price && !confirm("قیمت صفر است. با قیمت ۰ اضافه شود؟")) return;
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
    usedSuggested,
  });
  close();
  render();
}
