/*
 * Draws the laid-out sheets below each other on one white canvas, encodes it and hands it to the
 * phone or the browser. `exportPicture` runs the steps in order under a busy layer, and an error
 * in any of them ends as false. Delivery tries the native side first, then the browser's own
 * sharing or a download.
 */
import { download } from "../../common/download.ts";
import type { Invoice } from "../../common/records.ts";
import { NativeIO } from "../../media/native-io.ts";
import { context, encodeJpeg, whiteCanvas } from "../../media/picture.ts";
import type { Paper } from "./papers.ts";
import { INVOICE_STYLE } from "./print-style.ts";
import { exportTitle } from "./share-text.ts";

/**
 * The invoice as one picture. The web view draws a copy of the sheets, with the invoice's own style, as an SVG image:
 * what is on the screen stays as it is, whatever comes of it.
 */

export type PictureMode = "save" | "share";

const SCALE = 2;
const GAP = 12;
/** Web views refuse larger canvases, and cheap phones lack the memory for more. */
const LONGEST_SIDE = 16_000;
const MOST_PIXELS = 32_000_000;

/** Saves the picture on the phone, and for "share" offers it to others. False when it could not be drawn. */
export async function exportPicture(
  invoice: Invoice,
  sheets: HTMLElement[],
  paper: Paper,
  mode: PictureMode,
): Promise<boolean> {
  const busy = showBusy();
  try {
    const picture = encode(await drawSheets(sheets, paper));
    // Removed before delivery, so the layer does not stay up behind a message or the share
    // dialogue. The removal in `finally` covers failures before this point and does nothing the
    // second time.
    busy.remove();
    await deliver(exportTitle(invoice), picture, mode);
    return true;
  } catch (error) {
    console.warn("the invoice's picture", error);
    return false;
  } finally {
    busy.remove();
  }
}

function showBusy(): HTMLElement {
  const layer = document.createElement("div");
  layer.id = "pelmaro-capture-busy";
  const text = document.createElement("p");
  text.textContent = "در حال ساخت تصویر از قالب فاکتور…";
  layer.append(text);
  document.body.append(layer);
  return layer;
}

async function drawSheets(sheets: HTMLElement[], paper: Paper): Promise<HTMLCanvasElement> {
  if (!sheets.length) throw new Error("no sheets");
  const width = paper.pixels;
  // `offsetHeight` ignores transforms, so the shrinking done by `fitToScreen` does not affect the
  // picture.
  const heights = sheets.map((sheet) => sheet.offsetHeight);
  const gap = sheets.length > 1 ? GAP : 0;
  const height = heights.reduce((sum, one) => sum + one + gap, 0);
  // The smallest limit wins. Ten sheets of 794 by 1123 with gaps are 11350 high: the longest side
  // allows about 1.41, the pixel count about 1.88, so 1.41 is used instead of 2.
  const scale = Math.min(SCALE, LONGEST_SIDE / height, Math.sqrt(MOST_PIXELS / (width * height)));
  const canvas = whiteCanvas(width * scale, height * scale);
  const pen = context(canvas);
  let top = 0;
  for (const [i, sheet] of sheets.entries()) {
    const image = await sheetImage(sheet, width, heights[i]!, scale);
    pen.drawImage(image, 0, Math.round(top * scale));
    top += heights[i]! + gap;
  }
  return canvas;
}

async function sheetImage(
  sheet: HTMLElement,
  width: number,
  height: number,
  scale: number,
): Promise<HTMLImageElement> {
  // A copy is changed, never the sheet on the screen. An SVG image does not see the page's styles,
  // so the copy has to carry its own.
  const copy = sheet.cloneNode(true) as HTMLElement;
  for (const screenOnly of copy.querySelectorAll(".no-print")) screenOnly.remove();
  copy.style.width = `${width}px`;
  const style = document.createElement("style");
  style.textContent = `${INVOICE_STYLE} .a4-page { box-sizing: border-box; background: #fff; direction: rtl; }`;
  copy.prepend(style);
  const image = new Image();
  // The serializer gives well-formed XML, which SVG demands, and the encoding keeps a # in a
  // colour from ending the address early. Width and height are scaled while the `viewBox` is not,
  // so text is drawn sharp at the final size rather than enlarged afterwards.
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width * scale}" height="${height * scale}" viewBox="0 0 ${width} ${height}">` +
      `<foreignObject width="100%" height="100%">${new XMLSerializer().serializeToString(copy)}</foreignObject></svg>`,
  )}`;
  await image.decode();
  return image;
}

interface Picture {
  address: string;
  type: string;
  ending: string;
}

function encode(canvas: HTMLCanvasElement): Picture {
  const png = canvas.toDataURL("image/png");
  // A canvas that cannot be encoded may give an empty data address; JPEG is tried then.
  if (png.startsWith("data:image/png") && png.length > 100)
    return { address: png, type: "image/png", ending: "png" };
  return { address: encodeJpeg(canvas, 0.95), type: "image/jpeg", ending: "jpg" };
}

async function deliver(title: string, { address, type, ending }: Picture, mode: PictureMode): Promise<void> {
  // Each run of other characters becomes one underscore: "Invoice #12 / A" gives "Invoice_12_A".
  // Arabic-script letters stay.
  const name = `${title.replace(/[^\w\-\u0600-\u06ff]+/g, "_")}.${ending}`;
  // Saving is tried in both modes; when sharing, the path is not reported.
  const path = NativeIO.saveOnly(name, address, type, "Invoices", true);
  if (mode === "save" && path) return alert(`تصویر فاکتور ذخیره شد:\n${path}`);
  if (mode === "share" && NativeIO.shareBase64(name, address, type)) return;

  // Reached when the native side did not do what was asked. If the browser cannot share the file
  // either, it is downloaded, and the message names the outcome.
  const body = await (await fetch(address)).blob();
  if (mode === "share" && (await shareFile(new File([body], name, { type }), title))) return;
  const [done, failed] =
    mode === "save"
      ? ["تصویر دانلود شد", "ذخیره ممکن نشد"]
      : ["تصویر آماده دانلود شد", "اشتراکگذاری ممکن نشد"];
  alert(download(name, body) ? done : failed);
}

/** False where files cannot be shared; a user who thinks better of it has been served. */
async function shareFile(file: File, title: string): Promise<boolean> {
  if (!navigator.canShare?.({ files: [file] })) return false;
  try {
    await navigator.share({ files: [file], title });
    return true;
  } catch (error) {
    return (error as Error).name === "AbortError";
  }
}
