/*
 * Drives the contracts page in a browser, opened with the templates filter on and a new contract
 * asked for in the address. An empty title must be answered with a dialog before a contract is
 * saved, an older one is then edited, and the stored list is compared at the end.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, until, useBrowser } from "../browser.ts";

useBrowser();

test("a contract made among the samples is a sample, and an edited one keeps its place", async () => {
  const contracts = [
    { id: 1, title: "برقکشی", party: "رضا", status: "active" },
    { id: "b", title: "قدیمی", status: "paused" },
  ];
  const { page, dialogs, stored } = await open("contracts", {
    query: "filter=templates&action=new",
    store: { contracts },
  });
  const form = page.locator("#contractOverlay");
  await form.getByText("ذخیره").click();
  await until(() => dialogs.length);
  assert.deepEqual(dialogs, ["عنوان را وارد کنید"]);
  await page.fill("#contractTitle", " نمونه ساده ");
  await form.getByText("ذخیره").click();
  await page.locator("#contractList").getByText("نمونه ساده").waitFor();

  await page.getByRole("button", { name: "همه" }).click();
  assert.match(await page.locator("[data-key=b]").innerText(), /paused/);
  await page.click('[data-key="1"]');
  await page.selectOption("#contractStatus", "finished");
  await form.getByText("ذخیره").click();
  await form.waitFor({ state: "hidden" });
  // The edited contract is still first and the new one stands last, its title trimmed. It became a
  // template because of the filter it was made under.
  assert.deepEqual(
    (await stored<any[]>("contracts")).map(({ title, status }) => [title, status]),
    [
      ["برقکشی", "finished"],
      ["قدیمی", "paused"],
      ["نمونه ساده", "template"],
    ],
  );
});
