/*
 * Checks the browser side of media handling: shrinking pictures, storing attached files, moving
 * old inline pictures, and converting HEIC photos and video. Each test opens a page and loads one
 * module into it; the work then runs inside `page.evaluate`, where the functions are found on
 * `window`. Files and blobs stay in the page, so sizes, colours and texts are measured there and
 * only plain values come out to the assertions. `dialogs` gathers what the page has said to its
 * user, and `stored` reads records back from the page's store.
 */
import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { test } from "node:test";
import { open, useBrowser } from "../browser.ts";
import { load } from "./modules.ts";

useBrowser();

/**
 * The functions are put on `window` at run time by the loaded modules, so the compiler has no
 * types for them.
 */
declare const window: any;

test("a picture becomes a small upright JPEG on white, never enlarged", async () => {
  const { page } = await open("app");
  await load(page, "img-utils");
  const results = await page.evaluate(async () => {
    const { striped, fileOf, seen, noise, compressImageFile, compressImageToLimit } = window;
    // The `null` stripe stays transparent. JPEG has no transparency, so the right half, looked at
    // 0.8 of the way across, has to come out white and not black.
    const transparent = await fileOf(striped(300, 200, ["#f00", null]), "a.png", "image/png");
    // the camera held upright: the sensor's picture lies on its side, the note says how to turn it
    const jpeg = await fileOf(striped(400, 200, ["#f00", "#00f"], "image/jpeg"), "b.jpg", "image/jpeg");
    const turned = [0xff, 0xe1, 0, 34, 69, 120, 105, 102, 0, 0, 77, 77, 0, 42, 0, 0, 0, 8];
    turned.push(0, 1, 1, 18, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0);
    // The note goes in right after the first two bytes, the marker with which every JPEG starts;
    // the rest follows unchanged, so the pixels still lie on their side and only the note tells
    // that they must be turned.
    const photo = new File([jpeg.slice(0, 2), new Uint8Array(turned), jpeg.slice(2)], "b.jpg");
    const crowded = await fileOf(noise(1500, 1100), "c.png", "image/png");
    // The same function also answers through a callback, given here as the fourth argument; the
    // promise is made first and awaited further down.
    const shifted = new Promise((resolve) => compressImageFile(crowded, 640, 0.5, resolve));
    return {
      transparent: await seen(await compressImageFile(transparent), [0.2, 0.5], [0.8, 0.5]),
      photo: await seen(await compressImageFile(photo, null, 100), [0.5, 0.2], [0.5, 0.8]),
      shifted: (await seen(await shifted)).size,
      limited: ((await compressImageToLimit(crowded, null, 60_000)) as string).length * 0.75,
      smallest: (await seen(await compressImageToLimit(crowded, null, 10))).size,
      unreadable: await compressImageToLimit(new File(["text"], "d.jpg")),
    };
  });
  // 300 by 200 lies under the default limit, and the size stays as it was: a small picture isn't
  // blown up to the limit.
  assert.deepEqual(results.transparent, { size: [300, 200], colours: ["red", "white"] });
  // Turned upright, 400 by 200 becomes 200 by 400, and the limit of 100 for the longer side makes
  // that 50 by 100. Red, once on the left, is now on top. Measuring before turning would give 100
  // by 50.
  assert.deepEqual(results.photo, { size: [50, 100], colours: ["red", "blue"] });
  // 1500 is brought down to 640, and 1100 * 640 / 1500 = 469.3 is rounded to 469.
  assert.deepEqual(results.shifted, [640, 469]);
  // Four base64 characters carry three bytes, hence the 0.75. The header of the data URL is
  // counted along, so the sum may lie a little above the 60,000 asked for.
  assert.ok(results.limited < 60_100);
  // No picture fits into 10 bytes. The shrinking ends at 480 wide (1100 * 480 / 1500 = 352) and
  // hands over that result, not `null`.
  assert.deepEqual(results.smallest, [480, 352]);
  assert.equal(results.unreadable, null);
});

