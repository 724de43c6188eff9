import { html, render } from "lit-html";
import { closeSheet, openSheet } from "../ui/sheets.ts";
import { usablePhoto } from "./heic.ts";
import { type LoadedImage, loadElement, release, type Steps, shrunk } from "./picture.ts";
import { drawSquarePhoto, type TransformEditor, transformEditor } from "./transform/editor.ts";
import type { Size } from "./transform/placement.ts";

/** The photo stands in the person's record, which shares its room with the accounts. */
const AVATAR: Steps = { maxBytes: 40_000, most: 12, factor: 0.8, goodEnough: 0.6, lowestQuality: 0.6 };

/** The full-screen editor in which a person's photo is moved, scaled and turned under a round guide. */
export interface RoundPhotoChoice {
  /** Id of the editor's element. */
  id: string;
  title: string;
  /** Beside the title. */
  note: string;
  /** Under the picture. */
  hint: string;
  /** The file name of a converted photo that came without one. */
  nameless: string;
  scales(picture: Size, stage: Size): { start: number; min: number; max?: number };
  /** Keeps the picture within the guide alone. */
  round?: boolean;
  /** Gets the framed square as a JPEG data URL. Throws when it could not be stored: the editor then stays open. */
  done(photo: string): void;
}

export async function editRoundPhoto(file: File, choice: RoundPhotoChoice): Promise<void> {
  closeSheet(choice.id);
  const root = document.createElement("div");
  root.id = choice.id;
  root.className = "sheet-bg round-photo";
  render(
    html`<div class="round-photo-loading">
      <i class="spinner"></i><b>در حال افزودن تصویر</b><span>تصویر در حال آمادهسازی است…</span>
    </div>`,
    root,
  );
  document.body.append(root);
  openSheet(root, () => root.remove());
  let usable: File;
  try {
    usable = await usablePhoto(file, choice.nameless);
  } catch (error) {
    console.warn("[photo]", error);
    if (!root.isConnected) return;
    closeSheet(root);
    alert("این تصویر قابل آمادهسازی نیست. لطفاً دوباره انتخاب کنید.");
    return;
  }
  if (root.isConnected) await showEditor(root, usable, choice);
}

async function showEditor(root: HTMLElement, file: File, choice: RoundPhotoChoice): Promise<void> {
  let editor: TransformEditor | null = null;
  let loaded: LoadedImage | null = null;
  const confirm = () => {
    try {
      if (!editor) throw new Error("image not ready");
      const guide = choice.round ? stage.querySelector<HTMLElement>(".round-guide") : null;
      const square = drawSquarePhoto(editor, stage, guide);
      choice.done(shrunk(square, square.width, 0.9, AVATAR));
      closeSheet(root);
    } catch (error) {
      console.warn("[photo]", error);
      alert("ذخیره عکس انجام نشد");
    }
  };
  render(
    html`<div class="round-photo-editor">
      <div class="row spread"><b>${choice.title}</b><span>${choice.note}</span></div>
      <div id="cpeStage"></div>
      <p>${choice.hint}</p>
      <div class="row">
        <button type="button" class="btn-primary" @click=${confirm}>ادامه</button>
        <button type="button" class="btn-neutral" @click=${() => closeSheet(root)}>انصراف</button>
      </div>
    </div>`,
    root,
  );
  const stage = root.querySelector<HTMLElement>("#cpeStage")!;
  openSheet(root, () => {
    editor?.stop();
    if (loaded) release(loaded);
    root.remove();
  });
  try {
    loaded = await loadElement(file);
    if (!root.isConnected) return release(loaded);
    const { img } = loaded;
    const guide = document.createElement("i");
    guide.className = "round-guide";
    img.id = "cpeImg";
    stage.append(img, guide);
    const picture = { width: img.naturalWidth, height: img.naturalHeight };
    const { start, min, max } = choice.scales(picture, {
      width: stage.clientWidth,
      height: stage.clientHeight,
    });
    editor = transformEditor({
      stage,
      image: img,
      pivot: "centre",
      start: { x: 0, y: 0, scale: start, rotation: 0 },
      minScale: min,
      maxScale: max,
    });
  } catch (error) {
    console.warn("[photo]", error);
    stage.textContent = "خطا در باز کردن تصویر";
  }
}
