/*
 * Draws the settings page as a column of categories that fold open, followed by the update and bug
 * report cards. `CATEGORIES` describes each one, `open` holds the names of those unfolded, and
 * `draw` renders the whole page from the two. Panels receive `draw` as their `redraw` and call it
 * when their own state has changed. Taps, kept state and address hashes all work by setting `open`
 * and drawing again.
 */
import { html, render, type TemplateResult } from "lit-html";
import { appBuild } from "../common/app-build.ts";
import { BugReport } from "../shell/bug-report.ts";
import { pageAddress } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { PelmaroUpdate, startUpdate } from "../shell/update-manager.ts";
import { byId } from "../ui/dom.ts";
import { keepPlace } from "../ui/kept-place.ts";
import { markTyped } from "../ui/sheets.ts";
import { appearance, role } from "./appearance.ts";
import { backup, exchange } from "./exchange.ts";
import { maintenance, measure } from "./maintenance.ts";
import { openServer, server } from "./server.ts";
import { openToolbox, toolboxEditor } from "./toolbox-editor.ts";
import { openWorkHours, workHours } from "./work-hours.ts";

/**
 * `content` is called at each draw while the category is open, so it should only build the panel;
 * loading belongs in the start callback.
 */
interface Category {
  title: string;
  subtitle: string;
  icon: string;
  content(redraw: () => void): unknown;
}

const linkRow = (label: string, href: string, look = "btn-neutral"): TemplateResult =>
  html`<a class="${look} wide" href=${href}>${label}</a>`;

/** The categories by the names that an address may end in. */
const CATEGORIES: Record<string, Category> = {
  appearance: { icon: "🎨", title: "ظاهر برنامه", subtitle: "تم، روز و شب", content: appearance },
  home: {
    icon: "🏠",
    title: "صفحه اصلی",
    subtitle: "ابزارهای بیشتر میز کار و میانبرها",
    content: toolboxEditor,
  },
  workers: { icon: "👷", title: "نیروها", subtitle: "ساعت کار استاندارد و اضافهکار", content: workHours },
  invoice: {
    icon: "🧾",
    title: "فاکتور",
    subtitle: "قالب، سربرگ، مهر، امضا و چاپ",
    content: () => html`
      <p class="muted">تنظیمات کامل فاکتور (قالب A4/حرارتی، اطلاعات فروشنده، مهر و امضا، پیشنمایش) در صفحه اختصاصی است.</p>
      <div class="stack">
        ${linkRow("ورود به تنظیمات فاکتور", pageAddress("invoice_settings"))}
        ${linkRow("لیست فاکتورها", pageAddress("invoices_list"))}
      </div>`,
  },
  finance: {
    icon: "📊",
    title: "گزارش مالی",
    subtitle: "درآمد، هزینه و جمع ماه",
    content: () => html`
      <h3>گزارش ماهانه</h3>
      <p class="muted">دریافتیها، هزینه نیروها و وضعیت کلی ماه را یکجا ببین.</p>
      ${linkRow("مشاهده گزارش مالی", pageAddress("monthly_report"), "btn-primary")}`,
  },
  backup: {
    icon: "💾",
    title: "پشتیبانگیری و همگامسازی",
    subtitle: "بکآپ کامل، مدیر ↔ کاربر",
    // Only the exchange has a status line, so only it needs `redraw`.
    content: (redraw) => [backup(), exchange(redraw)],
  },
  online: {
    icon: "🌐",
    title: "اتصال سرور (آنلاین)",
    subtitle: "آدرس API برای ورود، همگامسازی و تست آنلاین",
    content: server,
  },
  maintenance: {
    icon: "🛠️",
    title: "نگهداری اپ",
    subtitle: "کش مرورگر و رفع مشکل ظاهر",
    content: maintenance,
  },
  role: { icon: "👤", title: "نقش اپ", subtitle: "تست مدیر / کاربر", content: role },
};

/**
 * Two are open at first, but a tap leaves one or none: tapping either of these two closes both.
 */
let open = ["appearance", "online"];

/**
 * Either property being "user" is enough. Without build data both are undefined and the role isn't
 * locked.
 */
const isRoleLocked = (): boolean => [appBuild()?.lockedRole, appBuild()?.variant].includes("user");

