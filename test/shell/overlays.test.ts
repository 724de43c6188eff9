/*
 * Tests two helpers that the home page offers to other markup: placing and closing a long-press
 * menu, and grouping digits in money fields. Each test adds its own elements to the open page,
 * calls the global helper on them, and then acts with real mouse and keyboard input.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "playwright-core";
import { open, useBrowser } from "../browser.ts";

useBrowser();

const add = (page: Page, markup: string) =>
  page.evaluate((html) => document.body.insertAdjacentHTML("beforeend", html), markup);
const isShown = (page: Page, id: string) => page.locator(`#${id}`).isVisible();

test("a long-press menu stays whole on the screen and closes on an option, a press beside it and a scroll", async () => {
  const { page } = await open("app");
  await add(
    page,
    `<div id="contextMenu" style="width:200px"><p id="gap">x</p><button id="option">x</button></div>
    <div id="tall" class="context-menu"><p style="height:2000px">x</p></div><div style="height:3000px"></div>`,
  );
  // Records the menu's display at the moment of the click. The title "chosen block" later shows
  // that the option's own handler ran before the menu was hidden.
  await page.evaluate(() =>
    document.getElementById("option")!.addEventListener("click", () => {
      document.title = `chosen ${document.getElementById("contextMenu")!.style.display}`;
    }),
  );
  const place = (id: string, x: number, y: number) =>
    page.evaluate(
      ([id, x, y]) => {
        const menu = document.getElementById(id)!;
        (globalThis as any).placeContextMenu(menu, x, y);
        const { left, right, top, bottom } = menu.getBoundingClientRect();
        return { left, right, top, bottom };
      },
      [id, x, y] as const,
    );
  const corner = await place("contextMenu", 355, 735);
  // Asked for at 355, 735, the menu of width 200 is moved back to 150–350 and ends at 730, which
  // fits a screen of 360 by 740 with a margin of 10.
  assert.deepEqual([corner.left, corner.right, corner.bottom], [150, 350, 730]);
  // A menu taller than the screen cannot fit, so its top is held at the margin instead of going
  // above the edge.
  assert.equal((await place("tall", 0, 0)).top, 10);
  await page.mouse.click(5, 500);
  assert.equal(await isShown(page, "tall"), false);

  await place("contextMenu", 50, 200);
  await page.click("#gap");
  assert.equal(await isShown(page, "contextMenu"), true);
  await page.click("#option");
  await page.locator("#contextMenu").waitFor({ state: "hidden" });
  assert.equal(await page.title(), "chosen block");

  await place("contextMenu", 50, 200);
  await page.evaluate(() => scrollTo(0, 200));
  await page.locator("#contextMenu").waitFor({ state: "hidden" });
});

test("money fields group while typing, keep the caret, and leave phones and codes alone", async () => {
  const { page } = await open("app");
  await add(
    page,
    `<form id="pay"><input id="payAmount" type="number"><input id="amountNote"><input name="phone" inputmode="numeric">
    <input id="price1" placeholder="نام"><input id="price2" maxlength="1" data-i="0"></form>`,
  );
  await page.evaluate(() => {
    const { AppMode } = globalThis as any;
    // Binds the same form twice, since a repeated call must not upset the grouping.
    for (let i = 0; i < 2; i++) AppMode?.bindAllNumberInputs(document.getElementById("pay"));
  });
  await page.clock.runFor(600);
  await page.fill("#payAmount", "");
  await page.locator("#payAmount").pressSequentially("1234567");
  assert.equal(await page.inputValue("#payAmount"), "1,234,567");
  // Five steps back from the end of "1,234,567" put the caret between 3 and 4. Two Persian nines
  // typed there make 123994567, written in Latin digits and grouped anew.
  for (let i = 0; i < 5; i++) await page.keyboard.press("ArrowLeft");
  await page.keyboard.insertText("۹۹");
  assert.equal(await page.inputValue("#payAmount"), "123,994,567");
  for (const field of ["#amountNote", "[name=phone]", "#price1"]) {
    await page.locator(field).pressSequentially("12345");
    assert.equal(await page.inputValue(field), "12345", field);
  }
});
