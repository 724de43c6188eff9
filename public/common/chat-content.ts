import type { Json } from "./json.ts";

/** What a chat message says, beside who sent it and when. Phones and relay pass on these fields, and no others. */

export const CHAT_KINDS = ["text", "sticker", "image", "video", "voice", "location", "file"] as const;
export type ChatKind = (typeof CHAT_KINDS)[number];

export const text = (value: unknown): string =>
  typeof value === "string" ? value : typeof value === "number" ? String(value) : "";

/** A value as text, whatever a client has put there, cut to its length in UTF-16 units. */
export function textOf(value: unknown, length = Number.POSITIVE_INFINITY): string {
  if (!value) return "";
  try {
    return String(value).slice(0, length);
  } catch {
    // an object whose own members stand in the way of its text form
    return "";
  }
}

interface Field<T, Kept = T> {
  empty: T;
  /** As a phone takes it from whoever has sent it. */
  read(value: unknown): T;
  /** As the relay keeps it. */
  keep(value: unknown): Kept;
}

const textUpTo = (most?: number): Field<string> => ({
  empty: "",
  read: text,
  keep: (value) => textOf(value, most),
});

const amount: Field<number> = {
  empty: 0,
  read(value) {
    const number = Number(text(value));
    return Number.isFinite(number) && number > 0 ? number : 0;
  },
  keep(value) {
    try {
      return Number(value) || 0;
    } catch {
      return 0;
    }
  },
};

/** Null for what is no position. */
const degreesUpTo = (most: number): Field<number | null, unknown> => ({
  empty: null,
  read(value) {
    const number = text(value).trim() === "" ? Number.NaN : Number(value);
    return Math.abs(number) <= most ? number : null;
  },
  keep: (value) => value,
});

/** The longest text that one message carries, over the relay and over the social server. */
export const MOST_TEXT = 20_000;

export const FIELDS = {
  text: textUpTo(MOST_TEXT),
  sticker: textUpTo(2000),
  fileName: textUpTo(255),
  /** The file as a data address, or where it lies on the social server. */
  fileData: textUpTo(),
  fileMime: textUpTo(100),
  fileSize: amount,
  lat: degreesUpTo(90),
  lng: degreesUpTo(180),
  locLabel: textUpTo(500),
  /** Of a voice note, in seconds. */
  duration: amount,
};

/** So far back a longer text is parted at a blank, if there is one. */
const NEAR_END = 500;

/** A text as messages that each carry a piece of it; together they are the whole. */
export function piecesOf(long: string): string[] {
  const pieces: string[] = [];
  let rest = long;
  while (rest.length > MOST_TEXT) {
    const blank = rest.slice(MOST_TEXT - NEAR_END, MOST_TEXT).search(/\s\S*$/);
    // never between the two halves of a character
    const whole = /[\ud800-\udbff]/.test(rest[MOST_TEXT - 1]!) ? MOST_TEXT - 1 : MOST_TEXT;
    const end = blank < 0 ? whole : MOST_TEXT - NEAR_END + blank + 1;
    pieces.push(rest.slice(0, end));
    rest = rest.slice(end);
  }
  return [...pieces, rest].filter((piece) => piece.trim());
}

type Fields = typeof FIELDS;
type Values<How extends keyof Field<unknown>> = {
  [Name in keyof Fields]: Fields[Name][How] extends (value: unknown) => infer T ? T : Fields[Name][How];
};

export interface ChatContent extends Values<"read"> {
  type: ChatKind;
}
export type KeptContent = Values<"keep">;

const each = (value: (field: Field<unknown>, name: string) => unknown) =>
  Object.fromEntries(Object.entries(FIELDS).map(([name, field]) => [name, value(field, name)]));

/** The content among values of any type. */
export const soundContent = (values: Json): ChatContent => ({
  type: CHAT_KINDS.find((kind) => kind === values.type) ?? "text",
  ...(each(({ read }, name) => read(values[name])) as Values<"read">),
});

/** Only the fields that say anything. */
export const filledFields = (content: Json): Json =>
  Object.fromEntries(
    Object.entries(FIELDS).flatMap(([name, { empty }]) =>
      [empty, undefined].includes(content[name] as string) ? [] : [[name, content[name]]],
    ),
  );

export const keptContent = (values: Json): KeptContent =>
  each(({ keep }, name) => keep(values[name])) as KeptContent;

const { fileMime, fileSize, ...said } = each(({ empty }) => empty) as Values<"empty">;

/** What is left of a message that its sender has withdrawn. */
export const WITHDRAWN = { deletedForAll: true, ...said } as const;
