import { idText } from "../../common/ids.ts";
import type { CatalogFolder, CatalogItem } from "../../common/records.ts";
import { STORE_FULL } from "../../common/texts.ts";
import { AppDB } from "../store/db.ts";
import { shownPrice } from "./price.ts";
import { type Space, spaceKey } from "./spaces.ts";

/** Which item of this phone's two price lists a comment or a price tip from another phone is about. */

export interface ItemLocation {
  folderId: string | null;
  /** The places of the folder in its list and of the item in the folder. */
  folderIndex: number;
  itemIndex: number;
  folder: CatalogFolder;
  item: CatalogItem;
  space: Space;
}

export interface Outcome {
  ok: boolean;
  detail: string;
}

const ITEM = "آیتم";
const partsOf = (itemKey: unknown): string[] => idText(itemKey).split("||");

/** Resolves many keys over one reading of the lists. */
export function itemResolver(): (itemKey: unknown) => ItemLocation | null {
  const all = (["main", "mine"] as const).flatMap(locationsIn);
  const byId = new Map<string, ItemLocation>();
  const byName = new Map<string, ItemLocation[]>();
  for (const location of all) {
    const { id, name } = location.item;
    if (!byId.has(id)) byId.set(id, location);
    const namesakes = byName.get(name ?? "");
    if (namesakes) namesakes.push(location);
    else byName.set(name ?? "", [location]);
  }
  return (itemKey) => {
    const [first = "", second = "", third = ""] = partsOf(itemKey);
    const named = () => {
      const isItemAlone = !second && first !== "id" && first !== "fid";
      return isItemAlone ? byNames("", first, third) : byNames(first, second, third);
    };
    if (first === "id" && second) return byId.get(second) ?? named();
    const inFolder = ({ folder, item }: ItemLocation) => folder.id === second && item.id === third;
    return (first === "fid" && second && third && all.find(inFolder)) || named();
  };

  /** An item of that name in the folder of that name; else the one of that name and unit, wherever it is. */
  function byNames(folderName: string, itemName: string, unit: string): ItemLocation | null {
    if (!folderName && !itemName) return null;
    const candidates = itemName ? (byName.get(itemName) ?? []) : all;
    const isInFolder = ({ folder }: ItemLocation) => folderName !== "" && folder.name === folderName;
    const exact = candidates.find(
      (one) => isInFolder(one) && (!unit || !one.item.unit || one.item.unit === unit),
    );
    if (exact) return exact;
    const matches = itemName ? candidates : candidates.filter((one) => isInFolder(one) || !one.item.name);
    return matches.find(({ item }) => unit && item.unit === unit) ?? matches[0] ?? null;
  }
}

const locationsIn = (space: Space): ItemLocation[] =>
  AppDB.list(spaceKey(space)).flatMap((folder, folderIndex) =>
    (folder.items ?? []).flatMap((item, itemIndex) =>
      item ? [{ folderId: folder.id || null, folderIndex, itemIndex, folder, item, space }] : [],
    ),
  );

export const resolveItemKey = (itemKey: unknown): ItemLocation | null => itemResolver()(itemKey);

/** What people call the item. */
export function labelForItemKey(itemKey: unknown, resolve = itemResolver()): string {
  const found = resolve(itemKey);
  const inFolder = (folder: string | undefined, item: string) => (folder ? `${folder} / ${item}` : item);
  if (found) return inFolder(found.folder.name, found.item.name || ITEM);
  const parts = partsOf(itemKey);
  const [first = "", second = ""] = parts;
  if (first === "id") return `${ITEM} (${second.slice(0, 8)}…)`;
  return parts.length > 1 ? inFolder(first, second || idText(itemKey)) : first || "—";
}

/** The key under which this phone files what is said of the item. */
export function canonicalItemKey(itemKey: unknown, resolve = itemResolver()): string {
  const id = resolve(itemKey)?.item.id ?? "";
  return id ? `id||${id}` : idText(itemKey);
}

/** Makes a suggested price the item's price. */
export function applyPriceTip(itemKey: unknown, suggested: unknown): Outcome {
  const price = Number(suggested);
  if (!(Number.isFinite(price) && price > 0)) return { ok: false, detail: "قیمت نامعتبر" };
  const found = resolveItemKey(itemKey);
  if (!found) return { ok: false, detail: `آیتم در لیست دستمزد پیدا نشد: ${idText(itemKey)}` };
  const { space, folder, item } = found;
  const items = folder.items!.map((one) => (one === item ? { ...item, price } : one));
  const folders = AppDB.list(spaceKey(space)).map((one) => (one === folder ? { ...folder, items } : one));
  if (!AppDB.put(spaceKey(space), folders, { refused: "" })) return { ok: false, detail: STORE_FULL };
  return { ok: true, detail: `قیمت ${shownPrice(price)} روی «${item.name || ITEM}» اعمال شد` };
}
