/*
 * Drives the worker list and the worker profile in a real page and checks pay sums, attendance
 * records and the links between workers and jobs. A test seeds a store through `open`, clicks and
 * types as a user would, then reads the page text or the saved data through `stored`. The page's
 * today is 2025-06-10, which is day 20 of its month in the Persian calendar the day pickers use.
 * Steps within a test build on each other, and a wait for a balance or a closed form often comes
 * first so that the store is read after the save.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { AttendanceRecord, Job, Worker } from "../../public/common/records.ts";
import { open, useBrowser } from "../browser.ts";

useBrowser();

/**
 * Base worker for the tests: 1,000,000 for a full day, so half a day is worth 500,000. Tests
 * spread it and override the pay type or wage, and sums in the assertions follow from these
 * numbers.
 */
const ali = { id: "w1", name: "علی", role: "سیمکش", payType: "daily", wage: 1_000_000, sortOrder: 0 };
const job = { id: "j1", title: "سیم کشی", status: "inprogress", kind: "job", scheduledAt: "2025-06-10" };

test("a worker is added with Persian digits, found, put into another order and deleted", async () => {
  const { page, stored, dialogs } = await open("workers", { store: { workers: [ali] } });
  await page.locator("#newWorker").click();
  const form = page.locator("#workerForm");
  // Saving with no name raises the dialog checked at the end and leaves the form open, so the
  // fields below are filled in the same form.
  await form.getByText("ذخیره").click();
  await form.getByPlaceholder("نام و نام خانوادگی *").fill("حسین");
  await form.getByPlaceholder("09...").fill("۰۹۱۲ ۱۱۱-۲۲");
  await form.getByLabel("نوع حقوق").selectOption("hourly");
  // Typed key by key, so the field handles the Persian digits while the number grows instead of
  // receiving it in one piece.
  await form.getByPlaceholder("مبلغ حقوق (تومان)").pressSequentially("۱۵۰۰۰۰");
  await form.getByText("ذخیره").click();
  // Index 1 is the place after the seeded worker, so this also shows that the refused save added
  // nobody. The phone is stored in Latin digits without its space and dash, and the new sort order
  // 1 follows the seeded 0.
  const added = (await stored<Worker[]>("workers"))[1]!;
  assert.deepEqual(
    [added.phone, added.payType, added.wage, added.sortOrder],
    ["091211122", "hourly", 150_000, 1],
  );

  // The search is typed in Persian digits while the stored phone has Latin ones, so both must be
  // brought to one form to match. The seeded worker has no phone and drops out, which leaves one
  // card.
  await page.locator("#workerSearch").fill("۰۹۱۲");
  assert.equal(await page.locator(".worker-card").count(), 1);
  await page.locator("#workerSearch").fill("");
  // Opens a card's context menu with a right click and picks an entry. The exact match keeps an
  // entry that merely contains the same words from being hit.
  const menu = (name: string, action: string) =>
    page
      .locator(".worker-card", { hasText: name })
      .click({ button: "right" })
      .then(() => page.locator("#contextMenu").getByText(action, { exact: true }).click());
  await menu("حسین", "جابجایی");
  // The last row's up button moves the second worker above the first. Cancelling must leave the
  // stored order as it was; the same move is then repeated and saved.
  await page.getByTitle("بالا").last().click();
  await page.getByText("کنسل").click();
  // Reads the order from the store and not from the screen, so a move that is only displayed does
  // not count as saved.
  const names = async () => (await stored<Worker[]>("workers")).map(({ name }) => name);
  assert.deepEqual(await names(), ["علی", "حسین"]);
  await menu("حسین", "جابجایی");
  await page.getByTitle("بالا").last().click();
  await page.getByText("ذخیره").click();
  assert.deepEqual(await names(), ["حسین", "علی"]);

  await page.getByText("افزودن خودم").click();
  await page.getByText("پروفایل من (نیرو)").waitFor();
  await menu("حسین", "حذف");
  // The card has to be gone before the store is read. The user's own entry, added last, stands
  // first in the list.
  await page.locator(".worker-card", { hasText: "حسین" }).waitFor({ state: "detached" });
  assert.deepEqual(await names(), ["من (پلمارو)", "علی"]);
  assert.equal(dialogs[0], "نام الزامی است");
  assert.equal(dialogs.length, 3);
});

