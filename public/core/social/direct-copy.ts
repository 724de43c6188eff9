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
