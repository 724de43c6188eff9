/*
 * Checks how days of work are kept in step between workers and jobs, and what they pay. A day
 * stands in two places, as a record under workerAttendance_ plus the worker's id and as an entry
 * in the workDays of the jobs it belongs to; accountOf turns the records into money. start seeds
 * both sides, storeDay and recordDay write from the worker's side, logDay and removeDay from the
 * job's. step and enter wrap these for play, which runs short scripts for the tables of cases, and
 * a random test compares such steps with a simple model.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { addDays, todayLocal } from "../../public/common/jalali.ts";
import type { AttendanceRecord, Job, WorkDay, Worker } from "../../public/common/records.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { logDay, removeDay, workersLosing } from "../../public/core/jobs/day-log.ts";
import { setFixedPay } from "../../public/core/jobs/workers-pay.ts";
import { accountOf } from "../../public/core/workers/account.ts";
import {
  type DayHours,
  getExistingJobFixed,
  jobsForAttendanceDate,
  measuredDay,
  payOfDay,
  plainDay,
  recordDay,
  removeDayOf,
  removeJobFixed,
  storeDay,
  usualAmount,
} from "../../public/core/workers/days.ts";
import { withFirstPay, withPay } from "../../public/core/workers/pay-history.ts";
import { sameHoursOf, withHoursOnce } from "../../public/core/workers/same-hours.ts";
import { corrected } from "../../public/core/workers/shared-day.ts";
import { changeWorker } from "../../public/core/workers/store.ts";
import { generator, playSeeds } from "../random.ts";
import { alerts, phone, seed, stored } from "../store.ts";

const job = (id: string, fields: Partial<Job> = {}): Job => ({ id, title: id, status: "todo", ...fields });
/**
 * A whole day of eight hours on one fixed date, unless fields say otherwise. The first job also
 * becomes jobId, the one that pays for the day. fields come last and win, so a jobId given there
 * does not change jobIds.
 */
const day = (id: string, jobs: string[] = [], fields: Partial<AttendanceRecord> = {}): AttendanceRecord => ({
  id,
  date: "2025-06-10",
  ...plainDay("full", 8),
  jobIds: jobs,
  jobId: jobs[0] ?? "",
  ...fields,
});
/**
 * A job that is missing and a job without a log both give an empty list.
 */
const workDays = (id: string): WorkDay[] =>
  stored<Job[]>("jobs").find((one) => one.id === id)?.workDays ?? [];
/** Who was on a job, by date. */
const presence = (id: string) => workDays(id).map(({ date, workerIds }) => `${date}: ${workerIds}`);
/**
 * Seeds two workers and two jobs, with the given fields laid over them. Tests with several cases
 * call it before each, so that nothing of the case before is paid.
 */
const start = (fields: object = {}) =>
  seed({ workers: [{ id: "a" }, { id: "b" }], jobs: [job("j1"), job("j2")], ...fields });

test("a worker's day stands on its jobs, moves with it and goes with it", () => {
  start();
  const first = day("a_1", ["j1"]);
  storeDay("a", first);
  storeDay("b", day("a_2", ["j1"]));
  assert.deepEqual(presence("j1"), ["2025-06-10: a,b"]);

  // The former record goes along as the third argument, which tells storeDay where the day stood.
  // Worker a leaves the 10th, where b stays, and appears on the 8th on both jobs.
  const moved = day("a_1", ["j1", "j2"], { date: "2025-06-08" });
  storeDay("a", moved, first);
  assert.deepEqual(presence("j1"), ["2025-06-08: a", "2025-06-10: b"]);
  assert.deepEqual(presence("j2"), ["2025-06-08: a"]);

  // Without jobs the day leaves both logs. The entries of the 8th named nobody else and had no
  // note, so they go entirely.
  const free = day("a_1", [], { date: "2025-06-08" });
  storeDay("a", free, moved);
  assert.deepEqual([presence("j1"), presence("j2")], [["2025-06-10: b"], []]);
  removeDayOf("b", day("a_2", ["j1"]));
  assert.deepEqual([presence("j1"), stored("workerAttendance_b")], [[], []]);
});

test("a logged day moved or removed on the worker's profile follows on the job", () => {
  start();
  const there = { workerId: "a", dayType: "full", mode: "day", hours: 8 } as const;
  changeJob("j1", (changed) =>
    logDay(changed, { date: "2025-06-10", assignments: [there], note: "طبقه اول" }),
  );
  const [logged] = stored<AttendanceRecord[]>("workerAttendance_a");
  // The record that the log made is moved from the worker's side. On the job the 8th gains him,
  // and the 10th stays without anybody because its note is worth keeping.
  const moved = { ...logged!, date: "2025-06-08" };
  storeDay("a", moved, logged);
  assert.deepEqual(presence("j1"), ["2025-06-08: a", "2025-06-10: "], "the log keeps its day and note");

  // logged again, the first date is another day
  changeJob("j1", (changed) => logDay(changed, { date: "2025-06-10", assignments: [there], note: "" }));
  const records = stored<AttendanceRecord[]>("workerAttendance_a");
  // The moved record was first logged for the 10th, as the new one is now. With the same id for
  // both, removing the one could take the other along.
  assert.equal(new Set(records.map(({ id }) => id)).size, 2);
  removeDayOf("a", moved);
  assert.deepEqual(presence("j1"), ["2025-06-10: a"]);
  // Removal from the job's side takes away the worker's record that the log had made.
  changeJob("j1", (changed) => removeDay(changed, workDays("j1")[0]!));
  assert.deepEqual(stored("workerAttendance_a"), []);
});

