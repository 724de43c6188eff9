import { isBlocked } from "../../core/social/blocked.ts";
import { mergeInbox } from "../../core/social/chat-copies.ts";
import { inboxReader, sendWaiting, socialKey } from "../../core/social/chat-sending.ts";
import { storeMessages, threadMessages } from "../../core/social/chat-store.ts";
import { ChatWS } from "../../core/social/chat-ws.ts";
import { sessionToken } from "../../core/social/session.ts";
import { PelmaroSocial } from "../../core/social/social-net.ts";
import { isStillOpen, room, showStatus } from "./open-room.ts";

const PULL_MS = 800;
/** A request that hangs does not keep the next ones back for longer. */
const PATIENCE_MS = 10_000;

let asked = 0;
/** The last request found no server. */
let cutOff = false;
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
  if (answer && cutOff) void sendWaiting();
  cutOff = !answer;
  if (!answer || !isStillOpen(thread) || !Array.isArray(answer.messages)) return;
  const messages = threadMessages(thread.id);
  const merged = mergeInbox(messages, answer.messages, inboxReader(thread.id));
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
