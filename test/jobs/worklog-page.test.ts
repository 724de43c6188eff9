/*
 * Drives the jobs page in a browser and checks what the day log of a job's profile shows, asks and
 * stores. Each test opens the page with open=j1, so the profile of that job is there at once, on a
 * store seeded with jobs and mostly workers. Clicks and typing go through the page, while results
 * are read from the stored jobs and the workerAttendance_ key of each worker. Messages land in
 * dialogs in order, and answers supplies the replies to them. The preselected day is 1404/3/20,
 * which is stored as 2025-06-10.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Job } from "../../public/common/records.ts";
import { open, useBrowser } from "../browser.ts";

useBrowser();

/**
 * The first has no payType and is paid by the day, the second by the hour. The cost check below
 * depends on both wages.
 */
const workers = [
  { id: "w1", name: "حسین", wage: 1_200_000 },
  { id: "w2", name: "علی", payType: "hourly", wage: 100_000 },
];
const job = { id: "j1", title: "سیم کشی", kind: "job", status: "inprogress", workerIds: ["w1"] };

test("days are logged one after the other, and cancelling the profile keeps them", async () => {
  const { page, stored } = await open("jobs", { query: "open=j1", store: { workers, jobs: [job] } });
  const profile = page.locator("#jobProfile");
  const log = profile.getByText("＋ ثبت این روز");
  assert.ok(await profile.getByLabel("حسین").isChecked());
  await profile.getByLabel("علی").check();
  // The label is matched exactly, because such a short text can also be part of other labels.
  await profile.getByLabel("تا", { exact: true }).fill("12:00");
  await profile.getByPlaceholder("مثلاً سیمکشی طبقه اول").fill("طبقه اول");
  await log.click();
  // Waiting for the new row makes sure the day has been logged before the next one is chosen.
  await profile.getByText("حسین (کامل)، علی (4س) 08:00–12:00 4س · طبقه اول").waitFor();
  // The value is the day of the month: 19 stands for 1404/3/19, stored as 2025-06-09.
  await page.selectOption("#wlDay", "19");
  await log.click();
  await profile.getByText("1404/3/19").waitFor();
  // Two days so far: 2 × 1,200,000 for the first worker and 2 × 4 hours × 100,000 for the second
  // make 3,200,000.
  assert.match(await page.locator("#jobWorkerCostBox").innerText(), /۳٬۲۰۰٬۰۰۰ ت/);

  // The amount is entered in the open profile but the profile itself is never saved. Logging
  // another day in between must not carry it into the store.
  await profile.getByText("مبلغ کل").click();
  await page.locator("#jobAmountSheet [name=amount]").fill("9000000");
  await page.locator("#jobAmountSheet").getByText("ذخیره").click();
  await page.selectOption("#wlDay", "18");
  await log.click();
  await profile.getByText("1404/3/18").waitFor();

  await profile.getByText("انصراف").click();
  assert.equal((await stored<Job[]>("jobs"))[0]?.amount, undefined, "a logged day keeps nothing but itself");
  // The days come out oldest first, whatever order they were logged in, and the note of the first
  // one is not repeated on the others.
  const days = (await stored<Job[]>("jobs"))[0]?.workDays?.map(({ date, note }) => [date, note]);
  assert.deepEqual(days, [
    ["2025-06-08", ""],
    ["2025-06-09", ""],
    ["2025-06-10", "طبقه اول"],
  ]);
  assert.equal((await stored("workerAttendance_w2")).length, 3);
});

test("logging a day for a second worker keeps the first, and a day left unlogged is asked about", async () => {
  // The stored day already has the first worker on it, while the job's own workerIds are empty, so
  // he must be kept from the day itself.
  const workDays = [
    { id: "wd", date: "2025-06-10", note: "صبح", assignments: [{ workerId: "w1", dayType: "half" }] },
  ];
  const { page, stored, dialogs } = await open("jobs", {
    query: "open=j1",
    store: { workers, jobs: [{ ...job, workerIds: [], workDays }] },
    answers: [false],
  });
  const profile = page.locator("#jobProfile");
  // Ticking a worker is enough to make the day count as filled in.
  await profile.getByLabel("علی").check();
  await profile.getByText("ذخیره", { exact: true }).click();
  // The question is answered with no, so the profile stays open and the day can still be logged.
  assert.deepEqual(dialogs, ["روز کار پر شده ولی ثبت نشده است.\nبدون ثبت این روز بسته شود؟"]);
  await profile.getByText("＋ ثبت این روز").click();
  // The earlier half day and its note are still there beside the new worker's 9 hours from 08:00
  // to 17:00.
  await profile.getByText("حسین (نصف)، علی (9س) 08:00–17:00 9س · صبح").waitFor();

  // Persian digits are typed and must be stored as the number 500000.
  await profile.getByPlaceholder("مبلغ توافقی (تومان)").fill("۵۰۰۰۰۰");
  await profile.getByText("ذخیره", { exact: true }).click();
  await profile.waitFor({ state: "detached" });
  assert.equal((await stored<Job[]>("jobs"))[0]?.amount, 500_000);
  // With the day logged, saving asks nothing more.
  assert.equal(dialogs.length, 1);
});

