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
import { loadLater } from "./on-demand.ts";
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
export const pageLabel = (): string => LABELS[currentPage()] ?? pageFile();

export const addBugNote = (text: string, page = pageLabel()): BugNote | null =>
  addNote(text, page, pageFile());

/** A page that is hardly longer than the screen shows its controls whole. */
const SHORT_SCROLL = 200;

const sheets = {
  openForm: async () => (await loadLater()).bugSheets.openForm(),
  closeForm: async () => (await loadLater()).bugSheets.closeForm(),
  submitForm: async () => (await loadLater()).bugSheets.submitForm(),
  openDetail: async (id: unknown) => (await loadLater()).bugSheets.openDetail(id),
};

function ensureUI(): void {
  if (document.getElementById("bugReportFab")) return;
  const button = document.createElement("button");
  Object.assign(button, { id: "bugReportFab", type: "button", title: "گزارش اشکال", textContent: "🐛" });
  button.setAttribute("aria-label", button.title);
  button.onclick = sheets.openForm;
  document.body.append(button);
  const page = document.documentElement;
  new ResizeObserver(() =>
    button.classList.toggle("resting", page.scrollHeight - page.clientHeight < SHORT_SCROLL),
  ).observe(document.body);
}

export const BugReport = {
  load: loadNotes,
  save: saveNotes,
  add: addBugNote,
  setDone: setNoteDone,
  remove: removeNote,
  openCount: () => loadNotes().filter(({ done }) => !done).length,
  mergeFromImport: mergeNotes,
  pageLabel,
  ...sheets,
  ensureUI,
};

publish("BugReport", BugReport);
