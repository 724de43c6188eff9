import { randomUUID } from "node:crypto";
import { keptContent } from "../../public/common/chat-content.ts";
import type { Taken } from "../fields.ts";
import type { FRAMES } from "../takes.ts";
import type { StoredMessage } from "./history.ts";

export interface Sender {
  id: string;
  name: string;
  avatar: string;
}

/** The frame that is kept, forwarded and replayed, made from what the sender's client sent. */
export const storedMessage = (frame: Taken<typeof FRAMES.msg>, sender: Sender): StoredMessage => ({
  type: "msg",
  id: frame.id || randomUUID(),
  from: sender.id,
  fromName: sender.name,
  fromAvatar: sender.avatar,
  to: frame.to,
  msgType: frame.msgType || "text",
  ...keptContent(frame),
  at: frame.at || new Date().toISOString(),
});
