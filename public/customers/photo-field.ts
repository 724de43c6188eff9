/** The form's photo: what it shows, and what a save will store. */

/** A new photo, "" after its removal, or null while the record's own photo stays. */
let pending: string | null = null;

const element = (id: string) => document.getElementById(id)!;

export const pendingPhoto = (): string | null => pending;

export function setPendingPhoto(photo: string): void {
  showPhoto(photo);
  pending = photo;
}

/** Begins with a record's photo, or with none. */
export function showPhoto(photo: string | null): void {
  pending = null;
  const preview = element("customerPhotoPreview") as HTMLImageElement;
  if (photo) preview.src = photo;
  else preview.removeAttribute("src");
  preview.hidden = !photo;
  element("customerPhotoPlaceholder").hidden = !!photo;
}

export function bindPhoto(): void {
  element("removeCustomerPhoto").onclick = () => setPendingPhoto("");
}