test("a fixed amount holds for all of the worker's days on the job, and can be taken back", () => {
  // a_1 starts with 500 of its own. The 3000 stored with a_2 is agreed for the whole job, so it
  // covers a_1 as well.
  start({ workerAttendance_a: [day("a_1", ["j1"], { date: "2025-06-01", amount: 500 })] });
  storeDay("a", day("a_2", ["j1"]), null, 3000);
  const amounts = () =>
    stored<AttendanceRecord[]>("workerAttendance_a").map((one) => [one.fixedForJob, one.amount]);
  const onJob = () => stored<Job[]>("jobs")[0]?.workerFixedPay;
  assert.deepEqual(amounts(), [
    [true, 3000],
    [true, 3000],
  ]);
  assert.deepEqual(onJob(), { a: 3000 });
  removeJobFixed("a", "j1");
  // The agreement had only covered the 500. Once it is taken back, a_1 shows them again, while
  // a_2, first in the list, has no amount of its own to return to.
  assert.deepEqual(amounts(), [
    [false, undefined],
    [false, 500],
  ]);
  assert.deepEqual(onJob(), {});
});

test("a day's own amount outlasts every fixed amount for its job", () => {
  const own = (id: string, date: string) => day(id, ["j1"], { date, amount: 800 });
  const there = { workerId: "a", dayType: "full", mode: "day", hours: 8, amount: 5000 } as const;
  const amounts = () => stored<AttendanceRecord[]>("workerAttendance_a").map(({ amount }) => amount);
  start({ workers: [{ id: "a", payType: "custom" }] });
  storeDay("a", own("a_1", "2025-06-09"));
  storeDay("a", own("a_2", "2025-06-10"));
  // Both days have 800 typed for them when the log agrees on 5000 for the job; fixedMode "new"
  // marks this as a new agreement for the whole job.
  changeJob("j1", (changed) =>
    logDay(changed, { date: "2025-06-10", assignments: [{ ...there, fixedMode: "new" }], note: "" }),
  );
  assert.deepEqual(amounts(), [5000, 5000]);
  changeJob("j1", (changed) => removeDay(changed, workDays("j1").find(({ date }) => date === "2025-06-10")!));
  // a_2 stands first in the list. Off the job it falls back to its 800, while a_1 is still on the
  // job and keeps the 5000 until the agreement itself ends.
  assert.deepEqual(amounts(), [800, 5000], "off the job, the day is paid by itself");
  removeJobFixed("a", "j1");
  assert.deepEqual(amounts(), [800, 800]);
});

test("a job's fixed amount that was taken back is gone, also where a day names several jobs", () => {
  start();
  storeDay("a", day("a_1", ["j1", "j2"]), null, 1000);
  removeJobFixed("a", "j2");
  const [first, second] = stored<Job[]>("jobs");
  // The 1000 were agreed for both jobs that the day names. Taking them back on j2 must not touch
  // j1, and a job without an agreement answers 0.
  assert.deepEqual([getExistingJobFixed("a", first!), getExistingJobFixed("a", second!)], [1000, 0]);
});

test("a day of several jobs is paid by the first, whatever the others log, until it leaves that one", () => {
  start();
  storeDay("a", day("a_1", ["j1", "j2"]), null, 5000);
  // Leaves the 5000 on j1 alone, the first of the two and so the one that pays for the day.
  removeJobFixed("a", "j2");
  const there = { workerId: "a", dayType: "full", mode: "day", hours: 8 } as const;
  const pay = () => stored<AttendanceRecord[]>("workerAttendance_a").map((one) => [one.jobId, one.amount]);
  changeJob("j2", (changed) => logDay(changed, { date: "2025-06-10", assignments: [there], note: "" }));
  assert.deepEqual(pay(), [["j1", 5000]]);
  changeJob("j1", (changed) => removeDay(changed, workDays("j1")[0]!));
  // When j1 lets the day go, j2 moves up as the paying job. The 5000 were agreed for j1 and do not
  // go with the day.
  assert.deepEqual(pay(), [["j2", 0]]);

  start();
  // The other way round: here the agreement lies on the second job before the day is stored.
  changeJob("j2", (changed) => setFixedPay(changed, "a", 5000));
  storeDay("a", day("a_1", ["j1", "j2"]));
  changeJob("j2", (changed) => logDay(changed, { date: "2025-06-10", assignments: [there], note: "" }));
  const [first] = stored<Job[]>("jobs");
  assert.equal(getExistingJobFixed("a", first!), 0, "the second's fixed amount is none of the first");
});

test("a morning and an afternoon on one job both stay when one of them is changed", () => {
  // Two halves of one date on one job are two records. The change has to find a_2 by the former
  // record; by date and job alone it could hit the other half.
  const parts = [day("a_2", ["j1"], plainDay("half", 8)), day("a_1", ["j1"], plainDay("half", 8))];
  start({ workerAttendance_a: parts });
  storeDay("a", { ...parts[0]!, otAmount: 50 }, parts[0]);
  assert.deepEqual(
    stored<AttendanceRecord[]>("workerAttendance_a").map(({ id, otAmount }) => [id, otAmount]),
    [
      ["a_2", 50],
      ["a_1", undefined],
    ],
  );
});

test("a day of several jobs takes the place of what each of them had", () => {
  start();
  const former = [day("a_1", ["j1"]), day("a_2", ["j2"])];
  for (const one of former) storeDay("a", one);
  // The last argument lists further records whose place the new one takes. a_1 is the former day
  // and a_2 is taken in; were a_2 left standing, the date would have two days.
  storeDay("a", day("a_1", ["j1", "j2"]), former[0], 0, [former[1]!]);
  assert.deepEqual(
    stored<AttendanceRecord[]>("workerAttendance_a").map(({ id }) => id),
    ["a_1"],
  );
  assert.deepEqual([presence("j1"), presence("j2")], [["2025-06-10: a"], ["2025-06-10: a"]]);
});

test("a full store keeps neither the day nor its job's, and says so once", () => {
  start();
  // Leaves 300 beyond what is stored, too little for the day on both sides. A save that got only
  // half way would show below as one side filled without the other.
  phone.limit = phone.size() + 300;
  assert.equal(storeDay("a", day("a_1", ["j1"])), false);
  assert.deepEqual([stored("workerAttendance_a"), workDays("j1")], [null, []]);
  assert.deepEqual(alerts, ["ذخیره حضور ناموفق بود — فضای ذخیرهسازی را آزاد کنید."]);
});

