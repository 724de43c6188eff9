import { randomUUID } from "node:crypto";
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import {
  filledFields,
  type KeptContent,
  keptContent,
  soundContent,
} from "../../public/common/chat-content.ts";
import { Refusal } from "../../server/fields.ts";
import { appendJsonLine, readJsonLines } from "../../server/json-lines.ts";
import { type Given, MOST_KEPT } from "../../server/takes.ts";
import type { Account } from "./accounts.ts";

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

type Said = Given<"GET /online/social/dm/send">;

const NO_ROOM = "جای فایلهایی که فرستادهای روی سرور پر است؛ این فایل فرستاده نشد و در گفتگوی تو میماند.";
/** The phone announces itself every 20 seconds. */
const PRESENT_MS = 45_000;

/** Messages with files, presence and the end of a friendship; files are kept below `folder`. */
export function openSocial(folder: string, book: SocialBook) {
  const base = join(folder, "files");
  const lastSeen = new Map<string, number>();
  /** How many bytes of files each account has sent, and the log that says so after a restart. */
  const sizes = new Map<string, number>();
  const sizeLog = join(base, "sizes.log");
  const addSize = (account: string, size: number) => sizes.set(account, (sizes.get(account) ?? 0) + size);
  for (const [account, size] of readJsonLines<[string, number]>(sizeLog)) addSize(account, size);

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
      if ((sizes.get(account.id) ?? 0) + body.length > MOST_KEPT.files) throw new Refusal(NO_ROOM, 413);
      appendJsonLine(sizeLog, [account.id, body.length]);
      addSize(account.id, body.length);
      const id = randomUUID();
      const paths = [join(base, id), join(base, `${id}.type`)] as const;
      try {
        writeFileSync(paths[0], body);
        writeFileSync(paths[1], mime);
        book.addMessage({
          ...between,
          ...contentOf(said),
          name: said.name || account.name || between.from,
          type: said.type || "file",
          fileUrl: `/api/v1/online/social/file/${id}`,
          fileMime: mime,
        });
      } catch (error) {
        for (const path of paths) rmSync(path, { force: true });
        throw error;
      }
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

const idOf = (typed: string): string => typed.trim().toUpperCase();
