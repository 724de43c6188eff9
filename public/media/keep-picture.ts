import type { MediaItem } from "../common/records.ts";
import { compressImageToLimit } from "./img-utils.ts";
import { PelmaroMedia } from "./media-store.ts";
import type { PictureSource } from "./picture.ts";

export interface PictureChoice {
  name: string;
  /** What the media store files it under, if not as an image. */
  kind?: string;
  maxBytes: number;
}

const REFUSED =
  "ذخیره عکس انجام نشد. فضای آزاد گوشی یا مجوز ذخیرهسازی را بررسی کنید؛ اطلاعات قبلی حذف نشده است.";

/** Shrinks a picture and puts it into the media store. Answers its body inline where that takes nothing; null for what is no picture. */
export async function keepPicture(
  source: PictureSource,
  { name, kind = "image", maxBytes }: PictureChoice,
): Promise<{ mediaId: string; size: number } | { dataUrl: string } | null> {
  const dataUrl = await compressImageToLimit(source, undefined, maxBytes);
  if (!dataUrl) return null;
  try {
    const { id, size } = await PelmaroMedia.putDataUrl(dataUrl, { kind, name, mime: "image/jpeg" });
    return { mediaId: id, size };
  } catch (error) {
    console.warn("picture", error);
    return { dataUrl };
  }
}

/**
 * A picture for a record that holds none inline: the key-value store's room is for the records. Null after the user
 * was told what is wrong.
 */
export async function attachPicture(
  file: File,
  maxBytes: number,
  unreadable: string,
): Promise<MediaItem | null> {
  const name = file.name || "photo.jpg";
  const kept = await keepPicture(file, { name, maxBytes });
  if (kept && "mediaId" in kept) return { kind: "image", name, mime: "image/jpeg", ...kept };
  alert(kept ? REFUSED : unreadable);
  return null;
}
