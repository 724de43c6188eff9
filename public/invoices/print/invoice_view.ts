/*
 * Shows one invoice as printed pages and offers to pay, edit, export, link or delete it. `load` is
 * the centre: it reads the id from the page, looks for a saved invoice and then for a preview in
 * the session storage, sets the shared state `inv` and `previewOnly`, and redraws title, buttons
 * and pages. Actions that change the invoice get `load` as their callback, so the screen follows
 * the stored record. Exporting a preview saves it first, after which `sent` remembers the way back
 * to its builder.
 */
import { render as draw, html } from "lit-html";
import { publish } from "../../common/publish.ts";
import type { Invoice } from "../../common/records.ts";
import { getText, isolated, setText } from "../../common/texts.ts";
import { findInvoice } from "../../core/invoices/invoice.ts";
import { Accounting } from "../../core/ledger/accounting.ts";
import { NativeIO } from "../../media/native-io.ts";
import { deletionQuestion } from "../../sheets/job-amount.ts";
import { backTo } from "../../shell/back-nav.ts";
import { editInvoice, openCustomer, type Preview, returnToBuilder } from "../../shell/links.ts";
import { startScreen } from "../../shell/screen.ts";
import { byId } from "../../ui/dom.ts";
import { listSheet } from "../../ui/drawn-sheet.ts";
import { toast } from "../../ui/toast.ts";
import { buildPrintDocument, InvoiceTemplates } from "./invoice-template.ts";
import { linkedJobLabel, openJobLink, unlinkJob } from "./job-link.ts";
import { fitToScreen, lengthOf, printedPages, showPages } from "./paper-pages.ts";
import { paperNamed } from "./papers.ts";
import { payOrCorrect } from "./pay.ts";
import { pageStyle } from "./print-style.ts";
import { exportTitle, shareInvoiceText } from "./share-text.ts";

/**
 * The session storage key of the unsaved invoice. It is cleared on the way back to the builder and
 * once the preview is saved.
 */
const PREVIEW = "previewInvoice";

let inv: Invoice | null = null;
/** The invoice comes from a builder and is not saved yet. */
let previewOnly = false;
/** The preview that was saved here: the way back to its builder leads to an edit. */
let sent: Preview | null = null;

const doc = () => byId("doc");

/** Finds the invoice anew and shows it; also after every change. */
function load(): void {
  // The id is kept in the page itself, so `onceSaved` can switch the screen to another record by
  // changing that text and calling `load` again.
  const id = getText("viewInvoiceId");
  const saved = findInvoice(id);
  inv = saved ?? previewOf(id);
  // A saved invoice wins over a preview with the same id, so this is true only when the preview
  // was the one found.
  previewOnly = !!inv && !saved;
  document.body.classList.toggle("preview-mode", previewOnly);
  document.querySelector("#topBar h1")!.textContent =
    `فاکتور${inv?.number ? ` ${isolated(`#${inv.number}`)}` : ""}`;
  byId("exportButton").hidden = !inv;
  // Linking and deleting work on stored records, so a preview gets no such menu, though it can be
  // exported.
  byId("moreButton").hidden = !saved;
  draw(buttons(), byId("bottomButtons"));
  if (inv) renderPrintDoc(inv);
  else showNotFound(id);
}

/**
 * A preview left over from another invoice has a different id and is ignored. Missing or malformed
 * JSON also counts as no preview.
 */
function previewOf(id: string): Preview | null {
  try {
    const preview = JSON.parse(sessionStorage.getItem(PREVIEW) ?? "null");
    return preview && preview.id === id ? preview : null;
  } catch {
    return null;
  }
}

function renderPrintDoc(invoice: Invoice): void {
  // Read once and passed to both calls below, so that the layout and the paper come from the same
  // settings.
  const settings = InvoiceTemplates.loadSettings();
  try {
    showPages(
      doc(),
      InvoiceTemplates.render(invoice, settings),
      paperNamed(InvoiceTemplates.paperOf(settings)),
    );
  } catch (error) {
    console.error(error);
    // A failing template leaves its message in place of the pages, and the rest of the screen
    // stays usable. It is set as text, so markup in the message isn't interpreted.
    doc().textContent = `خطا در قالب: ${(error as Error).message}`;
  }
}

function showNotFound(id: string): void {
  const message = html`<div class="empty">
    <p>فاکتور پیدا نشد.</p>
    <p><small>شناسه: ${id || "—"}</small></p>
    <button class="btn-primary" type="button" @click=${goList}>بازگشت به لیست</button>
  </div>`;
  // Drawn into a fresh box because lit-html keeps track of what it rendered in a container, while
  // the contents of `doc` are replaced by other means.
  const box = document.createElement("div");
  draw(message, box);
  doc().replaceChildren(box);
}

/**
 * Three sets of buttons: a preview can only go back to its builder, an invoice just saved from a
 * preview can also be paid, and any other saved one can be paid, edited or left for the list.
 */
function buttons() {
  if (!inv) return "";
  if (previewOnly) {
    return html`<button class="btn-primary" type="button" @click=${backFromPreview}>بازگشت به ساخت فاکتور</button>`;
  }
  if (sent) {
    return html`
      <button class="btn-primary" type="button" @click=${payInv}>پرداخت</button>
      <button class="btn-neutral" type="button" @click=${backFromPreview}>بازگشت به ساخت فاکتور</button>`;
  }
  return html`
    <button class="btn-primary" type="button" @click=${payInv}>پرداخت</button>
    <button class="btn-neutral" type="button" @click=${editInv}>ویرایش</button>
    <button class="btn-neutral" type="button" @click=${goList}>بازگشت</button>`;
}

