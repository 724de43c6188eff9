/*
 * Checks in a browser how the service worker keeps the application: use without a network,
 * updates, broken downloads and clearing the cache. Before each test the built folder is copied
 * and served by its own host, so a test can rewrite files or close the host without touching the
 * build. Tests that need a kept copy wait for it in kept, then change the folder, reload, and
 * compare cache names, worker versions and page titles. Hosts and folders stay until the end, when
 * the clearings gathered in left run.
 */
import assert from "node:assert/strict";
import { cp, mkdtemp, readFile, rename, rm, utimes, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, beforeEach, test } from "node:test";
import { fileURLToPath } from "node:url";
import type { Page } from "playwright-core";
import { type Host, startHost } from "../../host/server.ts";
import { open, until, useBrowser } from "../browser.ts";

useBrowser();

/** A published web folder that a test can change or take off the network. */
let web: string;
let host: Host;
/** The worker's text changes with the time of the build. */
const BUILT = 1_700_000_000;
beforeEach(async () => {
  web = await mkdtemp(join(tmpdir(), "web-"));
  await cp(fileURLToPath(new URL("../../dist", import.meta.url)), web, { recursive: true });
  // Copying gives the file a new time, so the time is set by hand: a test can then keep it or move
  // it by a second to make another build.
  await utimes(join(web, "version.json"), BUILT, BUILT);
  host = await startHost({ web, files: web, bridge: false, port: 0 });
  // The outer variables are filled anew before the next test, so the clearing must hold on to this
  // test's pair.
  const used = { host, web };
  left.push(async () => {
    // A test that cut the network has already closed this host, so close must bear a second call.
    await used.host.close();
    await rm(used.web, { recursive: true, force: true });
  });
});
const left: (() => Promise<void>)[] = [];
after(async () => {
  for (const clear of left) await clear();
});

/** Until the worker of a version keeps the whole folder, and no older copy is left. */
async function kept(page: Page, version: string): Promise<void> {
  // Gives a line such as "pelmaro-app-v1.2.7 true true". Several cache names are joined with
  // commas, so a leftover copy spoils the match, as does a page that no worker controls yet.
  const state = () =>
    page.evaluate(async () => {
      const copies = await caches.keys();
      const whole = !!(await (await caches.match("version.json"))?.text());
      return `${copies} ${whole} ${!!navigator.serviceWorker.controller}`;
    });
  await until(async () => (await state()) === `pelmaro-app-v${version} true true`);
}

/** The versions of the worker in charge and of the one that waits to follow it. */
const workers = (page: Page) =>
  page.evaluate(async () => {
    const { active, waiting } = (await navigator.serviceWorker.getRegistration())!;
    // it takes charge once it has tidied up
    const inCharge = active?.state === "activated" ? active : null;
    // The version stands after ?v= in the worker's address. A missing worker leaves undefined in
    // its place, so the order of the pair is fixed.
    return [inCharge, waiting].map((worker) => worker?.scriptURL.split("?v=")[1]);
  });

/** The user looks at something else, or the phone sleeps: to the browser of a test a page is always seen. */
async function putAside(page: Page): Promise<void> {
  // A worker must already be waiting, or none is found below and the call throws.
  const [, version] = await workers(page);
  const waiting = page
    .context()
    .serviceWorkers()
    .find((worker) => worker.url().endsWith(`?v=${version}`))!;
  // The waiting worker is made to find no open pages. This comes before the event below, so that
  // whatever the event sets off already meets the empty list.
  await waiting.evaluate(() => {
    (globalThis as any).clients.matchAll = async () => [];
  });
  await page.evaluate(() => {
    // An own property hides the browser's getter until a navigation brings a new document.
    Object.defineProperty(document, "hidden", { value: true });
    document.dispatchEvent(new Event("visibilitychange"));
  });
}

