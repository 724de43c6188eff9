import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "./browser.ts";

useBrowser();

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
  await other.evaluate(`AppDB.setSync("payments", [{ id: "elsewhere", amount: 5 }])`);
  await page.click("#bottomButtons .btn-primary");
  await page.click("#payOverlay .btn-primary");
  assert.deepEqual(
    (await stored("payments")).map((payment: { amount: number }) => payment.amount),
    [5, 500_000],
  );

  await other.evaluate(`localStorage.clear()`);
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
  await balance.getByText("۳۰۰٬۰۰۰ تومان").waitFor();
  await page.clock.runFor(400);
  await page.evaluate("window.writes = 0; AppDB.onChange(() => writes++)");
  for (let round = 0; round < 3; round++) await page.clock.runFor(200);
  assert.equal(await page.evaluate("writes"), 0);
});
