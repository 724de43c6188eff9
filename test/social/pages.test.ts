/*
 * These tests drive the real pages in a browser, with one `OpenPage` for each phone, against a
 * server that the phones share. Most begin with `person`, which makes an account through the login
 * form, and then let two people act in turn: what one does must show up on the other's page or in
 * his store. Waiting is done on visible text, on answers of the server or on a clock that the test
 * moves forward, so the order of waits and clicks matters. Where a test provokes failed requests,
 * it empties `errors` at the end, as the browser reports those too.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { OpenPage } from "../browser.ts";
import { open, until, useBrowser } from "../browser.ts";

useBrowser();

/**
 * It counts over the whole file, so that no two people get the same number.
 */
let phones = 0;

/** A phone whose user has just made an account. */
async function person(name: string, store = {}, bridge = true): Promise<OpenPage & { id: string }> {
  const opened = await open("login", { store, bridge });
  const { page } = opened;
  await page.getByRole("button", { name: "ثبتنام", exact: true }).click();
  await page.getByLabel("نام نمایشی").fill(name);
  // The number mixes Persian digits with Latin ones, as in ۰۹۱۲۰۰۰1001 for the first person, so
  // the form has to accept both.
  await page.getByLabel("شماره موبایل").fill(`۰۹۱۲۰۰۰${1000 + ++phones}`);
  await page.locator("#newPassword").fill("secret1");
  await page.locator("#repeat").fill("secret1");
  await page.getByRole("button", { name: "ساخت حساب" }).click();
  await page.waitForURL("**/profile.html");
  // Eight hexadecimal digits are waited for, because an id that the phone makes by itself has six.
  // Once they show, the server knows the account and others can find it.
  await page.waitForFunction(() =>
    /PM-[0-9A-F]{8}/.test(document.querySelector("#profileBox")!.textContent!),
  );
  const { publicId, displayName } = await opened.stored("myProfile");
  assert.equal(displayName, name);
  return Object.assign(opened, { id: publicId });
}

/**
 * The address is resolved against the page that is open now, so a page must have been loaded
 * before.
 */
const goTo = ({ page }: OpenPage, address: string) => page.goto(new URL(address, page.url()).href);

test("two people find each other by id and become friends, and a request taken back is gone on both sides", async () => {
  const reza = await person("رضا");
  const ali = await person("علی");
  // The click opens the list of received requests; it is repeated whenever Ali should see what has
  // changed on the server.
  const requests = () => ali.page.getByRole("button", { name: /دریافتی/ }).click();
  const add = async (typed: string) => {
    await reza.page.getByRole("button", { name: "افزودن", exact: true }).click();
    await reza.page.getByLabel("شناسه اختصاصی").fill(typed);
    await reza.page.getByRole("button", { name: "افزودن به دوستان" }).click();
    await reza.page.getByText("در انتظار تأیید").waitFor();
  };
  await goTo(reza, "friends.html");
  await goTo(ali, "friends.html");
  // The id is typed in small letters here and without its PM- further down; both have to find the
  // same person.
  await add(ali.id.toLowerCase());
  await requests();
  await ali.page.getByRole("button", { name: "تأیید" }).waitFor();
  // The wait is set up before the click, as the answer could otherwise come before anybody
  // listens. It is awaited before Ali looks again, since Reza's own list may be empty before the
  // server knows of it.
  const withdrawn = reza.page.waitForResponse(/friends\/reject/);
  await reza.page.getByRole("button", { name: "لغو" }).click();
  await reza.page.getByText("درخواست ارسالی بازی نیست").waitFor();
  await withdrawn;
  await requests();
  await ali.page.getByText("درخواست دریافتی نیست").waitFor();

  await add(ali.id.replace("PM-", ""));
  await requests();
  await ali.page.getByRole("button", { name: "تأیید" }).click();
  await ali.page.locator("#friendsView").getByText("رضا").waitFor();
  await goTo(reza, "chat.html");
  await reza.page.getByRole("button", { name: "دوستان", exact: true }).click();
  await reza.page.locator("#chatList").getByText("علی").waitFor();
  await goTo(reza, "friends.html");
  await reza.page.getByRole("button", { name: "لیست" }).click();
  await reza.page.locator("#friendsView .present").waitFor();
  assert.deepEqual((await reza.stored("appFriends"))[0].name, "علی");

  // blocked, he comes back with the server's list, and from there he can be let in again
  const ofAli = reza.page.locator("#friendsView .person");
  await ofAli.click({ button: "right" });
  await reza.page.getByRole("button", { name: "بلاک کردن" }).click();
  // He has to be gone from the page first, or the next look could find the entry from before the
  // blocking.
  await ofAli.waitFor({ state: "detached" });
  await reza.page.getByRole("button", { name: "لیست" }).click();
  // Being back in the list does not lift the block: opening the chat is still refused with a
  // message.
  await ofAli.getByRole("button", { name: "چت" }).click();
  assert.equal(reza.dialogs.at(-1), "این کاربر مسدود است");
  await ofAli.getByText("علی").click();
  await reza.page.getByRole("button", { name: "رفع مسدودی" }).click();
  await reza.page.getByRole("button", { name: "دوست هستید" }).waitFor();
});

