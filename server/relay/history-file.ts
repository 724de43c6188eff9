import { constants } from "node:buffer";
import {
  closeSync,
  copyFileSync,
  fstatSync,
  ftruncateSync,
  openSync,
  readFileSync,
  rmSync,
  statSync,
  writeSync,
} from "node:fs";
import { isObject } from "../../public/common/json.ts";
import { ifThere, replaceFile, setAside } from "../json-file.ts";
import { appendJsonLine, linesOf, readJsonLines } from "../json-lines.ts";
import type { StoredMessage } from "./history.ts";

/** The messages on the disk. What a call was given is there when it returns; else it throws, and nothing has changed. */
export interface HistoryFile {
  /** What it held when it was opened. */
  messages: StoredMessage[];
  /** Puts a message at the end, in the place of an older one when that has to go. */
  add(message: StoredMessage, gone?: StoredMessage): void;
  /** Notes the other values of a message, which then get into it. */
  change(message: StoredMessage, values: Partial<StoredMessage>): void;
}

const START = '"messages":[';
const END = "\n]}";
const BLANK = 32;
/** Blanks that the file may hold beside its messages before it is written anew. */
const SPARE_BYTES = 65_536;
/** However small the file is, so long a log may stand beside it. */
const SHORT_LOG = 1_000_000;
/** So much is written at a time. */
const PORTION = 1_000_000;

/** A changed message, found by its sender and id. Null: from here on another message has these. */
type Change = [from: string, id: string, values: Partial<StoredMessage> | null];

export const keyOf = ({ from, id }: Pick<StoredMessage, "from" | "id">): string => JSON.stringify([from, id]);

/**
 * The file is one JSON object whose `messages` stand on a line each. A new message is written over the end, and the
 * one that goes is blanked out where it stands; a changed one goes to a log beside the file, `.changes`. So each costs
 * the same however long the history is. When blanks or log have outgrown the messages, the file is written whole beside
 * the old one and takes its place.
 */
export function openHistoryFile(
  file: string,
  keptOf: (messages: StoredMessage[]) => StoredMessage[],
): HistoryFile {
  const log = `${file}.changes`;
  const { messages: found, others } = load(file);
  const changes = new Map<string, Partial<StoredMessage> | null>();
  for (const [from, id, values] of readJsonLines<Change>(log)) {
    const key = keyOf({ from, id });
    changes.set(key, values && { ...changes.get(key), ...values });
  }
  for (const message of found) Object.assign(message, changes.get(keyOf(message)));
  const messages = keptOf(found);

  /** Where the text of each message lies in the file. */
  const places = new Map(messages.map((message) => [message, { at: 0, size: 0 }]));
  /** Whom the log is about. */
  const logged = new Set(changes.keys());
  let logSize = 0;
  /** How many bytes of the file are blanks in the place of older messages. */
  let blanks = 0;
  /** The file as it was left; another file, or another size, means that somebody else has been at it. */
  let left = { ino: -1, size: -1 };

  const writeWhole = () => {
    // the places are noted anew on the way: until all is written they fit no file
    left = { ino: -1, size: -1 };
    replaceFile(file, inPortions(texts()));
    left = statSync(file);
    blanks = 0;
    // stopped before this, the next start finds changes that the file holds already
    rmSync(log, { force: true });
    logged.clear();
    logSize = 0;
  };
  function* texts() {
    const start = JSON.stringify(others).slice(0, -1) + (Object.keys(others).length ? "," : "") + START;
    yield start;
    let at = Buffer.byteLength(start);
    let comma = "";
    for (const [message, place] of places) {
      const text = JSON.stringify(message);
      yield `${comma}\n${text}`;
      place.at = at + comma.length + 1;
      place.size = Buffer.byteLength(text);
      at = place.at + place.size;
      comma = ",";
    }
    yield END;
  }
  const tidy = () => {
    const now = statSync(file, { throwIfNoEntry: false });
    const isAsLeft = now?.ino === left.ino && now.size === left.size;
    if (!isAsLeft || 2 * blanks > left.size + SPARE_BYTES || logSize > left.size + SHORT_LOG) writeWhole();
  };

  try {
    tidy();
  } catch (error) {
    // whoever is away can still fetch his messages; new ones are refused until there is room
    console.error(`${file} could not be written`, error);
  }

  return {
    messages,
    add(message, gone) {
      tidy();
      const key = keyOf(message);
      if (logged.has(key)) note([message.from, message.id, null]);
      logged.delete(key);
      const fd = openSync(file, "r+");
      try {
        const comma = places.size ? "," : "";
        const text = JSON.stringify(message);
        const end = left.size - END.length;
        try {
          writeAll(fd, `${comma}\n${text}${END}`, end);
        } catch (error) {
          // the old end fits again where it stood
          writeAll(fd, END, end);
          ftruncateSync(fd, left.size);
          throw error;
        }
        // its line's end stays: a stop in the middle of this spoils no other line
        const old = gone && places.get(gone);
        if (old) writeAll(fd, " ".repeat(old.size + ",".length), old.at);
        left = fstatSync(fd);
        places.set(message, { at: end + comma.length + 1, size: Buffer.byteLength(text) });
        if (!old) return;
        places.delete(gone);
        blanks += old.size + ",".length;
      } finally {
        closeSync(fd);
      }
    },
    change(message, values) {
      tidy();
      note([message.from, message.id, values]);
      logged.add(keyOf(message));
    },
  };

  function note(change: Change): void {
    logSize += appendJsonLine(log, change);
  }
}

function* inPortions(texts: Iterable<string>): Generator<string> {
  let portion = "";
  for (const text of texts) {
    portion += text;
    if (portion.length < PORTION) continue;
    yield portion;
    portion = "";
  }
  yield portion;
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

const load = (file: string): Content => ifThere(file, () => contentOf(file)) ?? { messages: [], others: {} };

function contentOf(file: string): Content {
  // nobody but the relay writes a file that is longer than a string can be
  if (statSync(file).size > constants.MAX_STRING_LENGTH) return readableLines(file);
  const content = parse(readFileSync(file));
  if (content) return content;
  // it stays in its place as well, until what is whole in it has taken that
  setAside(file, copyFileSync);
  return readableLines(file);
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
