/**
 * Takes pictures of pages at phone size: `npm run look -- customers jobs?filter=todo`. They are drawn on the full
 * store of the benchmark and kept in `.cache/look/`.
 */
import { mkdir } from "node:fs/promises";
import { test } from "node:test";
import { open, useBrowser } from "./browser.ts";
import { fullStore } from "./full-store.ts";

useBrowser();
test("pictures", async () => {
  await mkdir(".cache/look", { recursive: true });
  for (const address of process.argv.slice(2)) {
    const [name = "app", query] = address.split("?");
    const { page } = await open(name, { query, store: fullStore({ customers: 12 }) });
    await page.waitForTimeout(500);
    await page.screenshot({ path: `.cache/look/${name}.png` });
    console.log(`.cache/look/${name}.png`);
  }
});
