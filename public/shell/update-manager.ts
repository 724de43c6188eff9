/*
 * Compares the version in the server's manifest with the one that runs here and, if the server's
 * is higher, puts dots on the menu and offers a dialog. Accepting it stores the files of the new
 * version in a cache, informs the offline worker, records the version as installed and reloads the
 * page. The last manifest and the download flag live in one shared state object, on which the
 * marks and the dialog depend, so they do nothing before a check has succeeded. The start-up step
 * ties this together and registers the worker a little later.
 */
import { html, render } from "lit-html";
import { appBuild } from "../common/app-build.ts";
import { faDigits } from "../common/money.ts";
import { publish } from "../common/publish.ts";
import { getText, setText } from "../common/texts.ts";
import { closeSheet, openSheet } from "../ui/sheets.ts";
import { currentPage } from "./pages.ts";
import { dropOlderCopies, keepCopy } from "./update/offline-copy.ts";
import { ACTIVATE_UPDATE, assetPaths, cacheName, compare, type UpdateManifest } from "./update/versions.ts";

/** Offers a newer version of the web folder, fetches it, and switches to it; and starts the offline worker. */

const INSTALLED_KEY = "pelmaro_installed_version";
const AVAILABLE_KEY = "pelmaro_update_available";
const POPUP = "pelmaroUpdatePopup";
/** The page is drawn, or has left for its one reload after an update, before the worker competes with it. */
const WORKER_AFTER_MS = 1000;
/**
 * The observer sees changes only inside the element it watches; these repeated looks also catch
 * places drawn late elsewhere.
 */
const LOOK_AGAIN_MS = [100, 300, 700, 1200, 2000];
const UNREACHABLE = "اتصال به سرور بروزرسانی برقرار نشد. دوباره تلاش کنید.";

/**
 * A failed check also reports updated as false, so only a missing error means that the application
 * is up to date.
 */
export interface CheckResult {
  updated: boolean;
  current?: string;
  remote?: UpdateManifest;
  error?: unknown;
}

/**
 * Worked out once at load, so it keeps the old value after an update is recorded, until the page
 * is loaded again.
 */
const current = runningVersion();
/**
 * A failed check leaves the manifest of an earlier one in place but still sets checked.
 */
const state = { remote: null as UpdateManifest | null, checked: false, downloading: false };

/** What this module installed last, unless the build itself is newer. */
function runningVersion(): string {
  const built = appBuild()?.versionName ?? "0.0.0";
  const installed = getText(INSTALLED_KEY);
  // Built 2.1.0 with 2.0.5 recorded gives 2.1.0, so a record left from before a newer build is
  // ignored; with 2.2.0 recorded it gives 2.2.0.
  return installed && compare(installed, built) >= 0 ? installed : built;
}

/**
 * Parts are compared as numbers, so 1.10.0 is newer than 1.9.9. A missing version counts as 0.0.0
 * and is never newer.
 */
const isNewer = (): boolean => compare(state.remote?.version, current) > 0;

async function check({ popup = false, forcePopup = false } = {}): Promise<CheckResult> {
  try {
    const response = await fetch(`version.json?_cb=${Date.now()}`, {
      cache: "no-store",
      headers: { "Cache-Control": "no-cache" },
    });
    // fetch does not reject on an error status, so this sends such an answer to the catch below.
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const remote: UpdateManifest = (await response.json()) ?? {};
    state.remote = remote;
    state.checked = true;
    if (isNewer()) {
      setText(AVAILABLE_KEY, String(remote.version));
      putMarks();
      if (popup) show(forcePopup);
    } else {
      removeMarks();
    }
    return { updated: isNewer(), current, remote };
  } catch (error) {
    state.checked = true;
    return { updated: false, error };
  }
}

async function checkNow(): Promise<void> {
  const { updated, error } = await check();
  if (updated) show(true);
  else alert(error ? UNREACHABLE : `✓ برنامه شما بهروز است.\nنسخه فعلی: ${current}`);
}

const MARKS = ".p-up-menu-dot, .p-up-badge";

