import { assetPaths, cacheName, isOlderCopy, type UpdateManifest } from "./versions.ts";

/** A copy of the web folder in a cache: every file of one version, or nothing. */

/** Stored last: a copy that holds the list of its files holds them all. */
const LIST = "version.json";
/** A phone's network answers slowly, but several at once. */
const AT_ONCE = 6;

/** What the server has now. A page of errors, or of somebody's gateway, is no answer. */
export async function readManifest(): Promise<UpdateManifest> {
  const answer = await fetch(`${LIST}?_cb=${Date.now()}`, { cache: "no-store" });
  const manifest: UpdateManifest | null = answer.ok ? await answer.json() : null;
  if (!Array.isArray(manifest?.assets)) throw new Error(`${LIST}: HTTP ${answer.status}`);
  return manifest;
}

const listOf = (cacheName: string) => caches.match(LIST, { cacheName });

export const isWhole = async (cacheName: string): Promise<boolean> =>
  !!(await (await listOf(cacheName))?.text());

/** A newer build is out: the copy serves until that one's files have taken its place, but is whole no more. */
export async function outdate(cacheName: string): Promise<void> {
  if (await listOf(cacheName)) await (await caches.open(cacheName)).put(LIST, new Response());
}

/** An older version's copy is all there is to work with until this one's stands. */
export async function dropOlderCopies(version: string): Promise<void> {
  if (!(await isWhole(cacheName(version)))) return;
  for (const name of await caches.keys()) if (isOlderCopy(name, version)) await caches.delete(name);
}

/** Fetches all files, and only then puts them into the cache, in the place of those that it holds. */
export async function keepCopy(
  cacheName: string,
  progress: (done: number, all: number) => void = () => {},
): Promise<void> {
  const manifest = await readManifest();
  const paths = assetPaths(manifest);
  const files = new Map<string, Response>();
  const waiting = [...paths];
  const fetchRest = async () => {
    for (let path = waiting.shift(); path; path = waiting.shift()) {
      const file = await fetch(path, { cache: "no-store" });
      if (!file.ok) throw new Error(`${path}: HTTP ${file.status}`);
      await file.clone().arrayBuffer();
      files.set(path, file);
      progress(files.size, paths.length);
    }
  };
  try {
    await Promise.all(Array.from({ length: AT_ONCE }, fetchRest));
  } finally {
    waiting.length = 0;
  }
  const now = await readManifest();
  if (JSON.stringify(now) !== JSON.stringify(manifest)) throw new Error("the folder was replaced meanwhile");

  // pages last: each finds there what it names
  const isPage = (path: string) => Number(path.endsWith(".html"));
  const copy = await caches.open(cacheName);
  try {
    for (const path of paths.sort((a, b) => isPage(a) - isPage(b))) await copy.put(path, files.get(path)!);
    await copy.put(LIST, new Response(JSON.stringify(manifest)));
  } catch (error) {
    // no room for all of it
    if (!(await listOf(cacheName))) await caches.delete(cacheName);
    throw error;
  }
}
