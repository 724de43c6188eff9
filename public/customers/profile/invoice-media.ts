import { html } from "lit-html";
import { sameId } from "../../common/ids.ts";
import type { Gathered, Invoice } from "../../common/records.ts";
import { AppDB } from "../../core/db.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import { adding, attachmentRows } from "../../media/attachments.ts";
import { chooseFile, PICTURE_FILES } from "../../media/choose-file.ts";
import { drawSheet } from "../../ui/panel.ts";
import { closeSheet } from "../../ui/sheets.ts";
import { storePicture } from "./invoice-picture.ts";
import { refresh } from "./page.ts";

/** The attachments of a saved invoice: pictures are added, anything can be taken off. */

const SHEET = "invoiceMediaOverlay";
const PICTURE_BYTES = 320_000;

export function manageInvoiceMedia(id: string): void {
  const invoice = findInvoice(id);
  if (!invoice) {
    alert("فاکتور پیدا نشد");
    return;
  }
  const gathered: Gathered = { media: [...(invoice.media ?? [])], pending: 0 };
  let closed = false;
  const take = (camera: boolean) => async () => {
    const file = await chooseFile({ accept: PICTURE_FILES, camera });
    const unreadable = "خواندن این عکس ممکن نشد — فرمت یا حجم را بررسی کنید";
    return file && storePicture(file, PICTURE_BYTES, unreadable);
  };
  const save = () => {
    if (!saveInvoiceMedia(id, gathered.media)) return;
    closeSheet(SHEET);
    refresh();
    alert("پیوست ذخیره شد");
  };
  const draw = () => {
    if (closed) return;
    drawSheet(
      SHEET,
      "پیوست فاکتور",
      html`
        ${attachmentRows(gathered, draw, { empty: "پیوستی نیست — میتوانید عکس اضافه کنید یا بدون پیوست رها کنید" })}
        <div class="buttons">
          <button class="btn-neutral" type="button" @click=${adding(gathered, take(false), draw)}>📷 افزودن عکس</button>
          <button class="btn-neutral" type="button" @click=${adding(gathered, take(true), draw)}>📸 دوربین</button>
        </div>`,
      html`
        <button class="btn-primary" type="button" ?disabled=${gathered.pending > 0} @click=${save}>ذخیره</button>
        <button class="btn-neutral" type="button" @click=${() => closeSheet(SHEET)}>بستن</button>`,
      () => {
        closed = true;
      },
    );
  };
  closeSheet(SHEET);
  draw();
}

function saveInvoiceMedia(id: string, media: Invoice["media"]): boolean {
  const invoices = AppDB.list("savedInvoices");
  return AppDB.setSync(
    "savedInvoices",
    invoices.map((invoice) => (sameId(invoice?.id, id) ? { ...invoice, media } : invoice)),
  );
}
