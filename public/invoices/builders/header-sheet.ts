import { render as draw, html, nothing } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { addDays, daysBetween, todayLocal } from "../../common/jalali.ts";
import { latinDigits, readNumber } from "../../common/money.ts";
import { UNTITLED } from "../../core/invoices/invoice.ts";
import { changeSettings } from "../../core/invoices/settings.ts";
import { type DateSelects, dateSelects, fillDateSelects, readDateSelects } from "../../ui/date-picker.ts";
import { byId, isTicked, typedIn } from "../../ui/dom.ts";
import { sheetFrame } from "../../ui/panel.ts";
import { closeSheet, openSheet } from "../../ui/sheets.ts";
import { sheetHead } from "./fields.ts";
import { page, render } from "./page.ts";
import { removeTitle, savedTitles, saveTitle } from "./saved-texts.ts";

/** The sheet behind the banner's pencil: title, number, tax, date and settlement term. */

const INVOICE_DATE: DateSelects = ["tJYear", "tJMonth", "tJDay"];
const DUE_DATE: DateSelects = ["dueJYear", "dueJMonth", "dueJDay"];
const USUAL_DUE_DAYS = 30;
const USUAL_TAX = 9;

const sheet = { title: "", autoNum: true, number: "", settle: false, dueDays: 0 };
const element = () => byId("titleSheet");
const close = () => closeSheet(element());

export function editTitle(): void {
  const { form, settings } = page;
  const autoNum = settings.autoNum !== false;
  Object.assign(sheet, {
    title: form.title === UNTITLED ? "" : form.title,
    autoNum,
    number: String(form.number || (autoNum ? settings.nextNum : "")),
    settle: form.dueDays > 0,
    dueDays: form.dueDays || USUAL_DUE_DAYS,
  });
  drawSheet();
  const date = form.date || todayLocal();
  fillDateSelects(INVOICE_DATE, date);
  fillDateSelects(DUE_DATE, addDays(date, form.dueDays));
  openSheet(element());
}

/** What the user has not written himself is emptied for typing; his own text is selected. */
function clearOrSelect(event: Event): void {
  const input = event.target as HTMLInputElement;
  if (input.value === String(page.settings.nextNum)) input.value = "";
  else input.select();
}

function drawSheet(): void {
  const check = (id: string, label: string, on: boolean, change: (on: boolean) => void) => html`
    <label class="choice">
      <input
        id=${id}
        type="checkbox"
        .checked=${live(on)}
        @change=${(event: Event) => {
          change(isTicked(event));
          drawSheet();
        }}
      >
      <span>${label}</span>
    </label>`;
  draw(
    html`
      <div class="sheet" role="dialog" aria-label="تنظیمات فاکتور">
        ${sheetHead("تنظیمات فاکتور", close, { label: "ذخیره", run: applyTitleSheet })}
        <div class="sheet-body">
          <div class="field">
            <div class="row spread">
              <label class="field-label" for="tTitle">تیتر فاکتور</label>
              <button class="text-btn" type="button" @click=${openTitlePick}>انتخاب</button>
            </div>
            <input
              id="tTitle"
              .value=${live(sheet.title)}
              @focus=${clearOrSelect}
              @input=${(event: Event) => {
                sheet.title = typedIn(event);
              }}
            >
          </div>
          ${check("swAutoNum", "شماره فاکتور اتوماتیک", sheet.autoNum, (on) => {
            sheet.autoNum = on;
            if (on) sheet.number = String((!page.stored && page.settings.nextNum) || page.form.number);
          })}
          <label id="numFieldRow" class="field" ?hidden=${sheet.autoNum}>
            <span class="field-label">شماره فاکتور</span>
            <input
              id="tNum"
              inputmode="numeric"
              data-no-format="1"
              placeholder="شماره"
              .value=${live(sheet.number)}
              @focus=${clearOrSelect}
              @input=${(event: Event) => {
                sheet.number = typedIn(event);
              }}
              @blur=${() => {
                sheet.number = latinDigits(sheet.number);
                drawSheet();
              }}
            >
          </label>
          ${check("swTax", "مالیات فاکتور", page.form.taxPercent > 0, (on) => {
            page.form.taxPercent = on ? readNumber(page.settings.taxPercent) || USUAL_TAX : 0;
            render();
          })}
          <div class="field" @change=${countDays}>
            <span class="field-label">تاریخ فاکتور (شمسی)</span>
            ${dateSelects(INVOICE_DATE)}
          </div>
          ${check("swSettle", "تسویه", sheet.settle, (on) => {
            sheet.settle = on;
            if (on) fillDateSelects(DUE_DATE, addDays(readDateSelects(INVOICE_DATE), sheet.dueDays));
          })}
          <div id="settleFields" ?hidden=${!sheet.settle}>
            <button class="btn-neutral wide" type="button" @click=${openDueDays}>
              <span>مدت تسویه</span> <b id="tDueDaysLabel">${sheet.dueDays} روز</b>
            </button>
            <div class="field" @change=${countDays}>
              <span class="field-label">یا تاریخ سررسید دقیق (بیش از ۳۱ روز)</span>
              ${dateSelects(DUE_DATE)}
            </div>
          </div>
        </div>
      </div>`,
    element(),
  );
}

