/** What stands in the books after the application was killed: right after a step, and in the middle of one. */
import assert from "node:assert/strict";
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, test } from "node:test";
import { fileURLToPath } from "node:url";
import { type Browser, chromium, type Page } from "playwright-core";
import { startHost } from "../host/server.ts";
import { ASSET_VERSION } from "../public/shell/asset-version.ts";
import { findChromium } from "../scripts/chromium.mjs";

const folder = await mkdtemp(join(tmpdir(), "killed-"));
const host = await startHost({
  web: fileURLToPath(new URL("../dist", import.meta.url)),
  files: join(folder, "files"),
  bridge: true,
  port: 0,
  offlineCopy: false,
});
let phone: { browser: Browser; process: ChildProcess } | null = null;

after(async () => {
  await kill();
  await host.close();
  await rm(folder, { recursive: true, force: true, maxRetries: 5 });
});

/** Starts the application on what is left on the disk. */
async function start(page = "customers"): Promise<Page> {
  const process = spawn(
    findChromium()!,
    [
      "--headless",
      "--no-sandbox",
      "--disable-gpu",
      "--disable-quic",
      "--disable-background-networking",
      "--disable-component-update",
      "--disable-sync",
      "--no-first-run",
      "--remote-debugging-port=0",
      `--user-data-dir=${folder}`,
      "about:blank",
    ],
    { stdio: ["ignore", "ignore", "pipe"], detached: true },
  );
  let said = "";
  for await (const text of process.stderr!) {
    said += text;
    const address = /DevTools listening on (\S+)/.exec(said)?.[1];
    if (!address) continue;
    const browser = await chromium.connectOverCDP(address);
    phone = { browser, process };
    return open(page);
  }
  throw new Error(said);
}

async function open(name: string): Promise<Page> {
  const page = await phone!.browser.contexts()[0]!.newPage();
  // else a new version's first page loads itself once more
  await page.addInitScript((version) => localStorage.setItem("pelmaro_asset_ver", version), ASSET_VERSION);
  await page.goto(`${host.address}/${name}.html`);
  await page.waitForFunction(() => "Accounting" in window && document.querySelector("#sideMenu nav a"));
  return page;
}

/** The power is gone: nothing is closed, nothing is written any more. */
async function kill(): Promise<void> {
  if (!phone) return;
  const { process } = phone;
  phone = null;
  const ended = once(process, "exit");
  globalThis.process.kill(-process.pid!, "SIGKILL");
  await ended;
}

const books = (page: Page) =>
  page.evaluate(() => {
    const { AppDB, Accounting } = window as any;
    const [customer] = AppDB.list("customers");
    return {
      jobs: AppDB.list("jobs").map((job: any) => job.id),
      owes: Accounting.quickCustomerNet(customer),
      trash: AppDB.list("appTrash").length,
    };
  });

test("what was saved before the application was killed is there when it starts again", async () => {
  let page = await start();
  await page.evaluate(() => {
    const { AppDB, Accounting } = window as any;
    AppDB.setSync("customers", [{ id: "c", name: "رضا", phone: "" }]);
    AppDB.setSync("jobs", [{ id: "j", customerId: "c", title: "سیم کشی", amount: 900, status: "done" }]);
    Accounting.recordChargeForJob(AppDB.list("jobs")[0]);
  });
  await page.evaluate(() => (window as any).Accounting.recordPayment("c", { amount: 400, jobId: "j" }));
  // no key is on its way to the safe copy any more
  await page.waitForFunction(() => /^\d+ *$/.test(localStorage.getItem("pelmaro_saved") ?? ""));
  await kill();
  page = await start();
  assert.deepEqual(await books(page), { jobs: ["j"], owes: 500, trash: 0 });

  // a page that ends while a step is half written: the third of its keys never arrives
  const session = await page.context().newCDPSession(page);
  const stuck = page
    .evaluate(() => {
      const { AppDB, AppTrash } = window as any;
      const write = localStorage.setItem.bind(localStorage);
      const keys = new Set();
      Storage.prototype.setItem = (key: string, text: string) => {
        if (!key.startsWith("pelmaro_")) keys.add(key);
        if (keys.size === 3) {
          document.title = "stuck";
          for (;;);
        }
        write(key, text);
      };
      AppTrash.softDeleteJob(AppDB.list("jobs")[0]);
    })
    .catch(() => "crashed");
  await Promise.race([session.send("Page.crash").catch(() => {}), page.waitForEvent("crash")]);
  await stuck;
  page = await open("customers");
  assert.deepEqual(await books(page), { jobs: ["j"], owes: 500, trash: 0 });
});
