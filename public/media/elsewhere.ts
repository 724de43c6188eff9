import { html, type TemplateResult } from "lit-html";
import { PelmaroMedia } from "./media-store.ts";

/**
 * Records travel between phones, and the bodies in the media store do not. What lies on another phone says so wherever
 * it would be shown, also after a restored backup.
 */

/** Stands in the place of a picture, in every size. */
export const ELSEWHERE = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="240" height="240">
    <rect width="240" height="240" fill="#e2e8f0"/>
    <rect x="92" y="26" width="56" height="92" rx="10" fill="none" stroke="#475569" stroke-width="9"/>
    <path d="M112 102h16" stroke="#475569" stroke-width="7" stroke-linecap="round"/>
    <g fill="#1e293b" font-family="Tahoma, sans-serif" font-size="38" font-weight="bold" text-anchor="middle">
      <text x="120" y="162">روی گوشی</text><text x="120" y="210">دیگر</text>
    </g>
  </svg>`,
)}`;

/** The address of a picture that a record names; empty while the media store cannot be read. */
export async function pictureSource(value: unknown): Promise<string> {
  try {
    return (await PelmaroMedia.resolveSrc(value)) ?? ELSEWHERE;
  } catch {
    return "";
  }
}

const NAMES: Record<string, string> = { image: "عکس", video: "ویدیو", audio: "صدا" };

export const elsewhere = (kind: string): TemplateResult => html`
  <span class="mv-sign">📱</span>
  <b>این ${NAMES[kind] ?? "فایل"} روی گوشی دیگری است و به این گوشی نیامده است.</b>`;
