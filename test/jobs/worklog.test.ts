/*
 * Checks the rules behind the day log without a page: how a logged day on a job becomes attendance
 * records of its workers, and what those days cost. A scenario seeds the store and changes the job
 * through changeJob. It then reads both sides, the job's workDays and each worker's own attendance
 * list, since the two must agree. The later tests look at the calculations alone: the hours of a
 * form row, the price of a presence and the workers' cost of a whole job.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { AttendanceRecord, Job, WorkDayAssignment, Worker } from "../../public/common/records.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { logDay, removeDay } from "../../public/core/jobs/day-log.ts";
import { findJob } from "../../public/core/jobs/record.ts";
import {
  estimateAttWage,
  fixedPayOf,
  jobWorkerCosts,
  setFixedPay,
} from "../../public/core/jobs/workers-pay.ts";
import { assignmentOf, WorklogForm } from "../../public/core/jobs/worklog-rows.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { alerts, phone, seed, stored } from "../store.ts";

/**
 * The wage of 100 without a payType means 100 for a whole day, the base of most sums below.
 */
const worker = (id: string, fields: Partial<Worker> = {}): Worker => ({ id, name: id, wage: 100, ...fields });
const job = (fields: Partial<Job> = {}): Job => ({ id: "j1", title: "سیم کشی", status: "todo", ...fields });
/**
 * A complete whole day. The hours are not derived from dayType here, so a half day has to pass
 * hours: 4 as well.
 */
const there = (workerId: string, fields: Partial<WorkDayAssignment> = {}): WorkDayAssignment => ({
  workerId,
  dayType: "full",
  mode: "day",
  from: "08:00",
  to: "17:00",
  hours: 8,
  amount: 0,
  fixedMode: "auto",
  ...fields,
});
/**
 * Passes on the result of changeJob, which is null when the store refuses the change.
 */
const log = (date: string, assignments: WorkDayAssignment[], note = "") =>
  changeJob("j1", (changed) => logDay(changed, { date, assignments, note }));
/**
 * A worker without any attendance may have no stored list at all, which counts as empty.
 */
const attendance = (id: string) => stored<AttendanceRecord[] | null>(`workerAttendance_${id}`) ?? [];

test("a logged day is each worker's attendance; logged again, it is written over", () => {
  seed({ workers: [worker("a"), worker("b")], jobs: [job()] });
  log("2025-06-10", [there("a"), there("b", { dayType: "half", hours: 4 })], "طبقه اول");
  const [day] = findJob("j1")!.workDays!;
  assert.deepEqual([day?.hours, day?.workerIds, findJob("j1")?.status], [12, ["a", "b"], "inprogress"]);
  const [record] = attendance("b");
  // The record's id is built from the day and the worker, so logging the same date again finds
  // this record instead of adding another.
  assert.deepEqual(record, {
    id: `a_wl_${day!.id}_b`,
    date: "2025-06-10",
    from: "08:00",
    to: "17:00",
    hours: 4,
    dayType: "half",
    mode: "day",
    amount: 0,
    jobMode: "one",
    jobId: "j1",
    jobIds: ["j1"],
    jobTitle: "سیم کشی",
    fromJobWorklog: true,
    workDayId: day!.id,
    note: "طبقه اول",
  });

  // overtime entered on the worker's profile outlives the change
  AppDB.setSync("workerAttendance_b", [{ ...record, otAmount: 50 }]);
  // The same date with just b, now for a whole day. The day keeps its id and loses its note, a's
  // record goes, and b's goes from 4 to 8 hours with the overtime intact.
  log("2025-06-10", [there("b")]);
  const days = findJob("j1")!.workDays!;
  assert.deepEqual(
    days.map(({ id, note, workerIds, dayType }) => [id, note, workerIds, dayType]),
    [[day!.id, "", ["b"], null]],
  );
  assert.deepEqual(attendance("a"), []);
  assert.deepEqual(
    attendance("b").map(({ id, hours, otAmount }) => [id, hours, otAmount]),
    [[record!.id, 8, 50]],
  );

  changeJob("j1", (changed) => removeDay(changed, days[0]!));
  assert.deepEqual([findJob("j1")?.workDays, attendance("b"), findJob("j1")?.status], [[], [], "inprogress"]);
});

