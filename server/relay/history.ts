import { constants } from "node:buffer";
import {
  closeSync,
  existsSync,
  fstatSync,
  ftruncateSync,
  openSync,
  readFileSync,
  rmSync,
  statSync,
  writeSync,
} from "node:fs";
import type { KeptContent } from "../../public/common/chat-content.ts";
import { isObject } from "../../public/common/json.ts";
import { replaceFile, setAside } from "../json-file.ts";
import { appendJsonLine, linesOf, readJsonLines } from "../json-lines.ts";
import { firstToGo, newestFairly } from "../shares.ts";

/** A message as it is kept, forwarded and replayed. */
export interface StoredMessage extends KeptContent {
  type: "msg";
  id: string;
  from: string;
  fromName: string;
  fromAvatar: string;
  to: string;
  msgType: string;
  at: unknown;
  deletedForAll?: true;
  /** Its text is no longer the first one. */
  edited?: true;
}

/** The latest messages, in memory and in a file. Each change is in the file when its call returns, or the call throws. */
export interface History {
  readonly messages: readonly StoredMessage[];
  /** The first message from this number on; each has a greater one than those before it. */
  from(number: number): { message: StoredMessage; number: number } | undefined;
  /** The number that the next message gets. */
  readonly end: number;
  add(message: StoredMessage): void;
  /** Whether a message of this sender and id is among them. */
  holds(message: StoredMessage): boolean;
  /** How many characters of files the messages of this sender hold. */
  filesOf(sender: string): number;
  /** Puts other values into a stored message. */
  change(message: StoredMessage, values: Partial<StoredMessage>): void;
}

const START = '"messages":[';
const END = "\n]}";
const BLANK = 32;
/** Blanks that the file may hold beside its messages before it is written anew. */
const SPARE_BYTES = 65_536;
/** Up to this size the file is written whole for a changed message. */
const SMALL = 2_000_000;

/** What was laid over a message, found by its sender and id. */
type Change = [from: string, id: string, values: Partial<StoredMessage>];

/**
 * The file is one JSON object whose `messages` stand on a line each. A new message is written over the end, and the
 * one that goes is blanked out where it stands, so that a message costs the same however long the history is. Now and then
 * the file is written whole beside the old one and takes its place. So it is for a changed message, too; beside a large
 * file the change goes to a log, `.changes`, until then.
 */
