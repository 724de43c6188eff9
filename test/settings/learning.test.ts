/*
 * Drives the learning page in a browser: first its tabs and the address, then a tour started from
 * its button, once without a worker and once with one.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "../browser.ts";

useBrowser();

test("the learning screen keeps its tab in the address and shows any tour again", async () => {
  const { page, dialogs } = await open("learning", { query: "tab=none" });
  assert.equal(await page.locator("[data-tour-href]").count(), 9);
  // Changing tabs must replace the address and not add to the history, or back would walk through
  // the tabs.
  const before = await page.evaluate(() => history.length);
  await page.getByRole("tab", { name: "پرسش و پاسخ" }).click();
  assert.match(page.url(), /tab=qa$/);
  await page.getByRole("tab", { name: "آموزش استفاده" }).click();
  assert.equal(await page.evaluate(() => history.length), before);

  await page.getByRole("button", { name: "ثبت حضور" }).click();
  assert.match(dialogs.join(), /اول یک نیرو ثبت کن/);
  // With a worker stored, the same button opens that worker's page with the tour running.
  await page.evaluate(() => (globalThis as any).AppDB.setSync("workers", [{ id: "w", name: "حسن" }]));
  await page.getByRole("button", { name: "ثبت حضور" }).click();
  await page.waitForURL(/worker_view\.html\?id=w&tour=1/);
  await page.locator("#p-tour-next").waitFor();
});
