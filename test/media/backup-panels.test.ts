/*
 * Drives the backup and restore panels in a browser page, from the tap on a button to what the
 * store holds afterwards. A restore goes through restoreFile, and storeOf takes the store before
 * and after so that the two can be compared. Messages and questions of the page gather in the
 * dialogs list in the order they came, so a test takes out or clears the earlier ones before it
 * relies on a position.
 */
import assert from "node:assert/strict";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { test } from "node:test";
import type { Page } from "playwright-core";
import type { AppBackup } from "../../public/media/backup.ts";
import type { PelmaroMedia } from "../../public/media/media-store.ts";
import { open, phoneFolder, until, useBrowser } from "../browser.ts";
import { fullStore } from "../full-store.ts";

declare const window: Window & { AppBackup: typeof AppBackup; PelmaroMedia: typeof PelmaroMedia };

useBrowser();

/** All that is stored but for the marks of the safe copy, and of a file's records. */
const storeOf = (page: Page) =>
  page.evaluate(
    () =>
      Object.fromEntries(
        Object.entries(localStorage)
          .filter(([key]) => !/^pelmaro_(saved|step|restored_file)$/.test(key))
          .sort(),
      ) as Record<string, string>,
  );

/**
 * Resolves once the file is handed over, not once it is restored; the caller has to wait for a
 * dialog or a page load itself.
 */
async function restoreFile(page: Page, file: Parameters<Page["setInputFiles"]>[1]): Promise<void> {
  // importPick can only be called once the page's script has published AppBackup, and a body still
  // marked busy means that the page is not ready for the panel.
  await page.waitForFunction(() => "AppBackup" in window && !document.body.ariaBusy);
  await page.evaluate(() => window.AppBackup.importPick());
  // The wait is set up before the click, since a chooser that opened earlier would be missed.
  const choosing = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: "انتخاب فایل پشتیبان" }).click();
  await (await choosing).setFiles(file);
}

test("after a logout the saved backup brings back every record, and their pictures are still there", async () => {
  const { page, dialogs } = await open("customer_view", {
    store: { ...fullStore({ customers: 12 }), viewCustomer: "0" },
  });
  const { id } = await page.evaluate(() => window.PelmaroMedia.put(new Blob(["a picture"])));
  // Both snapshots of the store are taken on the customers page, so what another page writes while
  // opening makes no difference between them.
  await page.goto(page.url().replace("customer_view", "customers"));
  const before = await storeOf(page);
  await page.evaluate(() => window.AppBackup.exportFull());
  await page.getByRole("button", { name: "💾 ذخیره در پوشه پلمارو" }).click();
  // Taking the message out with pop also empties the list of it, so the first question of the
  // restore is dialogs[0] further down.
  const path = /Download\/Pelmaro\/Backups\/pelmaro-backup-[\d-]+\.json/.exec(dialogs.pop() ?? "")?.[0] ?? "";
  const file = join(phoneFolder(), path.replace("Download/", ""));

  // The picture put into PelmaroMedia is not touched here: the backup is to bring back the
  // records, while the picture has to have outlived the logout by itself.
  await page.evaluate(() => {
    localStorage.clear();
    indexedDB.deleteDatabase("pelmaro_safe_v1");
  });
  await page.goto(page.url());
  // an empty store has met no version of the application yet
  await page.waitForURL(/_cb=/);
  // A successful restore reloads the page, so the wait for that load has to stand before the
  // restore begins.
  const reloaded = page.waitForEvent("load");
  await restoreFile(page, file);
  await reloaded;
  assert.match(
    dialogs[0] ?? "",
    /^همه دادههای فعلی با این پشتیبان جایگزین شود؟\n\nکلیدها: \d+\nتاریخ: 2025-06-10T/,
  );
  assert.equal(dialogs[1], "تأیید نهایی: دادههای فعلی پاک میشوند.");
  assert.match(dialogs[2] ?? "", /^بازیابی انجام شد\.\n\d+ کلید بارگذاری شد\.\nصفحه تازه میشود\.$/);
  assert.deepEqual(await storeOf(page), before);
  await page.goto(page.url().replace(/customers.*/, "customer_view.html"));
  assert.equal(
    await page.evaluate(async (id) => (await window.PelmaroMedia.get(id))?.blob.text(), id),
    "a picture",
  );
  // The count written in the file equals the keys storeOf saw, so the marks it filters out are not
  // counted in the backup either.
  assert.equal(JSON.parse(await readFile(file, "utf8")).keyCount, Object.keys(before).length);
});

test("a broken, foreign or too large file changes nothing, nor does a declined one", async () => {
  // The answers are used up by the two files that get as far as the questions. The fourth gets
  // true, then false at the final one; the fifth gets true twice, so it is really written and
  // fails on its 6,000,000 characters, more than localStorage takes.
  const { page, dialogs } = await open("app", {
    store: { customers: [{ id: "c1" }], jobs: [{ id: "j1" }] },
    answers: [true, false, true, true],
  });
  const before = await storeOf(page);
  const backup = (data: unknown) => JSON.stringify({ type: "full-backup", data });
  for (const [text, message] of [
    [backup({ customers: "[]" }).slice(0, -9), /^خواندن فایل ناموفق بود:\n/],
    ['{"type":"wage-list","categories":[]}', /^این فایل فقط لیست دستمزد است\./],
    [backup({ customers: "[]", jobs: [] }), /^بازیابی ناموفق:\n/],
    [backup({ customers: "[]" }), /^تأیید نهایی/],
    [backup({ customers: "[]", jobs: "x".repeat(6_000_000) }), /^بازیابی ناموفق:\n/],
  ] as const) {
    // Without this a message of the file before could satisfy the wait below.
    dialogs.length = 0;
    await restoreFile(page, { name: "backup.json", mimeType: "application/json", buffer: Buffer.from(text) });
    await until(() => dialogs.some((dialog) => message.test(dialog)));
    assert.deepEqual(await storeOf(page), before);
  }
});

test("a pasted text that cannot be read leaves the panel open, with the text", async () => {
  const { page, dialogs } = await open("app");
  await page.evaluate(() => window.AppBackup.importPick());
  await page.getByRole("button", { name: "چسباندن متن پشتیبان" }).click();
  const box = page.getByRole("textbox", { name: "متن پشتیبان" });
  // A single brace is unfinished JSON, so reading fails before any question about replacing data.
  await box.fill("{");
  await page.getByRole("button", { name: "بازیابی" }).click();
  await until(() => dialogs.length);
  assert.match(dialogs[0] ?? "", /^JSON نامعتبر:\n/);
  assert.equal(await box.inputValue(), "{");
});
