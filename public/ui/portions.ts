import { html, render, type TemplateResult } from "lit-html";
import { cache } from "lit-html/directives/cache.js";
import { guard } from "lit-html/directives/guard.js";
import { ref } from "lit-html/directives/ref.js";
import { repeat } from "lit-html/directives/repeat.js";
import { keepPlace } from "./kept-place.ts";

interface Portions<T> {
  /** The box that scrolls, if not the page. */
  scroller?: HTMLElement | null;
  /** With it a row's elements go with its record when others come before it: what plays or is typed there goes on. */
  keyOf?(item: T): unknown;
  /** How many rows fill a phone's screen; the next ones follow once it is painted. */
  first?: number;
  /** How many follow at a time. */
  next?: number;
}

/**
 * Draws long lists: the first rows at once, further ones as the end comes near. `draw` shows new rows and keeps how
 * many are on the page; `fromStart` begins again with the first. An empty list leaves the place to `empty`.
 */
export function portionedList<T>(
  box: HTMLElement,
  row: (item: T) => unknown,
  empty: () => unknown,
  { scroller = null, keyOf, first = 8, next = 20 }: Portions<T> = {},
) {
  let items: readonly T[] = [];
  // one that scrolls with the page comes back as long as it was
  let shown: number =
    (!scroller && keepPlace(`rows ${box.id || box.parentElement?.id}`, () => shown)) || first;
  let drawing = 0;

  const paint = () => {
    const portions: (readonly T[])[] = [];
    for (let to = first; to <= shown; to += next) {
      portions.push(items.slice(Math.max(0, to - next), to));
    }
    // a portion already on the page is not drawn again when the next one joins
    const rows = portions.map((portion) =>
      guard([drawing], () => (keyOf ? repeat(portion, keyOf, row) : portion.map(row))),
    );
    const more = shown < items.length ? html`<div class="list-more"></div>` : "";
    // the rows are kept while the list is empty: to fill them anew is quicker than to make them
    render(cache(items.length ? html`${rows}${more}` : empty()), box);
    nearEnd.disconnect();
    const end = box.querySelector(".list-more");
    if (end) nearEnd.observe(end);
  };
  const nearEnd = new IntersectionObserver(
    (entries) => {
      if (!entries.some((entry) => entry.isIntersecting)) return;
      shown += next;
      paint();
    },
    { root: scroller, rootMargin: "1500px" },
  );
  const draw = (list: readonly T[]) => {
    items = list;
    drawing++;
    paint();
  };
  return {
    draw,
    /** Has the row at this place on the page. */
    reach(place: number) {
      if (place < shown) return;
      shown += Math.ceil((place + 1 - shown) / next) * next;
      paint();
    },
    fromStart(list: readonly T[]) {
      if (drawing) shown = first;
      draw(list);
    },
  };
}

interface SheetList {
  rows: ReturnType<typeof portionedList<unknown>>;
  row(item: unknown): unknown;
  empty(): unknown;
  search: string;
}

const drawn = new WeakMap<Element, SheetList>();

/** A long list within a sheet's body. Another `search` shows it from its first row again. */
export function sheetList<T>(
  id: string,
  items: readonly T[],
  row: (item: T) => unknown,
  empty: () => unknown,
  search = "",
): TemplateResult {
  const draw = (box: HTMLElement) => {
    const asked = { row: row as SheetList["row"], empty, search };
    const known = drawn.get(box);
    if (known) {
      const same = known.search === search;
      Object.assign(known, asked);
      if (same) known.rows.draw(items);
      else known.rows.fromStart(items);
      return;
    }
    const rows = portionedList<unknown>(
      box,
      (item) => list.row(item),
      () => list.empty(),
      { scroller: box.closest<HTMLElement>(".sheet-body") },
    );
    const list: SheetList = { rows, ...asked };
    drawn.set(box, list);
    rows.draw(items);
  };
  // on its first drawing it does not stand in the sheet yet
  const fill = (box?: Element) => {
    if (box?.isConnected) draw(box as HTMLElement);
    else if (box) queueMicrotask(() => draw(box as HTMLElement));
  };
  return html`<div id=${id} ${ref(fill)}></div>`;
}
