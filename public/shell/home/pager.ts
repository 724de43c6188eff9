import { publish } from "../../common/publish.ts";
import { trackSwipe } from "../../ui/gestures.ts";

/** Two pages side by side, the panel and the calendar, turned by a swipe or by the controls under them. */

const PAGES = 2;
/** Beyond the ends the row follows the finger at this part of its movement. */
const RESISTANCE = 0.2;
/** A page this low has not been laid out yet. */
const LEAST_HEIGHT = 40;

let current = 0;

const element = (id: string) => document.getElementById(id);
const pages = () => [...document.querySelectorAll<HTMLElement>("#dashPager .dash-page")];

/** How far a swipe must go to turn the page. */
const turningDistance = (width: number): number => Math.min(48, 0.12 * width);

function setPage(wanted: number, animate = true): void {
  const before = current;
  current = Math.min(PAGES - 1, Math.max(0, Math.trunc(wanted) || 0));
  moveRow(0, animate);
  pages().forEach((page, i) => {
    page.inert = i !== current;
  });
  for (const [i, dot] of [...(element("dashPagerDots")?.children ?? [])].entries()) {
    dot.classList.toggle("on", i === current);
  }
  for (const [id, page] of [
    ["dashPagePrev", 1],
    ["dashPageNext", 0],
    ["dashCalHint", 0],
  ] as const) {
    element(id)?.toggleAttribute("hidden", page !== current);
  }
  // not at once: reading the height now would lay the page out twice; while the page stays, its size is watched
  if (current !== before) requestAnimationFrame(syncPagerHeight);
  publish("PelmaroDashSetPage", setPage);
  window.dispatchEvent(new CustomEvent("dash-page", { detail: current }));
}

/** Places the row at the current page, moved by what the finger adds. */
function moveRow(dragged: number, animate: boolean): void {
  const row = element("dashPagerRow");
  if (!row) return;
  row.classList.toggle("sliding", animate);
  row.style.transform = `translateX(calc(${-100 * current}% + ${dragged}px))`;
}

function syncPagerHeight(): void {
  const pager = element("dashPager");
  const height = pages()[current]?.scrollHeight ?? 0;
  if (pager) pager.style.height = height > LEAST_HEIGHT ? `${height}px` : "";
}

export const DashPager = { go: setPage, page: () => current, syncHeight: syncPagerHeight };

publish("DashPager", DashPager);

export function startPager(): void {
  const pager = element("dashPager");
  if (pager) followSwipes(pager);
  // a late font, another day's list or a turned phone changes a page's height
  const watch = new ResizeObserver(syncPagerHeight);
  for (const page of pages()) watch.observe(page);
  window.addEventListener("resize", () => setPage(current, false));

  for (const [i, dot] of [...(element("dashPagerDots")?.children ?? [])].entries()) {
    dot.addEventListener("click", () => setPage(i));
  }
  element("dashPagePrev")?.addEventListener("click", () => setPage(0));
  for (const id of ["dashPageNext", "dashCalHint"]) {
    element(id)?.addEventListener("click", () => setPage(1));
  }
  setPage(0, false);
}

function followSwipes(pager: HTMLElement): void {
  trackSwipe(pager, {
    move(dx) {
      const beyond = current === 0 ? dx > 0 : dx < 0;
      moveRow(beyond ? dx * RESISTANCE : dx, false);
    },
    end(dx) {
      const far = Math.abs(dx) > turningDistance(pager.clientWidth || innerWidth || 360);
      setPage(far ? current - Math.sign(dx) : current);
    },
  });
}
