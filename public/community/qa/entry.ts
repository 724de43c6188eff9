/*
 * Supplies the template pieces that questions and answers share, and keeps no state. The
 * attachment strip is the one piece that lit does not render itself: `ref` hands over the empty
 * box and `drawAttachmentStrip` fills it. The arrow given to `ref` is new at each render, so lit
 * calls it again and the strip is drawn anew; lit also calls it without an element, which the `box
 * &&` check skips.
 */
import { html, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import type { MediaItem } from "../../common/records.ts";
import type { QaAnswer, QaQuestion } from "../../core/community/questions.ts";
import { drawAttachmentStrip } from "../../media/attachments.ts";
import { face } from "../../ui/face.ts";
import { written } from "../../ui/written.ts";

/** What questions and answers look like, wherever they are shown. */

export const authorHtml = (
  { author, authorAvatar, at }: QaQuestion | QaAnswer,
  mark: unknown = "",
): TemplateResult =>
  html`<div class="person">${face(author || "؟", authorAvatar)}<div><b><bdi>${written(author || "کاربر")}</bdi></b> ${mark}<small>${timeOf(at)}</small></div></div>`;

/**
 * An unreadable date gives an empty string, as formatting it would print "Invalid Date". Date and
 * clock follow the device's time zone.
 */
function timeOf(at: string): string {
  const time = new Date(at);
  if (Number.isNaN(time.getTime())) return "";
  const clock = time.toLocaleTimeString("fa-IR", { hour: "2-digit", minute: "2-digit" });
  return `${time.toLocaleDateString("fa-IR")} · ${clock}`;
}

export const statusBadge = ({ status }: QaQuestion): TemplateResult =>
  status === "solved"
    ? html`<span class="badge good">حلشده</span>`
    : html`<span class="badge bad">باز</span>`;

/** The attachments as tiles; a tapped one opens with the others behind it. */
export const mediaBlock = (media: readonly MediaItem[] = []): TemplateResult =>
  html`<div ${ref((box) => box && drawAttachmentStrip(box as HTMLElement, media, { size: 88 }))}></div>`;

/**
 * The ellipsis comes on top of `length`: `cut("abcdef", 4)` gives "abcd…", five characters, while
 * a text of exactly `length` is returned unchanged.
 */
export const cut = (text: string, length: number): string =>
  text.length > length ? `${text.slice(0, length)}…` : text;
