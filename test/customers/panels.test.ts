/*
 * Works through the panels of one customer's page: his balance, discounts and tips, the menu and
 * pictures of an invoice, and the editing of a job. Every test opens the page on the shared
 * `store` or a variation of it, and `answers` supplies the replies to questions that the page
 * asks. The sums on the cards, the stored records and the messages in `dialogs` are then compared.
 * Several tests empty `dialogs` midway, so that a later check sees only the messages of its own
 * step.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "playwright-core";
import type { Invoice, Job } from "../../public/common/records.ts";
import { open, until, useBrowser } from "../browser.ts";

useBrowser();

/**
 * The cancelled job of 900,000 must not count. With the invoice below, the customer owes 300,000 +
 * 200,000 + 500,000 = 1,000,000.
 */
const jobs: Partial<Job>[] = [
  {
    id: "wiring",
    customerId: "reza",
    title: "سیم کشی",
    amount: 300_000,
    scheduledAt: "2025-01-01",
    status: "done",
    address: "آزادی",
    scheduledEnd: "2025-01-09",
    completedAt: "2025-01-09",
  },
  { id: "lamp", customerId: "reza", title: "LED", amount: 200_000, status: "todo" },
  { id: "off", customerId: "reza", title: "کنسل", amount: 900_000, status: "cancelled" },
];
const savedInvoices: Partial<Invoice>[] = [
  { id: "inv", number: 7, customerId: "reza", total: 500_000, date: "2025-02-01", items: [] },
];
const store = {
  customers: [{ id: "reza", name: "رضا", phone: "" }],
  jobs,
  savedInvoices,
  payments: [],
  ledger: [],
  viewCustomer: "0",
};
/**
 * A locator looks the card up afresh at each use, so it shows the balance after each conversion.
 */
const balance = (page: Page) => page.locator(".sum-card").first();
/**
 * The exact name keeps a short label from matching a longer one that contains it. Where several
 * buttons share a name, the first on the page is taken.
 */
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).first().click();
const holdInvoice = async (page: Page) => {
  await page.click("[data-tab=invoices]");
  // high enough that nothing scrolls, which would close the menu again
  await page.setViewportSize({ width: 360, height: 1600 });
  await page.locator(".inv-card").click({ button: "right" });
  await page.locator("#invCtxMenu").waitFor();
};

test("debt becomes discount and debt again, credit a tip and credit again", async () => {
  const { page, dialogs } = await open("customer_view", { store });
  await balance(page).click();
  const panel = page.locator("#balanceOverlay");
  await panel.waitFor();
  // One article for each thing that is owed: two jobs and the invoice, without the cancelled job.
  assert.equal(await panel.locator("article").count(), 3);
  await press(page, "تبدیل به تخفیف");
  assert.equal(await panel.locator("article").count(), 2);
  // One press forgives the two that are left, so the balance comes to zero.
  await panel.getByRole("button", { name: "تخفیف", exact: true }).click();
  assert.match(await panel.innerText(), /۰ تومان\s+تسویه/);
  await press(page, "بستن");

  await page.locator(".sum-card").nth(4).click();
  // All of the debt is now discount, as one sum of 1,000,000.
  assert.match(await page.innerText("#discountOverlay"), /جمع تخفیف: ۱٬۰۰۰٬۰۰۰ تومان/);
  await press(page, "تبدیل به بدهی");
  await page.locator("#discountOverlay").getByRole("button", { name: "حذف" }).first().click();
  // Of the three discounts one was turned back into debt and one deleted.
  assert.equal(await page.locator("#discountOverlay article").count(), 1);
  assert.match(await balance(page).innerText(), /بدهکار/);
  await press(page, "بستن");

  await page.click("#newPaymentBtn");
  // More than all the debt there can be, so a part is left over and the form has to be told what
  // becomes of it.
  await page.fill("#paymentAmount", "2000000");
  const lamp = page.locator(".alloc-line bdi", { hasText: "LED" });
  // A `bdi` takes its direction from its own text, which would make a Latin title run left to
  // right. Between Persian lines it has to keep to the right.
  assert.equal(await lamp.evaluate((title) => getComputedStyle(title).direction), "rtl");
  await page.getByText("بستانکار مشتری").click();
  await page.getByText("ثبت واریزی").last().click();
  // The balance may be read only after the form is gone, or it could be the one from before the
  // payment.
  await page.waitForFunction(() => !document.querySelector("#paymentOverlay"));
  // The sum is taken from the card and not worked out here; the question and the message below
  // must name the same one.
  const credit = (await balance(page).innerText()).match(/.*تومان/)?.[0];
  await balance(page).click();
  // Drops the messages of the earlier steps, so that just the question and its result are
  // compared.
  dialogs.length = 0;
  await press(page, "تبدیل به انعام");
  assert.match(await panel.innerText(), /تسویه/);
  assert.deepEqual(dialogs, [
    `بستانکاری ${credit} به انعام تبدیل شود؟`,
    `بستانکاری ${credit} به انعام تبدیل شد.`,
  ]);
  await press(page, "بستن");
  await page.locator(".sum-card").nth(3).click();
  await press(page, "تبدیل به بستانکار");
  // The only tip became credit again, so the panel of tips has nothing to list.
  assert.match(await page.innerText("#bonusOverlay"), /انعام ثبتشدهای نیست/);
  assert.match(await balance(page).innerText(), /بستانکار/);
});