/** What an action answers below its button comes into sight. */
function draw(): void {
  const answers = () => [...document.querySelectorAll<HTMLElement>(".note-line[role=status]")];
  // Keeps the old texts by element, which works because lit-html reuses the elements of an
  // unchanged template. Lines of a category that has just opened aren't in the map and so cause no
  // scrolling. The media usage line lacks the class `note-line` and is left out as well.
  const before = new Map(answers().map((line) => [line, line.textContent]));
  drawAll();
  const told = answers().find((line) => before.has(line) && before.get(line) !== line.textContent);
  // A line that has just been emptied is no reason to scroll.
  if (told?.textContent) told.scrollIntoView({ block: "nearest" });
}

function drawAll(): void {
  const categories = Object.entries(CATEGORIES).map(([name, entry]) => category(name, entry));
  // The role has to stay the last entry of `CATEGORIES`: it is taken off here to stand below the
  // update cards, or to be left out when the role is locked.
  const last = categories.pop();
  render(
    html`<p class="muted">تنظیمات بر اساس موضوع دستهبندی شدهاند. روی هر دسته بزنید تا باز شود.</p>
      ${categories} ${updates()} ${isRoleLocked() ? "" : last}`,
    byId("mainContent"),
  );
}

function category(name: string, { title, subtitle, icon, content }: Category): TemplateResult {
  const isOpen = open.includes(name);
  const toggle = ({ currentTarget }: Event) => {
    const head = currentTarget as HTMLElement;
    // Measured before the redraw for comparison: if the heading moves from 500 to 200 because a
    // panel above closed, scrolling by 200 - 500 = -300 brings it back to 500.
    const { top } = head.getBoundingClientRect();
    open = isOpen ? [] : [name];
    draw();
    // the one above it may have closed: the heading stays under the finger
    scrollBy(0, head.getBoundingClientRect().top - top);
    // After that correction, "nearest" scrolls only if the section isn't fully in view.
    head.parentElement!.scrollIntoView({ behavior: "smooth", block: "nearest" });
  };
  return html`<section id="cat-${name}" class="card settings-cat ${isOpen ? "open" : ""}">
    <button class="settings-head" type="button" aria-expanded=${isOpen} @click=${toggle}>
      <span class="settings-icon">${icon}</span><span><b>${title}</b><small>${subtitle}</small></span><span
        class="settings-arrow">▼</span>
    </button>
    ${isOpen ? html`<div class="settings-body">${content(draw)}</div>` : ""}
  </section>`;
}

const updates = (): TemplateResult => html`
  <section class="card p-up-settings-card">
    <h2 class="row"><span>بروزرسانی اپ</span><span class="p-up-settings-target"></span></h2>
    <p class="muted">آخرین نسخه نصبشدنی را دریافت کنید یا نسخه تحت وب را تازه کنید.</p>
    <button class="btn-primary wide" type="button" @click=${PelmaroUpdate.checkNow}>بررسی / دانلود بروزرسانی</button>
  </section>
  <section class="card">
    <h2>گزارش اشکال</h2>
    <p class="muted">اگر جایی از اپ درست کار نکرد، برای بهبود نسخه بعد گزارش بفرستید.</p>
    <button class="btn-neutral wide" type="button" @click=${BugReport.openForm}>ثبت گزارش اشکال</button>
  </section>`;

/** Opens the category that the address ends in, each time a link names one; the page's own notes do, too. */
function openAddressed(): void {
  const name = location.hash.slice(1);
  // Without a hash the kept categories stay open.
  if (!name) return;
  // left there, the same link would lead nowhere a second time
  history.replaceState(history.state, "", location.pathname + location.search);
  openSettingsCat(name);
}

function openSettingsCat(name: string): void {
  // A name that isn't a category changes nothing on the page.
  if (!Object.hasOwn(CATEGORIES, name)) return;
  // Closes the others. When the role is locked its section isn't drawn, so the lookup below has to
  // allow for null.
  open = [name];
  draw();
  document.getElementById(`cat-${name}`)?.scrollIntoView({ behavior: "smooth", block: "start" });
}

startScreen(() => {
  // These calls come before the first draw because the panels show the state that they prepare.
  openToolbox();
  openWorkHours();
  openServer();
  // Listening on the container works for fields drawn later too, since input events bubble and the
  // container itself is never replaced.
  byId("mainContent").addEventListener("input", markTyped);
  // The callback hands over the current list; without a kept one the two defaults stay.
  open = keepPlace("open", () => open) ?? open;
  draw();
  // Comes after the kept list is restored, so a category named in the address wins over it.
  openAddressed();
  addEventListener("hashchange", openAddressed);
  // Not awaited: the page is usable at once, and the usage figures come with a later draw.
  void measure().then(draw);
  void startUpdate();
});