test("a workshop's code brings its records to another phone, and leaving brings back that one's own", async () => {
  const boss = await person("رئیس", { customers: [{ id: "c1", name: "مشتری کارگاه", phone: "" }] });
  const worker = await person("کارگر", { customers: [{ id: "own", name: "مشتری خودم", phone: "" }] });
  await goTo(boss, "workshop.html");
  await boss.page.getByRole("button", { name: "ساخت کارگاه" }).click();
  await boss.page.getByRole("button", { name: "ارسال دادهٔ محلی" }).click();
  await boss.page.getByText("ارسال شد: 1 مورد").waitFor();
  const code = await boss.page.locator(".invite-code").textContent();

  await goTo(worker, "workshop.html");
  // The code is typed in small letters, which must do as well.
  await worker.page.getByLabel("پیوستن با کد دعوت").fill(code!.toLowerCase());
  await worker.page.getByRole("button", { name: "عضویت در کارگاه" }).click();
  await worker.page.getByText("کارگاه فعال", { exact: true }).waitFor();
  assert.equal((await worker.stored("customers"))[0].name, "مشتری کارگاه");
  // The user has to be told that the workshop's records stand where his own were.
  assert.match(worker.dialogs.at(-1)!, /جای دادهٔ خودت/);
  await worker.page.getByRole("button", { name: "بیرون آمدن از کارگاه" }).click();
  await worker.page.getByText("دادهٔ خودت برگشت").waitFor();
  assert.equal((await worker.stored("customers"))[0].name, "مشتری خودم");
  // whoever works in none, as after signing out, finds his way back without the code
  await worker.page.getByRole("button", { name: "کارگاه من" }).click();
  await worker.page.getByText("کارگاه فعال", { exact: true }).waitFor();
  assert.equal((await worker.stored("customers"))[0].name, "مشتری کارگاه");

  // both change the same customer, and one logs a worker's day: all of it stands on both phones
  const renew = async ({ page }: OpenPage) => {
    await page.getByRole("button", { name: "بروزرسانی الان" }).click();
    await page.getByText("داده از سرور گرفته شد").waitFor();
  };
  // The `void` keeps the result of the call in the page, so nothing has to be carried over to the
  // test.
  await boss.page.evaluate(
    () => void (globalThis as any).AppDB.change("customers", "c1", { address: "کرج" }),
  );
  // The notes go to the same customer whose address the boss changes. Neither phone has seen the
  // other's change yet, so the two have to be merged field by field.
  await worker.page.evaluate(() => {
    const { AppDB } = globalThis as any;
    AppDB.change("customers", "c1", { notes: "زنگ دوم" });
    AppDB.append("workers", { id: "w1", name: "کریم" });
    AppDB.put("workerAttendance_w1", [{ id: "a1", date: "2025-06-09", dayType: "full" }]);
  });
  // The boss comes twice: his first round sends the address, the worker's round sends the notes
  // and fetches the address, and only then is there something new for the boss to fetch.
  for (const one of [boss, worker, boss]) await renew(one);
  for (const one of [boss, worker]) {
    const [{ address, notes }] = await one.stored("customers");
    assert.deepEqual([address, notes], ["کرج", "زنگ دوم"]);
    assert.equal((await one.stored("workerAttendance_w1"))[0].id, "a1");
  }

  // what he changed since then reaches the others when he signs out
  await goTo(worker, "friends.html");
  await worker.page.evaluate(() => {
    const { AppDB } = globalThis as any;
    AppDB.setSync("customers", [{ id: "c2", name: "مشتری تازه", phone: "" }, ...AppDB.list("customers")]);
  });
  await worker.page.getByLabel("منو").click();
  await worker.page.getByText("خروج از حساب کاربری").click();
  // The login page shows that the signing out is finished; the boss asks for the records only
  // after that.
  await worker.page.waitForURL(/login/);
  await boss.page.getByRole("button", { name: "بروزرسانی الان" }).click();
  await boss.page.getByText("داده از سرور گرفته شد").waitFor();
  assert.equal((await boss.stored("customers")).length, 2);

  // without a network the card tells of the workshop as it was
  await boss.context.route("**/api/**", (route) => route.abort());
  await boss.page.reload();
  await boss.page.getByText("سرور پاسخ نداد").waitFor();
  assert.equal(await boss.page.locator(".invite-code").textContent(), code);
  boss.errors.length = 0; // the browser reports the requests that failed
});