const clock = (from: string, to: string) => measuredDay([{ from, to }]);

// A plain half day counts as the morning, so 14:00 to 18:00 is other work. Halves on two jobs are
// two halves of one day; when both are there, hours in the afternoon meet the second, and a half
// on a third job takes the first. A day with an amount agreed for its job is not taken for the day
// of another job.
test("which days hold the same hours, whichever screen recorded them", () => {
  const [whole, half] = [plainDay("full", 8), plainDay("half", 8)];
  type Given = [hours: Partial<AttendanceRecord>, job?: string];
  // held are the records that are there, next is the new one, and same gives the positions in held
  // of those that hold the same hours.
  const cases: [held: Given[], next: Given, same: number[]][] = [
    [[[whole]], [whole], [0]],
    [[[whole, "j1"]], [whole, "j2"], [0]],
    [[[whole]], [clock("08:00", "17:00"), "j1"], [0]],
    [[[whole]], [clock("18:00", "22:00")], []],
    [[[whole]], [half, "j1"], [0]],
    [[[half]], [half], [0]],
    [[[half, "j1"]], [half, "j2"], []],
    [[[half]], [half, "j2"], [0]],
    [
      [
        [half, "j1"],
        [half, "j2"],
      ],
      [half, "j3"],
      [0],
    ],
    [
      [
        [half, "j1"],
        [half, "j2"],
      ],
      [half, "j2"],
      [1],
    ],
    [
      [
        [half, "j1"],
        [half, "j2"],
      ],
      [clock("14:00", "18:00"), "j3"],
      [1],
    ],
    [[[half]], [clock("14:00", "18:00")], []],
    [[[clock("08:00", "12:00")]], [clock("12:00", "17:00")], []],
    [[[clock("22:00", "06:00")]], [clock("23:00", "23:30")], [0]],
    [[[{ ...whole, date: "2025-06-09" }]], [whole], []],
    [[[{ ...clock("20:00", "02:00"), date: "2025-06-09" }, "j1"]], [clock("01:00", "05:00"), "j1"], [0]],
    [[[{ ...clock("01:00", "05:00"), date: "2025-06-11" }]], [clock("20:00", "02:00")], [0]],
    [[[{ ...clock("20:00", "02:00"), date: "2025-06-09" }]], [clock("02:00", "05:00")], []],
    [[[{ ...half, date: "2025-06-09" }]], [half], []],
    [[[{ ...whole, fixedForJob: true }, "j1"]], [whole, "j2"], []],
  ];
  // Measured spans are the same when they overlap, also across midnight. 20:00 to 02:00 of the 9th
  // meets 01:00 to 05:00 of the 10th but not 02:00 to 05:00, as touching ends do not count.
  for (const [held, next, same] of cases) {
    // map passes the position as i, so the held records are a_0, a_1 and so on. The new one gets 9
    // to stay apart from them.
    const of = ([hours, job]: Given, i: number) => day(`a_${i}`, job ? [job] : [], hours);
    const found = sameHoursOf(held.map(of), of(next, 9)).map(({ id }) => id);
    assert.deepEqual(
      found,
      same.map((i) => `a_${i}`),
      JSON.stringify([held, next]),
    );
  }
});

test("a day that is put onto another job too is paid once; an evening is added to it", () => {
  const hourly: Worker = { id: "a", name: "", payType: "hourly", wage: 100 };
  start({ workers: [hourly] });
  // replaces says that hours meeting those already there are the same presence and not a further
  // shift.
  const logOn = (jobId: string, from: string, to: string, replaces = false) =>
    changeJob(jobId, (changed) => {
      const there = { workerId: "a", ...clock(from, to) };
      logDay(changed, { date: "2025-06-10", assignments: [there], note: "", replaces });
    });
  const spans = (id: string) => workDays(id).flatMap((one) => one.assignments!.map(({ to }) => to));
  logOn("j1", "08:00", "17:00");
  logOn("j2", "08:00", "18:00", true);
  // Nine hours on j1 and ten on j2 are one presence of ten hours, 1000, and both logs then show
  // the later end.
  assert.deepEqual([accountOf(hourly).wage, spans("j1"), spans("j2")], [1000, ["18:00"], ["18:00"]]);
  logOn("j2", "18:00", "22:00");
  // Four more hours from 18:00 make 1400. They only touch the earlier span, so they are added to
  // it, and the newest stands first.
  assert.deepEqual([accountOf(hourly).wage, spans("j2")], [1400, ["22:00", "18:00"]]);
  // logged for nobody new, all of it stays
  changeJob("j2", (changed) =>
    logDay(changed, { date: "2025-06-10", assignments: [], note: "", kept: ["a"] }),
  );
  // kept names a worker whose hours stay although no assignment is given for him.
  assert.deepEqual([accountOf(hourly).wage, spans("j2").length], [1400, 2]);
  changeJob("j2", (changed) => removeDay(changed, workDays("j2")[0]!));
  // j1 goes back to the hours that it logged itself, 08:00 to 17:00, and both the longer end and
  // the evening go with j2.
  assert.deepEqual([accountOf(hourly).wage, spans("j1"), spans("j2")], [900, ["17:00"], []]);
});

/** The hours of "whole", "half" or "08-17". */
const hoursAs = (text: string): DayHours =>
  text === "whole" || text === "half"
    ? plainDay(text === "half" ? "half" : "full", 8)
    : clock(...(text.split("-").map((hour) => `${hour}:00`) as [string, string]));

/**
 * Logs hours on a job, or with "off" removes its day; hours that are there already are the same presence. An amount is for
 * the whole job.
 */
