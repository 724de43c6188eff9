import { existsSync, readFileSync, renameSync, rmSync, statSync } from "node:fs";
import { isObject, type Json } from "../public/common/json.ts";
import { own } from "../public/common/own.ts";
import {
  appendWhole,
  ifThere,
  NotLoaded,
  replaceFile,
  replaceInBackground,
  setAside,
  setPartAside,
} from "./json-file.ts";
import { linesOf } from "./json-lines.ts";
import { toJson } from "./raw-json.ts";

/** What is laid over the row under the key, or null when the row goes. */
export type Change = [table: string, key: string, patch: object | null];
/** As it was found: a row of a list has no key yet, and one that is no JSON is its text. */
type StoredRow = [table: string, key: string, row: unknown];

/** The whole of what is kept: tables, and other values as JSON, in objects within one another. */
export interface Content {
  [name: string]: ReadonlyMap<string, object> | readonly object[] | Buffer | Content;
}

/** However small the file is, so long a log may stand beside it. */
const SHORT_LOG = 500_000;
const COMMA = 44;

const writings = new Set<Promise<void>>();
/** Resolves when this process writes no data file anew. */
export const settled = async (): Promise<void> => void (await Promise.all(writings));

/**
 * How a server keeps its data: in memory, in a JSON file with a line for each row, and in a log of the changes since. A
 * change costs the same however much there is. Once the log has outgrown the file, that is written anew in the
 * background, and the log begins again. A change that the file holds already does no harm when it is read once more.
 */
export class DataFile {
  #size = 0;
  #logSize = 0;
  #isBeingWritten = false;
  readonly #log: string;
  /** The log up to the moment from which the file is being written anew. */
  readonly #formerLog: string;

  constructor(
    private readonly path: string,
    private readonly content: () => Content,
  ) {
    this.#log = `${path}.log`;
    this.#formerLog = `${path}.log.old`;
  }

