import { type ChatContent, text } from "../../common/chat-content.ts";
import { giveUp } from "../store/given-up.ts";
import { kindOf } from "./chat-kinds.ts";

/** Conversations and messages as the phone keeps them. */

export interface ChatThread {
  /** Both sides' ids, in the order of texts. */
  id: string;
  peerId: string;
  peerName: string;
  peerAvatar: string;
  /** The peer's public id, or empty. */
  peerKey: string;
  lastMsg: string;
  lastAt: string | null;
  unread: number;
}

/** Fields that are missing, as on messages from the social server, count as empty. */
export interface ChatMessage extends Partial<ChatContent> {
  id: string;
  from: string;
  fromName?: string;
  at: string;
  status?: "sent" | "received";
  edited?: boolean;
  editedAt?: string;
  /** Who has removed the message for himself. */
  deletedFor?: string[];
  /** The sender has withdrawn it. */
  deletedForAll?: boolean;
  /** The id of its copy on the social server. */
  remoteId?: string;
  /** On a message that came over the social server: the id that its sender gave it. */
  messageId?: string;
  /** Where the social server has the file that lies in `fileData`. */
  fileUrl?: string;
  /** The phone needed the file's room. */
  fileGone?: boolean;
  /** Which file that was. */
  _given?: unknown;
  delivered?: boolean;
  seen?: boolean;
}

/** A time that other devices told, or now when it is none. */
export function soundTime(value: unknown): string {
  const time = typeof value === "number" ? value : Date.parse(text(value));
  if (!(Math.abs(time) < 8e15)) return new Date().toISOString();
  return typeof value === "string" ? value : new Date(time).toISOString();
}

export const isWithdrawn = (message: ChatMessage): boolean => message.deletedForAll === true;

/** A message without its file's body; what the social server has of it can still be fetched. */
export function withoutFile(message: ChatMessage): ChatMessage {
  const rest = { ...message, fileGone: !message.fileUrl };
  giveUp(rest, "fileData", message.fileUrl ?? "");
  return rest;
}

export const holdsFile = ({ fileData = "" }: Partial<ChatMessage>): boolean => fileData.startsWith("data:");

/** The line that stands for a message in the list of conversations. */
export const previewText = (message?: ChatMessage | null): string =>
  !message || isWithdrawn(message) ? "پیام حذف شد" : kindOf(message).preview(message);

const BEGINNING = 100;

/** So much of a long message stands in the list of conversations: nobody's pushes the others off the screen. */
export function beginningOf(text: string): string {
  const signs = [...text.slice(0, 2 * BEGINNING + 2)];
  return signs.length > BEGINNING ? `${signs.slice(0, BEGINNING).join("")}…` : text;
}
