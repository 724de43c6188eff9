/*
 * Draws the catalogue with lit-html into three fixed boxes: a head, a portioned list and a bottom
 * bar. State is read from the file manager on each draw, and apart from the search field, which
 * calls searchFor directly, clicks and long presses leave through handleAction with the kind and
 * id found in data attributes. Entries become rows or cards through row and card. Only two things
 * are kept between draws: the favourite test and a key of the place last shown.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { pictureData } from "../common/picture-address.ts";
import type { CatalogFolder } from "../common/records.ts";
import { getClip } from "../core/catalogue/clipboard.ts";
import { FAVORITES } from "../core/catalogue/entries.ts";
import { type FavoriteTest, favoritesIn, type Kind } from "../core/catalogue/favorites.ts";
import { shownPrice } from "../core/catalogue/price.ts";
import { breadcrumbPath, type CatalogItemRef, childrenOf } from "../core/catalogue/tree.ts";
import { typedIn } from "../ui/dom.ts";
import { dot } from "../ui/dotted.ts";
import { onLongPress } from "../ui/long-press.ts";
import { portionedList } from "../ui/portions.ts";
import { written } from "../ui/written.ts";
import { type Action, handleAction } from "./actions.ts";
import type { View, WageFileManager } from "./wage-filemanager.ts";

/** How the catalogue is drawn. Each control names its action; one listener passes them on. */

const HOLD_MS = 480;
/**
 * Keyed by sort mode; a mode without an entry here gets the general sort label in drawHead.
 */
const SORT_LABELS: Record<string, string> = {
  "name-asc": "نام ↑",
  "name-desc": "نام ↓",
  "price-asc": "قیمت ↑",
  "price-desc": "قیمت ↓",
};
/** What the view button leads to. */
const VIEW_BUTTON: Record<string, [sign: string, title: string]> = {
  list: ["⊞", "شبکه"],
  grid: ["▦", "فشرده"],
  dense: ["☰", "لیست"],
};

/**
 * What one line of the list can be. The kind tells row which of the other fields are there; the
 * favourites entry carries just a count, as it has no record of its own.
 */
type Entry =
  | { kind: "favorites"; count: number }
  | { kind: "folder"; folder: CatalogFolder }
  | { kind: "item"; place: CatalogItemRef };

/**
 * Builds the frame once, attaches the listeners to elements that stay, and returns the view whose
 * draw refills them. Nothing of the catalogue is drawn until draw is called.
 */
export function bindView(root: HTMLElement, fm: WageFileManager): View {
  render(
    html`<div class="fm-head"></div><div class="fm-list"></div><div id="bottomButtons" class="fm-bar"></div>`,
    root,
  );
  // Depends on the template above having exactly these three top-level elements in this order.
  const [head, box, bar] = root.children as unknown as [HTMLElement, HTMLElement, HTMLElement];
  // Set by draw before the list is drawn. The row callback below reads the variable when it runs,
  // so it gets the test of the current draw and not the one from binding time.
  let isFavorite: FavoriteTest;
  const list = portionedList<Entry>(
    box,
    (entry) => row(fm, entry, isFavorite),
    () => emptyText(fm),
  );
  let shown = "";

  // One listener on the root serves controls that are drawn later too. closest finds the innermost
  // element with an action, so a click on an icon inside a button counts as the button; a click
  // outside such elements does nothing. The pointer position goes along with the action.
  root.addEventListener("click", ({ target, clientX, clientY }) => {
    const control = (target as Element).closest<HTMLElement>("[data-fm-action]");
    if (!control) return;
    const { fmAction, kind, id = "" } = control.dataset;
    void handleAction(fm, fmAction as Action, { kind: kind as Kind, id, x: clientX, y: clientY });
  });
  // A hold on a card runs the same action as the ⋮ button that cards have in list mode. The
  // favourites entry has no data-fm-card, so holding it matches nothing.
  onLongPress(
    box,
    "[data-fm-card]",
    ({ dataset: { kind, id = "" } }, x, y) => {
      navigator.vibrate?.(12);
      void handleAction(fm, "ctx", { kind: kind as Kind, id, x, y });
    },
    { after: HOLD_MS },
  );

  return {
    draw() {
      // The test must be renewed first, because both entriesOf and the row callback use it.
      isFavorite = favoritesIn(fm.space);
      render(drawHead(fm), head);
      render(drawBar(fm), bar);
      box.dataset.view = fm.viewMode;
      root.classList.toggle("searching", !!fm.search.trim());
      // Whatever makes the list a different one belongs in this key: space, folder, search,
      // sorting and view. If one of them changes, the list begins from its start; ticking a card
      // leaves the key as it was, so the list is redrawn where it stands.
      const place = [fm.space, fm.folderId, fm.search, fm.sortMode, fm.viewMode].join("\n");
      if (place === shown) list.draw(entriesOf(fm, isFavorite));
      else list.fromStart(entriesOf(fm, isFavorite));
      shown = place;
    },
  };
}

/**
 * Folders come before items. The favourites entry is put ahead of both, but only at the top level
 * and without a search; it is there even when its count is 0.
 */
