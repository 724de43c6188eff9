import {
  closeSync,
  existsSync,
  fstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readSync,
  renameSync,
  rmSync,
} from "node:fs";
import { open, rename, rm } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { appendWhole, replaceFile, setPartAside } from "../json-file.ts";
import { jsonChunks, toBytes } from "./json-reader.ts";
import type { Change } from "./table.ts";

/** A row as the files hold it; one that is no JSON is its text. */
export type StoredRow = [table: string, key: string, row: unknown];

/** Up to this size the whole file is written at every change. */
const SMALL = 2_000_000;
const PORTION = 500_000;

/**
 * The data file and, beside it, the journals of changes that it does not hold yet. A small store is written whole at
 * every change. In a large one that would take seconds, so a change is added to the journal, and the whole file
 * follows in the background once the journal has grown to half its size. A change lays fields over a row by its key:
 * taking it in twice, or into a file that holds it already, does no harm.
 */
export class DataFile {
  #waiting: Change[] = [];
  #size = 0;
  #journalSize = 0;
  #journal = 0;
  #writing: Promise<void> | null = null;
  /** Counts the changes that were taken back. */
  #dropped = 0;

  constructor(
    private readonly path: string,
    /** The whole store's text, in pieces. */
    private readonly pieces: () => Iterable<unknown>,
  ) {}

  /** All that is stored, as changes to an empty store. What cannot be read is set aside and counts as nothing. */
  load(readFile: (text: Buffer) => StoredRow[], readChange: (line: Buffer) => StoredRow): StoredRow[] {
    mkdirSync(dirname(this.path), { recursive: true });
    const journals = this.#journals();
    this.#journal = journals.at(-1) ?? 0;
    try {
      const text = readWhole(this.path);
      const rows = readFile(text);
      this.#size = text.length;
      return [...rows, ...journals.flatMap((number) => this.#readJournal(number, readChange))];
    } catch (error) {
      const isThere = existsSync(this.path);
      const files = journals.map(this.#journalPath);
      if (isThere) files.push(this.path);
      const mark = `.unreadable-${Date.now()}`;
      for (const file of files) renameSync(file, file + mark);
      if (isThere) {
        console.error(
          `[pelmaro-online-pack] ${this.path} could not be read; it is kept with "${mark}" added`,
          error,
        );
      }
      return [];
    }
  }

  #readJournal(number: number, readChange: (line: Buffer) => StoredRow): StoredRow[] {
    const text = readWhole(this.#journalPath(number));
    this.#journalSize += text.length;
    const changes: StoredRow[] = [];
    for (let at = 0, end: number; at < text.length; at = end + 1) {
      end = text.indexOf("\n", at);
      if (end < 0) end = text.length;
      if (end === at) continue;
      try {
        changes.push(readChange(text.subarray(at, end)));
      } catch {
        // the process ended while it wrote this one, and nobody was told that it was stored
        console.warn("[pelmaro-online-pack] an unfinished change was left out");
      }
    }
    return changes;
  }

  note = (change: Change): void => void this.#waiting.push(change);

  /** Returns once all noted changes are in files, or fails and has written none. */
  save(): void {
    if (!this.#waiting.length) return;
    if (!this.#writing && this.#size + this.#journalSize < SMALL) this.#writeSmall();
    else this.#writeJournal();
    this.#waiting = [];
  }

  /** The noted changes are taken back: they go into no file. */
  drop(): void {
    if (this.#waiting.length) this.#dropped++;
    this.#waiting = [];
  }

  /** Keeps a row that cannot be read, and writes the others anew without it. */
  setAside(rows: readonly StoredRow[]): void {
    for (const [table, key, row] of rows) {
      const text = typeof row === "string" ? row : toBytes(jsonChunks(row)).toString();
      setPartAside(this.path, `${table} ${key}`.trim(), text);
    }
    if (rows.length) this.#writeSmall();
  }

  /** Resolves when no writing is under way. */
  async settled(): Promise<void> {
    await this.#writing;
  }

  #writeSmall(): void {
    const text = toBytes([...this.#portions()]);
    replaceFile(this.path, text);
    this.#size = text.length;
    this.#dropJournals(this.#journal);
    this.#journalSize = 0;
  }

  #writeJournal(): void {
    const lines = toBytes(this.#waiting.flatMap(lineOf));
    appendWhole(this.#journalPath(this.#journal), lines);
    this.#journalSize += lines.length;
    if (this.#writing || this.#journalSize < Math.max(SMALL, this.#size / 2)) return;
    this.#writing = this.#writeLarge()
      .catch((error) => console.error("[pelmaro-online-pack] the data file could not be written", error))
      .finally(() => {
        this.#writing = null;
      });
  }

  /** Changes made meanwhile are in the new journal, whether or not the file has caught them. */
  async #writeLarge(): Promise<void> {
    const done = this.#journal++;
    this.#journalSize = 0;
    const dropped = this.#dropped;
    const fresh = `${this.path}.tmp`;
    let size = 0;
    try {
      const file = await open(fresh, "w", 0o600);
      try {
        for (const portion of this.#portions()) {
          await file.writeFile(portion);
          size += portion.length;
        }
        await file.sync();
      } finally {
        await file.close();
      }
      // it may hold what was taken back; the journals have all that counts
      if (dropped !== this.#dropped) throw new Error("a change was taken back meanwhile");
      await rename(fresh, this.path);
    } catch (error) {
      await rm(fresh, { force: true });
      throw error;
    }
    this.#size = size;
    this.#dropJournals(done);
  }

  *#portions(): Generator<Buffer> {
    let chunks: (string | Buffer)[] = [];
    let size = 0;
    for (const piece of this.pieces()) {
      for (const chunk of typeof piece === "string" ? [piece] : jsonChunks(piece)) {
        chunks.push(chunk);
        size += chunk.length;
      }
      if (size < PORTION) continue;
      yield toBytes(chunks);
      chunks = [];
      size = 0;
    }
    yield toBytes(chunks);
  }

  #journalPath = (number: number) => `${this.path}.journal-${number}`;

  #journals(): number[] {
    const start = `${basename(this.path)}.journal-`;
    const names = readdirSync(dirname(this.path)).filter((name) => name.startsWith(start));
    return names
      .map((name) => Number(name.slice(start.length)))
      .filter(Number.isInteger)
      .sort((a, b) => a - b);
  }

  #dropJournals(upTo: number): void {
    for (const number of this.#journals()) {
      if (number <= upTo) rmSync(this.#journalPath(number), { force: true });
    }
  }
}

/** An empty line before each: the rest of a broken-off write spoils only itself. */
const lineOf = ([table, key, patch]: Change) => [
  `\n[${JSON.stringify(table)},${JSON.stringify(key)},`,
  ...jsonChunks(patch),
  "]\n",
];

/** Files over 2 GB are too large for one read. */
function readWhole(path: string): Buffer {
  const file = openSync(path, "r");
  try {
    const bytes = Buffer.allocUnsafe(fstatSync(file).size);
    let at = 0;
    while (at < bytes.length) {
      const read = readSync(file, bytes, at, Math.min(bytes.length - at, 1 << 30), at);
      if (!read) break;
      at += read;
    }
    return bytes.subarray(0, at);
  } finally {
    closeSync(file);
  }
}