test("attached files go to the media store, under their limits", async () => {
  const { page, dialogs } = await open("app");
  await load(page, "img-utils");
  const items = await page.evaluate(async () => {
    const { striped, noise, fileOf, readMediaFile, PelmaroMedia } = window;
    const small = await fileOf(striped(300, 200, ["#f00"]), "small.png", "image/png");
    // Neither a type nor a lower-case extension is given, so that this is a picture can be told
    // only from ".PNG" in the name or from the content.
    const large = await fileOf(noise(900, 700), "large.PNG", "");
    // With its type given, a .3gp file counts as audio. The same name without a type, two entries
    // further on, ends up as a plain file.
    const voice = new File(["voice"], "v.3gp", { type: "audio/3gpp" });
    const taken = [];
    for (const [file, options] of [
      [small],
      [large],
      [voice],
      [new File(["x"], "v.3gp")],
      [new File(["x"], "notes.xyz")],
      [small, { forceIdb: false }],
      [
        new File([new Uint8Array(3 * 1024 * 1024)], "long.mp4", { type: "video/mp4" }),
        { maxVideoBytes: 2 * 1024 * 1024 },
      ],
    ]) {
      const item = await readMediaFile(file, null, options);
      // A refused file gives `null`, which goes into the list as it is. For the others the third
      // value tells whether the body lies in the record itself, the fourth whether the record
      // points into the media store.
      taken.push(item && [item.kind, item.mime, !!item.dataUrl, item.mediaRef === `media:${item.mediaId}`]);
      if (file === voice)
        taken.push(await (await fetch(await PelmaroMedia.resolveSrc(item.mediaRef))).text());
    }
    return { taken, usage: await PelmaroMedia.estimateUsage() };
  });
  // The small picture is kept both ways, the noisy one only in the store. With `forceIdb: false`
  // the small one stays in the record and has no matching reference. The last file, 3 MB against a
  // limit of 2 MB, is refused.
  assert.deepEqual(items.taken, [
    ["image", "image/jpeg", true, true],
    ["image", "image/jpeg", false, true],
    ["audio", "audio/3gpp", false, true],
    "voice",
    ["file", "application/octet-stream", false, true],
    ["file", "application/octet-stream", false, true],
    ["image", "image/jpeg", true, false],
    null,
  ]);
  // Seven files were read; the inline picture and the refused video left nothing in the store.
  assert.equal(items.usage.count, 5);
  assert.deepEqual(dialogs, ["حجم این فایل زیاد است (حداکثر حدود 2 مگابایت)."]);
});

test("when the media store takes nothing, only a small body goes into the records", async () => {
  const { page, dialogs } = await open("app");
  await load(page, "img-utils");
  const items = await page.evaluate(async () => {
    // Stands in for a full media store: each attempt to put a body there rejects.
    window.PelmaroMedia.put = async () => {
      throw new Error("full");
    };
    const size = 2 * 1024 * 1024;
    return [
      await window.readMediaFile(new File(["short"], "a.pdf", { type: "application/pdf" })),
      await window.readMediaFile(new File([new Uint8Array(size)], "b.pdf", { type: "application/pdf" })),
    ];
  });
  assert.equal(items[0].dataUrl, "data:application/pdf;base64,c2hvcnQ=");
  // Two megabytes are too much for the records, so the file is refused and its user told once. The
  // short one before it went inline without a word.
  assert.equal(items[1], null);
  assert.equal(dialogs.length, 1);
});

test("old inline pictures move out of the records, which keep what was changed meanwhile", async () => {
  // The header is 22 characters long, so `length` is that of the whole data URL. This lets the
  // test stand exactly on the border: 4000 is moved, 3999 is not.
  const picture = (length: number) => `data:image/png;base64,${"A".repeat(length - 22)}`;
  const { page, stored } = await open("app", {
    store: {
      payments: [
        { id: "p1", proofImage: picture(4000) },
        { id: "p2", proofImage: picture(3999) },
        { id: "p3", proofImage: "media:media_x_1" },
      ],
      ledger: "{damaged",
      jobs: [{ id: "j1", media: [{ dataUrl: picture(9000) }] }],
    },
  });
  await load(page, "media-store");
  const moved = await page.evaluate(async () => {
    const { PelmaroMedia, AppDB } = window;
    // Deliberately not awaited: the records are changed below while the pictures are still on
    // their way into the store.
    const running = PelmaroMedia.migrateLocalStorageMedia();
    // The new first record shifts all positions, and p1 gets a note. Writing back the list as it
    // was read at the start, or by position, would lose one or the other.
    AppDB.setSync("payments", [
      { id: "p0" },
      { ...AppDB.list("payments")[0], note: "new" },
      ...AppDB.list("payments").slice(1),
    ]);
    return [await running, await PelmaroMedia.migrateLocalStorageMedia()];
  });
  // The second run finds nothing left to move, so it may be repeated at each start.
  assert.deepEqual(moved, [
    { moved: 1, failed: 0, keys: ["payments"] },
    { moved: 0, failed: 0, keys: [] },
  ]);
  const [added, first, short, named] = await stored("payments");
  assert.equal(added.id, "p0");
  assert.equal(first.note, "new");
  assert.match(first.proofImage, /^media:media_/);
  assert.equal(short.proofImage.length, 3999);
  assert.equal(named.proofImage, "media:media_x_1");
  // A text that can't be parsed is left exactly as it was, and doesn't stop the others from being
  // moved.
  assert.equal(await page.evaluate(() => localStorage.getItem("ledger")), "{damaged");
});