const goList = () => backTo("invoices_list");
const editInv = () => inv && editInvoice(inv.id);
const payInv = () => inv && payOrCorrect(inv.id, null, load);

function backFromPreview(): void {
  sessionStorage.removeItem(PREVIEW);
  // `sent` comes first because it carries `editing`, the id of the saved record. Without it the
  // builder would get the preview as if it had never been saved.
  returnToBuilder(sent ?? (inv as Preview));
}

function openExportSheet(): void {
  openActions("exportSheet", "چاپ / ارسال", [
    ["چاپ / ذخیره PDF", onceSaved(printInvoice)],
    ["ذخیره تصویر", onceSaved(() => savePicture("save"))],
    ["ارسال تصویر", onceSaved(() => savePicture("share"))],
    ["ارسال متن فاکتور", onceSaved(() => inv && shareInvoiceText(inv))],
  ]);
}

/** What reaches the customer is saved first: he owes it, and its number is taken. */
const onceSaved = (send: () => unknown) => async () => {
  // A saved invoice is sent straight away. Once a preview has been saved, `load` turns
  // `previewOnly` off, so a second export doesn't save it again.
  if (!previewOnly) return send();
  // Held before the import is awaited, since `inv` is shared and `load` may replace it meanwhile.
  const preview = inv as Preview;
  const { savePreview } = await import("../builders/save-preview.ts");
  savePreview(preview, (id) => {
    // The order matters: `load` draws the buttons from `sent` and reads the id from the page, so
    // both are set before it. `send` comes last because it reads `inv`, which by then is the saved
    // record and no longer the preview.
    sent = { ...preview, editing: id };
    setText("viewInvoiceId", id);
    sessionStorage.removeItem(PREVIEW);
    load();
    toast("فاکتور ذخیره شد");
    send();
  });
};

function printInvoice(): void {
  if (!inv) return;
  const title = exportTitle(inv);
  const paper = InvoiceTemplates.paperOf();
  // Prints the pages already on the screen rather than rendering the invoice again; the title is
  // also the name given to the print job.
  NativeIO.printHtml(title, buildPrintDocument(printedPages(doc()), title, paper, lengthOf(doc())));
}

async function savePicture(mode: "save" | "share"): Promise<void> {
  if (!inv) return;
  const sheets = [...doc().querySelectorAll<HTMLElement>(".a4-page")];
  const drawn = import("./picture.ts").then(({ exportPicture }) =>
    exportPicture(inv!, sheets, paperNamed(InvoiceTemplates.paperOf()), mode),
  );
  // A picture module that fails to load and an export that fails are treated alike: both lead to
  // the offer to print instead.
  if (await drawn.catch(() => false)) return;
  if (confirm("ثبت تصویر از قالب ممکن نشد.\nچاپ سیستم باز شود؟")) printInvoice();
}

function openMoreSheet(): void {
  if (!inv) return;
  const { id, customerId } = inv;
  const job = linkedJobLabel(inv);
  // An empty label means there is no linked job, so the menu offers one entry to link; otherwise
  // it offers to change the link or remove it.
  const linking: Action[] = job
    ? [
        [`🔗 کار مرتبط: ${job} — تغییر`, () => openJobLink(id, load)],
        ["حذف اتصال", () => unlinkJob(id, load)],
      ]
    : [["اتصال به کار", () => openJobLink(id, load)]];
  openActions("invoiceMoreSheet", "فاکتور", [
    ["پروفایل مشتری", () => openCustomer(customerId)],
    ...linking,
    ["حذف فاکتور", deleteInv, "btn-danger"],
  ]);
}

/**
 * The third item is the class of the button, "btn-neutral" when left out.
 */
type Action = [label: string, run: () => unknown, look?: string];

function openActions(id: string, title: string, actions: Action[]): void {
  const button = ([label, run, look = "btn-neutral"]: Action) => html`
    <button
      class=${look}
      type="button"
      @click=${() => {
        sheet.close();
        run();
      }}
    >${label}</button>`;
  // The buttons refer to `sheet` before this line, which works because they use it only when
  // clicked. Each closes the sheet before running its action, so that a following sheet or dialog
  // doesn't open over this one.
  const sheet = listSheet(id, () => ({ title, body: html`<div class="stack">${actions.map(button)}</div>` }));
  sheet.open();
}

function deleteInv(): void {
  const question = "این فاکتور برای همیشه حذف شود؟ دیگر قابل برگشت نیست.";
  if (!inv || !confirm(deletionQuestion(question, inv))) return;
  // Leaves for the list only after the removal succeeded; otherwise the invoice stays on the
  // screen.
  if (Accounting.removeDocument("invoice", inv.id, inv.customerId)) goList();
}

startScreen(() => {
  NativeIO.ensureFirstLaunchPermissions();
  // "pageSize" starts empty and is filled just before printing; the style of the templates is in
  // place before the first `load`.
  for (const [id, text] of Object.entries({ invTplCss: InvoiceTemplates.css(), pageSize: "" })) {
    const style = document.createElement("style");
    style.id = id;
    style.textContent = text;
    document.head.append(style);
  }
  document.querySelector("#topBar h1")!.id = "pageHead";
  byId("exportButton").onclick = openExportSheet;
  byId("moreButton").onclick = openMoreSheet;
  // where the phone cannot print, the page prints itself
  window.addEventListener("beforeprint", () => {
    byId("pageSize").textContent = pageStyle(paperNamed(InvoiceTemplates.paperOf()), lengthOf(doc()));
  });
  window.addEventListener("resize", () => fitToScreen(doc()));
  publish("render", load);
  load();
});
