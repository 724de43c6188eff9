/*
 * Draws the form for adding or editing an item and passes the result to the page that opened it.
 * One `form` object holds the state: the fields, the picture picker, the calculator and the unit
 * list write to it, and a redraw shows it. The two sheets exist once for the module, so each
 * opening first stores the callback that carries the chosen value back to the form. On saving, the
 * caller's `save` decides whether the item was stored, and only then does `leave` run. `mayStay`
 * is a separate check for a page to make before it shows the form.
 */
import { html, nothing, render } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { formatNumber, groupExact, groupPrice, wholeDigits } from "../common/money.ts";
import { pictureData } from "../common/picture-address.ts";
import type { CatalogItem } from "../common/records.ts";
import { mayEdit, type Space } from "../core/catalogue/spaces.ts";
import { addItemUnit, itemUnits } from "../core/catalogue/units.ts";
import { pickAppPhoto } from "../media/pelmaro-images.ts";
import { openPage } from "../shell/links.ts";
import { byId, rewriteTyped, typedIn } from "../ui/dom.ts";
import { addedMark, cancelButton, formSheet, listSheet } from "../ui/drawn-sheet.ts";
import { field } from "../ui/fields.ts";
import { forgetTyped, markTyped } from "../ui/sheets.ts";

/** The form of a catalogue item, on the pages that add and edit one. */

interface ItemForm {
  name: string;
  /** Grouped, as it is stored; it may be empty. */
  price: string;
  unit: string;
  desc: string;
  image: string | null;
}

/**
 * `Required` drops the optional marks, so `save` receives all six fields and can spread them over
 * an item without leaving an old value behind.
 */
export type ItemFields = Required<Pick<CatalogItem, "name" | "price" | "unit" | "desc" | "note" | "image">>;

/**
 * Without `item` the form starts empty, as for a new item. The photo limits come from the page and
 * are passed on to the picker.
 */
interface Choice {
  item?: CatalogItem;
  photo: { maxSize: number; maxBytes: number };
  /** Answers whether the item was stored. */
  save(fields: ItemFields): boolean;
  /** Where the page goes then. */
  leave(): void;
}

/** Shows the form; `save` is called with what was filled in once there is a name. */
export function showItemForm({ item, photo, save, leave }: Choice): void {
  // A numeric price and a text price are grouped by different helpers, and a missing one becomes
  // empty text. For the description a non-empty `note` wins over `desc`.
  const form: ItemForm = {
    name: item?.name ?? "",
    price: typeof item?.price === "number" ? groupPrice(item.price) : groupExact(item?.price ?? ""),
    unit: item?.unit ?? "",
    desc: item ? item.note || item.desc || "" : "",
    image: item?.image ?? null,
  };
  const draw = () => render(drawForm(), byId("mainContent"));
  // Listens on the container, so fields drawn later are covered without binding again.
  byId("mainContent").addEventListener("input", markTyped);

  async function pickPicture(): Promise<void> {
    const options = {
      source: "gallery",
      shape: "square",
      quality: 0.7,
      title: "عکس آیتم",
      ...photo,
    } as const;
    // A picker that answers null or undefined leaves the present picture in place.
    form.image = (await pickAppPhoto(options)) ?? form.image;
    draw();
  }

  const drawForm = () => {
    // Decides both the preview and the remove button, so neither appears for an image that yields
    // no picture data.
    const picture = pictureData(form.image);
    return html`
      ${addedMark(form.image && form.image !== item?.image)}
      ${field("", form, "name", { id: "itemName", placeholder: "نام آیتم *" })}
      ${picture ? html`<img id="itemPreview" class="item-picture" src=${picture} alt="">` : nothing}
      <div class="buttons">
        <button id="pickItemImage" class="btn-neutral" type="button" @click=${pickPicture}>📷 انتخاب / تغییر عکس آیتم</button>
        ${
          picture
            ? html`<button id="removeItemImage" class="btn-danger" type="button" @click=${() => {
                form.image = null;
                draw();
              }}>🗑 حذف عکس</button>`
            : nothing
        }
      </div>
      <div class="row">
        <input id="itemPrice" class="field" inputmode="decimal" placeholder="قیمت (تومان)" aria-label="قیمت (تومان)" autocomplete="off"
          data-no-format="1" .value=${live(form.price)} @input=${typePrice}>
        <button class="btn-neutral field" type="button" title="ماشینحساب" @click=${() => openCalculator(setPrice)}>🧮</button>
      </div>
      <div class="row">
        ${field("", form, "unit", { id: "itemUnit", placeholder: "واحد (متر، عدد، ...)" })}
        <button class="btn-neutral field" type="button" title="واحدها" @click=${() => openUnits(setUnit)}>▼</button>
      </div>
      ${field("", form, "desc", { id: "itemDesc", placeholder: "توضیحات (اختیاری)", lines: 4 })}`;
  };
  // The input is regrouped first and then read back, so `form.price` holds exactly the text on
  // screen. No redraw happens here, which is why the input is bound with `live`: if the last draw
  // showed one price, the user typed another and the calculator then returned the first, lit-html
  // would otherwise see no change and leave the typed text standing.
  const typePrice = (event: Event) => {
    rewriteTyped(event.target as HTMLInputElement, groupExact(typedIn(event)));
    form.price = typedIn(event);
  };
  // Handed to the calculator. The value comes from outside the form's inputs, so it needs a redraw
  // to show.
  const setPrice = (price: string) => {
    form.price = price;
    draw();
  };
  const setUnit = (unit: string) => {
    form.unit = unit;
    draw();
  };

  draw();
  // The button is not part of the drawn form. Assigning `onclick` replaces an earlier handler, so
  // showing the form again does not make one tap save twice.
  const button = byId<HTMLButtonElement>("saveItem");
  button.onclick = () => {
    // The cast restores the tuple type, which `map` widens to an array. A name of spaces alone
    // becomes empty here and is refused below.
    const [name, unit, desc] = [form.name, form.unit, form.desc].map((text) => text.trim()) as [
      string,
      string,
      string,
    ];
    if (!name) return alert("نام آیتم را وارد کنید");
    // The description goes into both `desc` and `note`. The form prefers `note` on opening, so an
    // old note left there would hide the edited text. If `save` answers false, the button stays
    // usable and the form keeps its contents for another try.
    if (!save({ name, price: form.price, unit, desc, note: desc, image: form.image })) return;
    forgetTyped(byId("mainContent"));
    // a second tap would add it again while the next page comes
    button.disabled = true;
    leave();
  };
}

