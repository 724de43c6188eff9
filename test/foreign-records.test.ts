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
function withWrong() {
  const store = fullStore({ customers: 2, jobsEach: 1, invoicesEach: 1 });
  const media = [{ kind: "image", name: "a", mime: "image/png", size: 1, dataUrl: "data:image/png;base64," }];
  Object.assign(store.jobs[0]!, { media, lat: 35.7, lng: 51.4 });
  Object.assign(store.savedInvoices[0]!, { media, note: "", dueDate: "2025-06-12" });
  for (const key of ["customers", "jobs", "savedInvoices", "payments", "ledger"] as const) {
    const rows = store[key] as object[];
    const [sound] = rows as { id: string }[];
    for (const [i, value] of WRONG.entries()) {
      const fields = Object.keys(sound!);
      rows.push(...fields.map((field) => ({ ...sound, id: `${key}_${field}_${i}`, [field]: value })));
    }
    rows.unshift(null as never);
  }
  // the empty row before them counts for nothing
  const editCustomerIndex = String(store.customers.findIndex((one) => one?.id === "customers_image_0") - 1);
  return { ...store, editCustomerIndex, viewCustomer: "0", viewInvoiceId: store.savedInvoices[1]!.id };
}

test("no page runs or trips over what a record from elsewhere holds", async () => {
  const pages = (await readdir("dist")).filter((file) => file.endsWith(".html") && file !== "index.html");
  const visit = async () => {
    const { page } = await open("about", { store: withWrong() });
    // long enough to draw every row
    await page.setViewportSize({ width: 360, height: 20_000 });
    for (let file = pages.pop(); file; file = pages.pop()) {
      await page.goto(new URL(file, page.url()).href);
      await openAll(page);
      if (file === "customers.html") await page.waitForSelector("#customerOverlay.open");
      assert.equal(await page.evaluate(() => "ran" in window), false, file);
    }
  };
  await Promise.all([visit(), visit(), visit()]);
});

/** Goes through the tabs of the page and the details of its jobs. */
async function openAll(page: Page): Promise<void> {
  const opened = await page.evaluate(async () => {
    const parts = document.querySelectorAll<HTMLElement>("[data-tab], .job-tile");
    for (const part of parts) {
      part.click();
      await new Promise((drawn) => setTimeout(drawn, 10));
    }
    return parts.length;
  });
  // what shows them may still be on its way
  if (opened) await page.waitForLoadState("networkidle");
}
