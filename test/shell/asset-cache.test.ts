/*
 * Tests in a browser how the page takes up a new asset version. The version last met is kept in
 * localStorage; when it differs from the current one the page reloads, but not without a network
 * nor while a form is in use. The last test covers softRefresh, which draws the page again without
 * loading it.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "../browser.ts";

useBrowser();

test("a new version reloads once; without a network it waits", async () => {
  const { page, context } = await open("app", { store: { pelmaro_asset_ver: "" } });
  await page.waitForURL(/app\.html\?_cb=\d+$/);
  await page.reload();
  await page.clock.runFor(200);
  const met = () => page.evaluate(() => localStorage.getItem("pelmaro_asset_ver"));
  assert.equal(await met(), await page.evaluate(() => (globalThis as any).AppCache.version));

  // The tab's mark is removed as well, so that what holds the page back below is the missing
  // network and not the reload made before.
  await page.evaluate(() => {
    localStorage.setItem("pelmaro_asset_ver", "old");
    sessionStorage.removeItem("pelmaro_asset_reloading");
  });
  // Runs before the page's own scripts on the next load. Only the flag says offline; the page
  // itself can still be fetched.
  await context.addInitScript({
    content: 'Object.defineProperty(navigator, "onLine", { value: false })',
  });
  await page.reload();
  await page.clock.runFor(200);
  assert.equal(await met(), "old");
});

test("the reload for a new version never takes a form from under the user's hands", async () => {
  const { page, context } = await open("about");
  let answer = () => {};
  const asked = new Promise<void>((resolve) => {
    // Holds the version request until answer is called, and tells through asked that it has
    // arrived. The release is set before resolve, so it is ready when the test goes on.
    void context.route(/version\.json/, async (route) => {
      const slow = new Promise<void>((go) => (answer = go));
      resolve();
      await slow;
      await route.continue();
    });
  });
  await page.evaluate(() => localStorage.setItem("pelmaro_asset_ver", "old"));
  await page.goto(page.url().replace("about", "customers"));
  await page.clock.runFor(100);
  await asked;
  await page.getByRole("button", { name: "مشتری جدید" }).first().click();
  await page.fill("#customerName", "مریم");
  // Waited for before the answer is let go, or the response could pass unseen.
  const answered = page.waitForResponse(/version\.json/);
  answer();
  await (await answered).finished();
  // Leaves real time for a reload, which would empty the form.
  await page.waitForTimeout(1000);
  assert.equal(await page.inputValue("#customerName"), "مریم");
  assert.equal(await page.evaluate(() => localStorage.getItem("pelmaro_asset_ver")), "old");
});

test("a soft refresh draws the page from what is stored now", async () => {
  const { page } = await open("app", { store: { jobs: [{ id: "a" }] } });
  // The jobs are read once and then changed behind AppDB's back, so a remembered copy would give
  // a. The broken renderAll must not keep render from running.
  await page.addScriptTag({
    content: `
      AppDB.get("jobs");
      localStorage.setItem("jobs", '[{"id":"b"}]');
      function renderAll() { throw new Error("broken"); }
      function render() { document.title = AppDB.get("jobs")[0].id; }`,
  });
  assert.equal(await page.evaluate(() => (globalThis as any).AppCache.softRefresh("test")), true);
  assert.equal(await page.title(), "b");
});
