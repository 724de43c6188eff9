/*
 * Two pages of one browser context share the same storage, and these tests check what the first
 * page does after the second has written to it. Each test seeds a store through open, loads the
 * same address again with context.newPage, changes records there through AppDB or a form, and then
 * goes on with the first page, which was drawn before that change. Outcomes are read from the
 * storage with stored, from the dialogs that open collects, or from the text on the screen.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "./browser.ts";

useBrowser();

/**
 * One customer with one unpaid invoice of 500,000, the sum that the tests see as his balance and
 * as the payment taken. Tests spread this object and override single keys, so it must not be
 * changed in place.
 */
const store = {
  customers: [{ id: "reza", name: "رضا" }],
  savedInvoices: [{ id: "inv", customerId: "reza", title: "لوازم", total: 500_000, date: "2025-02-01" }],
  payments: [],
  ledger: [],
  viewInvoiceId: "inv",
};

test("a page that stayed open writes over nothing that another one stored, and brings nothing back", async () => {
  const { page, context, stored } = await open("invoice_view", { store });
  const other = await context.newPage();
  await other.goto(page.url());
  // Written after the first page has loaded. Were that page to save its own older list with one
  // payment added, the 5 would be lost.
  await other.evaluate(`AppDB.setSync("payments", [{ id: "elsewhere", amount: 5 }])`);
  await page.click("#bottomButtons .btn-primary");
  await page.click("#payOverlay .btn-primary");
  // The other page's payment keeps its place and the one taken here follows it. No amount is typed
  // in the form, so the whole 500,000 of the invoice is taken.
  assert.deepEqual(
    (await stored("payments")).map((payment: { amount: number }) => payment.amount),
    [5, 500_000],
  );

  // This empties the storage itself, without AppDB. The first page has to drop what it remembers
  // too, or its next write would bring both payments back.
  await other.evaluate(`localStorage.clear()`);
  // the news of it takes a moment from one page to the other
  while (await page.evaluate(`AppDB.list("payments").length`)) await other.title();
  // The new list is built from what this page believes to be stored, so a record left over from
  // before the clearing would stand beside the new one.
  await page.evaluate(`AppDB.setSync("payments", [...AppDB.list("payments"), { id: "new" }])`);
  assert.deepEqual(await stored("payments"), [{ id: "new" }]);
});

test("a profile follows a payment taken on another page, and both then rest", async () => {
  const { page, context } = await open("customer_view", { store: { ...store, viewCustomer: "0" } });
  const balance = page.locator(".sum-card").first();
  assert.match(await balance.innerText(), /۵۰۰٬۰۰۰ تومان/);
  const other = await context.newPage();
  await other.goto(page.url());
  await other.click("#newPaymentBtn");
  await other.fill("#paymentAmount", "200000");
  await other.click("#paymentOverlay .btn-primary");
  // 500,000 less the 200,000 paid on the other page. Nothing reloads this page; the wait only
  // gives the news time to arrive.
  await balance.getByText("۳۰۰٬۰۰۰ تومان").waitFor();
  // Timers still due after the payment run out here, before the counting of writes begins.
  await page.clock.runFor(400);
  await page.evaluate("window.writes = 0; AppDB.onChange(() => writes++)");
  // Two pages that answered each other's changes with writes of their own would go on without end.
  // Three rounds of 200 ms give such an echo time to show in the count.
  for (let round = 0; round < 3; round++) await page.clock.runFor(200);
  assert.equal(await page.evaluate("writes"), 0);
});

test("cancelling a job's profile takes back what was changed there, and no more", async () => {
  const jobs = [{ id: "j", title: "تابلو", customerId: "reza", amount: 700_000, status: "todo" }];
  const { page, context, stored } = await open("jobs", { store: { ...store, jobs }, query: "open=j" });
  const other = await context.newPage();
  await other.goto(page.url());
  await page.getByText("وضعیت کار").click();
  await page.locator("#jobStatusSheet").getByText("تعویق").click();
  // The pages change different fields of one job, the status here and the amount there. If
  // cancelling put back the whole job as it was on opening, the 900,000 would become 700,000
  // again.
  await other.evaluate(
    `AppDB.setSync("jobs", AppDB.list("jobs").map((job) => ({ ...job, amount: 900_000 })))`,
  );
  await page.locator("#jobProfile").getByText("انصراف").click();
  await page.locator("#jobProfile").waitFor({ state: "detached" });
  const [{ amount, status }] = await stored("jobs");
  assert.deepEqual([amount, status], [900_000, "todo"]);
});

