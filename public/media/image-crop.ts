/*
 * Lets the user frame a picture in a full-screen sheet and answers with a JPEG data URL. Opening
 * shows a loading text at once, loads the picture, then swaps in the editor; a picture that fails
 * to load is compressed whole or refused. Because the user can close the sheet during any wait,
 * the code checks after waiting whether the root is still on the page before it goes on.
 * Confirming draws the frame, compresses the result, tears the editor down and only then calls
 * `onDone`.
 */
import { html, render } from "lit-html";
import { publish } from "../common/publish.ts";
import { closeSheet, openSheet } from "../ui/sheets.ts";
import { heicToJpeg, isHeic } from "./heic.ts";
import { compressImageFile } from "./img-utils.ts";
import {
  encodeJpeg,
  type LoadedImage,
  loadElement,
  type PictureSource,
  refusePicture,
  release,
  scaled,
  shrunk,
} from "./picture.ts";
import { type TransformEditor, transformEditor } from "./transform/editor.ts";
import { between, fitScale, heldInFrame, type Size } from "./transform/placement.ts";

export type FrameShape = "square" | "circle" | "rect";

export interface CropOptions {
  shape?: FrameShape;
  /** Width to height, for a "rect" frame. */
  aspect?: number;
  /** The frame's width on the screen, in CSS pixels. */
  frameSize?: number;
  /** The longest side of the result. */
  maxSize?: number;
  quality?: number;
  maxBytes?: number;
  title?: string;
  onDone?(dataUrl: string): void;
  onCancel?(): void;
}

const ROOT = "imageCropRoot";
const PINCH_ZOOM = 5;
const SLIDER_ZOOM = 3;

/** Opens the full-screen editor in which the user frames a picture; one that is already open goes away unanswered. */
function open(source: PictureSource, options: CropOptions = {}): void {
  const former = document.getElementById(ROOT);
  if (former) leave(former);
  const root = document.createElement("div");
  root.id = ROOT;
  render(html`<p class="crop-loading">در حال بارگذاری عکس...</p>`, root);
  document.body.append(root);
  // Covers closing while the picture still loads. Taking the root off the page is also the sign by
  // which `start` knows to stop.
  openSheet(root, () => {
    root.remove();
    options.onCancel?.();
  });
  void start(root, source, options);
}

/** Takes the editor off the page, with nothing said to whom it was opened for. */
function leave(root: HTMLElement): void {
  // Opening again without a callback puts aside the one registered before, so the closing that
  // follows does not report a cancel.
  openSheet(root);
  closeSheet(root);
  root.remove();
}

async function start(root: HTMLElement, source: PictureSource, options: CropOptions): Promise<void> {
  let loaded: LoadedImage;
  try {
    loaded = await loadImage(source);
  } catch (error) {
    console.warn("[ImageCrop]", error);
    // A root already gone means that the cancel was reported, so a second answer must not follow.
    if (root.isConnected) await withoutEditor(root, source, options);
    return;
  }
  // The picture passes to the editor, which releases it on closing; when the user has left
  // meanwhile, it is released here.
  if (root.isConnected) showEditor(root, loaded, options);
  else release(loaded);
}

/** A picture that the editor cannot show may still be compressed whole. */
async function withoutEditor(root: HTMLElement, source: PictureSource, options: CropOptions): Promise<void> {
  leave(root);
  // A text source has no file to compress, so it goes straight to the refusal.
  const whole =
    typeof source === "string"
      ? null
      : await compressImageFile(source, null, options.maxSize || 512, options.quality ?? 0.72);
  if (whole) return options.onDone?.(whole);
  refusePicture();
  options.onCancel?.();
}

