import {
  closeSync,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from "node:fs";
import { dirname } from "node:path";

/** A server's data as one JSON file, which is never left half written. */

/**
 * What the file holds; undefined without one. A file that holds something else is set aside under a name of its own, so
 * that the next write does not take its place.
 */
export function readJsonFile<T>(path: string, isSound: (value: unknown) => boolean): T | undefined {
  if (!existsSync(path)) return undefined;
  const text = readFileSync(path, "utf8");
  try {
    const value = JSON.parse(text);
    if (isSound(value)) return value;
  } catch {
    // set aside as well
  }
  setAside(path);
  return undefined;
}

export function setAside(path: string): void {
  const aside = `${path}.unreadable-${Date.now()}`;
  renameSync(path, aside);
  console.error(`${path} could not be read; it is kept as ${aside}`);
}

export const writeJsonFile = (path: string, value: unknown): void => replaceFile(path, JSON.stringify(value));

/** The new text takes the old one's place at once, or not at all. One that may outgrow a string comes in pieces. */
export function replaceFile(path: string, text: string | Uint8Array | string[]): void {
  mkdirSync(dirname(path), { recursive: true });
  const file = openSync(`${path}.tmp`, "w", 0o600);
  try {
    for (const piece of Array.isArray(text) ? text : [text]) writeFileSync(file, piece);
    // on the disk before it takes the old one's place: a machine that stops must not leave an empty file
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
  renameSync(`${path}.tmp`, path);
}
