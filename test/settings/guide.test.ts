/*
 * Opens the guide's picture pages by address and compares what they show with the steps declared
 * in PAGE_STEPS, so a step whose picture lacks the part it points at fails here.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { PAGE_STEPS } from "../../public/settings/guide/steps.ts";
import { open, useBrowser } from "../browser.ts";

useBrowser();

test("the guide's pictures show their steps, each with a part of the picture to light up", async () => {
  const { page } = await open("onboard-all");
  const see = async (address: string) => {
    await page.goto(new URL(address, page.url()).href);
    const { left, top } = await page.evaluate(() => document.getElementById("spot")!.style);
    return [await page.innerText("#t"), await page.innerText("#s"), left, top];
  };
  assert.deepEqual((await see("onboard-all.html")).slice(0, 2), ["فاکتورها", "1 از 4"]);
  // The counter repeats n as it was asked, even past the tour's single step.
  assert.deepEqual((await see("onboard-all.html?s=games&n=2")).slice(0, 2), ["سرگرمی", "2 از 1"]);
  assert.deepEqual(await see("onboard-inv.html?n=1"), ["صفحه فاکتورها", "1 از ۸", "24px", "70px"]);
  for (const [name, steps] of Object.entries(PAGE_STEPS)) {
    // Steps count from 1 in the address, so n equal to the length opens the last one.
    assert.equal((await see(`${name}.html?n=${steps.length}`))[0], steps.at(-1)!.title);
    // Only a spot given as text is the id of an element.
    const parts = steps.flatMap(({ spot }) => (typeof spot === "string" ? [spot] : []));
    for (const part of parts) assert.ok(await page.locator(`[id="${part}"]`).isVisible(), `${name}: ${part}`);
  }
});
