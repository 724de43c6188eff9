/*
 * Describes the side menu as plain data, built once when the module loads, with each address made
 * by pageAddress. A row of the table is either a link of its own, with href, or a group whose
 * children hold the links. Icons are given by name and not as drawings, so the table itself needs
 * nothing of lit-html.
 */
import { pageAddress } from "./links.ts";

/**
 * A row inside a group. It can have neither an icon nor children, so the menu is one level deep.
 */
export interface MenuLink {
  /**
   * Several links may lead to one page and differ only in their parameters: jobs stands here with
   * two actions, with four filters and plain. The page's name alone does not tell which of them is
   * meant.
   */
  href: string;
  label: string;
  /** Makes a new record. */
  plus?: true;
}

/**
 * Both href and children are optional, so the compiler accepts a row with neither or both; the
 * rows of MENU keep to exactly one.
 */
export interface MenuEntry {
  label: string;
  /**
   * A key of MenuIcons. Both sides are typed as plain strings, so a misspelt name compiles and
   * finds no drawing.
   */
  icon: string;
  href?: string;
  children?: MenuLink[];
  /**
   * Either true or left out. The mark hides nothing by itself: the row is in MENU for every user,
   * and the code that draws the menu has to act on it.
   */
  adminOnly?: true;
}

/** The side menu, in order. */
export const MENU: MenuEntry[] = [
  { href: pageAddress("app"), label: "میز کار", icon: "dash" },
  { href: pageAddress("category_manager"), label: "لیست دستمزدها", icon: "wage" },
  {
    label: "نیروهای کار",
    icon: "workers",
    children: [
      { href: pageAddress("workers", { action: "new" }), label: "نیروی جدید", plus: true },
      { href: pageAddress("workers"), label: "همه نیروها" },
    ],
  },
  {
    label: "کارها",
    icon: "jobs",
    children: [
      { href: pageAddress("jobs", { action: "new" }), label: "کار جدید", plus: true },
      { href: pageAddress("jobs", { action: "appointment" }), label: "نوبت جدید", plus: true },
      { href: pageAddress("jobs", { filter: "done" }), label: "انجامشده" },
      { href: pageAddress("jobs", { filter: "postponed" }), label: "به تعویق افتاده" },
      { href: pageAddress("jobs", { filter: "todo" }), label: "در صف انجام" },
      { href: pageAddress("jobs", { filter: "inprogress" }), label: "در حال انجام" },
      { href: pageAddress("jobs"), label: "همه کارها" },
    ],
  },
  {
    label: "فاکتورها",
    icon: "invoice",
    children: [
      { href: pageAddress("invoice_select"), label: "فاکتور جدید", plus: true },
      { href: pageAddress("invoice_settings"), label: "تنظیمات فاکتور" },
      { href: pageAddress("invoices_list", { filter: "paid" }), label: "تسویه شده" },
      { href: pageAddress("invoices_list", { filter: "unpaid" }), label: "تسویه نشده" },
      { href: pageAddress("invoices_list"), label: "همه فاکتورها" },
    ],
  },
  {
    label: "مشتریها",
    icon: "customers",
    children: [
      { href: pageAddress("customers", { action: "new" }), label: "مشتری جدید", plus: true },
      { href: pageAddress("customers"), label: "همه مشتریها" },
    ],
  },
  {
    label: "قراردادها",
    icon: "contracts",
    children: [
      { href: pageAddress("contracts", { action: "new" }), label: "قرارداد جدید", plus: true },
      { href: pageAddress("contracts", { filter: "active" }), label: "قراردادهای در جریان" },
      { href: pageAddress("contracts", { filter: "finished" }), label: "قراردادهای پایانیافته" },
      { href: pageAddress("contracts", { filter: "templates" }), label: "نمونه قراردادها" },
      { href: pageAddress("contracts"), label: "همه قراردادها" },
    ],
  },
  {
    label: "جامعه پلمارو",
    icon: "friends",
    children: [
      { href: pageAddress("chat"), label: "چت" },
      { href: pageAddress("friends"), label: "دوستان" },
      { href: pageAddress("portfolio"), label: "نمونه کارها" },
    ],
  },
  { href: pageAddress("learning"), label: "آموزشی", icon: "learn" },
  { href: pageAddress("admin_activity"), label: "فعالیت کاربران", icon: "report", adminOnly: true },
  { href: pageAddress("trash"), label: "سطل زباله", icon: "delete" },
  { href: pageAddress("settings"), label: "تنظیمات", icon: "settings" },
  { href: pageAddress("privacy"), label: "حریم خصوصی", icon: "privacy" },
  { href: pageAddress("about"), label: "اطلاعات", icon: "about" },
  { href: pageAddress("contact"), label: "تماس با ما", icon: "contact" },
];
