import type { PostSlide } from "../core/community/posts.ts";
import { usablePhoto } from "../media/heic.ts";
import { PelmaroMedia } from "../media/media-store.ts";
import { type LoadedImage, loadElement, release } from "../media/picture.ts";
import { drawPlaced } from "../media/transform/editor.ts";
import { between, fitScale, type Placement, type Size } from "../media/transform/placement.ts";

/** The slides of a post that is being composed. Nothing is stored before the post is. */

export interface PendingSlide {
  type: "image" | "video";
  name: string;
  mime: string;
  /** The photo or video as it was picked; none on a slide that the post has already. */
  file?: File;
  /** The slide as the post has it. It stays so until the photo is framed anew. */
  stored?: PostSlide;
  /** How the user has framed the photo; none until he has seen it. */
  edit?: Placement;
  /** The photo as it is framed; it may still be on its way. */
  picture?: Promise<Blob>;
  /** An address of what the slide shows now. */
  address?: string;
  failed?: boolean;
}

const VIDEO_NAME = /\.(mp4|mov|webm|mkv|3gp|avi|m4v)$/i;

export function pickedSlide(file: File): PendingSlide {
  const isVideo = /^(video\/|application\/mp4)/i.test(file.type) || VIDEO_NAME.test(file.name);
  const type = isVideo ? "video" : "image";
  const slide: PendingSlide = {
    type,
    name: file.name || type,
    mime: file.type || (isVideo ? "video/mp4" : "image/jpeg"),
    file,
  };
  if (isVideo) showAs(slide, file);
  return slide;
}

export const storedSlide = (stored: PostSlide): PendingSlide => ({
  type: stored.type === "video" ? "video" : "image",
  name: stored.name ?? "",
  mime: stored.mime ?? "",
  stored,
});

function showAs(slide: PendingSlide, body: Blob): void {
  forget(slide);
  slide.address = URL.createObjectURL(body);
}

export function forget({ address }: PendingSlide): void {
  if (address) URL.revokeObjectURL(address);
}

/** HEIC photos are converted once. */
const photos = new WeakMap<PendingSlide, Promise<Blob>>();

/** The photo that the slide is framed from. */
export async function loadPhoto(slide: PendingSlide): Promise<LoadedImage> {
  let photo = photos.get(slide);
  if (!photo) {
    photo = slide.file ? usablePhoto(slide.file, "image.jpg") : storedPhoto(slide.stored!);
    photos.set(slide, photo);
    // another attempt may go better
    photo.catch(() => photos.delete(slide));
  }
  return loadElement(await photo);
}

async function storedPhoto({ mediaId, data }: PostSlide): Promise<Blob> {
  const stored = mediaId && (await PelmaroMedia.get(mediaId))?.blob;
  if (stored) return stored;
  // read whole: a picture from another address could be shown, but not drawn
  const answer = await fetch(data || "about:blank");
  if (!answer.ok) throw new Error("missing image source");
  return answer.blob();
}

/** The whole photo in the middle of the stage. */
export const fitted = (img: HTMLImageElement, stage: Size): Placement => ({
  x: 0,
  y: 0,
  scale: fitScale({ width: img.naturalWidth, height: img.naturalHeight }, stage),
  rotation: 0,
});

/** Draws the photo as it stands on the stage, twice as fine. */
export async function frame(
  slide: PendingSlide,
  img: HTMLImageElement,
  placement: Placement,
  stage: Size,
): Promise<void> {
  const width = between(320, Math.round(2 * stage.width), 1600);
  const height = Math.round((width * stage.height) / stage.width);
  const canvas = drawPlaced(img, placement, "centre", stage, { width, height });
  const picture = new Promise<Blob>((resolve, reject) =>
    canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error("encode"))), "image/jpeg", 0.88),
  );
  slide.picture = picture;
  const body = await picture;
  // framed once more meanwhile
  if (slide.picture === picture) showAs(slide, body);
}

/** What a photo is framed on that the user has not looked at. */
const UNSEEN: Size = { width: 360, height: 360 };

/** Frames a photo as the editor would first show it, unless that is done. */
export async function preparePendingMedia(slide: PendingSlide): Promise<void> {
  if (slide.type === "video" || slide.stored || slide.picture) return;
  slide.failed = false;
  try {
    const loaded = await loadPhoto(slide);
    // the user may have framed it meanwhile
    if (!slide.picture) await frame(slide, loaded.img, fitted(loaded.img, UNSEEN), UNSEEN);
    release(loaded);
  } catch (error) {
    console.warn("slide", error);
    slide.failed = true;
  }
}

/** Puts the bodies of new slides into the media store: all, or none when it refuses one. */
export async function persistAllPendingMedia(slides: readonly PendingSlide[]): Promise<PostSlide[]> {
  const stored: PostSlide[] = [];
  try {
    for (const slide of slides) stored.push(await persist(slide));
    return stored;
  } catch (error) {
    await dropBodies(stored, slides);
    throw error;
  }
}

async function persist({ type, file, picture, stored, name }: PendingSlide): Promise<PostSlide> {
  if (stored && !picture) return stored;
  const photoName = name.replace(/\.hei[cf]$/i, ".jpg") || "edited-image.jpg";
  const { id, mime, size } = picture
    ? await PelmaroMedia.put(await picture, { kind: "portfolio-edited", name: photoName })
    : await PelmaroMedia.putFile(file!, { kind: "portfolio-video", name: name || "video.mp4" });
  return { type, mediaId: id, name, mime, size, data: "" };
}

/** Takes back what was stored for a post that did not come about. */
export async function dropBodies(
  stored: readonly PostSlide[],
  slides: readonly PendingSlide[],
): Promise<void> {
  const before = new Set(slides.map((slide) => slide.stored?.mediaId));
  for (const { mediaId } of stored) {
    if (mediaId && !before.has(mediaId)) await PelmaroMedia.remove(mediaId).catch(() => {});
  }
}
