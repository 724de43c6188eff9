/*
 * Drives the settings page in a browser, and in most tests a category is chosen in the address.
 * The tests fill in a form, save it, and compare what is stored or what the page answers. Each
 * test opens a page of its own with its own store, so none relies on what another has saved.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { open, until, useBrowser } from "../browser.ts";

useBrowser();

test("the settings open at the asked category, one at a time, and keep what is typed in Persian", async () => {
  const { page, stored } = await open("settings", { query: "a#workers" });
  const opened = () => page.locator(".settings-cat.open").evaluateAll((all) => all.map(({ id }) => id));
  assert.deepEqual(await opened(), ["cat-workers"]);
  await page.selectOption("#otMode", "hourly");
  // Typed with Persian digits and a Persian decimal sign, it must be stored as the number 7.5; the
  // rate gets its commas while it is being typed.
  await page.fill("#standardDayHours", "۷٫۵");
  await page.locator("#otHourlyRate").pressSequentially("۱۵۰۰۰۰");
  assert.equal(await page.inputValue("#otHourlyRate"), "150,000");
  await page.getByText("ذخیره تنظیمات نیروها").click();
  await page.getByText("ذخیره شد.").waitFor();
  assert.deepEqual(await stored("workSettings"), {
    standardDayHours: 7.5,
    otMode: "hourly",
    otHourlyRate: 150_000,
  });
  await page.click("#cat-home .settings-head");
  assert.deepEqual(await opened(), ["cat-home"]);
});

test("another working day leaves settled days settled, if the user says so", async () => {
  const day = { dayType: "full", mode: "day", hours: 8 };
  const { page, stored } = await open("settings", {
    query: "a#workers",
    store: {
      workers: [{ id: "w1", name: "علی", payType: "daily", wage: 700_000 }],
      workerAttendance_w1: [{ ...day, id: "a_1", date: "2025-06-09" }],
      workerPayments_w1: [{ id: "p", amount: 700_000, date: "2025-06-09" }],
    },
  });
  // The wage of 700,000 was paid for a day of 8 hours. With a day of 7 hours an hour is worth
  // 100,000, so the same 8 hours come to 800,000 and the settled worker would be owed 100,000,
  // which is the sum the question names.
  const save = async (hours: string) => {
    await page.fill("#standardDayHours", hours);
    await page.getByText("ذخیره تنظیمات نیروها").click();
  };
  const asked = page.locator("#paidFrom");
  await save("۷");
  await asked.getByText("جمع مانده حقوق نیروها: ۱۰۰٬۰۰۰ تومان").waitFor();
  await asked.getByText("انصراف").click();
  // Cancelling stores nothing, but the field keeps the 7, so the next save asks again without
  // filling it in.
  assert.equal(await stored("workSettings"), null);
  await page.getByText("ذخیره تنظیمات نیروها").click();
  await asked.getByText("از این به بعد").click();
  await page.getByText("ذخیره شد.").waitFor();
  const [worker] = await stored("workers");
  assert.equal(worker.workSettings.standardDayHours, 7);
  // Days before 2025-06-10 go on being counted with 8 hours, which covers the paid day of
  // 2025-06-09.
  assert.deepEqual(
    worker.earlierPay.map(({ before, workSettings }: any) => [before, workSettings.standardDayHours]),
    [["2025-06-10", 8]],
  );
});

test("a tapped category stays in sight, and so does what its buttons answer", async () => {
  const { page, context } = await open("settings");
  // Looks at what lies topmost in the middle of the element. It fails when the element is scrolled
  // out of the window and also when a bar covers it, which a plain visibility check would miss.
  const isSeen = (selector: string) =>
    page.waitForFunction((selector) => {
      const { x, y, width, height } = document.querySelector(selector)!.getBoundingClientRect();
      return document.elementFromPoint(x + width / 2, y + height / 2)?.closest(selector);
    }, selector);
  await page.click("#cat-maintenance .settings-head");
  await isSeen("#cat-maintenance .settings-head");
  // Without a network the cache is not cleared, and the message saying so must be in sight too.
  await context.setOffline(true);
  await page.getByText("فقط پاکسازی کش").click();
  await page.getByText("کش پاک نشد").waitFor();
  await isSeen("#cacheMsg");

  await page.click("#cat-home .settings-head");
  await isSeen("#cat-home .settings-head");
  await page.fill("#tbCustomLabel", "بازیها");
  await page.getByText("افزودن میانبر").click();
  await page.getByText("میانبر اضافه شد").waitFor();
  await isSeen("#tbMsg");
});

test("the server's address is the one in force, and the test says what answers there", async () => {
  const { page } = await open("settings", { query: "a#online" });
  const status = page.locator("#apiStatusMsg");
  const inForce = await page.inputValue("#apiBaseUrl");
  await page.fill("#apiBaseUrl", "http://localhost:1/");
  await page.getByText("ذخیره آدرس").click();
  // The refused address is also taken out of the field, which shows the one in force again.
  assert.match(await status.innerText(), /قابل استفاده نیست/);
  assert.equal(await page.inputValue("#apiBaseUrl"), inForce);

  for (const [answer, said] of [
    [{ status: 200, json: { ok: true, service: "api", version: 2 } }, "✓ وصل شد — api v2"],
    [{ status: 200, json: { ok: false } }, "پاسخ نامعتبر (HTTP 200)"],
    [{ status: 200, body: "<p>" }, /^خطا در اتصال: /],
  ] as const) {
    // A route added later goes before the earlier ones, so each round gets its own answer. The
    // header is needed because the page asks another origin.
    await page.route("https://api.example.com/v2/health", (route) =>
      route.fulfill({ ...answer, headers: { "access-control-allow-origin": "*" } }),
    );
    // Typed without a scheme and with closing slashes, the two parts must still come to the
    // address that is routed above.
    await page.fill("#apiBaseUrl", "api.example.com/");
    await page.fill("#apiPrefix", "v2/");
    await page.getByText("تست اتصال").click();
    // Read as a pattern, the brackets in "(HTTP 200)" would be a group and not match themselves,
    // so a text is also compared as it stands.
    await until(
      async () => new RegExp(said).test(await status.innerText()) || said === (await status.innerText()),
    );
  }
  await page.getByText("قطع اتصال").click();
  assert.equal(await page.inputValue("#apiBaseUrl"), inForce);
  assert.equal(await page.inputValue("#apiPrefix"), "/api/v1");
});
