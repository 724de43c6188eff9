import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "../browser.ts";

useBrowser();

const name = "شرکت تأسیسات برقی و ساختمانی محمدرضا عبدالحسینزاده خراسانی و برادران";
const amount = 987_654_321_000;
const customer = { id: "c1", name, phone: "09121112233", address: name, alias: name };
const item = { name, price: amount, unit: "دستگاه", count: 3, qty: 3, discount: 0 };
const store = {
  customers: [customer],
  jobs: [{ id: "j1", customerId: "c1", title: name, amount, status: "todo", scheduledAt: "2025-06-10" }],
  savedInvoices: [
    {
      id: "i1",
      number: 7,
      customerId: "c1",
      customerName: name,
      title: name,
      total: 3 * amount,
      items: [item],
    },
  ],
  payments: [],
  ledger: [],
  invoice: [item],
  viewCustomer: "0",
};

/** Sums that leave their box or the screen, or whose digits are torn over two lines. */
const misplaced = () =>
  [...document.querySelectorAll<HTMLElement>(".amount, .sum")].flatMap((sum) => {
    const text = document.createTreeWalker(sum, NodeFilter.SHOW_TEXT);
    const faults: string[] = [];
    while (text.nextNode()) {
      const { data } = text.currentNode as Text;
      for (const { index, 0: digits } of data.matchAll(/[\d۰-۹٬,]+/g)) {
        const range = document.createRange();
        range.setStart(text.currentNode, index);
        range.setEnd(text.currentNode, index + digits.length);
        const lines = range.getClientRects();
        const box = sum.parentElement!.getBoundingClientRect();
        const { left, right, width } = range.getBoundingClientRect();
        if (width && (lines.length > 1 || left < box.left - 1 || right > box.right + 1)) faults.push(data);
      }
    }
    return faults;
  });

test("long names and large sums fit a narrow screen", async () => {
  const { page } = await open("about", { store });
  await page.setViewportSize({ width: 320, height: 640 });
  for (const address of [
    "app",
    "customers",
    "customer_view",
    "jobs",
    "jobs.html?open=j1",
    "invoices_list",
    "invoice_select",
  ]) {
    await page.goto(new URL(address.includes("?") ? address : `${address}.html`, page.url()).href);
    await page
      .locator(`text=${name.slice(0, 20)}`)
      .first()
      .waitFor({ state: "attached" });
    assert.equal(await page.evaluate(() => document.documentElement.scrollWidth), 320, address);
    assert.deepEqual(await page.evaluate(misplaced), [], address);
  }
});
