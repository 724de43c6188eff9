/**
 * A tap that began before the page stood was meant for the one before it, as the second of two quick taps on "save":
 * nothing on this page hears of it.
 */
const OVER_MS = 1000;

let shown = Number.POSITIVE_INFINITY;
let began = 0;

const begin = ({ timeStamp }: Event) => {
  began = timeStamp;
};
// keys, readers for the blind and scripts click without a finger
const refuse = (event: MouseEvent) => {
  if (began >= shown || !event.isTrusted || !event.detail) return;
  event.preventDefault();
  event.stopImmediatePropagation();
};

addEventListener("pointerdown", begin, true);
addEventListener("click", refuse, true);
// after the first frame
requestAnimationFrame(() =>
  setTimeout(() => {
    shown = performance.now();
    setTimeout(() => {
      removeEventListener("pointerdown", begin, true);
      removeEventListener("click", refuse, true);
    }, OVER_MS);
  }),
);
