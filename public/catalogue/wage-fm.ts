/*
 * Offers trash storage, an item filter and breadcrumb helpers to other scripts through one
 * published object. Trash entries are stored newest first through AppDB, and the filter mode is
 * stored as text. Opening the trash sets a restore callback that the sheet's buttons use later, so
 * it has to be opened through openTrashUI for restored entries to reach the caller. The styles are
 * added once the document is ready.
 */
import { html, nothing, render } from "lit-html";
import { newId } from "../common/ids.ts";
import { publish, published } from "../common/publish.ts";
import type { CatalogFolder, CatalogItem } from "../common/records.ts";
import { getText, setText } from "../common/texts.ts";
import { breadcrumbPath } from "../core/catalogue/tree.ts";
import { AppDB } from "../core/store/db.ts";
import { closeButton, listSheet } from "../ui/drawn-sheet.ts";

/** A trash, item filters and a path bar for lists of catalogue items. It stands alone: a page that wants it loads this file. */

export interface WageTrashEntry {
  id: string;
  deletedAt: string;
  /** Anything else is an item. */
  kind?: string;
  name?: string;
  /** Where it was. */
  pathLabel?: string;
  /** What the caller needs to put it back. */
  [field: string]: unknown;
}

/**
 * One step of a folder path, from which both the text label and the HTML bar are made.
 */
interface PathPart {
  id: string;
  name: string;
}

/**
 * Merges the wageTrash list and its entry type into the UserLists interface. This is for the type
 * checker and does nothing at run time.
 */
declare module "../core/store/stored-keys.ts" {
  interface UserLists {
    wageTrash: WageTrashEntry;
  }
}

const MOST_ENTRIES = 200;
const FILTERS = { all: "همه", fav: "علاقهمندی", noprice: "بدون قیمت" };

const STYLES = `
#fmBreadcrumb, #fmFilterBar, #fmSelectAllBar { display: flex; align-items: center; gap: 8px; padding: 8px 12px; overflow-x: auto; white-space: nowrap }
#fmBreadcrumb [data-id] { color: var(--primary-text); padding: 8px 4px }
#fmFilterBar .trash { margin-inline-start: auto }
#clipBar { display: none; position: fixed; inset-inline: 0; bottom: var(--tabs-height, 0px); z-index: 850; gap: 8px; padding: 8px 12px; background: var(--card-bg) }
.has-clip #clipBar { display: flex }
.fm-path-hint, .fm-folder-count { color: var(--text-muted); font-size: 12px }
#fmTrashSheet small { display: block }
`;

const loadTrash = (): WageTrashEntry[] => AppDB.list("wageTrash");
/**
 * Cuts from the end, so the list must be newest first: with 200 entries stored, adding one drops
 * the oldest.
 */
const saveTrash = (list: WageTrashEntry[]): boolean => AppDB.put("wageTrash", list.slice(0, MOST_ENTRIES));
const trashCount = (): number => loadTrash().length;

/**
 * The caller's fields are spread last and win over the generated id and time. The new entry goes
 * in front, as the cut in saveTrash requires.
 */
function pushTrash(entry: Partial<WageTrashEntry>): boolean {
  const own = { deletedAt: new Date().toISOString(), id: newId("tr", undefined, 100_000) };
  return saveTrash([{ ...own, ...entry }, ...loadTrash()]);
}

const folderPath = (folders: CatalogFolder[], folderId: string | null | undefined): PathPart[] =>
  breadcrumbPath(folders, folderId).map(({ id, name }) => ({ id, name: name || "پوشه" }));

/**
 * Folders A and B, one inside the other, give "A › B". An empty path gives the word for the root.
 */
const pathLabel = (folders: CatalogFolder[], folderId: string | null | undefined): string =>
  folderPath(folders, folderId)
    .map(({ name }) => name)
    .join(" › ") || "ریشه";

const getFilterMode = (): string => getText("wageFilterMode", "all");
const setFilterMode = (mode: string): boolean => setText("wageFilterMode", mode);

/**
 * An unknown mode lets everything through. For "noprice" the price is stripped to digits and
 * points: "12,500" becomes 12500 and is priced, while a missing price, "0" or plain words come to
 * 0 and match.
 */
function itemMatchesFilter(item: CatalogItem, mode = getFilterMode()): boolean {
  if (mode === "fav") return !!item.favorite;
  if (mode === "noprice") return !Number(String(item.price ?? "").replace(/[^0-9.]/g, ""));
  return true;
}

/**
 * Does nothing if the container is missing. The trash button looks up openWageTrash at the moment
 * of the click, so the page may publish it later, or not at all.
 */
