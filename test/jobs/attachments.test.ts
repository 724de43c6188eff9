/*
 * Tests what can be attached to a job, namely voice notes, files, photos and a position, both in
 * the job form and in the profile. Microphone and geolocation are granted, refused or held back by
 * stubs, so that a test decides when an answer arrives. Most tests then read the stored job, while
 * those about leaving a form watch its dialogs or the open streams.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Job } from "../../public/common/records.ts";
import { open, until, useBrowser } from "../browser.ts";
import { load } from "../media/modules.ts";

useBrowser();

const textFile = { name: "نقشه.txt", mimeType: "text/plain", buffer: Buffer.from("فاز و نول") };

test("a voice note, a file and the position go with the new job", async () => {
  const { page, context, stored } = await open("jobs");
  await context.grantPermissions(["geolocation"]);
  await context.setGeolocation({ latitude: 35.7012345, longitude: 51.4 });
  await load(page);
  await page.evaluate("tuneMicrophone(1)");
  await page.click("#newJob");
  const form = page.locator("#jobFormSheet");
  await form.locator('[name="title"]').fill("سیم کشی");
  await form.getByText("📍 ثبت موقعیت فعلی").click();
  // The form shows five decimals, but the store must keep the full 35.7012345, as checked at the
  // end.
  await form.getByText("موقعیت ثبت شد: 35.70123, 51.40000").waitFor();

  await form.getByText("🎙 صدا").click();
  const stop = form.getByText("توقف و ذخیره");
  await stop.waitFor();
  assert.ok(
    await form.getByText("ذخیره", { exact: true }).isDisabled(),
    "not stored without the running recording",
  );
  // Gives the recorder time to collect sound, as the note's size must be above zero.
  await page.waitForTimeout(500);
  await stop.click();
  await form.getByText(/^voice-/).waitFor();

  // The wait starts before the click, otherwise the chooser could open before anyone listens for
  // it.
  const chooser = page.waitForEvent("filechooser");
  await form.getByText("📎 فایل").click();
  await (await chooser).setFiles(textFile);
  await form.getByText(textFile.name).waitFor();
  await form.getByText("ذخیره", { exact: true }).click();
  await form.waitFor({ state: "hidden" });

  const [job] = await stored<Job[]>("jobs");
  assert.deepEqual([job?.lat, job?.lng], [35.7012345, 51.4]);
  const [voice, file] = job?.media ?? [];
  assert.deepEqual([voice?.kind, file?.kind, file?.name], ["audio", "file", textFile.name]);
  // The job holds a mediaId and no dataUrl, so the sound itself stays out of the job record.
  assert.ok(voice?.mediaId && voice.size > 0 && !voice.dataUrl);
});

test("a voice note is neither dropped while it is recorded nor after, until the user says so", async () => {
  // The answers match the three attempts to close: no while recording, no once the note is
  // attached, then yes. Two dialogs before the last attempt prove that both earlier ones asked.
  const { page, dialogs } = await open("jobs", { query: "action=new", answers: [false, false, true] });
  await load(page);
  await page.evaluate("tuneMicrophone(1)");
  const form = page.locator("#jobFormSheet");
  const close = form.getByRole("button", { name: "بستن" });
  await form.getByText("🎙 صدا").click();
  const stop = form.getByText("توقف و ذخیره");
  await stop.waitFor();
  await close.click();
  await page.waitForTimeout(300);
  await stop.click();
  await form.getByText(/^voice-/).waitFor();
  await close.click();
  assert.equal(dialogs.length, 2);
  await close.click();
  await form.waitFor({ state: "detached" });
});

test("back ends a photo on its way and not the form; a late position still reaches the job", async () => {
  const { page, context, stored } = await open("jobs", { query: "action=new" });
  await context.grantPermissions(["geolocation"]);
  // The stub keeps the success callback and calls nothing, so the position stays open until the
  // test runs arrive(). The undeclared name becomes a global, which is what waitForFunction looks
  // for on window.
  await page.evaluate(`navigator.geolocation.getCurrentPosition = (found) => {
    arrive = () => found({ coords: { latitude: 35.7, longitude: 51.4 } });
  }`);
  const form = page.locator("#jobFormSheet");
  await form.locator('[name="title"]').fill("سیم کشی");
  const chooser = page.waitForEvent("filechooser");
  await form.getByText("📷 گالری").click();
  // The chooser is left without a file, which keeps the photo loading for Escape to end. The form
  // must survive that, as the next clicks are made in it.
  await chooser;
  await page.locator("#photoLoading").waitFor();
  await page.keyboard.press("Escape");
  await page.locator("#photoLoading").waitFor({ state: "detached" });
  await form.getByText("📍 ثبت موقعیت فعلی").click();
  await form.getByText("ذخیره", { exact: true }).click();
  await form.waitFor({ state: "detached" });
  assert.deepEqual(
    (await stored<Job[]>("jobs")).map(({ title, lat }) => [title, lat]),
    [["سیم کشی", null]],
  );
  await page.waitForFunction("window.arrive");
  await page.evaluate("arrive()");
  assert.equal((await stored<Job[]>("jobs"))[0]?.lat, 35.7);
});

test("a form that is left, or asked twice, keeps no microphone open", async () => {
  const { page } = await open("jobs", { query: "action=new" });
  // Requests queue up until answerAll() resolves them, and splice(0) empties the queue so none is
  // answered twice. live() counts the streams that still have a running track, which is what an
  // open microphone would show.
  await page.evaluate(`(() => {
    streams = [];
    const answers = [];
    navigator.mediaDevices.getUserMedia = () => new Promise((give) => answers.push(() => {
      const stream = new AudioContext().createMediaStreamDestination().stream;
      streams.push(stream);
      give(stream);
    }));
    answerAll = () => answers.splice(0).forEach((answer) => answer());
    live = () => streams.filter((one) => one.getTracks().some((track) => track.readyState === "live")).length;
  })()`);
  const form = page.locator("#jobFormSheet");
  const voice = form.getByText("🎙 صدا");
  // Two taps before any answer must end in one stream; a second request would leave one that no
  // button stops.
  await voice.click();
  await voice.click();
  await page.evaluate("answerAll()");
  await form.getByText("توقف و ذخیره").waitFor();
  assert.equal(await page.evaluate("streams.length"), 1);
  await form.getByText("انصراف").click();
  await page.waitForFunction("live() === 0");

  await page.click("#newJob");
  await voice.click();
  // Here the form is left before the microphone is granted, so the stream arrives with nobody to
  // use it and must be stopped on arrival.
  await form.getByText("انصراف").click();
  await page.evaluate("answerAll()");
  // live() is already 0 before the late stream comes, so the count of 2 is needed to show that it
  // came and was closed.
  await page.waitForFunction("streams.length === 2 && live() === 0");
});

test("without a microphone the phone's sound files are offered; a no adds nothing", async () => {
  const { page, dialogs } = await open("jobs", { query: "action=new", answers: [false] });
  await page.evaluate(() => {
    // The rejection stands for a refused permission. Answering no to the offered sound file must
    // leave the form's main button enabled and add no attachment.
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException("", "NotAllowedError"));
  });
  await page.getByText("🎙 صدا").click();
  await page.waitForFunction(() => !document.querySelector("#jobFormSheet .btn-primary:disabled"));
  assert.match(dialogs[0] ?? "", /^ضبط مستقیم ممکن نشد\.\n\nاز فایل صوتی گوشی استفاده شود؟/);
  assert.equal(await page.locator(".attachment").count(), 0);
});

test("the profile adds and removes attachments at once", async () => {
  const job = { id: "j1", title: "سیم کشی", lat: 35.7, lng: 51.4 };
  const { page, stored, dialogs } = await open("jobs", { query: "open=j1", store: { jobs: [job] } });
  const profile = page.locator("#jobProfile");
  assert.equal(await profile.getByText("گوگلمپ").getAttribute("rel"), "noopener noreferrer");
  const chooser = page.waitForEvent("filechooser");
  await profile.getByText("📎 فایل").click();
  await (await chooser).setFiles(textFile);
  await profile.getByText("پیوستها (1)").waitFor();
  assert.equal((await stored<Job[]>("jobs"))[0]?.media?.[0]?.name, textFile.name);
  // back from the background the store is read anew
  await page.evaluate("AppDB.invalidate()");
  // With the cache dropped, the removal has to work on a freshly read job, not on the objects the
  // profile was drawn from.
  await profile.getByText("حذف").click();
  await profile.getByText("پیوستی ثبت نشده.").waitFor();
  assert.deepEqual(dialogs, ["این پیوست حذف شود؟"]);
  assert.deepEqual((await stored<Job[]>("jobs"))[0]?.media, []);
});

test("a broken photo file is refused, in the form and in the profile", async () => {
  const { page, dialogs, stored } = await open("jobs", { store: { jobs: [{ id: "j", title: "سیم کشی" }] } });
  // Name and type claim a JPEG while the bytes are plain text, so the fault shows only when the
  // picture is read.
  const broken = { name: "IMG.jpg", mimeType: "image/jpeg", buffer: Buffer.from("no picture") };
  for (const [address, button] of [
    ["action=new", "📷 گالری"],
    ["open=j", "📷 عکس"],
  ] as const) {
    // Clearing the array in place keeps the one that open fills; otherwise the first round's
    // message would satisfy the second.
    dialogs.length = 0;
    await page.goto(page.url().replace(/jobs.*/, `jobs.html?${address}`));
    const chooser = page.waitForEvent("filechooser");
    await page.getByText(button).click();
    await (await chooser).setFiles(broken);
    await until(() => dialogs.length);
    assert.match(dialogs.join(), /^خواندن این عکس ممکن نشد/, address);
  }
  // Holds for a job with no media list as well as for one with an empty list.
  assert.ok(!(await stored<Job[]>("jobs"))[0]?.media?.length);
});
