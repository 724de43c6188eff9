import { readSync } from "node:fs";

const [QUOTE, BACKSLASH, COMMA, COLON] = Buffer.from('"\\,:');
const [OBJECT, OBJECT_END, LIST, LIST_END] = Buffer.from("{}[]");

/** How much of a file is read at once: more than most rows hold. */
const PORTION = 4_000_000;

/**
 * Reads a JSON text value by value, from a file in portions. The data file can be longer than any string, and most of it
 * is only kept and handed out again, never looked into.
 */
export class JsonReader {
  readonly #file: number | null;
  /** The part of the text that is in memory, from `#base` on. */
  #window: Buffer;
  #base = 0;
  #at = 0;
  /** What follows may be read once more: it stays in memory. */
  #held = Number.POSITIVE_INFINITY;

  /** From a text, or from an open file. */
  constructor(
    source: Buffer | number,
    private readonly portion = PORTION,
  ) {
    this.#file = typeof source === "number" ? source : null;
    this.#window = typeof source === "number" ? Buffer.alloc(0) : source;
  }

  /** The keys of the object, or "" for each element of the list, that comes next. The caller takes each value. */
  *members(): Generator<string> {
    const open = this.#mark();
    if (open !== OBJECT && open !== LIST) throw this.#fault();
    const end = open === OBJECT ? OBJECT_END : LIST_END;
    if (this.#peek() === end) {
      this.#at++;
      return;
    }
    for (;;) {
      const key = open === OBJECT ? this.value<string>() : "";
      if (open === OBJECT && this.#mark() !== COLON) throw this.#fault();
      yield key;
      const mark = this.#mark();
      if (mark === end) return;
      if (mark !== COMMA) throw this.#fault();
    }
  }

  value<T>(): T {
    return JSON.parse(this.#raw().toString());
  }

  /** A copy of the next value's text, which is sound JSON. */
  text(): Buffer {
    const raw = this.#raw();
    JSON.parse(raw.toString());
    return Buffer.from(raw);
  }

  /** What `read` makes of the next value, or the value's text when that is no JSON. */
  either<T>(read: () => T): T | string {
    const start = this.#at;
    this.#held = start;
    try {
      return read();
    } catch (error) {
      if (!(error instanceof SyntaxError)) throw error;
      this.#at = start;
      return this.#raw().toString();
    } finally {
      this.#held = Number.POSITIVE_INFINITY;
    }
  }

  /** Whether an object or a list comes next. */
  hasMembers(): boolean {
    const mark = this.#peek();
    return mark === OBJECT || mark === LIST;
  }

  /** Nothing may follow. */
  end(): void {
    if (this.#peek() !== undefined) throw this.#fault();
  }

  /** The next value's text, until more is read. */
  #raw(): Buffer {
    this.#peek();
    const start = this.#at;
    let at = start;
    let depth = 0;
    do {
      const byte = this.#byte(at);
      if (byte === undefined) throw this.#fault(at);
      if (byte === QUOTE) at = this.#endOfString(at);
      else {
        if (byte === OBJECT || byte === LIST) depth++;
        else if (byte === OBJECT_END || byte === LIST_END) depth--;
        else if (!depth) {
          at = this.#endOfWord(at);
          break;
        }
        at++;
      }
    } while (depth > 0);
    this.#at = at;
    return this.#window.subarray(start - this.#base, at - this.#base);
  }

  /** A number, true, false or null. */
  #endOfWord(start: number): number {
    let at = start;
    while (/[\w.+-]/.test(String.fromCharCode(this.#byte(at) ?? 0))) at++;
    if (at === start) throw this.#fault(at);
    return at;
  }

  #endOfString(start: number): number {
    let at = start + 1;
    for (;;) {
      const found = this.#window.indexOf(QUOTE!, at - this.#base);
      if (found < 0) {
        at = this.#base + this.#window.length;
        if (!this.#readOn()) throw this.#fault(at);
        continue;
      }
      let escapes = 0;
      while (this.#window[found - 1 - escapes] === BACKSLASH) escapes++;
      at = this.#base + found + 1;
      if (escapes % 2 === 0) return at;
    }
  }

  #mark(): number | undefined {
    const mark = this.#peek();
    this.#at++;
    return mark;
  }

  #peek(): number | undefined {
    let byte = this.#byte(this.#at);
    while (byte! <= 32) byte = this.#byte(++this.#at);
    return byte;
  }

  #byte(at: number): number | undefined {
    const byte = this.#window[at - this.#base];
    return byte === undefined && this.#readOn() ? this.#window[at - this.#base] : byte;
  }

  /** Takes the next portion of the file into memory, and lets go of what has been read; false at the end. */
  #readOn(): boolean {
    if (this.#file === null) return false;
    const from = Math.min(this.#held, this.#at);
    const left = this.#window.subarray(from - this.#base);
    // a long row doubles its room, and is not copied for every portion
    const room = Buffer.allocUnsafe(left.length + Math.max(this.portion, left.length));
    left.copy(room);
    const read = readSync(this.#file, room, left.length, room.length - left.length, null);
    this.#window = room.subarray(0, left.length + read);
    this.#base = from;
    return read > 0;
  }

  #fault = (at = this.#at) => new SyntaxError(`no JSON at byte ${at}`);
}

type Chunk = string | Buffer;

/** The JSON text of a value in which a Buffer stands for text that is JSON already, and a Map for an object. */
export function jsonChunks(value: unknown, chunks: Chunk[] = []): Chunk[] {
  if (Buffer.isBuffer(value)) chunks.push(value);
  else if (value instanceof Map) objectChunks([...value], chunks);
  else if (holdsText(value)) objectChunks(Object.entries(value), chunks);
  else chunks.push(JSON.stringify(value));
  return chunks;
}

export const toBytes = (chunks: Chunk[]): Buffer =>
  Buffer.concat(chunks.map((chunk) => (typeof chunk === "string" ? Buffer.from(chunk) : chunk)));

function holdsText(value: unknown): value is object {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return false;
  for (const field in value) {
    const one = (value as Record<string, unknown>)[field];
    if (one instanceof Map || Buffer.isBuffer(one)) return true;
  }
  return false;
}

function objectChunks(entries: [string, unknown][], chunks: Chunk[]): void {
  let before = "{";
  for (const [key, value] of entries) {
    if (value === undefined) continue;
    chunks.push(`${before}${JSON.stringify(key)}:`);
    jsonChunks(value, chunks);
    before = ",";
  }
  chunks.push(before === "{" ? "{}" : "}");
}
