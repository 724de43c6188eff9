/*
 * Takes a customer's photo through the form in a real browser: the picture is chosen, dragged into
 * place, saved, viewed large and removed, and the stored record is compared after the steps that
 * matter. A second run feeds in a HEIC file and then two files that hold only text. The tests go
 * through the same helper for choosing a file, and each opens a page of its own.
 */
import assert from "node:assert/strict";
import { readFile } from "node:fs/promises";
import { test } from "node:test";
import type { Page } from "playwright-core";
import { open, useBrowser } from "../browser.ts";
import { load } from "../media/modules.ts";

useBrowser();

/**
 * Names such as striped and seen live in the page, where functions given to evaluate run; any
 * keeps the type checker from asking for them in Node.
 */
declare const window: any;

const choose = async (page: Page, name: string, mimeType: string, buffer: Buffer) => {
  // The wait has to begin before the click, or a chooser that opens at once could be missed and
  // the wait would time out.
  const chooser = page.waitForEvent("filechooser");
  await page.click("#pickCustomerPhoto");
  await (await chooser).setFiles({ name, mimeType, buffer });
};

test("a photo is framed, kept with the customer, shown large and removed", async () => {
  const customers = [{ id: "c_1", name: "رضا", phone: "1" }];
  const { page, stored } = await open("customers", { store: { customers, editCustomerIndex: "0" } });
  await page.waitForSelector("#customerOverlay.open");
  await page.click("#customerAvatar");
  assert.equal(await page.locator("#customerPhotoFullscreen.open").count(), 0, "nothing to show yet");

  await load(page);
  // What stands behind the comma of a data URL is its base64 text, decoded to file bytes below.
  const red = await page.evaluate(() => window.striped(400, 400, ["#f00", null]).split(",")[1]);
  await choose(page, "a.png", "image/png", Buffer.from(red, "base64"));
  await page.waitForSelector("#cpeImg");
  const stage = (await page.locator("#cpeStage").boundingBox())!;
  const [x, y] = [stage.x + stage.width / 2, stage.y + stage.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + stage.width / 4, y);
  await page.mouse.up();
  await page.click("text=ادامه");
  assert.equal(await page.locator("#customerPhotoEditor").count(), 0);
  assert.equal((await stored<any[]>("customers"))[0].image, undefined, "only the form's save stores it");
  await page.click("text=ذخیره");
  const [{ image }] = await stored<any[]>("customers");
  // The stored square has twice the stage's width on each side: a stage 300 wide gives 600 by 600.
  const side = Math.round(stage.width * 2);
  assert.deepEqual(
    await page.evaluate((photo) => window.seen(photo, [0.1, 0.5], [0.7, 0.5], [0.9, 0.5]), image),
    {
      size: [side, side],
      colours: ["white", "red", "white"],
    },
  );

  await page.locator("[data-key]").click({ button: "right" });
  await page.click("[data-action=edit]");
  await page.click("#customerAvatar");
  assert.equal(await page.getAttribute("#customerPhotoFullscreenImg", "src"), image);
  await page.click("#customerPhotoFullscreen button");
  await page.click("#removeCustomerPhoto");
  await page.click("text=ذخیره");
  // Removal stores an empty string, whereas before the first save the field was undefined.
  assert.equal((await stored<any[]>("customers"))[0].image, "");
});

test("a HEIC photo is converted, and what is no picture is said to be none", async () => {
  const { page, dialogs, errors } = await open("customers", { query: "action=new" });
  await page.waitForSelector("#customerOverlay.open");
  // With an empty type, the file can be recognised only by its name or its bytes.
  await choose(page, "A.HEIC", "", await readFile(new URL("../media/photo.heic", import.meta.url)));
  await page.waitForSelector("#cpeImg");
  await page.click("#customerPhotoEditor >> text=انصراف");
  assert.equal(await page.locator("#customerPhotoPreview").isVisible(), false);

  await choose(page, "b.heic", "image/heic", Buffer.from("text"));
  // An unreadable HEIC closes the editor with a dialog, while the unreadable PNG below leaves it
  // open with a message, and only confirming brings the dialog.
  await page.waitForSelector("#customerPhotoEditor", { state: "detached" });
  assert.deepEqual(dialogs, ["این تصویر قابل آمادهسازی نیست. لطفاً دوباره انتخاب کنید."]);
  await choose(page, "c.png", "image/png", Buffer.from("text"));
  await page.waitForSelector("text=خطا در باز کردن تصویر");
  await page.click("text=ادامه");
  assert.equal(dialogs[1], "ذخیره عکس انجام نشد");
  await page.click("#customerPhotoEditor >> text=انصراف");
  // Setting the length empties the very array that open returned.
  errors.length = 0;
});