function putMarks(): void {
  if (!isNewer()) return;
  const mark = (place: Element | null, className: string) => {
    // Besides preventing double dots, this ends a loop: adding a dot inside the watched element
    // calls the observer again, and that run must change nothing.
    if (!place || place.querySelector(`.${className}`)) return;
    const dot = document.createElement("span");
    dot.className = className;
    dot.setAttribute("role", "img");
    dot.setAttribute("aria-label", "نسخه جدید");
    place.append(dot);
  };
  mark(document.getElementById("menuButton"), "p-up-menu-dot");
  for (const place of document.querySelectorAll(".p-up-settings-target")) mark(place, "p-up-badge");
}

function removeMarks(): void {
  for (const dot of document.querySelectorAll(MARKS)) dot.remove();
}

/**
 * Start-up can call refreshBadges twice; each element still gets one observer, and a menu that was
 * replaced gets its own.
 */
const watched = new WeakSet<Element>();

/** Puts the marks back, now and whenever a part of the page that carries them is drawn anew. */
function refreshBadges(): void {
  putMarks();
  const menu = document.getElementById("sideMenu") ?? document.body;
  if (!watched.has(menu)) {
    watched.add(menu);
    new MutationObserver(putMarks).observe(menu, { childList: true, subtree: true });
  }
  for (const delay of LOOK_AGAIN_MS) setTimeout(putMarks, delay);
}

/** The dialog comes by itself once a session for each version; `force` shows it again. */
function show(force = false): void {
  const { remote } = state;
  if (!remote || !isNewer()) return;
  const prompted = `pelmaro_prompt_${remote.version}`;
  try {
    if (!force && sessionStorage.getItem(prompted) === "1") return;
    sessionStorage.setItem(prompted, "1");
  } catch {
    // without the session's memory it comes every time
  }
  closeSheet(POPUP);
  const popup = document.createElement("div");
  popup.id = POPUP;
  popup.className = "p-up-popup-backdrop modal";
  popup.dir = "rtl";
  // An empty message falls back to the standard text too.
  const message = remote.message || "برای دریافت آخرین نسخه، گزینه «الان دانلود کن» را بزنید.";
  render(
    html`<div class="p-up-popup card" role="dialog" aria-modal="true" aria-labelledby="pUpTitle">
      <h2 id="pUpTitle">🎉 نسخه جدید پلمارو در دسترس است</h2>
      <p>نسخه <bdi class="p-up-version">${remote.version}</bdi> آماده دریافت است.</p>
      <p>${message}</p>
      <p id="pUpProgress" class="p-up-progress" role="status" hidden></p>
      <div class="p-up-actions">
        <button type="button" class="p-up-later btn-neutral" @click=${() => closeSheet(popup)}>بعداً دانلود میکنم</button>
        <button type="button" class="p-up-now btn-primary" @click=${() => downloadAndApply(popup)}>الان دانلود کن</button>
      </div>
    </div>`,
    popup,
  );
  document.body.append(popup);
  // Taking the popup out of the page on closing is also the signal by which a running download
  // learns that it is no longer wanted.
  openSheet(popup, () => popup.remove(), { byTap: true });
}

