import { html, nothing, render, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { ref } from "lit-html/directives/ref.js";
import { unsafeHTML } from "lit-html/directives/unsafe-html.js";
import type { Gathered, MediaItem } from "../common/records.ts";
import { addedMark } from "../ui/drawn-sheet.ts";
import { orBack } from "../ui/sheets.ts";
import { written } from "../ui/written.ts";
import { hydrateMediaThumbs, mediaThumbHtml, openMediaList, openMediaViewer } from "./media-viewer.ts";

export interface AttachmentChoice {
  /** The thumbnails' side, in CSS pixels. */
  size?: number;
  /** Shown while there are none. */
  empty?: string;
  /** Gives each row its "حذف"; the caller drops the item and draws again. */
  remove?(index: number): void;
  /** The viewer opens on the tapped item with the others behind it, instead of on that item alone. */
  together?: boolean;
  /** A line below the name. */
  note?(item: MediaItem): string;
}

const open = (items: readonly MediaItem[], index: number, together?: boolean) =>
  together ? openMediaList(items, index) : openMediaViewer(items[index]);

// a thumbnail gets its picture later, outside the template: another item must not take over the element
const thumb = (item: MediaItem, size: number) =>
  keyed(item.mediaId ?? item.dataUrl, html`${unsafeHTML(mediaThumbHtml(item, { size }))}`);

/** Draws attachments as rows: thumbnail, name, and a way to remove each. The element must be left to this function. */
export function drawAttachments(
  element: HTMLElement,
  items: readonly MediaItem[] = [],
  { size = 56, empty, remove, together, note }: AttachmentChoice = {},
): void {
  const row = (item: MediaItem, index: number) => html`
    <div class="row attachment">
      <button type="button" class="attachment-open" @click=${() => open(items, index, together)}>
        ${thumb(item, size)}
        <span><bdi>${written(item.name || `پیوست ${index + 1}`)}</bdi>${note ? html`<small><bdi>${written(note(item))}</bdi></small>` : nothing}</span>
      </button>
      ${remove ? html`<button type="button" class="btn-danger" @click=${() => remove(index)}>حذف</button>` : nothing}
    </div>`;
  const none = empty ? html`<p class="muted">${empty}</p>` : nothing;
  render(items.length ? items.map(row) : none, element);
  void hydrateMediaThumbs(element);
}

/** Draws attachments as a strip of thumbnails that open the viewer; nothing when there are none. */
export function drawAttachmentStrip(
  element: HTMLElement,
  items: readonly MediaItem[] = [],
  { size = 72 }: Pick<AttachmentChoice, "size"> = {},
): void {
  const tile = (item: MediaItem, index: number) => html`
    <button type="button" class="attachment-tile" aria-label=${item.name || item.kind}
      @click=${() => open(items, index, true)}>${thumb(item, size)}</button>`;
  render(items.length ? html`<div class="mv-list">${items.map(tile)}</div>` : nothing, element);
  void hydrateMediaThumbs(element);
}

/** The attachments without one of them. The store may have been read anew since that was shown. */
export function withoutItem(items: readonly MediaItem[], item: MediaItem): MediaItem[] {
  const known = JSON.stringify(item);
  const position = items.findIndex((one) => one === item || JSON.stringify(one) === known);
  return items.filter((_, i) => i !== position);
}

/** Takes one in; null when there is none to add. */
export type Take = () => Promise<MediaItem | null>;

/** Which form has taken in an attachment that no record holds yet. */
const addedTo = new WeakMap<MediaItem, Gathered>();

/** Counts one more as on its way until it is there, or back ends it: the form's `saveButton` waits for it. */
export async function gather(gathered: Gathered, take: Take, redraw: () => void): Promise<void> {
  gathered.pending++;
  redraw();
  try {
    const item = await orBack(take);
    if (item) {
      gathered.media.push(item);
      addedTo.set(item, gathered);
    }
  } finally {
    gathered.pending--;
    redraw();
  }
}

/** A form's attachments: a button for each way to add one, and a row for each there is. */
export function attachmentsField(
  gathered: Gathered,
  ways: Readonly<Record<string, Take>>,
  redraw: () => void,
  choice: AttachmentChoice = {},
): TemplateResult {
  const { media } = gathered;
  const remove = (position: number) => {
    media.splice(position, 1);
    redraw();
  };
  return html`
    <div class="buttons">
      ${Object.entries(ways).map(
        ([label, take]) =>
          html`<button class="btn-neutral" type="button" @click=${() => gather(gathered, take, redraw)}>${label}</button>`,
      )}
    </div>
    ${gathered.pending ? html`<p class="muted" role="status">در حال افزودن…</p>` : nothing}
    ${addedMark(media.some((item) => addedTo.get(item) === gathered))}
    <div ${ref((rows) => rows && drawAttachments(rows as HTMLElement, media, { ...choice, remove }))}></div>`;
}

/** Attachments' sizes as rows show them; nothing for an unknown size. */
export const sizeText = ({ size }: MediaItem): string =>
  size ? `${Math.max(1, Math.round(size / 1024))} KB` : "";
