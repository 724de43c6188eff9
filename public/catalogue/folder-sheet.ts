/*
 * Shows one shared sheet for both making and changing a folder. Each entry point checks the right
 * to edit, then hands over a draft whose `save` callback holds the difference between the two. The
 * sheet draws from the current draft, and the save button checks the name, calls that callback,
 * closes the sheet and reloads the manager.
 */
import { html, nothing } from "lit-html";
import { pictureData } from "../common/picture-address.ts";
import { getRole } from "../common/role.ts";
import { withFolder } from "../core/catalogue/changes.ts";
import { emptyFolder } from "../core/catalogue/personal.ts";
import { changeSpace, loadSpace } from "../core/catalogue/spaces.ts";
import { findFolder, idsFor } from "../core/catalogue/tree.ts";
import { pickAppPhoto } from "../media/pelmaro-images.ts";
import { addedMark, cancelButton, formSheet } from "../ui/drawn-sheet.ts";
import { field } from "../ui/fields.ts";
import type { WageFileManager } from "./wage-filemanager.ts";

/** The sheet that makes a folder, or changes its name and picture. */

interface FolderForm {
  name: string;
  image: string | null;
}

interface Draft extends FolderForm {
  fm: WageFileManager;
  title: string;
  /** The picture that the folder has already. */
  former?: string | null;
  placeholder?: string;
  /** Answers whether the folder was stored. */
  save(form: FolderForm): boolean;
}

const PHOTO = {
  source: "gallery",
  shape: "square",
  maxSize: 700,
  quality: 0.65,
  maxBytes: 220_000,
  title: "عکس پوشه",
} as const;

/**
 * Unset until the first `open`, so nothing may draw the sheet before that.
 */
let draft: Draft;

export function promptNewFolder(fm: WageFileManager) {
  const { space, canEdit } = fm;
  if (!canEdit) {
    return alert(`در لیست رسمی فقط مدیر میتواند پوشه بسازد.\nنقش فعلی: ${getRole()} | فضا: ${space}`);
  }
  // If the open id matches no folder in `fm.cats`, the new folder gets no parent.
  const parentId = findFolder(fm.cats, fm.folderId)?.id ?? null;
  open({
    fm,
    title: "پوشه جدید",
    placeholder: "مثلاً سیمکشی، کلید و پریز",
    name: "",
    image: null,
    // `space` is the one from when the sheet was opened. The image comes after the spread, so it
    // wins over the one in the empty folder.
    save: ({ name, image }) =>
      changeSpace(space, (cats) => [...cats, { ...emptyFolder(idsFor(cats)("f"), name, parentId), image }]),
  });
}

export function editFolder(fm: WageFileManager, id: string) {
  const { space, canEdit } = fm;
  if (!canEdit) return alert("ویرایش پوشه در این فضا مجاز نیست.");
  const folder = findFolder(loadSpace(space), id);
  if (!folder) return alert("پوشه پیدا نشد");
  open({
    fm,
    title: "ویرایش پوشه",
    name: folder.name,
    image: folder.image ?? null,
    former: folder.image,
    save({ name, image }) {
      // Checked again at saving, since the folder may have been deleted while the sheet was open.
      if (findFolder(loadSpace(space), id)) {
        return changeSpace(space, (cats) => withFolder(cats, id, (one) => ({ ...one, name, image })));
      }
      alert("پوشه پیدا نشد");
      return false;
    },
  });
}

function open(form: Draft): void {
  // Must be set before the sheet opens, because drawing reads it.
  draft = form;
  sheet.open();
  // Waits for the sheet to be in the page; if the field is not there, nothing happens.
  setTimeout(() => document.getElementById("fmFolderEditName")?.focus(), 150);
}

const sheet = formSheet("fmFolderEditOverlay", () => {
  const picture = pictureData(draft.image);
  return {
    title: draft.title,
    body: html`
      ${field("نام پوشه", draft, "name", { id: "fmFolderEditName", placeholder: draft.placeholder })}
      ${addedMark(draft.image && draft.image !== draft.former)}
      <div class="fm-photo">
        <span id="fmFolderEditPreview" class="fm-icon">${picture ? html`<img src=${picture} alt="">` : "📁"}</span>
        <button id="fmFolderPickImg" class="btn-neutral" type="button" @click=${pickPicture}>📷 انتخاب عکس</button>
        ${
          picture
            ? html`<button id="fmFolderClearImg" class="btn-danger" type="button" @click=${() => (draft.image = null)}>حذف عکس</button>`
            : nothing
        }
      </div>`,
    actions: html`
      <button id="fmFolderEditSave" class="btn-primary" type="button" @click=${save}>ذخیره</button>
      ${cancelButton()}`,
  };
});

async function pickPicture(): Promise<void> {
  // Keeps hold of the draft that asked: should another be opened during the choice, the photo
  // still goes to the right one. Without a photo the former picture stays.
  const form = draft;
  const photo = await pickAppPhoto(PHOTO);
  if (photo) form.image = photo;
  sheet.draw();
}

function save() {
  const name = draft.name.trim();
  if (!name) return alert("نام پوشه را وارد کنید");
  // A refused save leaves the sheet open with what was typed.
  if (!draft.save({ name, image: draft.image })) return;
  sheet.close();
  draft.fm.reload();
}
