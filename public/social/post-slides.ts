import { html, nothing, type TemplateResult } from "lit-html";
import { until } from "lit-html/directives/until.js";
import type { PostSlide } from "../core/community/posts.ts";
import { PelmaroMedia } from "../media/media-store.ts";

/** A slide whose body lies in the media store is fetched once a page. */
const stored = new Map<string, Promise<string | null>>();

const isShowable = (address: unknown): address is string =>
  typeof address === "string" && /^(data:(image|video)\/|blob:|https?:)/i.test(address);

function addressOf({ data, src, url, mediaId }: PostSlide): unknown {
  const inline = [data, src, url].find(isShowable);
  if (!mediaId) return inline ?? nothing;
  let address = stored.get(mediaId);
  if (!address) {
    address = PelmaroMedia.resolveSrc(`media:${mediaId.replace(/^media:/, "")}`).catch(() => null);
    stored.set(mediaId, address);
  }
  const shown = address.then((found) => found ?? inline ?? nothing);
  return inline ? until(shown, inline) : until(shown, nothing);
}

/** The picture or video of a slide; a video plays only with controls. */
export const slideMedia = (slide: PostSlide, controls = false): TemplateResult =>
  slide.type === "video"
    ? html`<video src=${addressOf(slide)} preload="metadata" playsinline ?controls=${controls} .muted=${!controls}></video>`
    : html`<img src=${addressOf(slide)} alt="" loading="lazy" decoding="async">`;
