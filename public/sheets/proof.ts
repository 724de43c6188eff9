import { html, nothing } from "lit-html";
import { until } from "lit-html/directives/until.js";
import { pictureAddress } from "../common/picture-address.ts";
import { PICTURE_FILES } from "../media/choose-file.ts";
import { pictureSource } from "../media/elsewhere.ts";
import { cropPhoto } from "../media/framing.ts";
import { keepPicture } from "../media/keep-picture.ts";
import { PelmaroMedia } from "../media/media-store.ts";
import { addedMark } from "../ui/drawn-sheet.ts";

/** The picture that proves a payment: the photographed slip of a deposit. */

const PROOF = { kind: "proof", name: "pay-proof.jpg", maxBytes: 120_000 };

/** Lets the user frame the picked photo; answers what a payment keeps as its `proofImage`, or null. */
async function takeProof(file: File): Promise<string | null> {
  const framed = await new Promise<string | null>(
    (resolve) =>
      void cropPhoto(file, {
        shape: "rect",
        aspect: 0.75,
        maxSize: 720,
        quality: 0.55,
        title: "تنظیم مدرک پرداخت",
        onDone: resolve,
        onCancel: () => resolve(null),
      }),
  );
  const kept = framed && (await keepPicture(framed, PROOF));
  if (!kept) return framed;
  return "mediaId" in kept ? PelmaroMedia.ref(kept.mediaId) : kept.dataUrl;
}

const addresses = new Map<string, Promise<string>>();

/** The picture behind a `proofImage`, kept in the media store or inline. */
export function proofPicture(proof: string) {
  if (!addresses.has(proof)) {
    addresses.set(proof, pictureSource(proof).then(pictureAddress));
  }
  const address = addresses.get(proof)!.then((found) => found || nothing);
  return html`<img class="proof-picture" alt="مدرک پرداخت" src=${until(address, nothing)}>`;
}

/** What a form holds of its proof. */
export interface ProofState {
  proofImage: string | null;
  /** Photos that are still being prepared. */
  pending: number;
}

/** The proofs that no payment holds yet. */
const taken = new WeakMap<ProofState, string>();

/** The form field that takes a proof: a place to tap, and the picture once there is one. */
export function proofField(label: string, state: ProofState, draw: () => void) {
  const pick = async ({ target }: Event) => {
    const input = target as HTMLInputElement;
    const file = input.files?.[0];
    input.value = "";
    if (!file) return;
    state.pending++;
    try {
      const proof = await takeProof(file);
      if (proof) taken.set(state, (state.proofImage = proof));
    } finally {
      state.pending--;
      draw();
    }
  };
  const { proofImage } = state;
  return html`
    <div class="field">
      <span class="field-label">${label}</span>
      <label class="btn-neutral wide">
        📷 انتخاب / گرفتن عکس
        <input type="file" accept=${PICTURE_FILES} hidden @change=${pick}>
      </label>
      ${proofImage ? proofPicture(proofImage) : ""}
      ${addedMark(proofImage && taken.get(state) === proofImage)}
    </div>`;
}
