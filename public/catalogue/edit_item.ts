/*
 * Opens the form for the item handed over by the screen before, and goes back if there is none or
 * the user leaves. The form gets two callbacks, one that stores the fields and one that leaves.
 */
import "../shell/app-mode.ts";
import { withItem } from "../core/catalogue/changes.ts";
import { changeSpace, loadSpace } from "../core/catalogue/spaces.ts";
import { findItem } from "../core/catalogue/tree.ts";
import { BackNav } from "../shell/back-nav.ts";
import { keepOpenFolder } from "../shell/links.ts";
import { startScreen } from "../shell/screen.ts";
import { byId } from "../ui/dom.ts";
import { handedItem } from "./handed-item.ts";
import { type ItemFields, mayStay, showItemForm } from "./item-form.ts";

startScreen(() => {
  byId("leaveItem").onclick = () => BackNav.goBack();
  const handed = handedItem();
  if (!handed) {
    alert("آیتم پیدا نشد");
    return BackNav.goBack();
  }
  const { space, place } = handed;
  if (!mayStay(space)) return;
  keepOpenFolder({ space, folderId: place.folderId });
  const { id } = place.item;

  const save = (fields: ItemFields) => {
    // Looked up afresh on saving, as the item may have gone while the form was open. Then the
    // answer is false and nothing is changed.
    const known = !!findItem(loadSpace(space), id);
    if (!known) alert("آیتم پیدا نشد");
    return known && changeSpace(space, (cats) => withItem(cats, id, fields));
  };
  const leave = () => void BackNav.goBack();
  showItemForm({ item: place.item, photo: { maxSize: 800, maxBytes: 220_000 }, save, leave });
});
