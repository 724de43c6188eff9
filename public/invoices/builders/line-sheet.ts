/*
 * Edits one invoice line in a sheet, working on the module's own copy, `line`, so that closing
 * without saving leaves the invoice untouched. Opening fills the copy from NEW_LINE or from the
 * chosen item, the fields write into it, and saving builds a FormLine that is added or put back at
 * its index. The unit field has a suggestion list of its own, which closes with a delay after the
 * focus leaves.
 */
import { html, nothing } from "lit-html";
import { type FormLine, lineDiscount } from "../../core/invoices/invoice.ts";
import { byId } from "../../ui/dom.ts";
import { cancelButton, formSheet, saveButton } from "../../ui/drawn-sheet.ts";
import { field, moneyField, numberField, tickField } from "../../ui/fields.ts";
import { page, render, rial } from "./page.ts";
import { removeItem } from "./page-actions.ts";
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

/**
 * Holds a value for each field of the sheet, so that assigning it over `line` leaves nothing from
 * the line edited before.
 */
const NEW_LINE = {
  /** Position of the edited line; -1 for a new one. */
  index: -1,
  name: "",
  count: 1,
  price: 0,
  unit: "عدد",
  /** What the unit's field held when it was entered: it is emptied, so that all units are offered. */
  formerUnit: "عدد",
  disc: 0,
  percent: 0,
  byPercent: false,
  showPriceCount: true,
  note: "",
  showNote: true,
  unitsOpen: false,
};
const line = { ...NEW_LINE };

export function openNewItem(): void {
  Object.assign(line, NEW_LINE);
  sheet.open();
}

export function editItem(index: number): void {
  const stored = page.form.items[index];
  // The position may no longer exist; then the sheet stays shut.
  if (!stored) return;
  // Only the field of the line's own kind is filled. A percent line also carries a computed amount
  // in `discount`, which must not turn up as a fixed discount when the kind is switched.
  const byPercent = stored.discMode === "percent";
  Object.assign(line, {
    index,
    name: stored.name,
    count: stored.count,
    price: stored.price,
    unit: stored.unit || "عدد",
    formerUnit: stored.unit || "عدد",
    disc: byPercent ? 0 : stored.discount || 0,
    percent: byPercent ? (stored.discountPercent ?? 0) : 0,
    byPercent,
    showPriceCount: stored.showPriceCount !== false,
    note: stored.note ?? "",
    showNote: stored.showNote !== false,
    unitsOpen: false,
  });
  sheet.open();
}

/** Typing replaces what stands in a field; a tap alone changes nothing. */
const select = ({ target }: Event) => (target as HTMLInputElement).select();

const sheet = formSheet("itemSheet", () => ({
  title: line.index < 0 ? "آیتم جدید" : "ویرایش آیتم",
  titleId: "itemSheetTitle",
  back: () => sheet.close(),
  body: html`
    ${field("نام", line, "name", { id: "iName", placeholder: "نام آیتم" })}
    <div class="fields">
      ${numberField("تعداد", line, "count", { id: "iCount", entered: select })}
      ${moneyField("قیمت", line, "price", { id: "iPrice", placeholder: rial(0), exact: true })}
    </div>
    ${unitField()}
    ${tickField("تخفیف درصدی", line, "byPercent", { id: "iDiscPercentMode", changed: enterDiscount })}
    ${
      line.byPercent
        ? numberField("تخفیف (٪)", line, "percent", {
            id: "iDiscPercent",
            placeholder: "مثلاً ۱۰",
            entered: select,
          })
        : moneyField(`تخفیف (${page.form.currency})`, line, "disc", {
            id: "iDisc",
            placeholder: rial(0),
            exact: true,
            entered: select,
          })
    }
    ${tickField("نمایش قیمت × تعداد", line, "showPriceCount", { id: "swPriceCount" })}
    ${field("توضیحات", line, "note", { id: "iNote", placeholder: "توضیحات آیتم", lines: 2 })}
    ${tickField("نمایش توضیحات در خروجی", line, "showNote", { id: "swNote" })}`,
  actions: [
    saveButton("ذخیره", saveItemSheet),
    line.index < 0 ? "" : html`<button class="btn-danger" type="button" @click=${deleteLine}>حذف</button>`,
    cancelButton("کنسل"),
  ],
}));

