/**
 * Where a page stood when it was left: its scroll place, a search text, a filter, an open folder. It comes back when the
 * way back leads there again; a page that is opened anew starts anew.
 */

const RETURN_KEY = "appNavReturn";
/** For the rest of what the page shows to arrive. */
const PATIENCE_MS = 1500;

const parts = new Map<string, () => unknown>();
let kept: Record<string, unknown> = {};

const fileOf = (path: string) => path.slice(path.lastIndexOf("/") + 1) || "index.html";
const keyOf = (file: string) => `appNavPlace_${file}`;

/** The page that opens next, a file's name, is one that the user returns to. */
export const returnsTo = (file: string): void => sessionStorage.setItem(RETURN_KEY, file);

/** Before the screen starts. */
export function startPlace(): void {
  const file = fileOf(location.pathname);
  addEventListener("pagehide", () => {
    const now = [...parts].map(([name, current]) => [name, current()]);
    sessionStorage.setItem(keyOf(file), JSON.stringify(Object.fromEntries(now)));
  });
  const [navigation] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  const returns = sessionStorage.getItem(RETURN_KEY) === file || navigation?.type === "back_forward";
  sessionStorage.removeItem(RETURN_KEY);
  if (returns) kept = JSON.parse(sessionStorage.getItem(keyOf(file)) ?? "{}");
}

/** Has a part of the place kept; answers what it was, once, when the user has come back. */
export function keepPlace<T>(name: string, current: () => T): T | undefined {
  parts.set(name, current);
  const was = kept[name] as T | undefined;
  delete kept[name];
  return was;
}

/** Once the screen stands: scrolls to where it was, as soon as the page is long enough, unless the user moves first. */
export function returnToScrollPlace(): void {
  const place = keepPlace("scroll", () => Math.round(scrollY));
  if (!place) return;
  let moved = false;
  for (const sign of ["pointerdown", "wheel", "keydown"]) {
    addEventListener(sign, () => (moved = true), { capture: true, once: true });
  }
  const end = performance.now() + PATIENCE_MS;
  const scroll = () => {
    if (moved) return;
    scrollTo(0, place);
    if (Math.abs(scrollY - place) > 1 && performance.now() < end) requestAnimationFrame(scroll);
  };
  scroll();
}
