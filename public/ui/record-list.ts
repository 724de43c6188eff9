import { html, type TemplateResult } from "lit-html";
import { type Finder, finderOf } from "../common/search.ts";
import { getText, setText } from "../common/texts.ts";
import { AppDB } from "../core/store/db.ts";
import type { ListKey } from "../core/store/stored-keys.ts";
import { keepPlace } from "./kept-place.ts";
import { onLongPress } from "./long-press.ts";
import { portionedList } from "./portions.ts";

/**
 * The list of a records screen: search bar, sort button with its label, view button, and the rows. It finds its
 * controls by the ids that such screens share (`searchToggle`, `searchBar` with a button that clears, `searchInput`,
 * `sortToggle`, `sortLabel`, `viewToggle`); a screen may lack some.
 */
export interface RecordListChoice<T> {
  /** Where the records are stored. */
  records: ListKey;
  /** Id of the box that the rows are drawn into; lit owns it. `data-view` on it names the view. */
  box: string;
  /** The records of this draw: narrowed by the screen's own filters, in the order of the sort mode. */
  items(sortMode: string): readonly T[];
  /** Whether a record is found by a search text, which comes trimmed and in lower case. */
  matches(item: T, found: Finder): boolean;
  row(item: T, viewMode: string): TemplateResult;
  /** What stands in the box when no row does. */
  empty(): unknown;
  /** The key that remembers the mode; mode to label, in the order of the button. The first is the default. */
  sort: { key: string; modes: Record<string, string> };
  /** As `sort`; mode to the sign on the view button. */
  view?: { key: string; modes: Record<string, string> };
  /** A long press, or a right click, on the row with this `data-key`. */
  onHold?(key: string, point: { x: number; y: number }): void;
}

export interface RecordList {
  /** Reads the records anew and draws; call it after every change. Keeps the scroll place and the search. */
  draw(): void;
  /** The same for another choice among the records: that begins with its first rows. */
  fromStart(): void;
}

const LOST = html`<p class="empty">این فهرست روی گوشی خوانده نشد.<br>با بازیابی آخرین پشتیبان برمیگردد.</p>`;

/** What stands in place of a list without rows: records that cannot be read are not "none yet". */
export const noRows = (records: ListKey, empty: () => unknown): unknown =>
  AppDB.unreadable(records) ? LOST : empty();

/** A control that the screen may lack. */
const control = <E extends HTMLElement>(id: string) => document.getElementById(id) as E | null;

export function recordList<T>(choice: RecordListChoice<T>): RecordList {
  const box = control(choice.box)!;
  const input = control<HTMLInputElement>("searchInput");
  const sort = rememberedMode(choice.sort);
  const view = rememberedMode(choice.view ?? { key: "", modes: {} });
  const empty = () => noRows(choice.records, choice.empty);
  const rows = portionedList<T>(box, (item) => choice.row(item, box.dataset.view ?? ""), empty);
  let items: readonly T[] = [];

  const found = () => {
    const finder = finderOf(input?.value ?? "");
    return finder ? items.filter((item) => choice.matches(item, finder)) : items;
  };
  const read = () => {
    items = choice.items(sort.mode());
  };
  const showModes = () => {
    const label = control("sortLabel");
    if (label) label.textContent = sort.sign() ?? "";
    const button = control("viewToggle");
    if (button) button.textContent = view.sign() ?? view.first.sign;
    box.dataset.view = view.sign() === undefined ? view.first.mode : view.mode();
  };
  const drawFromStart = () => {
    showModes();
    read();
    rows.fromStart(found());
  };

  bindSearchBar(input, () => rows.fromStart(found()));
  control("sortToggle")?.addEventListener("click", () => {
    sort.next();
    drawFromStart();
  });
  control("viewToggle")?.addEventListener("click", () => {
    view.next();
    drawFromStart();
  });
  const { onHold } = choice;
  if (onHold) onLongPress(box, "[data-key]", (row, x, y) => onHold(row.dataset.key ?? "", { x, y }));
  showModes();
  return {
    draw() {
      read();
      rows.draw(found());
    },
    fromStart: drawFromStart,
  };
}

/** A mode that a button steps through and the store remembers. A stored mode that is none of them has no sign. */
function rememberedMode({ key, modes }: { key: string; modes: Record<string, string> }) {
  const names = Object.keys(modes);
  const first = { mode: names[0] ?? "", sign: Object.values(modes)[0] ?? "" };
  let mode = key ? getText(key, first.mode) : "";
  return {
    first,
    mode: () => mode,
    sign: () => (names.includes(mode) ? modes[mode] : undefined),
    next() {
      // an unknown mode is at -1, so the first follows it
      mode = names[(names.indexOf(mode) + 1) % names.length]!;
      setText(key, mode);
    },
  };
}

function bindSearchBar(input: HTMLInputElement | null, search: () => void): void {
  const bar = control("searchBar");
  if (!bar || !input) return;
  input.value = keepPlace("search", () => input.value) ?? "";
  bar.hidden = !input.value;
  const close = () => {
    bar.hidden = true;
    input.value = "";
    search();
  };
  control("searchToggle")?.addEventListener("click", () => {
    if (!bar.hidden) return close();
    bar.hidden = false;
    input.focus();
  });
  bar.querySelector("button")?.addEventListener("click", close);
  input.addEventListener("input", search);
}
