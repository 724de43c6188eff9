import { idText } from "../../common/ids.ts";
import { PelmaroAPIConfig } from "../../core/social/api-config.ts";
import { isBlocked } from "../../core/social/blocked.ts";
import { mergeInbox } from "../../core/social/chat-copies.ts";
import { kindOf } from "../../core/social/chat-kinds.ts";
import { type ChatMessage, type ChatThread, isWithdrawn } from "../../core/social/chat-records.ts";
import { ChatStore, isOwn, storeMessages, threadMessages } from "../../core/social/chat-store.ts";
import { forgetUnsent, unsent } from "../../core/social/chat-unsent.ts";
import { ChatWS } from "../../core/social/chat-ws.ts";
import { isUnderway, sendDirect, socialKey } from "../../core/social/direct-copy.ts";
import { sessionToken } from "../../core/social/session.ts";
import { messagesWith, PelmaroSocial } from "../../core/social/social-net.ts";
import { isStillOpen, room, showStatus } from "./open-room.ts";

const PULL_MS = 800;
/** A request that hangs does not keep the next ones back for longer. */
const PATIENCE_MS = 10_000;

/** A message whose sending alone has failed goes out again after this time. */
const AGAIN_MS = 20_000;

let asked = 0;
/** The last request found no server. */
let cutOff = false;
let sentWaiting = 0;
/** The phone had no room for what the server holds of this conversation; the user has been told. */
let full = "";

/** While a conversation is open, fetches what the social server holds of it. */
export const startInbox = (): void => void setInterval(pull, PULL_MS);

async function pull(): Promise<void> {
  const { thread } = room;
  if (!thread || document.hidden || !sessionToken() || thread.id === full) return;
  if (Date.now() - asked < PATIENCE_MS || isBlocked(thread.peerId, thread.peerKey)) return;
  asked = Date.now();
  const answer = await PelmaroSocial.inbox(socialKey(thread)).catch(() => null);
  asked = 0;
  if (answer && (cutOff || Date.now() - sentWaiting > AGAIN_MS)) void sendWaiting();
  cutOff = !answer;
  if (!answer || !isStillOpen(thread) || !Array.isArray(answer.messages)) return;
  const messages = threadMessages(thread.id);
  const merged = mergeInbox(messages, answer.messages, reader());
  if (merged !== messages) {
    if (storeMessages(thread.id, merged)) room.draw();
    else {
      full = thread.id;
      alert(NOT_KEPT);
    }
  }
  // the relay knows more: whether the peer is there
  if (!ChatWS.isOnline()) showStatus("آنلاین");
}

export const NOT_KEPT = "پیام تازهای رسید ولی حافظه گوشی پر است و نگه داشته نشد.";

const reader = () => ({ publicId: PelmaroSocial.ensurePublicId(), isOwn, fileAddress });

const fileAddress = (path: string): string =>
  `${PelmaroAPIConfig.get().baseUrl.replace(/\/$/, "")}/${path.replace(/^\//, "")}`;

/** Positions and voice notes go over the relay alone. */
const hasCopy = (message: ChatMessage): boolean => !!kindOf(message).copyText && !message.duration;

let sending = false;

/** Where there is no relay, sends what the social server could not be reached for. */
export async function sendWaiting(): Promise<void> {
  if (sending || ChatWS.getUrl() || !sessionToken()) return;
  sending = true;
  sentWaiting = Date.now();
  const looked = new Map<string, boolean>();
  for (const { id, thread: threadId } of unsent().filter((one) => !isUnderway(one.id))) {
    const thread = ChatStore.listThreads().find((one) => one.id === threadId);
    if (thread && !looked.has(threadId)) looked.set(threadId, await knowsWhatArrived(thread));
    const message = ChatStore.getMessageRaw(threadId, id);
    if (!thread || !message || isWithdrawn(message) || message.remoteId) forgetUnsent(id);
    else if (looked.get(threadId) && isOwn(message) && hasCopy(message)) {
      await sendDirect(thread, message).catch(() => {});
    }
  }
  sending = false;
  room.draw();
}

/** Marks the own messages that the server has, though its answer was lost; false when it cannot be reached. */
async function knowsWhatArrived(thread: ChatThread): Promise<boolean> {
  const answer = await messagesWith(socialKey(thread)).catch(() => null);
  if (!Array.isArray(answer?.messages)) return false;
  const { publicId } = reader();
  const own = answer.messages.filter(({ from }) => idText(from).toUpperCase() === publicId);
  const messages = threadMessages(thread.id);
  const merged = mergeInbox(messages, own, reader());
  return merged === messages || storeMessages(thread.id, merged);
}
