/*
 * Draws one message as a bubble with its content, time and sending mark. The content comes from
 * the look that LOOKS has for the message's kind, given the source that fileSource lets through;
 * when a look yields nothing, the text or file name stands in. Nothing is remembered between
 * calls, so a redraw of the room shows whatever the stored message and the unsent list say at that
 * moment.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { ChatKind } from "../../common/chat-content.ts";
import { own } from "../../common/own.ts";
import { mapLink, positionLabel, webMapLink } from "../../common/position.ts";
import { sizeLabel } from "../../common/sizes.ts";
import { PelmaroAPIConfig } from "../../core/social/api-config.ts";
import { kindOf } from "../../core/social/chat-kinds.ts";
import { type ChatMessage, isWithdrawn } from "../../core/social/chat-records.ts";
import { isOwn } from "../../core/social/chat-store.ts";
import { findUnsent } from "../../core/social/chat-unsent.ts";
import { openMediaViewer } from "../../media/media-viewer.ts";
import { written } from "../../ui/written.ts";

/**
 * A time that is missing or unreadable gives an empty label: null becomes "", which makes an
 * invalid Date.
 */
export function timeLabel(iso: string | null): string {
  const time = new Date(iso ?? "");
  if (Number.isNaN(time.getTime())) return "";
  // Both days are taken in the phone's own time zone, so a message changes from hour to date at
  // local midnight.
  const isToday = time.toDateString() === new Date().toDateString();
  return isToday
    ? time.toLocaleTimeString("fa-IR", { hour: "2-digit", minute: "2-digit" })
    : time.toLocaleDateString("fa-IR");
}

/** Minutes and seconds. */
export const lengthLabel = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, "0")}`;

/**
 * The room's long press reads `data-id` to know which message was meant. A withdrawn message shows
 * neither its content nor that it was edited.
 */
export const bubble = (message: ChatMessage) => html`
  <div class="bubble ${isOwn(message) ? "own" : ""} ${isWithdrawn(message) ? "withdrawn" : ""}" data-id=${message.id}>
    ${isWithdrawn(message) ? "🚫 این پیام حذف شد" : body(message)}
    <small>${timeLabel(message.at)}${message.edited && !isWithdrawn(message) ? " (ویرایش شده)" : nothing}${mark(message)}</small>
  </div>`;

/**
 * The sending mark, for the user's own messages only. The clock is decided first, so a withdrawn
 * message can still show that something about it waits; after that it has no mark.
 */
function mark(message: ChatMessage) {
  if (!isOwn(message)) return nothing;
  const waiting = findUnsent(message.id);
  // True once there is a sign that the message has left the phone, by any of the ways recorded, or
  // when it is withdrawn.
  const isOut = message.remoteId || waiting?.copied || waiting?.arrived || isWithdrawn(message);
  // An entry of a kind other than "new" always shows the clock. A "new" one does so only until the
  // message is out: with `copied` set it already gets its tick.
  if (waiting && (waiting.kind !== "new" || !isOut)) return html` · <span title="هنوز ارسال نشده">🕓</span>`;
  if (isWithdrawn(message)) return nothing;
  return message.seen ? html` · <span class="seen">✓✓</span>` : " · ✓";
}

/** A message's file as a source: data of a fitting type, or an address of the configured server. Empty for all else. */
function fileSource(message: ChatMessage): string {
  const { fileData = "" } = message;
  // Takes all that follows "data:", so "data:image/png;base64,AA" yields "image/png;base64,AA" for
  // the kind's pattern to test. No match leaves `mime` undefined, which is different from an empty
  // type.
  const [, mime] = /^data:(.*)/is.exec(fileData) ?? [];
  if (mime !== undefined) return kindOf(message).files?.test(mime) ? fileData : "";
  // Ends in exactly one slash, whether or not the setting had one. Without it an address whose
  // host merely begins with the same letters would pass startsWith.
  const server = `${PelmaroAPIConfig.get().baseUrl.replace(/\/$/, "")}/`;
  return /^https?:/i.test(server) && fileData.startsWith(server) ? fileData : "";
}

/** Without a network, or when the server has given up an old file for newer ones. */
const UNOPENED = html`<small class="unopened" hidden>این فایل باز نشد. اینترنت قطع است یا فایل دیگر روی سرور نیست.</small>`;

/**
 * Finds the note through the bubble around the failed element, so one handler serves pictures,
 * videos and sounds. The note's template has no changing parts, so later redraws don't hide it
 * again.
 */
function sayUnopened({ currentTarget }: Event): void {
  const note = (currentTarget as HTMLElement).closest(".bubble")?.querySelector<HTMLElement>(".unopened");
  if (note) note.hidden = false;
}

/**
 * A falsy result means that there is nothing to show; body then falls back to text.
 */
type Look = (message: ChatMessage, source: string) => TemplateResult | false | "";

/** What there is of a message of each kind; its text where that is missing. */
const LOOKS: Record<ChatKind, Look> = {
  // Leaves the drawing to body's fallback, which shows the text.
  text: () => false,
  sticker: ({ sticker }) => !!sticker && html`<span class="sticker">${sticker}</span>`,
  image({ fileName, text }, source) {
    const show = () => openMediaViewer({ kind: "image", dataUrl: source, name: fileName || "تصویر" });
    return (
      source &&
      html`<button class="picture" type="button" @click=${show}><img src=${source} alt=${fileName || "تصویر"} @error=${sayUnopened}></button>${UNOPENED}${said(text)}`
    );
  },
  video: ({ fileName }, source) =>
    source &&
    html`<video src=${source} controls playsinline preload="metadata" @error=${sayUnopened}></video>${UNOPENED}${fileName ? html`<small><bdi>${written(fileName)}</bdi></small>` : nothing}`,
  voice: ({ duration = 0 }, source) =>
    source &&
    html`<audio src=${source} controls preload="metadata" @error=${sayUnopened}></audio>${UNOPENED}${duration > 0 ? html`<small dir="ltr">${lengthLabel(duration)}</small>` : nothing}`,
  // Tested by type and not by truth, since 0 is a valid latitude and longitude.
  location: ({ lat, lng, locLabel }) =>
    typeof lat === "number" &&
    typeof lng === "number" &&
    html`📍 <bdi dir="ltr">${locLabel || positionLabel({ lat, lng })}</bdi>
      <span class="places"><a href=${mapLink(lat, lng)}>باز کردن در اپ نقشه</a> ·
      <a href=${webMapLink(lat, lng)} target="_blank" rel="noopener noreferrer">گوگلمپ</a></span>`,
  file: ({ fileName, fileSize = 0 }, source) =>
    source &&
    html`📄 <a href=${source} download=${fileName || "file"}><bdi>${written(fileName || "دانلود فایل")}</bdi></a>${
      fileSize > 0 ? html` <small dir="ltr">${sizeLabel(fileSize)}</small>` : nothing
    }`,
};

const FILE_GONE = html`<small>فایل برای آزاد شدن حافظه پاک شد</small>`;

function body(message: ChatMessage) {
  const { type = "text", text, fileName, fileGone } = message;
  // The optional call lets a type without a look fall through to the text. An image whose data was
  // removed has an empty source, so its caption or file name appears, with the note if `fileGone`
  // is set.
  return (
    own(LOOKS, type)?.(message, fileSource(message)) ||
    html`${said(text || fileName)}${fileGone ? FILE_GONE : nothing}`
  );
}

/** Its line breaks are the sender's. */
const said = (text = "") => (text ? html`<bdi class="said">${written(text)}</bdi>` : nothing);
