/** Beyond these a finger that came down on a video turns the page instead of working its controls. */
const TURNS_BEYOND = 18;
const MORE_THAN_UPRIGHT = 12;

/**
 * Keeps a carousel's track in place under two fingers, and lets one finger swipe it that came down on a video, whose
 * controls would take the movement. `turn` goes on by one slide or back.
 */
export function guardTouches(
  carousel: HTMLElement,
  trackOf: (carousel: HTMLElement) => HTMLElement,
  turn: (step: 1 | -1) => void,
): void {
  let held: number | null = null;
  let swipe: { x: number; y: number; active: boolean } | null = null;
  const options = { capture: true, passive: true };

  const keepPlace = (event: TouchEvent) => {
    if (held === null) return false;
    trackOf(carousel).scrollLeft = held;
    event.stopPropagation();
    return true;
  };
  carousel.addEventListener(
    "touchstart",
    ({ touches, target }) => {
      const [finger] = touches;
      swipe = null;
      if (touches.length > 1) held ??= trackOf(carousel).scrollLeft;
      else if (finger && (target as Element).closest("video"))
        swipe = { x: finger.clientX, y: finger.clientY, active: false };
    },
    options,
  );
  carousel.addEventListener(
    "touchmove",
    (event) => {
      const [finger] = event.touches;
      if (keepPlace(event) || !swipe || !finger) return;
      const across = Math.abs(finger.clientX - swipe.x);
      const upright = Math.abs(finger.clientY - swipe.y);
      if (across > TURNS_BEYOND && across - upright > MORE_THAN_UPRIGHT) swipe.active = true;
    },
    options,
  );
  carousel.addEventListener(
    "touchend",
    (event) => {
      keepPlace(event);
      if (event.touches.length < 2) held = null;
      if (swipe?.active) {
        const dx = (event.changedTouches[0]?.clientX ?? 0) - swipe.x;
        turn(dx <= 0 ? 1 : -1);
        event.stopPropagation();
      }
      swipe = null;
    },
    options,
  );
  carousel.addEventListener(
    "touchcancel",
    () => {
      held = null;
      swipe = null;
    },
    options,
  );
}
