import assert from "node:assert/strict";
import { readdir } from "node:fs/promises";
import { test } from "node:test";
import type { Page } from "playwright-core";
import { open, useBrowser } from "./browser.ts";
import { fullStore } from "./full-store.ts";

useBrowser();

const SCRIPT = `"><img src=x onerror="window.ran=1"><script>window.ran=1</script>`;
/** Values that no screen of ours writes; each takes the place of one field after another. */
const WRONG = [SCRIPT, "javascript:window.ran=1", "__proto__", 12345, true, null, { a: 1 }, [null, 5]];

/** A sound store, with rows beside it that have one field wrong each. */
function withWrong(value: unknown) {
  const store = fullStore({ customers: 2, jobsEach: 1, invoicesEach: 1 });
  const media = [{ kind: "image", name: "a", mime: "image/png", size: 1, dataUrl: "data:image/png;base64," }];
  Object.assign(store.jobs[0]!, { media, lat: 35.7, lng: 51.4 });
  Object.assign(store.savedInvoices[0]!, { media, note: "", dueDate: "2025-06-12" });
  for (const key of ["customers", "jobs", "savedInvoices", "payments", "ledger"] as const) {
    const rows = store[key] as object[];
    const [sound] = rows as { id: string }[];
    rows.push(...Object.keys(sound!).map((field) => ({ ...sound, id: `${key}_${field}`, [field]: value })));
    rows.unshift(null as never);
  }
  // the empty row before them counts for nothing
  const editCustomerIndex = String(store.customers.findIndex((one) => one?.id === "customers_image") - 1);
  return { ...store, editCustomerIndex, viewCustomer: "0", viewInvoiceId: store.savedInvoices[1]!.id };
}

test("no page runs or trips over what a record from elsewhere holds", async () => {
  const pages = (await readdir("dist")).filter((file) => file.endsWith(".html") && file !== "index.html");
  await Promise.all(
    WRONG.map(async (value) => {
      const { page } = await open("about", { store: withWrong(value) });
      // long enough to draw every row
      await page.setViewportSize({ width: 360, height: 9000 });
      for (const file of pages) {
        await page.goto(new URL(file, page.url()).href);
        await openAll(page);
        if (file === "customers.html") await page.waitForSelector("#customerOverlay.open");
        assert.equal(await page.evaluate(() => "ran" in window), false, `${file}: ${value}`);
      }
    }),
  );
});

/** Goes through the tabs of the page and the details of its jobs. */
async function openAll(page: Page): Promise<void> {
  await page.waitForTimeout(100);
  await page.evaluate(async () => {
    for (const part of document.querySelectorAll<HTMLElement>("[data-tab], .job-tile")) {
      part.click();
      await new Promise((drawn) => setTimeout(drawn, 10));
    }
  });
}
