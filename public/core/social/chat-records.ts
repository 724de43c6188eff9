import type { Json } from "../../common/json.ts";

/** Conversations and messages as the phone keeps them. */

export interface ChatThread {
  /** Both sides' ids, in the order of texts. */
  id: string;
  peerId: string;
  peerName: string;
  peerAvatar: string;
  /** The peer's public id, or empty. */
  peerKey: string;
  lastMsg: string;
  lastAt: string | null;
  unread: number;
}

const KINDS = ["text", "sticker", "image", "video", "voice", "location", "file"] as const;
export type ChatKind = (typeof KINDS)[number];

/** What a message says, beside who sent it and when. */
export interface ChatContent {
  type: ChatKind;
  text: string;
  sticker: string;
  fileName: string;
  /** The file as a data address, or where it lies on the social server. */
  fileData: string;
  fileMime: string;
  fileSize: number;
  lat: number | null;
  lng: number | null;
  locLabel: string;
  /** Of a voice note, in seconds. */
  duration: number;
}

/** Fields that are missing, as on messages from the social server, count as empty. */
export interface ChatMessage extends Partial<ChatContent> {
  id: string;
  from: string;
  fromName?: string;
  at: string;
  status?: "sent" | "received";
  edited?: boolean;
  editedAt?: string;
  /** Who has removed the message for himself. */
  deletedFor?: string[];
  /** The sender has withdrawn it. */
  deletedForAll?: boolean;
  /** The id of its copy on the social server. */
  remoteId?: string;
  delivered?: boolean;
  seen?: boolean;
}

export const text = (value: unknown): string =>
  typeof value === "string" ? value : typeof value === "number" ? String(value) : "";

const size = (value: unknown): number => {
  const number = Number(text(value));
  return Number.isFinite(number) && number > 0 ? number : 0;
};

/** Degrees, or null for what is no position. */
function degrees(value: unknown, most: number): number | null {
  const number = text(value).trim() === "" ? Number.NaN : Number(value);
  return Math.abs(number) <= most ? number : null;
}

/** The content among values of any type. */
export function soundContent(values: Json): ChatContent {
  return {
    type: KINDS.find((kind) => kind === values.type) ?? "text",
    text: text(values.text),
    sticker: text(values.sticker),
    fileName: text(values.fileName),
    fileData: text(values.fileData),
    fileMime: text(values.fileMime),
    fileSize: size(values.fileSize),
    lat: degrees(values.lat, 90),
    lng: degrees(values.lng, 180),
    locLabel: text(values.locLabel),
    duration: size(values.duration),
  };
}

/** A time that other devices told, or now when it is none. */
export function soundTime(value: unknown): string {
  const time = typeof value === "number" ? value : Date.parse(text(value));
  if (!(Math.abs(time) < 8e15)) return new Date().toISOString();
  return typeof value === "string" ? value : new Date(time).toISOString();
}

export const isWithdrawn = (message: ChatMessage): boolean => message.deletedForAll === true;

/** What is left of a message that its sender has withdrawn. */
export const WITHDRAWN = {
  deletedForAll: true,
  type: "text",
  text: "",
  sticker: "",
  fileData: "",
  fileName: "",
  lat: null,
  lng: null,
  locLabel: "",
  duration: 0,
} as const satisfies Partial<ChatMessage>;

const WITHDRAWN_TEXT = "پیام حذف شد";

/** The line that stands for a message in the list of conversations. */
export function previewText(message?: ChatMessage | null): string {
  if (!message || isWithdrawn(message)) return WITHDRAWN_TEXT;
  const { type, text = "", sticker, fileName } = message;
  if (type === "sticker") return sticker || "استیکر";
  if (type === "image") return fileName || "تصویر";
  if (type === "video") return fileName || "ویدیو";
  if (type === "voice") return "پیام صوتی";
  if (type === "location") return "موقعیت مکانی";
  if (type === "file") return fileName || "فایل";
  return text;
}