// Two full days at 1,000,000 against a payment of 2,000,000 start out settled. The wage is then
// changed twice, with a different answer each time about which days it covers.
test("a raise leaves settled days settled; a slip is put right for them too", async () => {
  const day = { dayType: "full", mode: "day", hours: 8 };
  const { page, stored } = await open("workers", {
    store: {
      workers: [ali],
      workerAttendance_w1: [
        { ...day, id: "a_2", date: "2025-06-09" },
        { ...day, id: "a_1", date: "2025-06-08" },
      ],
      workerPayments_w1: [{ id: "p", amount: 2_000_000, date: "2025-06-09" }],
    },
  });
  // Saving a changed wage brings up a question about the days it applies to, and `from` is the
  // text of the answer. The form closes only after that answer, so its disappearance marks the end
  // of the change.
  const setWage = async (wage: string, from: string) => {
    await page.locator(".worker-card").click({ button: "right" });
    await page.locator("#contextMenu").getByText("ویرایش").click();
    await page.locator("#workerForm").getByLabel("حقوق", { exact: true }).fill(wage);
    await page.locator("#workerForm").getByText("ذخیره").click();
    await page.locator("#paidFrom").getByText(from).click();
    await page.locator("#workerForm").waitFor({ state: "detached" });
  };
  const card = page.locator(".worker-card");
  await setWage("۱۲۰۰۰۰۰", "از این به بعد");
  await card.getByText("تسویه").waitFor();
  // The old wage is kept with an exclusive end date: days before 2025-06-10 still count 1,000,000,
  // so both worked days stay paid and only later ones earn 1,200,000.
  const [worker] = await stored<Worker[]>("workers");
  assert.deepEqual(worker?.earlierPay, [
    {
      before: "2025-06-10",
      payType: "daily",
      wage: 1_000_000,
      workSettings: { standardDayHours: 8, otMode: "daily", otHourlyRate: 0 },
    },
  ]);
  // Applied to the earlier days too, the wage gives 2 × 1,300,000 = 2,600,000, and less the
  // 2,000,000 paid that leaves 600,000.
  await setWage("۱۳۰۰۰۰۰", "برای همه روزهای قبل هم");
  await card.getByText("باید پرداخت شود ۶۰۰٬۰۰۰").waitFor();
});

// With a wage of 0 the worked day adds up to nothing owed, which could pass for settled. Both the
// list and the profile must say that the wage is not set instead.
test("who works for no wage yet is not settled, and a tap leads to the form", async () => {
  const day = { id: "a_1", date: "2025-06-09", dayType: "full", mode: "day", hours: 8 };
  const store = { workers: [{ ...ali, wage: 0 }], workerAttendance_w1: [day] };
  const list = await open("workers", { store });
  await list.page.locator(".worker-card").getByText("حقوق تعیین نشده").waitFor();
  await list.page.locator(".worker-card").getByText("تعیین حقوق", { exact: true }).click();
  await list.page.locator("#workerForm").waitFor();

  const { page } = await open("worker_view", { query: "id=w1", store });
  await page.locator(".balance").getByText("حقوق تعیین نشده").waitFor();
  await page.getByText("تعیین حقوق", { exact: true }).click();
  await page.locator("#workerForm").getByLabel("حقوق", { exact: true }).fill("۹۰۰۰۰۰");
  await page.locator("#workerForm").getByText("ذخیره").click();
  // One full day at the new wage is owed at once, and the prompt to set a wage disappears with it.
  await page.locator(".balance").getByText("۹۰۰٬۰۰۰").waitFor();
  assert.equal(await page.getByText("تعیین حقوق", { exact: true }).count(), 0);
});

