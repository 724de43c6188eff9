/*
 * Follows a note about a fault from the button that opens its form to the list on the home screen,
 * and checks that the same button does not cover other controls. The first test goes through one
 * life of two notes, so its steps depend on each other and on the storage outliving the change of
 * page.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, until, useBrowser } from "../browser.ts";

useBrowser();

test("a note written on a page is ticked off, read and deleted on the home screen", async () => {
  const { page, dialogs, stored } = await open("customers", {
    store: { bugReports: [{ id: "a", text: "<b>" }] },
  });
  await page.click("#bugReportFab");
  await page.fill("#bugReportText", "دکمه ذخیره\nکار نمیکند");
  await page.getByText("ارسال گزارش").click();
  await until(() => dialogs.length);
  assert.match(dialogs.join(), /گزارش ثبت شد/);
  assert.equal((await stored("bugReports"))[0].page, "مشتریها");

  await page.goto(page.url().replace("customers", "app"));
  const badge = page.locator("#bugOpenBadge");
  await badge.getByText("2 باز").waitFor();
  // The angle brackets show up in the visible text only if the note is put on the page as text and
  // not as markup.
  assert.match(await page.innerText("[data-bug-id=a]"), /<b>/);
  await page.check("[data-bug-id=a] input");
  await badge.getByText("1 باز").waitFor();
  // Note "a" is ticked by now, so deleting the open one brings the badge to zero while one record
  // stays stored.
  await page.getByText("[مشتریها]").click();
  await page.click("#bugDetailDelBtn");
  await badge.getByText("۰ باز").waitFor();
  assert.equal((await stored("bugReports")).length, 1);
  // the last one, at the end of the page, does not lie under the button for new notes
  await page.getByRole("button", { name: "حذف" }).last().click();
  await page.getByText("گزارشی ثبت نشده.").waitFor();
});

test("the button for notes steps aside from the middle of another button, wherever the page stands", async () => {
  const { page } = await open("app");
  await page.setViewportSize({ width: 320, height: 568 });
  const covered = () =>
    page.evaluate(() => {
      const note = document.getElementById("bugReportFab")!;
      const { left, right, top, bottom } = note.getBoundingClientRect();
      return [...document.querySelectorAll("button, a")].some((control) => {
        const box = control.getBoundingClientRect();
        const [x, y] = [box.left + box.width / 2, box.top + box.height / 2];
        const isUnder = control !== note && x > left && x < right && y > top && y < bottom;
        // The second element from the top must be the control itself; one that lies beneath some
        // other layer as well does not count as covered.
        return isUnder && document.elementsFromPoint(x, y)[1]?.closest("button, a") === control;
      });
    });
  for (let top = 0; top < 900; top += 60) {
    await page.evaluate((to) => scrollTo(0, to), top);
    // The button may need a moment to move after a scroll, so the check is repeated until it
    // holds.
    await until(async () => !(await covered()));
  }
});