function renderFilterChips(containerId: string, onChange: (mode: string) => void): void {
  const box = document.getElementById(containerId);
  if (!box) return;
  // The mode is stored before the redraw, because the chips read the active mode from storage. The
  // caller hears of it last, when storage and chips already agree.
  const choose = (mode: string) => {
    setFilterMode(mode);
    renderFilterChips(containerId, onChange);
    onChange(mode);
  };
  render(
    html`${Object.entries(FILTERS).map(
      ([mode, label]) => html`<button type="button" class="chip ${mode === getFilterMode() ? "active" : ""}"
        @click=${() => choose(mode)}>${label}</button>`,
    )}
    <button type="button" class="chip trash" @click=${() => published<() => void>("openWageTrash")?.()}>🗑 سطل (${trashCount()})</button>`,
    box,
  );
}

/**
 * The ampersand has to go first; otherwise the one in a fresh "&lt;" would be escaped again. Null
 * and undefined give an empty text.
 */
const escapeHtml = (text: unknown): string =>
  String(text ?? "")
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;");

/**
 * Returns markup as a string and attaches no listeners. The caller can recognise a clicked crumb
 * by its data-id, which is "root" for the first one.
 */
function breadcrumbHtml(parts: readonly PathPart[], rootLabel = "لیست دستمزد"): string {
  const crumbs = parts.map(({ id, name }, at) => {
    const last = at === parts.length - 1;
    // The last crumb is the open folder and gets no data-id. In the others, double quotes are
    // taken out of the id, since the attribute is delimited by them.
    const mark = last
      ? ' class="crumb current"'
      : ` class="crumb" data-id="${escapeHtml(id).replaceAll('"', "")}"`;
    return `<span class="sep">›</span><span${mark}>${escapeHtml(name)}</span>`;
  });
  return `<span class="crumb" data-id="root">${escapeHtml(rootLabel)}</span>${crumbs.join("")}`;
}

function injectStyles(): void {
  // The element's id marks the styles as present, so repeated calls add nothing.
  if (document.getElementById("wageFmCSS")) return;
  const style = document.createElement("style");
  style.id = "wageFmCSS";
  style.textContent = STYLES;
  document.head.append(style);
}

/**
 * Shared between openTrashUI, which sets it, and restore, which calls it.
 */
let putBack: ((entry: WageTrashEntry) => void) | undefined;

/** Shows the trash. `onRestore` puts a record back that has just left it. */
function openTrashUI(onRestore?: (entry: WageTrashEntry) => void): void {
  // Set on each opening, even to undefined, so a callback from an earlier caller does not linger.
  putBack = onRestore;
  trash.open();
}

/**
 * The content is made by a function that reads the stored trash each time it runs. Entries without
 * a name are shown by the word for their kind.
 */
const trash = listSheet("fmTrashSheet", () => {
  const entries = loadTrash();
  return {
    title: "سطل زباله",
    body: html`
      ${entries.length ? nothing : html`<p class="empty">سطل خالی است</p>`}
      ${entries.map(
        (entry) => html`<div class="row spread ruled">
          <span>${entry.kind === "folder" ? `📁 ${entry.name || "پوشه"}` : `📦 ${entry.name || "آیتم"}`}
            <small>${entry.pathLabel}</small></span>
          <button type="button" class="btn-neutral" @click=${() => restore(entry)}>بازیابی</button></div>`,
      )}`,
    actions: html`
      <button type="button" class="btn-danger" @click=${emptyTrash}>خالی کردن</button>
      ${closeButton()}`,
  };
});

/** An entry that its record could not be made of stays in the trash. */
const restore = (entry: WageTrashEntry): boolean =>
  AppDB.atomically(() => {
    // The entry leaves the trash first, and the callback runs only if that was saved. If saving
    // fails, nothing is put back and the result is false, so a record does not end up in both
    // places.
    const left = saveTrash(loadTrash().filter((one) => one.id !== entry.id));
    if (left) putBack?.(entry);
    return left;
  });

function emptyTrash(): void {
  // A refusal or a failed save leaves the sheet open. After success the page's own
  // renderFilterBar, if published, is called, as the trash chip shows a count.
  if (!confirm("سطل زباله برای همیشه خالی شود؟") || !saveTrash([])) return;
  trash.close();
  published<() => void>("renderFilterBar")?.();
}

publish("WageFM", {
  loadTrash,
  saveTrash,
  pushTrash,
  trashCount,
  folderPath,
  pathLabel,
  getFilterMode,
  setFilterMode,
  itemMatchesFilter,
  renderFilterChips,
  breadcrumbHtml,
  injectStyles,
  openTrashUI,
  emptyTrash,
  escapeHtml,
});

// While the document is still loading, the styles wait for DOMContentLoaded; after that the event
// would not come again, so they are added at once.
if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", injectStyles);
else injectStyles();
