/*
 * Lets the user draw a signature and stores it in the invoice settings as a PNG data URL.
 * `openSignPad` makes a new canvas, attaches the pointer handlers and opens the sheet, whose body
 * is that same canvas. The buttons then work on it through the shared `canvas` variable, which
 * must be set before the sheet is drawn.
 */
import { html } from "lit-html";
import { context, whiteCanvas } from "../../media/picture.ts";
import { cancelButton, formSheet } from "../../ui/drawn-sheet.ts";
import { toast } from "../../ui/toast.ts";
import { change } from "./state.ts";

/** A white pad to sign on with a finger. */

const WIDTH = 600;
const HEIGHT = 300;

let canvas: HTMLCanvasElement | undefined;

const pad = formSheet("signPad", () => ({
  title: "امضا را بکشید",
  body: canvas,
  actions: html`
    <button class="btn-primary" type="button" @click=${savePad}>ذخیره</button>
    <button class="btn-neutral" type="button" @click=${clearPad}>پاک کردن</button>
    ${cancelButton()}`,
}));

export function openSignPad(): void {
  // A fresh canvas each time, so strokes from an earlier opening don't come back.
  canvas = whiteCanvas(WIDTH, HEIGHT);
  canvas.id = "signCanvas";
  const pen = context(canvas);
  Object.assign(pen, { strokeStyle: "#111", lineWidth: 2.5, lineCap: "round", lineJoin: "round" });
  follow(canvas, pen);
  pad.open();
}

function follow(canvas: HTMLCanvasElement, pen: CanvasRenderingContext2D): void {
  // Turns a screen position into canvas pixels, as the canvas may be shown smaller than it is.
  // Shown 300 wide with its left edge at 20, a touch at 170 gives (170 - 20) * 600 / 300 = 300,
  // the middle.
  const at = (event: PointerEvent): [number, number] => {
    const { left, top, width, height } = canvas.getBoundingClientRect();
    return [((event.clientX - left) * WIDTH) / width, ((event.clientY - top) * HEIGHT) / height];
  };
  canvas.onpointerdown = (event) => {
    if (!event.isPrimary) return;
    canvas.setPointerCapture(event.pointerId);
    // Without a new path, the next `stroke` would draw the earlier lines again and thicken their
    // edges.
    pen.beginPath();
    pen.moveTo(...at(event));
  };
  canvas.onpointermove = (event) => {
    // Moves count just while the pointer is captured, so a mouse that hovers without a pressed
    // button draws nothing.
    if (!event.isPrimary || !canvas.hasPointerCapture(event.pointerId)) return;
    pen.lineTo(...at(event));
    pen.stroke();
    canvas.dataset.added = "";
  };
}

function clearPad(): void {
  if (!canvas) return;
  // Paints with the fill colour the context already has; `openSignPad` sets stroke properties
  // alone, and a change of `fillStyle` there would show here.
  context(canvas).fillRect(0, 0, WIDTH, HEIGHT);
  delete canvas.dataset.added;
}

function savePad(): void {
  // Saving also turns the signature on. When the store refuses, the sheet stays open and the
  // drawing is kept.
  if (!canvas || !change({ signatureData: canvas.toDataURL("image/png"), showSign: true })) return;
  pad.close();
  toast("امضا ذخیره شد");
}
