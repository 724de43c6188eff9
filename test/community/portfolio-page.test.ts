/*
 * Drives the portfolio and home pages in a browser and checks what they show, store and send to
 * the server. A phone is a page opened with a seeded store; photos go in through the file chooser
 * and the editor, and the form is then saved. Being offline is played by routes that abort
 * matching requests and are lifted again later. A wait for a chooser, request or response is set
 * up before the step that causes it, because one that has already passed would be missed.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "playwright-core";
import { type OpenPage, open, until, useBrowser } from "../browser.ts";
import { load } from "../media/modules.ts";
import { tokenFor } from "../online/server.ts";

useBrowser();

declare const window: any;

/**
 * The same id goes into the token, the session's user and the profile, so that the signed-in
 * account and the author of new posts agree. The extra store is spread last and can replace either
 * entry.
 */
const phoneOf = (id: string, name: string, store: Record<string, unknown> = {}) => ({
  pelmaro_session: { token: tokenFor({ sub: id, name }), user: { id } },
  myProfile: { userId: id, displayName: name },
  ...store,
});

async function pick(page: Page, ...photos: { name: string; colour: string }[]): Promise<void> {
  // The helpers live on the page's window and are lost with a reload, so they are loaded again
  // only where striped is missing. A second pick on the same document skips this.
  if (!(await page.evaluate(() => "striped" in window))) await load(page, "media-store");
  const files = [];
  for (const { name, colour } of photos) {
    // What evaluate returns must be serialisable, so the part of the data URL after the comma is
    // decoded to plain byte numbers in the page and made a Buffer again out here.
    const bytes = await page.evaluate(
      (colour) => [...atob(window.striped(400, 200, [colour]).split(",")[1])].map((c) => c.charCodeAt(0)),
      colour,
    );
    files.push({ name, mimeType: "image/png", buffer: Buffer.from(bytes) });
  }
  // Left without await on purpose: the chooser opens only on the click below, and awaiting it here
  // would wait until the timeout.
  const chooser = page.waitForEvent("filechooser");
  await page.getByText("افزودن عکس یا ویدیو").click();
  await (await chooser).setFiles(files);
  await page.locator("#edImg").waitFor();
  await page.getByRole("button", { name: "ادامه" }).click();
}

/**
 * The pattern fits both labels of the button, with and without the second word, so new posts and
 * edited ones are saved by the same helper. The anchors keep longer labels out.
 */
const save = (page: Page) => page.getByRole("button", { name: /^ذخیره( تغییرات)?$/ }).click();
const menu = async ({ page }: OpenPage, entry: string) => {
  await page.getByRole("button", { name: "گزینهها" }).first().click();
  await page.getByRole("button", { name: entry }).click();
};
/** Saves the post, and waits until the server has it. */
async function publish({ page }: OpenPage): Promise<void> {
  const answered = page.waitForResponse((answer) => /feed\/posts/.test(answer.url()) && answer.ok());
  await save(page);
  await answered;
  // The response can arrive before the page has dealt with it. Once the waiting label is gone, the
  // next step meets a post that no longer counts as unsent.
  await page.getByText("در انتظار ارسال").waitFor({ state: "detached" });
}

test("a post reaches the other phone with its pictures, is changed there, and goes for good", async () => {
  const reza = await open("portfolio", { store: phoneOf("u1", "رضا") });
  const uploads: string[] = [];
  // Counts the media uploads over the whole test: two for the first save, and three after the
  // edit, which shows that the two old slides were not sent again.
  reza.page.on("request", (request) => {
    if (/online\/media$/.test(request.url())) uploads.push(request.url());
  });
  await reza.page.getByText("نمونه کار جدید").click();
  await pick(reza.page, { name: "a.png", colour: "#f00" }, { name: "b.png", colour: "#00f" });
  await reza.page.locator("#capInput").fill("تابلو برق");
  await publish(reza);
  assert.deepEqual(reza.dialogs, ["نمونه کار روی سرور ثبت شد"]);
  assert.equal(uploads.length, 2);

  const sara = await open("portfolio", { query: "tab=others", store: phoneOf("u2", "سارا") });
  // A locator is looked up anew at each use, so this one survives the reload below. It also fits
  // the changed caption, because hasText looks for a part and the new text begins with the old
  // one.
  const card = sara.page.locator(".post", { hasText: "تابلو برق" });
  await card.getByText("1/2").waitFor();
  // naturalWidth is 0 until the picture has loaded, so this proves that the image itself arrived
  // and not just its element.
  await sara.page.waitForFunction(
    () => document.querySelector<HTMLImageElement>(".slides img")?.naturalWidth,
  );
  const engaged = sara.page.waitForResponse(/engage/);
  await card.getByPlaceholder("نظر...").fill("دستت درد نکند");
  await card.getByRole("button", { name: "ارسال" }).click();
  await engaged;

  // a slide is added to it, and only that one goes up
  await menu(reza, "ویرایش پست");
  await pick(reza.page, { name: "c.png", colour: "#0f0" });
  await reza.page.locator("#capInput").fill("تابلو برق نو");
  await publish(reza);
  assert.equal(uploads.length, 3);
  await sara.page.reload();
  await card.getByText("1/3").waitFor();
  await sara.page.locator("[data-t=others]").click();
  await card.getByText("دستت درد نکند").waitFor();
  assert.equal((await sara.stored("portfolio"))[0].comments.length, 1, "one's own comment stands once");

  // taken away without a network, it does not come back, and the server hears of it later
  await reza.page.route(/feed\/posts/, (route) => route.abort());
  // Only the feed's requests are cut off. The empty list must therefore come from the phone's own
  // removal, without an answer from the server.
  await menu(reza, "حذف پست");
  await reza.page.getByText("هنوز پست عمومی/خصوصی نیست").waitFor();
  // the request that was cut off is over
  await until(() => reza.errors.length);
  // The failed request was provoked, so its errors are dropped. Setting the length empties the
  // same array that is being collected into.
  reza.errors.length = 0;
  const deleted = reza.page.waitForResponse(
    (answer) => answer.request().method() === "DELETE" && answer.ok(),
  );
  await reza.page.unroute(/feed\/posts/);
  await reza.page.reload();
  await reza.page.clock.runFor(1000);
  await deleted;
  assert.deepEqual(await reza.stored("portfolio"), []);
});

