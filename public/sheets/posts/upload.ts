/*
 * Turns a slide's picture or video into a data URL for upload, re-encoded as JPEG or WebM.
 * `uploadOf` first gets the body as a blob, then sends it down the photo or the video path by the
 * slide's type. Both paths walk a list of settings from best to smallest and stop at the first
 * result that fits. They end differently: a photo that never fits is still returned, while a video
 * that never fits throws.
 */
import type { PostSlide } from "../../core/community/posts.ts";
import { PelmaroMedia } from "../../media/media-store.ts";
import {
  encodeJpeg,
  estimatedBytes,
  loadElement,
  readAsDataUrl,
  release,
  scaled,
} from "../../media/picture.ts";
import { type Recording, rerecorded } from "../../media/video.ts";

/** Makes slides small enough for the server. */

const PHOTO_SIDE = 1600;
const PHOTO_BYTES = 360_000;
const PHOTO_QUALITIES = [0.82, 0.74, 0.66, 0.58, 0.5];

const VIDEO = {
  framesPerSecond: 15,
  audioBitsPerSecond: 48_000,
  mostSeconds: 180,
  types: ["video/webm;codecs=vp8,opus", "video/webm;codecs=vp8", "video/webm"],
};
/**
 * At nominal rates the first step makes (420,000 + 48,000) / 8 = 58,500 bytes a second and fills
 * its cap in about 8.5 seconds; the second makes 34,750 and lasts about 16.
 */
const VIDEO_STEPS: readonly (Recording & { maxBytes: number })[] = [
  { ...VIDEO, width: 854, height: 854, videoBitsPerSecond: 420_000, maxBytes: 500_000 },
  { ...VIDEO, width: 640, height: 640, videoBitsPerSecond: 230_000, maxBytes: 560_000 },
];

export interface Upload {
  data: string;
  type: "image" | "video";
  mime: string;
  [field: string]: unknown;
}

export async function uploadOf(slide: PostSlide): Promise<Upload> {
  const body = await bodyOf(slide);
  return slide.type === "video"
    ? { data: await compressPortfolioVideoForUpload(body), type: "video", mime: "video/webm" }
    : { data: await compressPortfolioPhoto(body), type: "image", mime: "image/jpeg" };
}

/**
 * A `mediaId` takes precedence: if the store has no blob for it, this throws even where the slide
 * also carries `data`.
 */
async function bodyOf({ mediaId, data }: PostSlide): Promise<Blob> {
  const stored = mediaId ? (await PelmaroMedia.get(mediaId))?.blob : PelmaroMedia.dataUrlToBlob(data);
  if (!stored) throw new Error("رسانه قابل خواندن نیست");
  return stored;
}

/** The first quality that keeps under the cap, else the lowest. */
async function compressPortfolioPhoto(photo: Blob): Promise<string> {
  const loaded = await loadElement(photo);
  try {
    // Scaled once, so every quality is encoded from the same pixels and not from the JPEG before
    // it.
    const canvas = scaled(loaded.img, PHOTO_SIDE);
    let jpeg = "";
    for (const quality of PHOTO_QUALITIES) {
      jpeg = encodeJpeg(canvas, quality);
      if (estimatedBytes(jpeg) <= PHOTO_BYTES) break;
    }
    return jpeg;
  } finally {
    release(loaded);
  }
}

async function compressPortfolioVideoForUpload(video: Blob): Promise<string> {
  for (const step of VIDEO_STEPS) {
    // Each step records from the source video again, so the losses of one step do not carry into
    // the next.
    const recorded = await rerecorded(video, step);
    if (recorded.size > step.maxBytes) continue;
    // the server plays back only what names its type without the codecs
    const data = await readAsDataUrl(new Blob([recorded], { type: "video/webm" }));
    // An empty result counts as a failed step: the next one is tried, and after the last the error
    // below is thrown.
    if (data) return data;
  }
  throw new Error("بعد از فشردهسازی هم ویدیو برای آپلود آنلاین بزرگ است؛ ویدیو را کوتاهتر کنید.");
}
