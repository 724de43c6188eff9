/** The browser counts taps on one spot together that follow each other within less than this. */
const DOUBLE_TAP_MS = 400;
let settling: ReturnType<typeof setTimeout> | undefined;

/**
 * To be called when something opens or closes over the page. Who taps twice means what the first tap has covered or
 * closed, and not what lies under the finger by now.
 */
export function ignoreSecondTap(): void {
  document.addEventListener("click", dropSecondTap, true);
  clearTimeout(settling);
  settling = setTimeout(() => document.removeEventListener("click", dropSecondTap, true), DOUBLE_TAP_MS);
}

function dropSecondTap(event: MouseEvent): void {
  if (event.detail < 2) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}
