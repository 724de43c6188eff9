/*
 * Tests what the back button does in a browser: close what lies on top, ask before typed text is
 * lost, go to the page shown before, or leave the application. Escape stands in for the button.
 * Presses that follow each other at once count as one, so the tests move the page's clock on
 * between presses that are meant to be separate. The history and the state of the lists live in
 * the page's storage and are checked through what the user sees after going back.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "playwright-core";
import { open, stopClock, useBrowser } from "../browser.ts";

useBrowser();

const press = (page: Page) => page.keyboard.press("Escape");
const tip = (page: Page) => page.getByText("برای خروج دوباره دکمه بازگشت را بزن");

test("each press closes one thing that lies over the screen: the menu, then what is topmost", async () => {
  const image = "data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=";
  const customers = [{ id: "c_1", name: "رضا", phone: "1", image }];
  // The stored index opens the first customer's form. The first question is answered no; the
  // second, past the end of the list, is answered yes, and the form closes.
  const choice = { store: { customers, editCustomerIndex: "0" }, answers: [false] };
  const { page, dialogs } = await open("customers", choice);
  await page.fill("#customerName", "مریم");
  await page.click("#customerAvatar");
  const photo = page.locator("#customerPhotoFullscreen.open");
  await photo.waitFor();
  // Opened from a script, because the photo covers the screen and its buttons.
  await page.evaluate("openMenu()");
  const menu = page.locator("#sideMenu.open");
  const form = page.locator("#customerOverlay.open");
  const bar = page.locator("#pelmaroBottomNav");

  // With the clock stopped the next two presses fall in the same instant, however slow the browser
  // is.
  await stopClock(page);
  await press(page);
  await press(page); // bounces of one press count once
  await menu.waitFor({ state: "detached" });
  assert.ok(await photo.isVisible());
  await page.clock.runFor(500);
  await press(page);
  await photo.waitFor({ state: "detached" });
  // Closing the photo leaves the form under it, with its typed name, untouched.
  assert.equal(await page.inputValue("#customerName"), "مریم");
  assert.ok(await bar.isHidden());
  await page.clock.runFor(500);
  // what is typed in the form goes only when the user says so
  await press(page);
  assert.equal(dialogs.length, 1);
  assert.equal(await page.inputValue("#customerName"), "مریم");
  await page.clock.runFor(500);
  await press(page);
  await form.waitFor({ state: "detached" });
  assert.equal(dialogs.length, 2);
  assert.ok(await bar.isVisible());
  await page.clock.runFor(500);
  // With nothing left over the page, this press leaves it.
  await press(page);
  await page.waitForURL(/app\.html$/);
});

test("a press that the phone tells of twice is one, however long the user thinks about its question", async () => {
  const { page } = await open("customers", { query: "action=new" });
  await page.fill("#customerName", "مریم");
  // Runs inside the page with a clock of its own, so that the events and the time spent on a
  // question are exact.
  const outcome = await page.evaluate(() => {
    const now = Date.now;
    const answers = [false, true];
    let questions = 0;
    let passed = 0;
    Date.now = () => now() + passed;
    // The user takes five seconds to answer, so the second report of the same press comes long
    // after the first began. The time must be counted from the answer, not from the press.
    window.confirm = () => {
      passed += 5000;
      return answers[questions++]!;
    };
    // Four events are two presses, each told twice. The first is answered no and its echo is
    // ignored, the second is answered yes and closes the form. If its echo counted, the page would
    // be left too.
    for (const pause of [0, 0, 5000, 0]) {
      passed += pause;
      document.dispatchEvent(new Event("backbutton"));
    }
    return [questions, document.querySelector("#customerOverlay"), localStorage.getItem("appNavStack")];
  });
  assert.deepEqual(outcome, [2, null, '["customers.html"]'], "the form is closed, and its page is not left");
});

test("what is typed on a page itself is asked about as well, until it is stored", async () => {
  const workers = [{ id: "w1", name: "علی", payType: "custom" }];
  const { page, dialogs } = await open("worker_view", {
    store: { workers },
    query: "id=w1",
    answers: [false],
  });
  // Typed on the page and not in an overlay; the refusal keeps the user there.
  await page.getByLabel("مبلغ این حضور").fill("900000");
  await press(page);
  assert.equal(dialogs.length, 1);
  await page.locator("#addAttendance").click();
  await page.locator(".day-card").waitFor();
  await page.locator("[data-tab=info]").click();
  await page.locator(".phone-row input").fill("0912");
  await page.getByText("ذخیره شمارهها").click();
  await page.clock.runFor(500);
  await press(page);
  await page.waitForURL(/workers\.html/);
  // After the first question only the notice of saving came up, so leaving asked nothing once both
  // entries were stored.
  assert.deepEqual(dialogs.slice(1), ["شمارهها ذخیره شد"]);

  // Two refusals, one for the press and one for the link back to the desk. After saving, the last
  // press leaves without a third question.
  const settings = await open("settings", { answers: [false, false] });
  await settings.page.locator("#cat-workers > button").click();
  await settings.page.fill("#standardDayHours", "9");
  await press(settings.page);
  await settings.page.getByText("بازگشت به میز کار").click();
  await settings.page.getByText("ذخیره تنظیمات نیروها").click();
  await settings.page.clock.runFor(500);
  await press(settings.page);
  await settings.page.waitForURL(/app\.html/);
  assert.equal(settings.dialogs.length, 2);
});

test("the home screen asks for a second press before the application closes", async () => {
  const { page } = await open("app");
  await stopClock(page);
  await press(page);
  await tip(page).waitFor();
  // Once the hint has gone, a press counts as a first one again and only brings the hint back. The
  // next, 800 ms later, comes while it is showing and leaves the application.
  await page.clock.runFor(2000);
  await tip(page).waitFor({ state: "hidden" });
  await press(page);
  await tip(page).waitFor();
  assert.match(page.url(), /app/);
  await page.clock.runFor(800);
  await press(page);
  await page.waitForURL("about:blank");
});

test("back returns to the record that was shown, and passes over one that is gone", async () => {
  const named = (...ids: string[]) => ids.map((id) => ({ id, name: `نام ${id}`, phone: "" }));
  const store = { workers: named("w1", "w2"), customers: named("a", "b", "c") };
  const { page, dialogs } = await open("worker_view", { store, query: "id=w2" });
  // Goes to a page as a link would, waits until it is drawn, and moves the clock on so that the
  // next press is not taken for an echo.
  const goTo = async (name: string) => {
    await page.evaluate((file) => location.assign(file), `${name}.html`);
    await page.waitForURL(`**/${name}.html`);
    await page.locator("body:not([aria-busy])").waitFor();
    await page.clock.runFor(1000);
  };
  await goTo("settings");
  await press(page);
  await page.waitForURL(/worker_view/);
  await page.getByText("نام w2").first().waitFor();

  await goTo("customers");
  await page.getByText("نام b").first().click();
  await page.waitForURL(/customer_view/);
  // Replaces the stored customers while another page is open.
  const keep = (...ids: string[]) =>
    page.evaluate((customers) => (globalThis as any).AppDB.setSync("customers", customers), named(...ids));
  await goTo("settings");
  // Without a, customer b moves from the second position to the first. Back must still show b, so
  // the record is found by its id and not by its place.
  await keep("b", "c");
  await press(page);
  await page.waitForURL(/customer_view/);
  await page.getByText("نام b").first().waitFor();

  await goTo("settings");
  // Now b itself is gone. Back says so and passes on to the list instead of stopping at an empty
  // page.
  await keep("c");
  await press(page);
  await page.waitForURL(/customers/);
  assert.deepEqual(dialogs, ["مشتری پیدا نشد"]);
});

test("back finds a list as it was left; opened anew it begins anew", async () => {
  // The odd ones belong to the customer searched for below, so 75 of the 150 match, number 45
  // among them.
  const invoices = Array.from({ length: 150 }, (_, i) => ({
    id: `i${i}`,
    title: `فاکتور ${i}`,
    customerName: i % 2 ? "رضا" : "مریم",
    total: 1000,
    date: "2025-06-01",
  }));
  const items = Array.from({ length: 60 }, (_, i) => ({ id: `t${i}`, name: `کلید ${i}`, price: "1000" }));
  const categories = [{ id: "f", name: "برق", parentId: null, items }];
  const { page } = await open("invoices_list", {
    query: "filter=unpaid",
    store: { savedInvoices: invoices, categories },
  });
  // Opens a row, waits for its page and presses back. The match is exact because "کلید 4" is also
  // the beginning of "کلید 40".
  const leave = async (row: string, to: RegExp) => {
    await page.getByText(row, { exact: true }).click();
    await page.waitForURL(to);
    await page.locator("body:not([aria-busy])").waitFor();
    await page.clock.runFor(1000);
    await press(page);
  };
  await page.click("#searchToggle");
  await page.fill("#searchInput", "رضا");
  await page.mouse.wheel(0, 3000);
  await page.getByText("فاکتور 45", { exact: true }).scrollIntoViewIfNeeded();
  const place = await page.evaluate(() => scrollY);
  await leave("فاکتور 45", /invoice_view/);
  await page.waitForURL(/invoices_list/);
  // The list has to be drawn long enough again before it can scroll there, so the place is waited
  // for, within 5 pixels.
  await page.waitForFunction((at) => Math.abs(scrollY - at) < 5, place);
  assert.equal(await page.inputValue("#searchInput"), "رضا");
  assert.equal(await page.locator(".chip.active").innerText(), "پرداختنشده");
  await page.goto(page.url().replace("invoices_list", "category_manager"));

  await page.getByText("برق").click();
  // The Persian digit must find the name written with a Latin one, and the field must come back as
  // it was typed.
  await page.fill("#fmSearchInput", "کلید ۴");
  await leave("کلید 4", /item_view/);
  await page.waitForURL(/category_manager/);
  assert.equal(await page.inputValue("#fmSearchInput"), "کلید ۴");
  assert.ok(await page.locator(".fm-crumbs", { hasText: "برق" }).isVisible());
  // Reached by its address and not by back, the list starts without the earlier search.
  await page.goto(page.url().replace("category_manager", "invoices_list"));
  assert.equal(await page.inputValue("#searchInput"), "");
});