test("a member joins, works, loses his phone, and leaves: his own books stay his", async () => {
  const boss = await person("رئیس", { customers: [{ id: "c1", name: "مشتری کارگاه", phone: "" }] });
  await goTo(boss, "workshop.html");
  await boss.page.getByRole("button", { name: "ساخت کارگاه" }).click();
  await boss.page.getByRole("button", { name: "ارسال دادهٔ محلی" }).click();
  await boss.page.getByText("ارسال شد: 1 مورد").waitFor();
  const code = (await boss.page.locator(".invite-code").textContent())!;

  const own = [{ id: "own", name: "مشتری خودم", phone: "" }];
  const first = await person("کارگر", { customers: own });
  // The session is taken along now, because the second phone signs in with it after the first one
  // is gone.
  const session = await first.stored("pelmaro_session");
  const names = async (on: OpenPage) => (await on.stored("customers")).map(({ name }: any) => name);
  const join = async (on: OpenPage) => {
    await on.page.getByLabel("پیوستن با کد دعوت").fill(code);
    await on.page.getByRole("button", { name: "عضویت در کارگاه" }).click();
  };
  await goTo(first, "workshop.html");
  await join(first);
  await first.page.getByText("کارگاه فعال", { exact: true }).waitFor();
  // A member has books of his own on the phone, so he is not offered the button that sends local
  // records to the workshop.
  assert.equal(await first.page.getByRole("button", { name: "ارسال دادهٔ محلی" }).count(), 0);

  // he works there, and neither opens the workshop's page again
  await goTo(boss, "app.html");
  await goTo(first, "app.html");
  await first.page.evaluate(() => {
    const { AppDB } = globalThis as any;
    AppDB.append("customers", { id: "c2", name: "مشتری تازه", phone: "" });
  });
  // The answer is listened for before the clock moves, since the sending starts while it runs.
  const sent = first.page.waitForResponse(
    (answer) => answer.url().endsWith("sync/operations") && answer.ok(),
  );
  // The page's clock is moved by 21 seconds, enough for the regular exchange to fall due without
  // the test waiting that long.
  await first.page.clock.runFor(21_000);
  await sent;
  // The boss's page fetches at its own pace, so its clock is moved on again until the new customer
  // has arrived.
  await until(async () => {
    await boss.page.clock.runFor(21_000);
    return (await names(boss)).includes("مشتری تازه");
  });
  // Closing the context throws away the phone with its store, including the copy of his own books
  // that was put aside there.
  await first.context.close();

  // The new phone gets nothing but the session. What appears in it comes from the member's backup,
  // and it has to be his own customer, though he was last at work in the workshop.
  const second = await open("app", { store: { pelmaro_session: session } });
  await until(async () => (await second.stored("customers"))?.length);
  assert.deepEqual(await names(second), ["مشتری خودم"]);
  await goTo(second, "workshop.html");
  // The server still knows him as a member, so he gets in without the code.
  await second.page.getByRole("button", { name: "کارگاه من", exact: true }).click();
  await second.page.getByText("کارگاه فعال", { exact: true }).waitFor();
  // The names are sorted because the order of the records does not matter here.
  assert.deepEqual((await names(second)).sort(), ["مشتری تازه", "مشتری کارگاه"]);
  await second.page.getByRole("button", { name: "بیرون آمدن از کارگاه" }).click();
  await second.page.getByText("دادهٔ خودت برگشت").waitFor();
  assert.deepEqual(await names(second), ["مشتری خودم"]);
});

