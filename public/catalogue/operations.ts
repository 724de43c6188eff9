/*
 * Carries out the actions on folders and items: clipboard, deletion, favourites, copying to the
 * user's own space, invoices and moving to item pages. `OPERATIONS` maps each action name to a
 * function that gets the file manager and the tapped target. An operation that changes an existing
 * entry checks `canEdit`, except for favourites, which any user may mark. Changes are made on
 * freshly loaded lists through the catalogue functions, after which the file manager is told to
 * redraw, reload or drop its selection where needed.
 */
import type { CatalogItem } from "../common/records.ts";
import { STORE_FULL } from "../common/texts.ts";
import { withItem } from "../core/catalogue/changes.ts";
import { type ClipMode, getClip, paste, setClip, snapshot } from "../core/catalogue/clipboard.ts";
import { deleteEntries } from "../core/catalogue/deletion.ts";
import { FAVORITES } from "../core/catalogue/entries.ts";
import { type Kind, toggleFavorite as toggleMark } from "../core/catalogue/favorites.ts";
import { invoiceRow } from "../core/catalogue/invoice-rows.ts";
import { copyFolderToMine, copyItemToMine, emptyFolder, rootNamed } from "../core/catalogue/personal.ts";
import { changeSpace, loadSpace } from "../core/catalogue/spaces.ts";
import { findFolder, findItem, idsFor } from "../core/catalogue/tree.ts";
import { startBridgeSync } from "../media/bridge-sync.ts";
import { editItem, type ItemPlace, newItem, openItem, openPage, pushInvoiceDraft } from "../shell/links.ts";
import { editFolder, promptNewFolder } from "./folder-sheet.ts";
import type { Tap } from "./menu.ts";
import type { WageFileManager } from "./wage-filemanager.ts";

/** What the menu and the bars do with folders and items. */

type Target = Pick<Tap, "kind" | "id">;

const NOTHING_CHOSEN = "موردی انتخاب نشده";
const ITEM_GONE = "آیتم پیدا نشد";
const ONLY_OFFICIAL = "این گزینه فقط در لیست رسمی است.";
const NO_CUT = "انتقال در این فضا مجاز نیست.";
const NO_DELETE = "حذف در لیست رسمی برای شما مجاز نیست.";

/**
 * Turns the two sets of selected ids into one list, folders before items, in the same shape as a
 * single tapped target.
 */
const selection = ({ selected }: WageFileManager): Target[] => [
  ...[...selected.folder].map((id) => ({ kind: "folder", id }) as const),
  ...[...selected.item].map((id) => ({ kind: "item", id }) as const),
];

/** Copies or cuts one entry, by the menu. */
function clipOne(fm: WageFileManager, mode: ClipMode, target: Target) {
  if (!fm.canEdit) {
    return alert(
      mode === "cut" ? NO_CUT : "برای کپی داخل لیست رسمی دسترسی نیست. از «افزودن به فضای من» استفاده کنید.",
    );
  }
  // Stops both for null, which `clip` has already reported, and for 0, when the entry was no
  // longer there to copy.
  if (!clip(fm, mode, [target])) return;
  fm.render();
  alert(
    mode === "cut"
      ? "برای انتقال آماده است — پوشه مقصد را باز کنید و بچسبانید."
      : "کپی شد — به پوشه مقصد بروید و «چسباندن» را بزنید.",
  );
}

function bulkClip(fm: WageFileManager, mode: ClipMode) {
  if (!fm.canEdit) {
    return alert(mode === "cut" ? NO_CUT : "برای کپی داخل لیست رسمی از «افزودن به فضای من» استفاده کنید.");
  }
  // Three outcomes: 0 when nothing could be taken, null when storing failed, otherwise the number
  // taken. The test for 0 has to be exact and come first, because null has already been reported
  // to the user.
  const count = clip(fm, mode, selection(fm));
  if (count === 0) return alert(NOTHING_CHOSEN);
  if (!count) return;
  fm.clearSelection();
  alert(`${mode === "cut" ? "آماده انتقال: " : "کپی شد: "}${count} مورد — پوشه مقصد را باز کنید و بچسبانید.`);
}