test("a body is found by every form of its name, and old ones in the place they lie in", async () => {
  const { page } = await open("app");
  await load(page, "media-store");
  const found = await page.evaluate(async () => {
    const { PelmaroMedia: media } = window;
    const database = await media.open();
    const old = database.transaction("files", "readwrite");
    // A bare blob under its own key, written past `put`, as older bodies lie there.
    old.objectStore("files").put(new Blob(["old"], { type: "text/plain" }), "m_1");
    await new Promise((resolve) => (old.oncomplete = resolve));
    // Only the first comma ends the header. The body is percent-decoded, so `a%2Cb,c` has to
    // become `a,b,c`.
    const { id } = await media.putDataUrl("data:text/plain;charset=utf8,a%2Cb,c", { name: "n", mime: "" });
    const text = async (value: unknown) => {
      const address = await media.resolveSrc(value);
      return address && (await (await fetch(address)).text());
    };
    const results = [
      await text(id),
      await text({ mediaId: id }),
      await text("m_1"),
      await media.resolveSrc("media:"),
      await media.resolveSrc("https://example.org/a.png"),
      (await media.get(id)).mime,
      (await media.list()).map((record: object) => "blob" in record),
    ];
    // The earlier results are gathered before the removal. Afterwards the same id must resolve to
    // `null`, although an address had been handed out for it.
    return [...results, await media.remove(id), await text(id)];
  });
  assert.deepEqual(found, [
    "a,b,c",
    "a,b,c",
    "old",
    null,
    "https://example.org/a.png",
    "",
    [false],
    true,
    null,
  ]);
});

test("a HEIC photo is converted by the application's own decoder", async () => {
  const { page } = await open("app");
  await load(page, "image-crop");
  const base64 = readFileSync(new URL("photo.heic", import.meta.url)).toString("base64");
  const [seen, kind] = await page.evaluate(async (data) => {
    // The type is empty and the extension in capitals, as the file may come from a phone.
    const photo = await window.fileOf(`data:;base64,${data}`, "IMG_1.HEIC", "");
    const jpeg = await window.ImageCrop.normalizeSource(photo, 32);
    return [
      await window.seen(URL.createObjectURL(jpeg), [0.2, 0.5], [0.8, 0.5]),
      (await window.readMediaFile(photo)).kind,
    ];
  }, base64);
  // The limit of 32 holds for the longer side, and the two colours show that real pixels were
  // decoded.
  assert.deepEqual(seen, { size: [32, 20], colours: ["red", "blue"] });
  assert.equal(kind, "image");
});

test("a long video comes back smaller, with its picture", async () => {
  const { page } = await open("app");
  await load(page, "video");
  const result = await page.evaluate(async () => {
    const canvas = document.createElement("canvas");
    canvas.width = 320;
    canvas.height = 180;
    const drawing = canvas.getContext("2d")!;
    const recorder = new MediaRecorder(canvas.captureStream(24), { mimeType: "video/webm" });
    const slices: Blob[] = [];
    recorder.ondataavailable = ({ data }) => slices.push(data);
    recorder.start(100);
    // The colour changes every 50 ms because a canvas stream delivers a frame only when something
    // is drawn; a still canvas would give the recorder next to nothing.
    for (let i = 0; i < 20; i++) {
      drawing.fillStyle = i % 2 ? "#f00" : "#e00";
      drawing.fillRect(0, 0, 320, 180);
      await new Promise((wait) => setTimeout(wait, 50));
    }
    // The handler is set before `stop()`. The recorder delivers its last slice before it reports
    // the stop, so `slices` is complete after the wait.
    const stopped = new Promise((resolve) => (recorder.onstop = resolve));
    recorder.stop();
    await stopped;
    // a long tail that no player reads stands for a long recording
    const file = new File([...slices, new Uint8Array(9 * 1024 * 1024)], "a.webm", { type: "video/webm" });
    const [address, bytes]: [string, number] = await new Promise((resolve) =>
      window.compressVideoFile(file, (...answer: [string, number]) => resolve(answer)),
    );
    const video = document.createElement("video");
    video.src = address;
    await new Promise((resolve, reject) => Object.assign(video, { onloadeddata: resolve, onerror: reject }));
    // More than 500 bytes rules out an empty container. Loading the result into a video element
    // proves that it can be played and still has its picture size.
    return { smaller: bytes > 500 && bytes < file.size / 2, size: [video.videoWidth, video.videoHeight] };
  });
  assert.deepEqual(result, { smaller: true, size: [320, 180] });
});