test("an invoice's menu links it to a job, settles it and deletes it", async () => {
  // Used in this order: 3 is refused although the store holds three jobs, 2 is the job "lamp", and
  // 0 cuts the link again.
  const answers = ["3", "2", "0"];
  const { page, dialogs, stored } = await open("customer_view", { store, answers });
  await holdInvoice(page);
  // the tap that closes the menu opens nothing
  await page.locator(".inv-card").tap({ position: { x: 5, y: 5 }, force: true });
  await page.locator("#invCtxMenu").waitFor({ state: "hidden" });
  // The page's clock is driven by the test. Running it on lets a delayed opening happen before the
  // address is checked.
  await page.clock.runFor(100);
  assert.match(page.url(), /customer_view/);

  await holdInvoice(page);
  await press(page, "اتصال به کار");
  const detail = page.locator("#invDetailOverlay");
  await page.waitForFunction(() => document.querySelector("#invDetailOverlay"));
  // the menu asks at once, and is answered with a number that no job has
  await until(() => dialogs.includes("شماره نامعتبر"));
  const link = detail.getByRole("button", { name: "اتصال به کار" });
  await link.click();
  // Kept for comparison: the invoice is now added to the job's amount, and the total owed must not
  // change by that.
  const owed = await page.innerText("#summaryRow");
  await page.getByText("ثبت جداگانه در حساب مشتری").click();
  await page.locator("#jobRaiseSheet").getByText("ذخیره", { exact: true }).click();
  await detail.getByText("متصل به کار").first().waitFor();
  assert.equal(await page.innerText("#summaryRow"), owed, "he owes both, as he did");
  assert.equal((await stored<Invoice[]>("savedInvoices"))[0]?.linkedJobId, "lamp");
  await link.click();
  await detail.getByText("متصل به کار").first().waitFor({ state: "detached" });
  // The link is cut by storing null as the job.
  assert.equal((await stored<Invoice[]>("savedInvoices"))[0]?.jobId, null);
  // Index 0 is the question itself and 1 the complaint about the number 3. `splice(0)` also
  // empties the list for the next step.
  assert.equal(dialogs.splice(0)[1], "شماره نامعتبر");

  await press(page, "تسویه / تخفیف");
  await page.getByText("تسویه کل مبلغ").click();
  // 400,000 of the 500,000 are paid and the other 100,000 are forgiven.
  await page.fill("#settleAmount", "400000");
  await page.getByText("مابقی تخفیف داده شد").click();
  await press(page, "ثبت تسویه و واریزی");
  // Settling closes the detail behind it as well; the menu can be opened on the card again only
  // when both are gone.
  await page.waitForFunction(() => !document.querySelector("#settleOverlay, #invDetailOverlay"));
  assert.deepEqual(dialogs.splice(0), ["تسویه با تخفیف ثبت شد."]);
  assert.match(await page.innerText(".inv-card"), /تسویه با تخفیف/);

  await holdInvoice(page);
  await press(page, "حذف فاکتور");
  assert.equal(await page.locator(".inv-card").count(), 0);
  assert.equal((await stored("appTrash")).length, 1);
});

