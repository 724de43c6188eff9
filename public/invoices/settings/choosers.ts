/*
 * Draws the sheets that pick the template, the currency and the settlement term, and gives the
 * texts that the settings screen shows for them. The sheets read the settings through current()
 * and write them through change(), and a sheet closes only when change() answers yes, so a refused
 * change leaves it open. What is being previewed, typed or dated lives in small objects of this
 * module, outside the settings; the functions that open those sheets fill them before they call
 * open().
 */
import { html } from "lit-html";
import {
  addDays,
  dateText,
  daysBetween,
  isoToJalaliParts,
  jalaliPartsToIso,
  todayLocal,
  todayUtc,
} from "../../common/jalali.ts";
import { faDigits } from "../../common/money.ts";
import type { Invoice, InvoiceLine } from "../../common/records.ts";
import type { InvoiceSettings } from "../../core/invoices/settings.ts";
import { formSheet, listSheet } from "../../ui/drawn-sheet.ts";
import { dateField, field } from "../../ui/fields.ts";
import { toast } from "../../ui/toast.ts";
import { InvoiceTemplates, type Template } from "../print/invoice-template.ts";
import { showPages } from "../print/paper-pages.ts";
import { paperNamed } from "../print/papers.ts";
import { change, current } from "./state.ts";

/** The sheets in which the template, the currency and the settlement term are chosen. */

export const templateName = ({ template }: InvoiceSettings): string =>
  InvoiceTemplates.TEMPLATES[template || "simple"]?.name ?? template;

const templates = listSheet("tplSheet", () => ({
  title: "قالب چاپ",
  body: html`<div id="tplList">${InvoiceTemplates.list().map(templateRow)}</div>`,
}));
export const openTemplates = (): void => templates.open();

function templateRow({ id, name, desc, group }: Template) {
  const apply = () => {
    // A refused change ends here: the list stays open and no toast claims that the template was
    // chosen.
    if (!change({ template: id })) return;
    templates.close();
    toast(`قالب «${name}» انتخاب شد`);
  };
  // Settings without a template count as `simple`, as in templateName, so the tick and the name on
  // the settings screen agree.
  return html`<div class="ruled tpl-row">
    <div><b>${name} (${group})${(current().template || "simple") === id ? " ✓" : ""}</b><small>${desc}</small></div>
    <div class="buttons">
      <button class="btn-neutral" type="button" @click=${() => previewTemplate(id, name)}>پیشنمایش</button>
      <button class="btn-primary" type="button" @click=${apply}>اعمال</button>
    </div>
  </div>`;
}

let previewed = { id: "", name: "" };

const preview = listSheet(
  "tplPreview",
  () => ({
    title: `پیشنمایش: ${previewed.name || previewed.id}`,
    titleId: "tplPreviewTitle",
    body: html`<div id="tplPreviewBody"></div>`,
  }),
  { full: true },
);

/** Shows a template on its paper, as the invoice view does; nothing is stored. */
function previewTemplate(id: string, name: string): void {
  // Set before the sheet opens, because its title is made from this object.
  previewed = { id, name };
  preview.open();
  // Looked up only after open(), since the element belongs to the body of the sheet and must be in
  // the document by now.
  const body = document.getElementById("tplPreviewBody")!;
  try {
    // A copy with the template swapped, so that the drawing and the choice of paper both follow
    // the previewed template while the stored one stays.
    const settings = { ...current(), template: id };
    showPages(
      body,
      InvoiceTemplates.render(sample(), settings),
      paperNamed(InvoiceTemplates.paperOf(settings)),
    );
  } catch (error) {
    // A template that fails to draw leaves its message in the sheet, and the list behind it goes
    // on working.
    console.error(error);
    body.textContent = "خطا در پیشنمایش";
  }
}

/**
 * Made anew for each preview, so the day and the currency are those of the moment. The total is
 * written out and has to follow the lines: 5 × 100,000 − 5,000 + 10 × 50,000 = 995,000, with the
 * discount taken once from its line and not from each unit.
 */
const sample = (): Invoice => ({
  id: "sample",
  number: 1024,
  title: "نمونه فاکتور",
  date: todayUtc(),
  customerName: "مشتری نمونه",
  status: "unpaid",
  items: [
    { name: "نصب فول لایت", count: 5, unit: "عدد", price: 100_000, discount: 5000 },
    { name: "سیمکشی", count: 10, unit: "متر", price: 50_000 },
  ] as InvoiceLine[],
  total: 995_000,
  currency: current().currency,
});

const custom = { currency: "" };

