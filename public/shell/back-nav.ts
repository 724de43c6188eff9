import { phonePlugins } from "../common/phone.ts";
import { publish } from "../common/publish.ts";
import type { CatalogFolder } from "../common/records.ts";
import { getText, setText, takeText } from "../common/texts.ts";
import { AppDB } from "../core/store/db.ts";
import { hideContextMenu } from "../ui/context-menu.ts";
import { returnsTo } from "../ui/kept-place.ts";
import { closeSheet, mayClose, openSheets } from "../ui/sheets.ts";
import { currentPage, type PageName } from "./pages.ts";
import { closeMenu, isMenuOpen } from "./side-menu.ts";
import { HOME, isScreen, parentOf, stepBack, visit } from "./visits.ts";

/**
 * The phone's back button and the screens' own back controls. Every screen is a page, so the way back is a list of
 * visited screens in the key-value store, not the web view's history.
 */

const STACK_KEY = "appNavStack";

const FOLDER_SCREENS = ["category_manager.html", "folder_view.html"];

const SAME_PRESS_MS = 450;
const OPENING_LOCK_MS = 800;
const FOLDER_LOCK_MS = 400;
const EXIT_WINDOW_MS = 1600;
const TIP_AGAIN_MS = 1200;
const TIP_SHOWN_MS = 1400;

let lastPress = 0;
let lastTip = 0;
let locked = false;

const thisScreen = () => `${currentPage()}.html`;

function loadStack(): string[] {
  try {
    const stored = JSON.parse(getText(STACK_KEY, "[]"));
    return Array.isArray(stored) ? stored.filter(isScreen) : [];
  } catch {
    return [];
  }
}

const saveStack = (stack: string[]): unknown => setText(STACK_KEY, JSON.stringify(stack));

/** What the visited screens showed, by the id in their address; as long as the application runs. */
const shownBy = (screen: string) => `appNavShown_${screen}`;

function recordVisit(): void {
  saveStack(visit(loadStack(), thisScreen()));
  try {
    sessionStorage.setItem(shownBy(thisScreen()), new URLSearchParams(location.search).get("id") ?? "");
  } catch {
    // back then leads to the screen as it opens by itself
  }
}

/** Where back leads when the list of visits has nothing to offer. */
function logicalParent(screen: string): string {
  if (FOLDER_SCREENS.includes(screen)) return folderUp() ? "category_manager.html" : HOME;
  return parentOf(screen);
}

let innerStep = () => false;

/** A step back within the screen, once nothing lies over it; it answers whether there was one. */
export function onBack(step: () => boolean): void {
  innerStep = step;
}

/** One press of the back button: always handled, and always one step. */
function goBack(): true {
  const now = Date.now();
  if (locked || now - lastPress < SAME_PRESS_MS) return true;
  lastPress = now;
  if (closeOpenParts() || innerStep() || !mayLeave(document.body)) return true;
  const screen = thisScreen();
  if (screen === HOME) leaveApplication(now);
  else if (FOLDER_SCREENS.includes(screen) && folderUp()) openScreen("category_manager.html", FOLDER_LOCK_MS);
  else openScreen(previousScreen(screen), OPENING_LOCK_MS);
  return true;
}

/** Takes the left screens off the list and answers the one to show. */
function previousScreen(screen: string): string {
  const { target, stack } = stepBack(loadStack(), screen);
  saveStack(stack);
  return target;
}

/** Opens a page; one that was visited on the way here is found as it was left. */
export function backTo(page: PageName): void {
  const screen = `${page}.html`;
  if (loadStack().includes(screen)) returnsTo(screen);
  location.href = screen;
}

function openScreen(screen: string, lockFor: number): void {
  locked = true;
  setTimeout(() => {
    locked = false;
  }, lockFor);
  returnsTo(screen);
  const shown = sessionStorage.getItem(shownBy(screen));
  location.href = shown ? `${screen}?id=${encodeURIComponent(shown)}` : screen;
}

/**
 * Closes the menu, else a long-press menu, else the topmost sheet: a form below keeps what is typed in it, and one
 * that holds unsaved text asks first. Answers whether anything was open.
 */
function closeOpenParts(): boolean {
  if (isMenuOpen()) {
    closeMenu();
    return true;
  }
  if (hideContextMenu()) return true;
  const top = openSheets().at(-1);
  if (top && mayLeave(top)) closeSheet(top);
  return !!top;
}

/** The button is easily hit with a form half filled in. */
function mayLeave(form: HTMLElement): boolean {
  const sure = mayClose(form);
  // the phone tells of one press in two ways: the second has waited for the answer
  lastPress = Date.now();
  return sure;
}

/** Moves the catalogue's open folder one level up; false when the list already stood at its root. */
function folderUp(): boolean {
  const open = takeText("openFolder");
  if (!open || open === "root") return false;
  const space = getText("openFolderSpace") || getText("wageSpace");
  const own = space === "mine" && AppDB.anyValue("userCategories");
  const folders = Array.isArray(own) ? (own as CatalogFolder[]) : AppDB.list("categories");
  const parent = folders.find((folder) => folder.id === open)?.parentId;
  if (parent) setText("openFolder", parent);
  return true;
}

function leaveApplication(now: number): void {
  if (now - lastTip < EXIT_WINDOW_MS) phonePlugins().App?.exitApp();
  else showExitTip(now);
}

function showExitTip(now: number): void {
  if (now - lastTip < TIP_AGAIN_MS) return;
  lastTip = now;
  let tip = document.getElementById("backExitTip");
  if (!tip) {
    tip = document.createElement("div");
    tip.id = "backExitTip";
    tip.textContent = "برای خروج دوباره دکمه بازگشت را بزن";
    document.body.append(tip);
  }
  tip.hidden = false;
  setTimeout(() => {
    tip.hidden = true;
  }, TIP_SHOWN_MS);
}

/** A screen may put a wrapper in place of `goBack`, to handle an inner step of its own first. */
export const BackNav = { goBack, recordVisit, logicalParent };

publish("BackNav", BackNav);
publish("goBack", () => BackNav.goBack());

/** Whether a link puts another page in the place of this one. */
const leadsAway = (link: HTMLAnchorElement | null | undefined): boolean =>
  !!link?.href &&
  !link.target &&
  !link.hasAttribute("download") &&
  link.protocol === location.protocol &&
  link.pathname !== location.pathname;

export function startBackNav(): void {
  recordVisit();
  const press = () => void BackNav.goBack();

  // the bridge may come later than the page
  let listening = false;
  const listen = () => {
    const app = phonePlugins().App;
    if (listening || !app) return;
    listening = true;
    app.addListener("backButton", press);
  };
  listen();
  for (const delay of [400, 1200]) setTimeout(listen, delay);

  document.addEventListener(
    "backbutton",
    (event) => {
      event.preventDefault();
      press();
    },
    true,
  );
  document.addEventListener(
    "click",
    (event) => {
      const target = event.target as Element;
      const control = target.closest?.("[onclick]");
      // a control that asks for the web view's own history takes the one way back instead
      const asksBack = /history\s*\.\s*back\s*\(/.test(control?.getAttribute("onclick") ?? "");
      if (!asksBack && (!leadsAway(target.closest?.("a")) || mayLeave(document.body))) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (asksBack) press();
    },
    true,
  );
}
