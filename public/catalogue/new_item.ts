/*
 * Runs the page that adds an item to a folder. The space and folder come from texts kept by
 * earlier pages; a user who may not edit the space, or a folder that cannot be determined, ends
 * the start early. Otherwise the shared form is shown with a `save` that puts the new item into
 * that folder.
 */
import "../shell/app-mode.ts";
import type { CatalogFolder } from "../common/records.ts";
import { getText } from "../common/texts.ts";
import { withItems } from "../core/catalogue/changes.ts";
import { changeSpace, loadSpace, setSpace } from "../core/catalogue/spaces.ts";
import { findFolder, idsFor } from "../core/catalogue/tree.ts";
import { BackNav, backTo } from "../shell/back-nav.ts";
import { keepOpenFolder, openPage } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { type ItemFields, mayStay, showItemForm } from "./item-form.ts";

startScreen(() => {
  // An empty `openFolderSpace` falls back to `wageSpace`. The rest of the page uses what
  // `setSpace` answers.
  const space = setSpace(getText("openFolderSpace") || getText("wageSpace"));
  byId("leaveItem").onclick = () => BackNav.goBack();
  if (!mayStay(space)) return;
  const folder = openFolder(loadSpace(space));
  if (!folder) {
    alert("پوشه مشخص نیست. از داخل پوشه دکمه «افزودن آیتم» را بزن.");
    return openPage("category_manager");
  }
  keepOpenFolder({ space, folderId: folder.id });

  const save = (fields: ItemFields) => {
    // The folder may have been removed since the form was opened, so it is looked up again.
    // Answering false keeps the form and its text on screen.
    if (!findFolder(loadSpace(space), folder.id)) {
      alert(`پوشه پیدا نشد. برگرد داخل پوشه و دوباره تلاش کن.\nopenFolder=${folder.id}`);
      return false;
    }
    // The id is made from the same list that the item is added to, not from the one loaded when
    // the page started.
    return changeSpace(space, (cats) =>
      withItems(cats, folder.id, [{ id: idsFor(cats)("i"), ...fields, favorite: false }]),
    );
  };
  const leave = () => backTo("category_manager");
  showItemForm({ photo: { maxSize: 900, maxBytes: 280_000 }, save, leave });
});

/** The folder that was open, else the only one there is. Older versions name it by its position. */
function openFolder(cats: CatalogFolder[]): CatalogFolder | undefined {
  const open = getText("openFolder");
  const atPosition = /^\d+$/.test(open) ? cats[Number(open)] : undefined;
  // An id match comes first: with "2" stored, a folder whose id is "2" wins over the third folder.
  // With no match and several folders the answer is undefined, so no folder is picked by chance.
  return findFolder(cats, open) ?? atPosition ?? (cats.length === 1 ? cats[0] : undefined);
}
