/*
 * Gets a photo from the phone's plugin, or from a file chooser where the plugin gives none, and
 * answers it as a data URL or null. Each route ends in `pickAndCrop`, which either compresses the
 * picture whole or passes it to the cropping screen. `pickAppPhotoSheet` puts a question about the
 * source before that. The result goes both to the promise and to the optional callback.
 */
import { html, render } from "lit-html";
import { phonePlugins } from "../common/phone.ts";
import { publish } from "../common/publish.ts";
import { cancelButton, listSheet } from "../ui/drawn-sheet.ts";
import { orBack } from "../ui/sheets.ts";
import { chooseFile, PICTURE_FILES } from "./choose-file.ts";
import { cropPhoto } from "./framing.ts";
import type { FrameShape } from "./image-crop.ts";
import { compressImageToLimit } from "./img-utils.ts";
import { type PictureSource, refusePicture } from "./picture.ts";

/** The one way in which screens ask for a photo: camera or gallery, framed by the user, answered as a small JPEG. */

export interface PhotoOptions {
  source?: "camera" | "gallery";
  /** A "rect" photo shows a place or a piece of work: it is kept whole and not framed. */
  shape?: FrameShape;
  maxSize?: number;
  quality?: number;
  maxBytes?: number;
  title?: string;
}

type PhotoCallback = (dataUrl: string | null) => void;

const LARGEST_SIDE = 10_000;

const nativePlugin = () => phonePlugins().PelmaroImages ?? null;

/** A photo from the camera or the gallery, or null when the user gave up; also answered by the promise. */
export function pickAppPhoto(
  options: PhotoOptions | PhotoCallback = {},
  callback?: PhotoCallback,
): Promise<string | null> {
  // Allows the callback as the only argument.
  if (typeof options === "function") return pickAppPhoto({}, options);
  const { source, shape, maxSize, quality, maxBytes, title } = options;
  // The defaults use `||`, so 0 and an empty text are replaced as well. Direct callers of
  // `pickAndCrop` skip them and get its own fallbacks, such as 280,000 bytes instead of 320,000.
  return pickAndCrop(
    {
      source: source === "camera" ? "camera" : "gallery",
      shape: shape || "square",
      maxSize: maxSize || 1000,
      quality: quality || 0.72,
      maxBytes: maxBytes || 320_000,
      title: title || "تنظیم عکس",
    },
    callback,
  );
}

async function pickAndCrop(options: PhotoOptions, callback?: PhotoCallback): Promise<string | null> {
  const whole = options.shape === "rect";
  // Picking and compressing both run under the loading sign. `maxSize` and `quality` do not reach
  // the compression here; the byte limit alone steers it.
  const small = async () => {
    const picked = await pick(options);
    if (!picked) return null;
    return (await compressImageToLimit(picked, undefined, options.maxBytes || 280_000)) ?? refusePicture();
  };
  const framed = async () => {
    // The sign covers the picking only, because the cropping that follows needs the screen for the
    // user. A null pick ends here without opening it.
    const picked = await orBack(() => pick(options), loadingSign());
    return picked && crop(picked, options);
  };
  const photo = await (whole ? orBack(small, loadingSign()) : framed());
  // Called once, and with null too when there is no photo.
  callback?.(photo);
  return photo;
}

async function pick({ source, maxSize = 0 }: PhotoOptions): Promise<PictureSource | null> {
  const camera = source === "camera";
  const plugin = nativePlugin();
  // practically unreduced: the picture is made small here
  const request = { maxSize: Math.max(maxSize, LARGEST_SIDE), quality: 100 };
  try {
    const result = await (camera ? plugin?.pickCamera?.(request) : plugin?.pickGallery?.(request));
    // With no plugin, or an answer without a picture, control falls through to the file chooser.
    if (result?.dataUrl) return result.dataUrl;
  } catch (error) {
    // Giving up in the plugin must not open a second picker, so "CANCEL" in the message ends with
    // null. Other errors go on to the file chooser.
    if (String((error as Error | null)?.message ?? error).includes("CANCEL")) return null;
  }
  return chooseFile({ accept: PICTURE_FILES, camera });
}

const crop = (picture: PictureSource, { shape, maxSize, quality, maxBytes, title }: PhotoOptions) =>
  new Promise<string | null>(
    (resolve) =>
      void cropPhoto(picture, {
        shape,
        maxSize: maxSize || 900,
        quality: quality ?? 0.72,
        maxBytes: maxBytes || 280_000,
        title,
        // The promise settles through one of these two callbacks; an empty result counts as no
        // photo.
        onDone: (dataUrl) => resolve(dataUrl || null),
        onCancel: () => resolve(null),
      }),
  );

function loadingSign(): HTMLElement {
  // Removes a sign left from an earlier pick, so the id stays unique. The new one is only built
  // here, not added to the page.
  document.getElementById("photoLoading")?.remove();
  const overlay = document.createElement("div");
  overlay.id = "photoLoading";
  render(html`<i class="spinner"></i><b>در حال افزودن تصویر</b><small>لطفاً منتظر بمانید…</small>`, overlay);
  return overlay;
}

/** Asks for the source first; null when the user closes the sheet. */
export async function pickAppPhotoSheet(
  options: PhotoOptions = {},
  callback?: PhotoCallback,
): Promise<string | null> {
  const source = await askSource(options.title || "انتخاب عکس");
  // The chosen source comes after the spread and so replaces one given in the options.
  if (source) return pickAppPhoto({ ...options, source }, callback);
  callback?.(null);
  return null;
}

function askSource(title: string): Promise<PhotoOptions["source"] | null> {
  return new Promise((resolve) => {
    const button = (label: string, source: PhotoOptions["source"]) => html`
      <button type="button" class="btn-neutral wide" @click=${() => {
        resolve(source);
        sheet.close();
      }}>${label}</button>`;
    const sheet = listSheet(
      "photoSource",
      () => ({
        title,
        body: [button("📷 دوربین", "camera"), button("🖼️ گالری", "gallery")],
        actions: cancelButton(),
      }),
      { classes: "sheet-bg photo-source" },
    );
    // Answers null when the sheet is closed without a choice. A button resolves with its source
    // before closing, and as a promise keeps its first result, a null arriving after that changes
    // nothing.
    sheet.open(() => resolve(null));
  });
}

export const PelmaroImages = { pickAndCrop, pickAppPhoto, pickAppPhotoSheet, nativePlugin };

publish("PelmaroImages", PelmaroImages);
publish("pickAppPhoto", pickAppPhoto);
publish("pickAppPhotoSheet", pickAppPhotoSheet);