test("a day that the worker's profile holds is one with the job's", () => {
  // Records entered on the worker's own profile lack fromJobWorklog. The log may update such a
  // record, but it does not own it.
  const own = { id: "a_1", date: "2025-06-10", jobMode: "single", jobId: "j1", jobIds: ["j1"], hours: 10 };
  const other = { id: "a_2", date: "2025-06-10", jobId: "j2", jobIds: ["j2"], hours: 3 };
  const hers = { ...own, id: "a_3", dayType: "half", hours: 4 };
  // attendanceId ties an assignment to the record it came from, so that one is updated and no
  // second one is made.
  const present = [there("a", { attendanceId: "a_1" }), there("c", { dayType: "half", attendanceId: "a_3" })];
  const day = { id: "wd_att_a_1_j1", date: "2025-06-10", assignments: present, fromWorkerAttendance: true };
  seed({
    workers: [worker("a"), worker("b"), worker("c")],
    // days stored by older versions may lack an id
    jobs: [job({ workDays: [day, { date: "2025-06-09", workerIds: ["a"] } as never] })],
    workerAttendance_a: [{ ...own, otAmount: 50 }, other],
    workerAttendance_c: [hers],
  });
  // The record a_1 goes from 10 to 8 hours and keeps its overtime, while a_2, on another job the
  // same day, is left alone.
  log("2025-06-10", [there("a"), there("b")]);
  const facts = (id: string) => attendance(id).map((one) => [one.id, one.hours, one.jobId, one.otAmount]);
  assert.deepEqual(facts("a"), [
    ["a_1", 8, "j1", 50],
    ["a_2", 3, "j2", undefined],
  ]);
  assert.deepEqual(attendance("c"), [hers], "who wasn't logged now keeps the day of the own profile");
  // c stays on the day although she was not logged, because her own record still says she was
  // there.
  const logged = findJob("j1")!.workDays![0]!;
  assert.deepEqual(
    logged.assignments?.map(({ workerId, attendanceId }) => [workerId, attendanceId]),
    [
      ["a", "a_1"],
      ["b", attendance("b")[0]!.id],
      ["c", "a_3"],
    ],
  );

  // Goes through the list as it was before the first removal, including the day without an id,
  // which must be removable too.
  for (const one of findJob("j1")!.workDays!) changeJob("j1", (changed) => removeDay(changed, one));
  assert.deepEqual(findJob("j1")?.workDays, []);
  // The record that logging made for b disappears, whereas a's own one below just loses its job.
  assert.deepEqual(attendance("b"), []);
  assert.deepEqual(facts("a")[0], ["a_1", 8, "", 50], "only the job is gone from it");
});

test("which amount a logged day is paid by", async (t) => {
  const asks = { fixedMode: "new", amount: 700 } as const;
  // The columns are the worker's fields, the fixed amount the job already holds, what the
  // assignment asks for, the record's amount with its fixed mark, and the job's fixed amount
  // afterwards. Under a daily wage the record holds 0, and under per_job the worker's wage of 100
  // becomes the job's fixed amount.
  const cases: [string, Partial<Worker>, number, Partial<WorkDayAssignment>, [number, boolean], number][] = [
    ["the daily wage", {}, 0, {}, [0, false], 0],
    ["the job's fixed amount", {}, 500, {}, [500, true], 500],
    ["a new fixed amount", {}, 0, asks, [700, true], 700],
    ["by the job: the worker's usual amount", { payType: "per_job" }, 0, {}, [100, true], 100],
    ["by the job, without any amount", { payType: "per_job", wage: 0 }, 0, {}, [0, false], 0],
  ];
  for (const [name, fields, held, assignment, [amount, fixed], onJob] of cases) {
    await t.test(name, () => {
      seed({ workers: [worker("a", fields)], jobs: [job(held ? { workerFixedPay: { a: held } } : {})] });
      log("2025-06-10", [there("a", assignment)]);
      const [record] = attendance("a");
      assert.deepEqual([record?.amount, !!record?.fixedForJob], [amount, fixed]);
      assert.equal(fixedPayOf(findJob("j1")!, "a"), onJob);
    });
  }
});

test("a fixed amount reaches every day of the worker on the job, and only those", () => {
  const day = (id: string, jobId: string) => ({ id, date: "2025-06-10", jobId, amount: 5 });
  // Both days have the same date, so the job alone decides which of them gets the amount.
  seed({ workers: [worker("a")], jobs: [job()], workerAttendance_a: [day("1", "j1"), day("2", "j2")] });
  changeJob("j1", (changed) => setFixedPay(changed, "a", 900));
  // The amount of 5 is set aside in ownAmount, which is what makes the way back possible.
  assert.deepEqual(attendance("a"), [
    { ...day("1", "j1"), amount: 900, fixedForJob: true, ownAmount: 5 },
    day("2", "j2"),
  ]);
  // Zero removes the fixed amount: the job's entry is deleted, the record gets its 5 back and
  // ownAmount goes.
  changeJob("j1", (changed) => setFixedPay(changed, "a", 0));
  assert.deepEqual(findJob("j1")?.workerFixedPay, {});
  assert.deepEqual(attendance("a")[0], { ...day("1", "j1"), fixedForJob: false }, "worth what it was before");
});

