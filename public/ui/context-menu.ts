import { publish } from "../common/publish.ts";
import { ignoreSecondTap } from "./double-tap.ts";

/** What the long-press menus of all screens share: their place, how they close, and the guard of the cards. */

const MENUS = "#contextMenu, #subFolderContextMenu, .context-menu";
/** The catalogue's own menus are built afresh at each opening. */
const BUILT_MENUS = "#fmContextMenu, .fm-ctx";
const OPTIONS = "button, a, [data-action], [data-fm-action], .ctx-item, .menu-item";
const CARDS =
  ".card, .grid-card, .compact-card, .list-card, .folder-card, .item-card, .job-card, .job-list-item, .customer-card, .worker-card, .inv-card";
const MARGIN = 10;
/** A tap's click comes within this time of its start. */
const TAP_MS = 500;

const menus = () => [...document.querySelectorAll<HTMLElement>(MENUS)];

const isOpen = (menu: HTMLElement) => (menu.style.display || getComputedStyle(menu).display) !== "none";

const inside = (target: EventTarget | null, selector: string) =>
  target instanceof Element && !!target.closest(selector);

/** Shows a menu at a point of the screen, moved as far as needed to stay whole. */
export function placeContextMenu(menu: HTMLElement | null | undefined, x: number, y: number): void {
  if (!menu) return;
  Object.assign(menu.style, { visibility: "hidden", display: "block", left: "0px", top: "0px" });
  const { width, height } = menu.getBoundingClientRect();
  const fit = (at: number, size: number, screen: number) =>
    Math.max(MARGIN, Math.min(at, screen - size - MARGIN));
  menu.style.left = `${fit(x, width, innerWidth)}px`;
  menu.style.top = `${fit(y, height, innerHeight)}px`;
  menu.style.visibility = "visible";
}

/** Hides every long-press menu; answers whether one was open. */
export function hideContextMenu(): boolean {
  const built = document.querySelectorAll(BUILT_MENUS);
  const open = built.length > 0 || menus().some(isOpen);
  for (const menu of menus()) {
    menu.style.display = "none";
    menu.style.visibility = "";
  }
  for (const menu of built) menu.remove();
  document.body.classList.remove("ctx-menu-open");
  getSelection()?.removeAllRanges();
  if (open) ignoreSecondTap();
  return open;
}

publish("placeContextMenu", placeContextMenu);
publish("hideContextMenu", hideContextMenu);

/** Binds the rules that close an open menu. They listen first, so that a screen cannot keep a menu open by accident. */
export function startContextMenu(): void {
  const whenOpen = (rule: (event: Event) => void) => (event: Event) => {
    if (menus().some(isOpen)) rule(event);
  };
  let closedAt = Number.NEGATIVE_INFINITY;
  const hideOutside = whenOpen((event) => {
    if (inside(event.target, MENUS)) return;
    hideContextMenu();
    if (["touchstart", "mousedown"].includes(event.type)) closedAt = event.timeStamp;
  });
  const listen = (name: string, listener: (event: Event) => void) =>
    document.addEventListener(name, listener, { capture: true, passive: true });

  for (const name of ["mousedown", "touchstart", "touchmove", "scroll"]) listen(name, hideOutside);
  listen(
    "click",
    whenOpen(({ target }) => {
      const option = target instanceof Element && target.closest(OPTIONS);
      // on the next turn: the option's own action still reads what the menu was opened for
      if (option && inside(option, `${MENUS}, ${BUILT_MENUS}`)) setTimeout(hideContextMenu);
    }),
  );
  // the tap that closes a menu does nothing else: it would open whatever lies under the finger
  document.addEventListener(
    "click",
    (event) => {
      if (event.timeStamp - closedAt > TAP_MS) return;
      closedAt = Number.NEGATIVE_INFINITY;
      event.preventDefault();
      event.stopPropagation();
    },
    { capture: true },
  );
  window.addEventListener("resize", whenOpen(hideContextMenu));

  document.addEventListener("contextmenu", (event) => {
    if (inside(event.target, CARDS)) event.preventDefault();
  });
  document.addEventListener("selectstart", (event) => {
    if (document.body.classList.contains("ctx-menu-open")) event.preventDefault();
  });

  const backdrop = document.createElement("div");
  backdrop.id = "ctxMenuBackdrop";
  for (const name of ["click", "touchstart", "touchmove"]) {
    backdrop.addEventListener(name, hideContextMenu, { passive: true });
  }
  document.body.append(backdrop);
}
