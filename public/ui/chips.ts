/**
 * Brings the chosen chip of each row that runs over the edge into sight, once the font has given it its width. To ask
 * for the fonts has the whole page styled at once, which it is anyway before its first frame.
 */
export const startChips = (): unknown =>
  requestAnimationFrame(() => document.fonts.ready.then(showChosenChips));

/** The page itself stays where it is. */
export function showChosenChips(): void {
  for (const chip of document.querySelectorAll<HTMLElement>(".chips > .active")) {
    const row = chip.parentElement!;
    const [inner, outer] = [chip.getBoundingClientRect(), row.getBoundingClientRect()];
    row.scrollLeft += inner.x + inner.width / 2 - outer.x - outer.width / 2;
  }
}
