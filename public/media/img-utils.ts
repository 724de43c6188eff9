import { publishAll } from "../common/publish.ts";
import type { CatalogFolder, MediaItem } from "../common/records.ts";
import { setText } from "../common/texts.ts";
import { AppDB } from "../core/store/db.ts";
import { type MediaMeta, PelmaroMedia } from "./media-store.ts";
import {
  estimatedBytes,
  loadElement,
  MIB,
  type PictureSource,
  readAsDataUrl,
  refusePicture,
  release,
  type Steps,
  scaled,
  shrunk,
} from "./picture.ts";
import "./video.ts";

/**
 * Turns what the user picks into something that can be kept. Every function answers by its promise and, where one
 * is given, by a callback; a failure is null.
 */

type Callback<T> = (result: T | null) => void;

/** A picture is brought to this side before the steps, which spares a cheap phone memory and time. */
const DECODED_SIDE = 1600;
const EVERY_PICTURE: Steps = {
  maxBytes: 500_000,
  most: 14,
  factor: 0.68,
  goodEnough: 0.25,
  lowestQuality: 0.25,
};
const LADDER: readonly [longest: number, quality: number][] = [
  [1280, 0.7],
  [1024, 0.58],
  [800, 0.5],
  [640, 0.42],
  [480, 0.36],
];

async function report<T>(result: Promise<T | null>, callback?: Callback<T>): Promise<T | null> {
  const value = await result;
  callback?.(value);
  return value;
}

type Compress = (longest: number, quality: number) => string;

/** Decodes the picture once for however many sizes `use` asks for, none above `longest`. */
async function decoded(
  source: PictureSource | null | undefined,
  longest: number,
  use: (jpeg: Compress) => string | null,
): Promise<string | null> {
  if (!source) return null;
  try {
    const loaded = await loadElement(source);
    try {
      const bound = typeof source === "string" ? Math.max(longest, DECODED_SIDE) : DECODED_SIDE;
      const picture = scaled(loaded.img, bound);
      return use((side, quality) => shrunk(picture, side, quality, EVERY_PICTURE));
    } finally {
      release(loaded);
    }
  } catch (error) {
    console.warn("[img-utils]", error);
    return null;
  }
}

/** A picture as a JPEG data URL. The callback may also come last: (source, maxDim, quality, callback). */
export function compressImageFile(
  source: PictureSource | null | undefined,
  callback?: Callback<string> | number | null,
  maxDim = 900,
  quality: number | Callback<string> = 0.7,
): Promise<string | null> {
  const [longest, q, done] =
    typeof callback === "number" ? [callback, maxDim, quality] : [maxDim, quality, callback];
  return report(
    decoded(source, longest || 900, (jpeg) => jpeg(longest || 900, typeof q === "number" ? q : 0.7)),
    typeof done === "function" ? done : undefined,
  );
}

/** The largest picture of the ladder that keeps under the cap; the smallest when none does. */
export function compressImageToLimit(
  source: PictureSource | null | undefined,
  callback?: Callback<string>,
  maxBytes = 180_000,
): Promise<string | null> {
  const fit = (jpeg: Compress) => {
    let result = "";
    for (const [longest, quality] of LADDER) {
      result = jpeg(longest, quality);
      if (estimatedBytes(result) <= maxBytes) break;
    }
    return result;
  };
  return report(decoded(source, DECODED_SIDE, fit), callback);
}

/** A picture bounded for the crop editor; one that cannot be decoded is handed on as it is. */
export function prepareImageForCrop(
  source: PictureSource | null | undefined,
  callback?: Callback<string>,
  maxDim = 1600,
): Promise<string | null> {
  const prepare = async () => {
    if (!source || (typeof source === "string" && source.startsWith("data:"))) return source || null;
    const jpeg = await compressImageFile(source, null, maxDim, 0.82);
    return jpeg ?? (typeof source === "string" ? null : readAsDataUrl(source));
  };
  return report(prepare(), callback);
}

export interface IntakeOptions {
  maxVideoBytes?: number;
  maxAudioBytes?: number;
  maxFileBytes?: number;
  maxImageBytes?: number;
  /** False keeps every body inline, out of the media store. */
  forceIdb?: boolean;
}

const PICTURE_NAME = /\.(jpe?g|png|webp|gif|hei[cf]|bmp|jfif)$/i;
const RECORDING_NAME = /\.(mp4|mov|webm|mkv|3gp|avi|mp3|m4a|aac|wav|ogg)$/i;
const PICTURE_BYTES = 320_000;
/** A picture below this size stays on its item as well, to show at once. */
const PREVIEW_BYTES = 40_000;
/** What the records' own store can bear when the media store takes nothing. */
const MOST_INLINE_BYTES = MIB;

/** Takes in an attached file: its body goes to the media store, the answer names it. */
export function readMediaFile(
  file: File | null | undefined,
  callback?: Callback<MediaItem>,
  options: IntakeOptions = {},
): Promise<MediaItem | null> {
  return report(file ? takeIn(file, options) : Promise.resolve(null), callback);
}

