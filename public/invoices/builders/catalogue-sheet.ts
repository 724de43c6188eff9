import { render as draw, html, nothing } from "lit-html";
import { faDigits, readNumber, toman } from "../../common/money.ts";
import type { CatalogFolder, CatalogItem } from "../../common/records.ts";
import { AppMode } from "../../shell/app-mode.ts";
import { byId } from "../../ui/dom.ts";
import { closeSheet, openSheet } from "../../ui/sheets.ts";
import { PORTION, pickFrame, pickRow } from "./pick.ts";
import { openQtySheet } from "./qty-sheet.ts";

/** The sheet that adds lines out of the price catalogue: all items at once, or folder by folder. */

type Folder = CatalogFolder & { own: boolean };
type Item = CatalogItem & { note?: string; favorite?: boolean };

const sheet = {
  mode: "search" as "search" | "folders",
  /** The open folder; empty at the root. */
  folder: "",
  search: "",
  shown: PORTION,
};
const element = () => byId("catalogSheet");
const close = () => closeSheet(element());

/** Both catalogues as one list, the official one first. */
const folders = (): Folder[] => [
  ...AppMode.loadMainCategories().map((folder) => ({ ...folder, own: false })),
  ...AppMode.loadUserCategories().map((folder) => ({ ...folder, own: true })),
];

export function openCatalog(): void {
  show({ mode: "search", folder: "" });
  openSheet(element());
}

function show(change: Partial<typeof sheet>): void {
  Object.assign(sheet, { search: "", shown: PORTION }, change);
  renderCatalog();
}

function catalogBack() {
  if (sheet.mode === "search") return close();
  if (!sheet.folder) return show({ mode: "search" });
  const parent = folders().find((folder) => folder.id === sheet.folder)?.parentId;
  show({ folder: parent ? String(parent) : "" });
}

function renderCatalog(): void {
  const all = folders();
  const browsing = sheet.mode === "folders";
  const open = all.find((folder) => folder.id === sheet.folder);
  const rows = browsing ? folderRows(all, open) : foundItems(all);
  draw(
    pickFrame({
      title: browsing ? (sheet.folder ? open?.name || "پوشه" : "پوشهها") : "انتخاب کالا",
      titleId: "catalogTitle",
      back: catalogBack,
      action: { label: "بستن", run: close },
      search: {
        id: "catSearch",
        placeholder: "جستجو در همه کالاها...",
      },
      state: sheet,
      redraw: () => {
        // a search always goes through all items
        if (sheet.search) Object.assign(sheet, { mode: "search", folder: "" });
        renderCatalog();
      },
      above: browsing
        ? nothing
        : html`<button id="catBrowseBtn" class="btn-neutral wide" type="button" @click=${() => show({ mode: "folders", folder: "" })}>📁 مشاهده پوشهبهپوشه (لیست دستمزد)</button>`,
      listId: "catalogList",
      list: rows.length
        ? rows.slice(0, sheet.shown).map((row) => row())
        : html`<p class="empty">${browsing ? "این پوشه خالی است" : "کالایی نیست"}</p>`,
      length: rows.length,
    }),
    element(),
  );
}

/** Every item with its folder's label, favourites first. */
function foundItems(all: Folder[]) {
  const wanted = sheet.search.trim().toLowerCase();
  const found = all.flatMap((folder) => {
    const label = (folder.own ? "فضای من · " : "") + (folder.name ?? "");
    const byLabel = label.toLowerCase().includes(wanted);
    return itemsOf(folder)
      .filter((item) => byLabel || item.name?.toLowerCase().includes(wanted))
      .map((item) => ({ item, label }));
  });
  const favourites = found.filter(({ item }) => item.favorite);
  const others = found.filter(({ item }) => !item.favorite);
  return [...favourites, ...others].map(
    ({ item, label }) =>
      () =>
        itemRow(item, label),
  );
}

const itemsOf = (folder?: Folder): Item[] =>
  Array.isArray(folder?.items) ? folder.items.filter(Boolean) : [];

function folderRows(all: Folder[], open?: Folder) {
  const inside = (id: string) => all.filter((folder) => String(folder.parentId || "") === id);
  return [
    ...inside(sheet.folder).map((folder) => () => {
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
  const price = readNumber(item.price);
  const detail = (price ? toman(price) : "بدون قیمت") + (item.unit ? ` / ${item.unit}` : "");
  return pickRow({
    title: (item.favorite ? "★ " : "") + (item.name || "کالا"),
    detail: label ? `${detail} · ${label}` : detail,
    pick: () => openQtySheet({ name: item.name, price, unit: item.unit || "عدد", note: item.note ?? "" }),
  });
}