test("a member whom the workshop no longer knows is told at home, and gets his own books back", async () => {
  // where requests are intercepted, a page that leaves while it waits for the desk's bridge hangs for good
  const phone = (name: string, id: string, customer: string) =>
    person(name, { customers: [{ id, name: customer, phone: "" }] }, false);
  const boss = await phone("رئیس", "c1", "مشتری کارگاه");
  await goTo(boss, "workshop.html");
  await boss.page.getByRole("button", { name: "ساخت کارگاه" }).click();
  await boss.page.getByRole("button", { name: "ارسال دادهٔ محلی" }).click();
  await boss.page.getByText("ارسال شد: 1 مورد").waitFor();
  const member = await phone("کارگر", "own", "مشتری خودم");
  const { page, context, errors, stored } = member;
  await goTo(member, "workshop.html");
  await page.getByLabel("پیوستن با کد دعوت").fill((await boss.page.locator(".invite-code").textContent())!);
  await page.getByRole("button", { name: "عضویت در کارگاه" }).click();
  await page.getByText("کارگاه فعال", { exact: true }).waitFor();

  // The server is made to say the same in two ways: calls about the workshop end in 404, and the
  // list of his workshops is empty.
  const gone = { status: 404, json: { message: "این کارگاه پیدا نشد" } };
  await context.route("**/team/**", (route) => route.fulfill(gone));
  await context.route("**/teams/mine", (route) => route.fulfill({ json: { items: [] } }));
  await goTo(member, "app.html");
  // The change is made after the workshop has gone, so it can no longer be sent. It has to survive
  // on the phone alone.
  await page.evaluate(() => {
    (globalThis as any).AppDB.append("customers", { id: "c2", name: "مشتری تازه", phone: "" });
  });
  // The home page only leads to the place where he can act; the button of the same name that is
  // clicked next does the bringing back.
  await page.locator("#shutOut").getByRole("button", { name: "بازگشت به دادهٔ خودم" }).click();
  await page.getByText("دیگر عضو این کارگاه نیستی").waitFor();
  await page.getByRole("button", { name: "بازگشت به دادهٔ خودم" }).click();
  await page.getByText("همینجا کنار گذاشته شد").waitFor();
  assert.deepEqual((await stored("customers"))[0].name, "مشتری خودم");
  // what he did there last is not lost either
  await page.getByRole("button", { name: "بازگرداندن دادهٔ کارگاه" }).click();
  await page.getByText("دادهٔ پیشین برگشت").waitFor();
  // The new customer stands second, behind the one that came from the workshop, so both were put
  // aside on leaving.
  assert.equal((await stored("customers"))[1].name, "مشتری تازه");
  errors.length = 0; // the browser reports the refused requests
});

test("what the server refuses is said, and what was typed stays", async () => {
  const { page, errors } = await open("login");
  await page.getByRole("button", { name: "رمز عبور", exact: true }).click();
  await page.getByLabel("موبایل یا ایمیل").fill("09129999999");
  await page.locator("#password").fill("wrong");
  await page.getByRole("button", { name: "ورود", exact: true }).click();
  // Only the beginning of the message is looked for, as the reason after it comes from elsewhere.
  await page.getByText("ورود ناموفق: ").waitFor();
  assert.equal(await page.getByLabel("موبایل یا ایمیل").inputValue(), "09129999999");
  errors.length = 0; // the browser reports the refused request
});

