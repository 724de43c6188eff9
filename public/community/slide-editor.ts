/*
 * Shows the slides of a post one at a time and writes the framing of each photo back into its
 * `PendingSlide`. `renderEditor` draws a waiting note, then loads the video or photo; since the
 * user may move on during that time, the result is drawn only if `isOnShow` still holds. Moving on
 * and closing both call `saveCurrentCrop` before `leaveStage`, because saving reads `shown`, which
 * `leaveStage` clears.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { release } from "../media/picture.ts";
import { type TransformEditor, transformEditor } from "../media/transform/editor.ts";
import type { Placement, Size } from "../media/transform/placement.ts";
import { pfGetMediaBlob } from "../sheets/posts/slide-media.ts";
import { closeSheet, openSheet } from "../ui/sheets.ts";
import { fitted, frame, loadPhoto, type PendingSlide } from "./slides.ts";

/** The full screen on which the user goes through the slides of a post and frames its photos. */

const ROOT = "slideEditor";
/**
 * A multiple of the fitting scale, not a scale in itself: a photo that fits at 0.2 can be enlarged
 * up to 1.
 */
const MOST_ZOOM = 5;

let slides: readonly PendingSlide[] = [];
let edIndex = 0;
let changed = () => {};
/** The photo on the stage; none while it loads, and for a video. */
let shown: {
  slide: PendingSlide;
  img: HTMLImageElement;
  editor: TransformEditor;
  /**
   * Where the photo stood when its editor began; `saveCurrentCrop` compares against it to see
   * whether the photo was moved.
   */
  start: Placement;
  stage: Size;
} | null = null;
/**
 * Ends the editor of the photo on the stage and releases the photo. It then resets itself, so a
 * second call does nothing.
 */
let leaveStage = () => {};

/** `told` hears of each photo that is framed anew. */
export function openSlideEditor(all: readonly PendingSlide[], start: number, told: () => void): void {
  if (!all.length) return;
  slides = all;
  // Keeps the index within the list: with three slides, 7 becomes 2 and -1 becomes 0.
  edIndex = Math.max(0, Math.min(start, all.length - 1));
  changed = told;
  const root = document.createElement("div");
  root.id = ROOT;
  document.body.append(root);
  openSheet(root, () => {
    // Not awaited, yet the order matters: saving runs as far as drawing the photo on a canvas
    // before it first waits, so `leaveStage` can release the photo straight after.
    void saveCurrentCrop();
    leaveStage();
    root.remove();
  });
  renderEditor();
}

function renderEditor(): void {
  const root = document.getElementById(ROOT)!;
  const slide = slides[edIndex]!;
  leaveStage();
  draw(root, loading(mediaLoadingText(slide)));
  if (slide.type === "video") void showVideo(root, slide);
  else void showPhoto(root, slide);
}

const isOnShow = (slide: PendingSlide) => slides[edIndex] === slide && !!document.getElementById(ROOT);

const mediaLoadingText = ({ type }: PendingSlide): string =>
  `در حال افزودن ${type === "video" ? "ویدیو" : "تصویر"} ${edIndex + 1} از ${slides.length}`;

const loading = (title: string) =>
  html`<div class="editor-note" role="status"><i class="spinner"></i><b>${title}</b>
    <small>لطفاً منتظر بمانید؛ برنامه در حال آمادهسازی فایل است.</small></div>`;

function draw(root: HTMLElement, content: TemplateResult | HTMLElement): void {
  const isPhoto = slides[edIndex]!.type === "image";
  render(
    html`
      <header><b id="edTitle">${isPhoto ? "ویرایش اسلاید" : "ویدیو"}</b><span id="edPos" dir="ltr">${edIndex + 1}/${slides.length}</span></header>
      <div id="edStage">${content}</div>
      ${isPhoto ? html`<p>با یک انگشت عکس را جابهجا کن — با دو انگشت همزمان بزرگ/کوچک و بچرخان</p>` : nothing}
      <div class="row">
        <button id="edPrev" class="btn-neutral" type="button" @click=${() => go(-1)}>قبلی</button>
        <button id="edNext" class="btn-neutral" type="button" @click=${() => go(1)}>بعدی</button>
        <button id="edDone" class="btn-primary" type="button" @click=${() => closeSheet(root)}>ادامه</button>
      </div>`,
    root,
  );
}

function go(step: 1 | -1): void {
  // There is no slide at -1 or past the end, so the buttons do nothing at either end.
  if (!slides[edIndex + step]) return;
  void saveCurrentCrop();
  edIndex += step;
  renderEditor();
}

async function showVideo(root: HTMLElement, slide: PendingSlide): Promise<void> {
  const { mediaId, data } = slide.stored ?? {};
  // An address already on the slide wins; otherwise the stored media is looked up by its id, and
  // `data` is the last resort.
  const address = slide.address ?? ((mediaId && (await pfGetMediaBlob(mediaId))) || data);
  if (!isOnShow(slide)) return;
  draw(
    root,
    html`<video id="edVideo" src=${address || nothing} controls playsinline preload="auto"></video>`,
  );
}

async function showPhoto(root: HTMLElement, slide: PendingSlide): Promise<void> {
  const loaded = await loadPhoto(slide).catch((error) => {
    console.warn("slide", error);
    return null;
  });
  if (!isOnShow(slide)) {
    // No `leaveStage` will ever know of this photo, so it has to be released here.
    if (loaded) release(loaded);
    return;
  }
  if (!loaded) return draw(root, UNREADABLE);
  const { img } = loaded;
  img.id = "edImg";
  draw(root, img);
  const stage = root.querySelector<HTMLElement>("#edStage")!;
  // Measured after the photo is drawn into the stage. A stage that reports 0 counts as 360, since
  // `frame` divides by the width.
  const size = { width: stage.clientWidth || 360, height: stage.clientHeight || 360 };
  const fit = fitted(img, size);
  // An earlier framing may be too small for this stage: a scale of 0.3 where the photo fits at 0.4
  // starts at 0.4. As the raised value becomes `start`, it does not count as a move by the user.
  const start = slide.edit ? { ...slide.edit, scale: Math.max(slide.edit.scale, fit.scale) } : fit;
  const editor = transformEditor({
    stage,
    image: img,
    pivot: "centre",
    start,
    minScale: fit.scale,
    maxScale: MOST_ZOOM * fit.scale,
  });
  shown = { slide, img, editor, start, stage: size };
  leaveStage = () => {
    editor.stop();
    release(loaded);
    shown = null;
    leaveStage = () => {};
  };
}

const UNREADABLE = html`<div class="editor-note" role="status"><b>تصویر قابل نمایش نیست</b>
  <small>این فایل احتمالاً فرمت پشتیبانینشده یا خراب دارد. فایلهای دیگر صف متوقف نمیشوند.</small></div>`;

/** Frames the photo on show. One that the post has already, and that was not moved, stays as it is. */
async function saveCurrentCrop(): Promise<void> {
  if (!shown) return;
  const { slide, img, editor, start, stage } = shown;
  const { placement } = editor;
  const isMoved = (Object.keys(start) as (keyof Placement)[]).some((part) => placement[part] !== start[part]);
  // A newly picked photo has neither `edit` nor `stored`, so it is framed even when the user
  // leaves it where it was.
  if (!isMoved && (slide.edit || slide.stored)) return;
  // Set before the picture is encoded, so the placement is kept even when encoding fails;
  // `changed` is called in that case too.
  slide.edit = placement;
  await frame(slide, img, placement, stage).catch((error) => console.warn("slide", error));
  changed();
}
