import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { until } from "lit-html/directives/until.js";
import { isPortfolioVideoMedia, type PostSlide } from "../../core/community/posts.ts";
import { ELSEWHERE } from "../../media/elsewhere.ts";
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

const inlineOf = ({ data, src, url }: PostSlide) => [data, src, url].find(isShowable) ?? nothing;

/** What a video shows whose body is not on this phone. */
function posterOf(slide: PostSlide) {
  const { mediaId } = slide;
  if (!mediaId || inlineOf(slide) !== nothing) return nothing;
  return until(
    pfGetMediaBlob(mediaId).then((found) => (found ? nothing : ELSEWHERE)),
    nothing,
  );
}

function addressOf(slide: PostSlide, isVideo: boolean) {
  const { mediaId } = slide;
  const inline = inlineOf(slide);
  if (!mediaId) return inline;
  // an address that is known already is drawn at once: drawing anew does not blink
  const known = addresses.get(mediaId);
  return (
    known ??
    until(
      pfGetMediaBlob(mediaId).then((found) => found ?? (inline === nothing && !isVideo ? ELSEWHERE : inline)),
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
      ? html`<video src=${addressOf(slide, true)} poster=${posterOf(slide)} data-pf-media-id=${id} preload="metadata" playsinline loop muted
          .muted=${true} ?controls=${controls}></video>`
      : html`<img src=${addressOf(slide, false)} data-pf-media-id=${id} alt="" decoding="async">`,
  )}`;
}