test("a second whole day of one date is asked for, and so is taking a logged day away", async () => {
  // The first worker already has a whole day on this second job for the same date, which is what
  // makes logging ask.
  const other = { ...job, id: "j2", title: "تابلو برق" };
  const { page, stored, dialogs } = await open("jobs", {
    query: "open=j1",
    store: {
      workers,
      jobs: [job, other],
      workerAttendance_w1: [{ id: "a_1", date: "2025-06-10", dayType: "full", jobId: "j2", jobIds: ["j2"] }],
    },
    answers: [false, true],
  });
  const profile = page.locator("#jobProfile");
  const log = profile.getByText("＋ ثبت این روز");
  const days = async () => (await stored<unknown[]>("workerAttendance_w1")).length;
  // This question is a sheet of the page, so it does not appear in dialogs and uses up none of the
  // answers.
  const asked = page.locator("#sameHours");
  await log.click();
  await asked.getByText("روز کامل · تابلو برق").waitFor();
  await asked.getByText("انصراف").click();
  // Cancelling the sheet writes no attendance.
  assert.equal(await days(), 1);
  await log.click();
  // Adding to the earlier day gives the worker a second record for that date and leaves the first
  // alone.
  await asked.getByText("به قبلی اضافه شود").click();
  await profile.getByText("حسین (کامل)").waitFor();
  assert.equal(await days(), 2);
  // logged again, it adds nothing
  await profile.getByPlaceholder("مثلاً سیمکشی طبقه اول").fill("طبقه اول");
  await log.click();
  await profile.getByText("حسین (کامل) · طبقه اول").waitFor();

  const remove = page.locator("#worklogList").getByText("حذف");
  // The first removal is answered with no and the second with yes, so the count stays at 2 and
  // then falls to 1: the record of the other job.
  await remove.click();
  assert.equal(await days(), 2);
  await remove.click();
  await profile.getByText("هنوز روزی ثبت نشده").waitFor();
  assert.equal(await days(), 1);
  assert.equal(dialogs.length, 2);
  // The question names the workers whose attendance goes with the day.
  assert.match(dialogs[0]!, /حضور و حقوق این روز هم حذف میشود: حسین/);
});

test("back asks about a note that was typed before the job's status changed", async () => {
  const { page, dialogs } = await open("jobs", { query: "open=j1", store: { workers, jobs: [job] } });
  // The note is typed first. Changing the status brings up another sheet over the profile, and the
  // typed text must still count as unsaved after that.
  await page.fill("#worklogNote", "طبقه اول");
  await page.locator("#jobProfile").getByText("وضعیت کار").click();
  await page.locator("#jobStatusSheet").getByText("انجام شد").click();
  await page.getByText("ثبت نیرو و تاریخ پایان").waitFor();
  await page.keyboard.press("Escape");
  await page.locator("#jobProfile").waitFor({ state: "detached" });
  assert.equal(dialogs.length, 1);
});

test("the note of the chosen day stands in its field, and can be emptied", async () => {
  const day = (id: string, date: string, note: string) => ({ id, date, note, assignments: [] });
  const workDays = [day("a", "2025-06-10", "طبقه اول"), day("b", "2025-06-09", "طبقه دوم")];
  const { page, stored, dialogs } = await open("jobs", {
    query: "open=j1",
    store: { workers, jobs: [{ ...job, workDays }] },
  });
  const note = page.locator("#worklogNote");
  // The first value is read before any choice, so it belongs to the preselected day 20.
  const notes = [await note.inputValue()];
  // Day 18 has no entry and must show an empty field rather than the note of day 19. Going back to
  // 20 brings its own note again.
  for (const date of ["19", "18", "20"]) {
    await page.selectOption("#wlDay", date);
    notes.push(await note.inputValue());
  }
  assert.deepEqual(notes, ["طبقه اول", "طبقه دوم", "", "طبقه اول"]);
  // An empty note is a change like any other: logging it clears the day's text and leaves the
  // other day untouched.
  await note.fill("");
  await page.getByText("＋ ثبت این روز").click();
  await page.locator("#worklogList").getByText("طبقه اول").waitFor({ state: "detached" });
  const [first, second] = (await stored<Job[]>("jobs"))[0]!.workDays!;
  assert.deepEqual([first?.note, second?.note], ["", "طبقه دوم"]);
  await page.keyboard.press("Escape");
  await page.locator("#jobProfile").waitFor({ state: "detached" });
  // Nothing is asked on leaving, because the emptied field now equals what is stored.
  assert.deepEqual(dialogs, []);
});

