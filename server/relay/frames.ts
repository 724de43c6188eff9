import { randomUUID } from "node:crypto";
import type { Json } from "../../public/common/json.ts";
import type { StoredMessage } from "./history.ts";

/** A member as text, whatever a client has put there, cut to its length in UTF-16 units. */
export function textOf(value: unknown, length = Number.POSITIVE_INFINITY): string {
  if (!value) return "";
  try {
    return String(value).slice(0, length);
  } catch {
    // an object whose own members stand in the way of its text form
    return "";
  }
}

function numberOf(value: unknown): number {
  try {
    return Number(value) || 0;
  } catch {
    return 0;
  }
}

export const MAX_TEXT = 20_000;

export interface Sender {
  id: string;
  name: string;
  avatar: string;
}

/** The frame that is kept, forwarded and replayed, made from what the sender's client sent. */
export function storedMessage(frame: Json, sender: Sender): StoredMessage {
  return {
    type: "msg",
    id: textOf(frame.id) || randomUUID(),
    from: sender.id,
    fromName: sender.name,
    fromAvatar: sender.avatar,
    to: textOf(frame.to),
    msgType: textOf(frame.msgType, 30) || "text",
    text: textOf(frame.text, MAX_TEXT),
    sticker: textOf(frame.sticker, 2000),
    fileName: textOf(frame.fileName, 255),
    fileData: textOf(frame.fileData),
    fileMime: textOf(frame.fileMime, 100),
    fileSize: numberOf(frame.fileSize),
    lat: frame.lat,
    lng: frame.lng,
    locLabel: textOf(frame.locLabel, 500),
    duration: numberOf(frame.duration),
    at: frame.at || new Date().toISOString(),
  };
}

/** What is left of a message that its sender has withdrawn. */
export const WITHDRAWN = {
  deletedForAll: true,
  text: "",
  sticker: "",
  fileName: "",
  fileData: "",
  lat: null,
  lng: null,
  locLabel: "",
  duration: 0,
} as const satisfies Partial<StoredMessage>;
