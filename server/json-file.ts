import {
  closeSync,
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
import { open, rename, rm } from "node:fs/promises";
import { dirname } from "node:path";

/** A server's data as one JSON file, which is never left half written. */

/**
 * What the file holds; undefined without one. A file that holds something else is set aside under a name of its own, so
 * that the next write does not take its place.
 */
export function readJsonFile<T>(path: string, isSound: (value: unknown) => boolean): T | undefined {
  const text = ifThere(path, () => readFileSync(path).toString());
  if (text === undefined) return undefined;
  try {
    // without a byte order mark
    const value = JSON.parse(text.trimStart());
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

/** Keeps a part of a file that could not be read: the file itself is written anew without it. */
export function setPartAside(path: string, name: string, part: unknown): void {
  const aside = `${path}.unreadable`;
  appendWhole(aside, `${JSON.stringify([name, part])}\n`);
  console.error(`${name} of ${path} could not be read; it is kept in ${aside}`);
}

/**
 * Stored data that is there and can't be loaded. A server that began without it would answer people that they have
 * nothing: it ends its start instead, with this message, and leaves the file alone.
 */
export class NotLoaded extends Error {
  constructor(path: string, cause: unknown) {
    const { code = "", message } = Object(cause) as NodeJS.ErrnoException;
    const remedy = REMEDIES[cause instanceof RangeError ? "ENOMEM" : code] ?? "Mend what stands in its way";
    super(`${path} could not be loaded; nothing was changed. ${remedy}, then start again. (${message})`);
  }
}

const RIGHTS = "Let the user who runs the server read and write it and its folder";
const MEMORY = "Give the server more memory";
const REMEDIES: Record<string, string> = {
  EACCES: RIGHTS,
  EPERM: RIGHTS,
  ENOENT: "Put the file back that its log belongs to",
  EISDIR: "A folder stands in its place: put the file back there",
  ERR_STRING_TOO_LONG: "Write it with a line for each row",
  ENOSPC: "Make room on the disk",
  ENOMEM: MEMORY,
  ERR_MEMORY_ALLOCATION_FAILED: MEMORY,
};

/** What `read` makes of a file or folder; undefined without one, and only then. */
export function ifThere<T>(path: string, read: () => T): T | undefined {
  try {
    return read();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined;
    throw new NotLoaded(path, error);
  }
}

/** Adds to the end of a file, all or nothing: a disk that is full leaves no half behind. */
export function appendWhole(path: string, text: string | Uint8Array): void {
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

/** The new text takes the old one's place at once, or not at all. */
export function replaceFile(path: string, text: string | Uint8Array): void {
  mkdirSync(dirname(path), { recursive: true });
  const fresh = `${path}.tmp`;
  try {
    const file = openSync(fresh, "w", 0o600);
    try {
      writeFileSync(file, text);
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

/** So many bytes are written at a time. */
const PORTION = 200_000;

/** As `replaceFile`, while the process goes on with other things. Each piece is made when its turn comes. */
export async function replaceInBackground(path: string, text: Iterable<string | Uint8Array>): Promise<void> {
  const fresh = `${path}.tmp`;
  try {
    const file = await open(fresh, "w", 0o600);
    try {
      let portion: Uint8Array[] = [];
      let size = 0;
      for (const piece of text) {
        portion.push(Buffer.from(piece));
        size += piece.length;
        if (size < PORTION) continue;
        await file.writeFile(Buffer.concat(portion));
        portion = [];
        size = 0;
      }
      await file.writeFile(Buffer.concat(portion));
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(fresh, path);
  } catch (error) {
    await rm(fresh, { force: true });
    throw error;
  }
}