function step(jobId: string, hours: string, amount = 0): void {
  // One date can have several entries in a job's log. filter makes a list of its own, so removeDay
  // can take them out one by one while the loop runs over it.
  const held = workDays(jobId).filter(({ date }) => date === "2025-06-10");
  changeJob(jobId, (changed) => {
    if (hours === "off") for (const one of held) removeDay(changed, one);
    else {
      // An amount of 0 stands for none, and the log then decides the pay by itself.
      const fixedMode = amount ? "new" : "auto";
      const assignments = [{ workerId: "a", ...hoursAs(hours), fixedMode, amount } as const];
      logDay(changed, { date: "2025-06-10", assignments, note: "", replaces: true });
    }
  });
}

/**
 * Counts on over all tests, so no two entered days share an id. The first is a_1001, well clear of
 * the a_1 and a_2 written by hand.
 */
let entered = 1000;

/** The worker's profile records the day, as his usual one unless another amount is typed. */
function enter(jobIds: string[], hours: string, typed: number, fixed = 0): void {
  const [worker] = stored<Worker[]>("workers");
  const [date, worked] = ["2025-06-10", hoursAs(hours)];
  const linked = stored<Job[]>("jobs").filter(({ id }) => jobIds.includes(id));
  // A typed 0 means that nothing was typed, and the usual amount for these hours is taken. An
  // amount for the whole job goes in apart, as fixed.
  const pay = payOfDay(worker!, date, linked, { fixed, own: typed || usualAmount(worker!, worked) });
  const next = day(`a_${++entered}`, jobIds, { ...worked, ...pay });
  // Nothing is stored before the first day, hence the empty list. Records with the same hours are
  // looked up before the write and handed to recordDay, so that the new day is not paid beside
  // them.
  const held = stored<AttendanceRecord[]>("workerAttendance_a") ?? [];
  assert.ok(recordDay(worker!, next, fixed, sameHoursOf(held, next)));
}

/**
 * Steps as "V 08-17, K half, V off"; "profile whole 1200" and "profile:V+K half" are recorded with the worker,
 * "agreed:V whole 5000" with an amount for the whole job.
 */
function play(steps: string): void {
  // Empty pieces are dropped, so a script without steps does nothing.
  for (const one of steps.split(", ").filter(Boolean)) {
    const [where, hours, amount] = one.split(" ") as [string, string, string?];
    // "profile:V+K" gives the place "profile" and the jobs "V+K". A bare "profile" has no jobs,
    // while "agreed" must name some.
    const [place, jobs] = where.split(":");
    if (place === "profile") enter(jobs?.split("+") ?? [], hours, Number(amount ?? 0));
    else if (place === "agreed") enter(jobs!.split("+"), hours, 0, Number(amount));
    else step(where, hours, Number(amount ?? 0));
  }
}

/**
 * Round wages make the sums readable: a plain whole day is eight hours, 800 by the hour and 1000
 * by the day.
 */
const HOURLY: Worker = { id: "a", name: "", payType: "hourly", wage: 100 };
const DAILY: Worker = { ...HOURLY, payType: "daily", wage: 1000 };
const VARIABLE: Worker = { ...HOURLY, payType: "custom", wage: 900 };
const BY_JOB: Worker = { ...HOURLY, payType: "per_job", wage: 3000 };

// Hours that meet a job's own correct them, others are a further shift. After "V 08-17, K 15-17, K
// 14-16, V off" two hours are left, 200; with K 10-12 as the third step K has two spans, 400. The
// order of the jobs does not matter either: V whole and K half leave 500 without V, whichever came
// first.
test("each job keeps the hours that it logged of a day; those of several jobs count once", () => {
  const cases: [steps: string, owed: number, worker?: Worker][] = [
    ["V whole, K half, V off", 500],
    ["K half, V whole, V off", 500],
    ["V 08-17, K 15-17, V off", 200],
    ["K 15-17, V 08-17, V off", 200],
    ["V whole, K half, V half", 1000],
    ["K half, V whole, V half", 1000],
    ["V 08-17, K 15-17, V 08-15", 900],
    ["K 15-17, V 08-17, V 08-15", 900],
    ["V 08-17, K 08-19, K off", 900],
    ["V 08-17, K 13-17, L 15-17, V off", 400],
    ["K 08-14, V 12-17", 900],
    ["V 08-17, K 15-17, K off", 900],
    ["V 08-17, K 15-17, K 10-12", 900],
    ["V 08-17, K 15-17, K 14-16, V off", 200],
    ["V 08-17, K 15-17, K 10-12, V off", 400],
    ["V 16-20, K 08-17, K 18-22", 1400],
    ["V 16-20, K 08-17, K 18-22, K off", 400],
    ["V whole, K whole, L 13-17", 800],
    ["V 08-17, K 08-17, V off", 900],
    ["V 08-17, K 10-12, V 08-15", 700],
    ["V 08-17, V 08-15", 700],
    ["V whole, K half, K off", 1000],
    ["V whole, K whole, V off", 1000],
    ["profile whole, K half, K off", 1000],
    ["V half, K half, V off", 500],
    ["V 08-17, K 18-22, V off", 400],
    ["V half, K half, L half, K off", 1000],
    ["V half, K half, L half, V off", 1000],
    ["V 08-10, K 14-16, L 09-15, L off", 400],
    ["V 08-12, K 12-17, L 10-14, V off", 700],
    ["V half, K half", 1000],
    ["K half, profile half", 500],
    ["K half, profile half", 400, HOURLY],
    ["K half, profile half", 450, VARIABLE],
    ["profile:V+K half, V half", 500],
    ["K whole, profile whole, K off", 1000],
    ["profile:V whole, profile whole 1200", 1200, VARIABLE],
    ["profile:V whole, K half, V half", 900, VARIABLE],
    ["profile half, V whole", 900, VARIABLE],
    ["V 08-17, profile whole 900", 900, { ...VARIABLE, wage: 0 }],
    ["V whole, K whole, profile whole", 6000, BY_JOB],
    ["V whole 5000, K whole 4000, profile whole", 9000],
    ["profile:V+K whole, K whole 4000", 5000],
    ["V whole 5000, K whole 4000, profile:V+K whole", 9000],
    ["K whole 4000, profile:V+K half", 4500],
    ["V whole 5000, profile whole 1200", 5000, VARIABLE],
    ["profile:V+K half, K half 4000", 4500],
    ["V whole, K whole, agreed:V whole 5000", 6000],
    ["V whole 5000, K whole 4000, agreed:V+K whole 6000", 6000],
    ["profile:V half, K half, L half, V off", 1000],
    ["profile:V whole 1300, profile whole", 1300, VARIABLE],
    ["profile whole 1200, profile:V half 700, profile half", 700, VARIABLE],
    ["profile:K half, V whole, profile:V half 700", 1150, VARIABLE],
  ];
  // Unless a case names its worker, a script with clock hours is paid by the hour and any other by
  // the day. The pattern finds a digit before a hyphen, as in "08-17".
  for (const [steps, owed, worker = /\d-/.test(steps) ? HOURLY : DAILY] of cases) {
    start({ workers: [worker], jobs: ["V", "K", "L"].map((id) => job(id)) });
    play(steps);
    // Amounts for whole jobs stand beside the rest of the day: "K whole 4000, profile:V+K half" is
    // 4000 for K and half a day for V, 4500. With 5000 on V and 4000 on K the shared day pays
    // 9000.
    assert.equal(accountOf(worker).wage, owed, `${steps}, ${worker.payType}`);
  }
});