test("without a place for its pictures a post is not stored, and the form stays as it was", async () => {
  const { page, dialogs, stored } = await open("portfolio");
  await page.getByText("نمونه کار جدید").click();
  await pick(page, { name: "a.png", colour: "#f00" });
  await page.locator("#capInput").fill("کلید");
  // Stands in for a full disk: put throws at once, so the picture finds no place before the post
  // itself is written.
  await page.evaluate(() => {
    IDBObjectStore.prototype.put = () => {
      throw new DOMException("", "QuotaExceededError");
    };
  });
  await save(page);
  // The button is disabled while the saving runs. Once no disabled one is left, the attempt is
  // over and the form can be compared with what was typed.
  await page.waitForFunction(() => !document.querySelector("#uploadModal .btn-primary:disabled"));
  assert.match(dialogs[0] ?? "", /ذخیره نشدند/);
  assert.equal(await page.locator("#capInput").inputValue(), "کلید");
  assert.equal(await page.locator(".thumb img").count(), 1);
  assert.equal(await stored("portfolio"), null);
});

test("what is framed in the editor is what the post shows", async () => {
  const { page, stored } = await open("portfolio");
  await page.getByText("نمونه کار جدید").click();
  await load(page, "media-store");
  await pick(page, { name: "a.png", colour: "#f00" });
  await page.locator(".thumb button").first().click();
  const { x, y, width, height } = (await page.locator("#edImg").boundingBox())!;
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  // The picture is pulled down by its own full height, which leaves the upper part of the frame
  // empty.
  await page.mouse.move(x + width / 2, y + height / 2 + height);
  await page.mouse.up();
  await page.getByRole("button", { name: "ادامه" }).click();
  await save(page);
  await page.locator(".post").waitFor();
  const [{ mediaId }] = (await stored("portfolio"))[0].media;
  const { size, colours } = await page.evaluate(async (id) => {
    const address = await window.PelmaroMedia.getObjectURL(id);
    return window.seen(address, [0.5, 0.5], [0.5, 0.8]);
  }, mediaId);
  assert.equal(size[0], 720);
  // The points are fractions of width and height. After the pull the middle (0.5) shows the white
  // ground and 0.8 of the height still shows the red picture, so the stored image follows the
  // frame and not the original file.
  assert.deepEqual(colours, ["white", "red"]);
});

