/*
 * Draws the two cards for the seller's signature and stamp and stores what is set in them. One
 * table describes both kinds by the names of their settings, so the same functions serve either. A
 * picture is chosen, scaled down and kept as a PNG data URL inside the settings; the preview takes
 * its size and turn from sellerMarks, the source that the printed invoice uses too. Which
 * adjustment panels are open is remembered only in this module, not in the settings.
 */
import { html, type TemplateResult } from "lit-html";
import type { InvoiceSettings } from "../../core/invoices/settings.ts";
import { chooseFile, PICTURE_FILES } from "../../media/choose-file.ts";
import { context, loadElement, release } from "../../media/picture.ts";
import { typedIn } from "../../ui/dom.ts";
import { sellerMarks } from "../print/facts.ts";
import { switched } from "./sections.ts";
import { openSignPad } from "./sign-pad.ts";
import { change, current, redraw } from "./state.ts";

/** The seller's signature and stamp: from a picture, or drawn on the pad; as large and turned as they print. */

interface Kind {
  /**
   * Besides naming the kind, this is the stem of the element ids, such as `signPreview` and
   * `stampSizeVal`, and it decides which card offers the drawing pad.
   */
  name: "sign" | "stamp";
  label: string;
  id: string;
  show: "showSign" | "showStamp";
  data: "signatureData" | "stampData";
  size: "signatureSize" | "stampSize";
  turn: "signatureRot" | "stampRot";
  /** Pixels of the stored picture. */
  widest: number;
}

const KINDS: Kind[] = [
  {
    name: "sign",
    label: "امضای فروشنده",
    id: "Sign",
    show: "showSign",
    data: "signatureData",
    size: "signatureSize",
    turn: "signatureRot",
    widest: 400,
  },
  {
    name: "stamp",
    label: "مهر فروشنده",
    id: "Stamp",
    show: "showStamp",
    data: "stampData",
    size: "stampSize",
    turn: "stampRot",
    widest: 320,
  },
];

/** Those whose size and turn are being set. */
const adjusted = new Set<Kind>();

export const marks = (): TemplateResult[] =>
  KINDS.map(
    (kind) => html`<section class="card">${switched(kind.id, kind.label, kind.show, panel(kind))}</section>`,
  );

function panel(kind: Kind): TemplateResult {
  const settings = current();
  const mark = markOf(kind, settings);
  // Removes the picture alone; its size, its turn and the switch keep their values for the next
  // one.
  const clear = () => change({ [kind.data]: "" });
  return html`
    ${
      mark &&
      html`<div id="${kind.name}Preview" class="mark-preview">
      <img id="${kind.name}Img" alt=${mark.alt} src=${mark.source}
        style="height:${mark.height}px;max-width:${Math.round(mark.height * 2.8)}px;transform:rotate(${mark.turn}deg)">
    </div>`
    }
    <div class="buttons">
      <button class="btn-neutral" type="button" @click=${() => pickPicture(kind)}>انتخاب تصویر</button>
      ${kind.name === "sign" ? html`<button class="btn-neutral" type="button" @click=${openSignPad}>کشیدن امضا</button>` : ""}
      ${mark && html`<button class="btn-danger" type="button" @click=${clear}>پاک کردن</button>`}
    </div>
    ${mark && adjustment(kind, mark)}`;
}

/** As it prints, whether it is switched on or not. */
function markOf(kind: Kind, settings: InvoiceSettings) {
  // Exactly one of the two is switched on in this copy, so the first mark found belongs to this
  // kind, and it shows even while its switch is off. Without a picture the answer is an empty
  // string, which the `&&` parts of the panel render as nothing.
  const alone = { ...settings, showSign: kind.name === "sign", showStamp: kind.name === "stamp" };
  return sellerMarks(alone)[0] ?? "";
}

function adjustment(kind: Kind, { height, turn }: { height: number; turn: number }): TemplateResult {
  const open = adjusted.has(kind);
  const toggle = () => {
    // delete() tells whether the kind was in the set, so one line both closes an open panel and
    // opens a closed one. No setting changes here, which is why redraw() is called by hand.
    if (!adjusted.delete(kind)) adjusted.add(kind);
    redraw();
  };
  // Brings any angle into 0 to 359, the range of the slider. The remainder of a negative number is
  // negative in JavaScript, hence the added 360: from 0, a step of −15 gives 345, and from 350, a
  // step of +15 gives 5.
  const turnTo = (degrees: number, moving = false) =>
    change({ [kind.turn]: ((degrees % 360) + 360) % 360 }, moving);
  const slider = (
    part: "Size" | "Rot",
    label: string,
    value: number,
    most: number,
    sign: string,
    set: (value: number, moving: boolean) => void,
  ) => {
    // A range input sends `input` while it is dragged and `change` when it is let go, so `moving`
    // is true during the drag and false for the final value.
    const put = (event: Event) => set(Number(typedIn(event)), event.type === "input");
    return html`<label class="field">
      <span class="row spread"><span class="field-label">${label}</span><span id="${kind.name}${part}Val">${value}${sign}</span></span>
      <input id="${kind.name}${part}" type="range" min=${part === "Size" ? 24 : 0} max=${most} .value=${String(value)} @input=${put} @change=${put}>
    </label>`;
  };
  return html`
    <button id="${kind.name}AdvToggle" class="text-btn" type="button" aria-expanded=${open} @click=${toggle}>
      ${open ? "▴ بستن تنظیم سایز و چرخش" : "▾ تنظیم سایز و چرخش"}
    </button>
    <div id="${kind.name}AdvPanel" ?hidden=${!open}>
      ${slider("Size", "اندازه", height, 120, "", (size, moving) => change({ [kind.size]: size }, moving))}
      ${slider("Rot", "چرخش", turn, 359, "°", turnTo)}
      <div class="buttons">
        <button class="btn-neutral" type="button" @click=${() => turnTo(turn - 15)}>↺ ۱۵°</button>
        <button class="btn-neutral" type="button" @click=${() => turnTo(turn + 15)}>↻ ۱۵°</button>
      </div>
    </div>`;
}

async function pickPicture(kind: Kind): Promise<void> {
  const file = await chooseFile({ accept: PICTURE_FILES });
  // A picture that can't be read becomes null, which sets it apart from a closed file dialog: the
  // first brings the alert, the second passes without a word.
  const picture = file && (await asPng(file, kind.widest).catch(() => null));
  // The picture and its switch change together, so a newly chosen mark is switched on at once.
  if (picture) change({ [kind.data]: picture, [kind.show]: true });
  else if (file) alert("این تصویر باز نشد");
}

/** The picture with what it leaves open, so that a stamp lies on the paper without a box around it. */
async function asPng(file: File, widest: number): Promise<string> {
  const loaded = await loadElement(file);
  try {
    const { naturalWidth, naturalHeight } = loaded.img;
    // Scales down only. With `widest` at 400, a picture of 1600 × 800 gets 0.25 and becomes 400 ×
    // 200, while one 300 wide keeps its size.
    const scale = Math.min(1, widest / naturalWidth);
    const canvas = document.createElement("canvas");
    canvas.width = Math.round(naturalWidth * scale);
    canvas.height = Math.round(naturalHeight * scale);
    context(canvas).drawImage(loaded.img, 0, 0, canvas.width, canvas.height);
    // PNG keeps transparency, which JPEG would fill in.
    return canvas.toDataURL("image/png");
  } finally {
    // Runs when the drawing fails as well, so the loaded picture is given back in either case.
    release(loaded);
  }
}
