/*
 * Checks the desk: its counters, upcoming jobs, balances, calendar and day or night button, and
 * where its cards lead. Each test seeds a small store and reads the drawn texts back, mostly as
 * whole lists, so that order and number are checked along with the words. Dates are stored in the
 * Gregorian calendar and expected on the screen in the Persian one. `swipe` stands in for a
 * finger, which the pager test needs to turn between desk and calendar.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "playwright-core";
import { open, useBrowser } from "../browser.ts";

useBrowser();

/**
 * The names hold markup that must appear as plain text. Were it parsed, the rows would read "a"
 * instead of "<i>a</i>".
 */
const customers = ["a", "b", "c"].map((id) => ({ id, name: `<i>${id}</i>`, phone: "" }));
const charge = (customerId: string, amount: number) => ({
  id: `l_${customerId}`,
  type: "charge",
  customerId,
  amount,
  date: "2025-06-01",
  voided: false,
});
const accounts = {
  ledgerVersion: 3,
  customers,
  ledger: [charge("c", 5000), charge("b", -1), charge("a", 900)],
};

test("the desk sums up the business, and a balance leads to its customer", async () => {
  const jobs = [
    { id: "1", status: "todo", title: "سیم کشی", customerId: "a", scheduledAt: "2025-06-11", amount: 1200 },
    { id: "2", status: "in_progress", guestName: "", customerId: "anon", contractPrice: true },
  ];
  const { page, stored } = await open("app", { store: { ...accounts, jobs } });
  assert.deepEqual(await page.locator(".stat-num").allTextContents(), ["1", "1", "＋", "0"]);
  const rows = page.locator("#upcomingJobs small");
  // The job without a date comes first. Its guest name is empty and no customer has the id "anon",
  // so it gets the words for an unknown customer, and the contract's words stand in place of an
  // amount.
  assert.deepEqual(await rows.allTextContents(), [
    "👤 مشتری ناشناس · 📅 — · در حال انجام · طبق قرارداد",
    "👤 <i>a</i> · 📅 ۱۴۰۴/۳/۲۱ · در صف · ۱٬۲۰۰ ت",
  ]);
  assert.equal(await page.locator("#postponedSection").isVisible(), false);
  await page.locator("#balances button").first().click();
  await page.waitForURL(/customer_view\.html$/);
  // The first balance is that of c, who is charged 5000. What is stored is the position in
  // `customers`, 2, and not the id.
  assert.equal(await stored("viewCustomer"), 2);
});

/** Moves one finger sideways over the panel, as the phone reports it. */
async function swipe(page: Page, dx: number, dy = 0): Promise<void> {
  // Playwright's own touchscreen can only tap, so the moves are sent through the browser's
  // DevTools protocol.
  const finger = await page.context().newCDPSession(page);
  // A touch event lists the fingers still on the glass, so the end carries none.
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", x = 0, y = 0) =>
    finger.send("Input.dispatchTouchEvent", { type, touchPoints: type === "touchEnd" ? [] : [{ x, y }] });
  await touch("touchStart", 200, 300);
  // Three steps make a movement out of it: with dx -100 the finger passes x 160, 120 and 100.
  for (const part of [0.4, 0.8, 1]) await touch("touchMove", 200 + dx * part, 300 + dy * part);
  await touch("touchEnd");
}

test("a swipe of an eighth of the screen turns to the calendar; a shorter or steeper one does not", async () => {
  const { page } = await open("app");
  const shown = () => page.evaluate(() => (globalThis as any).DashPager.page());
  // The rows build on each other, since the page is not reloaded. At panel 0 a swipe of 100 has
  // nowhere to go; -44 is just enough to reach panel 1, where -100 changes nothing, and 80 turns
  // back. The row with 90 downwards is steeper than it is wide and must not turn.
  for (const [dx, dy, expected] of [
    [-43, 0, 0],
    [-60, 90, 0],
    [100, 0, 0],
    [-44, 0, 1],
    [-100, 0, 1],
    [80, 0, 0],
  ] as const) {
    await swipe(page, dx, dy);
    assert.equal(await shown(), expected, `${dx} ${dy}`);
    // Undoes any scrolling by the steep swipe, so that the next one starts from the same place.
    await page.evaluate(() => scrollTo(0, 0));
  }
});

