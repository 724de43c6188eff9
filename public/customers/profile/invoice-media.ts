/*
 * Edits the attachments of a stored invoice on a working copy. manageInvoiceMedia fills form and
 * opens the sheet, the attachments field works on that form, and save writes the list back to
 * savedInvoices. Closing without saving therefore leaves the record's own list as it was.
 */
import type { Invoice, MediaItem } from "../../common/records.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import { AppDB } from "../../core/store/db.ts";
import { attachmentsField } from "../../media/attachments.ts";
import { chooseFile, PICTURE_FILES } from "../../media/choose-file.ts";
import { attachPicture } from "../../media/keep-picture.ts";
import { closeButton, formSheet, saveButton } from "../../ui/drawn-sheet.ts";
import { refresh } from "./page.ts";

/** The attachments of a saved invoice: pictures are added, anything can be taken off. */

const PICTURE_BYTES = 320_000;
const UNREADABLE = "خواندن این عکس ممکن نشد — فرمت یا حجم را بررسی کنید";

const WAYS = {
  "📷 افزودن عکس": () => takePicture(false),
  "📸 دوربین": () => takePicture(true),
};

let form = { id: "", media: [] as MediaItem[], pending: 0 };

const sheet = formSheet("invoiceMediaOverlay", () => ({
  title: "پیوست فاکتور",
  body: attachmentsField(form, WAYS, sheet.draw, {
    empty: "پیوستی نیست — میتوانید عکس اضافه کنید یا بدون پیوست رها کنید",
  }),
  actions: [saveButton("ذخیره", save, form.pending), closeButton()],
}));

export function manageInvoiceMedia(id: string): void {
  const invoice = findInvoice(id);
  if (!invoice) {
    alert("فاکتور پیدا نشد");
    return;
  }
  // The list is copied so that adding or removing here does not alter the stored array. The form
  // is replaced as a whole, which also sets pending back to 0.
  form = { id, media: [...(invoice.media ?? [])], pending: 0 };
  sheet.open();
}

async function takePicture(camera: boolean): Promise<MediaItem | null> {
  const file = await chooseFile({ accept: PICTURE_FILES, camera });
  return file && attachPicture(file, PICTURE_BYTES, UNREADABLE);
}

function save(): void {
  // The invoice may have gone since the sheet was opened, and the map below would then change
  // nothing without saying so.
  if (!findInvoice(form.id)) {
    alert("فاکتور پیدا نشد");
    return;
  }
  // If the store refuses, the sheet stays open with the chosen attachments still in the form.
  if (!saveInvoiceMedia(form.id, form.media)) return;
  sheet.close();
  refresh();
  alert("پیوست ذخیره شد");
}

/**
 * Writes the whole list back, with a new object for the matching invoice and the other records
 * passed on unchanged.
 */
function saveInvoiceMedia(id: string, media: Invoice["media"]): boolean {
  const invoices = AppDB.list("savedInvoices");
  return AppDB.put(
    "savedInvoices",
    invoices.map((invoice) => (invoice.id === id ? { ...invoice, media } : invoice)),
  );
}
