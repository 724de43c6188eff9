import {
  closeSync,
  existsSync,
  fstatSync,
  fsyncSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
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
  const bytes = readFileSync(path);
  try {
    const value = JSON.parse(bytes.toString());
    if (isSound(value)) return value;
  } catch {
    // set aside as well
  }
  setAside(path);
  return undefined;
}

export function setAside(path: string, bring: (from: string, to: string) => void = renameSync): void {
  const aside = `${path}.unreadable-${Date.now()}`;
  bring(path, aside);
  console.error(`${path} could not be read; it is kept as ${aside}`);
}

/** Keeps a part of a file that could not be read: the file itself is written anew without it. */
export function setPartAside(path: string, name: string, part: unknown): void {
  const aside = `${path}.unreadable`;
  appendWhole(aside, `${JSON.stringify([name, part])}\n`);
  console.error(`${name} of ${path} could not be read; it is kept in ${aside}`);
}

/** Adds to the end of a file, all or nothing: a disk that is full leaves no half behind. */
export function appendWhole(path: string, text: string | Uint8Array): void {
  mkdirSync(dirname(path), { recursive: true });
  const file = openSync(path, "a", 0o600);
  const { size } = fstatSync(file);
  try {
    writeFileSync(file, text);
  } catch (error) {
    ftruncateSync(file, size);
    throw error;
  } finally {
    closeSync(file);
  }
}

export const writeJsonFile = (path: string, value: unknown): void => replaceFile(path, JSON.stringify(value));

/** The new text takes the old one's place at once, or not at all. One that may outgrow a string comes in pieces. */
export function replaceFile(path: string, text: string | Uint8Array | Iterable<string | Uint8Array>): void {
  mkdirSync(dirname(path), { recursive: true });
  const fresh = `${path}.tmp`;
  try {
    const file = openSync(fresh, "w", 0o600);
    try {
      const isWhole = typeof text === "string" || text instanceof Uint8Array;
      for (const piece of isWhole ? [text] : text) writeFileSync(file, piece);
      // on the disk before it takes the old one's place: a machine that stops must not leave an empty file
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(fresh, path);
  } catch (error) {
    // on a full disk it would take the room that is left
    rmSync(fresh, { force: true });
    throw error;
  }
}