test("each job keeps its hours of a shared day whatever else is done to that", () => {
  const shared = "V 08-17, K 15-17";
  // Changes the worker's first record as his profile would. The held one serves twice, as the base
  // for corrected and as the former day for storeDay.
  const correct = (change: Partial<AttendanceRecord>) => {
    const [held] = stored<AttendanceRecord[]>("workerAttendance_a");
    storeDay("a", corrected(held!, { ...held!, ...change }), held);
  };
  // An amount of 0 takes an agreement back. On a job that never had one, it must leave the sums of
  // the shared day as they are.
  const agree = (id: string, amount: number) => changeJob(id, (one) => setFixedPay(one, "a", amount));
  // Such a record says that it is only a part for K, but not how many hours K had. With V off
  // nothing tells K's share, so all nine hours stay, 900.
  const older = { partJobIds: ["K"], fromJobWorklog: true };
  const storeOlder = (jobs = ["V", "K"]) =>
    storeDay("a", day("a_1", jobs, { ...hoursAs("08-17"), ...older }));
  // owed is the wage after the change, left the one after the further steps in then. 50 for
  // overtime on nine hours give 950, and without V there remain K's two hours and the 50, 250.
  // With 5000 agreed for V, K's two hours are paid beside it, 5200; with 5000 for K it is V's nine
  // hours, 5900.
  const cases: [what: string, first: string, change: () => void, owed: number, then: string, left: number][] =
    [
      ["overtime money typed for it", shared, () => correct({ otAmount: 50 }), 950, "V off", 250],
      ["longer on the profile", shared, () => correct(hoursAs("08-18")), 1000, "V off", 200],
      ["shorter on the profile", shared, () => correct(hoursAs("08-15")), 700, "K off", 700],
      ["an amount for the longer job", shared, () => agree("V", 5000), 5200, "V off", 200],
      ["an amount for the shorter job", shared, () => agree("K", 5000), 5900, "K off", 900],
      [
        "an amount taken back",
        "V whole 5000, K whole, profile whole",
        () => agree("V", 0),
        800,
        "V off",
        800,
      ],
      [
        "nothing agreed for another job any more",
        "V whole 5000, K whole 4000, profile whole",
        () => agree("L", 0),
        9000,
        "V off",
        4000,
      ],
      [
        "the same with halves",
        "V half 5000, K half 4000, profile:V+K half",
        () => agree("L", 0),
        9000,
        "",
        9000,
      ],
      ["an older record", "", storeOlder, 900, "V 08-15", 700],
      ["an older record", "", storeOlder, 900, "V off", 900],
      ["an older record that lost the job it was whole on", "", () => storeOlder(["K"]), 900, "K 08-12", 900],
    ];
  for (const [what, first, change, owed, then, left] of cases) {
    start({ workers: [HOURLY], jobs: ["V", "K", "L"].map((id) => job(id)) });
    play(first);
    change();
    assert.equal(accountOf(HOURLY).wage, owed, what);
    play(then);
    assert.equal(accountOf(HOURLY).wage, left, `${what}, ${then}`);
  }
});

test("who is owed less without a job's day is named before it is removed", () => {
  // The last column says whether removing that job's day costs the worker money. Of V whole and K
  // half, V takes 500 along and K nothing; of two whole days either may go, since the other still
  // holds the full day.
  const cases: [steps: string, job: string, named: boolean][] = [
    ["V whole", "V", true],
    ["V whole, K half", "V", true],
    ["V whole, K half", "K", false],
    ["V whole, K whole", "V", false],
  ];
  const isNamed = (id: string) => {
    const held = stored<Job[]>("jobs").find((one) => one.id === id)!;
    return workersLosing(held, held.workDays!.find(({ date }) => date === "2025-06-10")!).length > 0;
  };
  for (const [steps, id, named] of cases) {
    start({ workers: [DAILY], jobs: ["V", "K"].map((one) => job(one)) });
    play(steps);
    assert.equal(isNamed(id), named, `${steps}: ${id}`);
  }
  // an amount for the whole job rests on its only day, which the profile recorded
  start({ workers: [DAILY], jobs: [job("V")] });
  storeDay("a", day("a_1", ["V"], { amount: 5000, fixedForJob: true }), null, 5000);
  assert.ok(isNamed("V"));
  // A second day on the job gives the 5000 something else to rest on, so the 10th can go without
  // loss.
  storeDay("a", day("a_2", ["V"], { date: "2025-06-09", amount: 5000, fixedForJob: true }));
  assert.ok(!isNamed("V"));
});

