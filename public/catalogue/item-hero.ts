/*
 * Draws the main card of an item's page, from the role badge to the buttons for favourites, the
 * invoice and editing. `drawHero` works from one `ShownItem`, which the caller builds anew for a
 * redraw. Marking a favourite is stored first and then shown by calling `changed`, while switching
 * the role reloads the page. `money` is the price text used here and in the feedback panel.
 */
import { html, nothing, render } from "lit-html";
import { appBuild } from "../common/app-build.ts";
import { readMoney } from "../common/money.ts";
import { pictureData } from "../common/picture-address.ts";
import type { CatalogFolder, CatalogItem } from "../common/records.ts";
import { isAdmin, isUser, setRole } from "../common/role.ts";
import { favoritesIn, toggleFavorite } from "../core/catalogue/favorites.ts";
import { shownPrice } from "../core/catalogue/price.ts";
import type { Space } from "../core/catalogue/spaces.ts";
import { descriptionOf } from "../core/catalogue/tree.ts";
import { editItem } from "../shell/links.ts";
import { byId } from "../ui/dom.ts";
import { dot } from "../ui/dotted.ts";
import { written } from "../ui/written.ts";
import { openInvoiceSheet } from "./item-invoice.ts";

/**
 * The item with its surroundings as read from one load of the space. The two positions hold only
 * for that load, so they must be read again together with the folder and item.
 */
export interface ShownItem {
  space: Space;
  folder: CatalogFolder;
  item: CatalogItem;
  folderIndex: number;
  index: number;
}

/**
 * An amount of 0 is shown as a dash, not as a price of zero, so an item without a price and one
 * priced 0 look alike.
 */
export const money = (price: unknown): string => {
  const amount = readMoney(price);
  return amount ? `${shownPrice(amount)} تومان` : "—";
};

/** What the item is: the upper part of its page. `changed` draws it anew. */
export function drawHero(shown: ShownItem, changed: () => void): void {
  const { space, folder, item } = shown;
  const picture = pictureData(item.image);
  // `favoritesIn(space)` answers a function, which is then asked about this item.
  const starred = favoritesIn(space)("item", item);
  // `starred` is fixed for this draw, so the star and `aria-pressed` change only through the
  // redraw that `changed` brings.
  const star = () => {
    toggleFavorite(space, "item", item.id);
    changed();
  };
  render(
    html`<article class="card item-hero">
      <p class="row spread">
        <span class="badge plain">${isUser() ? "حالت کاربر" : "حالت مدیر"}</span>
        ${roleIsLocked() ? nothing : html`<button class="btn-neutral" type="button" @click=${switchRole}>تعویض نقش</button>`}
      </p>
      ${picture ? html`<img class="item-picture" src=${picture} alt="">` : nothing}
      <h2><bdi>${written(item.name || "بدون نام")}</bdi></h2>
      ${folder.name ? html`<p class="muted">پوشه: <bdi>${written(folder.name)}</bdi>${item.unit ? html`${dot}واحد: <bdi>${written(item.unit)}</bdi>` : ""}</p>` : nothing}
      <div class="item-price">
        <small>قیمت پیشنهادی رسمی</small>
        <b class="amount">${money(item.price)}${item.unit ? html` / <bdi>${written(item.unit)}</bdi>` : ""}</b>
        <span class="badge plain">${isUser() ? "🔒 غیرقابل تغییر" : "قابل ویرایش توسط مدیر"}</span>
      </div>
      <p class="item-description"><bdi>${written(descriptionOf(item) || "توضیحی ثبت نشده.")}</bdi></p>
      <div class="buttons">
        <button id="itemFavorite" class="btn-neutral" type="button" aria-pressed=${starred} @click=${star}>
          ${starred ? "★" : "☆"} علاقهمندی</button>
        <button id="itemToInvoice" class="btn-primary" type="button" @click=${() => openInvoiceSheet(item)}>افزودن به فاکتور</button>
      </div>
      ${
        isAdmin()
          ? html`<button id="itemEdit" class="btn-accent wide" type="button" @click=${() => edit(shown)}>ویرایش آیتم (فقط مدیر)</button>
            <small>کاربر عادی نمیتواند قیمت رسمی یا مشخصات آیتم را عوض کند؛ فقط پیشنهاد و نظر میدهد.</small>`
          : nothing
      }
    </article>`,
    byId("itemHero"),
  );
}

/**
 * Either a locked role or the "user" variant hides the switch. With no build information both
 * tests come out false and the switch is shown.
 */
const roleIsLocked = () => !!appBuild()?.lockedRole || appBuild()?.variant === "user";

function switchRole(): void {
  // The reload draws everything again under the new role, including parts that were set up once at
  // the start of the page. It is left out when `setRole` reports failure.
  if (setRole(isUser() ? "admin" : "user")) location.reload();
}

/**
 * Passes ids and positions together, renaming `folderIndex` and `index` to the names that
 * `editItem` takes.
 */
const edit = ({ space, folder, item, folderIndex, index }: ShownItem) =>
  editItem({ space, folderId: folder.id, folderPosition: folderIndex, itemId: item.id, itemPosition: index });
