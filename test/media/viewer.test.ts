/*
 * Checks how attachments are recognised, listed and opened. Most of it runs in a page: records or
 * items are handed to the viewer or to the rows of attachments, and the resulting elements are
 * then examined from outside. Bodies come out of the media store asynchronously, so the tests wait
 * for a loaded picture or a finished link before they judge what is there. The last two walk
 * through whole pages, one with a file chosen in a form, the other with records whose bodies
 * aren't on this phone.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, useBrowser } from "../browser.ts";
import { load } from "./modules.ts";

useBrowser();

declare const window: any;

/**
 * A GIF one pixel wide; a `naturalWidth` of 1 later proves that this very picture was loaded.
 */
const PICTURE = "data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==";

test("attachments are known in every form that records keep them in", async () => {
  const { page } = await open("app");
  await load(page, "media-viewer");
  // The extension counts in any case and in front of a query, "photo" is taken as an image, and a
  // MIME type decides where the address tells nothing. A `javascript:` address is refused both
  // bare and inside an item. A bare `media:` reference gives nothing, while the same one under
  // `proofImage` is an image.
  const cases: [item: unknown, kind: string | null][] = [
    [PICTURE, "image"],
    ["https://example.org/a.MP4?x=1", "video"],
    ["blob:x", "file"],
    ["media:media_1_a", null],
    ["javascript:alert(1)", null],
    [{ url: "javascript:alert(1)" }, null],
    [{ mediaId: "media_1_a" }, "video"],
    [{ kind: "photo", dataUrl: PICTURE }, "image"],
    [{ data: "https://example.org/a", mimeType: "audio/mp3" }, "audio"],
    [{ proofImage: "media:media_1_a" }, "image"],
    [{ name: "nothing" }, null],
  ];
  // An item that isn't recognised would give `undefined` through `?.`, which the strict comparison
  // tells apart from `null`.
  const kinds = await page.evaluate(
    (items) => items.map((item) => window.normalizeMediaItem(item)?.kind ?? null),
    cases.map(([item]) => item),
  );
  assert.deepEqual(
    kinds,
    cases.map(([, kind]) => kind),
  );
});

test("the viewer turns the list to the chosen item, walks round, and shows stored bodies", async () => {
  const { page, dialogs } = await open("app");
  await load(page, "media-viewer");
  await page.evaluate(async (picture) => {
    const { id: mediaId } = await window.PelmaroMedia.putDataUrl(picture);
    // "nothing" can't be shown and drops out, which leaves one, two and three. Starting at 1 turns
    // them to two, three, one, so the counter begins at "1 / 3" with "two".
    window.openMediaList(
      [
        { dataUrl: picture, name: "<b>one" },
        "nothing",
        { mediaId, kind: "image", name: "two" },
        { mediaId: "gone", name: "three" },
      ],
      1,
    );
  }, PICTURE);
  const viewer = page.locator("#pelmaroMediaViewer");
  const shown = async () => [
    await viewer.locator("header b").textContent(),
    await viewer.locator("footer span").textContent(),
  ];
  await viewer.waitFor();
  assert.deepEqual(await shown(), ["two", "1 / 3"]);
  // The body of "two" has to be fetched from the store first, so its picture appears later than
  // the title.
  await page.waitForFunction(
    () => (document.querySelector(".mv-body img") as HTMLImageElement)?.naturalWidth === 1,
  );
  await viewer.getByText("قبلی").click();
  // Going back from the first item leads to the last. The name appears with its `<b>` as text, so
  // it isn't taken as markup.
  assert.deepEqual(await shown(), ["<b>one", "3 / 3"]);
  await viewer.getByText("بعدی").click();
  await viewer.getByText("بعدی").click();
  // Two steps on from 3 / 3 pass over the end to 1 / 3 and then 2 / 3. This item's body isn't in
  // the store, yet it keeps its place in the list.
  assert.deepEqual(await shown(), ["three", "2 / 3"]);
  await viewer.getByText("بستن").click();
  assert.equal(await viewer.count(), 0);
  await page.evaluate(() => window.openMediaViewer("media:media_1_a"));
  assert.deepEqual(dialogs, ["فایلی برای نمایش نیست"]);
});

test("only a body that is a PDF is framed, whatever its item calls it", async () => {
  const { page } = await open("app");
  await load(page, "media-viewer");
  const framed = await page.evaluate(async () => {
    const results = [];
    // The bytes are the same both times; only the type of the body differs, while both items claim
    // to be a PDF by name and MIME type.
    for (const type of ["text/html", "application/pdf"]) {
      const { id } = await window.PelmaroMedia.put(new Blob(["%PDF-1.4"], { type }));
      for (const item of [
        { kind: "file", mediaId: id, name: "a.pdf", mime: "application/pdf" },
        { kind: "file", dataUrl: `data:${type},x`, name: "a.pdf", mime: "application/pdf" },
      ]) {
        window.openMediaViewer(item);
        // The link appears once the body has been resolved. Looking for the frame earlier would
        // find none even for a PDF.
        while (!document.querySelector("#pelmaroMediaViewer a"))
          await new Promise((wait) => setTimeout(wait, 10));
        results.push(!!document.querySelector("#pelmaroMediaViewer iframe"));
        // Without closing, the next round would find this viewer's link at once and judge the
        // wrong item.
        window.closeMediaViewer();
      }
    }
    return results;
  });
  // Stored and inline body in turn: neither is framed as HTML, both are as PDF.
  assert.deepEqual(framed, [false, false, true, true]);
});