test("whatever the jobs of a day log, correct and take back, it is worth what they have now", async () => {
  // Plays random steps and compares the wage after each with worth, a plain model that knows only
  // what each job has logged now. log takes the steps in the notation of play, so a failing round
  // can be written down as a case.
  await playSeeds("SHARED", 200, (number, log) => {
    const random = generator(number);
    const below = (n: number) => Math.floor(random() * n);
    // Two to four jobs, as below(3) gives 0, 1 or 2.
    const jobs = ["V", "K", "L", "M"].slice(0, 2 + below(3));
    const isMeasured = !!below(2);
    const worker = isMeasured ? HOURLY : DAILY;
    start({ workers: [worker], jobs: jobs.map((id) => job(id)) });
    // For each job that names the worker, the hours it holds at the moment. A job that was taken
    // off has no entry, not an empty one.
    const logged = new Map<string, string[]>();
    const some = (): string => {
      if (!isMeasured) return below(2) ? "whole" : "half";
      const from = 8 + below(9);
      // An end at least one hour after the start and no later than 18. From 16, below(2) adds 0 or
      // 1 and gives 17 or 18, so no span is empty or crosses midnight.
      const to = from + 1 + below(17 - from + 1);
      // Two digits for each hour let isCorrected compare them as text: "08" comes before "10",
      // while "8" would not.
      return [from, to].map((hour) => String(hour).padStart(2, "0")).join("-");
    };
    /** Hours apart from the job's own are a second shift; any others correct what they meet. */
    const isCorrected = (one: string, hours: string) =>
      !isMeasured || (one.slice(0, 2) < hours.slice(3) && hours.slice(0, 2) < one.slice(3));
    // By the day, a whole is 1000 and halves are 500 each, but no more than two of them count. By
    // the hour, each hour counts once however many spans cover it: 08-17 and 15-18 make ten hours,
    // 1000.
    const worth = (all: readonly string[]): number => {
      if (!isMeasured) return 500 * (all.includes("whole") ? 2 : Math.min(2, all.length));
      const isWorked = (hour: number) =>
        all.some((one) => Number(one.slice(0, 2)) <= hour && hour < Number(one.slice(3)));
      return 100 * Array.from({ length: 24 }, (_, hour) => hour).filter(isWorked).length;
    };
    for (let i = 0; i < 12; i++) {
      const id = jobs[below(jobs.length)]!;
      // Only a job that has something logged can be taken off, and then about every other time.
      const hours = logged.has(id) && !below(2) ? "off" : some();
      const held = logged.get(id) ?? [];
      log.push(`${id} ${hours}`);
      step(id, hours);
      if (hours === "off") logged.delete(id);
      else logged.set(id, [...held.filter((one) => !isCorrected(one, hours)), hours]);
      assert.equal(accountOf(worker).wage, worth([...logged.values()].flat()));
      // A job goes on naming the worker as long as it has hours, even when those of other jobs
      // cover them and it adds nothing to the wage.
      assert.deepEqual(
        jobs.filter((one) => workDays(one).some(({ workerIds }) => workerIds?.length)),
        jobs.filter((one) => logged.has(one)),
      );
    }
    // an amount for a whole job pays none of the hours, until it is taken back
    const agreed = new Set<string>();
    for (let i = 0; i < 6; i++) {
      const id = jobs[below(jobs.length)]!;
      // delete tells whether the job had an agreement: if so, it is taken back now, and if not,
      // one is made.
      if (!agreed.delete(id)) agreed.add(id);
      log.push(`${id} ${agreed.has(id) ? "agreed" : "not agreed"}`);
      changeJob(id, (one) => setFixedPay(one, "a", agreed.has(id) ? 5000 : 0));
      const others = [...logged].filter(([one]) => !agreed.has(one));
      // Agreed jobs are left out of the hours and bring 5000 each, but only if they are logged; an
      // agreement for a job without a day pays nothing. V 08-17 agreed beside K 15-17 gives 5000
      // and 200.
      const owed = worth(others.flatMap(([, hours]) => hours)) + 5000 * (logged.size - others.length);
      assert.equal(accountOf(worker).wage, owed);
    }
  });
});

test("hours within a longer day of another job, or of none, leave that day whole", () => {
  const [whole, half, long] = [plainDay("full", 8), plainDay("half", 8), clock("08:00", "17:00")];
  const hourly: Worker = { id: "a", name: "", payType: "hourly", wage: 100 };
  const daily: Worker = { ...hourly, payType: "daily", wage: 1000 };
  const logOn = (jobId: string, hours: DayHours, replaces = false) =>
    changeJob(jobId, (changed) => {
      logDay(changed, { date: "2025-06-10", assignments: [{ workerId: "a", ...hours }], note: "", replaces });
    });
  const cases: [Worker, first: DayHours, part: DayHours, owed: number][] = [
    [hourly, long, clock("15:00", "17:00"), 900],
    [hourly, long, half, 900],
    [daily, whole, half, 1000],
    [daily, whole, clock("15:00", "17:00"), 1000],
    [{ ...daily, payType: "custom" }, whole, half, 1000],
  ];
  for (const [worker, first, part, owed] of cases) {
    // The longer day is logged on j1 or stored without a job. The wage has to be the same both
    // times; only the log of j1 differs.
    for (const own of ["j1", ""]) {
      start({ workers: [worker] });
      if (own) logOn(own, first);
      else storeDay("a", day("a_1", [], first));
      const state = () => [accountOf(worker).wage, presence("j1").length, presence("j2").length];
      const what = JSON.stringify([worker.payType, own, part]);
      logOn("j2", part, true);
      assert.deepEqual(state(), [owed, own ? 1 : 0, 1], what);
      // This hour lies within the longer day too but is logged without replaces. It still must not
      // be paid on top.
      logOn("j2", clock("09:00", "10:00"));
      assert.deepEqual(state(), [owed, own ? 1 : 0, 1], `${what} logged again`);
      changeJob("j2", (changed) => removeDay(changed, workDays("j2")[0]!));
      // The hours of j2 had added nothing to the day, so taking them off costs nothing.
      assert.deepEqual(state(), [owed, own ? 1 : 0, 0], `${what} taken off`);
    }
  }

  // the job whose hours the day has still corrects them
  start({ workers: [hourly] });
  logOn("j1", long);
  logOn("j2", clock("10:00", "12:00"), true);
  logOn("j1", clock("08:00", "15:00"));
  // j1 corrects its own 08:00 to 17:00 to an end at 15:00, and the two hours of j2 lie within
  // that: seven hours, 700.
  assert.equal(accountOf(hourly).wage, 700);
  start({ workers: [hourly] });
  logOn("j1", long);
  logOn("j2", clock("08:00", "19:00"), true);
  logOn("j2", long);
  // Here j2 had stretched the day to 19:00 and then corrects itself to 17:00, which brings eleven
  // hours down to nine.
  assert.equal(accountOf(hourly).wage, 900);
});

