/**
 * Opens the built application in Chromium at phone size: on a store of the test's own, at a fixed time, with every
 * dialog recorded. An error on the page fails the test that caused it.
 */
import assert from "node:assert/strict";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, afterEach, before } from "node:test";
import { setTimeout } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { type Browser, type BrowserContext, chromium, type Dialog, type Page } from "playwright-core";
import { type Host, startHost } from "../host/server.ts";
import { findChromium } from "../scripts/chromium.mjs";
import { VISITED } from "./visited.ts";

export interface OpenChoice {
  /** The stored records, by key; texts are stored as they are. */
  store?: Record<string, unknown>;
  /** The page's time, which then runs on; a test can move it with `page.clock`. */
  now?: string;
  query?: string;
  /** Answers to the confirm and prompt dialogs in turn; true accepts, false cancels, a text is typed. Default: accept. */
  answers?: (boolean | string)[];
  /** Whether the page has the phone's bridge (default) or runs as in a plain browser. */
  bridge?: boolean;
  timezone?: string;
  /** Taps happen at the time of `page.clock`. Otherwise none is too early for a page that has just opened. */
  timedTaps?: boolean;
  /** The address of a host of the test's own, in place of the shared one. Only there does the offline worker run. */
  host?: string;
}

export interface OpenPage {
  page: Page;
  context: BrowserContext;
  /** Texts of the dialogs shown so far. */
  dialogs: string[];
  /** Errors of the page so far; a test that expects some empties it. */
  errors: string[];
  /** What is stored under a key, parsed. */
  stored<T = any>(key: string): Promise<T>;
}

/** A busy machine takes many times as long as an idle one. */
const PATIENCE_MS = 120_000;

export const NOW = "2025-06-10T08:00:00Z";

let browser: Browser;
let files: string;
const hosts = new Map<boolean, Promise<Host>>();
const opened: { context: BrowserContext; errors: string[] }[] = [];

/** Call once at the top of a test file that opens pages. */
export function useBrowser(): void {
  before(async () => {
    files = await mkdtemp(join(tmpdir(), "phone-"));
    browser = await chromium.launch({
      executablePath: findChromium() ?? undefined,
      args: [
        "--disable-quic",
        "--disable-background-networking",
        "--disable-component-update",
        "--disable-sync",
      ],
    });
  });
  afterEach(async () => {
    const errors = opened.flatMap((one) => one.errors);
    await Promise.all(opened.splice(0).map(({ context }) => context.close()));
    assert.deepEqual(errors, [], "errors on the page");
  });
  after(async () => {
    await browser.close();
    for (const host of hosts.values()) await (await host).close();
    await rm(files, { recursive: true, force: true });
  });
}

/** The folder that stands for the phone's Download folder. */
export const phoneFolder = (): string => files;

export async function hostAddress(bridge = true): Promise<string> {
  let host = hosts.get(bridge);
  if (!host) {
    const web = fileURLToPath(new URL("../dist", import.meta.url));
    host = startHost({ web, files, bridge, port: 0, data: join(files, "servers") });
    hosts.set(bridge, host);
  }
  return (await host).address;
}

export async function open(name: string, choice: OpenChoice = {}): Promise<OpenPage> {
  const address = choice.host ?? (await hostAddress(choice.bridge));
  const context = await browser.newContext({
    viewport: { width: 360, height: 740 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    locale: "fa-IR",
    timezoneId: choice.timezone ?? "Asia/Tehran",
    serviceWorkers: choice.host ? "allow" : "block",
  });
  const errors: string[] = [];
  const dialogs: string[] = [];
  opened.push({ context, errors });
  const answers = [...(choice.answers ?? [])];
  context.on("page", (page) => {
    waitForStart(page);
    waitForSaves(page);
    page.on("pageerror", (error) => errors.push(String(error.stack ?? error)));
    page.on("console", (message) => {
      if (message.type() === "error") errors.push(`${message.text()} ${message.location().url}`);
    });
    page.on("dialog", (dialog) => answer(dialog, dialogs, answers));
  });
  const seeded = Object.fromEntries(
    Object.entries({
      ...VISITED,
      ...choice.store,
    }).map(([key, value]) => [key, typeof value === "string" ? value : JSON.stringify(value)]),
  );
  await context.addInitScript((texts) => {
    if (!location.protocol.startsWith("http") || window.top !== window) return;
    if (sessionStorage.getItem("test_seeded")) return;
    sessionStorage.setItem("test_seeded", "1");
    for (const [key, text] of Object.entries(texts)) localStorage.setItem(key, text);
  }, seeded);
  // a row that has not been painted yet would have no text
  await context.addInitScript(() => {
    const style = new CSSStyleSheet();
    style.replaceSync("* { content-visibility: visible !important; }");
    document.adoptedStyleSheets = [style];
  });
  await context.addInitScript((isTimed) => {
    addEventListener(
      "pointerdown",
      (event) => Object.defineProperty(event, "timeStamp", { value: isTimed ? performance.now() : Infinity }),
      true,
    );
  }, !!choice.timedTaps);
  context.setDefaultTimeout(PATIENCE_MS);
  const page = await context.newPage();
  await page.clock.install({ time: choice.now ?? NOW });
  await page.goto(`${address}/${name}.html${choice.query ? `?${choice.query}` : ""}`);
  return {
    page,
    context,
    dialogs,
    errors,
    stored: (key) => page.evaluate((name) => JSON.parse(localStorage.getItem(name) ?? "null"), key),
  };
}

/** A save begins once its button has been painted as pressed: what a test does next comes after it. */
function waitForSaves(page: Page): void {
  const frame = page.mainFrame();
  const saved = () => frame.waitForSelector("button[aria-busy]", { state: "detached" });
  for (const press of ["click", "tap"] as const) {
    const pressed = frame[press].bind(frame);
    frame[press] = async (...where) => {
      await pressed(...where);
      // without an answer the page was closed or left
      await saved().catch(() => {});
    };
  }
}

/** The first page of a run looks into the safe copy before its screen starts. */
function waitForStart(page: Page): void {
  const [goto, reload] = [page.goto.bind(page), page.reload.bind(page)];
  const started = () => page.locator("body:not([aria-busy])").waitFor({ state: "attached" });
  page.goto = async (...to) => {
    const response = await goto(...to);
    await started();
    return response;
  };
  page.reload = async (...how) => {
    const response = await reload(...how);
    await started();
    return response;
  };
}

/** From now on time passes only by `page.clock.runFor`, however long the machine takes between two steps. */
export const stopClock = (page: Page): Promise<void> => page.clock.pauseAt(Date.parse(NOW) + 3_600_000);

/** Waits for what the page does not show, as a dialog or a change in the store. */
export async function until(happened: () => unknown): Promise<void> {
  for (const end = Date.now() + PATIENCE_MS; !(await happened()); await setTimeout(20)) {
    if (Date.now() > end) assert.fail(`it never came: ${happened}`);
  }
}

async function answer(dialog: Dialog, dialogs: string[], answers: (boolean | string)[]): Promise<void> {
  dialogs.push(dialog.message());
  const given = dialog.type() === "alert" ? true : (answers.shift() ?? true);
  if (given === false) await dialog.dismiss();
  else await dialog.accept(typeof given === "string" ? given : undefined);
}
