import { html, nothing, render } from "lit-html";
import { publishAll } from "../common/publish.ts";
import { closeSheet, openSheet } from "../ui/sheets.ts";
import { written } from "../ui/written.ts";
import { elsewhere, pictureSource } from "./elsewhere.ts";
import { PelmaroMedia } from "./media-store.ts";

/** Shows attachments full screen and draws their thumbnails, in whichever of their many forms records hold them. */

export interface ShownItem {
  /** "image", "video", "audio" or "file"; any other text is shown as a file. */
  kind: string;
  /** The address to show; empty while only the id is known. */
  dataUrl: string;
  name: string;
  mime: string;
  mediaId?: string;
}

const VIEWER = "pelmaroMediaViewer";
/** Stands for a body that is not on this device. */
const BLANK = "about:blank";
const NAMELESS = "پیوست";
const ICONS: Record<string, string> = { video: "🎬", audio: "🎙" };
const ENDINGS: readonly [kind: string, ending: RegExp][] = [
  ["image", /\.(png|jpe?g|gif|webp)(\?.*)?$/i],
  ["video", /\.(mp4|webm|mov)(\?.*)?$/i],
  ["audio", /\.(mp3|wav|ogg|m4a)(\?.*)?$/i],
];

const isAddress = (text: string): boolean => /^(data:|blob:|https?:)/i.test(text);
const typeKind = (type: string): string | undefined =>
  /^(image|video|audio)\//i.exec(type)?.[1]?.toLowerCase();
const dataKind = (address: string) => typeKind(/^data:(.*)/i.exec(address.slice(0, 100))?.[1] ?? "");

export function normalizeMediaItem(item: unknown): ShownItem | null {
  if (typeof item === "string") return isAddress(item) ? fromAddress(item) : null;
  return typeof item === "object" && item !== null ? fromObject(item as Record<string, unknown>) : null;
}

function fromAddress(address: string): ShownItem {
  const ending = address.startsWith("data:") ? undefined : ENDINGS.find(([, end]) => end.test(address))?.[0];
  return { kind: dataKind(address) ?? ending ?? "file", dataUrl: address, name: NAMELESS, mime: "" };
}

function fromObject(item: Record<string, unknown>): ShownItem | null {
  const first = (...fields: string[]) => {
    const field = fields.find((name) => item[name]);
    return field ? String(item[field]) : "";
  };
  const address = first("dataUrl", "url", "src", "proofImage", "image", "data");
  const name = first("name", "fileName", "title") || NAMELESS;
  const mime = first("mime", "mimeType");
  // a picture field may name a stored picture instead of holding one
  const ref = address.startsWith("media:") ? PelmaroMedia.parseId(address) : null;
  if (ref)
    return { kind: pictureKind(first("kind", "type")) || "image", dataUrl: "", name, mime, mediaId: ref };
  if (address) {
    if (!isAddress(address)) return null;
    const kind = pictureKind(first("kind", "type")) || typeKind(mime) || dataKind(address) || "file";
    return { kind, dataUrl: address, name, mime };
  }
  if (!item.mediaId) return null;
  return {
    kind: first("kind") || "video",
    dataUrl: "",
    name: first("name") || NAMELESS,
    mime: first("mime"),
    mediaId: String(item.mediaId),
  };
}

const pictureKind = (kind: string): string => (kind === "photo" || kind === "img" ? "image" : kind);

const shownItems = (items: unknown): ShownItem[] =>
  (Array.isArray(items) ? items : [items]).map(normalizeMediaItem).filter((item) => item !== null);

/** Opens an item, or a list at its first. */
export function openMediaViewer(items: unknown): void {
  const shown = shownItems(items);
  if (shown.length) void show(shown);
  else alert("فایلی برای نمایش نیست");
}

/** Opens a list at a position; what comes before it follows after the last. */
export function openMediaList(items: unknown, start = 0): void {
  const shown = shownItems(items);
  if (!shown.length) return;
  const turned =
    start > 0 && start < shown.length ? [...shown.slice(start), ...shown.slice(0, start)] : shown;
  void show(turned);
}

/** The latest opening counts: a body that takes long must not open over a newer viewer. */
let opening = 0;

async function show(items: readonly ShownItem[]): Promise<void> {
  const turn = ++opening;
  const made: string[] = [];
  const ready = await Promise.all(
    items.map(async (item) => {
      let address = item.dataUrl;
      if (!address) {
        address = (await resolveMediaUrl(item)) ?? BLANK;
        made.push(address);
      }
      return {
        ...item,
        dataUrl: address,
        mime: address.startsWith("blob:") ? await bodyType(address) : item.mime,
      };
    }),
  );
  const release = () => made.forEach(URL.revokeObjectURL);
  if (turn !== opening) return release();
  closeSheet(VIEWER);
  const viewer = document.createElement("div");
  viewer.id = VIEWER;
  document.body.append(viewer);
  document.body.style.overflow = "hidden";
  openSheet(viewer, () => {
    viewer.remove();
    release();
    document.body.style.overflow = "";
  });
  draw(viewer, ready, 0);
}

