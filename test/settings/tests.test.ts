/*
 * Runs the application's own self-test page in a browser over a store that holds one customer, and
 * checks both its report and the store.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "../browser.ts";

useBrowser();

test("the self-test passes on the phone beside the user's records, which stay as they are", async () => {
  const customers = [{ id: "own", name: "رضا" }];
  const { page, stored } = await open("test-ready", { store: { customers } });
  assert.match(await page.innerText("#out"), /customers: 1 رکورد \/ 1 معتبر.*Accounting: ✓ loaded/s);
  await page.getByText("باز کردن تستهای هسته").click();
  // The whole storage is compared as text, so a key left behind would show as well as a changed
  // record.
  const before = await page.evaluate(() => JSON.stringify(localStorage));
  await page.click("#runTests");
  assert.match(await page.innerText("#out"), /نتیجه: 10 \/ 10 تست موفق/);
  assert.equal(await page.evaluate(() => JSON.stringify(localStorage)), before);
  assert.deepEqual(await stored("customers"), customers);
});