export function openHistory(file: string, limit: number): History {
  const { messages, others } = load(file);
  const log = `${file}.changes`;
  for (const [from, id, values] of readJsonLines<Change>(log)) {
    const message = messages.find((one) => one.id === id && one.from === from);
    if (message) Object.assign(message, values);
  }
  messages.splice(0, messages.length, ...newestFairly(messages, limit, senderOf));
  const numbers = messages.map((_, at) => at);
  let end = messages.length;
  const keyOf = ({ from, id }: StoredMessage) => JSON.stringify([from, id]);
  const held = new Set(messages.map(keyOf));
  const files = new Map<string, number>();
  const countFile = ({ from, fileData }: Partial<StoredMessage>, sign: 1 | -1 = 1) => {
    const left = (files.get(from!) ?? 0) + sign * (fileData?.length ?? 0);
    if (left) files.set(from!, left);
    else files.delete(from!);
  };
  for (const message of messages) countFile(message);
  /** Where each message's line lies in the file. */
  let lines: { at: number; size: number }[] = [];
  /** How many bytes of the file are blanks in the place of older messages. */
  let blanks = 0;
  /** The file as it was left; another file, or another size, means that somebody else has been at it. */
  let left = { ino: -1, size: -1 };

  const writeWhole = (kept: StoredMessage[]) => {
    const texts = kept.map((message) => `\n${JSON.stringify(message)}`);
    const start = JSON.stringify(others).slice(0, -1) + (Object.keys(others).length ? "," : "") + START;
    replaceFile(file, [start, ...texts.map((text, i) => (i ? `,${text}` : text)), END]);
    rmSync(log, { force: true });
    let at = Buffer.byteLength(start);
    lines = texts.map((text) => {
      const line = { at, size: Buffer.byteLength(text) };
      at += line.size + ",".length;
      return line;
    });
    blanks = 0;
    left = statSync(file);
  };

  /** False when the file is not as it was left, or holds more blanks than messages. */
  const writeAtEnd = (message: StoredMessage, gone: number): boolean => {
    if (!lines.length || 2 * blanks > left.size + SPARE_BYTES || !existsSync(file)) return false;
    const fd = openSync(file, "r+");
    try {
      const { ino, size } = fstatSync(fd);
      if (ino !== left.ino || size !== left.size) return false;
      const line = `\n${JSON.stringify(message)}`;
      const end = size - END.length;
      try {
        writeAll(fd, `,${line}${END}`, end);
      } catch (error) {
        // the old end fits again where it stood
        writeAll(fd, END, end);
        ftruncateSync(fd, size);
        throw error;
      }
      lines.push({ at: end + ",".length, size: Buffer.byteLength(line) });
      if (gone >= 0) blankOut(fd, lines.splice(gone, 1)[0]!);
      left = fstatSync(fd);
      return true;
    } finally {
      closeSync(fd);
    }
  };

  /** Nothing but blanks stands there from now on. */
  const blankOut = (fd: number, { at, size }: { at: number; size: number }) => {
    writeAll(fd, " ".repeat(size + ",".length), at);
    blanks += size + ",".length;
  };

  return {
    messages,
    from(number) {
      const at = firstAtLeast(numbers, number);
      return at < numbers.length ? { message: messages[at]!, number: numbers[at]! } : undefined;
    },
    get end() {
      return end;
    },
    add(message) {
      const all = [...messages, message];
      const gone = all.length > limit ? firstToGo(all, limit, senderOf) : -1;
      if (!writeAtEnd(message, gone)) writeWhole(all.filter((_, at) => at !== gone));
      messages.push(message);
      numbers.push(end++);
      held.add(keyOf(message));
      countFile(message);
      if (gone < 0) return;
      const [left] = messages.splice(gone, 1);
      numbers.splice(gone, 1);
      held.delete(keyOf(left!));
      countFile(left!, -1);
    },
    holds: (message) => held.has(keyOf(message)),
    filesOf: (sender) => files.get(sender) ?? 0,
    change(message, values) {
      const changes = existsSync(log) ? statSync(log).size : 0;
      if (left.size > SMALL && changes < left.size / 2) {
        appendJsonLine(log, [message.from, message.id, values] satisfies Change);
      } else {
        const changed = { ...message, ...values };
        writeWhole(messages.map((other) => (other === message ? changed : other)));
      }
      countFile(message, -1);
      Object.assign(message, values);
      countFile(message);
    },
  };
}

const senderOf = ({ from }: StoredMessage): string => from;

/** In numbers that rise. */
function firstAtLeast(numbers: readonly number[], least: number): number {
  let low = 0;
  let high = numbers.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (numbers[middle]! < least) low = middle + 1;
    else high = middle;
  }
  return low;
}

function writeAll(fd: number, text: string, position: number): void {
  const bytes = Buffer.from(text);
  for (let done = 0; done < bytes.length; ) {
    done += writeSync(fd, bytes, done, bytes.length - done, position + done);
  }
}

interface Content {
  messages: StoredMessage[];
  /** What else the file holds; it is written back unchanged. */
  others: Record<string, unknown>;
}

function load(file: string): Content {
  if (!existsSync(file)) return { messages: [], others: {} };
  // nobody but the relay writes a file that is longer than a string can be
  if (statSync(file).size > constants.MAX_STRING_LENGTH) return readableLines(file);
  const content = parse(readFileSync(file));
  if (content) return content;
  const lines = readableLines(file);
  setAside(file);
  return lines;
}

function parse(text: string | Buffer): Content | null {
  try {
    const content: unknown = JSON.parse(text.toString());
    if (!isObject(content) || Array.isArray(content)) return null;
    const { messages = [], ...others } = content;
    return Array.isArray(messages) ? { messages: messages.filter(isMessage), others } : null;
  } catch {
    return null;
  }
}

/** What a machine that stopped in the middle of a write has left. */
function readableLines(file: string): Content {
  let others: Content["others"] | undefined;
  const messages: StoredMessage[] = [];
  for (const bytes of linesOf(file)) {
    // the blanks in the place of older messages may be longer than a string
    const line = bytes.toString("utf8", 0, bytes.findLastIndex((byte) => byte !== BLANK) + 1);
    if (!others) others = parse(`${line}]}`)?.others ?? {};
    else messages.push(...(parse(`{${START}${line.replace(/,$/, "")}]}`)?.messages ?? []));
  }
  return { messages, others: others ?? {} };
}

/** The relay wrote them itself; only what cannot be a message at all is left out. */
const isMessage = (value: unknown): value is StoredMessage => isObject(value) && !Array.isArray(value);
