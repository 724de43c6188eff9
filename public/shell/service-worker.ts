import { isWhole, keepCopy } from "./update/offline-copy.ts";
import { ACTIVATE_UPDATE, cacheNameOf, isOfflineCopy, isOlderCopy } from "./update/versions.ts";

/**
 * Keeps the web folder on the device, so that the application opens and works without a network. The version that it
 * keeps stands in its own address.
 */

interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}
interface FetchEvent extends WorkerEvent {
  readonly request: Request;
  respondWith(answer: Promise<Response>): void;
}
interface WorkerScope {
  readonly registration: ServiceWorkerRegistration;
  readonly clients: { claim(): Promise<void> };
  skipWaiting(): Promise<void>;
  addEventListener(type: "install" | "activate", listener: (event: WorkerEvent) => void): void;
  addEventListener(type: "fetch", listener: (event: FetchEvent) => void): void;
  addEventListener(type: "message", listener: (event: MessageEvent) => void): void;
}

const worker = globalThis as unknown as WorkerScope;
const folder = worker.registration.scope;
const HOME = new URL("app.html", folder).href;
const version = new URL(location.href).searchParams.get("v") || "dev";
const ownCopy = cacheNameOf(location.href);
/** Where files are looked for first, and where new ones go: after an update the new version's copy. */
let current = ownCopy;

worker.addEventListener("install", (event) => {
  event.waitUntil(fill().then(() => worker.skipWaiting()));
});

worker.addEventListener("activate", (event) => {
  event.waitUntil(dropOldCopies().then(() => worker.clients.claim()));
});

worker.addEventListener("message", ({ data }) => {
  if (data?.type !== ACTIVATE_UPDATE || !isOfflineCopy(data.cacheName)) return;
  current = data.cacheName;
  void worker.skipWaiting();
});

worker.addEventListener("fetch", (event) => {
  if (!isOurs(event.request)) return;
  event.respondWith(answer(event));
  if (event.request.mode === "navigate") event.waitUntil(completeCopy());
});

/** Without a whole copy it grows with the pages that are used, until a later try succeeds. */
const fill = () => keepCopy(ownCopy).catch(() => {});

/** An older version's copy is all there is to work with until this one's stands. */
async function dropOldCopies(): Promise<void> {
  if (!(await isWhole(ownCopy))) return;
  for (const name of await caches.keys()) {
    if (isOlderCopy(name, version)) await caches.delete(name);
  }
}

let completing: Promise<void> | undefined;

/** After an installation that the network cut short, each opened page tries again. */
function completeCopy(): Promise<void> {
  completing ??= (async () => {
    if (await isWhole(ownCopy)) return;
    await fill();
    await dropOldCopies();
  })().finally(() => (completing = undefined));
  return completing;
}

/** Only files of the web folder, which has none below it: what a server answers beside it is never kept. */
function isOurs({ method, url, headers, cache }: Request): boolean {
  const address = new URL(url);
  const file = address.href.startsWith(folder)
    ? address.pathname.slice(new URL(folder).pathname.length)
    : "/";
  return (
    method === "GET" &&
    cache !== "no-store" &&
    !headers.has("Authorization") &&
    file !== "version.json" &&
    /^([\w-]+\.[\w.-]+)?$/.test(file)
  );
}

async function answer(event: FetchEvent): Promise<Response> {
  const { request } = event;
  // an address made to get past every cache is asked for once
  const once = new URL(request.url).searchParams.has("_cb");
  const isPage = request.mode === "navigate";
  // a page's query is for its script: the file is the same
  const kept = () => find(request, { ignoreSearch: isPage });
  const known = once ? undefined : await kept();
  if (known) return known;
  try {
    const response = await fetch(request);
    if (response.ok && !once) {
      const copy = response.clone();
      event.waitUntil(caches.open(current).then((cache) => cache.put(request, copy)));
    }
    return response;
  } catch (error) {
    const instead = (await kept()) ?? (isPage ? await find(HOME) : undefined);
    if (instead) return instead;
    throw error;
  }
}

async function find(
  request: Request | string,
  options?: MultiCacheQueryOptions,
): Promise<Response | undefined> {
  return (await caches.match(request, { ...options, cacheName: current })) ?? caches.match(request, options);
}
