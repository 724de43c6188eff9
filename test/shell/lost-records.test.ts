/*
 * Seeds lists that are not valid JSON and follows the note about them to the backup. The first
 * test keeps one page through several addresses, because it checks that a loss already named stays
 * quiet later.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "../browser.ts";

useBrowser();

test("records that cannot be read are named once, on the way to the backup", async () => {
  const { page } = await open("portfolio", { store: { customers: "[{broken", portfolio: "[{broken" } });
  const go = async (name: string) => {
    await page.goto(page.url().replace(/\w+\.html.*/, `${name}.html`));
    // Lets two seconds of the page's clock pass, so a delayed note would have appeared before it
    // is counted.
    await page.clock.runFor(2000);
  };
  await page.getByText("این فهرست روی گوشی خوانده نشد.").waitFor();
  const note = page.locator("#lostRecords");
  await note.getByText("نمونه کارها").waitFor();
  await note.getByText("بازیابی پشتیبان").click();
  await page.locator("#backupImport").waitFor();

  await go("customers");
  await note.getByText("مشتریها").waitFor();
  await note.getByText("بعدا").click();
  for (const name of ["contracts", "portfolio", "customers"]) {
    await go(name);
    assert.equal(await note.count(), 0, `on ${name}`);
  }
});

test("the way to the backup works on the settings page itself", async () => {
  const { page } = await open("settings", { store: { customers: "[{broken" } });
  // Reads the list directly, so the loss is met whether or not this page uses customers itself.
  await page.evaluate("AppDB.get('customers')");
  await page.clock.runFor(2000);
  await page.locator("#lostRecords").getByText("بازیابی پشتیبان").click();
  await page.locator("#backupImport").waitFor();
});