test("after one visit to the home screen every page opens and works with the network cut", async () => {
  const { page, errors, stored } = await open("app", { host: host.address });
  await kept(page, "1.2.7");
  await host.close();
  await page.reload();
  await page.locator("#menuButton").click();
  await page.getByRole("button", { name: "کارها" }).click();
  await page.locator("#sideMenu").getByRole("link", { name: "کار جدید" }).click();
  const form = page.locator("#jobFormSheet");
  await form.locator('[name="title"]').fill("سیم کشی");
  await form.getByText("ذخیره", { exact: true }).click();
  await form.waitFor({ state: "hidden" });
  await page.goto(`${host.address}/jobs.html?filter=todo`);
  await page.getByText("سیم کشی").first().waitFor();
  assert.equal((await stored("jobs")).length, 1);

  await page.goto(`${host.address}/never-seen.html`);
  // the home page stands in for it, and works there
  await page.locator("#menuButton").click();
  await page.locator("#sideMenu.open a.current", { hasText: "میز کار" }).waitFor();
  // Gives the status, or "failed" where fetch rejects. The home page may stand in for an unknown
  // page, but a picture or an API call must fail rather than receive it.
  const fetched = (path: string) =>
    page.evaluate(
      (address) =>
        fetch(address).then(
          ({ status }) => status,
          () => "failed",
        ),
      path,
    );
  assert.deepEqual(await Promise.all(["never-seen.png", "api/v1/online/feed"].map(fetched)), [
    "failed",
    "failed",
  ]);

  // a server in trouble is no better than none
  const broken = createServer((_request, response) => void response.writeHead(503).end("down"));
  // Takes the port that the closed host left, because the worker and its caches belong to an
  // origin, port included.
  broken.listen(Number(new URL(host.address).port), "127.0.0.1");
  left.push(async () => {
    broken.closeAllConnections();
    broken.close();
  });
  // A 503 must count like no answer: the root and an unknown page give the home page, and a query
  // does not keep the jobs page from being found.
  for (const [asked, title] of [
    ["", "میز کار — پلمارو"],
    ["jobs.html?_cb=1", "پلمارو"],
    ["never-seen.html", "میز کار — پلمارو"],
  ]) {
    await page.goto(`${host.address}/${asked}`);
    await until(async () => (await page.title()) === title);
  }
  errors.length = 0;
});

test("a newer version is offered, survives a failed download, and replaces the old one", async () => {
  const { page, dialogs, errors } = await open("app", { host: host.address });
  await kept(page, "1.2.7");

  const manifest = JSON.parse(await readFile(join(web, "version.json"), "utf8"));
  const publish = (assets: string[]) =>
    writeFile(join(web, "version.json"), JSON.stringify({ version: "v1.10", assets }));
  const home = await readFile(join(web, "app.html"), "utf8");
  // The pattern runs up to the bracket of the closing tag, so the replacement has to put that
  // bracket back.
  await writeFile(join(web, "app.html"), home.replace(/<title>.*?</, "<title>new home<"));
  // One listed file does not exist, so the whole download must fail: the dot on the menu button
  // stays and no installed version is noted.
  await publish([...manifest.assets, "./missing.js"]);
  await page.reload();
  const popup = page.getByRole("dialog");
  await popup.getByText("نسخه v1.10 آماده دریافت است.").waitFor();
  await popup.getByRole("button", { name: "الان دانلود کن" }).click();
  await until(() => dialogs.length);
  assert.match(dialogs[0] ?? "", /^اتصال به سرور بروزرسانی برقرار نشد/);
  assert.equal(await page.locator("#menuButton .p-up-menu-dot").count(), 1);
  assert.equal(await page.evaluate(() => localStorage.getItem("pelmaro_installed_version")), null);

  await publish(manifest.assets);
  await page.evaluate(() => (globalThis as any).PelmaroUpdate.checkNow());
  await popup.getByRole("button", { name: "الان دانلود کن" }).click();
  await page.waitForURL(/update=v1\.10&_cb=/);
  await kept(page, "v1.10");
  // one worker follows the other once, and never while a page can be asked for
  await until(async () => (await workers(page)).includes("v1.10"));
  // The new copy is already whole here, but the old worker is still in charge.
  assert.deepEqual(await workers(page), ["1.2.7", "v1.10"]);
  await putAside(page);
  await until(async () => (await workers(page))[0] === "v1.10");
  assert.equal(await page.locator(".p-up-menu-dot").count(), 0);
  await host.close();
  await page.goto(`${host.address}/app.html`);
  assert.equal(await page.title(), "new home");
  errors.length = 0;
});

test("an accepted update outlives the network and the worker that was told of it", async () => {
  const { page, context, errors } = await open("app", { host: host.address });
  await kept(page, "1.2.7");
  const home = await readFile(join(web, "app.html"), "utf8");
  await writeFile(join(web, "app.html"), home.replace(/<title>.*?</, "<title>new home<"));
  const list = join(web, "version.json");
  await writeFile(list, (await readFile(list, "utf8")).replace(/"version": ".*?"/, '"version": "1.3.0"'));
  // Writing moved the file's time. It is put back, so the time of the build does not give the
  // update away.
  await utimes(list, BUILT, BUILT);
  await page.reload();
  await page.getByRole("dialog").getByRole("button", { name: "الان دانلود کن" }).click();
  await page.waitForURL(/update=/);
  await host.close();
  const browser = await context.newCDPSession(page);
  await browser.send("ServiceWorker.enable");
  // Stopping the worker drops what it held in memory, so the accepted update must be picked up
  // from something that lasts.
  await browser.send("ServiceWorker.stopAllWorkers");
  await page.goto(`${host.address}/app.html`);
  assert.equal(await page.title(), "new home");
  errors.length = 0;
});

