import { soundContent, text } from "../../common/chat-content.ts";
import { isObject } from "../../common/json.ts";
import { kindOf } from "./chat-kinds.ts";
import { type ChatMessage, holdsFile, isWithdrawn, soundTime } from "./chat-records.ts";

/**
 * A message may travel twice, over the relay and over the social server, which gives it an id of its own. Whichever
 * copy comes second is known by the id that its sender gave it. A server that does not pass that on leaves what the
 * message says, and its time.
 */

/** Stands in a message whose file was too large for the relay. */
export const LARGE_FILE = "[رسانه بزرگ — همگامسازی کامل بعداً]";

/** Clocks that were set by hand are an hour or two off. */
const CLOCKS_MS = 2 * 3_600_000;
/** For a message whose content tells nothing any more. */
const SOON_MS = 60_000;

const apart = (a: ChatMessage, b: ChatMessage) => Math.abs(Date.parse(a.at) - Date.parse(b.at));

const sameContent = (a: ChatMessage, b: ChatMessage) => a.type === b.type && kindOf(a).isSame(a, b);

/** What the server has had since before a message was written is another one, as short answers often are. */
const isOlder = (row: ChatMessage, message: ChatMessage) =>
  Date.parse(row.at) < Date.parse(message.at) - CLOCKS_MS;

const hasChanged = (message: ChatMessage) => isWithdrawn(message) || message.edited === true;

/** The one of the messages that is the other copy of this one. */
export function copyOf(message: ChatMessage, among: readonly ChatMessage[]): ChatMessage | undefined {
  const idOf = ({ messageId, id }: ChatMessage) => messageId ?? id;
  const named = among.find((one) => idOf(one) === idOf(message));
  if (named || message.messageId) return named;
  const others = among.filter(({ messageId }) => !messageId);
  return (
    others.find((one) => sameContent(one, message) && apart(one, message) < CLOCKS_MS) ??
    others.find((one) => (hasChanged(one) || hasChanged(message)) && apart(one, message) < SOON_MS)
  );
}

/** The oldest of the own messages that this is the server's copy of. */
const ownCopyOf = (row: ChatMessage, own: readonly ChatMessage[]): ChatMessage | undefined =>
  own.find((message) =>
    row.messageId ? message.id === row.messageId : sameContent(message, row) && !isOlder(row, message),
  );

export interface InboxReader {
  /** The viewer's public id. */
  publicId: string;
  isOwn(message: ChatMessage): boolean;
  /** The address of a path on the social server. */
  fileAddress(path: string): string;
  /** Whether the phone has given up what the other side wrote by then. */
  isGivenUp?(at: string): boolean;
}

/**
 * A conversation with what the social server holds of it; the same array when that says nothing new. Own messages are
 * never added: they take the server's marks, one each, the oldest first.
 */
export function mergeInbox(messages: ChatMessage[], rows: unknown, reader: InboxReader): ChatMessage[] {
  const byId = new Map(messages.map((message) => [message.id, message]));
  for (const message of messages) if (message.remoteId) byId.set(message.remoteId, message);
  const changed = new Map<ChatMessage, ChatMessage>();
  const added: ChatMessage[] = [];
  const alone = messages.filter(({ remoteId }) => !remoteId);
  const own = alone.filter(reader.isOwn);
  const received = alone.filter((message) => !reader.isOwn(message));
  const take = (list: ChatMessage[], message: ChatMessage | undefined) => {
    if (message) list.splice(list.indexOf(message), 1);
    return message;
  };

  for (const row of Array.isArray(rows) ? rows : []) {
    const sent = isObject(row) ? serverMessage(row, reader) : null;
    if (!sent?.id) continue;
    const { id: remoteId, delivered, seen } = sent;
    const isMine = !!reader.publicId && sent.from.toUpperCase() === reader.publicId;
    const copy =
      byId.get(remoteId) ??
      (isMine ? take(own, ownCopyOf(sent, own)) : take(received, copyOf(sent, received)));
    if (copy) {
      const marks = { remoteId, ...(isMine && { delivered, seen }), ...fileOf(copy, sent) };
      if (differs(copy, marks)) changed.set(copy, { ...copy, ...marks });
    } else if (!isMine && !reader.isGivenUp?.(sent.at)) added.push(sent);
    byId.set(remoteId, copy ?? sent);
  }
  if (!changed.size && !added.length) return messages;
  return [...messages.map((message) => changed.get(message) ?? message), ...added];
}

const differs = (message: ChatMessage, values: Partial<ChatMessage>): boolean =>
  Object.entries(values).some(([name, value]) => message[name as keyof ChatMessage] !== value);

function serverMessage(row: Record<string, unknown>, { fileAddress }: InboxReader): ChatMessage {
  const said = soundContent(row);
  const path = text(row.fileUrl);
  const id = text(row.id);
  const from = text(row.from);
  return {
    id,
    remoteId: id,
    ...(text(row.messageId) && { messageId: text(row.messageId) }),
    from,
    fromName: text(row.name) || from,
    ...said,
    fileData: said.fileData || (path && fileAddress(path)),
    at: soundTime(row.at),
    status: "sent",
    delivered: row.delivered === true,
    seen: row.seen === true,
  };
}

/** The server has a message's file too, or alone: when it was too large for the relay, or its room was needed. */
function fileOf(copy: ChatMessage, sent: ChatMessage): Partial<ChatMessage> {
  const { fileData, fileMime, duration, text: said } = sent;
  if (!fileData || isWithdrawn(copy) || copy.deletedFor?.length) return {};
  if (copy.fileData) return holdsFile(copy) ? { fileUrl: fileData } : {};
  return {
    fileData,
    fileMime,
    ...(duration && { duration }),
    fileGone: false,
    text: copy.text === LARGE_FILE ? said : copy.text,
  };
}
