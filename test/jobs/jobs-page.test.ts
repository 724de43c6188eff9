/*
 * Drives the jobs page in a browser and checks what its sheets leave in storage. A test seeds a
 * store, opens the page with a query, works through the form, the profile or one of their sheets
 * by visible Persian text, and reads the stored records back. Several tests wait for a text to
 * appear or a sheet to go before they read, as the outcome is settled only then.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Customer, Job } from "../../public/common/records.ts";
import { open, useBrowser } from "../browser.ts";

useBrowser();

const reza = { id: "c_1", name: "رضا احمدی", phone: "09121112233" };
/**
 * The fields given come last in the spread, so they win over the defaults. The default guestPhone
 * is the customer's own number; a test that needs the two to differ has to pass one.
 */
const job = (fields: Partial<Job> = {}): Job => ({
  id: "j1",
  title: "نصب لوستر",
  customerId: "c_1",
  guestPhone: reza.phone,
  status: "todo",
  amount: 500_000,
  scheduledAt: "2025-06-10",
  kind: "job",
  ...fields,
});

test("a new job for the day and the customer of a link, stored once with its charge", async () => {
  // The store starts with a jobPrefillCustomerId, so the check near the end can tell that the key
  // was removed.
  const { page, stored } = await open("jobs", {
    query: "action=new&date=2025-06-20&customerId=c_1",
    store: { customers: [reza], jobs: [job()], jobPrefillCustomerId: "c_1" },
  });
  const form = page.locator("#jobFormSheet");
  assert.equal(await form.locator('[name="customerName"]').inputValue(), reza.name);
  await form.locator('[name="title"]').fill("تابلو برق");
  // Typed key by key, so the grouping also runs on half-written numbers: 1200000 has to end as
  // 1,200,000 while the commas move.
  await form.locator('[name="amount"]').pressSequentially("1200000");
  assert.equal(await form.locator('[name="amount"]').inputValue(), "1,200,000");
  await form.getByText("+ افزودن بند به چکلیست").click();
  await form.locator('[name="checkText"]').fill("بازدید");
  await form.getByText("ذخیره").click();
  await page.getByText("تابلو برق").waitFor();

  // The seeded j1 comes first, so the new job is the second entry.
  const [, saved] = await stored<Job[]>("jobs");
  assert.deepEqual(
    [saved?.customerId, saved?.scheduledAt, saved?.amount, saved?.checklist],
    ["c_1", "2025-06-20", 1_200_000, [{ text: "بازدید", done: false }]],
  );
  assert.deepEqual(
    await page.evaluate(() => [localStorage.jobPrefillDate, localStorage.jobPrefillCustomerId]),
    [undefined, undefined],
  );
  const ledger = await stored("ledger");
  assert.ok(
    ledger.some(
      (row: { refId: string; amount: number }) => row.refId === saved?.id && row.amount === 1_200_000,
    ),
  );
});

test("the form keeps its content until it is complete and its phone is settled", async () => {
  const { page, dialogs, stored } = await open("jobs", { store: { customers: [reza] } });
  await page.getByText("هنوز کاری ثبت نشده.").waitFor();
  await page.click("#newJob");
  const form = page.locator("#jobFormSheet");
  await form.locator('[name="customerName"]').fill("علی");
  // Reza's number with spaces: the hint that it belongs to somebody appears only if numbers are
  // compared without them.
  await form.locator('[name="customerPhone"]').fill("0912 111 2233");
  await form.getByText("این شماره متعلق به").waitFor();
  await form.getByText("ذخیره").click();
  assert.deepEqual(dialogs, ["عنوان کار را وارد کنید"]);
  await form.locator('[name="title"]').fill("سیم کشی");
  await form.getByText("ذخیره").click();
  const question = page.locator("#phoneConflictSheet");
  // Backing out of the question has to leave the jobs key unwritten, hence null and not an empty
  // list, with the form still filled for the next try.
  await question.getByText("انصراف").click();
  assert.equal(await stored("jobs"), null);
  await form.getByText("ذخیره").click();
  await question.getByText("مشتری جدید با این شماره ساخته شود").click();
  await question.getByText("تأیید").click();
  await page.getByText("سیم کشی").waitFor();
  const names = (await stored<Customer[]>("customers")).map(({ name }) => name);
  assert.deepEqual(names, [reza.name, "علی"]);
});

test("somebody else typed into a job's customer sheet leaves its former customer alone", async () => {
  const parvin = { id: "c_2", name: "پروین", phone: "09350000000" };
  const store = { customers: [reza, parvin], jobs: [job(), job({ id: "j2" })] };
  const { page, stored } = await open("jobs", { query: "id=j1", store });
  const sheet = page.locator("#jobCustomerSheet");
  // Without a phone the field keeps what the sheet put there. Parvin is stored already, so saving
  // waits until the sheet reports her as picked.
  const type = async (name: string, phone?: string) => {
    await page.locator("#jobProfile").getByText("ویرایش", { exact: true }).click();
    await sheet.locator('[name="customerName"]').fill(name);
    if (phone) await sheet.locator('[name="customerPhone"]').fill(phone);
    if (name === parvin.name) await sheet.getByText(`انتخاب شد: ${name}`).waitFor();
    await sheet.getByText("ذخیره").click();
  };
  const owners = async () => (await stored<Job[]>("jobs")).map(({ customerId }) => customerId);
  await type(parvin.name);
  await sheet.waitFor({ state: "detached" });
  assert.deepEqual(await owners(), ["c_2", "c_1"]);

  // Sara is unknown and the number is Reza's, so the sheet has to ask. The new customer must
  // neither rename Reza nor take his number.
  await type("سارا", reza.phone);
  const question = page.locator("#phoneConflictSheet");
  await question.getByText(`این شماره برای ${reza.name} ثبت شده است.`).waitFor();
  await question.getByText("مشتری جدید با این شماره ساخته شود").click();
  await question.getByText("تأیید").click();
  await sheet.waitFor({ state: "detached" });
  const [first, second, sara] = await stored<Customer[]>("customers");
  assert.deepEqual([first, second, sara?.name], [reza, parvin, "سارا"]);
  assert.deepEqual(await owners(), [sara?.id, "c_1"]);
});

