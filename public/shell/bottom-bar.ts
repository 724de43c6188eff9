/*
 * Builds the tab bar's markup as a plain string from a fixed table, marking the tab of the given
 * page or of its parent page. Icons and labels go in unescaped, so each table entry must itself be
 * valid HTML.
 */
import { PAGES, type PageName } from "./pages.ts";

/** The bar of tabs at the bottom of the main pages, as the build writes it: it is there with the first paint. */

const BOLT =
  '<svg viewBox="0 0 24 24" width="20" height="20" fill="currentColor" aria-hidden="true"><path d="M13.5 2 4 13.5h6.5L9.5 22 20 9.5h-7z"/></svg>';

const TABS = [
  { id: "portfolio", page: "portfolio", label: "نمونه کار", icon: "📷" },
  { id: "games", page: "games", label: "سرگرمی", icon: "🎮" },
  { id: "home", page: "app", label: "میز کار", icon: BOLT },
  { id: "invoices", page: "invoices_list", label: "فاکتورها", icon: "🧾" },
  { id: "customers", page: "customers", label: "مشتریها", icon: "👤" },
];

export function bottomBar(page: PageName): string {
  // The match below is on `page`, not on `id`: "app" marks the tab whose id is "home". Where no
  // tab has this page, none is marked.
  const current = PAGES[page].parent ?? page;
  const tabs = TABS.map((tab) => {
    const classes = ["pm-bn-item", tab.id === "home" && "center", tab.page === current && "on"];
    const icon = `<span class="ic">${tab.icon}</span>`;
    return `<a class="${classes.filter(Boolean).join(" ")}" data-bn="${tab.id}" href="${tab.page}.html">${
      tab.id === "home" ? `<span class="ic-wrap">${icon}</span>` : icon
    }<span class="lbl">${tab.label}</span></a>`;
  });
  return `<nav id="pelmaroBottomNav" class="pm-bottom-nav" aria-label="ناوبری اصلی">\n${tabs.join("\n")}\n</nav>\n`;
}