test("a fixed amount is set, changed and removed without logging a day", async () => {
  const { page, stored, dialogs } = await open("jobs", { query: "open=j1", store: { workers, jobs: [job] } });
  const profile = page.locator("#jobProfile");
  const save = profile.getByText("ثبت مبلغ ثابت");
  const onJob = async () => (await stored<Job[]>("jobs"))[0]?.workerFixedPay;
  await profile.getByLabel("مبلغ ثابت این کار").check();
  // Saved with an empty field, which gives the first message in the list below and stores nothing.
  await save.click();
  // Typed key by key, so the field handles each digit as it comes, unlike fill, which sets the
  // value in one go.
  await profile.getByPlaceholder("فقط عدد — جداکننده هزارگان").pressSequentially("1500000");
  await save.click();
  assert.deepEqual(await onJob(), { w1: 1_500_000 });
  await profile.locator(".fixed-pay").getByText("ویرایش").click();
  await profile.getByPlaceholder("مبلغ جدید").fill("2000000");
  await save.click();
  assert.deepEqual(await onJob(), { w1: 2_000_000 });
  await profile.getByText("حذف مبلغ ثابت").click();
  await profile.getByLabel("مبلغ ثابت این کار").waitFor();
  // Removing deletes the worker's entry instead of leaving a 0 behind.
  assert.deepEqual(await onJob(), {});
  // Saving reports each result, but removing also asks first, so it accounts for the last two
  // texts.
  assert.deepEqual(dialogs, [
    "مبلغ ثابت را بهصورت عدد وارد کنید.",
    "مبلغ ثابت ۱٬۵۰۰٬۰۰۰ تومان ثبت شد.",
    "مبلغ ثابت ۲٬۰۰۰٬۰۰۰ تومان ثبت شد.",
    "مبلغ ثابت ۲٬۰۰۰٬۰۰۰ تومان حذف شود؟\nروزهای این کار برای این نیرو به روزمزد/ساعتی برمیگردند.",
    "مبلغ ثابت حذف شد.",
  ]);
});

test("two workers get their fixed amounts with one logged day", async () => {
  const store = { workers, jobs: [{ ...job, workerIds: ["w1", "w2"] }] };
  const { page, stored, dialogs } = await open("jobs", { query: "open=j1", store });
  const rows = page.locator(".worker-row");
  await rows.nth(1).getByLabel("تا", { exact: true }).fill("12:00");
  // One amount is in Latin digits and one in Persian digits, and both must be read as numbers.
  for (const [i, amount] of ["1500000", "۷۰۰۰۰۰"].entries()) {
    await rows.nth(i).getByLabel("مبلغ ثابت این کار").check();
    // Ticking the box moves the focus to that row's amount field. insertText writes wherever the
    // focus is, so without this wait the amount could land in another row. nth-child counts from
    // 1, hence i + 1.
    await page.waitForFunction(
      (i) =>
        document.activeElement?.matches("[name=amount]") &&
        document.activeElement.closest(`.worker-row:nth-child(${i + 1})`),
      i,
    );
    await page.keyboard.insertText(amount);
  }
  // The amounts are never saved by their own button: logging the day has to store both.
  await page.getByText("＋ ثبت این روز").click();
  assert.deepEqual((await stored<Job[]>("jobs"))[0]?.workerFixedPay, { w1: 1_500_000, w2: 700_000 });
  await page.keyboard.press("Escape");
  await page.locator("#jobProfile").waitFor({ state: "detached" });
  assert.deepEqual(dialogs, [], "nothing is left unsaved");
});

test("a job marked done takes its end date from the log", async () => {
  const { page, stored } = await open("jobs", {
    query: "open=j1",
    store: { jobs: [{ ...job, status: "done", completedAt: "2025-06-10" }] },
  });
  await page.getByText("نیرویی ثبت نشده", { exact: true }).last().waitFor();
  // Choosing day 18 moves both the planned end and the completion date from 2025-06-10 to
  // 2025-06-08, and the end counts as known.
  await page.selectOption("#profEndDay", "18");
  const [{ scheduledEnd, completedAt, endUnknown }] = await stored("jobs");
  assert.deepEqual([scheduledEnd, completedAt, endUnknown], ["2025-06-08", "2025-06-08", false]);
});
