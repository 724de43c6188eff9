import { html, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import type { MediaItem } from "../../common/records.ts";
import { type AttachmentChoice, drawAttachments } from "../../media/attachments.ts";
import { usablePhoto } from "../../media/heic.ts";
import { compressImageToLimit } from "../../media/img-utils.ts";
import { PelmaroMedia } from "../../media/media-store.ts";

/** Attachments that a sheet gathers for an invoice before it is saved. */
export interface Gathered {
  media: MediaItem[];
  /** How many are still being prepared: saving waits for them. */
  pending: number;
}

/** The action of a button that adds one; `take` answers null when there is none to add. */
export const adding =
  (gathered: Gathered, take: () => Promise<MediaItem | null>, redraw: () => void) =>
  async (): Promise<void> => {
    gathered.pending++;
    redraw();
    try {
      const item = await take();
      if (item) gathered.media.push(item);
    } finally {
      gathered.pending--;
      redraw();
    }
  };

export function attachmentRows(
  { media }: Gathered,
  redraw: () => void,
  choice: AttachmentChoice,
): TemplateResult {
  const remove = (position: number) => {
    media.splice(position, 1);
    redraw();
  };
  return html`<div ${ref((rows) => rows && drawAttachments(rows as HTMLElement, media, { ...choice, remove }))}></div>`;
}

/** Puts a picture into the media store only: the invoice keeps its id. Null after the user was told what is wrong. */
export async function storePicture(
  file: File,
  maxBytes: number,
  unreadable: string,
): Promise<MediaItem | null> {
  const photo = await usablePhoto(file, "photo.jpg").catch(() => file);
  const picture = await compressImageToLimit(photo, undefined, maxBytes);
  if (!picture) {
    alert(unreadable);
    return null;
  }
  const item = { kind: "image", name: file.name || "photo.jpg", mime: "image/jpeg" } as const;
  try {
    const { id, size } = await PelmaroMedia.putDataUrl(picture, item);
    return { ...item, mediaId: id, size };
  } catch (error) {
    console.warn("invoice picture", error);
    alert("ذخیره عکس انجام نشد. فضای آزاد گوشی یا مجوز ذخیرهسازی را بررسی کنید؛ اطلاعات قبلی حذف نشده است.");
    return null;
  }
}