export function closeMediaViewer(): void {
  opening++;
  closeSheet(VIEWER);
}

function draw(viewer: HTMLElement, items: readonly ShownItem[], position: number): void {
  const item = items[position]!;
  const go = (step: number) => draw(viewer, items, (position + step + items.length) % items.length);
  render(
    html`
      <header>
        <button type="button" class="btn-neutral" @click=${closeMediaViewer}>بستن</button>
        <b><bdi>${written(item.name)}</bdi></b>
        <i></i>
      </header>
      <div class="mv-body">${body(item)}</div>
      ${
        items.length > 1
          ? html`<footer>
              <button type="button" class="btn-neutral" @click=${() => go(-1)}>قبلی</button>
              <span dir="ltr">${position + 1} / ${items.length}</span>
              <button type="button" class="btn-neutral" @click=${() => go(1)}>بعدی</button>
            </footer>`
          : nothing
      }`,
    viewer,
  );
}

function body({ kind, dataUrl, name, mime }: ShownItem) {
  if (dataUrl === BLANK) return elsewhere(kind);
  if (kind === "image") return html`<img src=${dataUrl} alt=${name}>`;
  if (kind === "video") return html`<video src=${dataUrl} controls playsinline></video>`;
  if (kind === "audio") return html`<span class="mv-sign">🎙</span><audio src=${dataUrl} controls></audio>`;
  return html`
    <span class="mv-sign">📎</span>
    <b>${name}</b>
    <a class="btn-primary" href=${dataUrl} download=${name}>دانلود / باز کردن فایل</a>
    ${isPdf(dataUrl, name, mime) ? html`<iframe src=${dataUrl} title=${name}></iframe>` : nothing}`;
}

/** What a body is by its own account; the item that names it may say anything. */
async function bodyType(address: string): Promise<string> {
  const answer = await fetch(address).catch(() => null);
  await answer?.body?.cancel();
  return answer?.headers.get("Content-Type") ?? "";
}

/** Only a document is framed: any other body would run as a page of the application. */
function isPdf(address: string, name: string, mime: string): boolean {
  if (/^data:/i.test(address)) return /^data:application\/pdf[;,]/i.test(address);
  if (address.startsWith("blob:")) return /^application\/pdf\b/i.test(mime);
  return /^https?:/i.test(address) && /\.pdf/i.test(name);
}

/** The address of an item's body, or null; also answered by the promise. */
export async function resolveMediaUrl(
  item: unknown,
  callback?: (address: string | null) => void,
): Promise<string | null> {
  const { dataUrl, url, src, mediaId } = (item ?? {}) as Record<string, string | undefined>;
  const held = dataUrl || url || src || null;
  const address = held ?? (mediaId ? await PelmaroMedia.getObjectURL(mediaId).catch(() => null) : null);
  callback?.(address);
  return address;
}

export interface ThumbOptions {
  size?: number;
  style?: string;
}

const SIGNS: Record<string, string> = { "&": "&amp;", "<": "&lt;", '"': "&quot;", "'": "&#39;" };
const escaped = (text: string): string => text.replace(/[&<"']/g, (sign) => SIGNS[sign]!);

/** Markup of one thumbnail. A picture known only by its id stays empty until `hydrateMediaThumbs`. */
export function mediaThumbHtml(item: unknown, { size = 48, style = "" }: ThumbOptions = {}): string {
  const shown = normalizeMediaItem(item);
  if (!shown) return "";
  const look = `class="mv-thumb" style="width:${Number(size)}px;height:${Number(size)}px;${escaped(style)}"`;
  if (shown.kind !== "image") return `<span ${look}>${ICONS[shown.kind] ?? "📎"}</span>`;
  const source = shown.dataUrl
    ? `src="${escaped(shown.dataUrl)}"`
    : `data-media-ref="${escaped(PelmaroMedia.ref(shown.mediaId!))}"`;
  return `<img ${look} ${source} alt="">`;
}

export function mediaListHtml(items: unknown, options?: ThumbOptions): string {
  const thumbs = shownItems(items).map(
    (item, index) => `<span data-mv-idx="${index}">${mediaThumbHtml(item, options)}</span>`,
  );
  return thumbs.length ? `<div class="mv-list">${thumbs.join("")}</div>` : "";
}

/** Gives the thumbnails of stored pictures their picture, each once; the temporary address goes when it shows. */
export async function hydrateMediaThumbs(root: ParentNode = document): Promise<void> {
  const waiting = [...root.querySelectorAll<HTMLImageElement>("img[data-media-ref]")];
  await Promise.all(
    waiting.map(async (img) => {
      const ref = img.dataset.mediaRef;
      delete img.dataset.mediaRef;
      const address = await pictureSource(ref);
      if (!address) return;
      img.onload = img.onerror = () => URL.revokeObjectURL(address);
      img.src = address;
    }),
  );
}

publishAll({
  openMediaViewer,
  closeMediaViewer,
  openMediaList,
  normalizeMediaItem,
  resolveMediaUrl,
  mediaThumbHtml,
  mediaListHtml,
});
