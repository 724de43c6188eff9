/**
 * `npm run bench`: how long each screen takes from its navigation to its drawn list, on a store of about 4 million
 * characters and a processor slowed down to a cheap phone's. The measure is the floor, in the same run and browser: the
 * finished page as plain HTML with its style and font, which first reads and parses the records that such a screen is
 * about. The ratio says the same on every machine.
 * `npm run bench -- jobs` measures only the screens whose address holds the word, `npm run bench -- online` the online
 * service alone, `npm run bench -- relay` the chat relay.
 */
import { readdir, readFile, writeFile } from "node:fs/promises";
import { setTimeout } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { gzipSync } from "node:zlib";
import { chromium, type Page } from "playwright-core";
import { startHost } from "../host/server.ts";
import { fullCatalogue, fullCrew, fullStore } from "../test/full-store.ts";
import { VISITED } from "../test/visited.ts";
import { benchLedger } from "./bench-ledger.ts";
import { benchOnline } from "./bench-online.ts";
import { benchRelay } from "./bench-relay.ts";
import { benchSaving } from "./bench-saving.ts";
import { build } from "./build.ts";
import { ensureChromium, ensureEmojiFont } from "./chromium.mjs";

interface Screen {
  /** On the page as soon as its records are drawn. */
  drawn: string;
  /** The keys of the records that it is about, whatever it reads of them today. */
  reads: string[];
  query?: string;
  /** What the screen before leaves in the store for it. */
  handOff?: Record<string, string>;
}

const ACCOUNTS = ["customers", "jobs", "savedInvoices", "payments", "ledger"];
const ATTENDANCE = Object.keys(fullCrew()).filter((key) => key.startsWith("workerAttendance_"));

const SCREENS: Record<string, Screen> = {
  app: { drawn: "#balances *", reads: ACCOUNTS },
  customers: { drawn: "#customerList [data-key]", reads: ["customers"] },
  customer_view: { drawn: "#tabContent > *", reads: ACCOUNTS, handOff: { viewCustomer: "7" } },
  jobs: { drawn: "#jobList [data-key]", reads: ["jobs", "customers"] },
  invoice_select: {
    drawn: "#itemsWrap",
    reads: ["invoice", "invoiceSettings"],
    handOff: { invoiceBuilderChooserHide: "1" },
  },
  category_manager: { drawn: "[data-fm-card]", reads: ["categories"] },
  invoices_list: { drawn: "#invoiceList [data-key]", reads: ["savedInvoices", "customers", "ledger"] },
  workers: { drawn: "#workerList [data-key]", reads: ["workers", ...ATTENDANCE] },
  worker_view: {
    drawn: "#attendanceDays [data-key]",
    reads: ["workers", "jobs", ATTENDANCE[0]!],
    query: "id=wk_1700000000000",
  },
  monthly_report: { drawn: "#reportPanel .card", reads: ACCOUNTS },
};

const RUNS = 12;
const SLOWER = 4;
const PATIENCE_MS = 15_000;
/** After this what follows the first paint stands as well. */
const FINISHED_MS = 1500;
const AIM = 1.3;
const MAX_COMMON_KB = 110;
const MAX_SCRIPT_KB = 30;

const web = fileURLToPath(new URL("../.cache/bench", import.meta.url));
const wanted = process.argv.slice(2);
const SERVERS: Record<string, () => Promise<void>> = { online: benchOnline, relay: benchRelay };
const server = SERVERS[wanted[0] ?? ""];
if (server) {
  await server();
  process.exit();
}

await build({ out: web });
const shipped = (await readdir(web)).filter((file) => file.endsWith(".html"));
await writeFile(`${web}/empty.html`, "<!doctype html>");

const host = await startHost({ web, files: web, bridge: false, port: 0 });
ensureEmojiFont();
const browser = await chromium.launch({ executablePath: ensureChromium() });
try {
  const context = await browser.newContext({
    viewport: { width: 360, height: 740 },
    serviceWorkers: "block",
  });
  await context.addInitScript({ content: watcher() });
  context.setDefaultTimeout(PATIENCE_MS);
  const page = await context.newPage();
  await fillStore(page);
  const slow = await context.newCDPSession(page);
  await slow.send("Emulation.setCPUThrottlingRate", { rate: SLOWER });
  await measureScreens(page);
  await page.close();
  if (!wanted.length) await benchSaving(context, host.address, SLOWER);
} finally {
  await browser.close();
  await host.close();
}
await weighScripts();
if (!wanted.length) benchLedger();

async function fillStore(page: Page): Promise<void> {
  const texts = {
    ...VISITED,
    ...Object.fromEntries(
      Object.entries({ ...fullStore(), categories: fullCatalogue(), ...fullCrew() }).map(([key, value]) => [
        key,
        typeof value === "string" ? value : JSON.stringify(value),
      ]),
    ),
  };
  await page.goto(`${host.address}/empty.html`);
  await page.evaluate((all) => {
    for (const [key, text] of Object.entries(all)) localStorage.setItem(key, text);
  }, texts);
  const size = Object.values(texts).reduce((sum, text) => sum + text.length, 0);
  console.log(`store: ${(size / 1e6).toFixed(1)} million characters\n`);
}