test("taps beside a video play it alone, two like the post, and scrolling on stops it", async () => {
  const { page, stored } = await open("portfolio");
  const data = await page.evaluate(async () => {
    const canvas = document.createElement("canvas");
    const drawing = canvas.getContext("2d")!;
    const recorder = new MediaRecorder(canvas.captureStream(10), { mimeType: "video/webm;codecs=vp8" });
    // Without a time slice the recorder hands over its data when it is stopped, so the first event
    // holds the whole recording.
    const recorded = new Promise<Blob>((resolve) => {
      recorder.ondataavailable = (event) => resolve(event.data);
    });
    recorder.start();
    // A canvas stream takes a new frame only when something is drawn. The rectangle moves down by
    // one pixel each time to keep frames coming.
    for (let frame = 0; frame < 20; frame++) {
      drawing.fillRect(0, frame, 9, 9);
      await new Promise(requestAnimationFrame);
    }
    recorder.stop();
    const reader = new FileReader();
    reader.readAsDataURL(new Blob([await recorded], { type: "video/webm" }));
    await new Promise((resolve) => {
      reader.onload = resolve;
    });
    return reader.result;
  });
  const post = (id: string) => ({
    id,
    authorId: "x",
    visibility: "public",
    media: [{ type: "video", data }],
  });
  const posts = JSON.stringify([post("a"), post("b")]);
  await page.evaluate((text) => localStorage.setItem("portfolio", text), posts);
  await page.goto(`${page.url()}?tab=others`);
  const playing = (id: string) =>
    page.waitForFunction(
      (id) => document.querySelector<HTMLVideoElement>(`#post_${id} video`)?.paused === false,
      id,
    );
  const tap = (id: string) => page.locator(`#post_${id} .carousel`).tap({ position: { x: 10, y: 10 } });
  // Unlike playing, this also holds when the video element is not there at all, since undefined
  // differs from false.
  const stopped = (id: string) =>
    page.waitForFunction(
      (id) => document.querySelector<HTMLVideoElement>(`#post_${id} video`)?.paused !== false,
      id,
    );
  await tap("a");
  await playing("a");
  await tap("b");
  await playing("b");
  await stopped("a");
  // The tap had scrolled the second post into view; going back to the top takes it out again.
  await page.evaluate(() => scrollTo(0, 0));
  await stopped("b");
  await tap("a");
  await tap("a");
  await page.getByText("1 پسند").waitFor();
  // The two quick taps add one like, not two, and not a like that is taken back at once.
  assert.equal((await stored("portfolio"))[0].likes.length, 1);
});

test("a post made and shared without a network goes out from the home screen once there is one", async () => {
  const friend = { id: "ALI123", key: "ALI123", name: "علی" };
  const post = { id: "a", caption: "تابلو برق", authorId: "u1", authorName: "رضا" };
  const { page, dialogs, errors } = await open("portfolio", {
    store: phoneOf("u1", "رضا", { appFriends: [friend], portfolio: [post] }),
  });
  await page.route(/online\/social\//, (route) => route.abort());
  await page.getByTitle("اشتراک").first().click();
  await page.getByText("علی").click();
  await page.waitForFunction(() => !document.querySelector("#sharePost"));
  // The sharing is reported as done although the request was aborted, so the message has to wait
  // on the phone.
  assert.deepEqual(dialogs, ["پست برای «علی» ارسال شد"]);

  await page.unroute(/online\/social\//);
  await page.route(/online\/social\//, (route) =>
    route.fulfill({ json: { ok: true, publicId: "PM-00AB12", messages: [] } }),
  );
  const sent = page.waitForRequest(/dm\/send/);
  const published = page.waitForResponse((answer) => /feed\/posts/.test(answer.url()) && answer.ok());
  // The seeded post never went through the form, so its place among the unsent ones is written by
  // hand.
  await page.evaluate(() => localStorage.setItem("postsToSend", '[{"id":"a"}]'));
  await page.goto(page.url().replace("portfolio", "app"));
  await published;
  // The receiver and text travel in the address, percent-encoded, and can be compared only once
  // decoded.
  assert.match(decodeURIComponent((await sent).url()), /to=ALI123.*پست از رضا: تابلو برق/);
  errors.length = 0;
});

test("a post deleted without a network goes from the server with the home screen, and counts as unsent until then", async () => {
  // The later myProfile replaces the one from phoneOf as a whole, so the display name is gone and
  // loggedIn is set.
  const { page, dialogs, errors, stored } = await open("app", {
    store: { ...phoneOf("u1", "رضا"), myProfile: { userId: "u1", loggedIn: true } },
    answers: [false],
  });
  await page.route(/feed\/posts/, (route) => route.abort());
  await page.evaluate(() => localStorage.setItem("deletedPosts", '[{"id":"srv1"}]'));
  await page.reload();
  await page.click("#menuButton");
  await page.getByText("خروج از حساب کاربری").click();
  const question = page.locator("#leaveAccount");
  await question.getByText("حذف نمونه کارها").waitFor();
  await question.getByRole("button", { name: "خروج", exact: true }).click();
  await until(() => dialogs.length);
  assert.match(dialogs[0]!, /به سرور نرسید/);

  // the page still open may be the one that asks
  const asked = page.waitForRequest(
    (request) => request.method() === "DELETE" && /srv1$/.test(request.url()),
  );
  await page.unroute(/feed\/posts/);
  await page.reload();
  // the exchange begins a moment after the screen stands
  await page.clock.runFor(1000);
  await asked;
  // The entry stays in the list and is marked as sent instead of being removed.
  await until(async () => (await stored("deletedPosts"))[0]?.sent);
  errors.length = 0;
});
