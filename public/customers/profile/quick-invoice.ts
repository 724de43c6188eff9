import { html } from "lit-html";
import { parseNumber, toman } from "../../common/money.ts";
import type { Gathered, MediaItem } from "../../common/records.ts";
import { saveQuickInvoice } from "../../core/invoices/quick.ts";
import { adding, attachmentRows } from "../../media/attachments.ts";
import { chooseFile, type FileChoice, PICTURE_FILES } from "../../media/choose-file.ts";
import { readMediaFile } from "../../media/img-utils.ts";
import { newInvoice } from "../../shell/links.ts";
import { byId } from "../../ui/dom.ts";
import { bindAllNumberInputs } from "../../ui/money-input.ts";
import { drawSheet } from "../../ui/panel.ts";
import { closeSheet } from "../../ui/sheets.ts";
import { storePicture } from "./invoice-picture.ts";
import { customer, refresh } from "./page.ts";
import { switchTab } from "./tabs.ts";

/** The short way to an invoice: a title, the final amount, and attachments. */

const SHEET = "quickInvOverlay";
const PICTURE_BYTES = 180_000;
const PICTURE_NAME = /\.(jpe?g|png|webp|gif|heic|bmp)$/i;
const ANY_FILE = "image/*,video/*,audio/*,application/pdf";

const field = (id: string) => byId<HTMLInputElement>(id);

export function startInvoice(): void {
  const gathered: Gathered = { media: [], pending: 0 };
  let closed = false;
  const pick = (label: string, choice: FileChoice) => html`
    <button class="btn-neutral" type="button" @click=${adding(gathered, () => takeFile(choice), draw)}>${label}</button>`;
  const save = () => {
    const amount = parseNumber(field("quickInvAmount").value);
    if (amount <= 0) return alert("مبلغ فاکتور را وارد کنید");
    const title = field("quickInvTitle").value.trim();
    if (!saveQuickInvoice(customer(), { title, amount, media: gathered.media })) return alert(STORE_FULL);
    closeSheet(SHEET);
    refresh();
    switchTab("invoices");
    alert(`فاکتور با مبلغ ${toman(amount)} ثبت شد.`);
  };
  closeSheet(SHEET);
  draw();
  bindAllNumberInputs(byId(SHEET));

  function draw(): void {
    if (closed) return;
    drawSheet(
      SHEET,
      "فاکتور سریع",
      html`
        <label class="field">
          <span class="field-label">عنوان فاکتور</span>
          <input id="quickInvTitle" placeholder="مثلاً فاکتور نصب">
        </label>
        <label class="field">
          <span class="field-label">مبلغ فاکتور (تومان) *</span>
          <input id="quickInvAmount" inputmode="numeric" placeholder="مبلغ نهایی فاکتور">
          <small>این مبلغ همان مبلغ پایانی فاکتور است و در حساب مشتری مثل فاکتور کامل اعمال میشود. پیوست اختیاری است — میتوانید فقط مبلغ بزنید.</small>
        </label>
        <span class="field-label">پیوست / عکس (اختیاری)</span>
        <div class="buttons">
          ${pick("📷 گالری", { accept: PICTURE_FILES })}
          ${pick("📸 دوربین", { accept: PICTURE_FILES, camera: true })}
          ${pick("📎 فایل", { accept: ANY_FILE })}
        </div>
        ${attachmentRows(gathered, draw, { size: 48 })}`,
      html`
        <button class="btn-primary" type="button" ?disabled=${gathered.pending > 0} @click=${save}>ذخیره فاکتور</button>
        <button class="btn-neutral" type="button" @click=${openFullInvoiceBuilder}>فاکتور کامل (آیتمها)</button>
        <button class="btn-neutral" type="button" @click=${() => closeSheet(SHEET)}>انصراف</button>`,
      () => {
        closed = true;
      },
    );
  }
}

const STORE_FULL =
  "ذخیره فاکتور انجام نشد چون حافظه متنی برنامه پر است. اطلاعات ذخیرهشده و پیوستها حذف نشدهاند؛ از بخش پشتیبانگیری نسخه بگیر و سپس فضا را آزاد کن.";

async function takeFile(choice: FileChoice): Promise<MediaItem | null> {
  const file = await chooseFile(choice);
  if (!file) return null;
  if (file.type.startsWith("image/") || PICTURE_NAME.test(file.name)) {
    return storePicture(file, PICTURE_BYTES, "خواندن عکس ناموفق بود. عکس دیگری امتحان کنید.");
  }
  const item = await readMediaFile(file);
  if (!item) alert("فایل اضافه نشد");
  return item;
}

function openFullInvoiceBuilder(): void {
  const { id, name } = customer();
  newInvoice({ customerId: id, customerName: name });
}
