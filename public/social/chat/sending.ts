import {
  type ChatContent,
  type ChatMessage,
  type ChatThread,
  isWithdrawn,
} from "../../core/social/chat-records.ts";
import { ChatStore } from "../../core/social/chat-store.ts";
import { forgetUnsent, unsent } from "../../core/social/chat-unsent.ts";
import { ChatWS } from "../../core/social/chat-ws.ts";
import { sessionToken } from "../../core/social/session.ts";
import { PelmaroSocial } from "../../core/social/social-net.ts";
import { isDemo } from "./demo.ts";
import { room } from "./open-room.ts";

/** Who the peer is on the social server. */
export const socialKey = ({ peerKey, peerId }: ChatThread): string => (peerKey || peerId).toUpperCase();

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

/** The copy over the social server reaches friends who are not on the relay. Fails when there is no server. */
export async function sendDirect(thread: ChatThread, message: ChatMessage): Promise<void> {
  if (!sessionToken()) return;
  const { id, type, text = "", sticker = "", fileName, fileMime, fileData } = message;
  const key = socialKey(thread);
  if (type === "text") await PelmaroSocial.dm(key, text).then(checked);
  else if (type === "sticker") await PelmaroSocial.dm(key, "sticker", { type, sticker }).then(checked);
  else await PelmaroSocial.sendFile(key, { type, fileName, fileMime, fileData });
  // a relay tells itself what it has taken
  if (!ChatWS.getUrl()) forgetUnsent(id);
}

function checked({ ok, message }: { ok?: unknown; message?: unknown }): void {
  if (ok === false) throw new Error(String(message));
}

/** Positions and voice notes go over the relay alone. */
const hasCopy = ({ type, duration }: ChatMessage): boolean => type !== "location" && !duration;

/** Where there is no relay, sends what the social server could not be reached for. */
export async function sendWaiting(): Promise<void> {
  if (ChatWS.getUrl() || !sessionToken()) return;
  for (const { id, thread: threadId } of [...unsent()]) {
    const thread = ChatStore.listThreads().find((one) => one.id === threadId);
    const message = ChatStore.getMessageRaw(threadId, id);
    if (!thread || !message || isWithdrawn(message) || message.remoteId) forgetUnsent(id);
    else if (hasCopy(message)) await sendDirect(thread, message).catch(() => {});
  }
  room.draw();
}

export const NO_ROOM = "حافظه گوشی پر است؛ پیام نه نگه داشته شد و نه ارسال.";
