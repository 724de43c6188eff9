/**
 * Takes pictures of pages at phone size, after a fresh build: `npm run look -- customers jobs?filter=todo`. They are
 * drawn on the full store of the benchmark, its first customer and invoice handed over, and kept in `.cache/look/`.
 */
import { mkdir } from "node:fs/promises";
import { before, test } from "node:test";
import { build } from "../scripts/build.ts";
import { open, useBrowser } from "./browser.ts";
import { fullStore } from "./full-store.ts";

const records = fullStore({ customers: 12 });
const store = { ...records, viewCustomer: "0", viewInvoiceId: records.savedInvoices[0]!.id };

before(() => build());
useBrowser();
test("pictures", async () => {
  await mkdir(".cache/look", { recursive: true });
  for (const address of process.argv.slice(2)) {
    const [name = "app", query] = address.split("?");
    const { page } = await open(name, { query, store });
    await page.waitForTimeout(500);
    await page.screenshot({ path: `.cache/look/${name}.png` });
    console.log(`.cache/look/${name}.png`);
  }
});
