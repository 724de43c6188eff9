import { html, nothing } from "lit-html";
import { until } from "lit-html/directives/until.js";
import { pictureAddress } from "../common/picture-address.ts";
import { PICTURE_FILES } from "../media/choose-file.ts";
import { ImageCrop } from "../media/image-crop.ts";
import { compressImageToLimit } from "../media/img-utils.ts";
import { PelmaroMedia } from "../media/media-store.ts";

/** The picture that proves a payment: the photographed slip of a deposit. */

const PROOF_BYTES = 120_000;

/** Lets the user frame the picked photo; answers what a payment keeps as its `proofImage`, or null. */
async function takeProof(file: File): Promise<string | null> {
  const framed = await new Promise<string | null>((resolve) =>
    ImageCrop.open(file, {
      shape: "rect",
      aspect: 0.75,
      maxSize: 720,
      quality: 0.55,
      title: "تنظیم مدرک پرداخت",
      onDone: resolve,
      onCancel: () => resolve(null),
    }),
  );
  if (!framed) return null;
  const picture = (await compressImageToLimit(framed, undefined, PROOF_BYTES)) ?? framed;
  try {
    const description = { kind: "proof", name: "pay-proof.jpg", mime: "image/jpeg" };
    return PelmaroMedia.ref((await PelmaroMedia.putDataUrl(picture, description)).id);
  } catch (error) {
    console.warn("payment proof", error);
    return picture;
  }
}

const addresses = new Map<string, Promise<string>>();

/** The picture behind a `proofImage`, kept in the media store or inline. */
export function proofPicture(proof: string) {
  if (!addresses.has(proof)) {
    const found = PelmaroMedia.resolveSrc(proof).catch(() => null);
    addresses.set(proof, found.then(pictureAddress));
  }
  const address = addresses.get(proof)!.then((found) => found || nothing);
  return html`<img class="proof-picture" alt="مدرک پرداخت" src=${until(address, nothing)}>`;
}

/** The form field that takes a proof: a place to tap, and the picture once there is one. */
export function proofField(label: string, proof: string | null, changed: (proof: string) => void) {
  const pick = async (event: Event) => {
    const input = event.target as HTMLInputElement;
    const file = input.files?.[0];
    input.value = "";
    const taken = file && (await takeProof(file));
    if (taken) changed(taken);
  };
  return html`
    <div class="field">
      <span class="field-label">${label}</span>
      <label class="btn-neutral wide">
        📷 انتخاب / گرفتن عکس
        <input type="file" accept=${PICTURE_FILES} hidden @change=${pick}>
      </label>
      ${proof ? proofPicture(proof) : ""}
    </div>`;
}
