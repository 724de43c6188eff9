import type { ChatContent } from "../../common/chat-content.ts";
import type { ChatThread } from "../../core/social/chat-records.ts";
import { sendCopy } from "../../core/social/chat-sending.ts";
import { forgetUnsent } from "../../core/social/chat-unsent.ts";
import { ChatWS } from "../../core/social/chat-ws.ts";
import { isDemo } from "./demo.ts";
import { room } from "./open-room.ts";

/** False when the phone has no room for the message; then it is not sent either. */
export function sendInto(thread: ChatThread, text: string, options: Partial<ChatContent>): boolean {
  const message = ChatWS.sendMessage(thread.peerId, text, thread.id, options);
  if (!message) return false;
  room.drawEnd();
  // the test contact is on no server
  if (isDemo(thread)) forgetUnsent(message.id);
  else void sendCopy(thread, message).then((reason) => reason && alert(refusal(reason)));
  return true;
}

const REASONS: Record<string, string> = {
  NOT_FRIENDS: "این شخص در فهرست دوستان شما نیست",
  FILE_TOO_LARGE: "حجم فایل زیاد است",
};
const refusal = (reason: string) => `ارسال عکس به سرور نشد: ${REASONS[reason] ?? (reason || "خطا")}`;

export const NO_ROOM = "حافظه گوشی پر است؛ پیام نه نگه داشته شد و نه ارسال.";
