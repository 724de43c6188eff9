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
  await page.getByText("ماه قبل").click();
  await shows("۷۰ تومان");
  await page.getByText("همه", { exact: true }).click();
  await shows("۱٬۰۷۰ تومان");
  await page.locator(".report-sum.income").click();
  assert.equal(await page.locator("#kpiDetail .ruled").count(), 3);
  await page.locator("#kpiDetail").getByText("کارت به کارت").waitFor();
});

test("a share that the phone refuses falls back to the clipboard", async () => {
  const { page, context, dialogs } = await open("monthly_report", { store });
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  await page.evaluate(`
    AndroidShare.shareJsonFile = () => "ERROR: no room";
    navigator.share = () => Promise.reject(new Error("refused"));`);
  await page.getByText("اشتراکگذاری").click();
  await page.waitForFunction(() =>
    navigator.clipboard.readText().then((text) => text.includes("گزارش مالی پلمارو")),
  );
  assert.deepEqual(dialogs, ["متن گزارش کپی شد"]);
});
