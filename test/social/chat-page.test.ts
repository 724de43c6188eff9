/*
 * Tests the chat page in a browser against a real relay and a small server that stands for the
 * social one. A page made by chat belongs to one person, and two such pages talk through the
 * relay. A test sets inbox to let a message arrive from the social server and reads asked to see
 * which routes were called. Both are shared by the whole file, so a test that fills inbox empties
 * it again.
 */
import assert from "node:assert/strict";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, before, test } from "node:test";
import type { Page } from "playwright-core";
import { type Relay, startRelay } from "../../server/relay/relay.ts";
import { NOW, type OpenChoice, open, until, useBrowser } from "../browser.ts";
import { load } from "../media/modules.ts";
import { KEY, tokenOf } from "./relay-people.ts";

useBrowser();
const folder = mkdtempSync(join(tmpdir(), "chat-page-"));
let relay: Relay;
/** Stands for the social server. */
const social = createServer((request, response) => {
  response.writeHead(200, {
    "Access-Control-Allow-Origin": "*",
    "Access-Control-Allow-Headers": "*",
    "Content-Type": "application/json",
  });
  asked.push(request.url ?? "");
  // Whatever is asked, the answer is the same, with the inbox as it stands at that moment.
  response.end(JSON.stringify({ ok: true, publicId: "PM-12345678", messages: inbox }));
});
let inbox: unknown[] = [];
const asked: string[] = [];

before(async () => {
  relay = await startRelay({
    port: 0,
    key: KEY,
    file: join(folder, "h.json"),
    maxMessage: 1e6,
    historyLength: 1000,
  });
  // The system picks the port, so it is known only after this; chat reads it when it is called.
  await new Promise<void>((done) => social.listen(0, "127.0.0.1", done));
});
after(async () => {
  await relay.close();
  social.closeAllConnections();
  social.close();
  rmSync(folder, { recursive: true });
});

const chat = (id: string, { store, ...choice }: OpenChoice = {}) =>
  open("chat", {
    ...choice,
    store: {
      myProfile: { userId: id, name: id },
      pelmaro_session: { token: tokenOf(id) },
      pelmaro_api_config: { baseUrl: `http://127.1:${(social.address() as AddressInfo).port}` },
      chatWsUrl: `ws://127.0.0.1:${relay.port}`,
      ...store,
    },
  });

async function send(page: Page, text: string): Promise<void> {
  await page.fill("#messageText", text);
  await page.keyboard.press("Enter");
}
const bubbles = (page: Page) =>
  page.locator(".bubble").evaluateAll((all) => all.map((one) => one.firstElementChild?.textContent?.trim()));
const seesText = (page: Page, text: string) => page.locator(".bubble", { hasText: text }).waitFor();

/** Opens the actions of a message, as a long press does. */
const hold = (page: Page, text: string) =>
  page.locator(".bubble", { hasText: text }).click({ button: "right" });

