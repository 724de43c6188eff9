/*
 * Lets the user pick one of two invoice builders and sends the browser to that builder's address,
 * with the current query string handed to builderAddress. If the chooser has been hidden, it
 * forwards to the preferred builder at once and draws nothing.
 */
import { html, render } from "lit-html";
import {
  type BuilderMode,
  builderAddress,
  isChooserHidden,
  isEdit,
  preferredBuilder,
} from "../../core/invoices/builder-choice.ts";
import { hideChooser, preferBuilder } from "../../core/invoices/settings.ts";
import { AppDB } from "../../core/store/db.ts";
import { BackNav } from "../../shell/back-nav.ts";
import { startScreen } from "../../shell/screen.ts";
import { byId } from "../../ui/dom.ts";

/**
 * The first entry is the mode that gets stored and turned into an address; the second is only the
 * CSS class of the card. They may differ, as "nostalgic" and "nostalgia" do.
 */
const CARDS: [mode: BuilderMode, look: string, heading: string, mark: string, text: string][] = [
  [
    "modern",
    "modern",
    "فاکتورساز مدرن",
    "فعلی",
    "همان سازندهای که الان دارید — آیتم، طرف حساب، قالب چاپ و بقیه امکانات.",
  ],
  [
    "nostalgic",
    "nostalgia",
    "فاکتورساز کلاسیک",
    "بهتدریج",
    "ظاهر کلاسیک و ساده — روی فرم چاپی مینویسید. مناسب فاکتور سنتی.",
  ],
];

function choose(mode: BuilderMode): void {
  preferBuilder(mode);
  if (byId<HTMLInputElement>("dontShow").checked) hideChooser(true);
  // Assigning href leaves this page in the history, so Back from the builder returns to the
  // choice.
  location.href = builderAddress(mode, location.search);
}

function start(): void {
  // Runs before both ways out, so an id kept from an earlier edit is dropped whether the page
  // forwards or is drawn.
  if (!isEdit(new URLSearchParams(location.search))) AppDB.remove("editInvoiceId");
  if (isChooserHidden()) {
    // Replaces the history entry: otherwise Back from the builder would land here and be forwarded
    // again.
    location.replace(builderAddress(preferredBuilder(false), location.search));
    return;
  }
  render(
    html`
      <button class="text-btn" type="button" @click=${() => BackNav.goBack()}>‹ بازگشت</button>
      <h1>کدام فاکتورساز؟</h1>
      <p class="muted">برای شروع یک حالت را انتخاب کنید. بعداً از تنظیمات فاکتور میتوانید عوض کنید.</p>
      ${CARDS.map(
        ([mode, look, heading, mark, text]) => html`
          <button class="card ${look}" type="button" @click=${() => choose(mode)}>
            <span class="row spread"><b>${heading}</b><span class="badge warn">${mark}</span></span>
            <span class="muted">${text}</span>
          </button>`,
      )}
      <label class="choice checkrow"><input id="dontShow" type="checkbox"><span>دیگر این صفحه را نمایش نده</span></label>
      <p class="muted">اگر تیک بزنید، دفعه بعد مستقیم به آخرین حالتی که استفاده کردید میروید. برای تغییر دوباره: تنظیمات فاکتور ← حالت فاکتورساز.</p>`,
    byId("mainContent"),
  );
}

startScreen(start);
