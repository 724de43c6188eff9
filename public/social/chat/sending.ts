import {
  type ChatContent,
  type ChatMessage,
  type ChatThread,
  isWithdrawn,
} from "../../core/social/chat-records.ts";
import { ChatStore } from "../../core/social/chat-store.ts";
import { forgetUnsent, unsent } from "../../core/social/chat-unsent.ts";
import { ChatWS } from "../../core/social/chat-ws.ts";
import { sendDirect } from "../../core/social/direct-copy.ts";
import { sessionToken } from "../../core/social/session.ts";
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

/** Positions and voice notes go over the relay alone. */
const hasCopy = ({ type, duration }: ChatMessage): boolean => type !== "location" && !duration;

let sending = false;

/** Where there is no relay, sends what the social server could not be reached for. */
export async function sendWaiting(): Promise<void> {
  if (sending || ChatWS.getUrl() || !sessionToken()) return;
  sending = true;
  for (const { id, thread: threadId } of [...unsent()]) {
    const thread = ChatStore.listThreads().find((one) => one.id === threadId);
    const message = ChatStore.getMessageRaw(threadId, id);
    if (!thread || !message || isWithdrawn(message) || message.remoteId) forgetUnsent(id);
    else if (hasCopy(message)) await sendDirect(thread, message).catch(() => {});
  }
  sending = false;
  room.draw();
}

export const NO_ROOM = "حافظه گوشی پر است؛ پیام نه نگه داشته شد و نه ارسال.";
