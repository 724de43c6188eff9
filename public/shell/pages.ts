/** The one table of the application's pages: what the build makes of each, and which shell modules it runs. */

/** Which parts of the application frame a page carries. */
export type Frame =
  /** Top bar, menu, content and the page's own bottom buttons. */
  | "full"
  /** As full, without bottom buttons. */
  | "main"
  /** Top bar and menu; the page lays out its own content. */
  | "bar"
  /** As bar, with bottom buttons. */
  | "bar-buttons"
  /** The page's own header holds the menu button; the build adds only the menu. */
  | "own"
  /** No application frame. */
  | "none";

type ShellModule = "menu" | "back" | "hold" | "bar";

export interface PageEntry {
  /** The folder below `public/` with the page's body and its entry module. */
  area: string;
  title: string;
  /** The document's title, where it differs from the heading. */
  documentTitle?: string;
  frame: Frame;
  shell: readonly ShellModule[];
  /** The web view is asked not to keep the page in its cache. */
  noCache?: boolean;
  /** The side panel starts with this plain heading in place of the user card. */
  menuHeading?: string;
  /** The top bar has no menu button. */
  noMenuButton?: boolean;
  /** Where back leads when no page was visited before, and whose tab is lit; without it that is the home screen. */
  parent?: "customers" | "workers" | "invoices_list" | "category_manager";
  /** A record is made or edited here: going back passes over the page. */
  transient?: boolean;
  /** The script and style that the page shares with others, by their name. */
  script?: string;
  /** A module beside the page that runs before its first paint. */
  early?: string;
  /** It has a guided tour, which is marked as done under this key. */
  tour?: `pelmaro_tour_${string}`;
  /** The page works with files, the position or sound: the phone's permissions are asked for here. */
  asksPermissions?: boolean;
  /** While the page is open a signed-in user's records and the public feed are exchanged with the online service. */
  online?: boolean;
}

const ALL = ["menu", "back", "hold", "bar"] as const;
const NO_HOLD = ["menu", "back", "bar"] as const;
const MENU_BACK = ["menu", "back"] as const;
const BACK = ["back"] as const;

const page = (
  area: string,
  title: string,
  frame: Frame,
  shell: readonly ShellModule[] = [],
  more: Partial<PageEntry> = {},
): PageEntry => ({ area, title, frame, shell, ...more });

/** Pages that a list opens for one of its records. */
const OF_INVOICES = { parent: "invoices_list", transient: true } as const;
const OF_CATALOGUE = { parent: "category_manager", transient: true } as const;

/** A picture of a guide's step, drawn at the size of a phone's screen. */
const GUIDE = page("settings/guide", "راهنما", "none", [], { script: "onboard" });

const DESK = "میز کار — پلمارو";

