/** What the pages and the offline worker agree on: version texts, the offline copies' names, and their files. */

/** The offline copy of a version is a cache of this name followed by the version. */
const CACHE_PREFIX = "pelmaro-app-v";
export const ACTIVATE_UPDATE = "PELMARO_ACTIVATE_UPDATE";

export interface UpdateManifest {
  version?: string;
  message?: string;
  assets?: unknown;
}

/** Below 0, 0 or above 0, by the first three numbers of each version. */
export function compare(a: unknown, b: unknown): number {
  const [left, right] = [numbers(a), numbers(b)];
  for (let i = 0; i < 3; i++) {
    const difference = (left[i] ?? 0) - (right[i] ?? 0);
    if (difference) return difference;
  }
  return 0;
}

const numbers = (version: unknown): number[] =>
  String(version ?? "")
    .replace(/^v/i, "")
    .split(".")
    .map((part) => Number(/\d+/.exec(part)?.[0] ?? 0));

export const cacheName = (version: string): string => CACHE_PREFIX + version.replace(/[^\dA-Za-z._-]/g, "_");

/** The copy that an offline worker keeps: its version stands in its own address. */
export const cacheNameOf = (worker: string): string =>
  cacheName(new URL(worker).searchParams.get("v") || "dev");

export const isOfflineCopy = (cache: unknown): cache is string =>
  typeof cache === "string" && cache.startsWith(CACHE_PREFIX);

/** Whether a copy belongs to an earlier version than this one; a later one is on its way to replace it. */
export const isOlderCopy = (cache: string, version: string): boolean =>
  isOfflineCopy(cache) &&
  cache !== cacheName(version) &&
  compare(cache.slice(CACHE_PREFIX.length), version) <= 0;

/** The manifest's files: relative paths of the web folder; anything else in the list is left out. */
export function assetPaths({ assets }: UpdateManifest): string[] {
  if (!Array.isArray(assets)) return [];
  return assets.filter((path) => typeof path === "string" && /^(\.\/)?[\w-][\w.-]*$/.test(path));
}
