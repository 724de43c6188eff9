/*
 * Tests choosing and cropping photos in a browser page, judging the results by their pixels. load
 * puts the modules and the picture helpers on window, and photo makes a test picture with a red
 * left half and a blue right half. choose hands that picture to the file chooser; the answer of a
 * callback is kept on window, where the test waits for it. Striped colours make a shift, zoom or
 * turn visible in a few sampled points.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "playwright-core";
import { open, useBrowser } from "../browser.ts";
import { load } from "./modules.ts";

useBrowser();

declare const window: any;

/**
 * The picture is made inside the page and returned as plain numbers, because evaluate can only
 * hand back values that can be serialized; choose makes a Buffer of them.
 */
const photo = (page: Page, width = 400, height = 200) =>
  page.evaluate(
    async ([w, h]) =>
      [...atob(window.striped(w, h, ["#f00", "#00f"]).split(",")[1])].map((c) => c.charCodeAt(0)),
    [width, height],
  );

/**
 * The from function must do whatever opens the chooser. It runs after the wait is set up, so a
 * chooser that opens at once is still caught.
 */
async function choose(page: Page, bytes: number[], from: () => Promise<unknown>) {
  const chooser = page.waitForEvent("filechooser");
  await from();
  await (await chooser).setFiles({ name: "a.png", mimeType: "image/png", buffer: Buffer.from(bytes) });
}

for (const bridge of [true, false]) {
  test(`a photo is chosen, framed and confirmed ${bridge ? "through the phone's plugin" : "in a plain browser"}`, async () => {
    const { page } = await open("app", { bridge });
    await load(page, "pelmaro-images");
    await choose(page, await photo(page), () =>
      page.evaluate(
        () => void window.pickAppPhoto({ maxSize: 300 }, (result: string) => (window.result = result)),
      ),
    );
    await page.click('button:text("تأیید")');
    await page.waitForFunction(() => window.result);
    // The 400 by 200 picture lies whole in the square: 300 wide and 150 high, from 75 to 225.
    // Points at 60 and 240 across are therefore red and blue, and the one at height 30 hits the
    // white above it.
    const seen = await page.evaluate(() => window.seen(window.result, [0.2, 0.5], [0.8, 0.5], [0.5, 0.1]));
    assert.deepEqual(seen, { size: [300, 300], colours: ["red", "blue", "white"] });
    assert.equal(await page.locator("#photoLoading, #imageCropRoot").count(), 0);
  });
}

test("a photo of a job is kept whole and under its cap", async () => {
  const { page } = await open("app");
  await load(page, "pelmaro-images");
  await choose(page, await photo(page), () =>
    page.evaluate(
      () => void window.pickAppPhoto({ shape: "rect" }, (result: string) => (window.result = result)),
    ),
  );
  // No button is pressed here: a rect photo without an aspect comes back without a frame to
  // confirm, in its own size.
  await page.waitForFunction(() => window.result);
  assert.deepEqual(await page.evaluate(async () => (await window.seen(window.result)).size), [400, 200]);
});

test("giving up in the sheet, the chooser or the editor answers nothing, once", async () => {
  const { page } = await open("app", { bridge: false });
  await load(page, "pelmaro-images", "../shell/back-nav");
  // splice empties the list while reading it. An answer given twice would show up as a second
  // null, either in this reading or in the next.
  const answer = () => page.evaluate(() => window.answers.splice(0));
  const ask = () =>
    page.evaluate(() => {
      window.answers ??= [];
      window.pickAppPhotoSheet({}, (result: unknown) => window.answers.push(result));
    });
  await ask();
  await page.click("text=انصراف");
  assert.deepEqual(await answer(), [null]);

  await ask();
  const chooser = page.waitForEvent("filechooser");
  await page.click("text=📷 دوربین");
  assert.equal(await (await chooser).element().getAttribute("capture"), "environment");
  // The event is sent by hand to stand for a user who closes the chooser without a file.
  await (await chooser).element().dispatchEvent("cancel");
  await page.waitForSelector("#photoLoading", { state: "detached" });
  assert.deepEqual(await answer(), [null]);

  await ask();
  await choose(page, await photo(page), () => page.click("text=🖼️ گالری"));
  await page.click("#imageCropRoot >> text=انصراف");
  assert.deepEqual(await answer(), [null]);

  await ask();
  await choose(page, await photo(page), () => page.click("text=🖼️ گالری"));
  // The editor has to be on the page before going back, or the step back would not be about the
  // editor at all.
  await page.waitForSelector(".crop-frame");
  await page.evaluate(() => window.BackNav.goBack());
  assert.deepEqual(await answer(), [null]);
});

