import { publish } from "../common/publish.ts";

/** Keeps the bar of tabs out of the way of sheets. The build has put the bar itself into the page. */

const SHEETS = ".sheet-overlay, .sheet-bg, #jobRaiseSheet";
const AFTER_CLICK_MS = 50;
const CHECK_MS = 800;

let sheetOpen = false;

function setSheetOpen(open: boolean): void {
  sheetOpen = open;
  document.body.classList.toggle("sheet-open", open);
}

function isOpenOverlay(element: Element): boolean {
  if (element.classList.contains("open")) return true;
  const { display, visibility, position } = getComputedStyle(element);
  if (display === "none" || visibility === "hidden" || !["fixed", "absolute"].includes(position))
    return false;
  const { width, height } = element.getBoundingClientRect();
  return width > innerWidth * 0.5 && height > innerHeight * 0.3;
}

function sync(): void {
  const open = [...document.querySelectorAll(SHEETS)].some(isOpenOverlay);
  if (open !== sheetOpen) setSheetOpen(open);
}

export const PelmaroBottomNav = {
  hide: () => setSheetOpen(true),
  show: () => setSheetOpen(false),
  sync,
};

publish("PelmaroBottomNav", PelmaroBottomNav);

export function startBottomNav(): void {
  document.addEventListener("click", () => setTimeout(sync, AFTER_CLICK_MS), true);
  setInterval(sync, CHECK_MS);
}
