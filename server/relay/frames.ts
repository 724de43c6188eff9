import { randomUUID } from "node:crypto";
import { keptContent, textOf } from "../../public/common/chat-content.ts";
import type { Json } from "../../public/common/json.ts";
import type { StoredMessage } from "./history.ts";

export interface Sender {
  id: string;
  name: string;
  avatar: string;
}

/** The frame that is kept, forwarded and replayed, made from what the sender's client sent. */
export const storedMessage = (frame: Json, sender: Sender): StoredMessage => ({
  type: "msg",
  id: textOf(frame.id) || randomUUID(),
  from: sender.id,
  fromName: sender.name,
  fromAvatar: sender.avatar,
  to: textOf(frame.to),
  msgType: textOf(frame.msgType, 30) || "text",
  ...keptContent(frame),
  at: frame.at || new Date().toISOString(),
});
