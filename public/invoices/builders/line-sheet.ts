import { render as draw, html, nothing } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { readNumber } from "../../common/money.ts";
import { type FormLine, lineDiscount } from "../../core/invoices/invoice.ts";
import { byId, isTicked, typedIn } from "../../ui/dom.ts";
import { closeSheet, openSheet } from "../../ui/sheets.ts";
import { groupTyped, sheetHead, typedAmount } from "./fields.ts";
import { page, render } from "./page.ts";
import { loadUnits, offerUnit } from "./saved-texts.ts";

/** The sheet that writes a line of the invoice. */

const UNITS = [
  "عدد",
  "متر",
  "متر مربع",
  "متر مکعب",
  "کیلوگرم",
  "گرم",
  "لیتر",
  "بسته",
  "دستگاه",
  "نقطه",
  "شاخه",
  "رول",
  "جفت",
  "سرویس",
  "ساعت",
  "روز",
];
/** A tap on a suggestion comes after its field has lost the focus. */
const HIDE_UNITS_MS = 180;

const NEW_LINE = {
  /** Position of the edited line; -1 for a new one. */
  index: -1,
  name: "",
  count: "1",
  price: "",
  unit: "عدد",
  disc: "0",
  percent: "",
  byPercent: false,
  showPriceCount: true,
  note: "",
  showNote: true,
  unitsOpen: false,
};
const sheet = { ...NEW_LINE };
const element = () => byId("itemSheet");
const close = () => closeSheet(element());

export function openNewItem(): void {
  open(NEW_LINE);
}

export function editItem(index: number): void {
  const line = page.form.items[index];
  if (!line) return;
  const byPercent = line.discMode === "percent";
  open({
    index,
    name: line.name,
    count: String(line.count),
    price: groupTyped(String(line.price)),
    unit: line.unit || "عدد",
    disc: byPercent ? "0" : groupTyped(String(line.discount || 0)),
    percent: byPercent ? String(line.discountPercent ?? "") : "",
    byPercent,
    showPriceCount: line.showPriceCount !== false,
    note: line.note ?? "",
    showNote: line.showNote !== false,
    unitsOpen: false,
  });
}

function open(values: typeof sheet): void {
  Object.assign(sheet, values);
  drawSheet();
  openSheet(element());
}

type TextField = "name" | "count" | "price" | "unit" | "disc" | "percent" | "note";

/** A field that is emptied for typing when it is entered. */
const emptied = (field: TextField) => () => {
  sheet[field] = "";
  drawSheet();
};
const typed = (field: TextField) => (event: Event) => {
  sheet[field] = typedIn(event);
};
const amount = (field: TextField) => (event: Event) => {
  sheet[field] = typedAmount(event);
};
const flip = (field: "showPriceCount" | "showNote") => (event: Event) => {
  sheet[field] = isTicked(event);
};

