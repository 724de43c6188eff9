/*
 * Drives the invoice settings page in a browser and compares the stored settings with what was
 * typed or picked. The first test seeds settings, edits them mostly through one shared edit sheet
 * and checks that unrelated keys survive; the second goes through the template, due date and
 * signature sheets. Both read the store after their last click, so a single record has to carry
 * all the changes.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { InvoiceSettings } from "../../public/core/invoices/settings.ts";
import { open, useBrowser } from "../browser.ts";

useBrowser();

test("what is written in the settings is stored at once: any digits, the seller's lists, the rest untouched", async () => {
  const invoiceSettings = { bizNames: ["یک", "دو"], bizNameIdx: 1, discountEnabled: false, ownField: 7 };
  const { page, dialogs, stored } = await open("invoice_settings", { store: { invoiceSettings } });
  const write = async (field: string, text: string) => {
    await page.click(`#${field}`);
    await page.fill("#editSheetInput", text);
    await page.click("#editSheet .btn-primary");
  };
  // Persian digits count and trailing words are dropped, giving 2050. Below, the comma in "۹،۵" is
  // a decimal mark (9.5), while the mark in "۱٬۵۰۰" merely groups thousands (1500).
  await write("nextNum", "۲۰۵۰ جدید");
  await page.click("#swTax");
  await write("taxPercent", "۹،۵");
  await page.click("#swRound");
  await write("roundAmount", "۱٬۵۰۰");
  await write("payCard", "6037 9911");

  // Removing the first name shifts the chosen one from index 1 to 0, and bizName must still come
  // out as "دو".
  await page.click("#bizNames .list-item:first-child .icon-btn");
  await page.click("text=+ افزودن >> nth=1");
  // Confirming an empty sheet shows the toast and leaves the sheet open, so the next fill goes
  // into the same one.
  await page.click("#editSheet .btn-primary");
  assert.equal(await page.textContent("#toast"), "مقدار خالی است");
  await page.fill("#editSheetInput", "021-55");
  await page.click("#editSheet .btn-primary");

  const settings = await stored<InvoiceSettings & { ownField: number }>("invoiceSettings");
  const { nextNum, taxPercent, roundAmount, bizName, bizPhone, payInfo, discountEnabled, ownField } =
    settings;
  assert.deepEqual(
    { nextNum, taxPercent, roundAmount, bizName, bizPhone, payInfo, discountEnabled, ownField },
    {
      nextNum: 2050,
      taxPercent: 9.5,
      roundAmount: 1500,
      bizName: "دو",
      bizPhone: "021-55",
      payInfo: "کارت: 6037 9911",
      discountEnabled: false,
      ownField: 7,
    },
  );
  assert.deepEqual(dialogs, ["حذف شود؟"]);
});

test("template, due date and a drawn signature are chosen in their sheets", async () => {
  const { page, stored } = await open("invoice_settings");
  await page.click("#tplBox");
  await page.locator(".tpl-row", { hasText: "مغازه A5" }).getByText("پیشنمایش").click();
  assert.match((await page.textContent("#tplPreviewBody"))!, /نصب فول لایت.*۴۹۵٬۰۰۰ تومان.*۹۹۵٬۰۰۰ تومان/s);
  await page.click("#tplPreview .icon-btn");
  await page.locator(".tpl-row", { hasText: "رسمی A4" }).getByText("اعمال").click();

  await page.click("#dueBox");
  await page.selectOption("#dueM", "4");
  await page.selectOption("#dueD", "1");
  await page.click("#dueSheet .btn-primary");
  assert.equal(await page.textContent("#dueBox"), "1404/04/01");

  await page.click("text=کشیدن امضا");
  await page.locator("#signCanvas").dragTo(page.locator("#signCanvas"), {
    sourcePosition: { x: 20, y: 20 },
    targetPosition: { x: 90, y: 60 },
  });
  await page.click("#signPad .btn-primary");
  assert.ok(await page.locator("#signImg").isVisible());

  const { template, dueMode, dueDays, signatureData } = await stored<InvoiceSettings>("invoiceSettings");
  // The picked date is kept as a distance too: 12 days from the page's current day to 1404/04/01.
  assert.deepEqual([template, dueMode, dueDays], ["official", "date", 12]);
  assert.match(signatureData, /^data:image\/png;base64,/);
});
