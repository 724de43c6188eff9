/*
 * Lets the user pick a catalogue item, either by searching through all items or by walking down
 * the folders, and hands the pick to the quantity sheet. One shared object holds the mode, the
 * open folder and the search text; the sheet's content is worked out from it together with freshly
 * loaded folders. Navigation goes through one function that changes this object.
 */
import { html, nothing } from "lit-html";
import { converted, TOMAN } from "../../common/currency.ts";
import { faDigits, readMoney } from "../../common/money.ts";
import type { CatalogFolder, CatalogItem } from "../../common/records.ts";
import { finderOf } from "../../common/search.ts";
import { AppMode } from "../../shell/app-mode.ts";
import { dotted } from "../../ui/dotted.ts";
import { listSheet } from "../../ui/drawn-sheet.ts";
import { searchField } from "../../ui/fields.ts";
import { pickRow } from "../../ui/pick-row.ts";
import { sheetList } from "../../ui/portions.ts";
import { page, rial } from "./page.ts";
import { openQtySheet } from "./qty-sheet.ts";

/** The sheet that adds lines out of the price catalogue: all items at once, or folder by folder. */

type Folder = CatalogFolder & { own: boolean };
type Item = CatalogItem & { note?: string; favorite?: boolean };

const shown = {
  mode: "search" as "search" | "folders",
  /** The open folder; empty at the root. */
  folder: "",
  search: "",
};

/** Both catalogues as one list, the official one first. */
const folders = (): Folder[] => [
  ...AppMode.loadMainCategories().map((folder) => ({ ...folder, own: false })),
  ...AppMode.loadUserCategories().map((folder) => ({ ...folder, own: true })),
];

export function openCatalog(): void {
  // The state outlives a closed sheet, so each opening starts over in search mode at the root.
  show({ mode: "search", folder: "" });
  sheet.open();
}

/**
 * The search is emptied before the change is applied, so every step of navigation starts without
 * one. Otherwise a leftover text would force the sheet back into search mode.
 */
const show = (change: Partial<typeof shown>): void => void Object.assign(shown, { search: "" }, change);

/**
 * Goes up one level at a time: from a subfolder to its parent, then to the root, then to the
 * search, and from there it closes the sheet.
 */
function catalogBack() {
  if (shown.mode === "search") return sheet.close();
  if (!shown.folder) return show({ mode: "search" });
  const parent = folders().find((folder) => folder.id === shown.folder)?.parentId;
  show({ folder: parent || "" });
}

const sheet = listSheet(
  "catalogSheet",
  () => {
    // a search always goes through all items
    if (shown.search) Object.assign(shown, { mode: "search", folder: "" });
    // Read only after the switch above, so that the first letter typed inside a folder already
    // shows the search results.
    const { mode, folder, search } = shown;
    const all = folders();
    const browsing = mode === "folders";
    const open = all.find(({ id }) => id === folder);
    return {
      title: browsing ? (folder ? open?.name || "پوشه" : "پوشهها") : "انتخاب کالا",
      titleId: "catalogTitle",
      back: catalogBack,
      action: { label: "بستن", run: () => sheet.close() },
      head: html`
        ${searchField(shown, "catSearch", "جستجو در همه کالاها...")}
        ${
          browsing
            ? nothing
            : html`<button id="catBrowseBtn" class="btn-neutral wide" type="button" @click=${() => show({ mode: "folders", folder: "" })}>📁 مشاهده پوشهبهپوشه (لیست دستمزد)</button>`
        }`,
      body: sheetList(
        "catalogList",
        browsing ? folderRows(all, open) : foundItems(all),
        (row) => row(),
        () => html`<p class="empty">${browsing ? "این پوشه خالی است" : "کالایی نیست"}</p>`,
        `${mode} ${folder} ${search}`,
      ),
    };
  },
  { full: true },
);

/** Every item with its folder's label, favourites first. */
function foundItems(all: Folder[]) {
  // Without a usable search text there is no finder, and everything matches.
  const holds = finderOf(shown.search) ?? (() => true);
  const found = all.flatMap((folder) => {
    const label = (folder.own ? "فضای من · " : "") + (folder.name ?? "");
    // A hit on the label brings in all items of that folder, whatever their own names are.
    const byLabel = holds(label);
    return itemsOf(folder)
      .filter((item) => byLabel || holds(item.name))
      .map((item) => ({ item, label }));
  });
  // Two filters keep the catalogue order within both groups.
  const favourites = found.filter(({ item }) => item.favorite);
  const others = found.filter(({ item }) => !item.favorite);
  return [...favourites, ...others].map(
    ({ item, label }) =>
      () =>
        itemRow(item, label),
  );
}

const itemsOf = (folder?: Folder): Item[] => folder?.items ?? [];

/**
 * Subfolders come first, then the items of the open folder. At the root no folder is open, so only
 * folders are listed. The rows are functions, which the list calls to draw them.
 */
function folderRows(all: Folder[], open?: Folder) {
  const inside = (id: string) => all.filter((folder) => (folder.parentId || "") === id);
  return [
    ...inside(shown.folder).map((folder) => () => {
      const inner = inside(folder.id).length;
      return pickRow({
        mark: "📁",
        title: (folder.name || "پوشه") + (folder.own ? " · فضای من" : ""),
        detail: `${inner ? `${faDigits(inner)} پوشه · ` : ""}${faDigits(itemsOf(folder).length)} آیتم`,
        pick: () => show({ folder: folder.id }),
      });
    }),
    ...itemsOf(open).map((item) => () => itemRow(item)),
  ];
}

function itemRow(item: Item, label?: string) {
  // The catalogue price is read as Toman and turned into the currency of the open invoice, so the
  // quantity sheet receives it already converted. A price of 0 is shown as having no price.
  const price = converted(readMoney(item.price), TOMAN, page.form.currency);
  const detail = (price ? rial(price) : "بدون قیمت") + (item.unit ? ` / ${item.unit}` : "");
  return pickRow({
    title: (item.favorite ? "★ " : "") + (item.name || "کالا"),
    detail: dotted(detail, label),
    pick: () => openQtySheet({ name: item.name, price, unit: item.unit || "عدد", note: item.note ?? "" }),
  });
}
