import { join } from "node:path";
import {
  filledFields,
  type KeptContent,
  keptContent,
  soundContent,
} from "../../public/common/chat-content.ts";
import { Refusal } from "../../server/fields.ts";
import type { Given } from "../../server/takes.ts";
import type { Account } from "./accounts.ts";
import { openSentFiles } from "./sent-files.ts";

/** A direct message as the inbox read answers it, beside its id and time. */
export interface SentMessage extends Partial<KeptContent> {
  from: string;
  to: string;
  name: string;
  type: string;
  text: string;
  /** A path on this server. */
  fileUrl?: string;
  /** The id that the sender gave it: sent anew because an answer was lost, it is still one message. */
  messageId?: string;
}

/** What these routes share with the online pack, which keeps the public ids, the friends and the messages. */
export interface SocialBook {
  /** Empty when the account has none. */
  publicIdOf(userId: string): string;
  areFriends(a: string, b: string): boolean;
  endFriendship(a: string, b: string): void;
  addMessage(message: SentMessage): void;
  /** Whether a message of this sender and id is there. */
  hasMessage(from: string, messageId: string): boolean;
  /** The addresses of files that this sender's friends have not seen yet. */
  unseenFiles(from: string): string[];
  /** Every message of `from` to `to` counts as delivered and seen. */
  markSeen(from: string, to: string): void;
}

type Said = Given<"GET /online/social/dm/send">;

/** The phone announces itself every 20 seconds. */
const PRESENT_MS = 45_000;

/** Messages with files, presence and the end of a friendship; files are kept below `folder`. */
export function openSocial(folder: string, book: SocialBook) {
  const files = openSentFiles(join(folder, "files"));
  const lastSeen = new Map<string, number>();
  const ownId = (account: Account): string => {
    const id = book.publicIdOf(account.id);
    if (!id) throw new Refusal("NO_PUBLIC_ID");
    return id;
  };
  /** The two sides of a message, once it is known that they are friends. */
  const sides = (account: Account, peer: string) => {
    const from = ownId(account);
    const to = idOf(peer);
    if (!book.areFriends(from, to)) throw new Refusal("NOT_FRIENDS");
    return { from, to };
  };
  const isThere = ({ from }: { from: string }, { messageId }: Said) =>
    !!messageId && book.hasMessage(from, messageId);

  return {
    sendText(account: Account, said: Said): void {
      if (!said.text.trim() && !said.sticker) throw new Refusal("empty");
      const between = sides(account, said.to);
      if (isThere(between, said)) return;
      const name = said.name || account.name || between.from;
      book.addMessage({ ...between, ...contentOf(said), name, type: said.type || "text" });
    },

    sendFile(account: Account, said: Said): void {
      const [, mime, data] = /^data:([\w.+-]+\/[\w.+-]+)[^,]*;base64,(.+)$/s.exec(said.fileData) ?? [];
      if (!mime || !data) throw new Refusal("INVALID_FILE");
      const between = sides(account, said.to);
      if (isThere(between, said)) return;
      const body = Buffer.from(data, "base64");
      const waiting = new Set(book.unseenFiles(between.from));
      files.add(
        account.id,
        { mime, body },
        (id) => waiting.has(addressOf(id)),
        (id) =>
          book.addMessage({
            ...between,
            ...contentOf(said),
            name: said.name || account.name || between.from,
            type: said.type || "file",
            fileUrl: addressOf(id),
            fileMime: mime,
          }),
      );
    },

    file: files.read,

    markSeen: (account: Account, peer: string): void => book.markSeen(idOf(peer), ownId(account)),

    endFriendship: (account: Account, peer: string): void => book.endFriendship(ownId(account), idOf(peer)),

    announce: (account: Account): void => void lastSeen.set(book.publicIdOf(account.id), Date.now()),

    leave: (account: Account): void => void lastSeen.delete(book.publicIdOf(account.id)),

    isPresent: (publicId: string): boolean => Date.now() - (lastSeen.get(publicId) ?? 0) < PRESENT_MS,
  };
}

/** What a message says beside its file. */
function contentOf(said: Said) {
  const { fileData, ...content } = keptContent(said);
  const { lat, lng } = soundContent(said);
  const { messageId } = said;
  return {
    ...filledFields({ ...content, lat, lng }),
    text: content.text,
    ...(messageId && { messageId }),
  };
}

const addressOf = (id: string): string => `/api/v1/online/social/file/${id}`;

const idOf = (typed: string): string => typed.trim().toUpperCase();
