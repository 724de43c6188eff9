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
import { changeUnsent, findUnsent, forgetUnsent, unsent } from "./chat-unsent.ts";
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
const isCopied = ({ type, duration }: ChatMessage): boolean => type !== "location" && !duration;

/**
 * Why a message that was just stored will not reach its peer; empty when it does, or waits for a server. It goes after
 * the `last` one.
 */
export async function sendCopy(
  thread: ChatThread,
  message: ChatMessage,
  last?: Promise<unknown>,
): Promise<string> {
  if (isCopied(message)) changeUnsent(message.id, { toCopy: true });
  if (!sessionToken() || (!isCopied(message) && isCarried(message))) return "";
  try {
    await send(thread, message, last);
  } catch (error) {
    if (!isPassing(error) && !isCarried(message) && findUnsent(message.id)) return messageOf(error);
  }
  return "";
}

async function send(thread: ChatThread, message: ChatMessage, last?: Promise<unknown>): Promise<void> {
  const { id, type } = message;
  const { text, fileData, ...said } = filledFields({ ...message });
  const more = { ...said, type, messageId: id };
  const { copyText } = kindOf(message);
  underway.add(id);
  await last;
  try {
    if (copyText) await PelmaroSocial.dm(socialKey(thread), copyText(message), more).then(checked);
    else await PelmaroSocial.sendFile(socialKey(thread), { ...more, text, fileData });
    noteCopied(id);
  } catch (error) {
    if (!isPassing(error)) {
      refused.add(id);
      changeUnsent(id, { toCopy: false });
    }
    throw error;
  } finally {
    underway.delete(id);
  }
}

/** Without a relay there is nothing left to do. */
const noteCopied = (id: string): void =>
  ChatWS.getUrl() ? changeUnsent(id, { copied: true }) : forgetUnsent(id);

function checked({ ok, message }: Json): void {
  if (ok === false) throw new Error(String(message));
}

/** Sends what the social server is still to have. */
export const sendWaiting = oneRun(async (): Promise<void> => {
  const looked = new Map<string, boolean>();
  for (const { id, thread: threadId } of unsent()) {
    if (!sessionToken()) return;
    const thread = ChatStore.listThreads().find((one) => one.id === threadId);
    if (!thread || !messageToGo(id)) continue;
    if (!looked.has(thread.id)) looked.set(thread.id, await knowsWhatArrived(thread));
    // it may have been withdrawn, or found there, meanwhile
    const message = messageToGo(id);
    if (message?.remoteId) noteCopied(id);
    else if (message && looked.get(thread.id)) await send(thread, message).catch(() => {});
  }
});

function messageToGo(id: string): ChatMessage | null {
  const entry = findUnsent(id);
  if (entry?.kind !== "new" || entry.copied || underway.has(id) || refused.has(id)) return null;
  const message = waitingMessage(entry);
  return message && (entry.toCopy || !isCarried(message)) && isWhole(message) ? message : null;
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