test("the profile's photo keeps what the guide shows, and becomes the user's own as a worker", async () => {
  // The worker marked `isSelf` stands for the user himself, and his photo has to follow the
  // profile's.
  const opened = await open("profile", { store: { workers: [{ id: "wk_self", name: "من", isSelf: true }] } });
  const { page } = opened;
  // red left of the middle, blue right of it
  const halves = `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="800"><path fill="#f00" d="M0 0h400v800H0z"/><path fill="#00f" d="M400 0h400v800H400z"/></svg>`;
  await page
    .locator("input[type=file]")
    .setInputFiles({ name: "a.svg", mimeType: "image/svg+xml", buffer: Buffer.from(halves) });
  await page.locator(".round-guide").waitFor();
  await page.getByRole("button", { name: "ادامه" }).click();
  await page.locator(".hero img").waitFor();
  const { avatar } = await opened.stored("myProfile");
  // Both places must hold the very same picture, not two that were made separately.
  assert.equal((await opened.stored("workers"))[0].photo, avatar);
  const colours = await page.evaluate(async (address) => {
    const picture = new Image();
    picture.src = address;
    // Drawing before the picture is decoded would leave the canvas empty, and all points would
    // read as black.
    await picture.decode();
    const canvas = document.createElement("canvas");
    canvas.width = canvas.height = picture.width;
    const drawing = canvas.getContext("2d")!;
    drawing.drawImage(picture, 0, 0);
    // The points at 0.25 and 0.75 lie at half height, one in either half. The one at 0.01 is as
    // near to the top as to the left, so it lies in the corner, outside the circle that the guide
    // shows.
    return [0.25, 0.75, 0.01].map((x) => {
      const [red, , blue] = drawing.getImageData(
        x * picture.width,
        (x < 0.1 ? x : 0.5) * picture.width,
        1,
        1,
      ).data;
      // A threshold takes the place of exact values, since shrinking and compressing alter colours
      // a little. A transparent point reads as zero in all channels and so counts as black too.
      // The corner was red in the source, so black there proves that it was cut away.
      return red! > 127 ? "red" : blue! > 127 ? "blue" : "black";
    });
  }, avatar);
  assert.deepEqual(colours, ["red", "blue", "black"]);
});

test("a liked and commented post keeps both, and a carousel tells where it stands", async () => {
  const picture = "data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==";
  const post = {
    id: "p1",
    authorId: "u7",
    authorName: "علی",
    visibility: "public",
    media: [{ data: picture }, { data: picture }, { data: picture }],
  };
  // The post belongs to u7, whose profile is opened, so the like and the comment come from
  // somebody else.
  const { page, stored } = await open("user_profile", { query: "id=u7", store: { portfolio: [post] } });
  await page.getByRole("button", { name: "نمایش پست" }).click();
  await page.getByRole("button", { name: "پسندیدن" }).click();
  await page.getByPlaceholder("نظر...").fill("عالی");
  await page.getByRole("button", { name: "ارسال" }).click();
  await page.getByText("مشاهده همه 1 نظر").waitFor();
  // Two widths to the side is the third slide, so the counter has to say 3/3.
  await page.locator(".slides").evaluate((slides) => slides.scrollTo({ left: 2 * slides.clientWidth }));
  await page.getByText("3/3").waitFor();
  // The store is read only after the counter has moved, so this also shows that turning the slides
  // loses neither the like nor the comment.
  const [{ likes, comments }] = await stored("portfolio");
  assert.deepEqual([likes.length, comments[0].text], [1, "عالی"]);

  // The post has to be closed first, since the menu with the blocking belongs to the profile
  // behind it.
  await page.getByRole("button", { name: "بستن" }).click();
  await page.getByTitle("بیشتر").click();
  await page.getByRole("button", { name: "🚫 مسدود کردن" }).click();
  await page.getByRole("button", { name: "رفع مسدودی" }).waitFor();
});

test("a long Persian name at the top of a page is cut at its end", async () => {
  const name = "شرکت بازرگانی برق و صنعت پارسیان نوین خاورمیانه و همکاران";
  const workers = [{ id: "w1", name }];
  // The first two pages take the name from the address, the third finds it in the store by the
  // worker's id.
  for (const [address, query, title] of [
    ["user_profile", `id=PM-AB12CD34&name=${name}`, "#topBar h1"],
    ["chat", `peer=PM-AB12CD34&name=${name}`, "#chatRoom header b"],
    ["worker_view", "id=w1", "#topBar h1"],
  ] as const) {
    const { page } = await open(address, { query, store: { workers } });
    const heading = page.locator(title, { hasText: name });
    await heading.waitFor();
    // Persian runs from right to left, so a name that is cut at its end still shows its first word
    // at the right edge. If it were cut at its beginning, that word would lie beyond the heading's
    // right side.
    const isCutBefore = await heading.evaluate((element, first) => {
      const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
      // The heading may hold other texts before the name, so the walk goes on to the text node
      // that contains the first word.
      while (!texts.nextNode()?.textContent?.includes(first));
      const range = document.createRange();
      const at = texts.currentNode.textContent!.indexOf(first);
      range.setStart(texts.currentNode, at);
      range.setEnd(texts.currentNode, at + first.length);
      // One pixel is allowed for rounding.
      return range.getBoundingClientRect().right > element.getBoundingClientRect().right + 1;
    }, "شرکت");
    assert.equal(isCutBefore, false, address);
  }
});
