import type { ChatContent, ChatThread } from "../../core/social/chat-records.ts";
import { ChatWS } from "../../core/social/chat-ws.ts";
import { sessionToken } from "../../core/social/session.ts";
import { PelmaroSocial } from "../../core/social/social-net.ts";
import { room } from "./open-room.ts";

/** Who the peer is on the social server. */
export const socialKey = ({ peerKey, peerId }: ChatThread): string => (peerKey || peerId).toUpperCase();

/** False when the phone has no room for the message; then it is not sent either. */
export function sendInto(thread: ChatThread, text: string, options: Partial<ChatContent>): boolean {
  if (!ChatWS.sendMessage(thread.peerId, text, thread.id, options)) return false;
  room.drawEnd();
  return true;
}

/** The copy over the social server reaches friends who are not on the relay. */
export function sendDirect(
  thread: ChatThread,
  text: string,
  extras?: { type: string; sticker: string },
): void {
  if (sessionToken()) PelmaroSocial.dm(socialKey(thread), text, extras).catch(() => {});
}

export const NO_ROOM = "حافظه گوشی پر است؛ پیام نه نگه داشته شد و نه ارسال.";
