/*
 * Works the forms and sheets of the app by taps at positions, typed keys and chosen files, and
 * checks that nothing typed is lost, doubled or stored in the wrong shape. Each test opens a page
 * on a small store, drives a form there and compares the dialogs, the fields or the stored
 * records. Where the outcome hangs on what happens first, the clock is stopped or the storing of a
 * picture is held back.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Locator } from "playwright-core";
import type { PelmaroMedia } from "../../public/media/media-store.ts";
import { open, stopClock, useBrowser } from "../browser.ts";

useBrowser();

/**
 * PelmaroMedia is the app's own object on the page, while release is put there by the last test to
 * let a held picture go on.
 */
declare const window: Window & { PelmaroMedia: typeof PelmaroMedia; release(): void };

test("a tap beside a form loses nothing, beside a list it closes the list", async () => {
  const customers = [{ id: "c1", name: "رضا", phone: "0912" }];
  const { page, dialogs } = await open("customer_view", {
    store: { customers, viewCustomer: "0" },
    answers: [false],
  });
  // A point close to the top edge, outside the open sheet. It is hit by its position, since
  // whatever lies there is to take the tap.
  const beside = () => page.mouse.click(180, 8);
  await page.click("#newInvoiceBtn");
  await page.fill("#quickInvTitle", "نصب");
  await beside();
  // its sign for closing asks, as the back button does
  await page.locator("#quickInvOverlay").getByLabel("بستن").click();
  // Exactly one question: the tap beside the form neither asked nor closed anything, and the
  // closing sign asked once and was told no.
  assert.equal(dialogs.length, 1);
  assert.equal(await page.inputValue("#quickInvTitle"), "نصب");
  // The refusal must not hold the form for good; asked to close once more, it goes.
  await page.keyboard.press("Escape");
  await page.locator("#quickInvOverlay").waitFor({ state: "detached" });

  await page.click(".sum-card");
  await page.waitForSelector("#balanceOverlay");
  await beside();
  // count does not wait, so the list has to be gone as soon as the tap is done.
  assert.equal(await page.locator("#balanceOverlay").count(), 0);

  // the step back at a form's top is as easily hit
  const invoice = await open("invoice_select", { query: "skipChooser=1", answers: [false] });
  await invoice.page.getByText("آیتم جدید +").click();
  await invoice.page.fill("#iName", "کلید");
  await invoice.page.click("#itemSheet .back-btn");
  assert.equal(invoice.dialogs.length, 1);
  assert.equal(await invoice.page.inputValue("#iName"), "کلید");
});

test("the second of two quick taps never lands on what the first one uncovered or opened", async () => {
  const customers = [{ id: "c1", name: "رضا" }];
  const { page, stored } = await open("customers", { query: "action=new", store: { customers } });
  const form = page.locator("#customerOverlay");
  await page.fill("#customerName", "سارا");
  // The place is measured once, before the first tap, and both taps land on it, whatever lies
  // there by then. With clickCount 2 the browser takes the second press as part of a double click.
  const tapTwice = async (button: Locator) => {
    const { x, y, width, height } = (await button.boundingBox())!;
    await page.mouse.click(x + width / 2, y + height / 2);
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
  };
  // however long the machine takes between them, the taps are quick ones
  await stopClock(page);
  await tapTwice(form.getByText("ذخیره", { exact: true }));
  // The customer from the store and the new one. A second tap that saved again would make three.
  assert.equal((await stored("customers")).length, 2);
  await tapTwice(page.locator("#menuButton"));
  // The second tap falls where the menu has just opened. It must neither close the menu nor follow
  // an entry, which would change the address.
  assert.equal(await page.locator("#sideMenu.open").count(), 1);
  assert.match(page.url(), /customers\.html/);
});

test("a Persian keyboard's numbers are kept as numbers, and its phones are the same phones", async () => {
  const customers = [{ id: "c1", name: "رضا", phone: "09121112233" }];
  const { page, stored } = await open("jobs", { store: { customers } });
  await page.click("#newJob");
  await page.fill("[name=title]", "تابلو");
  await page.locator("[name=customerName]").fill("رضا");
  // Typed key by key, because fill would set the whole number at once and pass over what the field
  // does between keys.
  await page.locator("[name=customerPhone]").pressSequentially("۰۹۱۲۱۱۱۲۲۳۳");
  // This notice shows that the Persian digits were matched with the Latin ones of the stored
  // customer.
  await page.getByText("این شماره متعلق به").waitFor();
  await page.locator("[name=amount]").pressSequentially("۲۵۰۰۰۰۰");
  assert.equal(await page.inputValue("[name=amount]"), "2,500,000");
  await page.locator("#jobFormSheet").getByText("ذخیره", { exact: true }).click();
  const [job] = await stored("jobs");
  // The job is linked to c1 by the phone, the digits are stored as Latin ones, and the amount is a
  // number without the grouping shown in the field.
  assert.deepEqual([job.customerId, job.guestPhone, job.amount], ["c1", "09121112233", 2_500_000]);
  assert.equal((await stored("customers")).length, 1);
});

test("saving waits for a picture that is still being stored", async () => {
  const customers = [{ id: "c1", name: "رضا", phone: "0912" }];
  const { page, stored } = await open("customer_view", { store: { customers, viewCustomer: "0" } });
  // A screenshot gives a valid PNG without a picture file beside the test.
  const photo = { name: "slip.png", mimeType: "image/png", buffer: await page.screenshot() };
  await page.click("#newPaymentBtn");
  await page.fill("#paymentAmount", "50000");
  // Puts a version of putDataUrl in place that waits for release and then calls the real one with
  // the same arguments. It must be there before the file is chosen, or the picture might be stored
  // before the button is looked at.
  await page.evaluate(() => {
    const put = window.PelmaroMedia.putDataUrl;
    const released = new Promise<void>((resolve) => {
      window.release = resolve;
    });
    window.PelmaroMedia.putDataUrl = async (...picture) => {
      await released;
      return put(...picture);
    };
  });
  await page.setInputFiles("#paymentOverlay input[type=file]", photo);
  await page.getByRole("button", { name: "تأیید" }).click();
  await page.locator("#imageCropRoot").waitFor({ state: "detached" });
  const save = page.locator("#paymentOverlay .btn-primary");
  // The cropping is over but the picture is still held back. A payment saved now would have no
  // picture to refer to.
  assert.ok(await save.isDisabled());
  await page.evaluate(() => window.release());
  await save.click();
  await page.locator("#paymentOverlay").waitFor({ state: "detached" });
  // The payment keeps a reference that starts with media:, not the picture's data.
  assert.match((await stored("payments"))[0].proofImage, /^media:/);
});