async function measureScreens(page: Page): Promise<void> {
  console.log(`${"screen".padEnd(20)}${"ms".padStart(8)}${"floor".padStart(8)}${"ratio".padStart(8)}`);
  for (const [name, screen] of Object.entries(SCREENS)) {
    if (!shipped.includes(`${name}.html`) || (wanted.length && !wanted.some((word) => name.includes(word)))) {
      continue;
    }
    try {
      const [ms, floor] = await measure(page, name, screen);
      const ratio = ms / floor;
      const figures = [ms.toFixed(0), floor.toFixed(0), ratio.toFixed(2)].map((figure) => figure.padStart(8));
      console.log(`${name.padEnd(20)}${figures.join("")}${ratio > AIM ? `   above ${AIM}` : ""}`);
    } catch (error) {
      console.error(`${name.padEnd(20)}${String(error)}`);
      process.exitCode = 1;
    }
  }
}

/** A screen's best time and that of its floor, taken in turns: what slows a run is another program. */
async function measure(
  page: Page,
  name: string,
  { drawn, reads, query = "", handOff = {} }: Screen,
): Promise<[screen: number, floor: number]> {
  const visit = async (address: string, selector: string) => {
    await page.evaluate((texts) => {
      for (const [key, text] of Object.entries(texts)) localStorage.setItem(key, text);
    }, handOff);
    // as from another screen: only the first page of a run looks into the safe copy before it starts
    await page.goto(`${host.address}/${address}#${encodeURIComponent(selector)}`, {
      referer: `${host.address}/customers.html`,
    });
    const ms = await Promise.race([
      page.evaluate<number>("benchDrawn"),
      setTimeout(PATIENCE_MS, null, { ref: false }),
    ]);
    if (!ms) throw new Error(`no "${selector}" on the page after ${PATIENCE_MS / 1000} seconds`);
    return ms;
  };
  const screen = () => visit(`${name}.html?${query}`, drawn);
  const floor = () => visit("floor.html", "#floorEnd");

  // the first visits fill the browser's caches
  await screen();
  await setTimeout(FINISHED_MS);
  await writeFile(`${web}/floor.html`, floorOf(await page.content(), reads));
  await floor();
  const times: [screen: number, floor: number][] = [];
  for (let run = 0; run < RUNS; run++) times.push([await screen(), await floor()]);
  return [Math.min(...times.map(([ms]) => ms)), Math.min(...times.map(([, ms]) => ms))];
}

/** The finished page without its scripts, that reads and parses the keys before anything is drawn. */
function floorOf(page: string, keys: readonly string[]): string {
  const read = `for (const key of ${JSON.stringify(keys)}) JSON.parse(localStorage.getItem(key));`;
  return page
    .replace(/<script\b.*?<\/script>|<link rel="modulepreload"[^>]*>|<!--.*?-->/gs, "")
    .replace(/<body\b/, () => `<script>${read}</script><body`)
    .replace("</body>", '<i id="floorEnd"></i></body>');
}

/** What a page loads at its start beside the file that all share, compressed; what is loaded only when used is not counted. */
async function weighScripts(): Promise<void> {
  console.log(`\n${"script".padEnd(28)}${"KB".padStart(8)}`);
  const files = await readdir(web);
  const weightOf = async (file: string) => gzipSync(await readFile(`${web}/${file}`)).length;
  const row = (name: string, bytes: number, max = MAX_SCRIPT_KB) => {
    const size = bytes / 1024;
    const told = `${name.padEnd(28)}${size.toFixed(1).padStart(8)}`;
    console.log(`${told}${size > max ? `   above ${max}` : ""}`);
  };
  const isCommon = (file: string) => file.startsWith("common-");
  row("common", await weightOf(files.find(isCommon)!), MAX_COMMON_KB);
  for (const page of shipped) {
    const html = await readFile(`${web}/${page}`, "utf8");
    const own = [...html.matchAll(/(?:src|href)="([^"]+\.js)"/g)].map(([, file]) => file!);
    let bytes = 0;
    for (const file of own) if (!isCommon(file)) bytes += await weightOf(file);
    row(page.replace(".html", ""), bytes);
  }
}

/** In every page: notes when the element that the address names has been painted. */
function watcher(): string {
  return `{
    const selector = decodeURIComponent(location.hash.slice(1));
    globalThis.benchDrawn = new Promise((resolve) => {
      const painted = () => setTimeout(() => resolve(performance.now()));
      const look = () => {
        if (!selector || !document.querySelector(selector)) return;
        watch.disconnect();
        requestAnimationFrame(painted);
      };
      const watch = new MutationObserver(look);
      watch.observe(document, { childList: true, subtree: true });
    });
  }`;
}
