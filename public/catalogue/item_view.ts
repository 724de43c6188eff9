/*
 * Starts the page of a single item, joining its main card and its feedback panel. Both get the
 * item through `current`, which loads the space again on each call, so a price or favourite stored
 * by one part shows on the next draw.
 */
import "../shell/app-mode.ts";
import { isUser } from "../common/role.ts";
import { takeText } from "../common/texts.ts";
import { loadSpace } from "../core/catalogue/spaces.ts";
import { findFolder, findItem } from "../core/catalogue/tree.ts";
import { BackNav } from "../shell/back-nav.ts";
import { keepOpenFolder, openPage } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { handedItem } from "./handed-item.ts";
import { bindFeedback } from "./item-feedback.ts";
import { drawHero, type ShownItem } from "./item-hero.ts";

startScreen(() => {
  document.body.classList.add(isUser() ? "role-user" : "role-admin");
  byId("itemBack").onclick = () => BackNav.goBack();
  const handed = handedItem();
  if (!handed) {
    alert("آیتم پیدا نشد");
    return openPage("category_manager");
  }
  const { space, place } = handed;
  keepOpenFolder({ space, folderId: place.folderId });
  let shown: ShownItem;
  /** As it is stored now; one that another page has taken away stays as it was drawn last. */
  const current = () => {
    const cats = loadSpace(space);
    // When the stored list no longer has the item, the place handed to the page stands in for it.
    const { item, folderId, index } = findItem(cats, place.item.id) ?? place;
    const folder = findFolder(cats, folderId);
    // `indexOf` compares by identity, so the folder must come from this same load. Without a
    // folder, the earlier `shown` is kept.
    if (folder) shown = { space, item, folder, index, folderIndex: cats.indexOf(folder) };
    return shown;
  };
  // Passes itself on as `changed`, so the card can ask for its own redraw.
  const draw = () => drawHero(current(), draw);
  draw();
  bindFeedback(current, draw, takeText("itemViewTab") === "prices" ? "prices" : "comments");
});
