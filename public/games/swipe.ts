import type { Side } from "../core/games/g2048.ts";

/** Tells the side to which a finger was drawn across the element, from `least` pixels on. */
export function onSwipe(element: HTMLElement, least: number, swiped: (side: Side) => void): void {
  let start: PointerEvent | null = null;
  element.addEventListener("pointerdown", (event) => {
    if (event.isPrimary) start = event;
  });
  element.addEventListener("pointerup", (event) => {
    if (!start || event.pointerId !== start.pointerId) return;
    const [dx, dy] = [event.clientX - start.clientX, event.clientY - start.clientY];
    start = null;
    if (Math.max(Math.abs(dx), Math.abs(dy)) < least) return;
    if (Math.abs(dx) > Math.abs(dy)) swiped(dx > 0 ? "right" : "left");
    else swiped(dy > 0 ? "down" : "up");
  });
}
