/*
 * Edits the head of the invoice in a scratch object, `head`, which `editTitle` fills from the form
 * and `applyTitleSheet` copies back on saving. Tax is the exception: its tick goes into the form
 * at once. The lists of titles and days open as sheets of their own, write into `head` and then
 * redraw the main sheet. The settlement term is held both as days and as a date, and `countDays`
 * and `setDueDays` derive one from the other.
 */
import { html, nothing } from "lit-html";
import { addDays, daysBetween, todayLocal } from "../../common/jalali.ts";
import { faDigits, readNumber } from "../../common/money.ts";
import { UNTITLED } from "../../core/invoices/invoice.ts";
import { changeSettings } from "../../core/invoices/settings.ts";
import { cancelButton, formSheet, listSheet } from "../../ui/drawn-sheet.ts";
import { dateField, field, tickField } from "../../ui/fields.ts";
import { written } from "../../ui/written.ts";
import { page, render } from "./page.ts";
import { removeTitle, savedTitles, saveTitle } from "./saved-texts.ts";

/** The sheet behind the banner's pencil: title, number, tax, date and settlement term. */

const USUAL_DUE_DAYS = 30;
/**
 * The percent used when the tax is ticked but the settings hold none, or zero.
 */
const USUAL_TAX = 9;

/**
 * The fields are bound to this very object, so each opening overwrites its properties instead of
 * making a new one.
 */
const head = {
  title: "",
  autoNum: true,
  number: "",
  tax: false,
  date: "",
  settle: false,
  dueDays: 0,
  dueDate: "",
};

export function editTitle(): void {
  const { form, settings } = page;
  // Automatic numbering is on unless it was explicitly switched off; a missing setting counts as
  // on.
  const autoNum = settings.autoNum !== false;
  const date = form.date || todayLocal();
  // An invoice without a term opens with the tick off, 30 days in waiting and the due date on the
  // invoice date. Ticking the box then calls `setDueDays(30)`, which moves the date to match.
  Object.assign(head, {
    title: form.title === UNTITLED ? "" : form.title,
    autoNum,
    number: String(form.number || (autoNum ? settings.nextNum : "")),
    tax: form.taxPercent > 0,
    date,
    settle: form.dueDays > 0,
    dueDays: form.dueDays || USUAL_DUE_DAYS,
    dueDate: addDays(date, form.dueDays),
  });
  sheet.open();
}

const sheet = formSheet("titleSheet", () => ({
  title: "تنظیمات فاکتور",
  // Wrapped in a function because `sheet` has no value yet while its own definition is being
  // evaluated.
  back: () => sheet.close(),
  action: { label: "ذخیره", run: applyTitleSheet },
  body: html`
    <div class="field">
      <div class="row spread">
        <label class="field-label" for="tTitle">تیتر فاکتور</label>
        <button class="text-btn" type="button" @click=${() => titles.open()}>انتخاب</button>
      </div>
      ${field("", head, "title", { id: "tTitle", entered: select })}
    </div>
    ${tickField("شماره فاکتور اتوماتیک", head, "autoNum", { id: "swAutoNum", changed: numberAnew })}
    <div id="numFieldRow" ?hidden=${head.autoNum}>
      ${field("شماره فاکتور", head, "number", { id: "tNum", placeholder: "شماره", latin: true, entered: enterNumber })}
    </div>
    ${tickField("مالیات فاکتور", head, "tax", { id: "swTax", changed: applyTax })}
    ${dateField("تاریخ فاکتور (شمسی)", head, "date", { ids: ["tJYear", "tJMonth", "tJDay"], changed: countDays })}
    ${tickField("تسویه", head, "settle", { id: "swSettle", changed: () => setDueDays(head.dueDays) })}
    <div id="settleFields" ?hidden=${!head.settle}>
      <button class="btn-neutral wide" type="button" @click=${() => days.open()}>
        <span>مدت تسویه</span> <b id="tDueDaysLabel">${faDigits(head.dueDays)} روز</b>
      </button>
      ${dateField("یا تاریخ سررسید دقیق (بیش از ۳۱ روز)", head, "dueDate", {
        ids: ["dueJYear", "dueJMonth", "dueJDay"],
        changed: countDays,
      })}
    </div>`,
}));

const select = ({ target }: Event) => (target as HTMLInputElement).select();

