/*
 * Keeps one card scale between 0.75 and 1.35 in stored text and applies it to the page's cards.
 * Touch handlers compute a wanted scale and hand it to set, which clamps, stores and then applies
 * it. At start-up the stored scale is applied, and a mutation observer reapplies it to cards that
 * are added later.
 */
import { publish } from "../common/publish.ts";
import { getText, setText } from "../common/texts.ts";

/** The size of the catalogue's cards, set with two fingers. It stands alone: a page that wants it loads this file. */

const KEY = "wageListScale";
const [LEAST, MOST] = [0.75, 1.35];

const clamp = (scale: number): number => Math.min(MOST, Math.max(LEAST, scale));

/**
 * Text that parses to NaN or to 0 gives 1.
 */
const get = (): number => clamp(Number.parseFloat(getText(KEY)) || 1);

const container = () => document.getElementById("folderList") ?? document.getElementById("itemList");

function set(wanted: number): number {
  const scale = clamp(Number.isFinite(wanted) ? wanted : 1);
  setText(KEY, String(scale));
  apply(scale);
  return scale;
}

/**
 * Without a list only the root element gets the custom property. The gap is 10px at scale 1, so
 * 12px at 1.2.
 */
function apply(scale = get()): void {
  const list = container();
  for (const element of [document.documentElement, list]) {
    element?.style.setProperty("--wage-scale", String(scale));
  }
  for (const card of list?.querySelectorAll<HTMLElement>(".card, .grid-card, .compact-card") ?? []) {
    Object.assign(card.style, { transform: `scale(${scale})`, transformOrigin: "top center" });
  }
  if (list?.className.includes("grid")) list.style.gap = `${10 * scale}px`;
}

/** How far apart the two fingers are, against their distance at the start, scales the cards. */
function bind(list: HTMLElement): void {
  let start: { apart: number; scale: number } | null = null;
  const apart = ([a, b]: TouchList | Touch[]) => Math.hypot(a!.clientX - b!.clientX, a!.clientY - b!.clientY);
  list.addEventListener(
    "touchstart",
    ({ touches }) => {
      // A distance of 0 becomes 1, since touchmove divides by it. Any other number of fingers ends
      // the pinch.
      start = touches.length === 2 ? { apart: apart(touches) || 1, scale: get() } : null;
    },
    { passive: true },
  );
  // Not passive, because a passive listener could not call preventDefault to hold back the
  // browser's own scroll and zoom.
  list.addEventListener(
    "touchmove",
    (event) => {
      if (!start || event.touches.length !== 2) return;
      event.preventDefault();
      // Fingers that started 100px apart at scale 1 and are now 120px apart give 1.2; at 200px the
      // result 2 is clamped to 1.35.
      set((start.scale * apart(event.touches)) / start.apart);
    },
    { passive: false },
  );
}

publish("WageScale", { get, set, apply, bind });

function start(): void {
  apply();
  const list = container();
  if (!list) return;
  bind(list);
  // Only child changes are observed, so the inline styles that apply writes do not set the
  // observer off again.
  new MutationObserver(() => apply()).observe(list, { childList: true, subtree: true });
}

if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", start);
else setTimeout(start, 50);
