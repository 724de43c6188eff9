import { publish, published } from "../common/publish.ts";
import { AppDB } from "../core/store/db.ts";
import { ASSET_VERSION } from "./asset-version.ts";
import { keepCopy, readManifest } from "./update/offline-copy.ts";
import { ACTIVATE_UPDATE, cacheNameOf } from "./update/versions.ts";

/** Fetches the application anew after an update, and draws a page again when the stored records have changed. */

const MET_KEY = "pelmaro_asset_ver";
const RELOADED_KEY = "pelmaro_asset_reloading";
const THROTTLE_MS = 800;
/** So long after the last change of another page its step is whole. */
const SETTLED_MS = 150;
/** The page-wide functions by which a screen lets itself be drawn again. */
const REDRAWS = [
  "renderAll",
  "render",
  "refreshUI",
  "refreshPage",
  "loadAndRender",
  "renderDashboard",
  "renderList",
  "renderWorkers",
  "renderJobs",
];

let lastRefresh = 0;

function withVer(url: string): string {
  if (!url || /^(data:|blob:|https?:\/\/)/i.test(url) || url.includes("v=")) return url;
  return `${url}${url.includes("?") ? "&" : "?"}v=${ASSET_VERSION}`;
}

/** Drops the offline copy of the application; the records stay. */
async function clear(): Promise<void> {
  const dropCaches = async () => {
    for (const name of await caches.keys()) await caches.delete(name);
  };
  const dropWorkers = async () => {
    for (const worker of await navigator.serviceWorker.getRegistrations()) await worker.unregister();
  };
  await Promise.allSettled([dropCaches(), dropWorkers()]);
}

const isReachable = async (): Promise<boolean> =>
  navigator.onLine &&
  readManifest().then(
    () => true,
    () => false,
  );

/**
 * Fetches the application anew; answers whether it could. Until the new copy stands whole the old one stays: without a
 * network it is all there is.
 */
async function renew(): Promise<boolean> {
  if (!(await isReachable())) return false;
  const registration = await navigator.serviceWorker?.getRegistration();
  const worker = registration?.waiting ?? registration?.active ?? registration?.installing;
  if (!worker) {
    await clear();
    return true;
  }
  const own = cacheNameOf(worker.scriptURL);
  try {
    await keepCopy(own);
  } catch {
    return false;
  }
  for (const name of await caches.keys()) if (name !== own) await caches.delete(name);
  return true;
}

async function hardReload(): Promise<void> {
  await renew();
  reloadAnew();
}

function reloadAnew(): void {
  try {
    const address = new URL(location.href);
    address.hash = "";
    address.searchParams.set("_cb", String(Date.now()));
    location.replace(address.href);
  } catch {
    location.reload();
  }
}

function softRefresh(reason = ""): boolean {
  invalidateMemory();
  for (const name of REDRAWS) {
    const redraw = published<() => void>(name);
    if (typeof redraw !== "function") continue;
    try {
      redraw();
      return true;
    } catch (error) {
      console.warn("[AppCache]", name, error);
    }
  }
  window.dispatchEvent(new CustomEvent("app-soft-refresh", { detail: { reason } }));
  return false;
}

function softRefreshThrottled(reason: string): void {
  const now = Date.now();
  if (now - lastRefresh < THROTTLE_MS) return;
  lastRefresh = now;
  softRefresh(reason);
}

/** Nobody opens a page now: a newer worker can take the place of the one at work. */
async function changeWorker(): Promise<void> {
  const waiting = (await navigator.serviceWorker?.getRegistration())?.waiting;
  waiting?.postMessage({ type: ACTIVATE_UPDATE, cacheName: cacheNameOf(waiting.scriptURL) });
}

const invalidateMemory = () => AppDB.invalidate();

/**
 * Reloads once when this version is met for the first time. Without a network that waits, and where the answer finds
 * the user at work already, for the next page: a reload would take what is typed. The worker renews the offline copy.
 */
async function reloadForNewVersion(): Promise<void> {
  try {
    if (localStorage.getItem(MET_KEY) === ASSET_VERSION) return;
    let atWork = false;
    for (const sign of ["pointerdown", "keydown"]) {
      document.addEventListener(sign, () => (atWork = true), { capture: true, once: true });
    }
    if (!(await isReachable()) || atWork) return;
    localStorage.setItem(MET_KEY, ASSET_VERSION);
    if (sessionStorage.getItem(RELOADED_KEY) === ASSET_VERSION) return;
    sessionStorage.setItem(RELOADED_KEY, ASSET_VERSION);
    reloadAnew();
  } catch {
    // the page works on with what it has
  }
}

export const AppCache = {
  version: ASSET_VERSION,
  withVer,
  clear,
  renew,
  hardReload,
  softRefresh,
  invalidateMemory,
};

publish("AppCache", AppCache);

export function startAssetCache(): void {
  setTimeout(reloadForNewVersion, 50);
  document.addEventListener("visibilitychange", () => {
    if (document.hidden) changeWorker().catch(() => {});
    else softRefreshThrottled("visible");
  });
  window.addEventListener("focus", () => softRefreshThrottled("focus"));
  let arriving: ReturnType<typeof setTimeout>;
  window.addEventListener("storage", ({ key }) => {
    if (!key) return;
    // a step of another page comes key by key: half of it must be neither shown nor repaired
    clearTimeout(arriving);
    arriving = setTimeout(() => softRefresh("storage"), SETTLED_MS);
  });
}
