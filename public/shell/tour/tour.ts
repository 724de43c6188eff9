/*
 * Runs as soon as it is loaded: it waits for its stylesheet, attaches one overlay element to the
 * page and draws the first step into it. The index of the current step drives everything: showing
 * a step draws the sheet, finds the target and measures it several times. The button or a swipe
 * moves the index on, and running past the last step removes the overlay and brings the page back
 * to its first panel.
 */
import { html, render } from "lit-html";
import { published } from "../../common/publish.ts";
import { setText } from "../../common/texts.ts";
import { currentPage, PAGES } from "../pages.ts";
import { type Box, handOn, holeAround, isSwipeLeft, sheetTop } from "./place.ts";
import { TOURS, type TourStep } from "./table.ts";

/**
 * Walks a new user through the page: one thing after another is lit up and explained, and nothing else can be touched
 * meanwhile. A file of its own, fetched by a page only when its tour is due.
 */

interface Pager {
  go(page: number): void;
  syncHeight(): void;
}

const page = currentPage();
const steps: readonly TourStep[] = TOURS[page as keyof typeof TOURS] ?? [];
/** Where the sheet stands when nothing is lit up. */
const NO_TARGET = { top: 90, height: 80 };
/** The page may still move under the first measurement. */
const MEASURED_MS = [0, 80, 360];
const PAGER_SLIDES_MS = 380;

const root = document.createElement("div");
root.id = "p-tour-root";
let at = 0;
let touch: { x: number; y: number } | null = null;

/**
 * Finds something only after draw has rendered into root, so measure must come later than draw.
 */
const part = (name: string) => root.querySelector<HTMLElement>(`#p-tour-${name}`)!;
const pager = () => published<Pager>("DashPager");

function show() {
  const step = steps[at];
  if (!step) return finish();
  if (step.keepCal) pager()?.go(1);
  root.classList.toggle("p-capture", !!step.needSwipe);
  draw(step);
  place(step.needSwipe ? document.querySelector<HTMLElement>("#dashPager") : targetOf(step));
}

function draw({ title, text, needSwipe }: TourStep): void {
  // The last step alone offers to put the tour away for good.
  const isLast = at === steps.length - 1;
  const button = html`<button id="p-tour-next" type="button" @click=${next}>${isLast ? "تمام" : "فهمیدم، بعدی"}</button>`;
  render(
    html`<div id="p-tour-dim"></div><div id="p-tour-hole" hidden></div>
      <div id="p-tour-hand" class=${needSwipe ? "swipe" : ""} hidden>👆</div>
      <section id="p-tour-sheet" role="dialog" aria-modal="true" aria-label=${title}>
        <h2>${title}</h2><p>${text}</p>
        ${needSwipe ? html`<p class="p-tour-wait">منتظر سوایپ تو…</p>` : button}
        ${isLast ? html`<button id="p-tour-skip" type="button" @click=${forGood}>دیگر این راهنما را نشان نده</button>` : ""}
        <small id="p-tour-step">${at + 1} از ${steps.length}</small>
      </section>`,
    root,
  );
}

function targetOf({ spot, spotLabel }: TourStep): HTMLElement | null {
  if (spotLabel) {
    const cards = [...document.querySelectorAll<HTMLElement>(".stat-card")];
    return cards.find((card) => card.textContent?.includes(spotLabel)) ?? null;
  }
  for (const selector of spot?.split(",") ?? []) {
    const found = document.querySelector<HTMLElement>(selector);
    if (found) return found;
  }
  return null;
}

function place(target: HTMLElement | null): void {
  target?.scrollIntoView({ block: "nearest" });
  const step = at;
  // Late measurements of a step that the user has already left are dropped, or they would move the
  // sheet back to the old target.
  for (const delay of MEASURED_MS) setTimeout(() => step === at && measure(target), delay);
}

function measure(target: HTMLElement | null): void {
  const box = target?.getBoundingClientRect();
  const isSeen = !!box && box.width >= 8 && box.height >= 8;
  part("hole").hidden = part("hand").hidden = !isSeen;
  // With nothing to light up, a sheet 200 high on a screen of 800 stands at 90 + 80 + 18 = 188.
  const around = isSeen ? box : NO_TARGET;
  part("sheet").style.top = `${sheetTop(around, part("sheet").offsetHeight, innerHeight)}px`;
  if (!isSeen) return;
  put(part("hole"), holeAround(box, { width: innerWidth, height: innerHeight }));
  put(part("hand"), handOn(box, innerWidth));
}

function put(element: HTMLElement, box: Partial<Box>): void {
  for (const [side, size] of Object.entries(box)) element.style.setProperty(side, `${size}px`);
}

function next() {
  // Read before the index moves. After the calendar step the next target is measured only once the
  // pager has slid back.
  const wasCalendar = steps[at]?.keepCal;
  if (++at >= steps.length) return finish();
  if (!wasCalendar) return show();
  pager()?.go(0);
  setTimeout(show, PAGER_SLIDES_MS);
}

const isWaiting = () => root.isConnected && !!steps[at]?.needSwipe;

function swiped(): void {
  // The index moves before the pager does: a dash-page event raised by this very move then finds
  // no waiting step and cannot skip one.
  at++;
  pager()?.go(1);
  show();
}

function forGood(): void {
  // This is the mark at which startTour stops; finishing by the other button does not write it.
  setText(PAGES[page].tour ?? "", "done");
  finish();
}

/** Closes the tour; the page returns to its top. */
function finish(): void {
  root.remove();
  pager()?.go(0);
  scrollTo(0, 0);
  setTimeout(() => {
    scrollTo(0, 0);
    pager()?.syncHeight();
  }, 50);
}

document.addEventListener("touchstart", ({ changedTouches: [first] }) => {
  touch = first ? { x: first.clientX, y: first.clientY } : null;
});
document.addEventListener("touchend", ({ changedTouches: [last] }) => {
  if (!touch || !last || !isWaiting()) return;
  // A stroke of 60 to the left and 40 down counts, since 60 > 44; with 60 down it does not, since
  // 60 < 66.
  if (isSwipeLeft(last.clientX - touch.x, last.clientY - touch.y)) swiped();
});
window.addEventListener("dash-page", (event) => {
  if (isWaiting() && (event as CustomEvent).detail === 1) swiped();
});

if (steps.length) {
  const style = document.createElement("link");
  Object.assign(style, { rel: "stylesheet", href: "tour.css" });
  // The sheet's height is measured for its placing, so the styles must be there first.
  style.onload = () => {
    document.body.append(root);
    show();
  };
  document.head.append(style);
}
