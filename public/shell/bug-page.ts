/*
 * Files a bug note under the page that is open, giving the store both a readable label and the
 * page's file name.
 */
import { addNote, type BugNote } from "../core/bug-notes/bug-notes.ts";
import { currentPage } from "./pages.ts";

/** A note on the page that is open. */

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

/**
 * The default label is worked out at each call. A page without a label, such as games, goes by
 * "games.html".
 */
export const addBugNote = (text: string, page = pageLabel()): BugNote | null =>
  addNote(text, page, pageFile());
