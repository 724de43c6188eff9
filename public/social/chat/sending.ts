import { type ChatContent, piecesOf } from "../../common/chat-content.ts";
import type { ChatThread } from "../../core/social/chat-records.ts";
import { sendCopy } from "../../core/social/chat-sending.ts";
import { forgetUnsent } from "../../core/social/chat-unsent.ts";
import { ChatWS } from "../../core/social/chat-ws.ts";
import { isDemo } from "./demo.ts";
import { room } from "./open-room.ts";

/** False when the phone has no room for the message; then it is not sent either. */
export const sendInto = (thread: ChatThread, text: string, options: Partial<ChatContent>): boolean =>
  !!put(thread, text, options);

/** Sends a text, a very long one as several messages. Answers what the phone has no room for. */
export function sendText(thread: ChatThread, typed: string): string {
  const pieces = piecesOf(typed);
  let last: Promise<unknown> | undefined;
  for (let sent = 0; sent < pieces.length; sent++) {
    const next = put(thread, pieces[sent]!, { type: "text" }, last);
    if (!next) return pieces.slice(sent).join("");
    last = next;
  }
  return "";
}

/** Null when the message was not kept; else resolves when the server has its copy, which goes after the `last` one. */
function put(
  thread: ChatThread,
  text: string,
  options: Partial<ChatContent>,
  last?: Promise<unknown>,
): Promise<unknown> | null {
  const message = ChatWS.sendMessage(thread.peerId, text, thread.id, options);
  if (!message) return null;
  room.drawEnd();
  if (isDemo(thread)) {
    // the test contact is on no server
    forgetUnsent(message.id);
    return Promise.resolve();
  }
  return sendCopy(thread, message, last).then((reason) => reason && alert(refusal(reason)));
}

const REASONS: Record<string, string> = {
  NOT_FRIENDS: "این شخص در فهرست دوستان شما نیست",
  FILE_TOO_LARGE: "حجم فایل زیاد است",
};
const refusal = (reason: string) =>
  `ارسال عکس به سرور نشد: ${REASONS[reason] ?? (/[آ-ی]/.test(reason) ? reason : "خطا")}`;

export const NO_ROOM = "حافظه گوشی پر است؛ پیام نه نگه داشته شد و نه ارسال.";
