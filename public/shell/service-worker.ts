import { dropOlderCopies, isWhole, keepCopy, outdate } from "./update/offline-copy.ts";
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
  readonly clients: {
    claim(): Promise<void>;
    matchAll(which: {
      includeUncontrolled: boolean;
    }): Promise<{ visibilityState: DocumentVisibilityState }[]>;
  };
  skipWaiting(): Promise<void>;
  addEventListener(type: "install" | "activate", listener: (event: WorkerEvent) => void): void;
  addEventListener(type: "fetch", listener: (event: FetchEvent) => void): void;
  addEventListener(type: "message", listener: (event: MessageEvent & WorkerEvent) => void): void;
}

const worker = globalThis as unknown as WorkerScope;
const folder = worker.registration.scope;
const HOME = new URL("app.html", folder).href;
const START = new URL("index.html", folder).href;
/** A page that leaves for the next one is hidden too; by then the next one is seen. */
const UNSEEN_MS = 1000;
const version = new URL(location.href).searchParams.get("v") || "dev";
const ownCopy = cacheNameOf(location.href);
/** Where files are looked for first, and where new ones go: after an update the new version's copy. */
let current = ownCopy;

worker.addEventListener("install", (event) => {
  // each build has a worker of its own, also where the version stays
  event.waitUntil(outdate(ownCopy).then(fill));
});

worker.addEventListener("activate", (event) => {
  event.waitUntil(dropOlderCopies(version).then(() => worker.clients.claim()));
});

worker.addEventListener("message", (event) => {
  const { data } = event;
  if (data?.type !== ACTIVATE_UPDATE || !isOfflineCopy(data.cacheName)) return;
  current = data.cacheName;
  event.waitUntil(takeOver());
});

worker.addEventListener("fetch", (event) => {
  if (!isOurs(event.request)) return;
  event.respondWith(answer(event));
  if (event.request.mode === "navigate") event.waitUntil(completeCopy());
});

/**
 * A page that is asked for while one worker follows another can be lost on the way. So the new one waits until nobody
 * looks at the application, and for a still newer one; the former serves the new copy meanwhile.
 */
async function takeOver(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, UNSEEN_MS));
  const pages = await worker.clients.matchAll({ includeUncontrolled: true });
  if (worker.registration.installing || pages.some((page) => page.visibilityState === "visible")) return;
  await worker.skipWaiting();
}

/** Without a whole copy it grows with the pages that are used, until a later try succeeds. */
const fill = () =>
  keepCopy(ownCopy)
    .then(() => dropOlderCopies(version))
    .catch(() => {});

let completing: Promise<void> | undefined;

/** After an installation that the network cut short, each opened page tries again. */
function completeCopy(): Promise<void> {
  completing ??= (async () => {
    if (worker.registration.installing) return;
    for (const name of await caches.keys()) {
      if (!isOlderCopy(name, version) && (await isWhole(name))) return;
    }
    await fill();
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
  const file = request.url.replace(/[?#].*/, "") === folder ? START : request;
  // a page's query is for its script: the file is the same
  const kept = () => find(file, { ignoreSearch: isPage });
  const instead = async () => (await kept()) ?? (isPage ? await find(HOME) : undefined);
  const known = once ? undefined : await kept();
  if (known) return known;
  try {
    const response = await fetch(request);
    if (response.ok && !once) {
      const copy = response.clone();
      event.waitUntil(caches.open(current).then((cache) => cache.put(file, copy)));
    }
    // a server in trouble is as good as none
    return (isPage && response.status >= 500 && (await instead())) || response;
  } catch (error) {
    const known = await instead();
    if (known) return known;
    throw error;
  }
}

async function find(
  request: Request | string,
  options?: MultiCacheQueryOptions,
): Promise<Response | undefined> {
  return (await caches.match(request, { ...options, cacheName: current })) ?? caches.match(request, options);
}