/** Sends a user away from the official list; answers whether he may stay. */
export function mayStay(space: Space): boolean {
  // When the answer is false the message and the move to another page have already been made, so
  // the caller only has to return.
  if (mayEdit(space)) return true;
  alert("در لیست رسمی امکان ویرایش/ساخت برای کاربر وجود ندارد.\nاز «فضای من» استفاده کنید.");
  openPage("category_manager");
  return false;
}

/**
 * Shared by all openings of the one calculator sheet; `done` does nothing until `openCalculator`
 * sets it.
 */
const calculator = { digits: "", done: (_price: string) => {} };

function openCalculator(done: (price: string) => void): void {
  // Digits from an earlier opening are dropped, so the calculator starts empty and not at the
  // form's present price.
  Object.assign(calculator, { digits: "", done });
  calculatorSheet.open();
}

const KEYS = ["1", "2", "3", "4", "5", "6", "7", "8", "9", "00", "0", "000"];

const calculatorSheet = formSheet(
  "priceCalculator",
  () => {
    // Takes the whole new text, not one key. With "15" entered, the key "000" passes "15000", ×
    // then passes "1500", and C passes empty text.
    const put = (digits: string) => {
      calculator.digits = wholeDigits(digits);
    };
    const confirm = () => {
      // Confirming with nothing entered closes the sheet without calling `done`, so the form keeps
      // its price.
      if (calculator.digits) calculator.done(formatNumber(calculator.digits));
      calculatorSheet.close();
    };
    const key = (label: string, press: () => void) =>
      html`<button class="btn-neutral" type="button" @click=${press}>${label}</button>`;
    return {
      title: "ماشینحساب قیمت",
      body: html`
        <input id="calculatorDisplay" readonly placeholder="0" aria-label="مبلغ" .value=${formatNumber(calculator.digits)}>
        <div class="calculator-keys">
          ${KEYS.map((digits) => key(digits, () => put(calculator.digits + digits)))}
          ${key("C", () => put(""))}${key("×", () => put(calculator.digits.slice(0, -1)))}
        </div>`,
      actions: html`<button class="btn-primary" type="button" @click=${confirm}>تایید</button>${cancelButton("خروج")}`,
    };
  },
  { full: true },
);

/**
 * Replaced on each opening, before the sheet is shown, so the choice reaches the form that asked
 * for it.
 */
let chooseUnit = (_unit: string) => {};

function openUnits(choose: (unit: string) => void): void {
  chooseUnit = choose;
  unitSheet.open();
}

const unitSheet = listSheet(
  "unitSheet",
  () => {
    const choose = (unit: string) => {
      chooseUnit(unit);
      unitSheet.close();
    };
    const add = () => {
      // Cancelling gives undefined and a blank answer gives empty text; both end here without
      // adding a unit.
      const unit = prompt("واحد جدید:")?.trim();
      // A newly added unit is chosen at once and closes the sheet. If it could not be added, the
      // sheet stays open.
      if (unit && addItemUnit(unit)) choose(unit);
    };
    return {
      title: "انتخاب واحد",
      body: html`<div class="stack">
        ${itemUnits().map(
          (unit) =>
            html`<button class="btn-neutral" type="button" @click=${() => choose(unit)}>${unit}</button>`,
        )}
        <button class="btn-accent" type="button" @click=${add}>+ افزودن واحد جدید</button></div>`,
      actions: cancelButton("خروج"),
    };
  },
  { full: true },
);
