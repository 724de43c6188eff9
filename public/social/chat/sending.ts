import type { ChatContent } from "../../common/chat-content.ts";
import type { ChatMessage, ChatThread } from "../../core/social/chat-records.ts";
import { forgetUnsent } from "../../core/social/chat-unsent.ts";
import { ChatWS } from "../../core/social/chat-ws.ts";
import { isDemo } from "./demo.ts";
import { room } from "./open-room.ts";

/** Null when the phone has no room for the message; then it is not sent either. */
export function sendInto(
  thread: ChatThread,
  text: string,
  options: Partial<ChatContent>,
): ChatMessage | null {
  const message = ChatWS.sendMessage(thread.peerId, text, thread.id, options);
  if (!message) return null;
  // the test contact is on no server
  if (isDemo(thread)) forgetUnsent(message.id);
  room.drawEnd();
  return message;
}

export const NO_ROOM = "حافظه گوشی پر است؛ پیام نه نگه داشته شد و نه ارسال.";
