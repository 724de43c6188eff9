/**
 * `npm run bench`: how long each screen takes from its navigation to its drawn list, on a store of about 4 million
 * characters and a processor slowed down to a cheap phone's. The measure is a bare page that only reads and parses
 * the same keys, in the same run and browser, so that the ratio says the same on every machine.
 * `npm run bench -- jobs` measures only the screens whose address holds the word, `npm run bench -- online` the online
 * service alone.
 * `npm run bench -- jobs` measures only the screens whose address holds the word; `relay` measures the chat relay.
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
import { build } from "./build.ts";
import { ensureChromium, ensureEmojiFont } from "./chromium.mjs";

interface Screen {
  /** On the page as soon as its records are drawn. */
  drawn: string;
  query?: string;
  /** What the screen before leaves in the store for it. */
  handOff?: Record<string, string>;
}

const SCREENS: Record<string, Screen> = {
  app: { drawn: "#balances *" },
  customers: { drawn: "#customerList [data-key]" },
  customer_view: { drawn: "#tabContent > *", handOff: { viewCustomer: "7" } },
  jobs: { drawn: "#jobList [data-key]" },
  invoice_select: { drawn: "#itemsWrap" },
  category_manager: { drawn: "[data-fm-card]" },
  invoices_list: { drawn: "#invoiceList [data-key]" },
  workers: { drawn: "#workerList [data-key]" },
  worker_view: { drawn: "#attendanceDays [data-key]", query: "id=wk_1700000000000" },
  monthly_report: { drawn: "#reportPanel .card" },
};

const RUNS = 12;
const SLOWER = 4;
const PATIENCE_MS = 15_000;
const AIM = 2;
const MAX_SCRIPT_KB = 60;

const web = fileURLToPath(new URL("../.cache/bench", import.meta.url));
const wanted = process.argv.slice(2);
const SERVERS: Record<string, () => Promise<void>> = { online: benchOnline, relay: benchRelay };
const server = SERVERS[wanted[0] ?? ""];
if (server) {
  await server();
  process.exit();
}

await build({ out: web });
await writeFile(`${web}/bare.html`, barePage());
const shipped = (await readdir(web)).filter((file) => file.endsWith(".html"));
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
  await page.goto(`${host.address}/bare.html`);
  await page.evaluate((all) => {
    for (const [key, text] of Object.entries(all)) localStorage.setItem(key, text);
  }, texts);
  const size = Object.values(texts).reduce((sum, text) => sum + text.length, 0);
  console.log(`store: ${(size / 1e6).toFixed(1)} million characters\n`);
}

async function measureScreens(page: Page): Promise<void> {
  console.log(`${"screen".padEnd(20)}${"ms".padStart(8)}${"bare".padStart(8)}${"ratio".padStart(8)}`);
  for (const [name, { drawn, query = "", handOff = {} }] of Object.entries(SCREENS)) {
    if (!shipped.includes(`${name}.html`) || (wanted.length && !wanted.some((word) => name.includes(word)))) {
      continue;
    }
    try {
      const [ms, base] = await measure(page, `${name}.html?${query}`, drawn, handOff);
      const ratio = ms / base;
      const figures = [ms.toFixed(0), base.toFixed(0), ratio.toFixed(2)].map((figure) => figure.padStart(8));
      console.log(`${name.padEnd(20)}${figures.join("")}${ratio > AIM ? `   above ${AIM}` : ""}`);
    } catch (error) {
      console.error(`${name.padEnd(20)}${String(error)}`);
      process.exitCode = 1;
    }
  }
}

/** A screen's best time and that of the bare page that reads the same keys: what slows a run is another program. */
async function measure(
  page: Page,
  address: string,
  drawn: string,
  handOff: Record<string, string>,
): Promise<[screen: number, bare: number]> {
  const visit = async (address: string, selector: string) => {
    await page.evaluate((texts) => {
      for (const [key, text] of Object.entries(texts)) localStorage.setItem(key, text);
    }, handOff);
    await page.goto(`${host.address}/${address}#${encodeURIComponent(selector)}`);
    const visited = await Promise.race([
      page.evaluate<{ ms: number; keys: string[] }>("benchDrawn"),
      setTimeout(PATIENCE_MS, null, { ref: false }),
    ]);
    if (!visited) throw new Error(`no "${selector}" on the page after ${PATIENCE_MS / 1000} seconds`);
    return visited;
  };
  const screen: number[] = [];
  const bare: number[] = [];
  for (let run = 0; run <= RUNS; run++) {
    const { ms, keys } = await visit(address, drawn);
    const base = await visit(`bare.html?${encodeURIComponent(JSON.stringify(keys))}`, "#done");
    // the first visit fills the browser's caches
    if (!run) continue;
    screen.push(ms);
    bare.push(base.ms);
  }
  return [Math.min(...screen), Math.min(...bare)];
}

/** Each page's own script as it travels, compressed; what is loaded only when used stands apart and is not counted. */
async function weighScripts(): Promise<void> {
  console.log(`\n${"script".padEnd(28)}${"KB".padStart(8)}`);
  const files = await readdir(web);
  const scripts = shipped.map((file) => file.replace(".html", ".js"));
  // pages that share another's script have none of their own
  for (const name of scripts.filter((script) => files.includes(script)).sort()) {
    const size = (await weightOf(name)) / 1024;
    console.log(
      `${name.padEnd(28)}${size.toFixed(1).padStart(8)}${size > MAX_SCRIPT_KB ? `   above ${MAX_SCRIPT_KB}` : ""}`,
    );
  }
}

/** A script with all that it imports at its start, compressed, in bytes. */
async function weightOf(file: string, weighed = new Set<string>()): Promise<number> {
  if (weighed.has(file)) return 0;
  weighed.add(file);
  const script = await readFile(`${web}/${file}`);
  let size = gzipSync(script).length;
  for (const [, imported] of script.toString().matchAll(/\b(?:from|import)"\.\/([^"]+)"/g)) {
    size += await weightOf(imported!, weighed);
  }
  return size;
}

/** In every page: notes the keys that are read, and when the element that the address names has been painted. */
function watcher(): string {
  return `{
    const keys = new Set();
    const read = Storage.prototype.getItem;
    Storage.prototype.getItem = function (key) {
      keys.add(key);
      return read.call(this, key);
    };
    const selector = decodeURIComponent(location.hash.slice(1));
    globalThis.benchDrawn = new Promise((resolve) => {
      const painted = () => setTimeout(() => resolve({ ms: performance.now(), keys: [...keys] }));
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

function barePage(): string {
  return `<!doctype html><meta charset="utf-8"><title>bare</title><script type="module">
    const keys = JSON.parse(decodeURIComponent(location.search.slice(1)) || "[]");
    const records = [];
    for (const key of keys) {
      try { records.push(JSON.parse(localStorage.getItem(key))); } catch {}
    }
    const done = document.createElement("p");
    done.id = "done";
    done.textContent = records.length;
    document.body.append(done);
  </script><body></body>`;
}
