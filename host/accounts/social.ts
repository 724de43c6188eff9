import { randomUUID } from "node:crypto";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import {
  filledFields,
  type KeptContent,
  keptContent,
  soundContent,
} from "../../public/common/chat-content.ts";
import type { Account } from "./accounts.ts";
import { Refusal, textOf } from "./refusal.ts";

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
  /** Every message of `from` to `to` counts as delivered and seen. */
  markSeen(from: string, to: string): void;
}

const MAX_ID = 100;
const MAX_FILE = 30_000_000;
/** The phone announces itself every 20 seconds. */
const PRESENT_MS = 45_000;

/** Messages with files, presence and the end of a friendship; files are kept below `folder`. */
export function openSocial(folder: string, book: SocialBook) {
  const base = join(folder, "files");
  const lastSeen = new Map<string, number>();

  const ownId = (account: Account): string => {
    const id = book.publicIdOf(account.id);
    if (!id) throw new Refusal(400, "NO_PUBLIC_ID");
    return id;
  };
  /** The two sides of a message, once it is known that they are friends. */
  const sides = (account: Account, peer: unknown) => {
    const from = ownId(account);
    const to = idOf(peer);
    if (!book.areFriends(from, to)) throw new Refusal(400, "NOT_FRIENDS");
    return { from, to };
  };
  const isThere = ({ from }: { from: string }, { messageId }: Record<string, unknown>) =>
    !!messageId && book.hasMessage(from, cut(messageId, MAX_ID));
  const nameOf = (account: Account, name: unknown, from: string) => cut(name, 80) || account.name || from;

  return {
    sendText(account: Account, sent: Record<string, unknown>): void {
      if (!textOf(sent.text).trim() && !sent.sticker) throw new Refusal(400, "empty");
      const between = sides(account, sent.to);
      if (isThere(between, sent)) return;
      book.addMessage({
        ...between,
        ...saidIn(sent),
        name: nameOf(account, sent.name, between.from),
        type: cut(sent.type, 30) || "text",
      });
    },

    sendFile(account: Account, to: unknown, sent: Record<string, unknown>): void {
      const [, mime, body] =
        /^data:([\w.+-]+\/[\w.+-]+)[^,]*;base64,(.+)$/s.exec(textOf(sent.fileData)) ?? [];
      if (!mime || !body) throw new Refusal(400, "INVALID_FILE");
      if (body.length > MAX_FILE) throw new Refusal(400, "FILE_TOO_LARGE");
      const between = sides(account, to);
      if (isThere(between, sent)) return;
      const id = randomUUID();
      mkdirSync(base, { recursive: true });
      writeFileSync(join(base, id), Buffer.from(body, "base64"));
      writeFileSync(join(base, `${id}.type`), mime);
      book.addMessage({
        ...between,
        ...saidIn(sent),
        name: nameOf(account, sent.name, between.from),
        type: cut(sent.type, 30) || "file",
        fileUrl: `/api/v1/online/social/file/${id}`,
        fileMime: mime,
      });
    },

    /** A file by its id, which only the two sides of the conversation know. */
    file(id: string): { mime: string; body: Buffer } | null {
      if (!/^[\w-]+$/.test(id)) return null;
      try {
        return {
          mime: readFileSync(join(base, `${id}.type`), "utf8"),
          body: readFileSync(join(base, id)),
        };
      } catch {
        return null;
      }
    },

    markSeen: (account: Account, peer: unknown): void => book.markSeen(idOf(peer), ownId(account)),

    endFriendship: (account: Account, peer: unknown): void => book.endFriendship(ownId(account), idOf(peer)),

    announce: (account: Account): void => void lastSeen.set(book.publicIdOf(account.id), Date.now()),

    leave: (account: Account): void => void lastSeen.delete(book.publicIdOf(account.id)),

    isPresent: (publicId: string): boolean => Date.now() - (lastSeen.get(publicId) ?? 0) < PRESENT_MS,
  };
}

/** What a message says beside its file. */
function saidIn(sent: Record<string, unknown>) {
  const { fileData, ...said } = keptContent(sent);
  const { lat, lng } = soundContent(sent);
  const messageId = cut(sent.messageId, MAX_ID);
  return {
    ...filledFields({ ...said, lat, lng }),
    text: said.text,
    ...(messageId && { messageId }),
  };
}

const idOf = (typed: unknown): string => textOf(typed).trim().toUpperCase();

const cut = (value: unknown, length: number): string => textOf(value).slice(0, length);
