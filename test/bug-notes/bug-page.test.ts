/*
 * Drives the button for bug notes in a real browser. The first test follows notes from the form
 * through the store to the list on the home screen; the others measure where the button stands
 * while a page is scrolled or shortened. Waiting is part of each check, since dialogs, badge and
 * button change some time after the action.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { setTimeout } from "node:timers/promises";
import { open, until, useBrowser } from "../browser.ts";
import { fullCatalogue, fullCrew, fullStore } from "../full-store.ts";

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
  // The stored page is the name shown to people, not the name of the file that was opened.
  assert.equal((await stored("bugReports"))[0].page, "مشتریها");

  // The store stays the same across pages, so the seeded note and the one just written make two
  // open ones.
  await page.goto(page.url().replace("customers", "app"));
  const badge = page.locator("#bugOpenBadge");
  await badge.getByText("2 باز").waitFor();
  // The tag can be read as text only if it was escaped; as markup it would be gone from innerText.
  assert.match(await page.innerText("[data-bug-id=a]"), /<b>/);
  await page.check("[data-bug-id=a] input");
  await badge.getByText("1 باز").waitFor();
  await page.getByText("[مشتریها]").click();
  await page.click("#bugDetailDelBtn");
  await badge.getByText("۰ باز").waitFor();
  // The note left over is "a", which is ticked: none open, but one still stored.
  assert.equal((await stored("bugReports")).length, 1);
  // the last one, at the end of the page, does not lie under the button for new notes
  await page.getByRole("button", { name: "حذف" }).last().click();
  await page.getByText("گزارشی ثبت نشده.").waitFor();
});

/** What the button for notes lies on: small controls, and sums. */
const covered = () => {
  const note = document.getElementById("bugReportFab")!;
  const { left, right, top, bottom } = note.getBoundingClientRect();
  // A button that hides itself covers nothing, so getting out of the way like that counts as well.
  if (getComputedStyle(note).visibility === "hidden") return [];
  return [...document.querySelectorAll("button, a, .amount")]
    .filter((element) => {
      const box = element.getBoundingClientRect();
      // The overlap runs from the greater left edge to the smaller right one: a button from 10 to
      // 60 and a control from 40 to 100 share 40 to 60. Under one pixel in either direction is no
      // overlap.
      const [x0, x1] = [Math.max(left, box.left), Math.min(right, box.right)];
      const [y0, y1] = [Math.max(top, box.top), Math.min(bottom, box.bottom)];
      if (element === note || x1 - x0 < 1 || y1 - y0 < 1 || box.width > 150) return false;
      // The list runs from the topmost element down, so with the button at 0, entry 1 is what lies
      // right beneath it. A control hidden under some other layer is thus not reported, and where
      // nothing lies beneath, contains(null) is false.
      return element.contains(document.elementsFromPoint((x0 + x1) / 2, (y0 + y1) / 2)[1] ?? null);
    })
    .map((one) => one.outerHTML);
};

test("the button for notes covers no control and no sum, wherever a page stands", async () => {
  const records = fullStore({ customers: 12 });
  const store = { ...records, ...fullCrew(), categories: fullCatalogue(), viewCustomer: "0" };
  for (const name of ["app", "customer_view", "invoices_list", "category_manager", "monthly_report"]) {
    const { page } = await open(name, { store });
    await page.setViewportSize({ width: 320, height: 568 });
    for (let top = 0; top < 900; top += 150) {
      await page.evaluate((to) => scrollTo(0, to), top);
      // it moves once the page stands still
      await setTimeout(300);
      await until(async () => !(await page.evaluate(covered)).length);
    }
  }
});

test("the button for notes is away while the keyboard is open", async () => {
  const { page } = await open("workers");
  const note = page.locator("#bugReportFab");
  await note.waitFor();
  await page.getByPlaceholder(/تخصص/).focus();
  // A focused field and a much lower window look to the page like an open keyboard. Giving the
  // height back is enough to bring the button back.
  await page.setViewportSize({ width: 360, height: 420 });
  await note.waitFor({ state: "hidden" });
  await page.setViewportSize({ width: 360, height: 740 });
  await note.waitFor();
});