/** The due date stays when the invoice date is changed; the days between them follow. */
function countDays(): void {
  if (!sheet.settle) return;
  sheet.dueDays = Math.max(0, daysBetween(readDateSelects(INVOICE_DATE), readDateSelects(DUE_DATE)) || 0);
  drawSheet();
}

function applyTitleSheet(): void {
  const { form, settings } = page;
  const title = sheet.title.trim();
  form.title = title || UNTITLED;
  offerTitle(title);
  settings.autoNum = sheet.autoNum;
  changeSettings({ autoNum: sheet.autoNum });
  // a saved invoice keeps the number under which the customer knows it
  if (!sheet.autoNum) form.number = latinDigits(sheet.number).trim();
  else if (!page.stored) form.number = settings.nextNum || form.number;
  form.date = readDateSelects(INVOICE_DATE);
  form.dueDays = sheet.settle ? sheet.dueDays : 0;
  close();
  render();
}

function offerTitle(title: string): void {
  if (!title || title === UNTITLED || savedTitles().includes(title)) return;
  if (confirm(`این تیتر ذخیره شود؟\n\n«${title}»\n\nبله = ذخیره برای دفعات بعد`)) saveTitle(title);
}

const listSheet = (title: string, id: string, body: unknown) =>
  sheetFrame({
    title,
    body,
    actions: html`<button class="btn-neutral" type="button" @click=${() => closeSheet(id)}>لغو</button>`,
  });

function openTitlePick(): void {
  drawTitles();
  openSheet("titlePickSheet");
}

function drawTitles(): void {
  const titles = savedTitles();
  const row = (title: string) => html`
    <div class="row">
      <button
        type="button"
        class="pick-row"
        @click=${() => {
          sheet.title = title;
          drawSheet();
          closeSheet("titlePickSheet");
        }}
      >${title}</button>
      <button
        type="button"
        class="text-btn"
        @click=${() => {
          if (!confirm("این تیتر از لیست حذف شود؟")) return;
          removeTitle(title);
          drawTitles();
        }}
      >حذف</button>
    </div>`;
  const none = html`<p class="empty">تیتر ذخیرهشدهای نیست.<br>بعد از نوشتن تیتر جدید، در ذخیره از شما پرسیده میشود.</p>`;
  draw(
    listSheet("تیترهای ذخیرهشده", "titlePickSheet", titles.length ? titles.map(row) : none),
    byId("titlePickSheet"),
  );
}

function openDueDays(): void {
  const chosen = sheet.dueDays || USUAL_DUE_DAYS;
  const days = Array.from({ length: 31 }, (_, i) => i + 1);
  const row = (day: number) =>
    html`<button type="button" class="chip ${day === chosen ? "active" : ""}" aria-pressed=${day === chosen || nothing} @click=${() => pickDueDays(day)}>${day} روز</button>`;
  draw(
    listSheet("مدت تسویه (روز)", "dueDaySheet", html`<div class="due-days">${days.map(row)}</div>`),
    byId("dueDaySheet"),
  );
  openSheet("dueDaySheet");
}

function pickDueDays(days: number): void {
  sheet.dueDays = days;
  fillDateSelects(DUE_DATE, addDays(readDateSelects(INVOICE_DATE), days));
  drawSheet();
  closeSheet("dueDaySheet");
}