test("an old copy stays until the new version's stands whole", async () => {
  const { page, errors } = await open("app", { host: host.address });
  await kept(page, "1.2.7");
  const manifest = await readFile(join(web, "version.json"), "utf8");
  await writeFile(join(web, "version.json"), manifest.replace("./app.html", "./missing.html"));
  // version.json keeps its old number; this stored version is what makes the reload register a
  // worker for 1.2.8.
  await page.evaluate(() => localStorage.setItem("pelmaro_installed_version", "1.2.8"));
  await page.reload();
  await until(async () => (await workers(page))[1] === "1.2.8");
  await putAside(page);
  await until(async () => (await workers(page))[0] === "1.2.8");
  // The new worker is in charge by now, yet the old copy must still be there, and no partial new
  // one beside it.
  assert.deepEqual(await page.evaluate(() => caches.keys()), ["pelmaro-app-v1.2.7"]);

  await writeFile(join(web, "version.json"), manifest);
  await page.reload();
  await kept(page, "1.2.8");
  errors.length = 0;
});

test("a build that the network broke off comes with the next visits, though its version is the old one", async () => {
  const { page, errors } = await open("app", { host: host.address });
  await kept(page, "1.2.7");
  const home = await readFile(join(web, "app.html"), "utf8");
  await writeFile(join(web, "app.html"), home.replace(/<title>.*?</, "<title>new home<"));
  // One second more changes the worker's text while its version stays 1.2.7.
  await utimes(join(web, "version.json"), BUILT + 1, BUILT + 1);
  await rename(join(web, "tour.js"), join(web, "lost.js"));
  await page.reload();
  await until(async () => (await workers(page))[1]);
  assert.notEqual(await page.title(), "new home");

  await rename(join(web, "lost.js"), join(web, "tour.js"));
  await page.reload();
  await kept(page, "1.2.7");
  // Both builds use the same cache name, so kept cannot tell them apart; the title after one more
  // reload does.
  await page.reload();
  assert.equal(await page.title(), "new home");
  errors.length = 0;
});

test("clearing the cache fetches a new copy at once, and keeps the old one until it is whole", async () => {
  const { page, errors } = await open("settings", { host: host.address });
  await kept(page, "1.2.7");
  await page.click("#cat-maintenance .settings-head");
  const retitle = async (title: string) => {
    const file = join(web, "customers.html");
    await writeFile(file, (await readFile(file, "utf8")).replace(/<title>.*?</, `<title>${title}<`));
  };
  const clear = async (answer: string) => {
    await page.getByRole("button", { name: "فقط پاکسازی کش" }).click();
    await page.locator("#cacheMsg").getByText(answer).waitFor();
  };
  // Fails one write only: the replacement puts the real method back before it throws, so the next
  // clearing can succeed.
  await page.evaluate(() => {
    const { put } = Cache.prototype;
    Cache.prototype.put = async () => {
      Cache.prototype.put = put;
      throw new Error("no room");
    };
  });
  await clear("کش پاک نشد");
  await kept(page, "1.2.7");
  await retitle("second");
  await clear("کش پاک شد");
  await retitle("third");
  const manifest = JSON.parse(await readFile(join(web, "version.json"), "utf8"));
  // another version takes the folder's place while its files are fetched
  await page.exposeFunction("publishNext", () =>
    writeFile(join(web, "version.json"), JSON.stringify({ ...manifest, version: "1.2.8" })),
  );
  // Just before tour.js is fetched, version.json moves on to 1.2.8. The files gathered so far may
  // no longer match the rest, so this clearing must be refused.
  await page.evaluate(() => {
    const original = fetch;
    globalThis.fetch = async (...asked) => {
      if (asked[0] === "./tour.js") await (globalThis as any).publishNext();
      return original(...asked);
    };
  });
  await clear("کش پاک نشد");

  await host.close();
  await page.goto(`${host.address}/customers.html`);
  await page.getByRole("button", { name: "مشتری جدید" }).first().click();
  await page.locator("#customerName").waitFor();
  // The second clearing stored this title. The third met "third" in the folder but was refused, so
  // its files must not show up here.
  assert.equal(await page.title(), "second");
  errors.length = 0;
});

test("a page kept longer than its script is fetched anew", async () => {
  const { page, errors } = await open("about", { host: host.address });
  const old = (await readFile(join(web, "customers.html"), "utf8")).replace(
    /src="customers-\w+\.js/,
    'src="customers-old.js',
  );
  // The pattern ends at .html, so the repeated request with ?_cb= is not caught and gets the real
  // page from the host.
  await page.route(/customers\.html$/, (route) => route.fulfill({ contentType: "text/html", body: old }));
  await page.goto(`${host.address}/customers.html`);
  await page.waitForURL(/customers\.html\?_cb=\d+$/);
  await page.getByRole("button", { name: "مشتری جدید" }).first().click();
  await page.locator("#customerName").waitFor();
  errors.length = 0;
});

test("the installed application begins with a page that is there", async () => {
  const { start_url } = JSON.parse(await readFile(join(web, "manifest.json"), "utf8"));
  assert.match(await readFile(join(web, start_url), "utf8"), /<html/);
});
