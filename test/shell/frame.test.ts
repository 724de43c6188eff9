/*
 * Checks what pages share around their content: theme and day or night mode, the side menu, logout
 * and the bar of tabs. The tests compare what is drawn with what stays in localStorage and
 * sessionStorage, often across a reload or a change of page. Where a delay matters they move the
 * page's clock with `runFor`, so the order of taps, writes and clock steps is part of each test.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "playwright-core";
import { open, stopClock, useBrowser } from "../browser.ts";

useBrowser();

/**
 * Computed colours come back as rgb() however the style was written, which is why the expected
 * values have that form.
 */
const cssColour = (page: Page, selector: string, property: string) =>
  page
    .locator(selector)
    .first()
    .evaluate((element, name) => getComputedStyle(element).getPropertyValue(name), property);

test("an unknown stored look becomes the yellow theme at night, and a choice holds on the next page", async () => {
  const { page } = await open("app", { store: { dashTheme: "dark", dashProDay: "true" } });
  const look = () =>
    page.evaluate(() => [
      localStorage.getItem("dashTheme"),
      localStorage.getItem("dashProDay"),
      document.documentElement.className.replace(" page-dash", ""),
      document.body.dataset.mode,
    ]);
  // "dark" gives way to "pro", and "true" does not count as day, so "0" is written back. The
  // stored values are corrected along with the classes.
  assert.deepEqual(await look(), ["pro", "0", "theme-pro mode-night", "night"]);
  await page.evaluate(() => {
    (globalThis as any).AppTheme.set("neon");
    (globalThis as any).AppTheme.toggleDayNight();
  });
  // Loading anew proves that the choice is read from the store and not left over in the page's
  // variables.
  await page.reload();
  assert.deepEqual(await look(), ["neon", "1", "theme-neon mode-day", "day"]);
});

test("buttons stay readable in every theme, and grey inline texts at night", async () => {
  const { page } = await open("app");
  await page.evaluate(() => {
    document.body.insertAdjacentHTML(
      "beforeend",
      '<button class="btn-primary">x</button><i style="color:#666">x</i>',
    );
  });
  // #666 is rgb(102, 102, 102), so by day the grey stays as written, and in both night rows it
  // must turn lighter. Each row sets theme and mode, so none leans on the row before.
  for (const [theme, day, button, grey] of [
    ["pro", false, "rgb(11, 18, 32)", "rgb(197, 208, 224)"],
    ["pro", true, "rgb(255, 255, 255)", "rgb(102, 102, 102)"],
    ["neon", false, "rgb(255, 255, 255)", "rgb(212, 200, 240)"],
  ] as const) {
    await page.evaluate(
      ([id, on]) => {
        (globalThis as any).AppTheme.set(id);
        (globalThis as any).AppTheme.setDay(on);
      },
      [theme, day] as const,
    );
    assert.equal(await cssColour(page, ".btn-primary", "color"), button);
    assert.equal(await cssColour(page, "body > i", "color"), grey);
  }
});

test("the menu opens on its button, greets a guest, and closes beside the panel", async () => {
  const { page } = await open("app");
  const menu = page.locator("#sideMenu");
  await page.click("#menuButton");
  await menu.getByText("کاربر مهمان").waitFor();
  assert.equal(await menu.locator("nav .current").innerText(), "میز کار");
  assert.equal(await menu.getByText("فعالیت کاربران").count(), 0);
  await page.mouse.click(340, 400);
  await menu.waitFor({ state: "hidden" });
});

test("a logout keeps the device's own keys and drops a write that still waits", async () => {
  // The names have blanks to be trimmed, and the tagline is one character over the 60 that are
  // shown. `appAccountsOld` starts like a key that is kept, but has to go: keeping keys by their
  // beginning would fail here.
  const store = {
    myProfile: { loggedIn: true, firstName: " رضا ", lastName: "احمدی", tagline: "x".repeat(61) },
    jobs: [{ id: "a" }],
    appAccounts: [1],
    pelmaro_loc_asked: "1",
    appAccountsOld: [2],
    pelmaro_team_former: [],
  };
  const { page, dialogs } = await open("app", { store, answers: [false, true] });
  await page.click("#menuButton");
  assert.deepEqual(await page.locator("#sideMenuHeader :is(b, .menu-tagline)").allTextContents(), [
    "رضا احمدی",
    `${"x".repeat(60)}…`,
  ]);
  await page.getByText("خروج از حساب کاربری").click();
  // The first answer is false, so this logout must leave the records as they were.
  assert.equal(await page.evaluate(() => localStorage.getItem("jobs")), '[{"id":"a"}]');
  // an answer without content leaves the browser on the page, where the store can be looked at
  await page.route(/login\.html\?loggedout=1$/, (route) => route.fulfill({ status: 204 }));
  // The wait is set up before the click, or the request could pass unnoticed.
  const asked = page.waitForRequest(/login\.html/);
  // `void` keeps `evaluate` from waiting for the write, so it can still be pending when the logout
  // is pressed.
  await page.evaluate(() => void (globalThis as any).AppDB.set("jobs", [{ id: "b" }]));
  await page.getByText("خروج از حساب کاربری").click();
  await asked;
  // Gives a delayed write time to land; it would bring "jobs" back among the keys below.
  await page.clock.runFor(1000);
  // nobody is signed in: what the phone holds is on no server
  assert.match(dialogs[2]!, /به سرور نرسید/);
  const kept = await page.evaluate(() => [
    Object.keys(localStorage).filter((key) => !/^pelmaro_(saved|step)$/.test(key)),
    Object.keys(sessionStorage),
  ]);
  assert.deepEqual(
    kept.map((keys) => keys.sort()),
    [
      [
        "appAccounts",
        "dashProDay",
        "dashTheme",
        "pelmaro_folders_ok",
        "pelmaro_loc_asked",
        "pelmaro_perms_asked",
        "pelmaro_team_former",
      ],
      ["pelmaro_logout_in_progress"],
    ],
  );
});

test("the second of two quick taps on a button that leaves the page does nothing on the next one", async () => {
  const { page } = await open("monthly_report", { timedTaps: true });
  await stopClock(page);
  // the bar of tabs stands in one place on every page
  const tab = (await page.locator('[data-bn="games"]').boundingBox())!;
  const tap = () => page.mouse.click(tab.x + tab.width / 2, tab.y + tab.height / 2);
  await page.evaluate(() => {
    // Only the present document is changed: the first tap leads to the portfolio, while the same
    // tab on the next page still leads to the games.
    document.querySelector('[data-bn="games"]')!.setAttribute("href", "portfolio.html");
  });
  await tap();
  await page.waitForURL(/portfolio/);
  await page.locator('[data-bn="games"]').waitFor();
  // Listens in the capture phase, so even a click that is stopped on its way down to the tab would
  // be noticed here.
  await page.evaluate(() =>
    document.addEventListener("click", () => sessionStorage.setItem("heard", "1"), true),
  );
  // The second tap comes 200 milliseconds later and must go unheard. After 400 more, 600 in all,
  // the same tap works again.
  await page.clock.runFor(200);
  await tap();
  assert.equal(await page.evaluate(() => sessionStorage.getItem("heard")), null);
  await page.clock.runFor(400);
  assert.match(page.url(), /portfolio/);
  await tap();
  await page.waitForURL(/games/);
});
