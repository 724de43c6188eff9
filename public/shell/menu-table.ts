export interface MenuLink {
  href: string;
  label: string;
  /** Makes a new record. */
  plus?: true;
}

export interface MenuEntry {
  label: string;
  icon: string;
  href?: string;
  children?: MenuLink[];
  adminOnly?: true;
}

/** The side menu, in order. */
export const MENU: MenuEntry[] = [
  { href: "app.html", label: "میز کار", icon: "dash" },
  { href: "category_manager.html", label: "لیست دستمزدها", icon: "wage" },
  {
    label: "نیروهای کار",
    icon: "workers",
    children: [
      { href: "workers.html?action=new", label: "نیروی جدید", plus: true },
      { href: "workers.html", label: "همه نیروها" },
    ],
  },
  {
    label: "کارها",
    icon: "jobs",
    children: [
      { href: "jobs.html?action=new", label: "کار جدید", plus: true },
      { href: "jobs.html?action=appointment", label: "نوبت جدید", plus: true },
      { href: "jobs.html?filter=done", label: "انجامشده" },
      { href: "jobs.html?filter=postponed", label: "به تعویق افتاده" },
      { href: "jobs.html?filter=todo", label: "در صف انجام" },
      { href: "jobs.html?filter=inprogress", label: "در حال انجام" },
      { href: "jobs.html", label: "همه کارها" },
    ],
  },
  {
    label: "فاکتورها",
    icon: "invoice",
    children: [
      { href: "invoice_select.html", label: "فاکتور جدید", plus: true },
      { href: "invoice_settings.html", label: "تنظیمات فاکتور" },
      { href: "invoices_list.html?filter=paid", label: "تسویه شده" },
      { href: "invoices_list.html?filter=unpaid", label: "تسویه نشده" },
      { href: "invoices_list.html", label: "همه فاکتورها" },
    ],
  },
  {
    label: "مشتریها",
    icon: "customers",
    children: [
      { href: "customers.html?action=new", label: "مشتری جدید", plus: true },
      { href: "customers.html", label: "همه مشتریها" },
    ],
  },
  {
    label: "قراردادها",
    icon: "contracts",
    children: [
      { href: "contracts.html?action=new", label: "قرارداد جدید", plus: true },
      { href: "contracts.html?filter=active", label: "قراردادهای در جریان" },
      { href: "contracts.html?filter=finished", label: "قراردادهای پایانیافته" },
      { href: "contracts.html?filter=templates", label: "نمونه قراردادها" },
      { href: "contracts.html", label: "همه قراردادها" },
    ],
  },
  {
    label: "جامعه پلمارو",
    icon: "friends",
    children: [
      { href: "chat.html", label: "چت" },
      { href: "friends.html", label: "دوستان" },
      { href: "portfolio.html", label: "نمونه کارها" },
    ],
  },
  { href: "learning.html", label: "آموزشی", icon: "learn" },
  { href: "admin_activity.html", label: "فعالیت کاربران", icon: "report", adminOnly: true },
  { href: "trash.html", label: "سطل زباله", icon: "delete" },
  { href: "settings.html", label: "تنظیمات", icon: "settings" },
  { href: "privacy.html", label: "حریم خصوصی", icon: "privacy" },
  { href: "about.html", label: "اطلاعات", icon: "about" },
  { href: "contact.html", label: "تماس با ما", icon: "contact" },
];
