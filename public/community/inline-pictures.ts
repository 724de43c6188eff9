/*
 * Goes through the stored posts and replaces long data URLs in their slides by references to the
 * media store. Each post is changed only after its pictures have been stored, so a failure leaves
 * the picture where it was.
 */
import { changePost, loadPosts, type PostSlide, slidesOf } from "../core/community/posts.ts";
import { PelmaroMedia } from "../media/media-store.ts";

/** Shorter ones may stay with their post. */
const LONG = 16_000;

/**
 * Slides that already have a mediaId or hold a plain address are left alone. A data URL of 15,999
 * characters stays, one of 16,000 is moved.
 */
const isLong = ({ data, mediaId }: PostSlide): boolean =>
  !mediaId && !!data?.startsWith("data:") && data.length >= LONG;

/** Moves large pictures that posts hold inline into the media store; true when some were. */
export async function moveInlinePictures(): Promise<boolean> {
  let moved = false;
  for (const { id, ...post } of loadPosts()) {
    // Keyed by the picture's own data, so a slide is found again even if its position changed
    // meanwhile.
    const bodies = new Map<PostSlide["data"], PostSlide>();
    for (const slide of slidesOf({ id, ...post }).filter(isLong)) {
      const stored = await store(slide);
      if (stored) bodies.set(slide.data, stored);
    }
    if (!bodies.size) continue;
    // Works on the post as it is now, not on the copy read before the waits. Slides without a
    // match in bodies pass through unchanged. The post's own data and mediaId follow its first
    // slide, and image is cleared.
    const changed = changePost(id, (now) => {
      const media = slidesOf(now).map((slide) => ({ ...slide, ...bodies.get(slide.data) }));
      return { media, data: media[0]?.data, mediaId: media[0]?.mediaId, image: undefined };
    });
    moved ||= !!changed;
  }
  return moved;
}

async function store({ data, name }: PostSlide): Promise<PostSlide | null> {
  try {
    const meta = { kind: "portfolio-migrate", name: name || "img" };
    const { id, mime, size } = await PelmaroMedia.putDataUrl(data!, meta);
    // The empty data overwrites the long text when this is spread over the old slide; without it
    // the picture would be held twice.
    return { mediaId: id, mime, size, data: "" };
  } catch {
    // The slide then stays inline and qualifies again on the next run.
    return null;
  }
}
