import type { ChatThread } from "../../core/social/chat-records.ts";
import { ChatWS } from "../../core/social/chat-ws.ts";

/** The conversation on the screen, for the tools that send into it. */
export const room = {
  thread: null as ChatThread | null,
  /** The line below the peer's name. */
  status: "",
  draw(): void {},
  /** Goes to the latest message, wherever the user has been reading. */
  drawEnd(): void {},
};

/** What a tool prepares goes only into the conversation in which it was used. */
export const isStillOpen = (thread: ChatThread): boolean => room.thread?.id === thread.id;

export function showStatus(text: string): void {
  if (room.status === text) return;
  room.status = text;
  room.draw();
}

/** Tells again how the relay and the peer stand. */
export function showRelayStatus() {
  if (!ChatWS.isOnline()) return showStatus("آفلاین · ذخیره محلی");
  const isThere = ChatWS.getOnlineUsers().some(({ id, online }) => online && id === room.thread?.peerId);
  showStatus(isThere ? "آنلاین · زنده" : "طرف مقابل آفلاین · پیام در صف محلی");
}
