/** Where the parts of a tour stand on the screen. */

export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

const GAP = 18;
const EDGE = 8;
/** The sheet keeps this much away from what is lit up. */
const MARGIN = 6;
/** Below this part of the screen's height the sheet stands above what is lit up. */
const LOWER_PART = 0.42;

/** The top of the sheet beside a box: it covers the box only where there is room neither above nor below. */
export function sheetTop(box: Pick<Box, "top" | "height">, sheet: number, screen: number): number {
  const bottom = box.top + box.height;
  const above = box.top - GAP - sheet;
  const below = bottom + GAP;
  const fitsAbove = above >= EDGE;
  const fitsBelow = below + sheet <= screen - 10;
  const isLow = (box.top + bottom) / 2 > LOWER_PART * screen;
  const order = isLow ? [fitsAbove && above] : [fitsBelow && below, fitsAbove && above];
  const first = order.find((top) => top !== false) || EDGE;
  const covers = (top: number) => top + sheet >= box.top - MARGIN && top <= bottom + MARGIN;
  const instead = [fitsAbove && above, fitsBelow && below].find((top) => top !== false) || EDGE;
  const top = covers(first) ? instead : first;
  return Math.max(EDGE, Math.round(covers(top) ? EDGE : top));
}

/** The lit box around an element, within the screen. */
export const holeAround = (box: Box, screen: { width: number; height: number }): Box => ({
  left: Math.max(MARGIN, box.left - MARGIN),
  top: Math.max(MARGIN, box.top - MARGIN),
  width: Math.min(screen.width - 2 * MARGIN, box.width + 2 * MARGIN),
  height: Math.min(screen.height - 2 * MARGIN, box.height + 2 * MARGIN),
});

/** Where the hand points into the element. */
export const handOn = (box: Box, screenWidth: number): Pick<Box, "left" | "top"> => ({
  left: Math.min(screenWidth - 56, Math.max(EDGE, box.left + 0.35 * box.width)),
  top: Math.max(EDGE, box.top + Math.min(18, 0.2 * box.height)),
});

/** A stroke from right to left: far enough, and more across than down. */
export const isSwipeLeft = (dx: number, dy: number): boolean => dx < -48 && -dx > 1.1 * Math.abs(dy);