test("a day is recorded with its job, changed and removed; the same day is not paid twice", async () => {
  const { page, stored, dialogs } = await open("worker_view", {
    query: "id=w1",
    store: { workers: [ali], jobs: [job] },
  });
  const form = page.locator("#attendanceForm");
  const balance = page.locator(".balance");
  await form.getByText("نصف روز (½)").click();
  await form.getByLabel("مرتبط با کار").selectOption("j1");
  await form.locator("#addAttendance").click();
  // Half of 1,000,000. Saving the attendance also writes a work day with this worker into the
  // chosen job, which is checked next.
  await page.getByText("مانده ۵۰۰٬۰۰۰ تومان").waitFor();
  // Reads the job anew at each call, and a job without a list of work days counts as having none.
  const workDays = async () => (await stored<Job[]>("jobs"))[0]?.workDays ?? [];
  assert.deepEqual(
    (await workDays()).map(({ date, workerIds }) => [date, workerIds]),
    [["2025-06-10", ["w1"]]],
  );

  await form.getByLabel("مرتبط با کار").selectOption("j1");
  await form.locator("#addAttendance").click();
  // The second entry falls on a date that already has one. Answering that it is the same
  // attendance turns the half day into a full one, so the balance is 1,000,000 and not 1,500,000.
  await page.locator("#sameHours").getByText("همان حضور است").click();
  await balance.getByText("۱٬۰۰۰٬۰۰۰").waitFor();
  const days = await stored<AttendanceRecord[]>("workerAttendance_w1");
  assert.deepEqual(
    days.map(({ dayType }) => dayType),
    ["full"],
  );

  // a typed amount stays while another tab is looked at
  await form.getByLabel("مبلغ اضافهکار این روز").fill("۵۰۰۰۰");
  await page.locator("[data-tab=ot]").click();
  await page.locator("[data-tab=attend]").click();
  // The field shows the amount in Latin digits with separators, whatever digits were typed.
  assert.equal(await form.getByLabel("مبلغ اضافهکار این روز").inputValue(), "50,000");

  await page.locator(".day-card").getByText("ویرایش").click();
  const edit = page.locator("#editAttendance");
  // The fixed amount takes the place of the day's wage, so the balance becomes 3,000,000 rather
  // than 4,000,000. The overtime typed in the other form was never saved and does not count.
  await edit.getByLabel("مبلغ ثابت برای این کار").check();
  await edit.getByPlaceholder("مبلغ ثابت کار").fill("۳۰۰۰۰۰۰");
  // Day 19 is 2025-06-09. The job's work day must move along with the attendance, leaving no entry
  // behind on the old date.
  await edit.getByLabel("روز", { exact: true }).selectOption("19");
  await edit.getByText("ذخیره").click();
  await balance.getByText("۳٬۰۰۰٬۰۰۰").waitFor();
  assert.deepEqual(
    (await workDays()).map(({ date }) => date),
    ["2025-06-09"],
  );

  await page.locator(".day-card").getByText("حذف").click();
  await balance.getByText("کارکردی روی این گوشی نیست").waitFor();
  assert.deepEqual(await workDays(), []);
  // Only the deletion asks through a browser dialog; the question about the same hours is an
  // element of the page and is not recorded here.
  assert.deepEqual(dialogs, ["این حضور حذف شود؟"]);
});

test("hours that a job's log holds are asked about on the profile; an evening is added", async () => {
  const hours = { dayType: "hours", mode: "time", from: "08:00", to: "17:00", hours: 9 };
  const logged = {
    ...hours,
    id: "a_wl_d_w1",
    date: "2025-06-10",
    jobId: "j1",
    jobIds: ["j1"],
    jobTitle: job.title,
  };
  // The job's log and the attendance describe the same nine hours and are tied together by
  // `attendanceId` and `workDayId`. At 100,000 an hour they are worth 900,000 once.
  const workDay = {
    id: "d",
    date: "2025-06-10",
    assignments: [{ ...hours, workerId: "w1", attendanceId: logged.id }],
  };
  const { page } = await open("worker_view", {
    query: "id=w1",
    store: {
      workers: [{ ...ali, payType: "hourly", wage: 100_000 }],
      jobs: [{ ...job, workDays: [workDay] }],
      workerAttendance_w1: [{ ...logged, fromJobWorklog: true, workDayId: "d" }],
    },
  });
  const [balance, asked] = [page.locator(".balance"), page.locator("#sameHours")];
  await page.locator("#addAttendance").click();
  await asked.getByText("08:00 تا 17:00 · سیم کشی").waitFor();
  // Neither cancelling nor confirming the same attendance may change the sum: the nine logged
  // hours stay at 900,000.
  await asked.getByText("انصراف").click();
  await balance.getByText("۹۰۰٬۰۰۰").waitFor();
  await page.locator("#addAttendance").click();
  await asked.getByText("همان حضور است").click();
  await balance.getByText("۹۰۰٬۰۰۰").waitFor();

  await page.getByText("ساعت شروع و پایان").click();
  // 18:00 to 22:00 does not overlap 08:00 to 17:00, so nothing is asked and four more hours make
  // 1,300,000.
  await page.getByLabel("از ساعت").fill("18:00");
  await page.getByLabel("تا ساعت").fill("22:00");
  await page.locator("#addAttendance").click();
  await balance.getByText("۱٬۳۰۰٬۰۰۰").waitFor();
  assert.equal(await asked.count(), 0);

  await page.locator("[data-tab=jobs]").click();
  await page.locator("#workerPanel .list-card").getByText("سیم کشی").waitFor();
});