/** How many entries the clipboard now holds; null when they do not fit, which the user is told. */
function clip({ space }: WageFileManager, mode: ClipMode, targets: Target[]): number | null {
  const cats = loadSpace(space);
  // Entries that no longer exist give no snapshot and drop out of the list.
  const entries = targets.flatMap(({ kind, id }) => snapshot(cats, mode, kind, id) ?? []);
  // With no entries `setClip` is not called, so what was on the clipboard stays there and the
  // answer is 0.
  if (!entries.length || setClip({ mode, space, entries })) return entries.length;
  alert(STORE_FULL);
  return null;
}

function pasteHere(fm: WageFileManager) {
  if (!fm.canEdit) return alert("در این فضا امکان چسباندن نیست.");
  const clip = getClip();
  if (!clip) return alert("چیزی برای چسباندن نیست.");
  // Only a cut is bound to its own space; a copy may be pasted into another.
  if (clip.mode === "cut" && clip.space !== fm.space) {
    return alert("انتقال بین دو فضا ممکن نیست. از کپی یا «افزودن به فضای من» استفاده کنید.");
  }
  // Filled inside the callback, because `changeSpace` answers only whether the change was stored,
  // not what was pasted.
  let pasted: ReturnType<typeof paste> | undefined;
  const stored = changeSpace(fm.space, (cats) => {
    pasted = paste(cats, clip, fm.folderId);
    // Answering null gives up the change. This happens only when a folder is needed and nothing at
    // all was pasted; if some entries did go in, their change is kept.
    return pasted.wantsFolder && !pasted.count ? null : pasted.cats;
  });
  // Must come before the test of `stored`, or the user would get no hint to open a folder first.
  if (pasted?.wantsFolder && !pasted.count) return alert("برای چسباندن آیتم، وارد یک پوشه شوید.");
  if (!stored) return;
  // The clipboard is emptied after a copy as well as after a cut, so each is pasted once.
  setClip(null);
  fm.clearSelection();
  fm.reload();
  const done = clip.mode === "cut" ? "انتقال انجام شد" : "چسباندن انجام شد";
  if (pasted?.count) alert(`${done}: ${pasted.count} مورد.`);
}

function copyOneToMine(fm: WageFileManager, target: Target): void {
  // Used only in the message about a folder.
  const name = findFolder(fm.cats, target.id)?.name;
  if (!copyToMine(fm, target)) return;
  alert(target.kind === "folder" ? `«${name}» به فضای من اضافه شد.` : "آیتم به فضای من اضافه شد.");
}

function bulkCopyToMine(fm: WageFileManager) {
  // Tested once here, as `copyToMine` would otherwise show the same message for each selected
  // entry.
  if (fm.space !== "main") return alert(ONLY_OFFICIAL);
  if (!fm.selectCount()) return alert(NOTHING_CHOSEN);
  // The filter does the copying itself, one stored change per entry, and keeps those that
  // succeeded. With three selected and one gone, the final message says two.
  const copied = selection(fm).filter((target) => copyToMine(fm, target));
  fm.clearSelection();
  alert(`${copied.length} مورد به فضای من اضافه شد.`);
}

function copyToMine({ space }: WageFileManager, { kind, id }: Target): boolean {
  if (space !== "main") {
    alert(ONLY_OFFICIAL);
    return false;
  }
  const official = loadSpace("main");
  let found = false;
  const stored = changeSpace("mine", (mine) => {
    const copied = (kind === "folder" ? copyFolderToMine : copyItemToMine)(mine, official, id);
    // Tells a missing entry apart from a failure to store, since `stored` alone cannot show which
    // of the two it was.
    found = !!copied;
    return copied;
  });
  if (!found) alert(kind === "folder" ? "پوشه پیدا نشد" : ITEM_GONE);
  return stored;
}

