import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "../browser.ts";

useBrowser();

test("the contact page goes back to where the user came from, or else home", async () => {
  const { page, context } = await open("about");
  await page.locator("#menuButton").click();
  await page.getByRole("link", { name: "تماس با ما" }).click();
  const phone = page.locator("[data-support=phone][href]");
  assert.match((await phone.getAttribute("href")) ?? "", /^tel:\d+$/);
  await page.getByText("بازگشت به صفحه قبل").click();
  await page.waitForURL(/about\.html$/);

  const address = page.url().replace("about", "contact");
  const opening = context.waitForEvent("page");
  await page.evaluate((url) => void window.open(url, "_blank", "noopener"), address);
  const first = await opening;
  await first.getByRole("button", { name: "بازگشت", exact: true }).click();
  await first.waitForURL(/app\.html$/);
});