function drawSheet(): void {
  const title = sheet.index < 0 ? "آیتم جدید" : "ویرایش آیتم";
  draw(
    html`
      <div class="sheet" role="dialog" aria-label=${title}>
        ${sheetHead(title, close, undefined, "itemSheetTitle")}
        <div class="sheet-body">
          <label class="field">
            <span class="field-label">نام</span>
            <input id="iName" placeholder="نام آیتم" .value=${live(sheet.name)} @input=${typed("name")}>
          </label>
          <div class="fields">
            <label class="field">
              <span class="field-label">تعداد</span>
              <input id="iCount" inputmode="decimal" .value=${live(sheet.count)} @focus=${emptied("count")} @input=${typed("count")}>
            </label>
            <label class="field">
              <span class="field-label">قیمت</span>
              <input id="iPrice" inputmode="numeric" data-no-format="1" placeholder="۰ تومان" .value=${live(sheet.price)} @input=${amount("price")}>
            </label>
          </div>
          <div class="field">
            <div class="row spread">
              <label class="field-label" for="iUnit">واحد شمارش</label>
              <button class="text-btn" type="button" @click=${() => document.getElementById("iUnit")?.focus()}>انتخاب</button>
            </div>
            <input
              id="iUnit"
              placeholder="عدد"
              autocomplete="off"
              .value=${live(sheet.unit)}
              @focus=${() => {
                sheet.unitsOpen = true;
                emptied("unit")();
              }}
              @input=${(event: Event) => {
                typed("unit")(event);
                drawSheet();
              }}
              @blur=${hideUnitsSoon}
            >
            ${sheet.unitsOpen ? html`<div id="unitSuggestBox" class="chips">${unitChoices()}</div>` : nothing}
          </div>
          <label class="choice">
            <input id="iDiscPercentMode" type="checkbox" .checked=${live(sheet.byPercent)} @change=${toggleDiscMode}>
            <span>تخفیف درصدی</span>
          </label>
          ${
            sheet.byPercent
              ? html`<label class="field">
                  <span class="field-label">تخفیف (٪)</span>
                  <input id="iDiscPercent" inputmode="decimal" placeholder="مثلاً ۱۰" .value=${live(sheet.percent)} @focus=${emptied("percent")} @input=${typed("percent")}>
                </label>`
              : html`<label class="field">
                  <span class="field-label">تخفیف (تومان)</span>
                  <input id="iDisc" inputmode="numeric" data-no-format="1" placeholder="۰ تومان" .value=${live(sheet.disc)} @focus=${emptied("disc")} @input=${amount("disc")}>
                </label>`
          }
          <label class="choice">
            <input id="swPriceCount" type="checkbox" .checked=${live(sheet.showPriceCount)} @change=${flip("showPriceCount")}>
            <span>نمایش قیمت × تعداد</span>
          </label>
          <label class="field">
            <span class="field-label">توضیحات</span>
            <textarea id="iNote" rows="2" placeholder="توضیحات آیتم" .value=${live(sheet.note)} @input=${typed("note")}></textarea>
          </label>
          <label class="choice">
            <input id="swNote" type="checkbox" .checked=${live(sheet.showNote)} @change=${flip("showNote")}>
            <span>نمایش توضیحات در خروجی</span>
          </label>
        </div>
        <div class="sheet-actions">
          <button class="btn-primary" type="button" @click=${saveItemSheet}>ذخیره</button>
          <button class="btn-neutral" type="button" @click=${close}>کنسل</button>
        </div>
      </div>`,
    element(),
  );
}

function unitChoices() {
  const wanted = sheet.unit.trim().toLowerCase();
  const units = loadUnits(UNITS).filter((unit) => unit.toLowerCase().includes(wanted));
  if (!units.length) return html`<span class="muted">موردی نیست — بنویسید و ذخیره کنید</span>`;
  return units.map(
    (unit) => html`<button type="button" class="chip" @click=${() => pickUnit(unit)}>${unit}</button>`,
  );
}

function pickUnit(unit: string): void {
  Object.assign(sheet, { unit, unitsOpen: false });
  drawSheet();
}

function hideUnitsSoon(): void {
  setTimeout(() => {
    if (document.activeElement?.id === "iUnit") return;
    sheet.unitsOpen = false;
    drawSheet();
  }, HIDE_UNITS_MS);
}

function toggleDiscMode(event: Event): void {
  sheet.byPercent = isTicked(event);
  drawSheet();
  document.getElementById(sheet.byPercent ? "iDiscPercent" : "iDisc")?.focus();
}

function saveItemSheet() {
  const name = sheet.name.trim();
  if (!name) return alert("نام آیتم را وارد کنید");
  const unit = sheet.unit.trim() || "عدد";
  offerUnit(unit, UNITS);
  const count = Math.abs(readNumber(sheet.count)) || 1;
  const line: FormLine = {
    ...page.form.items[sheet.index],
    name,
    unit,
    count,
    qty: count,
    price: readNumber(sheet.price),
    discount: sheet.byPercent ? 0 : readNumber(sheet.disc),
    discountPercent: sheet.byPercent ? Math.min(100, Math.max(0, readNumber(sheet.percent))) : 0,
    discMode: sheet.byPercent ? "percent" : "fixed",
    note: sheet.note.trim(),
    showPriceCount: sheet.showPriceCount,
    showNote: sheet.showNote,
  };
  line.discount = lineDiscount(line);
  if (sheet.index < 0) page.form.items.push(line);
  else page.form.items[sheet.index] = line;
  close();
  render();
}