  /**
   * Hands over all that is stored, as changes to an empty store. What `take` answers false to is kept aside, and so are
   * the changes to it: `needsRow` tells of a change that it is no row by itself, and has none to be laid over.
   */
  load(take: (...row: StoredRow) => boolean, needsRow: (...change: [string, string, Json]) => boolean): void {
    let isSound = true;
    const parts = this.content();
    const refused = new Set<string>();
    const aside = (name: string, part: unknown) => {
      setPartAside(this.path, name.trim(), part);
      isSound = false;
    };
    const give = ([table, key, row]: StoredRow) => {
      const name = `${table} ${key}`;
      if (row === null) refused.delete(name);
      // a row of a list that can't be read tells no key
      const mayBeAside = !!key && (refused.has(name) || (!isSound && holdsList(parts, table)));
      const isStump = mayBeAside && isObject(row) && needsRow(table, key, row);
      if (!isStump && take(table, key, row)) return;
      refused.add(name);
      aside(name, row);
    };
    const logs = [this.#formerLog, this.#log];
    try {
      this.#logSize = logs.reduce((sum, log) => sum + sizeOf(log), 0);
      this.#size = this.#logSize ? statSync(this.path).size : sizeOf(this.path);
      try {
        for (const row of storedRows(this.path, parts)) give(row);
      } catch (error) {
        if (!(error instanceof SyntaxError)) throw error;
        // the file last: without it nobody would know what the logs belong to
        for (const file of [...logs, this.path]) if (existsSync(file)) setAside(file);
        this.#size = this.#logSize = 0;
        return;
      }
      for (const log of logs) {
        for (const line of linesOf(log)) {
          const text = line.toString().trim();
          if (!text) continue;
          const changes = parsed(text);
          if (Array.isArray(changes)) changes.forEach(give);
          // the process ended while it wrote this one, and nobody was told that it was stored
          else aside("An unfinished change", changes);
        }
      }
    } catch (error) {
      throw error instanceof NotLoaded ? error : new NotLoaded(this.path, error);
    }
    if (!isSound) this.#writeAnew();
  }

  /** Returns once all the changes are stored, or fails and has stored none. */
  add(changes: readonly Change[]): void {
    if (!changes.length) return;
    if (!this.#size) {
      replaceFile(this.path, "{}");
      this.#size = 2;
    }
    // an empty line before it: the rest of a broken-off write spoils only itself
    const line = Buffer.concat([Buffer.from("\n"), toJson(changes), Buffer.from("\n")]);
    appendWhole(this.#log, line);
    this.#logSize += line.length;
    if (this.#logSize > Math.max(SHORT_LOG, this.#size / 2)) this.#writeAnew();
  }

  #writeAnew(): void {
    if (this.#isBeingWritten) return;
    this.#isBeingWritten = true;
    const writing = this.#takeLogIn()
      .catch((error) => console.error(`${this.path} could not be written anew; its log has it all`, error))
      .finally(() => {
        this.#isBeingWritten = false;
        writings.delete(writing);
      });
    writings.add(writing);
  }

  async #takeLogIn(): Promise<void> {
    // whoever has added the latest change may lay it over his rows only now
    await undefined;
    // after a writing that failed, the present log stays until the next: all that it holds is in the file too
    if (existsSync(this.#log) && !existsSync(this.#formerLog)) renameSync(this.#log, this.#formerLog);
    this.#logSize = 0;
    await replaceInBackground(this.path, textOf(this.content(), ""));
    this.#size = statSync(this.path).size;
    rmSync(this.#formerLog, { force: true });
  }
}

const holdsList = (parts: Content, table: string): boolean =>
  Array.isArray(table.split(".").reduce<unknown>((part, name) => own(part as Json, name), parts));

const sizeOf = (path: string): number => ifThere(path, () => statSync(path).size) ?? 0;

/** Tables and objects begin and end on lines of their own; so does each row. */
function* textOf(part: Content[string], before = "\n"): Generator<string | Uint8Array> {
  if (Buffer.isBuffer(part)) return yield part;
  const isList = Array.isArray(part);
  const isTable = isList || part instanceof Map;
  const rows = isTable ? [...part.entries()] : Object.entries(part);
  yield isList ? "[" : "{";
  for (const [key, row] of rows) {
    yield isList ? before : `${before}${JSON.stringify(key)}:`;
    if (isTable) yield toJson(row);
    else yield* textOf(row as Content);
    before = ",\n";
  }
  yield isList ? "\n]" : "\n}";
}

/** The line with which a table or an object begins, the first one of the file included. */
const BEGINNING = /^\{?"(\w+)":[[{]$/;
/** Before a row of an object. */
const KEY = /^"([^"\\]|\\.)*":/;

function* storedRows(path: string, parts: Content): Generator<StoredRow> {
  const [first] = linesOf(path);
  if (!first) return;
  // an editor leaves a byte order mark and a last newline: both are trimmed as blanks are
  if (!BEGINNING.test(first.toString().trimStart())) {
    const value: unknown = JSON.parse(readFileSync(path).toString().trimStart());
    if (!isObject(value) || Array.isArray(value)) throw new SyntaxError("no object");
    yield* rowsWithin(value, parts);
    return;
  }
  const names: string[] = [];
  for (const line of linesOf(path)) {
    const text = line.toString("utf8", 0, line.length - Number(line.at(-1) === COMMA)).trim();
    if (!text) continue;
    const [, name] = BEGINNING.exec(text) ?? [];
    if (name) names.push(name);
    else if (text === "]" || text === "}") names.pop();
    else {
      const [key = ""] = KEY.exec(text) ?? [];
      yield [names.join("."), key && String(parsed(key.slice(0, -1))), parsed(text.slice(key.length))];
    }
  }
}

/** Of a file from another hand, which may stand on one line. */
function* rowsWithin(value: object, parts: Content, within = ""): Generator<StoredRow> {
  for (const [name, one] of Object.entries(value)) {
    const part = own(parts, name);
    const path = within + name;
    if (Array.isArray(part) || part instanceof Map) {
      const rows = Object.entries(isObject(one) ? one : [one]);
      for (const [key, row] of rows) yield [path, part instanceof Map ? key : "", row];
    } else if (part && !Buffer.isBuffer(part) && isObject(one)) {
      yield* rowsWithin(one, part as Content, `${path}.`);
    } else yield [within.slice(0, -1), name, one];
  }
}

/** The text itself when it is no JSON. */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    if (error instanceof SyntaxError) return text;
    throw error;
  }
}
