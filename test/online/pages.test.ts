/*
 * Drives the built admin pages in a real browser against a host that runs in this same process,
 * and checks what a phone shows and stores after backup, restore, sign-in and sign-out. One build
 * and one host serve the tests that need a server, so each of those signs in as a user of its own.
 * A test fills the phone's store through open, waits for a request, a note or a dialog, and then
 * reads the store back. Where a tap causes the event, the wait starts before the tap.
 */
import assert from "node:assert/strict";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { after, before, test } from "node:test";
import { type Host, startHost } from "../../host/server.ts";
import { build } from "../../scripts/build.ts";
import { MOST_KEPT } from "../../server/takes.ts";
import { open, useBrowser } from "../browser.ts";
import { tokenFor } from "./server.ts";

useBrowser();

let folder: string;
let host: Host;
// The build and the data share one temporary folder, so removing it clears up after the whole run.
// Port 0 lets the system pick a free port, which is why the tests read host.address.
before(async () => {
  folder = await mkdtemp(join(tmpdir(), "online-pages-"));
  const web = join(folder, "web");
  await build({ out: web, variant: "admin" });
  host = await startHost({ web, files: join(folder, "files"), data: folder, bridge: true, port: 0 });
});
after(async () => {
  await host.close();
  await rm(folder, { recursive: true, force: true });
});

const session = (sub: string) => ({ token: tokenFor({ sub, name: sub }), user: { id: sub } });

async function say(path: string, body: object): Promise<any> {
  const answer = await fetch(`${host.address}/api/v1/online/${path}`, {
    method: "POST",
    headers: {
      "Content-Type": "application/json",
      Authorization: `Bearer ${tokenFor({ sub: "u2", name: "سارا" })}`,
    },
    body: JSON.stringify(body),
  });
  return answer.json();
}

const pushed = (page: { waitForResponse(test: (answer: any) => boolean): Promise<unknown> }) =>
  page.waitForResponse((answer) => answer.url().endsWith("backup/push") && answer.ok());

test("what one phone sends stands on the home screen of the next, without a tap", async () => {
  const customers = [{ id: "c1", name: "رضا احمدی", phone: "0912" }];
  const jobs = [{ id: "j1", customerId: "c1", title: "تابلو برق", amount: 700_000, status: "todo" }];
  const workers = [{ id: "w1", name: "کریم", payType: "daily", wage: 500_000 }];
  const workerAttendance_w1 = [{ id: "d1", date: "2025-06-01", dayType: "full", hours: 8 }];
  const invoiceSettings = { bizName: "برق رضا" };
  const own = { customers, jobs, workers, workerAttendance_w1, invoiceSettings };
  const old = await open("app", {
    host: host.address,
    store: { pelmaro_session: session("u1"), ...own },
  });
  // The second phone may open once the records are on the server; earlier it could find nothing to
  // fetch.
  await pushed(old.page);

  // This store begins with the session alone, so the customer on the screen must have come from
  // the server.
  const next = await open("app", { host: host.address, store: { pelmaro_session: session("u1") } });
  await next.page.locator("#balances").getByText("رضا احمدی").waitFor();
  assert.deepEqual(await next.stored("customers"), customers);
  // once he reads what only the full backup brings
  const note = next.page.locator("#incompletePhone");
  await note.getByText("قراردادها و پرسش و پاسخ فقط با پشتیبان کامل").waitFor();
  await note.getByRole("button", { name: "بعدا" }).click();
  assert.equal(await next.page.evaluate(() => localStorage.getItem("pelmaro_phone_incomplete")), null);
  await next.page.goto(`${host.address}/workers.html`);
  // One full day at a daily wage of 500,000 makes 500,000 due. The dots in the pattern accept
  // whatever sign separates the thousands, and first() is needed because waitFor refuses a locator
  // that matches several elements.
  await next.page
    .getByText(/باید پرداخت شود.*۵۰۰.۰۰۰/)
    .first()
    .waitFor();
  assert.deepEqual(await next.stored("invoiceSettings"), invoiceSettings);
});