test("an invoice in its job's amount says so, until the job is cancelled", async () => {
  const invoice = { ...savedInvoices[0], jobAmountApplied: true };
  // Two copies of one invoice, each named after its job, so that the cards can be found by
  // `data-id`. Only the job that is still valid carries the amount of its invoice; the one on the
  // cancelled job shows as unpaid.
  const invoices = ["lamp", "off"].map((jobId) => ({ ...invoice, id: jobId, jobId }));
  const { page } = await open("customer_view", { store: { ...store, savedInvoices: invoices } });
  // it is charged with its job: the card and the list that it opens say the same
  const card = page.locator(".sum-card").nth(1);
  // The first line of the card is its sum.
  const charged = (await card.innerText()).split("\n")[0]!;
  await card.click();
  await page.locator("#chargesListBody").getByText(charged).first().waitFor();
  assert.ok((await page.innerText("#chargesListBody")).includes(`جمع: ${charged}`));
  await press(page, "بستن");
  await page.click("[data-tab=invoices]");
  assert.match(await page.innerText("[data-id=lamp]"), /مبلغ با کار یکی شده/);
  assert.match(await page.innerText("[data-id=off]"), /پرداختنشده/);
});

test("a quick invoice with a picture, which is taken off again", async () => {
  // Without the sample invoice, the one made here is the first in the store.
  const { page, dialogs, stored } = await open("customer_view", { store: { ...store, savedInvoices: [] } });
  await page.click("#newInvoiceBtn");
  // The wait is set up before the press that brings the dialog, or it could come too late.
  const told = page.waitForEvent("dialog");
  await press(page, "ذخیره فاکتور");
  assert.equal((await told).message(), "مبلغ فاکتور را وارد کنید");
  dialogs.length = 0;
  await page.fill("#quickInvAmount", "1250000");
  const chooser = page.waitForEvent("filechooser");
  await press(page, "📷 گالری");
  // A screenshot of the page serves as a real PNG, so no image file is needed.
  const photo = { name: "box.png", mimeType: "image/png", buffer: await page.screenshot() };
  await (await chooser).setFiles(photo);
  // The preview shows that the picture has been taken in; saving earlier could miss it.
  await page.waitForSelector("#quickInvOverlay .attachment img[src^=blob]");
  await press(page, "ذخیره فاکتور");
  await page.waitForFunction(() => !document.querySelector("#quickInvOverlay"));
  assert.deepEqual(dialogs.splice(0), ["فاکتور با مبلغ ۱٬۲۵۰٬۰۰۰ تومان ثبت شد."]);
  const media = async () => (await stored<Invoice[]>("savedInvoices"))[0]?.media;
  // The record only points to the picture by `mediaId` and describes it, without the image data.
  // The keys are sorted because their order does not matter.
  assert.deepEqual(Object.keys((await media())?.[0] ?? {}).sort(), [
    "kind",
    "mediaId",
    "mime",
    "name",
    "size",
  ]);

  await page.getByText("📷 مشاهده پیوست (1)").click();
  await page.locator("#invoiceMediaOverlay").getByRole("button", { name: "حذف" }).click();
  await press(page, "ذخیره");
  // Taking off the last picture leaves an empty list and not a missing field.
  assert.deepEqual(await media(), []);
  assert.deepEqual(dialogs, ["پیوست ذخیره شد"]);
});

