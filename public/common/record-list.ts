import { html, render, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { getText, setText } from "./texts.ts";

/**
 * The list of a records screen: search bar, sort button with its label, view button, and the rows. It finds its
 * controls by the ids that such screens share (`searchToggle`, `searchBar`, `searchInput`, `sortToggle`, `sortLabel`,
 * `viewToggle`); a screen may lack some. The sort and the view are remembered under the keys given.
 */
export interface RecordListChoice<T> {
  /** Id of the box that the rows are drawn into; lit owns it. `data-view` on it names the view. */
  box: string;
  /** The records of this draw: narrowed by the screen's own filters, in the order of the sort mode. */
  items(sortMode: string): readonly T[];
  /** Whether a record is found by a search text, which comes trimmed and in lower case. */
  matches(item: T, query: string): boolean;
  /** One row. Rows with a hold menu carry a `data-key`. */
  row(item: T, viewMode: string): TemplateResult;
  /** What stands in the box when no row does. */
  empty(): unknown;
  /** Mode to label, in the order in which the button goes through them; the first is the default. */
  sort: { key: string; modes: Record<string, string> };
  /** Mode to the sign on the view button. */
  view?: { key: string; modes: Record<string, string> };
  /** A long press, or a right click, on the row with this `data-key`. */
  onHold?(key: string, point: { x: number; y: number }): void;
}

export interface RecordList {
  /** Reads the records anew and draws; call it after every change. Keeps the scroll place and the search. */
  draw(): void;
}

/** Rows drawn at once; further ones follow when the list is scrolled near its end. */
const PORTION = 40;
const HOLD_MS = 450;
const HOLD_SLACK = 12;

const byId = <E extends HTMLElement>(id: string) => document.getElementById(id) as E | null;

export function recordList<T>(choice: RecordListChoice<T>): RecordList {
  const box = byId(choice.box)!;
  const input = byId<HTMLInputElement>("searchInput");
  const sort = remembered(choice.sort, (mode, label) => {
    const place = byId("sortLabel");
    if (place) place.textContent = label ?? "";
    return mode;
  });
  const view = remembered(choice.view ?? { key: "", modes: {} }, (mode, sign) => {
    const first = Object.entries(choice.view?.modes ?? {})[0] ?? ["", ""];
    const button = byId("viewToggle");
    if (button) button.textContent = sign ?? first[1];
    return (box.dataset.view = sign === undefined ? first[0] : mode);
  });

  let items: readonly T[] = [];
  let found: readonly T[] = [];
  let shown = PORTION;
  let drawing = 0;

  const paint = () => {
    const portions: (readonly T[])[] = [];
    for (let from = 0; from < Math.min(shown, found.length); from += PORTION) {
      portions.push(found.slice(from, from + PORTION));
    }
    const mode = view.mode();
    // a portion already on the page is not drawn again when the next one joins
    const rows = portions.map((portion) =>
      guard([drawing], () => portion.map((item) => choice.row(item, mode))),
    );
    const more = shown < found.length ? html`<div class="list-more"></div>` : "";
    render(found.length ? [rows, more] : choice.empty(), box);
    nearEnd.disconnect();
    const end = box.querySelector(".list-more");
    if (end) nearEnd.observe(end);
  };
  const nearEnd = new IntersectionObserver(
    (entries) => {
      if (!entries.some((entry) => entry.isIntersecting)) return;
      shown += PORTION;
      paint();
    },
    { rootMargin: "1500px" },
  );
  const search = () => {
    const query = input?.value.trim().toLowerCase() ?? "";
    found = query ? items.filter((item) => choice.matches(item, query)) : items;
    drawing++;
    paint();
  };
  const draw = () => {
    items = choice.items(sort.mode());
    search();
  };
  const searchAnew = () => {
    shown = PORTION;
    search();
  };
  const drawAnew = () => {
    shown = PORTION;
    draw();
  };

  bindSearchBar(input, searchAnew);
  byId("sortToggle")?.addEventListener("click", () => {
    sort.next();
    drawAnew();
  });
  byId("viewToggle")?.addEventListener("click", () => {
    view.next();
    drawAnew();
  });
  if (choice.onHold) bindHold(box, choice.onHold);
  return { draw };
}

/** A mode that a button steps through and the store remembers; `show` puts it on the screen and may settle it. */
function remembered(
  { key, modes }: { key: string; modes: Record<string, string> },
  show: (mode: string, sign: string | undefined) => string,
) {
  const names = Object.keys(modes);
  const signOf = (mode: string) => (names.includes(mode) ? modes[mode] : undefined);
  let stored = key ? getText(key, names[0]) : "";
  let shown = show(stored, signOf(stored));
  return {
    mode: () => shown,
    next() {
      // an unknown mode is at -1, so the first follows it
      stored = names[(names.indexOf(stored) + 1) % names.length]!;
      setText(key, stored);
      shown = show(stored, signOf(stored));
    },
  };
}

function bindSearchBar(input: HTMLInputElement | null, search: () => void): void {
  const bar = byId("searchBar");
  if (!bar || !input) return;
  const close = () => {
    bar.hidden = true;
    input.value = "";
    search();
  };
  byId("searchToggle")?.addEventListener("click", () => {
    if (!bar.hidden) return close();
    bar.hidden = false;
    input.focus();
  });
  bar.querySelector("button")?.addEventListener("click", close);
  input.addEventListener("input", search);
}

/** Long presses on rows. The tap that ends one is swallowed, so that it does not open the record as well. */
function bindHold(box: HTMLElement, held: NonNullable<RecordListChoice<unknown>["onHold"]>): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let start = { x: 0, y: 0 };
  let swallow = false;
  const keyAt = (event: Event) =>
    (event.target as Element).closest<HTMLElement>("[data-key]")?.dataset.key ?? null;
  const cancel = () => clearTimeout(timer);

  box.addEventListener(
    "touchstart",
    (event) => {
      cancel();
      swallow = false;
      const key = keyAt(event);
      const touch = event.touches[0];
      if (key === null || !touch || event.touches.length > 1) return;
      start = { x: touch.clientX, y: touch.clientY };
      timer = setTimeout(() => {
        swallow = true;
        held(key, start);
      }, HOLD_MS);
    },
    { passive: true },
  );
  box.addEventListener(
    "touchmove",
    (event) => {
      const touch = event.touches[0]!;
      const away = Math.max(Math.abs(touch.clientX - start.x), Math.abs(touch.clientY - start.y));
      if (away > HOLD_SLACK) cancel();
    },
    { passive: true },
  );
  box.addEventListener("touchend", cancel);
  box.addEventListener("touchcancel", cancel);
  box.addEventListener("contextmenu", (event) => {
    const key = keyAt(event);
    if (key === null) return;
    event.preventDefault();
    cancel();
    // the timer has opened the menu already
    if (!swallow) held(key, { x: event.clientX, y: event.clientY });
  });
  box.addEventListener(
    "click",
    (event) => {
      if (!swallow) return;
      swallow = false;
      event.stopPropagation();
      event.preventDefault();
    },
    true,
  );
}