test("a restore asks what it is to do, except after the note on a new phone", async () => {
  const customers = [{ id: "c1", name: "رضا احمدی", phone: "0912" }];
  const jobs = [{ id: "j1", customerId: "c1", title: "تابلو برق", amount: 700_000, status: "todo" }];
  const own = { customers, jobs, contracts: [{ id: "k", title: "قرارداد" }], dashTheme: "ocean" };
  const old = await open("app", { host: host.address, store: { pelmaro_session: session("u6"), ...own } });
  await pushed(old.page);
  const file = await old.page.evaluate("(async () => JSON.stringify(await AppBackup.buildPayload()))()");
  await old.context.close();

  const { page, dialogs, stored } = await open("app", {
    host: host.address,
    store: { pelmaro_session: session("u6") },
  });
  // Pastes the backup, picks an answer if one is given, and returns the first line of the dialogs
  // shown. Without an answer nothing taps a choice, so if the page asked for one the reload would
  // not come and the test would fail; that is how the first call proves that nothing is asked.
  const restore = async (answer?: string) => {
    dialogs.length = 0;
    const reloaded = page.waitForEvent("load");
    await page.getByRole("button", { name: "چسباندن متن پشتیبان" }).click();
    await page.getByRole("textbox", { name: "متن پشتیبان" }).fill(String(file));
    await page.locator("#appBackupOverlay").getByText("بازیابی", { exact: true }).click();
    if (answer) await page.locator("#restoreChoice").getByText(answer).click();
    await reloaded;
    await page.locator("body:not([aria-busy])").waitFor();
    return dialogs.map((text) => text.split("\n")[0]);
  };
  await page.locator("#incompletePhone").getByText("بازیابی پشتیبان").click();
  assert.deepEqual(await restore(), ["بازیابی انجام شد."]);
  assert.deepEqual(await stored("contracts"), own.contracts);
  assert.equal(await page.evaluate(() => localStorage.getItem("dashTheme")), own.dashTheme);

  await page.goto(`${host.address}/trash.html`);
  await page.evaluate("AppTrash.softDeleteCustomer(AppDB.list('customers')[0])");
  await page.evaluate("AppBackup.importPick()");
  // The file still holds c1, but the customer lies in the trash here, so bringing what is missing
  // must not revive it: no customers, one entry in the trash.
  assert.deepEqual(await restore("آنچه کم است را بیاور"), ["بازیابی انجام شد."]);
  assert.deepEqual([await stored("customers"), (await stored("appTrash")).length], [[], 1]);
  await page.evaluate("AppBackup.importPick()");
  // Going back to the backup's state asks a second time, hence index 1, and this time the deleted
  // customer returns to the home screen.
  assert.equal((await restore("به وضعیت این پشتیبان برگرد"))[1], "تأیید نهایی: دادههای فعلی پاک میشوند.");
  await page.goto(`${host.address}/app.html`);
  await page.locator("#balances").getByText("رضا احمدی").waitFor();
});

test("a sign-in that the server has ended is told, and signing in again costs no record", async () => {
  // The letter added to the token below makes the server refuse it, while the profile on the phone
  // still says signed in.
  const user = { id: "u4", phone: "09120004444" };
  const { page, errors, stored } = await open("app", {
    host: host.address,
    store: {
      pelmaro_session: { token: `${tokenFor({ sub: "u4" })}x`, user },
      myProfile: { loggedIn: true, online: true, userId: "u4" },
      customers: [{ id: "c1", name: "رضا", phone: "" }],
      contracts: [{ id: "ct1", title: "قرارداد" }],
    },
  });
  await page.locator("#signInEnded").getByText("پشتیبانگیری آنلاین ایستاده").waitFor();
  errors.length = 0; // the browser reports the refused request

  // what no server holds is named before he leaves
  await page.click("#menuButton");
  await page.getByText("خروج از حساب کاربری").click();
  const question = page.locator("#leaveAccount");
  await question.getByText("قراردادها").waitFor();
  await question.getByRole("button", { name: "انصراف" }).click();
  await page.locator("#sideMenu").getByText("ورود دوباره").click();
  await page.getByText("ورود قبلی تمام شده است").waitFor();
  assert.equal((await stored("customers")).length, 1);
});

test("a backup that the server has no room for is told once, and the phone keeps its records", async (t) => {
  const { backup } = MOST_KEPT;
  // The host runs in this process and shares this object, so the small limit reaches the server;
  // the old one is put back even when the test fails.
  t.after(() => Object.assign(MOST_KEPT, { backup }));
  Object.assign(MOST_KEPT, { backup: 100 });
  // Thirty times four digits is 120 characters, so the phone number alone goes over the limit of
  // 100.
  const customers = [{ id: "c1", name: "رضا احمدی", phone: "0912".repeat(30) }];
  const { page, errors, stored } = await open("app", {
    host: host.address,
    store: { pelmaro_session: session("u5"), customers },
  });
  await page.waitForResponse((answer) => answer.url().endsWith("backup/push") && answer.status() === 413);
  await page.waitForFunction(() => localStorage.getItem("pelmaro_backup_refused"));
  await page.reload();
  const note = page.locator("#backupRefused");
  await note.getByText("بزرگتر شده است").waitFor();
  await note.getByRole("button", { name: "بعدا" }).click();
  await page.reload();
  // An absence cannot be waited for, so the page gets a moment in which a second note would have
  // appeared.
  await page.waitForTimeout(1500);
  assert.equal(await note.count(), 0);
  assert.deepEqual(await stored("customers"), customers);
  errors.length = 0; // the browser reports the refused request
});

