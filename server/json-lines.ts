import { closeSync, openSync, readSync, writeSync } from "node:fs";
import { appendWhole, ifThere, NotLoaded, setPartAside } from "./json-file.ts";

/** A log: a file with one JSON text a line, which only grows. */

/** Answers how many bytes the log has grown by. */
export function appendJsonLine(path: string, value: unknown): number {
  // the text first: what can't be written must leave no trace
  const line = Buffer.from(lineOf(value));
  appendWhole(path, line);
  return line.length;
}

/** An empty line before each: the rest of a broken-off write spoils only itself. */
export const lineOf = (value: unknown): string => `\n${JSON.stringify(value)}\n`;

/** What the log holds, one after the other; a line that can't be read is set aside, and leaves empty ones. */
export function* readJsonLines<T>(path: string): Generator<T> {
  let end = 0;
  for (const line of linesOf(path)) {
    const start = end;
    end += line.length + 1;
    if (!line.length) continue;
    let value: T;
    try {
      value = JSON.parse(line.toString());
    } catch (error) {
      if (!(error instanceof SyntaxError) && line.length < MOST_ASIDE) throw new NotLoaded(path, error);
      setPartAside(path, "A line", line.toString("utf8", 0, MOST_ASIDE));
      const file = openSync(path, "r+");
      writeSync(file, Buffer.alloc(line.length, "\n"), 0, line.length, start);
      closeSync(file);
      continue;
    }
    yield value;
  }
}

/** More than any line of ours holds, and less than a string can. */
const MOST_ASIDE = 64_000_000;
const PORTION = 1 << 20;

/** The lines of a file that may be longer than any string. */
export function* linesOf(path: string): Generator<Buffer> {
  const file = ifThere(path, () => openSync(path, "r"));
  if (file === undefined) return;
  try {
    let begun: Buffer[] = [];
    for (;;) {
      const portion = Buffer.allocUnsafe(PORTION);
      const read = portion.subarray(0, readSync(file, portion));
      if (!read.length) break;
      let at = 0;
      for (let end = read.indexOf("\n"); end >= 0; end = read.indexOf("\n", at)) {
        yield Buffer.concat([...begun, read.subarray(at, end)]);
        begun = [];
        at = end + 1;
      }
      begun.push(read.subarray(at));
    }
    yield Buffer.concat(begun);
  } catch (error) {
    throw new NotLoaded(path, error);
  } finally {
    closeSync(file);
  }
}