test("a night that a job's log takes for the next date's is on that date alone", () => {
  const hourly: Worker = { id: "a", name: "", payType: "hourly", wage: 100 };
  // The two spans share the hour from 01:00 to 02:00 of the 11th. With replaces the later log
  // takes the night over: four hours, 400, and the 10th names nobody. Without it both shifts stand
  // and are paid in full, six hours and four, 1000.
  for (const [replaces, dates, owed] of [
    [true, ["2025-06-11: a", "2025-06-10: "], 400],
    [false, ["2025-06-11: a", "2025-06-10: a"], 1000],
  ] as const) {
    start({ workers: [hourly] });
    const logOn = (date: string, from: string, to: string) =>
      changeJob("j1", (changed) => {
        logDay(changed, { date, assignments: [{ workerId: "a", ...clock(from, to) }], note: "", replaces });
      });
    logOn("2025-06-10", "20:00", "02:00");
    logOn("2025-06-11", "01:00", "05:00");
    assert.deepEqual([presence("j1"), accountOf(hourly).wage], [dates, owed]);
  }
});

test("what two phones have recorded of the same hours is paid once, with the jobs of both", () => {
  const [whole, half] = [plainDay("full", 8), plainDay("half", 8)];
  const on = (id: string, hours: Partial<AttendanceRecord>, job?: string) => day(id, job ? [job] : [], hours);
  // left lists the ids and jobs that remain, owed what they pay. Of two like days the smaller id
  // stays and takes the jobs of both; of a half and a whole without jobs the whole stays. Spans
  // that differ both stay, but a common hour is paid once: 08:00 to 12:00 and 10:00 to 14:00 make
  // six hours, 600.
  const cases: [here: AttendanceRecord[], there: AttendanceRecord[], left: string[], owed: number][] = [
    [[on("a", whole, "j1")], [on("b", { ...whole, to: "17:00" }, "j2")], ["a j1,j2"], 800],
    [[on("b", whole)], [on("a", whole, "j1")], ["a j1"], 800],
    [[on("a", whole)], [on("b", clock("08:00", "17:00"), "j1")], ["a ", "b j1"], 900],
    [[on("a", clock("08:00", "12:00"))], [on("b", clock("10:00", "14:00"))], ["a ", "b "], 600],
    [[on("a", clock("09:00", "10:00"))], [on("b", clock("08:00", "12:00"))], ["a ", "b "], 400],
    [[on("a", whole)], [on("b", clock("18:00", "22:00"))], ["a ", "b "], 1200],
    [
      [on("a", clock("20:00", "02:00"))],
      [on("b", { ...clock("01:00", "05:00"), date: "2025-06-11" })],
      ["a ", "b "],
      900,
    ],
    [[on("a", half, "j1")], [on("b", half, "j2")], ["a j1", "b j2"], 800],
    [[on("a", half)], [on("b", half)], ["a "], 400],
    [[on("a", half)], [on("b", whole)], ["b "], 800],
    // one of them had said that it was two days
    [[on("a", whole, "j1")], [on("b", whole, "j2"), on("c", whole, "j3")], ["a j1,j2", "c j3"], 1600],
    [
      [on("a", whole)],
      [on("b", { ...whole, amount: 5000, fixedForJob: true, otAmount: 70 }, "j1")],
      ["a j1"],
      5070,
    ],
    [
      [on("a", whole, "j1")],
      [on("b", { ...whole, amount: 5000, fixedForJob: true }, "j2")],
      ["a j1", "b j2"],
      5800,
    ],
  ];
  for (const [here, there, left, owed] of cases) {
    // Each phone does this by itself with its own list first. If the order mattered, the two would
    // end with different records.
    for (const sides of [
      [here, there],
      [there, here],
    ] as const) {
      start();
      const once = withHoursOnce(...sides);
      const what = JSON.stringify(sides);
      // Sorted, because the order of the records may differ between the two sides.
      assert.deepEqual(once.map((one) => `${one.id} ${one.jobIds}`).sort(), left, what);
      start({ workerAttendance_a: once });
      assert.equal(accountOf({ id: "a", name: "", payType: "hourly", wage: 100 }).wage, owed, what);
    }
  }
});

test("a whole day recorded without a job is the one that the job's log then names", () => {
  start({ workerAttendance_a: [day("a_1", [], { otAmount: 70 })] });
  const there = { workerId: "a", dayType: "full", mode: "day", hours: 8 } as const;
  changeJob("j1", (changed) => logDay(changed, { date: "2025-06-10", assignments: [there], note: "" }));
  // The record keeps its id and its 70 for overtime and only gains the job. A second one beside it
  // would be another day to pay.
  assert.deepEqual(
    stored<AttendanceRecord[]>("workerAttendance_a").map(({ id, jobId, otAmount }) => [id, jobId, otAmount]),
    [["a_1", "j1", 70]],
  );
  // a logged day given to another job is no longer this one's to remove
  start();
  changeJob("j1", (changed) => logDay(changed, { date: "2025-06-10", assignments: [there], note: "" }));
  const [logged] = stored<AttendanceRecord[]>("workerAttendance_a");
  storeDay("a", { ...logged!, jobId: "j2", jobIds: ["j2"] }, logged);
  changeJob("j1", (changed) => removeDay(changed, workDays("j1")[0]!));
  assert.equal(stored<AttendanceRecord[]>("workerAttendance_a")[0]?.jobId, "j2");
});