test("the activity screen is the administrator's", async () => {
  const { page } = await open("admin_activity");
  // count() does not wait, so the message has to be there first; otherwise a page not yet drawn
  // would pass.
  await page.getByText("این بخش فقط برای مدیر است.").waitFor();
  assert.equal(await page.getByRole("button", { name: "دریافت فایل کاربر" }).count(), 0);
});

test("signing out sends the last change first; without a network the user decides", async () => {
  const store = {
    pelmaro_session: session("u3"),
    myProfile: { loggedIn: true },
    customers: [{ id: "c1", name: "رضا", phone: "" }],
  };
  // Answers go to the dialogs in turn: yes to leaving and no to the warning, the same again, then
  // yes to a departure without a warning. That makes the five counted at the end.
  const { page, dialogs, errors, stored } = await open("about", {
    host: host.address,
    store,
    answers: [true, false, true, false, true],
  });
  await page.route(/backup\/pu/, (route) => route.abort());
  await page.click("#menuButton");
  const leave = page.getByText("خروج از حساب کاربری");
  const warned = page.waitForEvent("dialog", (dialog) => /به سرور نرسید/.test(dialog.message()));
  await leave.click();
  await warned;
  assert.equal((await stored("customers")).length, 1);
  errors.length = 0;

  await page.unroute(/backup\/pu/);
  const sent = pushed(page);
  // somebody else has left work here that only he can send
  const noteOther = (other?: object) =>
    page.evaluate((other) => {
      const state = JSON.parse(localStorage.getItem("pelmaro_online_exchange") ?? '{"users":{}}');
      // Called without an argument, this sets undefined, which JSON.stringify leaves out; the
      // second call thus removes the entry.
      state.users.other = other;
      localStorage.setItem("pelmaro_online_exchange", JSON.stringify({ user: "u3", ...state }));
    }, other);
  await noteOther({ at: null, officialAt: null, keys: {}, waits: true });
  const asked = page.waitForEvent("dialog", (dialog) => /به سرور نرسید/.test(dialog.message()));
  await leave.click();
  // Both must happen: his own change arrives, and he is still asked because of the other user's
  // waiting work.
  await Promise.all([sent, asked]);
  await noteOther();

  // an answer without content leaves the browser on the page, where the store can be looked at
  await page.route(/login\.html/, (route) => route.fulfill({ status: 204 }));
  const left = page.waitForRequest(/login\.html/);
  await leave.click();
  await left;
  assert.equal(await stored("customers"), null);
  assert.equal(dialogs.length, 5);
});

test("the administrator sees what users said online, applies a price and takes a comment off", async () => {
  await say("feed/quotes", { itemId: "id||i1", price: 1_250_000, note: "با مصالح" });
  // The tags are there to be seen: the list must show them as characters, for getByText below
  // looks for the text with its brackets.
  await say("feed/comments", { itemId: "id||i1", text: "<b>گران</b> است" });
  const boss = { token: tokenFor({ sub: "boss", role: "admin" }), user: { id: "boss", role: "admin" } };
  // The id i1 matches the item in the quote, and applying it must raise 900,000 to 1,250,000.
  const categories = [{ id: "f1", name: "کلید", items: [{ id: "i1", name: "نصب", price: 900_000 }] }];
  const { page, dialogs, stored } = await open("admin_activity", {
    host: host.address,
    store: { pelmaro_session: boss, categories },
    answers: [false, true],
  });
  const list = page.locator("#activityList");
  await list.getByText("<b>گران</b> است").waitFor();
  await page.getByRole("button", { name: "پیشنهاد قیمت", exact: true }).click();
  assert.equal(await list.locator("article").count(), 1);
  await list.getByText("اعمال قیمت").click();
  await page.locator("#activityStatus").getByText("اعمال شد").waitFor();
  assert.equal((await stored("categories"))[0].items[0].price, 1_250_000);
  assert.match(dialogs[0] ?? "", /^قیمت 1,250,000 روی «نصب» اعمال شد/);
  await page.getByRole("button", { name: "نظرات", exact: true }).click();
  await list.getByText("حذف از فید").click();
  await list.getByText("موردی نیست").waitFor();
});