test("the result holds what the frame shows after zooming, moving and turning", async () => {
  const { page } = await open("app");
  await load(page, "image-crop");
  const openEditor = (options: object) =>
    page.evaluate((given) => {
      // The old result is cleared so that confirm waits for the new one and does not sample the
      // picture before.
      window.result = null;
      window.ImageCrop.open(window.striped(400, 200, ["#f00", "#00f"]), {
        ...given,
        onDone: (result: string) => (window.result = result),
      });
    }, options);
  const confirm = async (...points: [number, number][]) => {
    await page.click('button:text("تأیید")');
    await page.waitForFunction(() => window.result);
    return page.evaluate((at) => window.seen(window.result, ...at), points);
  };

  await openEditor({ maxSize: 280 });
  await page.locator("#imageCropRoot input").fill("200");
  assert.equal(await page.locator("#imageCropRoot output").textContent(), "2×");
  const box = (await page.locator(".crop-frame").boundingBox())!;
  // At 2× half the picture's width is in the frame, with half a frame to spare on each side. The
  // drag of 300 px is longer than that, so the shift has to stop at the picture's edge: otherwise
  // the point at 0.95 would be white and not blue.
  await page.mouse.move(box.x + 270, box.y + 100);
  await page.mouse.down();
  await page.mouse.move(box.x - 30, box.y + 100, { steps: 4 });
  await page.mouse.up();
  assert.deepEqual((await confirm([0.05, 0.5], [0.95, 0.5])).colours, ["blue", "blue"]);

  await openEditor({ shape: "rect", aspect: 0.75, maxSize: 720 });
  const tall = (await page.locator(".crop-frame").boundingBox())!;
  // The height follows from the width: 280 / 0.75 is 373.3, kept as a whole number of pixels.
  assert.deepEqual([tall.width, tall.height], [280, 373]);
  // two fingers: twice as far apart, a quarter turn
  await page.locator(".crop-frame").evaluate((frame) => {
    // Made-up pointer events belong to no active pointer, for which the real setPointerCapture
    // throws.
    frame.setPointerCapture = () => {};
    const finger = (type: string, pointerId: number, clientX: number, clientY: number) =>
      frame.dispatchEvent(new PointerEvent(type, { pointerId, clientX, clientY, pointerType: "touch" }));
    finger("pointerdown", 1, 100, 300);
    finger("pointerdown", 2, 200, 300);
    // The second finger goes from 100 px to the right of the first to 200 px below it, so the
    // distance doubles and the line between them turns by 90 degrees.
    finger("pointermove", 2, 100, 500);
  });
  const transform = await page
    .locator(".crop-frame img")
    .evaluate((img) => (img as HTMLElement).style.transform);
  // The picture starts at 280 / 400 = 0.7 to fit the frame's width, and the fingers double that to
  // 1.4.
  assert.match(transform, /rotate\(90deg\) scale\(1\.4\)/);
  // maxSize bounds the longer side: 720 high, and 720 × 0.75 = 540 wide.
  assert.deepEqual((await confirm()).size, [540, 720]);
});

test("a picture too small or unreadable does not open the editor", async () => {
  const { page, dialogs } = await open("app");
  await load(page, "image-crop");
  const answers = await page.evaluate(async () => {
    const ask = (source: unknown) =>
      new Promise((resolve) =>
        window.ImageCrop.open(source, { onDone: resolve, onCancel: () => resolve("cancelled") }),
      );
    // One picture has a single pixel, the other is text under a picture's name. They are asked one
    // after the other, and each has to end in onCancel with one dialog.
    return [await ask(window.striped(1, 1, ["#f00"])), await ask(new File(["text"], "a.jpg"))];
  });
  assert.deepEqual(answers, ["cancelled", "cancelled"]);
  assert.equal(dialogs.length, 2);
});

test("on a cheap phone's screen the zoom of a payment's proof stays clear of the buttons", async () => {
  const { page } = await open("app");
  await page.setViewportSize({ width: 360, height: 568 });
  await load(page, "image-crop");
  await page.evaluate(() =>
    window.ImageCrop.open(window.striped(400, 200, ["#f00"]), { shape: "rect", aspect: 0.75 }),
  );
  const slider = (await page.locator(".crop-zoom").boundingBox())!;
  const buttons = (await page.locator(".crop-actions").boundingBox())!;
  // Compares the slider's lower edge with the buttons' upper edge; the tall frame of aspect 0.75
  // is what makes the room scarce on a screen 568 high.
  assert.ok(slider.y + slider.height <= buttons.y, `${slider.y} + ${slider.height} > ${buttons.y}`);
});
