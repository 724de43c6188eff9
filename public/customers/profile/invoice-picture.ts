import type { MediaItem } from "../../common/records.ts";
import { usablePhoto } from "../../media/heic.ts";
import { compressImageToLimit } from "../../media/img-utils.ts";
import { PelmaroMedia } from "../../media/media-store.ts";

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