test("a picture just added to an invoice is not dropped without a question", async () => {
  // The three refusals are for three ways out of the sheet: its first close button, its last one,
  // and the back key.
  const answers = [false, false, false, true];
  const { page, dialogs, stored } = await open("customer_view", { store, answers });
  const sheet = page.locator("#invoiceMediaOverlay");
  const openMedia = async () => {
    await holdInvoice(page);
    await page.locator("#invCtxMenu").getByText("پیوست").click();
  };
  await openMedia();
  await sheet.getByRole("button", { name: "بستن" }).last().click();
  await sheet.waitFor({ state: "detached" });
  // A sheet without changes closes at once. Only a picture that is not yet saved is worth a
  // question.
  assert.deepEqual(dialogs, [], "nothing was added yet");
  await openMedia();
  const chooser = page.waitForEvent("filechooser");
  await press(page, "📷 افزودن عکس");
  const photo = { name: "box.png", mimeType: "image/png", buffer: await page.screenshot() };
  await (await chooser).setFiles(photo);
  await sheet.locator(".attachment img[src^=blob]").waitFor();
  await sheet.getByRole("button", { name: "بستن" }).first().click();
  await sheet.getByRole("button", { name: "بستن" }).last().click();
  await page.keyboard.press("Escape");
  // Each attempt has asked once, and after three refusals the sheet with its picture is still
  // there.
  await until(() => dialogs.length === 3);
  assert.ok(await sheet.isVisible());
  await press(page, "ذخیره");
  await sheet.waitFor({ state: "detached" });
  assert.equal((await stored<Invoice[]>("savedInvoices"))[0]?.media?.length, 1);

  // what the record holds already is no loss
  dialogs.length = 0;
  await openMedia();
  // The stored picture must be drawn first, so that it is there when the sheet is closed and could
  // be mistaken for a new one.
  await sheet.locator(".attachment").waitFor();
  await page.clock.runFor(1000);
  await page.keyboard.press("Escape");
  await sheet.waitFor({ state: "detached" });
  assert.deepEqual(dialogs, []);
});

test("a finished job is corrected, a new one is made on the jobs screen", async () => {
  const { page, dialogs, stored } = await open("customer_view", { store });
  // Opens the job by the label of its finished state, so it works only while the job is done.
  const edit = async () => {
    await page.getByText("کار انجامشده", { exact: true }).click();
    await press(page, "ویرایش");
  };
  await edit();
  await page.fill("#jobTitle", " ");
  await press(page, "ذخیره");
  assert.deepEqual(dialogs, ["عنوان کار را وارد کنید"]);
  await page.fill("#jobTitle", "سیم کشی دو طبقه");
  await page.fill("#jobDescription", "فیوز عوض شد");
  await press(page, "ذخیره");
  const before = { ...jobs[0]!, description: "فیوز عوض شد" };
  const noted = (await stored<Job[]>("jobs"))[0]!;
  // Laying the expected fields over the stored job must change nothing. This checks those fields
  // and lets the page add others of its own.
  assert.deepEqual({ ...noted, ...before, title: "سیم کشی دو طبقه" }, noted, "it began and ended as before");

  await edit();
  // 2025-01-01 is the 12th of Dey in the Persian calendar, so day 5 is a week earlier, 2024-12-25.
  // The day of completion moves along with the start.
  await page.selectOption("#jobJDay", "5");
  await press(page, "ذخیره");
  const job = (await stored<Job[]>("jobs"))[0]!;
  const changed = { title: "سیم کشی دو طبقه", scheduledAt: "2024-12-25", completedAt: "2024-12-25" };
  assert.deepEqual({ ...job, ...before, ...changed }, job);

  await edit();
  await page.selectOption("#jobStatus", "cancelled");
  await press(page, "ذخیره");
  // Without the 300,000 of the job just cancelled, 200,000 + 500,000 are left.
  assert.match(await balance(page).innerText(), /۷۰۰٬۰۰۰ تومان/);

  await page.click("#newJobBtn");
  await page.waitForURL(/jobs/);
  await page.waitForSelector(".sheet-overlay.open");
  // The jobs screen is another page, and the customer has to be carried over to its form.
  assert.equal(await page.inputValue("[name=customerName]"), "رضا");
});