test("hours of a day", () => {
  const plain = (type: "full" | "half", standard: number) => {
    const { to, hours } = plainDay(type, standard);
    return `${to} ${hours}`;
  };
  // The end is counted from 08:00 in whole hours, so 7.5 hours end at 15:00, and it goes no
  // further than 23:59 even for 20 hours. Half of 7.5 is rounded from 3.75 to 3.8.
  assert.deepEqual(
    [plain("full", 8), plain("half", 8), plain("full", 7.5), plain("half", 7.5), plain("full", 20)],
    ["16:00 8", "12:00 4", "15:00 7.5", "11:00 3.8", "23:59 20"],
  );
  const { from, to, hours } = measuredDay([
    { from: "08:00", to: "12:06" },
    { from: "14:00", to: "18:12" },
  ]);
  // 4 h 6 min and 4 h 12 min make 8.3 hours. from and to reach over the pause between the spans,
  // but the hours leave it out.
  assert.deepEqual([from, to, hours], ["08:00", "18:12", 8.3]);
});

test("the jobs that a day may belong to", () => {
  const jobs = [
    job("todo"),
    job("old", { status: "new" }),
    job("busy", { status: "inprogress" }),
    job("today", { status: "done", completedAt: "2025-06-10" }),
    job("before", { status: "done", completedAt: "2025-06-01" }),
    job("later", { status: "postponed" }),
    job("off", { status: "cancelled" }),
  ];
  // own are the jobs that the day names already. They are offered after the others whatever their
  // status, so that a day can keep a job that was cancelled or done long before.
  const offered = (own?: string[]) => jobsForAttendanceDate(jobs, "2025-06-10", own).map(({ id }) => id);
  assert.deepEqual(offered(), ["todo", "old", "busy", "today"]);
  assert.deepEqual(offered(["before", "off"]), ["todo", "old", "busy", "today", "before", "off"]);
});

test("the first wage pays all days before it; amounts that were typed or agreed stay", () => {
  const none = { id: "a", name: "", wage: 0 };
  // The position gives the date, from 2025-06-01 on, and the pattern holds for nine days at most.
  // A jobId among the fields is put into jobIds too.
  const days = (...fields: Partial<AttendanceRecord>[]) =>
    fields.map((one, i) =>
      day(`a_${i}`, one.jobId ? [one.jobId] : [], { date: `2025-06-0${i + 1}`, ...one }),
    );
  const fixed = { jobId: "j1", amount: 5000, fixedForJob: true };
  // The columns are the worker before, his days, the pay that is set, and the balance after it. A
  // typed 700 stays while the empty day beside it gets the new 1000, together 1700; pay by the job
  // adds nothing to the 700. With a wage of 800 from before this is not the first pay, and the
  // answer is null.
  const cases: [Partial<Worker>, Partial<AttendanceRecord>[], Partial<Worker>, number | null][] = [
    [{}, [{}, {}], { payType: "daily", wage: 1000 }, 2000],
    [{}, [{}, fixed], { payType: "daily", wage: 1000 }, 6000],
    [{}, [{}, {}], { payType: "hourly", wage: 100 }, 1600],
    [{ payType: "custom" }, [{ amount: 700 }, {}], { payType: "custom", wage: 1000 }, 1700],
    [{ payType: "custom" }, [{ amount: 700 }, {}], { payType: "daily", wage: 1000 }, 1700],
    [{ payType: "custom" }, [{ amount: 700 }], { payType: "per_job", wage: 1000 }, 700],
    [{ payType: "per_job" }, [fixed, {}], { payType: "daily", wage: 1000 }, 6000],
    [{ wage: 800 }, [{}], { payType: "daily", wage: 1000 }, null],
  ];
  for (const [former, worked, pay, owed] of cases) {
    start({ workers: [{ ...none, ...former }], workerAttendance_a: days(...worked) });
    const worker = withFirstPay({ ...none, ...former }, pay);
    assert.equal(worker && accountOf(worker).balance, owed, JSON.stringify([former, pay]));
  }
});

test("who goes over to pay by the job keeps what the days before have earned", () => {
  const daily: Worker = { id: "a", name: "", payType: "daily", wage: 1000 };
  // The day has to lie before the change of pay, which is made "now", to show that it keeps the
  // rate of its own time.
  const date = addDays(todayLocal(), -3);
  start({ workers: [daily], workerAttendance_a: [day("a_1", ["j1"], { date })] });
  const worker = withPay(daily, { payType: "per_job", wage: 500 }, "now");
  changeWorker("a", worker);
  const wage = () => accountOf(worker).wage;
  // Records a day as payOfDay values it on its date, with nothing typed for the day itself.
  const enter = (id: string, on: string, fixed = 0) => {
    const pay = payOfDay(worker, on, [stored<Job[]>("jobs")[0]!], { fixed, own: 0 });
    storeDay("a", day(id, ["j1"], { date: on, ...pay }), null, fixed);
  };
  assert.equal(wage(), 1000);
  enter("a_2", todayLocal(), 5000);
  // 1000 earned by the day before the change and 5000 agreed for the job.
  assert.equal(wage(), 6000);
  enter("a_3", addDays(date, -1));
  assert.equal(wage(), 7000, "a day remembered later is paid as the days around it");
  removeJobFixed("a", "j1");
  // Without the 5000 the job pays its usual 500 once, beside the two earlier days at 1000 each.
  assert.equal(wage(), 2500);
});