test("two people chat live; who was away has everything when he returns", async () => {
  const ali = await chat("ali", { query: "peer=sara&name=سارا", answers: [true] });
  const sara = await chat("sara");
  // Waits for the live connection, so that the two texts reach Sara as they are sent and her list
  // counts two unread.
  await ali.page.getByText("آنلاین · زنده").waitFor();
  await send(ali.page, "سلام سارا");
  await send(ali.page, "ساعت نه");
  const thread = sara.page.locator("#chatList button", { hasText: "ساعت نه" });
  await thread.locator(".badge", { hasText: "۲" }).waitFor();
  await thread.click();
  await send(sara.page, "باشه");
  await seesText(ali.page, "باشه");

  await hold(ali.page, "ساعت نه");
  await ali.page.getByText("✏️ ویرایش").click();
  await ali.page.locator("#messageEditor textarea").fill("ساعت ده");
  await ali.page.getByText("ذخیره", { exact: true }).click();
  await seesText(sara.page, "ساعت ده");
  await hold(sara.page, "ساعت ده");
  // On a message from someone else there is no way to edit it or to delete it for both.
  assert.deepEqual(await sara.page.locator("#messageActions .sheet-body button").allInnerTexts(), [
    "🗑️ حذف فقط برای من",
    "بستن",
  ]);
  await sara.page.locator("#messageActions").getByText("بستن").click();

  // away: half a sentence stays in the field
  await sara.page.fill("#messageText", "نیمه‌کاره");
  // Leaving the page ends her connection but keeps the tab's history, so goBack can bring her back
  // later.
  await sara.page.goto("about:blank");
  await ali.page.getByText("طرف مقابل آفلاین · پیام در صف محلی").waitFor();
  await send(ali.page, "وقتی نبودی");
  await hold(ali.page, "سلام سارا");
  await ali.page.getByText("🗑️ حذف برای هر دو طرف").click();
  assert.deepEqual(ali.dialogs, ["این پیام برای هر دو طرف حذف شود؟"]);
  await ali.page.getByText("این پیام حذف شد").waitFor();
  await sara.page.goBack();
  await sara.page.locator("#chatList button").click();
  await seesText(sara.page, "وقتی نبودی");
  await sara.page.getByText("این پیام حذف شد").waitFor();
  // Edits, the deletion and the text sent in her absence must leave both sides with the same
  // bubbles in the same order.
  assert.deepEqual(await bubbles(sara.page), await bubbles(ali.page));
  assert.equal(await sara.page.inputValue("#messageText"), "نیمه‌کاره");
  assert.ok(!asked.some((route) => route.includes("online/chat")), "no text goes into the public room");
});

/** Some seconds of silence. */
function sound(): string {
  // A header of 44 bytes and 80,000 samples. At 8,000 one-byte samples a second that is ten
  // seconds, and 128 is the middle, thus silence, of unsigned 8-bit sound.
  const wav = Buffer.alloc(44 + 80_000, 128);
  wav.write("RIFF", 0);
  // A RIFF size leaves out the first 8 bytes of the file, hence 36 and not 44.
  wav.writeUInt32LE(36 + 80_000, 4);
  wav.write("WAVEfmt ", 8);
  wav.writeUInt32LE(16, 16);
  wav.writeUInt16LE(1, 20);
  wav.writeUInt16LE(1, 22);
  wav.writeUInt32LE(8000, 24);
  wav.writeUInt32LE(8000, 28);
  wav.writeUInt16LE(1, 32);
  wav.writeUInt16LE(8, 34);
  wav.write("data", 36);
  wav.writeUInt32LE(80_000, 40);
  return `data:audio/wav;base64,${wav.toString("base64")}`;
}

test("reading back holds its place while messages arrive, and what plays plays on", async () => {
  const message = (n: number) => ({ id: `old${n}`, from: "mina", type: "text", text: `پیام ${n}`, at: NOW });
  const messages: object[] = Array.from({ length: 200 }, (_, n) => message(n));
  messages[150] = { ...message(150), type: "voice", fileData: sound() };
  const thread = { id: "hadi__mina", peerId: "mina", peerName: "مینا", lastMsg: "", lastAt: NOW, unread: 0 };
  const { page } = await chat("hadi", {
    store: { appChatThreads: [thread], appChatMessages: { hadi__mina: messages } },
    query: "peer=mina",
  });
  const area = page.locator("#roomMessages");
  const fromEnd = () => area.evaluate((one) => one.scrollHeight - one.scrollTop - one.clientHeight);
  // The room opens at its end; up to two pixels are allowed for rounding.
  assert.ok((await fromEnd()) < 2);
  const voice = page.locator("audio");
  await voice.scrollIntoViewIfNeeded();
  await voice.evaluate((one: HTMLAudioElement) => one.play());
  const top = await voice.evaluate((one) => one.getBoundingClientRect().top);
  // The sender is written in capitals, yet the message must land in the thread of "mina".
  inbox = [{ id: "dm_1", from: "MINA", text: "تازه رسید", at: NOW }];
  await page.locator(".bubble", { hasText: "تازه رسید" }).waitFor({ state: "attached" });
  // An unchanged place and a sound that is still playing show that the arrival neither scrolled
  // the list nor replaced the playing element.
  assert.equal(await voice.evaluate((one) => one.getBoundingClientRect().top), top);
  assert.equal(await voice.evaluate((one: HTMLAudioElement) => one.paused), false);
  // further up, the earlier ones join
  for (let n = 0; n < 4; n++) await area.evaluate((one) => one.scrollTo(0, 0));
  await page.getByText("پیام 0", { exact: true }).waitFor();
  inbox = [];
});