function showEditor(root: HTMLElement, loaded: LoadedImage, options: CropOptions): void {
  const { shape = "square", quality = 0.72, title = "تنظیم عکس" } = options;
  const maxSize = options.maxSize || 512;
  const maxBytes = options.maxBytes || 220_000;
  // Squares and circles ignore `aspect`. For a "rect" with aspect 2 and the default sizes, the
  // frame is 280 by 140 and the drawn result 512 by 256.
  const aspect = shape === "rect" ? options.aspect || 1 : 1;
  const width = options.frameSize || 280;
  const frame: Size = { width, height: Math.round(width / aspect) };
  const { img } = loaded;
  const picture = { width: img.naturalWidth, height: img.naturalHeight };
  // The scale for fitting picture to frame is the lower limit, and the unit in which both zoom
  // limits are counted.
  const minScale = fitScale(picture, frame);
  // Assigned only after rendering, because the editor needs the frame element from the page; the
  // handlers below read it when they run.
  let editor: TransformEditor;

  // Shared by confirming and cancelling. It reports nothing itself, so each caller adds its own
  // answer.
  const close = () => {
    editor.stop();
    release(loaded);
    leave(root);
  };
  const zoom = (event: Event) => {
    const slider = event.target as HTMLInputElement;
    // The slider counts percent of `minScale`: at 150 with a `minScale` of 0.4 the scale is 0.6
    // and the label 1.5×.
    const scale = between(minScale, (minScale * Number(slider.value)) / 100, SLIDER_ZOOM * minScale);
    editor.place({ scale });
    slider.value = String(Math.round((scale / minScale) * 100));
    root.querySelector("output")!.value = zoomLabel(scale / minScale);
  };
  const confirm = async (event: Event) => {
    const button = event.currentTarget as HTMLButtonElement;
    // Compression takes time, and a second tap meanwhile would answer twice. The button is freed
    // again only after an error, so the user can retry.
    if (button.disabled) return;
    button.disabled = true;
    try {
      const framed = encodeJpeg(
        editor.draw(frame, { width: maxSize, height: Math.round(maxSize / aspect) }),
        quality,
      );
      const small = await compressDataUrl(framed, maxBytes, maxSize, quality);
      // A cancel during compression has already called `onCancel`; `onDone` must not come after
      // it.
      if (!root.isConnected) return;
      close();
      options.onDone?.(small);
    } catch (error) {
      console.warn("[ImageCrop]", error);
      button.disabled = false;
      alert("پردازش عکس ممکن نشد");
    }
  };

  render(
    html`
      <h2>${title}</h2>
      <p>با یک انگشت جابهجا کنید · با دو انگشت یا اسلایدر زوم کنید<br>بعد تأیید، عکس کمحجم ذخیره میشود</p>
      <div class="crop-frame ${shape}" style="width:${frame.width}px;height:${frame.height}px">${img}</div>
      <label class="crop-zoom">زوم
        <input type="range" min="100" max="300" value="100" @input=${zoom}>
        <output dir="ltr">۱×</output>
      </label>
      <div class="row crop-actions">
        <button type="button" class="btn-primary" @click=${confirm}>تأیید</button>
        <button type="button" class="btn-neutral" @click=${() => closeSheet(root)}>انصراف</button>
      </div>`,
    root,
  );
  editor = transformEditor({
    stage: root.querySelector<HTMLElement>(".crop-frame")!,
    image: img,
    pivot: "corner",
    start: { x: 0, y: 0, scale: minScale, rotation: 0 },
    minScale,
    maxScale: PINCH_ZOOM * minScale,
    // Each placement is passed through the frame's bounds, which need the picture's natural size,
    // not its size on the screen.
    hold: (placement) => heldInFrame(placement, picture, frame),
  });
  // Takes over from the loading stage's callback, since a cancel must now stop the editor and
  // release the picture too.
  openSheet(root, () => {
    close();
    options.onCancel?.();
  });
}

/**
 * A whole number loses its ".0": 2 reads 2× and 1.54 reads 1.5×.
 */
const zoomLabel = (zoom: number): string => `${zoom.toFixed(1).replace(/\.0$/, "")}×`;

async function loadImage(source: PictureSource): Promise<LoadedImage> {
  const loaded = await loadElement(source);
  // A picture under 2 pixels on either side counts as failed. It is released first, as the caller
  // gets only the error and has nothing to release.
  if (loaded.img.naturalWidth >= 2 && loaded.img.naturalHeight >= 2) return loaded;
  release(loaded);
  throw new Error("empty");
}

/** Brings a picture under the cap, as far as its steps reach; one that cannot be read comes back unchanged. */
async function compressDataUrl(
  dataUrl: string,
  maxBytes = 220_000,
  maxDim = 720,
  quality = 0.7,
): Promise<string> {
  try {
    const { img } = await loadElement(dataUrl);
    return shrunk(img, maxDim, quality, {
      maxBytes,
      most: 10,
      factor: 0.75,
      goodEnough: 0.3,
      lowestQuality: 0.28,
    });
  } catch {
    return dataUrl;
  }
}

/** A HEIC picture as a JPEG of bounded size; anything else as it is. */
async function normalizeSource(source: PictureSource, maxDim = 4096): Promise<PictureSource> {
  // Only a Blob is tested for HEIC; a text source passes through untouched.
  return source instanceof Blob && isHeic(source) ? resized(await heicToJpeg(source, 0.96), maxDim) : source;
}

async function resized(body: Blob, maxDim: number): Promise<Blob> {
  const loaded = await loadElement(body).catch(() => {
    throw new Error("decode");
  });
  try {
    const { naturalWidth, naturalHeight } = loaded.img;
    // Within the bound the same Blob goes back, without a second lossy encoding: 4000 by 3000
    // passes under 4096, while 6000 by 3000 is scaled.
    if (Math.max(naturalWidth, naturalHeight) <= maxDim) return body;
    const canvas = scaled(loaded.img, maxDim);
    return await new Promise<Blob>((resolve, reject) =>
      canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error("normalize"))), "image/jpeg", 0.96),
    );
  } finally {
    // Runs on the early return and on a failed encoding as well, so the loaded picture is let go
    // on each way out.
    release(loaded);
  }
}

export const ImageCrop = { open, loadImage, compressDataUrl, normalizeSource };

publish("ImageCrop", ImageCrop);