async function downloadAndApply(popup: HTMLElement): Promise<void> {
  const { remote } = state;
  // Keeps a dialog opened anew from starting a second download beside the first. The flag is
  // cleared on failure only, since success ends in a reload.
  if (state.downloading || !remote) return;
  state.downloading = true;
  const now = popup.querySelector<HTMLButtonElement>(".p-up-now")!;
  const line = popup.querySelector<HTMLElement>(".p-up-progress")!;
  const version = String(remote.version);
  now.disabled = true;
  line.hidden = false;
  line.textContent = "در حال آمادهسازی بروزرسانی…";
  try {
    // a reload must not surprise someone who has closed the dialog and works on
    const stillWanted = () => {
      // Thrown from the progress callback, this rejects keepCopy while it is still fetching,
      // before it has put anything into the cache.
      if (!popup.isConnected) throw new Error("given up");
    };
    // Without listed files or cache storage there is nothing to keep, and the update consists of
    // the reload alone.
    if (assetPaths(remote).length && typeof caches !== "undefined") {
      await keepCopy(cacheName(version), (done, all) => {
        stillWanted();
        line.textContent = `در حال دانلود بروزرسانی… ${faDigits(done)} از ${faDigits(all)}`;
      });
      // Progress is reported for fetched files only, so a dialog closed while they are being
      // stored is noticed here.
      stillWanted();
      // whichever worker serves the next page, now or after a restart, finds only the new one
      await dropOlderCopies(version);
    }
  } catch {
    state.downloading = false;
    // Whoever closed the dialog gave up on purpose and gets no error message.
    if (!popup.isConnected) return;
    now.disabled = false;
    line.hidden = true;
    alert(UNREACHABLE);
    return;
  }
  await tellWorker(version);
  setText(AVAILABLE_KEY, version);
  // Written only after the copy stands: the next page takes this as its running version and no
  // longer offers the same one.
  setText(INSTALLED_KEY, version);
  removeMarks();
  // Must follow the last stillWanted, which would take this closing for the user's.
  closeSheet(popup);
  setTimeout(() => {
    location.href = `${location.pathname}?update=${encodeURIComponent(version)}&_cb=${Date.now()}`;
  }, 150);
}

async function tellWorker(version: string): Promise<void> {
  try {
    // The worker interface may be absent, hence the optional calls; the message is sent without
    // waiting for an answer.
    const registration = await navigator.serviceWorker?.getRegistration();
    registration?.active?.postMessage({ type: ACTIVATE_UPDATE, version, cacheName: cacheName(version) });
  } catch {
    // it finds the new copy all the same
  }
}

async function registerWorker(): Promise<void> {
  try {
    // The version in the address names the worker's cache through cacheNameOf: v=2.2.0 leads to
    // pelmaro-app-v2.2.0. A new version is also a new script address, which makes the browser
    // install a new worker.
    const address = `service-worker.js?v=${encodeURIComponent(current)}`;
    await navigator.serviceWorker?.register(address, { scope: "./" });
  } catch {
    // the application then works as long as its files can be reached
  }
}

export const PelmaroUpdate = { check, show, checkNow, current, state, refreshBadges };

publish("PelmaroUpdate", PelmaroUpdate);
publish("runAppUpdate", checkNow);

/** The start-up step of the home and the settings screen. */
export async function startUpdate(): Promise<void> {
  addStyle();
  setTimeout(registerWorker, WORKER_AFTER_MS);
  refreshBadges();
  // On other pages a newer version shows only as marks. check turns its failures into a result, so
  // being offline does not break the start-up.
  const { updated } = await check({ popup: currentPage() === "app" });
  // The first refresh ran before any manifest was known and could place no dots, so the timed
  // looks are started again.
  if (updated) refreshBadges();
}

function addStyle(): void {
  const style = document.createElement("style");
  style.id = "pelmaroUpdateCSS";
  // The menu button is positioned so that its dot, which is placed absolutely, sits in its corner.
  style.textContent = `
    #menuButton { position: relative; }
    .p-up-menu-dot, .p-up-badge { display: inline-block; width: 10px; height: 10px; border-radius: 50%; background: #ef4444; }
    .p-up-menu-dot { position: absolute; top: 6px; right: 6px; }
    .p-up-badge { margin-inline-start: 8px; animation: pUpPulse 1.6s infinite; }
    @keyframes pUpPulse { 50% { opacity: 0.35; transform: scale(1.3); } }
    .p-up-popup-backdrop { position: fixed; inset: 0; z-index: 99999; display: flex; align-items: center;
      justify-content: center; padding: 16px; background: rgba(0, 0, 0, 0.55); }
    .p-up-popup { display: grid; gap: 10px; max-width: 430px; margin: 0; padding: 20px 16px; }
    .p-up-version { color: var(--primary-text); font-weight: 700; }
    .p-up-actions { display: grid; grid-template-columns: 1fr 1fr; gap: 8px; }`;
  document.head.append(style);
}
