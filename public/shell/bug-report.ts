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
  let looking: ReturnType<typeof setTimeout>;
  const lookSoon = () => {
    clearTimeout(looking);
    looking = setTimeout(() => stepAside(button), SETTLED_MS);
  };
  new ResizeObserver(() => {
    button.classList.toggle("resting", page.scrollHeight - page.clientHeight < SHORT_SCROLL);
    lookSoon();
  }).observe(document.body);
  for (const event of ["scroll", "click"]) document.addEventListener(event, lookSoon, true);
}

/** How far up the floating button may go to leave what lies under it free. */
const MOST_ASIDE = 96;
const SETTLED_MS = 150;
const CONTROLS = "button, a, select, input, textarea, label, summary, [role=button]";

/** Moves the floating button up until the middle of no control lies under it; away where there is no such place. */
function stepAside(button: HTMLElement): void {
  const moved = Number.parseFloat(button.style.translate.split(" ")[1] ?? "0");
  const { left, right, top: shown, height } = button.getBoundingClientRect();
  if (!height) return;
  const top = shown - moved;
  const middles = new Set<number>();
  // a control whose middle is in this strip is hit by one of the points
  for (let y = top - MOST_ASIDE; y <= top + height; y += 12) {
    for (const x of [left + 2, (left + right) / 2, right - 2]) {
      const below = document.elementsFromPoint(x, y).find((element) => element !== button);
      const box = below?.closest(CONTROLS)?.getBoundingClientRect();
      const middle = box && box.left + box.width / 2;
      if (box && middle! >= left && middle! <= right) middles.add(box.top + box.height / 2);
    }
  }
  const isFree = (up: number) =>
    ![...middles].some((middle) => middle >= top - up && middle <= top - up + height);
  const places = [0, ...[...middles].map((middle) => top + height - middle + 1)];
  const up = places
    .filter((place) => place >= 0 && place <= MOST_ASIDE && isFree(place))
    .sort((a, b) => a - b)[0];
  button.style.translate = up ? `0 ${-up}px` : "";
  button.style.visibility = up === undefined ? "hidden" : "";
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