test("rows of attachments show stored pictures and keep them apart when one is removed", async () => {
  const { page } = await open("app");
  await load(page, "attachments");
  await page.evaluate(async () => {
    const { striped, PelmaroMedia, drawAttachments } = window;
    const stored = async (colour: string, name: string) => ({
      kind: "image",
      name,
      mediaId: (await PelmaroMedia.putDataUrl(striped(20, 20, [colour]))).id,
    });
    const box = document.createElement("div");
    document.getElementById("mainContent")!.append(box);
    let items = [await stored("#f00", "red"), await stored("#00f", "blue"), { kind: "audio", name: "voice" }];
    const draw = () =>
      drawAttachments(box, items, {
        remove: (index: number) => {
          // Removing goes by position, and the whole box is drawn anew. The stored pictures are
          // resolved again after that, so a mix-up of positions would show here.
          items = items.filter((_, at) => at !== index);
          draw();
        },
      });
    draw();
  });
  // Counts only thumbnails whose pixels have arrived, as the elements themselves stand there
  // earlier. The voice entry has none, hence two and not three.
  const loaded = (count: number) =>
    page.waitForFunction(
      (wanted) =>
        [...document.querySelectorAll<HTMLImageElement>("img.mv-thumb")].filter((img) => img.naturalWidth)
          .length === wanted,
      count,
    );
  await loaded(2);
  await page.locator(".attachment", { hasText: "red" }).getByText("حذف").click();
  await loaded(1);
  const colour = await page.evaluate(() => {
    const canvas = document.createElement("canvas");
    const drawing = canvas.getContext("2d")!;
    drawing.drawImage(document.querySelector<HTMLImageElement>("img.mv-thumb")!, 0, 0);
    return [...drawing.getImageData(5, 5, 1, 1).data];
  });
  // The remaining thumbnail must be the blue one. Counting alone wouldn't notice if red had stayed
  // under blue's name.
  assert.deepEqual(colour, [0, 0, 255, 255]);
  await page.locator(".attachment-open", { hasText: "blue" }).click();
  await page.waitForSelector("#pelmaroMediaViewer img");
});

test("the back button closes a picture and leaves the form under it as it was", async () => {
  const { page } = await open("jobs", { query: "action=new" });
  const form = page.locator("#jobFormSheet");
  await form.locator('[name="title"]').fill("نصب لوستر");
  // The wait begins before the click; otherwise the event could pass before anybody listens.
  const chooser = page.waitForEvent("filechooser");
  await form.getByText("📎 فایل").click();
  const buffer = Buffer.from(PICTURE.split(",")[1]!, "base64");
  await (await chooser).setFiles({ name: "نقشه.gif", mimeType: "image/gif", buffer });
  await form.getByText("نقشه.gif").click();
  await page.locator("#pelmaroMediaViewer img").waitFor();
  await page.keyboard.press("Escape");
  assert.equal(await page.locator("#pelmaroMediaViewer").count(), 0);
  // Only the uppermost layer has gone: what was typed and the chosen file are still in the form.
  assert.equal(await form.locator('[name="title"]').inputValue(), "نصب لوستر");
  assert.ok(await form.getByText("نقشه.gif").isVisible());
});

test("a picture that lies on another phone says so wherever it would be shown", async () => {
  // These ids were never put into this page's store, just as on a phone that received the records
  // without the bodies.
  const media = [
    { kind: "image", name: "تابلو", mediaId: "media_x_1" },
    { kind: "video", name: "فیلم", mediaId: "media_x_2" },
  ];
  // The slides of a portfolio call the kind `type`, where the media of a job say `kind`.
  const slides = media.map(({ kind: type, mediaId }) => ({ type, mediaId }));
  const { page } = await open("customer_view", {
    store: {
      viewCustomer: "0",
      customers: [{ id: "c", name: "رضا" }],
      jobs: [{ id: "j", customerId: "c", title: "سیم کشی", status: "todo", kind: "job", media }],
      payments: [
        { id: "p", customerId: "c", amount: 5000, date: "2025-06-01", proofImage: "media:media_x_3" },
      ],
      portfolio: [{ id: "pf", authorId: "me", visibility: "public", createdAt: "2025-06-01", media: slides }],
      myProfile: { userId: "me" },
    },
  });
  // The notice lies in the address of the picture itself, percent-encoded, and for a video in its
  // `poster`. The wait also covers the time until the store has answered that the body isn't
  // there.
  const says = (selector: string) =>
    page.waitForFunction((where) => {
      const element = document.querySelector<HTMLImageElement & HTMLVideoElement>(where);
      const source = element?.poster || element?.src || "";
      return decodeURIComponent(source).includes("روی گوشی");
    }, selector);
  await page.click("[data-tab=payments]");
  await says(".proof-picture");
  await page.click(".proof-picture");
  await page.getByText("این عکس روی گوشی دیگری است").waitFor();
  await page.goto(new URL("jobs.html?openJob=j", page.url()).href);
  await page.click(".job-tile");
  await says("img.mv-thumb");
  await page.goto(new URL("portfolio.html", page.url()).href);
  await says("article.post img[data-pf-media-id]");
  await says("article.post video");
});