test("the calendar keeps the selected day over other months, and starts a job on it", async () => {
  const store = { jobs: [{ id: "j1", status: "todo", title: "نصب لوستر", scheduledAt: "2025-06-12" }] };
  const { page } = await open("app", { store });
  await page.getByRole("button", { name: "تقویم ‹" }).click();
  const title = page.locator("#calTitle");
  assert.equal(await title.innerText(), "خرداد 1404");
  await page.locator('[data-date="2025-06-12"]').click();
  await page.getByRole("button", { name: "ماه بعد" }).click();
  assert.equal(await title.innerText(), "تیر 1404");
  // 2025-06-12 is 22 Khordad. The list stays with that day although the grid now shows Tir, and
  // the new job takes its date from it.
  assert.equal(await page.locator("#calListTitle").innerText(), "کارهای 22 خرداد");
  assert.equal(await page.locator(".cal-job b").innerText(), "نصب لوستر");
  await page.getByText("＋ ثبت کار جدید برای این روز").click();
  await page.waitForURL(/jobs\.html\?action=new&date=2025-06-12$/);
});

test("a desk left open overnight shows the new day in the morning", async () => {
  const jobs = [{ id: "j1", status: "todo", title: "نصب لوستر", scheduledAt: "2025-06-18" }];
  const { page } = await open("app", { store: { jobs } });
  await page.locator(".cal-day.today").waitFor({ state: "attached" });
  assert.equal(await page.locator("#upcomingJobs a.list-card").count(), 0);
  // Setting the time fires no timers, so the event below has to bring the new day by itself. The
  // job of the 18th is seven days after the 11th and enters the list only now.
  await page.clock.setSystemTime("2025-06-11T03:00:00Z");
  await page.evaluate(() => document.dispatchEvent(new Event("visibilitychange")));
  assert.match(await page.locator("#todayDate").innerText(), /۲۱ خرداد/);
  assert.equal(await page.locator("#upcomingJobs b").first().innerText(), "نصب لوستر");
  assert.equal(await page.locator(".cal-day.today").getAttribute("data-date"), "2025-06-11");
});

test("the day and night button shows the mode, and two presses return to it", async () => {
  const { page } = await open("app", { store: { dashTheme: "plain" } });
  const state = () =>
    page.evaluate(() => [document.body.dataset.mode, document.querySelector("#dayNightBtn circle") !== null]);
  assert.equal(await page.locator("#heroTag").innerText(), "پنل پلمارو");
  assert.deepEqual(await state(), ["night", false]);
  await page.click("#dayNightBtn");
  assert.deepEqual(await state(), ["day", true]);
  await page.click("#dayNightBtn");
  assert.deepEqual(await state(), ["night", false]);
});

test("the open invoices that are counted are those that the card opens, on the older desk too", async () => {
  // The first invoice is closed, as 80 paid and 20 of discount make up its 100. The second still
  // lacks 40 and the third is wholly unpaid, so two are open, in the counter and in the list
  // alike.
  const savedInvoices = [
    { id: "i", total: 100, paidAmount: 80, settledDiscount: 20 },
    { id: "k", title: "جزئی", total: 100, paidAmount: 60 },
    { id: "l", title: "گذشته", total: 100, dueDate: "2025-01-01" },
  ];
  const jobs = [
    { id: "1", status: "in_progress", scheduledAt: "2025-06-10T09:00" },
    { id: "2", status: "postponed" },
  ];
  const { page } = await open("app-dashboard-redesign", { store: { ...accounts, jobs, savedInvoices } });
  assert.deepEqual(await page.locator(".stat-num").allTextContents(), ["1", "1", "1", "2"]);
  for (const desk of ["app-dashboard-redesign", "app"]) {
    await page.goto(new URL(`${desk}.html`, page.url()).href);
    await page.getByRole("button", { name: "فاکتور باز" }).click();
    await page.waitForURL(/invoices_list/);
    await page.locator("#invoiceList [data-key]").first().waitFor();
    assert.equal(await page.locator("#invoiceList [data-key]").count(), 2);
  }
});
