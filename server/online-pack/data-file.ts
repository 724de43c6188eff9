import {
  closeSync,
  fstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
} from "node:fs";
import { open, rename, rm } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { appendWhole, ifThere, NotLoaded, replaceFile, setPartAside } from "../json-file.ts";
import { linesOf } from "../json-lines.ts";
import { JsonReader, jsonChunks, toBytes } from "./json-reader.ts";
import type { Change } from "./table.ts";

/** A row as the files hold it; one that is no JSON is its text. */
export type StoredRow = [table: string, key: string, row: unknown];

type ReadFile = (reader: JsonReader) => Iterable<StoredRow>;
type ReadChange = (reader: JsonReader) => StoredRow;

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

  /**
   * All that is stored, one after the other, as changes to an empty store. `forget` hears when the file turns out to be
   * no JSON: it is set aside, and nothing that came of it counts.
   */
  *load(readFile: ReadFile, readChange: ReadChange, forget: () => void): Generator<StoredRow> {
    try {
      mkdirSync(dirname(this.path), { recursive: true });
      const journals = this.#journals();
      this.#journal = journals.at(-1) ?? 0;
      const open = () => openSync(this.path, "r");
      const file = journals.length ? open() : ifThere(this.path, open);
      if (file === undefined) return;
      try {
        this.#size = fstatSync(file).size;
        yield* readFile(new JsonReader(file));
      } catch (error) {
        if (!(error instanceof SyntaxError)) throw error;
        forget();
        this.#setAllAside(journals, error);
        return;
      } finally {
        closeSync(file);
      }
      for (const number of journals) yield* this.#readJournal(number, readChange);
    } catch (error) {
      throw error instanceof NotLoaded ? error : new NotLoaded(this.path, error);
    }
  }

  /** The file last: without it nobody would know what the journals belong to. */
  #setAllAside(journals: readonly number[], error: SyntaxError): void {
    const mark = `.unreadable-${Date.now()}`;
    for (const file of [...journals.map(this.#journalPath), this.path]) renameSync(file, file + mark);
    this.#size = 0;
    console.error(
      `[pelmaro-online-pack] ${this.path} could not be read; it is kept with "${mark}" added`,
      error,
    );
  }

  *#readJournal(number: number, readChange: ReadChange): Generator<StoredRow> {
    for (const line of linesOf(this.#journalPath(number))) {
      this.#journalSize += line.length + 1;
      if (!line.length) continue;
      let change: StoredRow;
      try {
        change = readChange(new JsonReader(line));
      } catch (error) {
        if (!(error instanceof SyntaxError)) throw error;
        // the process ended while it wrote this one, and nobody was told that it was stored
        console.warn("[pelmaro-online-pack] an unfinished change was left out");
        continue;
      }
      yield change;
    }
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

  /** Keeps rows that cannot be read, and writes the others anew without them. */
  setAside(rows: readonly StoredRow[]): void {
    if (!rows.length) return;
    try {
      for (const [table, key, row] of rows) {
        const text = typeof row === "string" ? row : toBytes(jsonChunks(row)).toString();
        setPartAside(this.path, `${table} ${key}`.trim(), text);
      }
    } catch (error) {
      // any later write would lose them
      throw new NotLoaded(this.path, error);
    }
    try {
      this.#writeSmall();
    } catch (error) {
      console.error("[pelmaro-online-pack] the data file could not be written", error);
    }
  }

  /** Resolves when no writing is under way. */
  async settled(): Promise<void> {
    await this.#writing;
  }

  #writeSmall(): void {
    replaceFile(this.path, this.#portions());
    this.#size = statSync(this.path).size;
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
