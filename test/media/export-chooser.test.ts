/*
 * Checks in a browser page that exporting a text first offers a chooser, and that the phone's
 * permissions are asked for once. What was saved is read back from the folder that stands for the
 * phone's storage.
 */
import assert from "node:assert/strict";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { test } from "node:test";
import type { NativeIO } from "../../public/media/native-io.ts";
import { open, phoneFolder, useBrowser } from "../browser.ts";

declare const window: Window & { NativeIO: typeof NativeIO; AndroidShare: { requestAppPermissions(): void } };

useBrowser();

test("the chooser writes the file only on a tap, and stands on the page once", async () => {
  const { page, dialogs } = await open("app");
  // The second export comes while the first chooser is still open and must take its place, not
  // stand beside it. Nothing is saved yet, so both answer with saved as null.
  for (let i = 0; i < 2; i++) {
    const result = await page.evaluate(() => window.NativeIO.exportTextFile("گزارش:1.json", '{"a":1}'));
    assert.deepEqual(result, { saved: null, shared: false, chooser: true });
  }
  assert.equal(await page.locator("#nativeIoChooser").count(), 1);
  await page.getByRole("button", { name: "💾 ذخیره در پوشه پلمارو برق" }).click();
  assert.equal(await page.locator("#nativeIoChooser").count(), 0);
  // The colon is replaced by an underscore in the file's name, and two exports followed by one tap
  // give a single message.
  assert.deepEqual(dialogs, ["ذخیره شد:\nDownload/Pelmaro/Backups/گزارش_1.json"]);
  assert.equal(
    await readFile(join(phoneFolder(), "Pelmaro/Backups/گزارش_1.json"), "utf8"),
    '{"a":1}',
    "the text unchanged",
  );
});

test("permissions are asked for at the first launch only, and the folders made", async () => {
  const { page, stored } = await open("app", { store: { pelmaro_perms_asked: "", pelmaro_folders_ok: "" } });
  await page.waitForFunction(() => localStorage.getItem("pelmaro_folders_ok") === "1");
  assert.equal(await stored("pelmaro_perms_asked"), 1);
  // An init script runs before the page's own scripts, so the counter is in place from the start
  // of the reload. The bridge's function is replaced at a change of readyState, by which time
  // AndroidShare has to exist.
  await page.addInitScript(() => {
    Object.assign(window, { asked: 0 });
    document.addEventListener("readystatechange", () => {
      window.AndroidShare.requestAppPermissions = () => Object.assign(window, { asked: 1 });
    });
  });
  await page.reload();
  // Runs the page's mocked clock ahead by three seconds, so a request that was merely delayed
  // would be counted too.
  await page.clock.runFor(3000);
  assert.equal(await page.evaluate("asked"), 0);
});
