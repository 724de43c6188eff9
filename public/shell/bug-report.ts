import { html } from "lit-html";
import { publish } from "../common/publish.ts";
import {
  addNote,
  type BugNote,
  loadNotes,
  mergeNotes,
  removeNote,
  saveNotes,
  setNoteDone,
} from "../core/reports/bug-notes.ts";
import { cancelButton, formSheet, listSheet, saveButton } from "../ui/drawn-sheet.ts";
import { field } from "../ui/fields.ts";
import { currentPage } from "./pages.ts";

/** Lets anybody note on the spot what does not work, and shows such a note whole. */

const LABELS: Record<string, string> = {
  app: "میز کار",
  category_manager: "لیست دستمزدها",
  folder_view: "داخل پوشه",
  new_item: "افزودن آیتم",
  edit_item: "ویرایش آیتم",
  item_view: "مشاهده آیتم",
  jobs: "کارها",
  customers: "مشتریها",
  customer_view: "پروفایل مشتری",
  invoices_list: "فاکتورها",
  invoice_select: "ساخت فاکتور",
  settings: "تنظیمات",
};

const pageFile = () => `${currentPage()}.html`;
const pageLabel = (): string => LABELS[currentPage()] ?? pageFile();

const draft = { text: "" };

const form = formSheet("bugReportOverlay", () => ({
  title: "گزارش اشکال",
  body: html`
    <p class="muted">هر مشکلی دیدی اینجا بنویس. با خروجی لیست دستمزد برای مدیر ارسال میشود.</p>
    ${field("", draft, "text", {
      id: "bugReportText",
      placeholder: "توضیح مشکل... (مثلاً: دکمه ذخیره کار نمیکند)",
      lines: 5,
    })}
    <p class="muted">صفحه فعلی: <span id="bugReportPage">${pageLabel()}</span></p>`,
  actions: [saveButton("ارسال گزارش", submitForm), cancelButton("بستن")],
}));

function openForm(): void {
  draft.text = "";
  form.open();
}

function submitForm() {
  if (!draft.text.trim()) return alert("متن گزارش را بنویسید");
  if (!add(draft.text)) return alert("گزارش ذخیره نشد — حافظه دستگاه پر است.");
  form.close();
  alert("گزارش ثبت شد. با «خروجی لیست دستمزد» برای مدیر بفرست.");
}

const add = (text: string, page = pageLabel()): BugNote | null => addNote(text, page, pageFile());

let shown: BugNote;

const detail = listSheet("bugDetailOverlay", () => {
  const act = (action: () => void) => () => {
    action();
    detail.close();
  };
  const remove = () => {
    if (!confirm("این گزارش حذف شود؟")) return;
    removeNote(shown.id);
    detail.close();
  };
  const { page, author, createdAt, text } = shown;
  return {
    title: "گزارش اشکال",
    body: html`<p id="bugDetailMeta" class="muted">${page} · ${author} · ${new Date(createdAt).toLocaleString("fa-IR")}</p>
      <p id="bugDetailText" class="long-text">${text}</p>`,
    actions: html`
      <button id="bugDetailDoneBtn" class="btn-primary" type="button" @click=${act(() => setNoteDone(shown.id, true))}>انجام شد</button>
      <button id="bugDetailDelBtn" class="btn-danger" type="button" @click=${remove}>حذف</button>
      ${cancelButton("بستن")}`,
  };
});

function openDetail(id: unknown) {
  const note = loadNotes().find((one) => one.id === String(id));
  if (!note) return alert("گزارش پیدا نشد");
  shown = note;
  detail.open();
}

function ensureUI(): void {
  if (document.getElementById("bugReportFab")) return;
  const button = document.createElement("button");
  Object.assign(button, { id: "bugReportFab", type: "button", title: "گزارش اشکال", textContent: "🐛" });
  button.setAttribute("aria-label", button.title);
  button.onclick = openForm;
  document.body.append(button);
}

export const BugReport = {
  load: loadNotes,
  save: saveNotes,
  add,
  setDone: setNoteDone,
  remove: removeNote,
  openCount: () => loadNotes().filter(({ done }) => !done).length,
  mergeFromImport: mergeNotes,
  pageLabel,
  openForm,
  closeForm: form.close,
  submitForm,
  openDetail,
  ensureUI,
};

publish("BugReport", BugReport);
