import { filledFields } from "../../common/chat-content.ts";
import { isPassing, messageOf } from "../../common/errors.ts";
import { idText } from "../../common/ids.ts";
import type { Json } from "../../common/json.ts";
import { oneRun } from "../../common/one-run.ts";
import { isGivenUpMessage } from "../store/others-texts.ts";
import { PelmaroAPIConfig } from "./api-config.ts";
import { type InboxReader, mergeInbox } from "./chat-copies.ts";
import { kindOf } from "./chat-kinds.ts";
import type { ChatMessage, ChatThread } from "./chat-records.ts";
import { ChatStore, isOwn, storeMessages, threadMessages } from "./chat-store.ts";
import { findUnsent, noteTaken, type Unsent, unsent } from "./chat-unsent.ts";
import { ChatWS, isCarried, isWhole, waitingMessage } from "./chat-ws.ts";
import { sessionToken } from "./session.ts";
import { messagesWith, PelmaroSocial } from "./social-net.ts";

/**
 * The way of an own message over the social server, beside the relay: it reaches friends who are not on the relay, and
 * carries what the relay does not.
 */

/** Who the peer is on the social server. */
export const socialKey = ({ peerKey, peerId }: ChatThread): string => (peerKey || peerId).toUpperCase();

/** Ids of the messages that are on their way: over a slow network that can take long. */
const underway = new Set<string>();
/** Ids of those that the server does not take: they are not sent to it again before the next page. */
const refused = new Set<string>();

/** Recorded voice notes and positions go this way only where the relay does not carry them. */
const needsCopy = (message: ChatMessage): boolean =>
  !isCarried(message) || (message.type !== "location" && !message.duration);

/** Why a message that was just stored will not reach its peer; empty when it does, or waits for a server. */
export async function sendCopy(thread: ChatThread, message: ChatMessage): Promise<string> {
  if (!sessionToken() || !needsCopy(message)) return "";
  try {
    await send(thread, message);
  } catch (error) {
    if (!isPassing(error) && !isCarried(message) && findUnsent(message.id)) return messageOf(error);
  }
  return "";
}

async function send(thread: ChatThread, message: ChatMessage): Promise<void> {
  const { id, type } = message;
  const { text, fileData, ...said } = filledFields({ ...message });
  const more = { ...said, type, messageId: id };
  const { copyText } = kindOf(message);
  underway.add(id);
  try {
    if (copyText) await PelmaroSocial.dm(socialKey(thread), copyText(message), more).then(checked);
    else await PelmaroSocial.sendFile(socialKey(thread), { ...more, text, fileData });
    noteTaken(id, "copied", !ChatWS.getUrl());
  } catch (error) {
    if (!isPassing(error)) refused.add(id);
    throw error;
  } finally {
    underway.delete(id);
  }
}

function checked({ ok, message }: Json): void {
  if (ok === false) throw new Error(String(message));
}

/** Sends what no server has taken yet and the relay does not carry. */
export const sendWaiting = oneRun(async (): Promise<void> => {
  const looked = new Map<string, boolean>();
  for (const { id } of unsent()) {
    if (!sessionToken()) return;
    const entry = findUnsent(id);
    if (entry?.kind !== "new" || entry.copied || underway.has(id) || refused.has(id)) continue;
    const thread = ChatStore.listThreads().find((one) => one.id === entry.thread);
    if (!thread || !isToGo(entry)) continue;
    if (!looked.has(thread.id)) looked.set(thread.id, await knowsWhatArrived(thread));
    // it may have been withdrawn, or found there, meanwhile
    const message = isToGo(entry);
    if (message?.remoteId) noteTaken(id, "copied", !ChatWS.getUrl());
    else if (message && looked.get(thread.id)) await send(thread, message).catch(() => {});
  }
});

function isToGo(entry: Unsent): ChatMessage | null {
  const message = waitingMessage(entry);
  return message && !isCarried(message) && isWhole(message) ? message : null;
}

/** Marks the own messages that the server has, though its answer was lost; false when it cannot be reached. */
async function knowsWhatArrived(thread: ChatThread): Promise<boolean> {
  const answer = await messagesWith(socialKey(thread)).catch(() => null);
  if (!Array.isArray(answer?.messages)) return false;
  const { publicId } = inboxReader();
  const own = answer.messages.filter(({ from }) => idText(from).toUpperCase() === publicId);
  const messages = threadMessages(thread.id);
  const merged = mergeInbox(messages, own, inboxReader());
  return merged === messages || storeMessages(thread.id, merged);
}

export const inboxReader = (thread = ""): InboxReader => ({
  publicId: PelmaroSocial.ensurePublicId(),
  isOwn,
  isGivenUp: (at) => isGivenUpMessage(thread, at),
  fileAddress: (path) => `${PelmaroAPIConfig.get().baseUrl.replace(/\/$/, "")}/${path.replace(/^\//, "")}`,
});
