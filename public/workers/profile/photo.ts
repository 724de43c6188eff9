/*
 * Lets the user take, choose or remove the shown worker's photo. Taking and removing both close
 * the sheet first and meet in setPhoto, which does the storing and then redraws the page.
 */
import { html, nothing } from "lit-html";
import type { Profile } from "../../common/records.ts";
import { AppDB } from "../../core/store/db.ts";
import { isSelfWorker } from "../../core/workers/self.ts";
import { changeWorker } from "../../core/workers/store.ts";
import { pickAppPhoto } from "../../media/pelmaro-images.ts";
import { cancelButton, listSheet } from "../../ui/drawn-sheet.ts";
import { page, worker } from "./page.ts";

/** The worker's photo; that of the user's own worker is the profile's as well. */

const sheet = listSheet("workerPhotoSheet", () => ({
  title: "تنظیم عکس نیرو",
  body: html`<div class="stack">
    <button class="btn-neutral" type="button" @click=${() => takePhoto("camera")}>📷 دوربین</button>
    <button class="btn-neutral" type="button" @click=${() => takePhoto("gallery")}>🖼️ گالری</button>
    ${worker().photo ? html`<button class="btn-danger" type="button" @click=${removeWorkerPhoto}>حذف عکس</button>` : nothing}</div>`,
  actions: cancelButton(),
}));

export const openPhotoSheet = (): void => sheet.open();

async function takePhoto(source: "camera" | "gallery"): Promise<void> {
  sheet.close();
  const photo = await pickAppPhoto({
    ...{ source, shape: "circle", maxSize: 400, quality: 0.78, maxBytes: 280_000, title: "عکس نیرو" },
  });
  // Without a picture the present photo stays; removal has its own path, which passes null.
  if (photo) setPhoto(photo);
}

function removeWorkerPhoto(): void {
  sheet.close();
  setPhoto(null);
}

function setPhoto(photo: string | null): void {
  const stored = AppDB.atomically(() => {
    // The avatar is split off so that removing the photo drops the key from the profile instead of
    // leaving an empty one. The other profile fields are written back unchanged.
    const { avatar: _, ...profile }: Profile = AppDB.get("myProfile") ?? {};
    const own = photo ? { ...profile, avatar: photo } : profile;
    // For other workers the profile is not written. For the user's own, the worker's record is
    // changed only after the profile write has reported success.
    return (!isSelfWorker(worker()) || AppDB.put("myProfile", own)) && changeWorker(worker().id, { photo });
  });
  if (stored) page.redraw();
}