const currencies = formSheet("currencySheet", () => {
  const { currency, currencies = [] } = current();
  return {
    title: "واحد پول",
    body: html`
      <div id="currencyChips" class="buttons">
        ${currencies.map(
          (name) =>
            html`<button class="chip ${name === currency ? "on active" : ""}" type="button" @click=${() => chooseCurrency(name)}>${name}</button>`,
        )}
      </div>
      ${field("واحد دیگر", custom, "currency", { id: "currencyCustom" })}`,
    actions: html`<button class="btn-primary" type="button" @click=${applyCustomCurrency}>افزودن و انتخاب</button>`,
  };
});

export function openCurrency(): void {
  // Empties the field, so that a unit typed earlier and not added doesn't come back.
  custom.currency = "";
  currencies.open();
}

/**
 * `added` goes into the same change as the currency, so a new unit and the list that holds it are
 * stored together or not at all.
 */
function chooseCurrency(currency: string, added: Partial<InvoiceSettings> = {}): void {
  if (change({ currency, ...added })) currencies.close();
}

function applyCustomCurrency(): void {
  const name = custom.currency.trim();
  const known = current().currencies ?? [];
  if (!name) return;
  if (known.includes(name)) chooseCurrency(name);
  else if (confirm(`واحد «${name}» به لیست اضافه شود؟`)) {
    // A new array, since pushing onto `known` would alter the current settings before change() has
    // accepted anything. A unit already in the list never gets here, so this adds no duplicates.
    chooseCurrency(name, { currencies: [...known, name] });
  }
}

const due = { date: "" };

/**
 * The date shows only in date mode and when there is one; otherwise the days do, with 30 standing
 * in for a missing or zero count.
 */
export const dueText = ({ dueMode, dueJalali, dueDays }: InvoiceSettings): string =>
  dueMode === "date" && dueJalali ? dueJalali : `${faDigits(dueDays || 30)} روزه`;

export const dueModeText = ({ dueMode }: InvoiceSettings): string =>
  dueMode === "date" ? "تاریخ" : "تعداد روز";

const dueSheet = formSheet("dueSheet", () => {
  const { dueMode, dueDays } = current();
  // In date mode no day is lit, even if dueDays holds a number.
  const on = (day: number) => dueMode !== "date" && day === Number(dueDays);
  return {
    title: "مهلت تسویه",
    body: html`
      <h3>تعداد روز</h3>
      <div id="daysGrid" class="days-grid">
        ${Array.from({ length: 31 }, (_, i) => i + 1).map(
          (day) =>
            html`<button class="chip day-btn ${on(day) ? "on active" : ""}" type="button" @click=${() => chooseDays(day)}>${day}</button>`,
        )}
      </div>
      ${dateField("یا تا تاریخ", due, "date", { ids: ["dueY", "dueM", "dueD"], years: [2, 5] })}`,
    actions: html`<button class="btn-primary" type="button" @click=${applyDueJalali}>ثبت تاریخ</button>`,
  };
});

export function openDue(): void {
  const { dueJalali, dueDays } = current();
  const [year, month, day] = (dueJalali ?? "").match(/\d+/g) ?? [];
  // The date field starts at the stored date when it splits into three numbers, as "1403/05/12"
  // does, and otherwise at today plus the stored days.
  due.date =
    year && month && day ? jalaliPartsToIso(year, month, day) : addDays(todayLocal(), Number(dueDays) || 0);
  dueSheet.open();
}

function chooseDays(dueDays: number): void {
  // The mode is kept if there is one. Clearing the date is what makes dueText show the days even
  // in date mode.
  if (change({ dueDays, dueMode: current().dueMode || "days", dueJalali: "" })) dueSheet.close();
}

function applyDueJalali(): void {
  const days = daysBetween(todayLocal(), due.date);
  const dueJalali = dateText(isoToJalaliParts(due.date));
  // The day count follows the date only when the date lies ahead: ten days ahead stores 10, while
  // today or a past day leaves dueDays as it was.
  if (change({ dueJalali, dueMode: "date", ...(days > 0 && { dueDays: days }) })) dueSheet.close();
}

/**
 * Switches the mode alone; the days and the date both stay stored, so switching back brings the
 * earlier value up again.
 */
const dueMode = listSheet("dueModeSheet", () => ({
  title: "نمایش مهلت تسویه",
  body: html`<div class="stack">
    ${(["days", "date"] as const).map(
      (mode) =>
        html`<button class="btn-neutral" type="button" @click=${() => change({ dueMode: mode }) && dueMode.close()}>${dueModeText({ ...current(), dueMode: mode })}</button>`,
    )}
  </div>`,
}));
export const openDueMode = (): void => dueMode.open();
