import { publish } from "../../common/publish.ts";
import { AppDB } from "../../core/store/db.ts";
import { pageAddress } from "../links.ts";
import { isPage, type PageName } from "../pages.ts";

/** The shortcuts of the home screen: those on offer, the user's own, and which of them are switched on. */

export interface DashTool {
  id: string;
  href: string;
  label?: string;
  /** A name in `DashIcons`. */
  icon?: string;
  /** The colour family of the square behind the icon. */
  face?: string;
}

declare module "../../core/store/stored-keys.ts" {
  interface UserLists {
    dashToolboxCustom: DashTool;
  }
}

const tool = (id: string, page: PageName, label: string, icon: string, face: string): DashTool => ({
  id,
  href: pageAddress(page),
  label,
  icon,
  face,
});

export const DashToolboxCatalog: readonly DashTool[] = [
  tool("wage", "category_manager", "دستمزد", "wallet", "tf-wage"),
  tool("report", "monthly_report", "گزارش مالی", "invoice", "tf-wage"),
  tool("workers", "workers", "نیروها", "hardhat", "tf-work"),
  tool("qa", "qa", "پرسشوپاسخ", "users", "tf-qa"),
  tool("friends", "friends", "دوستان", "friends", "tf-friends"),
  tool("chat", "chat", "چت", "chat", "tf-chat"),
  tool("jobs", "jobs", "کارها", "jobs", "tf-jobs"),
  tool("contracts", "contracts", "قرارداد", "contracts", "tf-contract"),
  tool("articles", "articles", "مقاله", "articles", "tf-article"),
  tool("learning", "learning", "آموزشی", "learning", "tf-learn"),
  tool("customers", "customers", "مشتریها", "user", "tf-cust"),
  tool("invoices", "invoices_list", "فاکتورها", "invoice", "tf-inv"),
  tool("portfolio", "portfolio", "نمونه کار", "camera", "tf-port"),
  tool("games", "games", "سرگرمی", "bolt", "tf-jobs"),
  tool("trash", "trash", "سطل زباله", "post", "tf-work"),
  tool("profile", "profile", "پروفایل من", "user", "tf-cust"),
  tool("about", "about", "درباره", "wrench", "tf-work"),
];

export const DashToolboxDefaultIds: readonly string[] = DashToolboxCatalog.slice(0, 10).map(({ id }) => id);

publish("DashToolboxCatalog", DashToolboxCatalog);
publish("DashToolboxDefaultIds", DashToolboxDefaultIds);

/** The tools to show, in order. */
export function chosenTools(): DashTool[] {
  const chosen = AppDB.list("dashToolboxIds");
  const tools = new Map(DashToolboxCatalog.map((entry) => [entry.id, entry]));
  for (const own of AppDB.list("dashToolboxCustom")) {
    if (own?.id && own.href) tools.set(own.id, own);
  }
  return (chosen.length ? chosen : DashToolboxDefaultIds).flatMap((id) => tools.get(id) ?? []);
}

/** Where a shortcut may lead: a page of the application or an address on the web; anything else stays here. */
export function toolTarget(href: string): string {
  if (/^https?:\/\//i.test(href)) return href;
  const [, page, query = ""] = /^(?:\.?\/)?([\w-]+)(?:\.html)?([?#].*)?$/.exec(href) ?? [];
  return page && isPage(page) ? `${page}.html${query}` : "#";
}
