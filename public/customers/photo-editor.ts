import { pictureAddress } from "../common/picture-address.ts";
import { editRoundPhoto } from "../media/round-photo.ts";
import { fitScale } from "../media/transform/placement.ts";
import { byId } from "../ui/dom.ts";
import { showFullPhoto } from "./full-photo.ts";

/** The form's photo: what it shows, what a save will store, and how the user picks and frames a new one. */

/** A new photo, "" after its removal, or null while the record's own photo stays. */
let pending: string | null = null;

const picture = (id: string) => byId<HTMLImageElement>(id);

export const pendingPhoto = (): string | null => pending;

/** Begins with a record's photo, or with none. */
export function showPhoto(photo: string | null): void {
  pending = null;
  const preview = picture("customerPhotoPreview");
  const address = pictureAddress(photo);
  if (address) preview.src = address;
  else preview.removeAttribute("src");
  preview.hidden = !address;
  byId("customerPhotoPlaceholder").hidden = !!address;
}

function setPendingPhoto(photo: string): void {
  showPhoto(photo);
  pending = photo;
}

export function bindPhoto(): void {
  const input = byId<HTMLInputElement>("customerImageInput");
  byId("pickCustomerPhoto").onclick = () => input.click();
  input.onchange = () => {
    const file = input.files?.[0];
    // emptied at once, so that the same file can be chosen again
    input.value = "";
    if (file) void openCustomerPhotoEditor(file);
  };
  byId("removeCustomerPhoto").onclick = () => setPendingPhoto("");
  byId("customerAvatar").onclick = openCustomerPhotoFullscreen;
}

const openCustomerPhotoEditor = (file: File) =>
  editRoundPhoto(file, {
    id: "customerPhotoEditor",
    title: "ویرایش عکس مشتری",
    note: "1/1",
    hint: "با یک انگشت عکس را جابهجا کن — با دو انگشت بزرگ/کوچک و بچرخان",
    nameless: "customer.jpg",
    scales(photo, stage) {
      const fit = fitScale(photo, stage);
      return { start: fit, min: fit, max: 5 * fit };
    },
    done: setPendingPhoto,
  });

function openCustomerPhotoFullscreen(): void {
  const preview = picture("customerPhotoPreview");
  if (!preview.hidden) showFullPhoto("customerPhotoFullscreen", preview.src, "عکس پروفایل مشتری");
}