/** A number that the user has not written himself is emptied for typing; his own is selected. */
function enterNumber(event: Event): void {
  // With 105 as the next number, a field showing 105 is emptied, while one showing 98 is selected
  // for overtyping.
  if (head.number === String(page.settings.nextNum)) head.number = "";
  else select(event);
}

function numberAnew(): void {
  // Ticking the box gives a new invoice the next number and a stored one the number it already
  // has. Unticking leaves the number in place as a start for typing.
  if (head.autoNum) head.number = String((!page.stored && page.settings.nextNum) || page.form.number);
}

function applyTax(): void {
  // This writes to the form without waiting for the save button, so going back from the sheet does
  // not undo it.
  page.form.taxPercent = head.tax ? readNumber(page.settings.taxPercent) || USUAL_TAX : 0;
  render();
}

/** The due date stays when the invoice date is changed; the days between them follow. */
function countDays(): void {
  // A due date before the invoice date, or a difference that is not a number, counts as 0 days.
  // With the settlement off nothing is counted, so the days in waiting survive a change of date.
  if (head.settle) head.dueDays = Math.max(0, daysBetween(head.date, head.dueDate) || 0);
}

/**
 * The opposite direction to `countDays`: the days are given and the due date follows from the
 * invoice date.
 */
function setDueDays(dueDays: number): void {
  Object.assign(head, { dueDays, dueDate: addDays(head.date, dueDays) });
}

function applyTitleSheet(): void {
  const { form, settings } = page;
  const title = head.title.trim();
  form.title = title || UNTITLED;
  offerTitle(title);
  // Changed on the page's own settings as well as through `changeSettings`, because `editTitle`
  // reads the page's copy at the next opening.
  settings.autoNum = head.autoNum;
  changeSettings({ autoNum: head.autoNum });
  // a saved invoice keeps the number under which the customer knows it
  if (!head.autoNum) form.number = head.number.trim();
  else if (!page.stored) form.number = settings.nextNum || form.number;
  form.date = head.date;
  // No settlement is stored as 0 days, which `editTitle` reads back as an unticked box.
  form.dueDays = head.settle ? head.dueDays : 0;
  sheet.close();
  render();
}

function offerTitle(title: string): void {
  if (!title || title === UNTITLED || savedTitles().includes(title)) return;
  if (confirm(`این تیتر ذخیره شود؟\n\n«${title}»\n\nبله = ذخیره برای دفعات بعد`)) saveTitle(title);
}

const titles = listSheet("titlePickSheet", () => {
  const saved = savedTitles();
  const none = html`<p class="empty">تیتر ذخیرهشدهای نیست.<br>بعد از نوشتن تیتر جدید، در ذخیره از شما پرسیده میشود.</p>`;
  return {
    title: "تیترهای ذخیرهشده",
    body: saved.length ? saved.map(titleRow) : none,
    actions: cancelButton("لغو"),
  };
});

function titleRow(title: string) {
  const pick = () => {
    head.title = title;
    titles.close();
    // `head` is a plain object that nothing watches, so the sheet underneath shows the picked
    // title only after being redrawn.
    sheet.draw();
  };
  // Only the saved list loses the title; one already chosen for this invoice stays in `head`.
  const remove = () => {
    if (confirm("این تیتر از لیست حذف شود؟")) removeTitle(title);
  };
  return html`<div class="row">
    <button type="button" class="pick-row" @click=${pick}><bdi>${written(title)}</bdi></button>
    <button type="button" class="text-btn" @click=${remove}>حذف</button>
  </div>`;
}

const days = listSheet("dueDaySheet", () => {
  // The marked day. A term beyond the 31 on offer, such as 45 days from an exact due date, marks
  // none of them.
  const chosen = head.dueDays || USUAL_DUE_DAYS;
  // Takes the day first and returns the click handler, so that drawing the chips picks nothing.
  const pick = (day: number) => () => {
    setDueDays(day);
    days.close();
    sheet.draw();
  };
  const row = (day: number) =>
    html`<button type="button" class="chip ${day === chosen ? "active" : ""}" aria-pressed=${day === chosen || nothing} @click=${pick(day)}>${faDigits(day)} روز</button>`;
  return {
    title: "مدت تسویه (روز)",
    body: html`<div class="due-days">${Array.from({ length: 31 }, (_, i) => row(i + 1))}</div>`,
    actions: cancelButton("لغو"),
  };
});