function entriesOf(fm: WageFileManager, isFavorite: FavoriteTest): Entry[] {
  const { folders, items } = fm.currentEntries();
  const entries: Entry[] = [
    ...folders.map((folder) => ({ kind: "folder", folder }) as const),
    ...items.map((place) => ({ kind: "item", place }) as const),
  ];
  if (fm.folderId || fm.search.trim()) return entries;
  // Counts starred items over all the folders in fm.cats, not just those on show. Starred folders
  // are not counted.
  const starred = fm.cats.flatMap((folder) => folder.items ?? []).filter((item) => isFavorite("item", item));
  return [{ kind: "favorites", count: starred.length }, ...entries];
}

/**
 * A missing title becomes lit-html's nothing, which leaves the attribute out instead of writing
 * "undefined".
 */
const button = (action: Action, label: unknown, look = "btn-neutral", title?: string) =>
  html`<button type="button" class=${look} data-fm-action=${action} title=${title ?? nothing}>${label}</button>`;

/**
 * The search field is bound through live, which compares with what the input holds now and not
 * with the last value rendered. Without it, clearing fm.search could leave typed text standing,
 * since typing changes the input behind lit-html's back.
 */
function drawHead(fm: WageFileManager): TemplateResult {
  const { space, canEdit, folderId, selectMode } = fm;
  const tab = (of: typeof space, label: string) => html`
    <button type="button" class="tab-btn ${of === space ? "active" : ""}" aria-pressed=${of === space}
      data-fm-action="space-${of}">${label}</button>`;
  // The button shows the mode it leads to, so the list view carries the sign for the grid. An
  // unknown stored mode is treated as dense.
  const [viewSign, viewTitle] = VIEW_BUTTON[fm.viewMode] ?? VIEW_BUTTON.dense!;
  return html`
    <div class="fm-spaces tabs">${tab("main", "📋 لیست رسمی")}${tab("mine", "🗂 فضای من")}</div>
    <p class="fm-banner" data-space=${space}>${banner(space === "mine", canEdit)}</p>
    <div class="fm-toolbar">
      <button type="button" class="btn-neutral" title="بازگشت" data-fm-action="go-up" ?disabled=${!folderId}>›</button>
      ${button("view-toggle", viewSign, "btn-neutral", viewTitle)}
      ${button("sort-cycle", SORT_LABELS[fm.sortMode] ?? "مرتب", "btn-neutral", "مرتبسازی")}
      <input id="fmSearchInput" type="search" placeholder="جستجو..." autocomplete="off"
        .value=${live(fm.search)} @input=${(event: Event) => fm.searchFor(typedIn(event))}>
      ${button(
        "toggle-select-mode",
        selectMode ? "✓ انصراف" : "☑ انتخاب",
        selectMode ? "btn-primary" : "btn-neutral",
        "علامتگذاری چند مورد",
      )}
    </div>
    <nav class="fm-crumbs">
      ${button("go-root", "ریشه", "text-btn")}
      ${breadcrumbPath(fm.cats, folderId).map(
        ({ id, name }) => html`<span>/</span>
          <button type="button" class="text-btn" data-fm-action="open-folder" data-kind="folder" data-id=${id}><bdi>${written(name)}</bdi></button>`,
      )}
    </nav>
    ${clipBar(fm)}`;
}

function banner(mine: boolean, canEdit: boolean): string {
  if (mine) return `✓ فضای من — ساخت و ویرایش آزاد${canEdit ? "" : " (دسترسی محدود!)"}`;
  return canEdit ? "لیست رسمی — دسترسی کامل مدیر" : "لیست رسمی — فقط مشاهده · بروید «فضای من»";
}

/**
 * Shown only when the space can be edited and something is on the clipboard; the label tells a
 * move from a copy.
 */
function clipBar({ canEdit }: WageFileManager) {
  const clip = canEdit && getClip();
  if (!clip) return nothing;
  const ready = clip.mode === "cut" ? "آماده انتقال" : "آماده کپی";
  return html`<div class="fm-clip">
    <span>${ready} — ${clip.entries.length} مورد </span>
    ${button("paste", "چسباندن اینجا", "btn-primary")}${button("cancel-clip", "انصراف")}</div>`;
}

/**
 * The order of the cases matters. A selection, or select mode with nothing chosen yet, wins over
 * the favourites hint, which wins over the read-only hint; the buttons for new entries come last.
 * Copy, move and delete need editing rights, while the invoice button does not.
 */
