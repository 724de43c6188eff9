/*
 * Makes an invoice from a title, a final amount and optional attachments. The fields and the
 * attachment ways fill one draft, `save` hands it to `saveQuickInvoice`, and the caller learns the
 * id of the new invoice through the callback given to `startInvoice`.
 */
import { html } from "lit-html";
import { toman } from "../../common/money.ts";
import type { MediaItem } from "../../common/records.ts";
import { saveQuickInvoice } from "../../core/invoices/quick.ts";
import { attachmentsField } from "../../media/attachments.ts";
import { chooseFile, type FileChoice, PICTURE_FILES } from "../../media/choose-file.ts";
import { readMediaFile } from "../../media/img-utils.ts";
import { attachPicture } from "../../media/keep-picture.ts";
import { newInvoice } from "../../shell/links.ts";
import { cancelButton, formSheet, saveButton } from "../../ui/drawn-sheet.ts";
import { field, moneyField } from "../../ui/fields.ts";
import { customer, refresh } from "./page.ts";

/** The short way to an invoice: a title, the final amount, and attachments. */

const PICTURE_BYTES = 180_000;
/**
 * Tells pictures by their ending, for files that arrive without a usable type.
 */
const PICTURE_NAME = /\.(jpe?g|png|webp|gif|heic|bmp)$/i;
const ANY_FILE = "image/*,video/*,audio/*,application/pdf";

/**
 * Each way ends in `takeFile` and gives an item, or null when nothing is to be attached.
 */
const WAYS = {
  "📷 گالری": () => takeFile({ accept: PICTURE_FILES }),
  "📸 دوربین": () => takeFile({ accept: PICTURE_FILES, camera: true }),
  "📎 فایل": () => takeFile({ accept: ANY_FILE }),
};

/**
 * A function and not a constant, so that each opening gets a media list of its own.
 */
const empty = () => ({
  title: "",
  amount: 0,
  media: [] as MediaItem[],
  pending: 0,
  // Stands in until `startInvoice` supplies the caller's callback, and gives the field its type.
  shown: (_id: string) => {},
});
let draft = empty();

const sheet = formSheet("quickInvOverlay", () => ({
  title: "فاکتور سریع",
  body: html`
    ${field("عنوان فاکتور", draft, "title", { id: "quickInvTitle", placeholder: "مثلاً فاکتور نصب" })}
    ${moneyField("مبلغ فاکتور (تومان) *", draft, "amount", {
      id: "quickInvAmount",
      placeholder: "مبلغ نهایی فاکتور",
      hint: "این مبلغ همان مبلغ پایانی فاکتور است و در حساب مشتری مثل فاکتور کامل اعمال میشود. پیوست اختیاری است — میتوانید فقط مبلغ بزنید.",
    })}
    <span class="field-label">پیوست / عکس (اختیاری)</span>
    ${attachmentsField(draft, WAYS, sheet.draw, { size: 48 })}`,
  actions: html`
    ${saveButton("ذخیره فاکتور", save, draft.pending)}
    <button class="btn-neutral" type="button" @click=${openFullInvoiceBuilder}>فاکتور کامل (آیتمها)</button>
    ${cancelButton()}`,
}));

/** `shown` is told of the invoice that was saved. */
export function startInvoice(shown: (id: string) => void): void {
  // The callback is kept inside the draft, so it is replaced together with the typed values.
  draft = { ...empty(), shown };
  sheet.open();
}

function save() {
  const { title, amount, media, shown } = draft;
  if (amount <= 0) return alert("مبلغ فاکتور را وارد کنید");
  // The title may stay empty; the amount has been checked above to be more than zero.
  const saved = saveQuickInvoice(customer(), { title: title.trim(), amount, media });
  if (!saved) return alert(STORE_FULL);
  sheet.close();
  // Before the callback, so that the profile already shows the invoice when the caller is told its
  // id.
  refresh();
  shown(saved.id);
  alert(`فاکتور با مبلغ ${toman(amount)} ثبت شد.`);
}

const STORE_FULL =
  "ذخیره فاکتور انجام نشد چون حافظه متنی برنامه پر است. اطلاعات ذخیرهشده و پیوستها حذف نشدهاند؛ از بخش پشتیبانگیری نسخه بگیر و سپس فضا را آزاد کن.";

/**
 * Null when the user chose nothing or the file could not be taken.
 */
async function takeFile(choice: FileChoice): Promise<MediaItem | null> {
  const file = await chooseFile(choice);
  if (!file) return null;
  // Either sign is enough: a file named scan.HEIC with an empty type still takes the picture way,
  // with its limit of 180,000 bytes. Other files go to `readMediaFile`.
  if (file.type.startsWith("image/") || PICTURE_NAME.test(file.name)) {
    return attachPicture(file, PICTURE_BYTES, "خواندن عکس ناموفق بود. عکس دیگری امتحان کنید.");
  }
  const item = await readMediaFile(file);
  if (!item) alert("فایل اضافه نشد");
  return item;
}

/**
 * Passes the customer's id and name on, so that the full invoice starts with its owner filled in.
 */
function openFullInvoiceBuilder(): void {
  const { id, name } = customer();
  newInvoice({ customerId: id, customerName: name });
}
