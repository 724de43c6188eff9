import { kindOf } from "./chat-kinds.ts";
import type { ChatMessage, ChatThread } from "./chat-records.ts";
import { forgetUnsent } from "./chat-unsent.ts";
import { ChatWS } from "./chat-ws.ts";
import { sessionToken } from "./session.ts";
import { PelmaroSocial } from "./social-net.ts";

/** Who the peer is on the social server. */
export const socialKey = ({ peerKey, peerId }: ChatThread): string => (peerKey || peerId).toUpperCase();

/** Ids of the messages that are on their way: over a slow network that can take long. */
const underway = new Set<string>();

export const isUnderway = (id: string): boolean => underway.has(id);

/** The copy over the social server reaches friends who are not on the relay. Fails when there is no server. */
export async function sendDirect(thread: ChatThread, message: ChatMessage): Promise<void> {
  if (!sessionToken()) return;
  underway.add(message.id);
  try {
    await send(thread, message);
  } finally {
    underway.delete(message.id);
  }
}

async function send(thread: ChatThread, message: ChatMessage): Promise<void> {
  const { id, type, sticker, fileName, fileMime, fileData } = message;
  const key = socialKey(thread);
  const text = kindOf(message).copyText?.(message) ?? null;
  if (text === null) await PelmaroSocial.sendFile(key, { type, fileName, fileMime, fileData });
  else await PelmaroSocial.dm(key, text, { type, sticker }).then(checked);
  // a relay tells itself what it has taken
  if (!ChatWS.getUrl()) forgetUnsent(id);
}

function checked({ ok, message }: { ok?: unknown; message?: unknown }): void {
  if (ok === false) throw new Error(String(message));
}