/**
 * A blank field falls back to the unit it held before, so entering the field and leaving it
 * untouched loses nothing.
 */
const writtenUnit = () => line.unit.trim() || line.formerUnit;

function unitField() {
  const enter = () => {
    // Must come before the field is emptied. On a second entry with the field still blank,
    // writtenUnit returns the former unit again, so it survives.
    line.formerUnit = writtenUnit();
    Object.assign(line, { unitsOpen: true, unit: "" });
  };
  // focusout bubbles, unlike blur, so the wrapper hears it from the input and the buttons inside.
  return html`<div class="field" @focusout=${hideUnitsSoon}>
    <div class="row spread">
      <label class="field-label" for="iUnit">واحد شمارش</label>
      <button class="text-btn" type="button" @click=${() => byId("iUnit").focus()}>انتخاب</button>
    </div>
    ${field("", line, "unit", { id: "iUnit", placeholder: "عدد", entered: enter })}
    ${line.unitsOpen ? html`<div id="unitSuggestBox" class="chips">${unitChoices()}</div>` : nothing}
  </div>`;
}

function unitChoices() {
  const wanted = line.unit.trim().toLowerCase();
  // Each text includes the empty string, so the emptied field offers all units; typing then
  // narrows them, whatever the case.
  const units = loadUnits(UNITS).filter((unit) => unit.toLowerCase().includes(wanted));
  if (!units.length) return html`<span class="muted">موردی نیست — بنویسید و ذخیره کنید</span>`;
  const pick = (unit: string) => () => Object.assign(line, { unit, unitsOpen: false });
  return units.map((unit) => html`<button type="button" class="chip" @click=${pick(unit)}>${unit}</button>`);
}

function hideUnitsSoon(): void {
  setTimeout(() => {
    // The focus may have come back within the delay; then the list stays open and the typed text
    // is left alone.
    if (document.activeElement?.id === "iUnit") return;
    line.unitsOpen = false;
    line.unit = writtenUnit();
    sheet.draw();
  }, HIDE_UNITS_MS);
}

/** The field of the chosen kind takes the cursor. */
function enterDiscount(): void {
  // The field of the new kind exists only after drawing, so the focus has to wait for it.
  sheet.draw();
  byId(line.byPercent ? "iDiscPercent" : "iDisc").focus();
}

function deleteLine(): void {
  // If the user refuses the question in removeItem, the sheet stays open with its contents.
  if (removeItem(line.index)) sheet.close();
}

function saveItemSheet() {
  const name = line.name.trim();
  if (!name) return alert("نام آیتم را وارد کنید");
  // Read through writtenUnit, because a quick save can come before the delayed hiding has put the
  // former unit back.
  const unit = writtenUnit();
  offerUnit(unit, UNITS);
  // The sign is dropped and zero or NaN becomes 1: -3 gives 3, 0 gives 1.
  const count = Math.abs(line.count) || 1;
  const { index, byPercent } = line;
  // Starts from the existing item, so properties this sheet does not edit survive; for a new line,
  // index -1 yields undefined, which spreads to nothing. The percentage is held within 0 to 100:
  // 150 becomes 100 and -5 becomes 0.
  const written: FormLine = {
    ...page.form.items[index],
    name,
    unit,
    count,
    qty: count,
    price: line.price,
    discount: byPercent ? 0 : line.disc,
    discountPercent: byPercent ? Math.min(100, Math.max(0, line.percent)) : 0,
    discMode: byPercent ? "percent" : "fixed",
    note: line.note.trim(),
    showPriceCount: line.showPriceCount,
    showNote: line.showNote,
  };
  // Needs the finished object, since the amount is worked out from the line as written; for a
  // percent line it replaces the 0 set above.
  written.discount = lineDiscount(written);
  if (index < 0) page.form.items.push(written);
  else page.form.items[index] = written;
  sheet.close();
  render();
}
