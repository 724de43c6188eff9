import { appendFileSync, existsSync, mkdirSync, readFileSync } from "node:fs";
import { dirname } from "node:path";

/** A log: a file with one JSON text a line, which only grows. */

export function appendJsonLine(path: string, value: unknown): void {
  // the text first: what can't be written must leave no trace
  const line = lineOf(value);
  mkdirSync(dirname(path), { recursive: true });
  appendFileSync(path, line, { mode: 0o600 });
}

/** An empty line before each: the rest of a broken-off write spoils only itself. */
export const lineOf = (value: unknown): string => `\n${JSON.stringify(value)}\n`;

/** What the log holds; a line that was broken off is left out. */
export function readJsonLines<T>(path: string): T[] {
  if (!existsSync(path)) return [];
  return readFileSync(path, "utf8")
    .split("\n")
    .flatMap((line) => {
      try {
        return [JSON.parse(line) as T];
      } catch {
        return [];
      }
    });
}
