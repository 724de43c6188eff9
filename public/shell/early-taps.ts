/**
 * A tap that began before the page stood was meant for the one before it, and so is the second of two quick taps in one
 * place, as on "save": nothing on this page hears of it.
 */
const LAST_KEY = "appLastTap";
const QUICK_MS = 400;
const NEAR = 40;
/** By then a tap of the page before has ended. */
const OVER_MS = 1500;

type Place = [x: number, y: number];

const before: Place | null = JSON.parse(sessionStorage.getItem(LAST_KEY) ?? "null");
let last: Place | null = null;
let shown = Number.POSITIVE_INFINITY;
let isMeant = false;

addEventListener(
  "pointerdown",
  ({ timeStamp, clientX: x, clientY: y }) => {
    const again = !!before && Math.hypot(x - before[0], y - before[1]) < NEAR;
    isMeant = timeStamp >= shown + (again ? QUICK_MS : 0);
    last = [x, y];
  },
  true,
);
addEventListener("pagehide", () => sessionStorage.setItem(LAST_KEY, JSON.stringify(last)));

const refuse = (event: MouseEvent) => {
  // keys, readers for the blind and scripts click without a finger
  if (isMeant || !event.isTrusted || !event.detail) return;
  event.preventDefault();
  event.stopImmediatePropagation();
};
addEventListener("click", refuse, true);
// after the first frame
requestAnimationFrame(() =>
  setTimeout(() => {
    shown = performance.now();
    setTimeout(() => removeEventListener("click", refuse, true), OVER_MS);
  }),
);
