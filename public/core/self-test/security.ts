import { publish } from "../../common/publish.ts";

/** Cleaning of texts that come from elsewhere or go into a log. */

const SCHEMES = ["http:", "https:", "mailto:", "tel:", "blob:"];
const PICTURE = /^data:image\/(png|jpeg|webp);/i;

/** As the text of an element is written in HTML. */
const escapeHTML = (value: unknown): string =>
  String(value ?? "")
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;")
    .replaceAll("\u00a0", "&nbsp;");

/** The whole address when it leads to a page, a person or a picture; "#" for anything else. */
function safeUrl(value: unknown): string {
  try {
    const { protocol, href } = new URL(String(value), location.href);
    return SCHEMES.includes(protocol) || PICTURE.test(href) ? href : "#";
  } catch {
    return "#";
  }
}

function parseJSON(text: string, fallback: unknown): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return fallback;
  }
}

/** A secret's name, in plain text or as a key of JSON that may itself stand in a text; then its value. */
const NAMED =
  /(password|token|authorization|secret)\\?["']?\s*[:=]\s*(?:\\"(?:[^"\\]|\\(?!"))*\\"|"(?:[^"\\]|\\.)*"|'[^']*'|(?:bearer\s+)?[^\s,}]+)/gi;
const BEARER = /\b(bearer)\s+[\w.~+/=-]+/gi;
/** A signed token, wherever it stands. */
const SIGNED = /\beyJ[\w-]+\.[\w-]+\.[\w-]*/g;

/** A text with its passwords and tokens masked. */
export const redact = (value: unknown): string =>
  String(value || "")
    .replace(NAMED, "$1:[REDACTED]")
    .replace(BEARER, "$1 [REDACTED]")
    .replace(SIGNED, "[REDACTED]");

export const PelmaroSecurity = { escapeHTML, safeUrl, parseJSON, redact };

publish("PelmaroSecurity", PelmaroSecurity);
