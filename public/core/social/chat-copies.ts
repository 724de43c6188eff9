import { soundContent, text } from "../../common/chat-content.ts";
import { isObject } from "../../common/json.ts";
import { kindOf } from "./chat-kinds.ts";
import { type ChatMessage, isWithdrawn, soundTime } from "./chat-records.ts";

/**
 * A message may travel twice, over the relay and over the social server, which gives it an id of its own. Whichever
 * copy comes second is known by what it says, and by its time.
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

/** The oldest of the messages that is the other copy of this one. */
export const copyOf = (message: ChatMessage, among: readonly ChatMessage[]): ChatMessage | undefined =>
  among.find((one) => sameContent(one, message) && apart(one, message) < CLOCKS_MS) ??
  among.find((one) => (hasChanged(one) || hasChanged(message)) && apart(one, message) < SOON_MS);

export interface InboxReader {
  /** The viewer's public id. */
  publicId: string;
  isOwn(message: ChatMessage): boolean;
  /** The address of a path on the social server. */
  fileAddress(path: string): string;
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
    const known = byId.get(sent.id);
    if (reader.publicId && sent.from.toUpperCase() === reader.publicId) {
      const marked =
        known ??
        take(
          own,
          own.find((message) => sameContent(message, sent) && !isOlder(sent, message)),
        );
      const { id: remoteId, delivered, seen } = sent;
      if (!marked || (marked.remoteId && marked.delivered === delivered && marked.seen === seen)) continue;
      changed.set(marked, { ...marked, remoteId, delivered, seen });
    } else if (!known) {
      const copy = take(received, copyOf(sent, received));
      if (copy) changed.set(copy, { ...copy, remoteId: sent.id, ...missingFile(copy, sent) });
      else added.push(sent);
      byId.set(sent.id, sent);
    }
  }
  if (!changed.size && !added.length) return messages;
  return [...messages.map((message) => changed.get(message) ?? message), ...added];
}

function serverMessage(row: Record<string, unknown>, { fileAddress }: InboxReader): ChatMessage {
  const { type, text: said, sticker, fileData, fileName, fileMime } = soundContent(row);
  const path = text(row.fileUrl);
  const id = text(row.id);
  const from = text(row.from);
  return {
    id,
    remoteId: id,
    from,
    fromName: text(row.name) || from,
    type,
    text: said,
    sticker,
    fileData: fileData || (path && fileAddress(path)),
    fileName,
    fileMime,
    at: soundTime(row.at),
    status: "sent",
    delivered: row.delivered === true,
    seen: row.seen === true,
  };
}

/** The file that was too large for the relay. */
function missingFile(
  copy: ChatMessage,
  { fileData, fileMime, text: said }: ChatMessage,
): Partial<ChatMessage> {
  if (copy.fileData || !fileData || isWithdrawn(copy)) return {};
  return { fileData, fileMime, text: copy.text === LARGE_FILE ? said : copy.text };
}