function deleteEntry(fm: WageFileManager, { kind, id }: Target) {
  if (!fm.canEdit) return alert(NO_DELETE);
  if (!confirm("به سطل زباله منتقل شود؟ (تا ۲۴ ساعت قابل بازیابی)")) return;
  // Read before the deletion, while the entry can still be found; it labels what is deleted, with
  // a general word if there is no name.
  const name = (kind === "folder" ? findFolder(fm.cats, id) : findItem(fm.cats, id)?.item)?.name;
  // Puts the id in the list of its own kind and leaves the other empty: for a folder "a" the calls
  // give ["a"] and [].
  const ids = (of: Kind) => (of === kind ? [id] : []);
  const deleted = deleteEntries(
    fm.space,
    ids("folder"),
    ids("item"),
    name || (kind === "folder" ? "پوشه" : "آیتم"),
  );
  // Takes only this id out of the selection; other selected entries stay selected.
  if (deleted) fm.selected[kind].delete(id);
  fm.reload();
}

function bulkDelete(fm: WageFileManager) {
  if (!fm.canEdit) return alert(NO_DELETE);
  const count = fm.selectCount();
  if (!count) return alert(NOTHING_CHOSEN);
  if (!confirm(`${count} مورد به سطل زباله منتقل شود؟ (تا ۲۴ ساعت قابل بازیابی)`)) return;
  const { folder, item } = fm.selected;
  // The selection is cleared only on success, so a failed deletion can be tried again. The list is
  // reloaded either way.
  if (deleteEntries(fm.space, folder, item, `${count} مورد دستمزد`)) fm.clearSelection();
  fm.reload();
}

function renameItem(fm: WageFileManager, id: string) {
  if (!fm.canEdit) return alert("تغییر نام در این فضا مجاز نیست.");
  const item = findItem(loadSpace(fm.space), id)?.item;
  // A missing item, a cancelled prompt and a blank name all end in a falsy value, and nothing is
  // changed.
  const name = item && prompt("نام جدید آیتم:", item.name)?.trim();
  if (!name) return;
  changeSpace(fm.space, (cats) => withItem(cats, id, { name }));
  fm.reload();
}

function toggleFavorite(fm: WageFileManager, { kind, id }: Target): void {
  const favorite = toggleMark(fm.space, kind, id);
  fm.reload();
  // The message is for users who cannot edit the space; an editor sees only the reloaded list.
  // With null there is no new state to report.
  if (favorite === null || fm.canEdit) return;
  alert(favorite ? "به علاقهمندیهای شما اضافه شد (محلی)" : "از علاقهمندیها برداشته شد");
}

function addToInvoice(fm: WageFileManager, id: string) {
  const item = findItem(loadSpace(fm.space), id)?.item;
  if (!item) return alert(ITEM_GONE);
  if (pushInvoiceDraft(invoiceRow(item))) offerBuilder("آیتم به پیشنویس فاکتور اضافه شد.");
}

function bulkAddInvoice(fm: WageFileManager) {
  // Selected folders do not count here, so a selection of folders alone is turned away.
  if (!fm.selected.item.size) {
    return alert("فقط آیتمها به فاکتور اضافه میشوند. حداقل یک آیتم انتخاب کنید.");
  }
  const cats = loadSpace(fm.space);
  // Ids whose item has gone are dropped, so the number reported below is that of the rows added.
  const items = [...fm.selected.item].flatMap((id): CatalogItem[] => {
    const place = findItem(cats, id);
    return place ? [place.item] : [];
  });
  if (!items.length) return alert(ITEM_GONE);
  // All rows go in one call, and the selection is kept if they are not stored.
  if (!pushInvoiceDraft(...items.map(invoiceRow))) return;
  fm.clearSelection();
  offerBuilder(`${items.length} آیتم به پیشنویس فاکتور اضافه شد.`);
}

function offerBuilder(added: string): void {
  if (confirm(`${added}\nبرو به ساخت فاکتور؟`)) openPage("invoice_builder_chooser");
}

