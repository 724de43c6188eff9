const [QUOTE, BACKSLASH, COMMA, COLON] = Buffer.from('"\\,:');
const [OBJECT, OBJECT_END, LIST, LIST_END] = Buffer.from("{}[]");

/**
 * Reads a JSON text piece by piece. The data file can be longer than any string, and most of it is only kept and
 * handed out again, never looked into.
 */
export class JsonReader {
  #at = 0;

  constructor(readonly bytes: Buffer) {}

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

  /** What `read` makes of the next value, or the value's text when that fails. */
  either<T>(read: () => T): T | string {
    const start = this.#at;
    try {
      return read();
    } catch {
      this.#at = start;
      return this.#raw().toString();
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

  #raw(): Buffer {
    this.#peek();
    const start = this.#at;
    let depth = 0;
    do {
      const byte = this.bytes[this.#at];
      if (byte === undefined) throw this.#fault();
      if (byte === QUOTE) this.#passString();
      else {
        if (byte === OBJECT || byte === LIST) depth++;
        else if (byte === OBJECT_END || byte === LIST_END) depth--;
        else if (!depth) return this.#word(start);
        this.#at++;
      }
    } while (depth > 0);
    return this.bytes.subarray(start, this.#at);
  }

  /** A number, true, false or null. */
  #word(start: number): Buffer {
    while (/[\w.+-]/.test(String.fromCharCode(this.bytes[this.#at] ?? 0))) this.#at++;
    if (this.#at === start) throw this.#fault();
    return this.bytes.subarray(start, this.#at);
  }

  #passString(): void {
    let end = this.#at;
    let escapes: number;
    do {
      end = this.bytes.indexOf(QUOTE!, end + 1);
      if (end < 0) throw this.#fault();
      escapes = 0;
      while (this.bytes[end - 1 - escapes] === BACKSLASH) escapes++;
    } while (escapes % 2);
    this.#at = end + 1;
  }

  #mark(): number | undefined {
    const mark = this.#peek();
    this.#at++;
    return mark;
  }

  #peek(): number | undefined {
    while (this.bytes[this.#at]! <= 32) this.#at++;
    return this.bytes[this.#at];
  }

  #fault = () => new SyntaxError(`no JSON at byte ${this.#at}`);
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
