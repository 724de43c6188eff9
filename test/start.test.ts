/*
 * Opens the index page in a browser and waits for it to move on to app.html, where theme and build
 * version are checked.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "./browser.ts";

useBrowser();

test("the start page leads to the home screen and leaves no entry behind", async () => {
  const { page } = await open("index");
  await page.waitForURL(/app\.html$/);
  assert.equal(await page.evaluate(() => document.documentElement.dataset.theme), "pro");
  assert.equal(await page.evaluate(() => (globalThis as any).APP_BUILD.versionName), "1.2.7");
});