test("pictures shrink, positions and voice notes are sent, and a full phone says what it did not keep", async () => {
  const { page, context, dialogs, stored } = await chat("omid", { query: "peer=nima" });
  // The key of the thread holds both ids in alphabetical order, whoever opened it.
  const sent = async () => (await stored("appChatMessages"))?.nima__omid ?? [];
  await context.grantPermissions(["geolocation"]);
  await context.setGeolocation({ latitude: 35.7, longitude: 51.4 });
  await page.getByTitle("موقعیت").click();
  await page.getByText("35.70000, 51.40000").waitFor();

  await load(page);
  const address = await page.evaluate<string>("noise(1600, 1200)");
  const photo = Buffer.from(address.slice(address.indexOf(",") + 1), "base64");
  const pick = async (name: string, mimeType: string, buffer: Buffer) => {
    // The wait begins before the click, so the chooser cannot open unnoticed; it is awaited after
    // the click.
    const chooser = page.waitForEvent("filechooser");
    await page.getByTitle("فایل / عکس / ویدیو").click();
    await (await chooser).setFiles({ name, mimeType, buffer });
  };
  await pick("tablo.png", "image/png", photo);
  const picture = page.locator(".bubble img");
  await picture.waitFor();
  // 1600 by 1200 is brought down to 1280 by 960, which keeps the proportions.
  assert.deepEqual(
    await picture.evaluate((one: HTMLImageElement) =>
      one.decode().then(() => [one.naturalWidth, one.naturalHeight]),
    ),
    [1280, 960],
  );
  // The position was sent first, so the picture is second and the voice note later third. Its
  // record still gives the type and size of the picked file, not of the smaller image.
  const [, image] = await sent();
  assert.deepEqual([image.fileMime, image.fileSize], ["image/png", photo.length]);
  await picture.click();
  await page.locator("#pelmaroMediaViewer img").waitFor();
  await page.locator("#pelmaroMediaViewer").getByText("بستن").click();

  await page.evaluate("tuneMicrophone()");
  await page.getByTitle("پیام صوتی").click();
  await page.getByText("● در حال ضبط… 0:00").waitFor();
  await page.locator(".recording-bar").getByText("ارسال").click();
  await page.locator(".bubble audio").waitFor();
  // Sent while the counter still showed 0:00, the note is recorded as one second long.
  assert.equal((await sent())[2].duration, 1);

  const before = await sent();
  const told = page.waitForEvent("dialog");
  await pick("film.mp4", "video/mp4", Buffer.alloc(6_000_000));
  await told;
  assert.deepEqual(dialogs, ["ذخیره فایل ممکن نشد (حجم زیاد). فایل کوچکتری امتحان کنید."]);
  // The file that was refused must not leave an empty message behind.
  assert.equal((await sent()).length, before.length);
});

test("a blocked person's link opens nothing; the test contact greets and answers", async () => {
  const blocked = await open("chat", { query: "peer=x", store: { blockedUsers: ["x"] } });
  assert.deepEqual(blocked.dialogs, ["این کاربر مسدود است"]);
  assert.ok(await blocked.page.locator("#chatRoom").isHidden());
  const { page } = await open("chat");
  await page.click("#demoButton");
  await seesText(page, "سلام! من مخاطب آزمایشیام.");
  await send(page, "this");
  await seesText(page, "سلام، خوش اومدی 👋");
  await page.getByLabel("بازگشت").click();
  await page.locator("#chatList", { hasText: "همکار آزمایشی" }).waitFor();
});