/** Where an item lies now, for the pages of a single item. */
function placeOf({ space }: WageFileManager, id: string): ItemPlace | null {
  // Loads the space again so that both positions match the stored list, and not the one the file
  // manager last drew.
  const cats = loadSpace(space);
  const place = findItem(cats, id);
  if (!place) return null;
  const folderPosition = cats.findIndex((folder) => folder.id === place.folderId);
  return { space, folderId: place.folderId, folderPosition, itemId: id, itemPosition: place.index };
}

function goItem(fm: WageFileManager, id: string): void {
  const place = placeOf(fm, id);
  if (place) openItem(place);
  else alert(ITEM_GONE);
}

function goEditItem(fm: WageFileManager, id: string) {
  if (!fm.canEdit) return alert("در لیست رسمی فقط مشاهده مجاز است.");
  const place = placeOf(fm, id);
  if (place) editItem(place);
  else alert(ITEM_GONE);
}

function goNewItem(fm: WageFileManager) {
  if (!fm.canEdit) return alert("در لیست رسمی امکان افزودن نیست. به «فضای من» بروید.");
  // The favourites view is not a folder that can hold an item, so it is treated like the top level
  // and a folder name is asked for.
  const folderId = fm.folderId && fm.folderId !== FAVORITES ? fm.folderId : namedRootFolder(fm);
  if (!folderId) return;
  // the way back finds the list as it was left: where the new item will be
  if (folderId !== fm.folderId || fm.search) fm.openFolder(folderId);
  newItem({ space: fm.space, folderId });
}

/** Items lie in folders only: at the top the user first names one, which is made unless it is there. */
function namedRootFolder({ space }: WageFileManager): string | null {
  const name = prompt("برای آیتم جدید، نام پوشه را وارد کنید:", "عمومی")?.trim();
  if (!name) return null;
  // An existing folder of that name is used again, so giving the same name twice does not make a
  // second folder.
  const known = rootNamed(loadSpace(space), name);
  if (known) return known.id;
  // Made before the change because the caller needs the id as the answer, and it is given out only
  // if the folder was stored.
  const id = idsFor(loadSpace(space))("f");
  return changeSpace(space, (cats) => [...cats, emptyFolder(id, name)]) ? id : null;
}

/**
 * The keys are the action names. `satisfies` checks the functions without widening the keys to
 * plain strings, which lets `Operation` be derived from them. While selecting, opening an item
 * marks or unmarks it instead.
 */
export const OPERATIONS = {
  "open-item": (fm, { kind, id }) => (fm.selectMode ? fm.toggleSelect(kind, id) : goItem(fm, id)),
  "edit-item": (fm, { id }) => goEditItem(fm, id),
  "new-item": (fm) => goNewItem(fm),
  "edit-folder": (fm, { id }) => editFolder(fm, id),
  "new-folder": (fm) => promptNewFolder(fm),
  copy: (fm, target) => clipOne(fm, "copy", target),
  cut: (fm, target) => clipOne(fm, "cut", target),
  paste: (fm) => pasteHere(fm),
  delete: (fm, target) => deleteEntry(fm, target),
  rename: (fm, { id }) => renameItem(fm, id),
  favorite: (fm, target) => toggleFavorite(fm, target),
  "add-invoice": (fm, { id }) => addToInvoice(fm, id),
  "copy-to-mine": (fm, target) => copyOneToMine(fm, target),
  "bulk-copy": (fm) => bulkClip(fm, "copy"),
  "bulk-cut": (fm) => bulkClip(fm, "cut"),
  "bulk-delete": (fm) => bulkDelete(fm),
  "bulk-invoice": (fm) => bulkAddInvoice(fm),
  "bulk-to-mine": (fm) => bulkCopyToMine(fm),
} satisfies Record<string, (fm: WageFileManager, tap: Tap) => void>;

/**
 * Follows the table by itself: adding an entry above adds its name here.
 */
export type Operation = keyof typeof OPERATIONS;

export { startBridgeSync };
