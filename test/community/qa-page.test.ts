/*
 * Drives the question board in a browser, with recording and file choosing as a user would do
 * them. The first test follows one question from asking to solving and then reads the result from
 * the store. The second closes a sheet while a recording and a file choice are still open, and
 * checks that neither reaches the next question.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { setTimeout } from "node:timers/promises";
import { open, until, useBrowser } from "../browser.ts";
import { load } from "../media/modules.ts";

useBrowser();

declare const window: any;

test("a question is asked by hand, answered with a voice note, and solved", async () => {
  const { page, dialogs, stored } = await open("qa");
  await load(page, "picture");
  await page.evaluate(() => window.tuneMicrophone());
  await page.click("#fabAsk");
  await page.fill("#askTitle", "چرا فیوز میپرد؟");
  await page.getByRole("button", { name: "تأیید" }).click();
  await until(() => dialogs.length);
  // A title alone is refused for want of a hashtag. The sheet stays open with what was typed, so
  // only the tags are filled in before the second try.
  assert.match(dialogs[0] ?? "", /^حداقل یک هشتگ/);
  await page.fill("#askTags", "#برق #فیوز");
  await page.getByRole("button", { name: "تأیید" }).click();

  await page.getByText("ثبت پاسخ").click();
  await page.getByRole("button", { name: "🎙 صدا" }).click();
  await page.getByRole("button", { name: "⏹ توقف" }).waitFor();
  assert.ok(await page.getByRole("button", { name: "تأیید" }).isDisabled(), "nothing that is spoken is lost");
  // the microphone keeps a time of its own
  await setTimeout(700);
  await page.getByRole("button", { name: "⏹ توقف" }).click();
  await page.getByText(/^voice-/).waitFor();
  await page.getByRole("button", { name: "تأیید" }).click();
  await page.getByText("حل شدن این سؤال").click();
  await page.locator("#solvePickList input").check();
  await page.getByText("تأیید حل شدن").click();
  await page.getByText("پاسخ منتخب").waitFor();
  const [{ status, answers }] = await stored("pelmaro_qa_v2");
  assert.deepEqual([status, answers[0].media[0].kind], ["solved", "audio"]);
  assert.match(answers[0].media[0].dataUrl, /^data:audio\/webm/);
});

test("a closed sheet ends its recording; a file that comes late joins no other question", async () => {
  const { page } = await open("qa");
  await load(page, "picture");
  await page.evaluate(() => {
    window.tuneMicrophone();
    // Wraps whatever tuneMicrophone has left in place and keeps the stream on window, so that its
    // track can be looked at after the sheet has closed.
    const ask = navigator.mediaDevices.getUserMedia;
    navigator.mediaDevices.getUserMedia = async (asked) => (window.stream = await ask(asked));
  });
  await page.click("#fabAsk");
  const chooser = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: "📎 فایل" }).click();
  const late = await chooser;
  await page.getByRole("button", { name: "🎙 صدا" }).click();
  await page.getByRole("button", { name: "⏹ توقف" }).waitFor();
  await page.getByRole("button", { name: "انصراف" }).click();
  // A track that has ended has let go of the microphone; hiding the sheet alone would leave it
  // live.
  await page.waitForFunction(() => window.stream.getTracks()[0].readyState === "ended");

  await page.click("#fabAsk");
  // The chooser belongs to the first sheet, but gets its file only when the second is open.
  await late.setFiles({ name: "late.txt", mimeType: "text/plain", buffer: Buffer.from("x") });
  await page.getByRole("button", { name: "🎙 صدا" }).waitFor();
  // That something does not appear cannot be waited for, so the page's timers are run on for half
  // a second before counting.
  await page.clock.runFor(500);
  assert.equal(await page.locator("#askSheet .attachment").count(), 0);
  assert.ok(await page.getByRole("button", { name: "تأیید" }).isEnabled());
});
