/**
 * Sharing a long invoice out over pages: every page repeats what stands around the item rows, each row is on exactly one
 * page, and sums, payment details and signatures are on the last.
 */

const LAST_PAGE = ".inv-totals, .inv-pay, .inv-sign, .inv-last";
/** Pixels kept free, so that a printer's own rounding does not push a page's end onto the next. */
const SLACK = 6;

/** Cuts an invoice that is laid out on the page into copies no higher than `room` pixels. */
export function paginate(box: HTMLElement, room: number): HTMLElement[] {
  const shared = rowsIn(box);
  if (!shared || box.offsetHeight <= room) return [box];

  keepColumns(box);
  const rows = [...shared.children];
  const heights = rows.map((row) => row.getBoundingClientRect().height);
  const free = (copy: HTMLElement) => {
    box.after(copy);
    const { height } = copy.getBoundingClientRect();
    copy.remove();
    return room - SLACK - height;
  };
  const last = free(copyWith(box, [], true));
  const middle = free(copyWith(box, [], false));

  let from = 0;
  return packRows(heights, middle, last).map((count, page, pages) => {
    const share = rows.slice(from, (from += count));
    return copyWith(box, share, page === pages.length - 1);
  });
}

/** What holds the rows: the first body of a table, or a plain block. */
function rowsIn(box: HTMLElement): Element | null {
  const items = box.querySelector(".inv-items");
  return items instanceof HTMLTableElement ? (items.tBodies[0] ?? null) : items;
}

/** The columns are as wide as the whole invoice needs them, on every page. */
function keepColumns(box: HTMLElement): void {
  const table = box.querySelector<HTMLTableElement>("table.inv-items");
  const widths = [...(table?.tHead?.rows[0]?.cells ?? [])].map((cell) => cell.offsetWidth);
  table?.querySelectorAll("col").forEach((column, i) => {
    column.style.width = `${widths[i]}px`;
  });
  if (table) table.style.tableLayout = "fixed";
}

function copyWith(box: HTMLElement, rows: Element[], last: boolean): HTMLElement {
  const copy = box.cloneNode(true) as HTMLElement;
  rowsIn(copy)!.replaceChildren(...rows.map((row) => row.cloneNode(true)));
  if (!last) for (const block of copy.querySelectorAll(LAST_PAGE)) block.remove();
  return copy;
}

/** How many rows each page takes, given the room for rows on a page and on the last one. */
export function packRows(heights: readonly number[], room: number, lastRoom: number): number[] {
  const pages: number[] = [];
  let from = 0;
  while (from < heights.length) {
    const rest = heights.slice(from);
    if (rest.reduce((sum, height) => sum + height, 0) <= lastRoom) return [...pages, rest.length];
    let used = rest[0]!;
    let count = 1;
    while (count < rest.length && used + rest[count]! <= room) used += rest[count++]!;
    // the sums do not stand on a page alone
    if (count === rest.length && count > 1) count--;
    pages.push(count);
    from += count;
  }
  // a last row too high to share its page with the sums
  return [...pages, 0];
}