test("what was written and asked without a network goes out from the home screen", async () => {
  const { page, context, errors } = await chat("ziba", { query: "peer=mina" });
  const mina = await chat("mina");
  await send(page, "متری ۵۰");
  await mina.page.locator("#chatList", { hasText: "متری ۵۰" }).waitFor();
  // The first text must be delivered before the network goes, so that just the edit is left
  // waiting.
  await page.getByTitle("هنوز ارسال نشده").waitFor({ state: "detached" });
  await context.setOffline(true);
  await hold(page, "متری ۵۰");
  await page.getByText("✏️ ویرایش").click();
  await page.locator("#messageEditor textarea").fill("متری ۸۰");
  await page.getByText("ذخیره", { exact: true }).click();
  await page.getByTitle("هنوز ارسال نشده").waitFor();
  const request = { type: "friend_request", request: { id: "fro_1", toId: "PM-MINA" } };
  // Puts a friend request straight into the stored queue, as if it had been asked for offline.
  await page.evaluate((queue) => localStorage.setItem("friendSyncQueue", queue), JSON.stringify([request]));
  // The chat page is left before the network returns, so the waiting edit has to go out from the
  // home screen.
  await page.goto("about:blank");
  await context.setOffline(false);
  asked.length = 0;
  await page.goto(mina.page.url().replace("chat", "app"));
  await mina.page.locator("#chatList", { hasText: "متری ۸۰" }).waitFor();
  await until(() => asked.some((route) => route.endsWith("friends/request")));
  errors.length = 0; // the browser reports the requests that found no server
});

test("without a relay, a text waits for the social server and is shown as waiting", async () => {
  const { page, errors } = await chat("yasin", { query: "peer=mina", store: { chatWsUrl: "" } });
  const waits = page.getByTitle("هنوز ارسال نشده");
  await page.route(/dm\/send/, (route) => route.abort());
  await send(page, "رسیدی؟");
  await waits.waitFor();
  await page.unroute(/dm\/send/);
  let sent = 0;
  // Counting starts after the failed attempt, so it covers the second sending alone.
  page.on("request", (request) => void (request.url().includes("dm/send") && sent++));
  // Two events in a row must not lead to two sendings of the same text.
  await page.evaluate(() => [1, 2].map(() => dispatchEvent(new Event("online"))));
  await waits.waitFor({ state: "detached" });
  assert.equal(sent, 1);
  errors.length = 0; // the browser reports the request that found no server
});

test("a text whose answer was lost, or that is still on its way, is not sent twice", async () => {
  const { page, errors } = await chat("yasin", { query: "peer=mina", store: { chatWsUrl: "" } });
  let sent = 0;
  page.on("request", (request) => void (request.url().includes("dm/send") && sent++));
  let answer = () => {};
  const held = new Promise<void>((resolve) => (answer = resolve));
  // Holds the request open until answer is called and then breaks it off, so the page cannot know
  // whether the text arrived.
  await page.route(/dm\/send/, async (route) => {
    await held;
    await route.abort();
  });
  const comesOnline = async () => {
    // The page looks into the inbox when it comes online. Waiting for that answer makes sure that
    // it has had its chance to send again.
    const looked = page.waitForResponse(/social\/dm\?/);
    await page.evaluate(() => dispatchEvent(new Event("online")));
    await looked;
  };
  await send(page, "رسیدی؟");
  await comesOnline();
  await comesOnline();
  // the server took it, and its answer never came
  inbox = [{ id: "dm_1", from: "PM-12345678", type: "text", text: "رسیدی؟", at: NOW }];
  answer();
  await comesOnline();
  await page.getByTitle("هنوز ارسال نشده").waitFor({ state: "detached" });
  assert.equal(sent, 1);
  inbox = [];
  errors.length = 0; // the browser reports the request that found no server
});
