import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { until } from "lit-html/directives/until.js";
import { isPortfolioVideoMedia, type PostSlide } from "../../core/community/posts.ts";
import { PelmaroMedia } from "../../media/media-store.ts";

/** A slide whose body lies in the media store is looked up once a page. */
const addresses = new Map<string, string | null>();

export async function pfGetMediaBlob(mediaId: string): Promise<string | null> {
  const known = addresses.get(mediaId);
  if (known) return known;
  const id = mediaId.replace(/^media:/, "");
  const address = await PelmaroMedia.getObjectURL(id).catch(() => null);
  addresses.set(mediaId, address);
  return address;
}

const isShowable = (address: unknown): address is string =>
  typeof address === "string" && /^(data:(image|video)\/|blob:|https?:)/i.test(address);

function addressOf({ data, src, url, mediaId }: PostSlide) {
  const inline = [data, src, url].find(isShowable) ?? nothing;
  if (!mediaId) return inline;
  // an address that is known already is drawn at once: drawing anew does not blink
  const known = addresses.get(mediaId);
  return (
    known ??
    until(
      pfGetMediaBlob(mediaId).then((found) => found ?? inline),
      inline,
    )
  );
}

/** The picture or video of a slide; a video plays only with controls. */
export function slideMedia(slide: PostSlide, controls = false): TemplateResult {
  const { data, mediaId } = slide;
  const id = mediaId ?? nothing;
  // the element of another picture would show that one until its own is there
  return html`${keyed(
    mediaId || data,
    isPortfolioVideoMedia(slide, data ?? "")
      ? html`<video src=${addressOf(slide)} data-pf-media-id=${id} preload="metadata" playsinline loop muted
          .muted=${true} ?controls=${controls}></video>`
      : html`<img src=${addressOf(slide)} data-pf-media-id=${id} alt="" decoding="async">`,
  )}`;
}
