/*
 * Drives the monthly report page in a browser with seeded records and reads what it shows. The
 * tests share one store, whose June payments make up the first sum and whose May payment appears
 * only when the range reaches back. Sums are compared as Persian text on the screen, so a changed
 * digit or separator fails here just like wrong arithmetic.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "../browser.ts";

useBrowser();

const paid = (id: string, customerId: string, amount: number, date: string) => ({
  ...{ id, customerId, amount, date, type: "payment" },
});
const store = {
  ledgerVersion: "3",
  customers: [
    { id: "c1", name: "رضا" },
    { id: "c2", name: "مریم" },
  ],
  ledger: [
    { ...paid("l1", "c1", 1000, "2025-06-01"), method: "card" },
    paid("l2", "c2", 500, "2025-06-02"),
    paid("l3", "c1", 70, "2025-05-01"),
  ],
};

test("the report follows its range and customer, and each sum opens", async () => {
  const { page } = await open("monthly_report", { store });
  const income = page.locator(".report-sum.income .amount");
  const shows = (sum: string) => income.getByText(sum, { exact: true }).waitFor();
  await shows("۱٬۵۰۰ تومان");
  await page.getByLabel("فیلتر مشتری").selectOption("c1");
  await shows("۱٬۰۰۰ تومان");
  // The customer filter stays on while the range changes: the month before holds only l3 with 70,
  // and the whole time gives 1000 + 70 = 1070 without the 500 of c2.
  await page.getByText("ماه قبل").click();
  await shows("۷۰ تومان");
  await page.getByLabel("انتخاب سریع ماه شمسی").getByLabel("ماه").selectOption("خرداد");
  await shows("۱٬۰۰۰ تومان");
  await page.getByText("همه", { exact: true }).click();
  await shows("۱٬۰۷۰ تومان");
  await page.locator(".report-sum.income").click();
  assert.equal(await page.locator("#kpiDetail .ruled").count(), 3);
  await page.locator("#kpiDetail").getByText("کارت به کارت").waitFor();
});

test("a share that the phone refuses falls back to the clipboard", async () => {
  const { page, context, dialogs } = await open("monthly_report", { store });
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  // Both ways of sharing fail in their own manner, one by returning an error text and the other by
  // a rejected promise, so only the clipboard is left.
  await page.evaluate(`
    AndroidShare.shareJsonFile = () => "ERROR: no room";
    navigator.share = () => Promise.reject(new Error("refused"));`);
  await page.getByText("اشتراکگذاری").click();
  await page.waitForFunction(() =>
    navigator.clipboard.readText().then((text) => text.includes("گزارش مالی پلمارو")),
  );
  assert.deepEqual(dialogs, ["متن گزارش کپی شد"]);
});

test("every tab shows Jalali dates and the status in Persian", async () => {
  const job = { id: "j", customerId: "c1", title: "سیم کشی", amount: 900, status: "inprogress" };
  const invoice = { id: "i", customerId: "c1", title: "فاکتور", total: 900, date: "2025-06-04" };
  const { page } = await open("monthly_report", {
    store: { ...store, jobs: [{ ...job, scheduledAt: "2025-06-03" }], savedInvoices: [invoice] },
  });
  const tabs = page.locator("#reportTabs button");
  const texts: string[] = [];
  for (const tab of await tabs.all()) {
    await tab.click();
    // The text is read straight after the click, so a tab has to be drawn by then.
    texts.push(await page.locator("#mainContent").innerText());
  }
  // 2025-06-03 is 13 Khordad 1404, hence 1404/3/13 beside the status.
  assert.ok(texts.length > 4 && texts.some((text) => /1404\/3\/13\s+در حال انجام/.test(text)), texts.at(-1));
  assert.doesNotMatch(texts.join(), /2025|inprogress/);
});
