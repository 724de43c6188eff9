import { html, nothing } from "lit-html";
import { mapLink, positionLabel, webMapLink } from "../../common/position.ts";
import { sizeLabel } from "../../common/sizes.ts";
import { PelmaroAPIConfig } from "../../core/social/api-config.ts";
import { type ChatMessage, isWithdrawn } from "../../core/social/chat-records.ts";
import { isOwn } from "../../core/social/chat-store.ts";
import { isUnsent } from "../../core/social/chat-unsent.ts";
import { openMediaViewer } from "../../media/media-viewer.ts";

export function timeLabel(iso: string | null): string {
  const time = new Date(iso ?? "");
  if (Number.isNaN(time.getTime())) return "";
  const isToday = time.toDateString() === new Date().toDateString();
  return isToday
    ? time.toLocaleTimeString("fa-IR", { hour: "2-digit", minute: "2-digit" })
    : time.toLocaleDateString("fa-IR");
}

/** Minutes and seconds. */
export const lengthLabel = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, "0")}`;

export const bubble = (message: ChatMessage) => html`
  <div class="bubble ${isOwn(message) ? "own" : ""} ${isWithdrawn(message) ? "withdrawn" : ""}" data-id=${message.id}>
    ${isWithdrawn(message) ? "🚫 این پیام حذف شد" : body(message)}
    <small>${timeLabel(message.at)}${message.edited && !isWithdrawn(message) ? " (ویرایش شده)" : nothing}${mark(message)}</small>
  </div>`;

function mark(message: ChatMessage) {
  if (!isOwn(message) || isWithdrawn(message)) return nothing;
  if (!message.remoteId && isUnsent(message.id)) return html` · <span title="هنوز ارسال نشده">🕓</span>`;
  return message.seen ? html` · <span class="seen">✓✓</span>` : " · ✓";
}

const FITTING: Record<string, RegExp> = {
  image: /^data:image\//i,
  video: /^data:video\//i,
  voice: /^data:(audio|video)\//i,
  file: /^data:/i,
};

/** A message's file as a source: data of a fitting kind, or an address of the configured server. Empty for all else. */
function fileSource({ type = "text", fileData = "" }: ChatMessage): string {
  if (FITTING[type]?.test(fileData)) return fileData;
  const server = `${PelmaroAPIConfig.get().baseUrl.replace(/\/$/, "")}/`;
  return /^https?:/i.test(server) && fileData.startsWith(server) ? fileData : "";
}

function body(message: ChatMessage) {
  const { type, text, sticker, fileName, fileSize = 0, duration = 0, lat, lng, locLabel } = message;
  const source = fileSource(message);
  if (type === "sticker" && sticker) return html`<span class="sticker">${sticker}</span>`;
  if (type === "image" && source) {
    const show = () => openMediaViewer({ kind: "image", dataUrl: source, name: fileName || "تصویر" });
    return html`<button class="picture" type="button" @click=${show}><img src=${source} alt=${fileName || "تصویر"}></button>${said(text)}`;
  }
  if (type === "video" && source) {
    return html`<video src=${source} controls playsinline preload="metadata"></video>${fileName ? html`<small><bdi>${fileName}</bdi></small>` : nothing}`;
  }
  if (type === "voice" && source) {
    return html`<audio src=${source} controls preload="metadata"></audio>${duration > 0 ? html`<small dir="ltr">${lengthLabel(duration)}</small>` : nothing}`;
  }
  if (type === "location" && typeof lat === "number" && typeof lng === "number") {
    return html`📍 <bdi dir="ltr">${locLabel || positionLabel({ lat, lng })}</bdi>
      <span class="places"><a href=${mapLink(lat, lng)}>باز کردن در اپ نقشه</a> ·
      <a href=${webMapLink(lat, lng)} target="_blank" rel="noopener noreferrer">گوگلمپ</a></span>`;
  }
  if (type === "file" && source) {
    return html`📄 <a href=${source} download=${fileName || "file"}><bdi>${fileName || "دانلود فایل"}</bdi></a>${
      fileSize > 0 ? html` <small dir="ltr">${sizeLabel(fileSize)}</small>` : nothing
    }`;
  }
  return said(text || fileName);
}

/** Its line breaks are the sender's. */
const said = (text = "") => (text ? html`<bdi class="said">${text}</bdi>` : nothing);