/** As `readMediaFile`, for what was asked for as a picture: a file that is none is refused and not kept as a file. */
export async function readPicture(
  file: File | null | undefined,
  options: IntakeOptions = {},
): Promise<MediaItem | null> {
  if (!file) return null;
  const jpeg = await compressImageToLimit(file, undefined, options.maxImageBytes || PICTURE_BYTES);
  return jpeg ? takeInPicture(jpeg, file.name || "photo.jpg", options) : refusePicture();
}

async function takeIn(file: File, options: IntakeOptions): Promise<MediaItem | null> {
  const type = (file.type || "").toLowerCase();
  const name = file.name || "";
  const isPicture = type.startsWith("image/") || PICTURE_NAME.test(name);
  const isRecording = /^(video|audio)\//.test(type) || RECORDING_NAME.test(name);
  if (isPicture || (!type && !isRecording)) {
    const jpeg = await compressImageToLimit(file, undefined, options.maxImageBytes || PICTURE_BYTES);
    if (jpeg) return takeInPicture(jpeg, name || "file", options);
  }
  return takeInBody(file, type, options);
}

/** As `readMediaFile`, for a picture that is small enough already. */
export async function takeInPicture(
  dataUrl: string,
  name: string,
  options: IntakeOptions = {},
): Promise<MediaItem> {
  const item = { kind: "image", name, mime: "image/jpeg" } as const;
  const size = Math.ceil(dataUrl.length * 0.75);
  const stored = await storeBody(options, () => PelmaroMedia.putDataUrl(dataUrl, item));
  if (!stored) return { ...item, dataUrl, size };
  return { ...item, ...stored, dataUrl: size < PREVIEW_BYTES ? dataUrl : null, size: stored.size || size };
}

async function takeInBody(file: File, type: string, options: IntakeOptions): Promise<MediaItem | null> {
  const kind = type.startsWith("video/") ? "video" : type.startsWith("audio/") ? "audio" : "file";
  const limit = {
    video: options.maxVideoBytes || 500 * MIB,
    audio: options.maxAudioBytes || 50 * MIB,
    file: options.maxFileBytes || 80 * MIB,
  }[kind];
  if (file.size > limit) return tooLarge(limit);
  const item = { kind, name: file.name || "file", mime: type || "application/octet-stream" } as const;
  const stored = await storeBody(options, () => PelmaroMedia.put(file, item));
  if (stored) return { ...item, ...stored, size: stored.size || file.size || 0 };
  if (options.forceIdb !== false && file.size > MOST_INLINE_BYTES) return tooLarge(MOST_INLINE_BYTES);
  const dataUrl = await readAsDataUrl(file);
  return dataUrl === null ? null : { ...item, dataUrl, size: file.size };
}

function tooLarge(limit: number): null {
  alert(`حجم این فایل زیاد است (حداکثر حدود ${Math.round(limit / MIB)} مگابایت).`);
  return null;
}

async function storeBody(
  { forceIdb }: IntakeOptions,
  put: () => Promise<MediaMeta & { id: string }>,
): Promise<{ mediaId: string; mediaRef: string; size: number } | null> {
  if (forceIdb === false) return null;
  try {
    const { id, size = 0 } = await put();
    return { mediaId: id, mediaRef: PelmaroMedia.ref(id), size };
  } catch (error) {
    console.warn("[img-utils] the media store refused a body", error);
    return null;
  }
}

/** Writes the official price list; says so when it does not fit. */
export const safeSaveCategories = (folders: CatalogFolder[]): boolean =>
  AppDB.put("categories", folders, {
    refused: "ذخیره نشد! فضای ذخیرهسازی پر است. چند عکس قدیمی را حذف کنید.",
  });

/** Writes a value under a key of its own: a text as it is, anything else as JSON. */
export function safeLocalSet(key: string, value: unknown): boolean {
  const stored = typeof value === "string" ? setText(key, value) : AppDB.putAny(key, value, { refused: "" });
  // the page may have read a record there before
  if (typeof value === "string") AppDB.invalidate(key);
  if (stored) return true;
  alert("ذخیره نشد — فضای حافظه پر است.");
  return false;
}

export const DEFAULT_FOLDER_ICON = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64">' +
    '<path d="M6 16a4 4 0 0 1 4-4h15l6 7H10z" fill="#c96a12"/>' +
    '<rect x="6" y="17" width="52" height="34" rx="4" fill="#e8871e"/>' +
    '<rect x="6" y="25" width="52" height="28" rx="5" fill="#ffb03b"/></svg>',
)}`;

export const folderImageSrc = (src?: string | null): string => (src?.trim() ? src : DEFAULT_FOLDER_ICON);

export function onImgError(element?: HTMLImageElement | null): void {
  if (!element) return;
  element.onerror = null;
  element.src = DEFAULT_FOLDER_ICON;
}

publishAll({
  compressImageFile,
  compressImageToLimit,
  prepareImageForCrop,
  readMediaFile,
  safeSaveCategories,
  safeLocalSet,
  folderImageSrc,
  onImgError,
  DEFAULT_FOLDER_ICON,
});