test("a full store keeps neither the day nor any attendance of it", () => {
  seed({ workers: [worker("a"), worker("b")], jobs: [job()] });
  // Room for 500 more is too little for the job and two attendance lists. Whatever was written
  // before the failure must be gone again.
  phone.limit = phone.size() + 500;
  assert.equal(log("2025-06-10", [there("a"), there("b")]), null);
  assert.deepEqual([findJob("j1")?.workDays, attendance("a"), attendance("b")], [undefined, [], []]);
  // One message for the whole failed step, not one for each key.
  assert.equal(alerts.length, 1);
});

test("hours of a row: a day has those of the settings, a span may end the next day", () => {
  seed();
  // Makes a new form each time, so settings seeded in between take effect.
  const hours = (fields: object) => {
    const form = new WorklogForm();
    return assignmentOf(worker("a"), Object.assign(form.row(worker("a")), fields), false, form.date).hours;
  };
  assert.equal(hours({}), 8);
  assert.equal(hours({ dayType: "half" }), 4);
  // 2 hours 20 minutes are 2.33 hours, rounded to one decimal.
  assert.equal(hours({ dayType: "hours", from: "08:00", to: "10:20" }), 2.3);
  // An end before the start lies on the next day: 6 hours to midnight and 6 after it.
  assert.equal(hours({ dayType: "hours", from: "18:00", to: "06:00" }), 12);
  // Equal times give the 8 hours of a whole day, neither 0 nor 24.
  assert.equal(hours({ dayType: "hours", from: "08:00", to: "08:00" }), 8);
  seed({ workSettings: { standardDayHours: 7 } });
  assert.equal(hours({}), 7, "a whole day is no overtime");
});

test("what a presence costs, by kind of pay", () => {
  const half = there("a", { dayType: "half", hours: 4 });
  const span = there("a", { dayType: "hours", mode: "time", hours: 4 });
  // The wage is 100 unless given. A span of 4 out of 8 hours costs 50, by the hour 8 × 100 makes
  // 800, and a monthly 3000 is divided by 30. A custom amount is taken as it stands, and without
  // one the half day falls back to half the wage. A negative wage costs nothing.
  const cases: [Partial<Worker>, WorkDayAssignment, number][] = [
    [{}, there("a"), 100],
    [{ wage: 1000 }, half, 500],
    [{}, span, 50],
    [{ payType: "hourly" }, there("a"), 800],
    [{ payType: "monthly", wage: 3000 }, there("a"), 100],
    [{ payType: "custom" }, there("a", { amount: 70 }), 70],
    [{ payType: "custom" }, half, 50],
    [{ payType: "per_job" }, there("a"), 0],
    [{ wage: -5 }, there("a"), 0],
  ];
  for (const [fields, presence, cost] of cases)
    assert.equal(estimateAttWage(worker("a", fields), presence), cost, JSON.stringify([fields, presence]));
});

test("the workers' cost: a fixed amount counts once, a deleted worker not at all", () => {
  // n must be a single digit, as it is put after a 0 in the date.
  const day = (n: number, ...assignments: WorkDayAssignment[]) => ({
    id: `d${n}`,
    date: `2025-06-0${n}`,
    assignments,
  });
  seed({ workers: [worker("a"), worker("b"), worker("c", { payType: "per_job" })] });
  // a costs 100 + 50. b has two days, but his 900 counts once, and c costs the 70 on her
  // assignment. The id "gone" belongs to no worker and gets no line.
  const costs = jobWorkerCosts(
    job({
      workerFixedPay: { b: 900 },
      workDays: [
        day(1, there("a"), there("b"), there("gone")),
        day(2, there("c", { amount: 70 }), there("b"), there("a", { dayType: "half", hours: 4 })),
      ],
    }),
  );
  assert.deepEqual(
    costs.map(({ worker, count, hours, cost }) => [worker.id, count, hours, cost]),
    [
      ["a", 2, 12, 150],
      ["b", 2, 16, 900],
      ["c", 1, 8, 70],
    ],
  );
  const raised = worker("a", {
    wage: 300,
    earlierPay: [{ before: "2025-06-02", payType: "daily", wage: 100 }],
  });
  seed({ workers: [raised] });
  const [cost] = jobWorkerCosts(job({ workDays: [day(1, there("a")), day(2, there("a"))] }));
  // Day 1 falls under the earlier 100 and day 2 already under the 300.
  assert.equal(cost?.cost, 400, "each day by the wage of its time");
});
