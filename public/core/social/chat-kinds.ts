import type { ChatContent, ChatKind } from "../../common/chat-content.ts";
import { own } from "../../common/own.ts";

/** What each kind of message needs, how it reads in a list, and how it travels. Its look is the conversation's. */

type Said = Partial<ChatContent>;

interface Kind {
  /** Whether there is what the kind needs to be sent. */
  isComplete(content: ChatContent): boolean;
  /** The line that stands for the message in the list of conversations. */
  preview(message: Said): string;
  /** Whether two messages of the kind say the same. */
  isSame(a: Said, b: Said): boolean;
  /** The text that its copy on the social server has; a kind without one goes as a file. */
  copyText?(message: Said): string;
  /** The types of the files that it may hold. */
  files?: RegExp;
}

/** An older social server has kept no more of a text. */
const OLDER_COPY = 2000;

const fileOf = (files: RegExp, preview: Kind["preview"]): Kind => ({
  isComplete: ({ fileData }) => fileData !== "",
  preview,
  isSame: (a, b) => a.fileName === b.fileName,
  files,
});

export const KINDS: Record<ChatKind, Kind> = {
  text: {
    isComplete: ({ text }) => text !== "",
    preview: ({ text = "" }) => text,
    isSame: (a, b) => a.text?.slice(0, OLDER_COPY) === b.text?.slice(0, OLDER_COPY),
    copyText: ({ text = "" }) => text,
  },
  sticker: {
    isComplete: ({ sticker }) => sticker !== "",
    preview: ({ sticker }) => sticker || "استیکر",
    isSame: (a, b) => a.sticker === b.sticker,
    copyText: () => "sticker",
  },
  image: fileOf(/^image\//i, ({ fileName }) => fileName || "تصویر"),
  video: fileOf(/^video\//i, ({ fileName }) => fileName || "ویدیو"),
  voice: fileOf(/^(audio|video)\//i, () => "پیام صوتی"),
  location: {
    isComplete: ({ lat, lng }) => lat !== null && lng !== null,
    preview: () => "موقعیت مکانی",
    isSame: (a, b) => a.lat === b.lat && a.lng === b.lng,
    copyText: ({ locLabel }) => locLabel || "موقعیت مکانی",
  },
  file: fileOf(/^/, ({ fileName }) => fileName || "فایل"),
};

/** A message of a kind that this version does not know reads as its text. */
export const kindOf = ({ type = "text" }: Said): Kind => own(KINDS, type) ?? KINDS.text;

/** The kind that a file of this type travels as. */
export const kindOfFile = (mime: string): ChatKind =>
  (Object.keys(KINDS) as ChatKind[]).find((kind) => KINDS[kind].files?.test(mime)) ?? "file";
