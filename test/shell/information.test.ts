/*
 * Holds the contact and privacy pages to what they promise. The privacy page is checked twice: its
 * words against the keys of the backup slot, and its claim about signed-out phones against the
 * traffic that really leaves the browser.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { SLOT_KEYS } from "../../public/common/backup-keys.ts";
import { open, useBrowser } from "../browser.ts";

useBrowser();

test("the contact page goes back to where the user came from, or else home", async () => {
  const { page, context } = await open("about");
  await page.locator("#menuButton").click();
  await page.getByRole("link", { name: "تماس با ما" }).click();
  const phone = page.locator("[data-support=phone][href]");
  assert.match((await phone.getAttribute("href")) ?? "", /^tel:\d+$/);
  await page.getByText("بازگشت به صفحه قبل").click();
  await page.waitForURL(/about\.html$/);

  const address = page.url().replace("about", "contact");
  // The wait for the new tab starts before the tab is opened, or its event could be missed. That
  // tab has no earlier page behind it, so going back has to lead home.
  const opening = context.waitForEvent("page");
  await page.evaluate((url) => void window.open(url, "_blank", "noopener"), address);
  const first = await opening;
  await first.getByRole("button", { name: "بازگشت", exact: true }).click();
  await first.waitForURL(/app\.html$/);
});

/** What the privacy page calls each key of the backup slot; the self-test's lists are empty. */
const CALLED: Record<(typeof SLOT_KEYS)[number], string> = {
  customers: "مشتریها",
  jobs: "کارها",
  savedInvoices: "فاکتورها",
  payments: "پرداختها",
  ledger: "حساب مشتریها",
  workers: "نیروها",
  workerRecords: "روزهای کاری، دستمزد و پرداختهایشان",
  teamExchanged: "با کارگاه مشترک رد و بدل",
  attendance: "",
  expenses: "",
  myProfile: "پروفایل",
  portfolio: "نمونه کارها",
  userCategories: "لیست دستمزد شخصی",
  appChatThreads: "گفتگوها",
  appChatMessages: "گفتگوها",
  invoiceSettings: "تنظیمات فاکتور",
};

test("the privacy page names all that the account's server keeps by itself", async () => {
  const { page } = await open("privacy");
  const told = await page.locator("article ul").innerText();
  // Leaves the keys whose word the page lacks, so a failure names them. The type of `CALLED` asks
  // for an entry for each key of the slot, including one added later.
  assert.deepEqual(
    SLOT_KEYS.filter((key) => !told.includes(CALLED[key])),
    [],
  );
});

test("as the privacy page says, a phone that is not signed in sends nothing", async () => {
  const customers = [{ id: "c1", name: "رضا", phone: "0912" }];
  // Each entry is something that could tempt a page to send: records, a waiting post and a chat
  // address.
  const store = {
    customers,
    postsToSend: [{ id: "p" }],
    portfolio: [{ id: "p" }],
    chatWsUrl: "ws://localhost:1/",
  };
  const { page, errors } = await open("app", { store, bridge: false });
  const sent: string[] = [];
  // Listening on the page object lasts through all the navigations below. A GET outside /api/ or
  // for the feed is let through, but not with the customer's id or number in its query; a POST is
  // always noted.
  page.on("request", (request) => {
    const { pathname, search } = new URL(request.url());
    // what everybody may see
    const isAsked =
      request.method() === "GET" && (!/\/api\//.test(pathname) || /\/online\/feed$/.test(pathname));
    if (!isAsked || /c1|0912/.test(search)) sent.push(request.url());
  });
  // Sockets are not reported as requests and need a listener of their own.
  page.on("websocket", (socket) => void sent.push(socket.url()));
  for (const name of [
    "app",
    "chat",
    "portfolio",
    "friends",
    "profile",
    "item_view",
    "workshop",
    "test-ready",
  ]) {
    await page.goto(page.url().replace(/[\w-]+\.html.*/, `${name}.html`));
    // Real time for loading, then 21 seconds of the page's clock for its timers, then the event
    // that could wake a waiting send.
    await page.waitForTimeout(700);
    await page.clock.runFor(21_000);
    await page.evaluate(() => void dispatchEvent(new Event("online")));
  }
  assert.deepEqual([sent, errors], [[], []]);
});
