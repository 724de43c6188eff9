/*
 * Tests the guided tour in two ways: the placing of its sheet by plain numbers, and whole tours
 * walked in a browser. The walks take their steps from TOURS, so a new tour or step is covered
 * without a change here; a page that needs an address parameter gets it from QUERIES.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "playwright-core";
import { sheetTop } from "../../public/shell/tour/place.ts";
import { TOURS } from "../../public/shell/tour/table.ts";
import { open, useBrowser } from "../browser.ts";
import { fullStore } from "../full-store.ts";

useBrowser();

test("the tour's sheet stands beside what is lit up, and covers it only without room", () => {
  // The sheet is 210 high on a screen of 740, with a gap of 18. Below: 90 + 80 + 18 = 188. Above:
  // 600 - 18 - 210 = 372. At 400 it goes above, although below it would end at 688. Where neither
  // side has room, it stands at 8.
  for (const [top, height, expected] of [
    [90, 80, 188],
    [10, 50, 78],
    [600, 54, 372],
    [400, 60, 172],
    [100, 500, 8],
  ]) {
    assert.equal(sheetTop({ top: top!, height: height! }, 210, 740), expected, `${top}`);
  }
});

const worker = { id: "w1", name: "حسن", payType: "daily", wage: 1_000_000 };
const filled = { ...fullStore({ customers: 3 }), workers: [worker] };
const QUERIES: Record<string, string> = { worker_view: "id=w1", invoice_select: "skipChooser=1" };

/** What stands in the lit place, if it is not the thing that the step speaks of. */
const litThing = (page: Page, spot: string) =>
  page.evaluate((spot) => {
    // where it is going: it slides there
    const { left, top, width, height } = document.querySelector<HTMLElement>("#p-tour-hole")!.style;
    const [x, y, w, h] = [left, top, width, height].map(Number.parseFloat) as [
      number,
      number,
      number,
      number,
    ];
    // The topmost element under the middle of the hole, passing over the tour's own layers, which
    // cover the page.
    const seen = document
      .elementsFromPoint(x + w / 2, y + h / 2)
      .find((element) => !element.closest("#p-tour-root"));
    // A spot can list several selectors; hitting one of them, or something inside it, is enough.
    const isMeant = spot.split(",").some((one) => document.querySelector(one)?.contains(seen ?? null));
    return isMeant ? "" : seen!.outerHTML.slice(0, 200);
  }, spot);

test("every tour can be walked to its end, each thing it speaks of lit up, with and without records", async () => {
  for (const records of [{ workers: [worker] }, filled]) {
    const store = { ...records, invoiceBuilderChooserHide: "" };
    // The tours run side by side, each on a page of its own.
    await Promise.all(
      Object.entries(TOURS).map(async ([name, steps]) => {
        const query = [QUERIES[name], "tour=1"].filter(Boolean).join("&");
        const { page } = await open(name, { query, store });
        for (const [i, step] of steps.entries()) {
          // The exact match matters: "1 از 12" is also a part of "11 از 12".
          await page.getByText(`${i + 1} از ${steps.length}`, { exact: true }).waitFor();
          await page.clock.runFor(400);
          const { spot, spotLabel, needSwipe } = step as {
            spot?: string;
            spotLabel?: string;
            needSwipe?: true;
          };
          const isLit = await page.locator("#p-tour-hole").isVisible();
          assert.equal(isLit, !!(spot || spotLabel || needSwipe), `${name}: ${step.title}`);
          if (spot) assert.equal(await litThing(page, spot), "", `${name}: ${step.title}`);
          // A step that asks for a swipe is passed by moving the pager, not by the button.
          if (needSwipe) {
            await page.evaluate("DashPager.go(1)");
          } else await page.click("#p-tour-next");
          await page.clock.runFor(400);
        }
        assert.equal(await page.locator("#p-tour-root").count(), 0);
      }),
    );
  }
});

test("a tour comes by itself until it is put away for good", async () => {
  const { page } = await open("customers", { store: { pelmaro_tour_cust_v1: "" } });
  const next = page.locator("#p-tour-next");
  // Going through with the button does not put the tour away: after the reload it is there again,
  // until it is skipped.
  for (let i = 0; i < 5; i++) await next.click();
  await page.reload();
  for (let i = 0; i < 4; i++) await next.click();
  await page.click("#p-tour-skip");
  await page.reload();
  await page.clock.runFor(1000);
  assert.equal(await page.locator('script[src="tour.js"]').count(), 0);
});