test("half a day on another job, entered or edited on the profile, leaves the whole day whole", async () => {
  const whole = { id: "a_1", date: "2025-06-10", dayType: "full", mode: "day", hours: 8, amount: 1_200_000 };
  const half = { ...whole, id: "a_2", date: "2025-06-09", dayType: "half", hours: 4, amount: 500_000 };
  const { page, stored } = await open("worker_view", {
    query: "id=w1",
    store: {
      workers: [{ ...ali, payType: "custom" }],
      jobs: [job, { ...job, id: "j2" }],
      workerAttendance_w1: [whole, { ...half, jobMode: "single", jobId: "j2", jobIds: ["j2"] }],
    },
  });
  // Answers that the entry is the attendance already there. It is used for both ways into the
  // clash: a new entry, and an edit that moves a day.
  const same = () => page.locator("#sameHours").getByText("همان حضور است").click();
  const form = page.locator("#attendanceForm");
  await form.getByText("نصف روز (½)").click();
  await form.getByLabel("مرتبط با کار").selectOption("j1");
  await form.locator("#addAttendance").click();
  await same();
  // The last card is the older day, the half one on job j2. Moving it to day 20 puts it on the
  // date of the whole day.
  await page.locator(".day-card").last().getByText("ویرایش").click();
  await page.locator("#editAttendance").getByLabel("روز", { exact: true }).selectOption("20");
  await page.locator("#editAttendance").getByText("ذخیره").click();
  await same();
  // The half day's 500,000 is not added to the 1,200,000. One full record remains, and it collects
  // both jobs in the order they were joined to it.
  await page.locator(".balance").getByText("۱٬۲۰۰٬۰۰۰").waitFor();
  assert.deepEqual(
    (await stored<AttendanceRecord[]>("workerAttendance_w1")).map(({ dayType, jobIds }) => [dayType, jobIds]),
    [["full", ["j1", "j2"]]],
  );
});

test("a worked day keeps its pay when its job is gone, or when it is entered again without one", async () => {
  const day = { dayType: "full", mode: "day", from: "08:00", to: "16:00", hours: 8, jobTitle: "سیم کشی" };
  const { page, stored, dialogs } = await open("worker_view", {
    query: "id=w1",
    store: {
      workers: [{ ...ali, payType: "custom" }],
      jobs: [job],
      workerAttendance_w1: [
        { ...day, id: "a_2", date: "2025-06-10", amount: 0, jobId: "j1", jobIds: ["j1"] },
        { ...day, id: "a_1", date: "2025-06-08", amount: 3000, fixedForJob: true, jobId: "x", jobIds: ["x"] },
      ],
    },
  });
  // Entered without choosing a job, the 9,000 fills in the amount of today's record, which had 0.
  // With the older day's 3,000 that makes 12,000, and the link to j1 must survive.
  await page.getByLabel("مبلغ این حضور").fill("۹۰۰۰");
  await page.locator("#addAttendance").click();
  await page.locator("#sameHours").getByText("همان حضور است").click();
  await page.locator(".balance").getByText("۱۲٬۰۰۰").waitFor();

  await page.locator(".day-card").last().getByText("ویرایش").click();
  // The older day points to job x, which is not among the stored jobs. Adding 500 of overtime must
  // keep both its fixed 3,000 and that link, giving 12,500.
  await page.locator("#editAttendance").getByLabel("مبلغ اضافهکار این روز").fill("۵۰۰");
  await page.locator("#editAttendance").getByText("ذخیره").click();
  await page.locator(".balance").getByText("۱۲٬۵۰۰").waitFor();
  assert.deepEqual(
    (await stored<AttendanceRecord[]>("workerAttendance_w1")).map(({ jobId }) => jobId),
    ["j1", "x"],
  );
  assert.equal(dialogs.length, 0);
});

test("a day given to a job with a fixed amount belongs to that amount", async () => {
  const day = { dayType: "full", mode: "day", from: "08:00", to: "16:00", hours: 8 };
  const onJob = { jobMode: "single", jobId: "j1", jobIds: ["j1"], amount: 5000, fixedForJob: true };
  const { page } = await open("worker_view", {
    query: "id=w1",
    store: {
      workers: [{ ...ali, payType: "custom" }],
      jobs: [{ ...job, workerFixedPay: { w1: 5000 } }],
      workerAttendance_w1: [
        { ...day, id: "a_2", date: "2025-06-10", ...onJob },
        { ...day, id: "a_1", date: "2025-06-08", amount: 800 },
      ],
    },
  });
  await page.locator(".balance").getByText("۵٬۸۰۰").waitFor();
  await page.locator(".day-card").last().getByText("ویرایش").click();
  // The job's 5,000 covers the worker's days on it together. Once the older day joins, its own 800
  // is dropped, so 5,800 becomes 5,000 and not 10,000.
  await page.locator("#editAttendance").getByLabel("مرتبط با کار").selectOption("j1");
  await page.locator("#editAttendance").getByText("ذخیره").click();
  await page.locator(".balance").getByText("۵٬۰۰۰").waitFor();
});