test("money is not lost on what was deleted on another page while its form was open", async (t) => {
  // Opens a page on the common store with the given records laid over it, and a second page at the
  // same address. deleteAll empties one list from that second page, while the first keeps the form
  // that it has open.
  const opened = async (name: string, more: object = {}) => {
    const shown = await open(name, { store: { ...store, viewCustomer: "0", ...more }, query: "open=j" });
    const other = await shown.context.newPage();
    await other.goto(shown.page.url());
    return { ...shown, deleteAll: (key: string) => other.evaluate(`AppDB.setSync("${key}", [])`) };
  };
  await t.test("an invoice and a job are said to be gone, and the form stays", async () => {
    const invoice = await opened("invoice_view");
    await invoice.page.click("#bottomButtons .btn-primary");
    await invoice.deleteAll("savedInvoices");
    await invoice.page.click("#payOverlay .btn-primary");
    const jobs = [{ id: "j", title: "تابلو", customerId: "reza", amount: 900_000 }];
    const job = await opened("jobs", { jobs });
    await job.page.getByText("+ ثبت پرداخت").click();
    await job.page.fill("#jobPayAmount", "200000");
    await job.deleteAll("jobs");
    await job.page.click("#jobPayOverlay .btn-primary");
    // One message from each page and no more: a further dialog that reported success would make
    // the lists differ.
    assert.deepEqual([...invoice.dialogs, ...job.dialogs], ["فاکتور پیدا نشد", "کار پیدا نشد."]);
    assert.equal(await job.page.inputValue("#jobPayAmount"), "200,000");
    await job.page.locator("#jobPayOverlay").getByText("انصراف").click();
    // The profile still shows a job that is no longer stored. Touching its balance has to close
    // it, together with the layer beneath it.
    await job.page.getByText("باقیمانده", { exact: true }).click();
    await job.page.locator("#jobProfile").waitFor({ state: "detached" });
    assert.equal(await job.page.locator(".sheet-overlay").count(), 0, "nothing empty lies over the list");
  });
  await t.test("nor are attachments said to be stored", async () => {
    const media = [{ kind: "file", name: "نقشه.txt" }];
    // Copies, so that the shared store stays as it is for the other tests. The single attachment
    // is the 1 on the button that is tapped below.
    const savedInvoices = store.savedInvoices.map((invoice) => ({ ...invoice, media }));
    const { page, dialogs, deleteAll } = await opened("customer_view", { savedInvoices });
    await page.click("[data-tab=invoices]");
    await page.getByText("📷 مشاهده پیوست (1)").click();
    await deleteAll("savedInvoices");
    await page.click("#invoiceMediaOverlay .btn-primary");
    assert.deepEqual(dialogs, ["فاکتور پیدا نشد"]);
  });
  await t.test("nor is a receipt that is being corrected", async () => {
    const payments = [{ id: "p", customerId: "reza", amount: 500_000, date: "2025-02-01" }];
    const { page, dialogs, deleteAll } = await opened("customer_view", { payments });
    await page.click("[data-tab=payments]");
    await page.getByText("ویرایش", { exact: true }).click();
    await deleteAll("payments");
    await page.click("#editPayOverlay .btn-primary");
    assert.deepEqual(dialogs, ["واریزی پیدا نشد"]);
  });
  await t.test("a customer's payment becomes his credit", async () => {
    const { page, deleteAll } = await opened("customer_view");
    await page.click("#newPaymentBtn");
    await page.fill("#paymentAmount", "200000");
    await deleteAll("savedInvoices");
    await page.click("#paymentOverlay .btn-primary");
    // With the invoice gone there is no debt to take the payment from, so all 200,000 count in the
    // customer's favour instead of being refused.
    await page.locator(".sum-card", { hasText: "بستانکار" }).getByText("۲۰۰٬۰۰۰ تومان").waitFor();
  });
});