test("the profile writes each change at once, and its cancel takes them back", async () => {
  // Two lines with a blank one between: the profile offers them as checklist items, and the blank
  // line gives none.
  const description = "بازدید\n\nتعویض فیوز";
  const { page, stored } = await open("jobs", {
    query: "id=j1",
    store: { customers: [reza], jobs: [job({ description })] },
  });
  const profile = page.locator("#jobProfile");
  await profile.getByText("وضعیت کار").click();
  await page.locator("#jobStatusSheet").getByText("انجام شد").click();
  await profile.getByLabel("تعویض فیوز").click();
  const first = async () => (await stored<Job[]>("jobs"))[0]!;
  const changed = await first();
  assert.deepEqual(
    [changed.status, changed.completedAt, changed.scheduledEnd, changed.checklist, changed.description],
    [
      "done",
      "2025-06-10",
      "2025-06-10",
      [
        { text: "بازدید", done: false },
        { text: "تعویض فیوز", done: true },
      ],
      description,
    ],
  );
  // The checklist and the end came only with these changes, so the cancel has to remove them and
  // not just reset their values.
  await profile.getByText("انصراف").click();
  const { status, checklist, scheduledEnd } = await first();
  assert.deepEqual([status, checklist, scheduledEnd], ["todo", undefined, undefined]);
  await profile.waitFor({ state: "hidden" });
});

test("a job marked done too early ends on the day on which it is done", async () => {
  const { page, stored } = await open("jobs", {
    query: "id=j1",
    store: { jobs: [job({ endUnknown: true })] },
  });
  const mark = async (status: string) => {
    await page.locator("#jobProfile").getByText("وضعیت کار").click();
    await page.locator("#jobStatusSheet").getByText(status).click();
  };
  await mark("انجام شد");
  await mark("در حال انجام");
  // The date from the first marking must give way to this one. At 08:00 UTC it is 20 June from
  // UTC-8 eastwards, so the result doesn't hang on the time zone of a usual machine.
  await page.clock.setSystemTime("2025-06-20T08:00:00Z");
  await mark("انجام شد");
  const [{ completedAt, scheduledEnd }] = await stored("jobs");
  assert.deepEqual([completedAt, scheduledEnd], ["2025-06-20", "2025-06-20"]);
});

test("an appointment becomes a job, and a later cancel keeps that", async () => {
  const appointment = job({ kind: "appointment", scheduledEnd: "2025-06-10", endUnknown: false });
  const { page, stored } = await open("jobs", { query: "open=j1", store: { jobs: [appointment] } });
  await page.getByText("تاریخ نوبت رسیده — تبدیل به کار").click();
  await page.getByRole("heading", { name: "نصب لوستر", exact: true }).waitFor();
  // The conversion was made before this cancel and must outlast it, together with endUnknown,
  // which it turned from false to true.
  await page.locator("#jobProfile").getByText("انصراف").click();
  const [{ kind, endUnknown }] = await stored("jobs");
  assert.deepEqual([kind, endUnknown], ["job", true]);
});

test("older statuses are renamed, and a job that can't be read is not written over", async () => {
  // The cast lets through a status that the Job type doesn't have. Opening the page turns it into
  // new, while done stays.
  const old = [job({ status: "in_progress" as never }), job({ id: "j2", status: "done" })];
  const { stored } = await open("jobs", { query: "filter=new&open=nothing", store: { jobs: old } });
  assert.deepEqual(
    (await stored<Job[]>("jobs")).map(({ status }) => status),
    ["new", "done"],
  );
  // The string goes in as raw text, cut off inside an object. It can't be parsed, so it is read
  // straight from localStorage and compared to the last character.
  const damaged = await open("jobs", { store: { jobs: '[{"id":' } });
  assert.equal(await damaged.page.evaluate(() => localStorage.jobs), '[{"id":');
});

test("the menu of a long press moves the job to the trash", async () => {
  const { page, stored, dialogs } = await open("jobs", { store: { customers: [reza], jobs: [job()] } });
  // A right click raises contextmenu, the event that a long press gives in many touch browsers.
  await page.locator(".job-tile").click({ button: "right", position: { x: 30, y: 30 } });
  await page.locator("#contextMenu").getByText("حذف").click();
  await page.getByText("هنوز کاری ثبت نشده.").waitFor();
  assert.deepEqual(await stored("jobs"), []);
  assert.equal((await stored("appTrash"))[0].refId, "j1");
  assert.equal(dialogs.length, 1);
});