test("a profile left open overnight records the new day", async () => {
  const { page, stored } = await open("worker_view", { query: "id=w1", store: { workers: [ali] } });
  // Moves the page's clock past midnight without a reload. The focus event stands for the user
  // coming back, and the two seconds after it let pending timers run before the day is added.
  await page.clock.fastForward("24:00:00");
  await page.evaluate(() => dispatchEvent(new Event("focus")));
  await page.clock.runFor(2000);
  await page.locator("#addAttendance").click();
  await page.locator(".day-card").waitFor();
  assert.equal((await stored<AttendanceRecord[]>("workerAttendance_w1"))[0]?.date, "2025-06-11");
});

test("who is paid more than is owed gets the rest as a bonus, if the user says so", async () => {
  const day = { id: "a_1", date: "2025-06-09", dayType: "full", mode: "day", hours: 8 };
  const { page } = await open("worker_view", {
    query: "id=w1",
    store: { workers: [ali], workerAttendance_w1: [day] },
  });
  await page.locator("[data-tab=pay]").click();
  const amount = page.getByLabel("مبلغ پرداخت (تومان)");
  const pay = page.getByText("ثبت پرداخت");
  const excess = page.locator("#excessPayment");
  // One day's work is worth 1,000,000, so 500,000 of this payment is more than is owed and the
  // page asks what to do with it.
  await amount.fill("1500000");
  await pay.click();
  await excess.getByText("انصراف").click();
  assert.equal(await amount.inputValue(), "1,500,000", "what was typed stays");
  await pay.click();
  await excess.getByText("ثبت مازاد بهعنوان تشویق").click();
  // With the excess booked as a bonus, 1,500,000 earned stands against 1,500,000 paid.
  await page.locator(".balance", { hasText: "تسویه کامل" }).waitFor();

  await page.locator(".money-list").getByText("ویرایش").click();
  const edit = page.locator("#editWorkerPayment");
  await edit.getByLabel("مبلغ (تومان)").fill("1000000");
  await edit.getByText("ذخیره").click();
  // it had been typed wrong: the bonus goes, and the day is paid
  await page.locator(".worker-sum", { hasText: "کل پرداختی" }).getByText("۱٬۰۰۰٬۰۰۰").waitFor();
  // Had the bonus stayed, 500,000 would still be owed after the correction.
  assert.match(await page.locator(".balance").innerText(), /تسویه کامل/);
});

test("a number that the user saves on his own page as a worker stays, and is his profile's", async () => {
  const { page, stored, dialogs } = await open("worker_view", {
    query: "id=wk_self",
    store: { workers: [{ id: "wk_self", isSelf: true }], myProfile: { name: "رضا", phones: ["0911"] } },
  });
  await page.locator("[data-tab=info]").click();
  await page.locator(".phone-row input").fill("۰۹۱۲ ۳");
  await page.getByText("ذخیره شمارهها").click();
  assert.deepEqual(dialogs, ["شمارهها ذخیره شد"]);
  const [self] = await stored<Worker[]>("workers");
  // Saved once on the worker's page, the number lands in both the worker record and the profile,
  // in Latin digits and without the space.
  assert.deepEqual([self?.phones, (await stored("myProfile")).phones], [["09123"], ["09123"]]);
});

test("the form of the user's own worker takes only what is stored there", async () => {
  const self = { id: "wk_self", isSelf: true, name: "رضا", payType: "custom", wage: 0 };
  const { page, stored } = await open("workers", {
    store: { workers: [self], myProfile: { displayName: "رضا", phones: ["0912"] } },
  });
  await page.locator(".worker-card").click({ button: "right" });
  await page.getByText("ویرایش", { exact: true }).click();
  const form = page.locator("#workerForm");
  await form.getByLabel("حقوق", { exact: true }).fill("۵۰۰");
  // Name, phone and picture have no fields in this form, so only the pay can be changed here.
  assert.equal(await form.locator("[name=name], [type=tel], [type=file]").count(), 0);
  await form.getByText("ذخیره").click();
  await form.waitFor({ state: "detached" });
  // The phone was seeded only in the profile, yet the stored worker has it after the save, next to
  // the unchanged name and the new wage.
  const [{ name, phone, wage }] = await stored("workers");
  assert.deepEqual([name, phone, wage], ["رضا", "0912", 500]);
});
