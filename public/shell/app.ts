/*
 * Draws the home screen in two rounds. The callback of `startScreen` draws the greeting, figures,
 * checklist and toolbox at once, then a timer runs `startUnseen` for the icons, bridge sync,
 * update check and calendar. That second round also registers the listeners that keep the screen
 * current: one redraws after a data change, the other when the page is looked at again on a new
 * day.
 */
import { todayLocal } from "../common/jalali.ts";
import { Accounting } from "../core/ledger/accounting.ts";
import { byId } from "../ui/dom.ts";
import "./app-mode.ts";
import { openInvoices } from "../core/invoices/open.ts";
import "../core/trash/trash.ts";
import { startBugChecklist } from "./home/bug-checklist.ts";
import { renderCal, showToday, startCalendar } from "./home/calendar-view.ts";
import { DashTheme } from "./home/dash-theme.ts";
import { startPager } from "./home/pager.ts";
import { markRole } from "./home/role-mark.ts";
import { jobCounter } from "./home/summary.ts";
import { drawBalances, drawGreeting, drawJobs, drawStats } from "./home/summary-view.ts";
import { renderDashToolbox } from "./home/toolbox.ts";
import { openPage } from "./links.ts";
import { startScreen } from "./screen.ts";
import { startUpdate } from "./update-manager.ts";

/** The figures are on the screen before what adorns them, the calendar beside them and the look for newer versions. */
const UNSEEN_MS = 50;

startScreen(() => {
  markRole();
  drawGreeting();
  drawFigures();
  startBugChecklist();
  renderDashToolbox();
  DashTheme.init();
  // The method is handed over without its object, so a click does not call it with `DashTheme` as
  // `this`.
  byId("dayNightBtn").onclick = DashTheme.toggleDayNight;
  startPager();
  setTimeout(startUnseen, UNSEEN_MS);
});

/**
 * Shared by the first drawing and both later redraws, so whatever is added here runs repeatedly
 * within one page; one-time setup belongs in the start callbacks.
 */
function drawFigures(): void {
  drawCounts();
  drawJobs();
  drawBalances(Accounting.quickCustomerNet);
}

/**
 * The calendar is started before the listeners below are registered, since they call `renderCal`
 * and `showToday` on it.
 */
function startUnseen(): void {
  byId("heroTower").dataset.icon = "tower";
  DashTheme.paintIcons();
  // Loaded on demand and not awaited, so the update check and the calendar start without it.
  void import("../media/bridge-sync.ts").then(({ startBridgeSync }) => startBridgeSync());
  void startUpdate();
  startCalendar();
  // a backup has arrived from the server: a new phone first shows an empty shop
  window.addEventListener("pelmaro-data-changed", () => {
    drawFigures();
    renderCal();
  });
  followDays();
}

/** The phone keeps the desk open overnight: the first look in the morning shows the new day. */
function followDays(): void {
  let day = todayLocal();
  document.addEventListener("visibilitychange", () => {
    // The event fires on hiding as well; only the return to view matters.
    if (document.hidden) return;
    drawGreeting();
    // Left at 23:50 and seen again at 00:10, the dates differ and the figures and calendar move
    // on; another look at 00:20 redraws just the greeting.
    if (day === todayLocal()) return;
    day = todayLocal();
    drawFigures();
    showToday();
  });
}

/**
 * `card` shades any count above zero: 3 becomes count 3 with "hot", 0 stays without a shade. The
 * tile for a new job bypasses it, as it shows a sign in place of a number. Both spellings of the
 * in-progress status are added into one tile.
 */
function drawCounts(): void {
  const count = jobCounter();
  const card = (value: number) => ({ count: value, shade: value ? ("hot" as const) : ("" as const) });
  drawStats([
    {
      label: "کار در انتظار",
      ...card(count("new", "todo", "scheduled")),
      tone: "warn",
      icon: "pending",
      open: () => openPage("jobs", { filter: "todo" }),
    },
    {
      label: "در حال انجام",
      ...card(count("inprogress", "in_progress")),
      tone: "live",
      icon: "inprogress",
      open: () => openPage("jobs", { filter: "inprogress" }),
    },
    {
      label: "کار جدید",
      count: "＋",
      tone: "live",
      icon: "jobs",
      open: () => openPage("jobs", { action: "new" }),
    },
    {
      label: "فاکتور باز",
      ...card(openInvoices().length),
      tone: "danger",
      icon: "invoice",
      open: () => openPage("invoices_list", { filter: "open" }),
    },
  ]);
}
