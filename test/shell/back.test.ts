import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "playwright-core";
import { open, useBrowser } from "../browser.ts";

useBrowser();

/** Opens the bare frame under a screen's name, so that the way back is at work and no screen's own start. */
async function openAs(name: string, visits: string[], store: Record<string, unknown> = {}) {
  const opened = await open("app", { store });
  const { page } = opened;
  await page.route(/\/\w+\.html/, async (route) => {
    const url = route
      .request()
      .url()
      .replace(/\w+\.html.*/, "app.html");
    await route.fulfill({ response: await route.fetch({ url }) });
  });
  await page.evaluate(
    (stack) => localStorage.setItem("appNavStack", JSON.stringify(stack)),
    visits.map((visit) => `${visit}.html`),
  );
  await page.goto(page.url().replace("app.html", `${name}.html`));
  return opened;
}

const visitsOf = (page: Page) =>
  page.evaluate(() =>
    JSON.parse(localStorage.getItem("appNavStack") ?? "[]").map((entry: string) =>
      entry.replace(".html", ""),
    ),
  );
/** Presses back and stays on the page, to look at what was decided; answers the visits that are left. */
async function visitsAfterBack(page: Page) {
  await page.route(/\/\w+\.html/, (route) => route.fulfill({ status: 204 }));
  const left = page.waitForRequest(/\/\w+\.html/);
  await press(page);
  await left;
  return visitsOf(page);
}
const press = (page: Page) => page.keyboard.press("Escape");
const tip = (page: Page) => page.getByText("برای خروج دوباره دکمه بازگشت را بزن");

test("back returns to the last screen that is no form, or else to the parent", async () => {
  for (const [screen, visits, after] of [
    ["customer_view", ["app", "customers"], ["app", "customers"]],
    ["invoice_view", ["app", "invoices_list", "invoice_select"], ["app", "invoices_list"]],
    ["worker_view", [], ["workers"]],
    ["workers", [], ["app"]],
    ["chat", [], ["app"]],
    ["customers", ["app", "customers", "customer_view", "jobs"], ["app"]],
  ] as const) {
    const { page } = await openAs(screen, [...visits]);
    assert.deepEqual(await visitsAfterBack(page), after, screen);
  }
});

test("each press closes one thing that lies over the screen: the menu, then what is topmost", async () => {
  const image = "data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=";
  const customers = [{ id: "c_1", name: "رضا", phone: "1", image }];
  const { page } = await open("customers", { store: { customers, editCustomerIndex: "0" } });
  await page.fill("#customerName", "مریم");
  await page.click("#customerAvatar");
  const photo = page.locator("#customerPhotoFullscreen.open");
  await photo.waitFor();
  await page.evaluate("openMenu()");
  const menu = page.locator("#sideMenu.open");
  const form = page.locator("#customerOverlay.open");
  const bar = page.locator("#pelmaroBottomNav");

  await press(page);
  await press(page); // bounces of one press count once
  await menu.waitFor({ state: "detached" });
  assert.ok(await photo.isVisible());
  await page.clock.runFor(500);
  await press(page);
  await photo.waitFor({ state: "detached" });
  assert.equal(await page.inputValue("#customerName"), "مریم");
  assert.ok(await bar.isHidden());
  await page.clock.runFor(500);
  await press(page);
  await form.waitFor({ state: "detached" });
  assert.ok(await bar.isVisible());
  assert.match(page.url(), /customers/);
});

test("the home screen asks for a second press before the application closes", async () => {
  const { page } = await open("app");
  await press(page);
  await tip(page).waitFor();
  await page.clock.runFor(2000);
  await tip(page).waitFor({ state: "hidden" });
  await press(page);
  await tip(page).waitFor();
  assert.match(page.url(), /app/);
  await page.clock.runFor(800);
  await press(page);
  await page.waitForURL("about:blank");
});

test("in the price list back climbs the folders before it leaves", async () => {
  const { page } = await openAs("category_manager", ["app"], {
    openFolder: "b",
    openFolderSpace: "mine",
    userCategories: [
      { id: "a", name: "a" },
      { id: "b", parentId: "a", name: "b" },
    ],
  });
  const folder = () => page.evaluate(() => localStorage.getItem("openFolder"));
  for (const [open, visits] of [
    ["a", ["app", "category_manager"]],
    [null, ["app", "category_manager"]],
    [null, ["app"]],
  ]) {
    assert.deepEqual(await visitsAfterBack(page), visits);
    assert.equal(await folder(), open);
    await page.clock.runFor(500);
  }
});