export const PAGES = {
  index: page("shell/pages", "پلمارو", "none", [], { noCache: true }),
  app: page("shell", "میز کار", "main", ALL, {
    noCache: true,
    documentTitle: DESK,
    asksPermissions: true,
    online: true,
    tour: "pelmaro_tour_dash_v2",
  }),
  "app-dashboard-redesign": page("shell", "میز کار", "main", MENU_BACK, { documentTitle: DESK }),
  about: page("shell/pages", "اطلاعات", "full", MENU_BACK, { documentTitle: "اطلاعات | پلمارو" }),
  contact: page("shell/pages", "تماس با ما", "full", MENU_BACK, {
    noMenuButton: true,
    documentTitle: "تماس با ما | پلمارو",
  }),
  privacy: page("shell/pages", "حریم خصوصی", "own", MENU_BACK, { documentTitle: "حریم خصوصی — پلمارو" }),
  trash: page("shell/pages", "سطل زباله", "own", NO_HOLD),
  admin: page("shell/pages", "ورود مدیر — پلمارو", "none", BACK),
  user: page("shell/pages", "ورود کاربر — پلمارو", "none", BACK),
  customers: page("customers", "مشتریها", "full", ALL, {
    asksPermissions: true,
    tour: "pelmaro_tour_cust_v1",
  }),
  customer_view: page("customers", "پروفایل مشتری", "main", ALL, { parent: "customers" }),
  jobs: page("jobs", "کارها", "full", ALL, { documentTitle: "پلمارو" }),
  invoice_select: page("invoices/builders", "فاکتور جدید", "bar-buttons", NO_HOLD, {
    ...OF_INVOICES,
    early: "gate.ts",
    tour: "pelmaro_tour_invmod_v1",
  }),
  invoice_nostalgic: page("invoices/builders", "فاکتور کلاسیک", "none", BACK, {
    ...OF_INVOICES,
    tour: "pelmaro_tour_invcls_v1",
  }),
  invoice_builder_chooser: page("invoices/builders", "انتخاب فاکتورساز", "none", BACK, {
    ...OF_INVOICES,
    tour: "pelmaro_tour_invtype_v1",
  }),
  invoice_settings: page("invoices/settings", "تنظیمات فاکتور", "full", MENU_BACK, OF_INVOICES),
  invoice_view: page("invoices/print", "مشاهده فاکتور", "main", MENU_BACK, OF_INVOICES),
  invoices_list: page("invoices/print", "فاکتورها", "full", ALL, {
    documentTitle: "فاکتورهای ذخیرهشده",
    tour: "pelmaro_tour_invlist_v1",
  }),
  workers: page("workers", "نیروهای کار", "full", ALL, { tour: "pelmaro_tour_wrk_v1" }),
  worker_view: page("workers", "پروفایل نیرو", "full", ALL, {
    parent: "workers",
    tour: "pelmaro_tour_att_v1",
  }),
  monthly_report: page("workers", "گزارش مالی", "own", NO_HOLD, { menuHeading: "منو" }),
  category_manager: page("catalogue", "لیست دستمزد", "bar", ALL, {
    documentTitle: "لیست دستمزد — فایلمنیجر",
    tour: "pelmaro_tour_wage_v1",
  }),
  folder_view: page("catalogue", "پوشه", "none"),
  item_view: page("catalogue", "آیتم", "main", MENU_BACK, { ...OF_CATALOGUE, online: true }),
  new_item: page("catalogue", "افزودن آیتم", "full", MENU_BACK, OF_CATALOGUE),
  edit_item: page("catalogue", "ویرایش آیتم", "full", MENU_BACK, OF_CATALOGUE),
  login: page("social", "ورود به حساب", "main", MENU_BACK, {
    documentTitle: "ورود به حساب — پلمارو",
    online: true,
  }),
  profile: page("social", "پروفایل من", "main", NO_HOLD, { documentTitle: "پلمارو" }),
  friends: page("social", "دوستان", "own", NO_HOLD, { documentTitle: "دوستان — پلمارو" }),
  user_profile: page("social", "پروفایل کاربر", "none", MENU_BACK, { documentTitle: "پروفایل — پلمارو" }),
  workshop: page("social", "کارگاه مشترک", "none", [], { documentTitle: "کارگاه مشترک | پلمارو" }),
  chat: page("social", "چت", "main", NO_HOLD, { asksPermissions: true, online: true }),
  portfolio: page("community", "نمونه کارها", "full", ALL, { online: true }),
  admin_activity: page("community", "فعالیت کاربران", "bar", NO_HOLD, {
    asksPermissions: true,
    online: true,
  }),
  qa: page("community", "پرسش و پاسخ", "bar", NO_HOLD, { documentTitle: "پرسش و پاسخ — پلمارو" }),
  settings: page("settings", "تنظیمات", "full", NO_HOLD, { asksPermissions: true }),
  learning: page("settings", "آموزشی", "own", MENU_BACK, {
    noCache: true,
    documentTitle: "آموزشی — پلمارو",
  }),
  articles: page("settings", "مقالات", "own", MENU_BACK, { menuHeading: "منو" }),
  "test-ready": page("settings/tests", "پلمارو — مرکز تست", "none"),
  "core-tests": page("settings/tests", "پلمارو — تست هسته", "none"),
  "onboard-all": GUIDE,
  "onboard-attend": GUIDE,
  "onboard-cprof": GUIDE,
  "onboard-cust": GUIDE,
  "onboard-inv": GUIDE,
  "onboard-invclassic": GUIDE,
  "onboard-invmodern": GUIDE,
  "onboard-invtype": GUIDE,
  "onboard-wage": GUIDE,
  "onboard-workers": GUIDE,
  contracts: page("settings", "قراردادها", "full", MENU_BACK),
  games: page("games", "سرگرمی", "bar", NO_HOLD),
};

export type PageName = keyof typeof PAGES;

export const isPage = (name: string): name is PageName => Object.hasOwn(PAGES, name);

/**
 * The page's own name, from its address: "customers" on customers.html. Without a network the home screen stands in
 * for an address that is no page.
 */
export function currentPage(path = location.pathname): PageName {
  const file = path.slice(path.lastIndexOf("/") + 1).replace(/\.html$/i, "");
  return file !== "index" && isPage(file) ? file : "app";
}
