import { heicToJpeg, isHeic } from "./heic.ts";

/** The one road from a picked picture to a small JPEG: load it upright, scale it, put it on white, encode it. */

export const MIB = 1024 * 1024;

/** Tells that a picked photo is of no use, whichever form asked for it. */
export function refusePicture(): null {
  alert("خواندن این عکس ممکن نشد. یک اسکرینشات بگیرید یا در گالری بهصورت JPG ذخیره کنید.");
  return null;
}

export type PictureSource = Blob | string;

export interface LoadedImage {
  img: HTMLImageElement;
  /** The temporary address to release when done. */
  revoke: string | null;
}

export const release = ({ revoke }: LoadedImage): void => {
  if (revoke) URL.revokeObjectURL(revoke);
};

/** Loads a file or an address into an image element, which shows a photo the way up that its camera noted. */
export async function loadElement(source: PictureSource | null | undefined): Promise<LoadedImage> {
  try {
    return await loadAsItIs(source);
  } catch (error) {
    if (source instanceof Blob && isHeic(source)) return loadAsItIs(await heicToJpeg(source, 0.96));
    throw error;
  }
}

async function loadAsItIs(source: PictureSource | null | undefined): Promise<LoadedImage> {
  if (!source) throw new Error("nofile");
  if (typeof source === "string") return { img: await shown(source), revoke: null };
  let address: string | null = null;
  try {
    address = URL.createObjectURL(source);
    return { img: await shown(address), revoke: address };
  } catch {
    if (address) URL.revokeObjectURL(address);
  }
  // some web views read a file but do not show it from a temporary address
  const dataUrl = await readAsDataUrl(source);
  return { img: await shown(dataUrl ?? (await redrawn(source))), revoke: null };
}

function shown(address: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const img = new Image();
    img.onload = () => resolve(img);
    img.onerror = () => reject(new Error("url"));
    img.src = address;
  });
}

/** A file that cannot be read, through the web view's bitmap decoder. */
async function redrawn(source: Blob): Promise<string> {
  if (typeof createImageBitmap !== "function") throw new Error("reader");
  const bitmap = await createImageBitmap(source).catch(() => null);
  if (!bitmap) throw new Error("bitmap");
  const canvas = whiteCanvas(bitmap.width, bitmap.height);
  context(canvas).drawImage(bitmap, 0, 0);
  bitmap.close();
  return canvas.toDataURL("image/jpeg", 0.92);
}

export function readAsDataUrl(body: Blob): Promise<string | null> {
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => resolve(null);
    reader.readAsDataURL(body);
  });
}

export function context(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
  const drawing = canvas.getContext("2d");
  if (!drawing) throw new Error("no canvas");
  drawing.imageSmoothingQuality = "high";
  return drawing;
}

/** JPEG knows no transparency: what a picture leaves open comes out white. */
export function whiteCanvas(width: number, height: number): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(width));
  canvas.height = Math.max(1, Math.round(height));
  const drawing = context(canvas);
  drawing.fillStyle = "#fff";
  drawing.fillRect(0, 0, canvas.width, canvas.height);
  return canvas;
}

type Drawable = HTMLImageElement | HTMLCanvasElement;

/** The picture on a white canvas, its longer side at most `longest`; never enlarged. */
export function scaled(picture: Drawable, longest: number): HTMLCanvasElement {
  const [w, h] =
    picture instanceof HTMLImageElement
      ? [picture.naturalWidth || 1, picture.naturalHeight || 1]
      : [picture.width, picture.height];
  const scale = Math.min(1, longest / Math.max(w, h));
  const canvas = whiteCanvas(w * scale, h * scale);
  context(canvas).drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas;
}

/** A canvas too large for the web view encodes to an empty address instead of failing. */
export function encodeJpeg(canvas: HTMLCanvasElement, quality: number): string {
  const dataUrl = canvas.toDataURL("image/jpeg", quality);
  if (!dataUrl.startsWith("data:image/jpeg")) throw new Error("encode");
  return dataUrl;
}

/** The bytes of a data URL's body, as all caps count them. */
export const estimatedBytes = (dataUrl: string): number =>
  Math.ceil((dataUrl.length - dataUrl.indexOf(",") - 1) * 0.75);

/** How a picture shrinks, step by step, until it fits. */
export interface Steps {
  maxBytes: number;
  most: number;
  /** What a step leaves of the longer side. */
  factor: number;
  /** Steps go on while the quality is above this, or the side above the smallest. */
  goodEnough: number;
  lowestQuality: number;
}

const SMALLEST_SIDE = 280;

export function shrunk(picture: Drawable, longest: number, quality: number, steps: Steps): string {
  let side = longest;
  let q = quality;
  for (let taken = 0; ; taken++) {
    const dataUrl = encodeJpeg(scaled(picture, side), q);
    const canShrink = taken < steps.most && (side > SMALLEST_SIDE || q > steps.goodEnough);
    if (!canShrink || estimatedBytes(dataUrl) <= steps.maxBytes) return dataUrl;
    side = Math.min(side, Math.max(SMALLEST_SIDE, Math.round(side * steps.factor)));
    q = Math.min(q, Math.max(steps.lowestQuality, q - 0.08));
  }
}
