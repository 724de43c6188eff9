import { html, nothing, render, type TemplateResult } from "lit-html";
import { pictureAddress } from "../common/picture-address.ts";
import { closeSheet, openSheet } from "../ui/sheets.ts";
import { PICTURE_FILES } from "./choose-file.ts";
import { editRoundPhoto } from "./framing.ts";
import type { RoundPhotoChoice } from "./round-photo.ts";
import { coverScale } from "./transform/placement.ts";

/** The photo of a person in a form: picked, framed under a round guide, shown large, taken away. */
export interface PersonPhotoLook {
  /** Stands in for a missing photo. */
  sign: string;
  caption?: string;
  /** The buttons that pick another photo. */
  pick: readonly string[];
  editor: Omit<RoundPhotoChoice, "done">;
  /** The view that shows it large. */
  full: { id: string; alt: string };
  ids?: Partial<Record<"avatar" | "preview" | "placeholder" | "input" | "pick" | "remove", string>>;
}

/** The editor of a photo that fills the circle as it is opened. */
export const FILLS_CIRCLE: Omit<RoundPhotoChoice, "done" | "id" | "title" | "nameless"> = {
  note: "یک انگشت: جابهجایی · دو انگشت: زوم و چرخش",
  hint: "عکس داخل دایره ذخیره میشود و نسبت تصویر حفظ خواهد شد.",
  round: true,
  scales(photo, stage) {
    const cover = coverScale(photo, stage);
    return { start: cover, min: 0.55 * cover };
  },
};

const READABLE = `${PICTURE_FILES},.tif,.tiff`;

/** The state keeps an inline picture under `key`, "" once it was taken away. `draw` shows a photo that has been framed. */
export function personPhotoField<K extends string>(
  state: Record<K, string | null>,
  key: K,
  { sign, caption, pick, editor, full, ids = {} }: PersonPhotoLook,
  draw: () => void,
): TemplateResult {
  const photo = pictureAddress(state[key]);
  const picked = ({ target }: Event) => {
    const input = target as HTMLInputElement;
    const file = input.files?.[0];
    // emptied at once, so that the same file can be chosen again
    input.value = "";
    const done = (framed: string) => {
      state[key] = framed;
      draw();
    };
    if (file) void editRoundPhoto(file, { ...editor, done });
  };
  const choose = ({ currentTarget }: Event) =>
    (currentTarget as Element).closest(".photo-field")!.querySelector("input")!.click();
  return html`<div class="photo-field">
    <button id=${ids.avatar ?? nothing} class="avatar-area" type="button"
      @click=${() => photo && showFullPhoto(full.id, photo, full.alt)}>
      ${
        photo
          ? html`<img id=${ids.preview ?? nothing} src=${photo} alt="">`
          : html`<span id=${ids.placeholder ?? nothing} class="avatar">${sign}</span>`
      }
      ${caption ? html`<small>${caption}</small>` : nothing}
    </button>
    <div class="photo-buttons">
      ${pick.map(
        (label, i) =>
          html`<button id=${(!i && ids.pick) || nothing} class="btn-neutral" type="button" @click=${choose}>${label}</button>`,
      )}
      <button id=${ids.remove ?? nothing} class="btn-danger" type="button" @click=${() => (state[key] = "")}>🗑 حذف</button>
    </div>
    <input id=${ids.input ?? nothing} type="file" accept=${READABLE} hidden @change=${picked}>
  </div>`;
}

/** Shows a person's photo over the whole screen; a tap beside it closes it. */
export function showFullPhoto(id: string, photo: string, alt: string): void {
  closeSheet(id);
  const layer = document.createElement("div");
  layer.id = id;
  layer.className = "full-photo";
  render(
    html`
      <button class="icon-btn" type="button" aria-label="بستن" @click=${() => closeSheet(layer)}>×</button>
      <img id="${id}Img" src=${photo} alt=${alt}>`,
    layer,
  );
  document.body.append(layer);
  document.body.style.overflow = "hidden";
  openSheet(
    layer,
    () => {
      document.body.style.overflow = "";
      layer.remove();
    },
    { byTap: true },
  );
}