function drawBar(fm: WageFileManager): unknown {
  const { canEdit, space, folderId } = fm;
  // Worked out once for two cases: the selection bar and the bar of an editable folder.
  const paste = canEdit && getClip() ? button("paste", "چسباندن", "btn-accent") : nothing;
  if (fm.selectMode || fm.selectCount()) {
    return html`
      <b>${fm.selectCount()} انتخاب</b>
      ${button("select-all", "همه")}
      ${
        canEdit
          ? [
              button("bulk-copy", "کپی"),
              button("bulk-cut", "انتقال"),
              button("bulk-delete", "حذف", "btn-danger"),
            ]
          : nothing
      }
      ${button("bulk-invoice", "فاکتور")}
      ${space === "main" ? button("bulk-to-mine", "فضای من") : nothing}
      ${paste}${button("clear-select", "انصراف")}`;
  }
  if (folderId === FAVORITES) {
    return html`<p class="muted">ستارهدارها — برای ویرایش از پوشه اصلی استفاده کنید</p>`;
  }
  if (!canEdit) return html`<p class="muted">لیست رسمی فقطخواندنی · نگهداشتن روی آیتم برای منو</p>`;
  return [button("new-folder", "+ پوشه", "btn-accent"), button("new-item", "+ آیتم", "btn-primary"), paste];
}

function emptyText({ search, space }: WageFileManager) {
  if (search.trim()) return html`<p class="empty">نتیجهای پیدا نشد.</p>`;
  if (space === "main") return html`<p class="empty">این پوشه خالی است.</p>`;
  return html`<p class="empty">فضای من خالی است.<br>پوشه بسازید یا از لیست رسمی با نگهداشتن «افزودن به فضای من» کپی کنید.</p>`;
}

/**
 * Turns an entry into markup. Folders and items are reduced to the same Card fields, while
 * favourites get markup of their own because there is nothing to select or to open a menu on.
 */
function row(fm: WageFileManager, entry: Entry, isFavorite: FavoriteTest): TemplateResult {
  if (entry.kind === "favorites") {
    return html`<div class=${fm.viewMode === "list" ? "fm-row" : "fm-card"}>
      <button type="button" class="fm-main" data-fm-action="open-favorites">
        <span class="fm-icon">⭐</span><span class="fm-text"><b>مورد علاقهها</b><small>${entry.count} آیتم</small></span>
      </button></div>`;
  }
  if (entry.kind === "folder") {
    const { folder } = entry;
    // The number of child folders; at 0 that part of the line is left out, so a folder with 3
    // items shows just the item count.
    const inside = childrenOf(fm.cats, folder.id).length;
    return card(fm, {
      kind: "folder",
      id: folder.id,
      icon: "📁",
      picture: folder.image,
      name: folder.name,
      starred: isFavorite("folder", folder),
      meta: html`${inside ? html`${inside} پوشه${dot}` : ""}${folder.items?.length ?? 0} آیتم`,
    });
  }
  const { item, folderName } = entry.place;
  // An empty result means that the item has no price to show. The unit is added in either case,
  // and the folder name only during a search, when results need not come from the open folder.
  const price = shownPrice(item.price);
  return card(fm, {
    kind: "item",
    id: item.id,
    icon: "📄",
    // a row has no room for it
    picture: fm.viewMode === "list" ? null : item.image,
    name: item.name || "آیتم",
    starred: isFavorite("item", item),
    meta: html`${price ? html`<span class="unbroken">${price}</span> تومان` : "بدون قیمت"}${
      item.unit ? html` / <bdi>${written(item.unit)}</bdi>` : nothing
    }${fm.search.trim() ? html`${dot}<bdi>${written(folderName)}</bdi>` : nothing}`,
  });
}

/**
 * The fields that folders and items have in common for drawing. meta takes whatever lit-html can
 * render.
 */
interface Card {
  kind: Kind;
  id: string;
  icon: string;
  picture?: string | null;
  name: string;
  starred: boolean;
  meta: unknown;
}

/**
 * The outer element carries kind and id for the long press, and each button repeats them because
 * the click listener reads the dataset of the button itself. The tick button exists only in select
 * mode, yet a chosen card is marked whenever its id is in the selection.
 */
function card(fm: WageFileManager, { kind, id, icon, picture, name, starred, meta }: Card): TemplateResult {
  const inList = fm.viewMode === "list";
  const chosen = fm.selected[kind].has(id);
  // Without an address only the icon is drawn. It is also drawn beside a picture, so it remains
  // when the image fails to load and is hidden.
  const address = pictureData(picture);
  return html`<div class="${inList ? "fm-row" : "fm-card"} ${chosen ? "selected" : ""}"
    data-fm-card data-kind=${kind} data-id=${id}>
    ${
      fm.selectMode
        ? html`<button type="button" class="fm-check" aria-label="انتخاب" aria-pressed=${chosen}
            data-fm-action="toggle-select" data-kind=${kind} data-id=${id}>${chosen ? "☑" : "☐"}</button>`
        : nothing
    }
    <button type="button" class="fm-main" data-fm-action="open-${kind}" data-kind=${kind} data-id=${id}>
      <span class="fm-icon">${icon}${
        address
          ? html`<img src=${address} alt="" loading="lazy" decoding="async"
              @error=${(event: Event) => ((event.target as HTMLElement).hidden = true)}>`
          : nothing
      }</span>
      <span class="fm-text"><b>${starred ? "⭐ " : ""}<bdi>${written(name)}</bdi></b><small>${meta}</small></span>
    </button>
    ${
      inList
        ? html`<button type="button" class="icon-btn" aria-label="منو" data-fm-action="ctx" data-kind=${kind} data-id=${id}>⋮</button>`
        : nothing
    }
  </div>`;
}
