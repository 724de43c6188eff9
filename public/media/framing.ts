import { onDemand } from "../common/on-demand.ts";
import type { CropOptions } from "./image-crop.ts";
import type { PictureSource } from "./picture.ts";
import type { RoundPhotoChoice } from "./round-photo.ts";

/** The editors in which a photo is framed: bundles of their own, which arrive once a photo is picked. */

const loadCrop = onDemand(() => import("./image-crop.ts"));
const loadRound = onDemand(() => import("./round-photo.ts"));

export async function cropPhoto(source: PictureSource, options: CropOptions): Promise<void> {
  try {
    (await loadCrop()).ImageCrop.open(source, options);
  } catch (error) {
    reportError(error);
    options.onCancel?.();
  }
}

export const editRoundPhoto = async (file: File, choice: RoundPhotoChoice): Promise<void> =>
  (await loadRound()).editRoundPhoto(file, choice);
