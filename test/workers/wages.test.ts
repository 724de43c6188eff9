/*
 * Checks what worked days earn, first with a table of months that goes through the worker list,
 * the account and the single days, then with changed work settings, payments and overtime. Days
 * are written oldest first and turned into records by month, the pay and settings go through
 * payTerms, and the calculations get both. The three rules differ in places, and the table records
 * each difference as its own number. Where payTerms is called without jobs it relies on the store,
 * so seeding has to come first.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type {
  AttendanceRecord,
  Job,
  Worker,
  WorkerPayment,
  WorkSettings,
} from "../../public/common/records.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { saveWorkSettings, touchesWorkedDays } from "../../public/core/workers/another-day.ts";
import { calcWageForWorker } from "../../public/core/workers/list-wage.ts";
import { attSettlementMap } from "../../public/core/workers/settlement.ts";
import { earnedWith, newestDaysFirst, payTerms } from "../../public/core/workers/terms.ts";
import { calcOtBreakdown, wageFromAtt } from "../../public/core/workers/wage.ts";
import { seed } from "../store.ts";

type Day = Partial<AttendanceRecord>;
const full: Day = { dayType: "full", mode: "day", hours: 8 };
const half: Day = { dayType: "half", mode: "day", hours: 4 };
const hours = (worked: number): Day => ({ dayType: "hours", mode: "time", hours: worked });
/**
 * jobId is set last, so it wins over one in the day passed in.
 */
const on = (jobId: string, day: Day = full): Day => ({ ...day, jobId });

/** Days from the first of the month on. */
const month = (days: Day[]): AttendanceRecord[] =>
  newestDaysFirst(
    days.map((day, i) => ({ id: `a_${i + 10}`, date: `2025-06-${String(i + 1).padStart(2, "0")}`, ...day })),
  );

interface Case {
  name: string;
  pay: Partial<Worker>;
  /**
   * Oldest first: index 0 is 2025-06-01, index 1 the 2nd. The dates in earlierPay refer to these.
   */
  days: Day[];
  /** By the worker list, the account and the single days. */
  wages: [list: number, account: number, days: number];
  /**
   * Amounts for whole jobs by job id. A job that is missing here has none, which differs from one
   * that holds 0.
   */
  fixed?: Record<string, number>;
  settings?: Partial<WorkSettings>;
}

const hourly = { payType: "hourly", wage: 100_000 } as const;
const perJob = { payType: "per_job", wage: 2_000_000 } as const;
const custom = { payType: "custom", wage: 0 } as const;
const byTheHour = (otHourlyRate: number) => ({ otMode: "hourly", otHourlyRate }) as const;

/**
 * Overtime is judged over the month by the account: 8, 8 and 12 hours are 28 against 24, and the 4
 * beyond are half a day, 500,000, or 600,000 at a rate of 150,000. List and single days leave it
 * out. The list also reckons with eight hours whatever the settings say: 5 hours are 625,000
 * there, but 500,000 with a standard day of ten. For j2 by the job the list takes the usual
 * 2,000,000, the others the 3,000,000 held by its earliest day.
 */
const CASES: Case[] = [
  { name: "nothing worked", pay: {}, days: [], wages: [0, 0, 0] },
  {
    name: "by the day: a half and a short day; overtime money as typed",
    pay: { wage: 1_000_000 },
    days: [{ ...full, otAmount: 50_000 }, half, hours(4)],
    wages: [2_050_000, 2_050_000, 2_050_000],
  },
  {
    name: "four hours beyond three days are half a day",
    pay: { wage: 1_000_000 },
    days: [full, full, { ...full, hours: 12 }],
    wages: [3_000_000, 3_500_000, 3_000_000],
  },
  {
    name: "the same by an hourly rate",
    pay: { wage: 1_000_000 },
    days: [full, full, { ...full, hours: 12 }],
    settings: byTheHour(150_000),
    wages: [3_000_000, 3_600_000, 3_000_000],
  },
  {
    name: "the same by the hour without a rate",
    pay: { wage: 1_000_000 },
    days: [full, full, { ...full, hours: 12 }],
    settings: byTheHour(0),
    wages: [3_000_000, 3_500_000, 3_000_000],
  },
  {
    name: "a standard day of ten hours, which the list doesn't know",
    pay: { wage: 1_000_000 },
    days: [hours(5), { ...full, hours: 10 }],
    settings: { standardDayHours: 10 },
    wages: [1_625_000, 1_500_000, 1_500_000],
  },
  {
    name: "by the month: a day is a thirtieth",
    pay: { payType: "monthly", wage: 30_000_000 },
    days: [full, half],
    wages: [1_500_000, 1_500_000, 1_500_000],
  },
  {
    name: "by the hour: nine hours are all paid alike",
    pay: hourly,
    days: [hours(9)],
    wages: [900_000, 900_000, 900_000],
  },
  {
    name: "by the hour with a rate: short days bring no overtime",
    pay: hourly,
    days: [hours(5), hours(5), hours(5)],
    settings: byTheHour(150_000),
    wages: [1_500_000, 1_500_000, 1_500_000],
  },
  {
    name: "by the hour, beside a job with a fixed amount",
    pay: hourly,
    days: [on("j1"), full, full],
    fixed: { j1: 2_000_000 },
    wages: [3_600_000, 3_600_000, 3_600_000],
  },
  {
    name: "variable pay: an amount counts as typed, for a half day and by the clock too",
    pay: custom,
    days: [
      { ...full, amount: 800_000 },
      { ...half, amount: 400_000 },
      { ...hours(12), amount: 500_000 },
    ],
    wages: [1_700_000, 1_700_000, 1_700_000],
  },
  {
    name: "variable pay without an amount: the usual one",
    pay: { ...custom, wage: 500_000 },
    days: [half],
    wages: [250_000, 250_000, 250_000],
  },
  {
    name: "by the job: once a job, from its earliest day, with everybody's overtime money",
    pay: perJob,
    days: [
      on("j1"),
      on("j1"),
      { ...on("j2"), amount: 3_000_000, fixedForJob: true },
      { ...on("j2"), otAmount: 100_000 },
    ],
    wages: [4_100_000, 5_100_000, 5_100_000],
  },
  {
    name: "by the job, a day without one: only list and day pay it",
    pay: perJob,
    days: [{ ...full, otAmount: 50_000 }],
    wages: [2_050_000, 0, 2_050_000],
  },
  {
    name: "a fixed amount on the job makes all of its days one",
    pay: { wage: 1_000_000 },
    days: [on("j1"), { ...on("j1"), otAmount: 200_000 }, full],
    fixed: { j1: 3_000_000 },
    wages: [4_200_000, 4_200_000, 4_200_000],
  },
  {
    name: "a job that holds 0 pays 0, not the usual amount",
    pay: perJob,
    days: [on("j1")],
    fixed: { j1: 0 },
    wages: [0, 0, 0],
  },
  {
    name: "the day's amount goes before the job's",
    pay: { wage: 1_000_000 },
    days: [{ ...on("j1"), amount: 700_000 }],
    fixed: { j1: 900_000 },
    wages: [700_000, 700_000, 700_000],
  },
  {
    name: "a shift that ends the next day",
    pay: hourly,
    days: [{ ...hours(0), ranges: [{ from: "18:00", to: "06:00" }] }],
    wages: [1_200_000, 1_200_000, 1_200_000],
  },
  {
    name: "half of a day of seven and a half hours is stored in tenths, which is no overtime",
    pay: { wage: 1_000_000 },
    days: [{ ...half, hours: 3.8 }],
    settings: { standardDayHours: 7.5 },
    wages: [500_000, 500_000, 500_000],
  },
  {
    name: "another wage since the third: what was worked before keeps its own, overtime and all",
    pay: { wage: 1_600_000, earlierPay: [{ before: "2025-06-03", payType: "hourly", wage: 100_000 }] },
    days: [hours(5), { ...full, hours: 10 }, full, half],
    wages: [3_900_000, 3_900_000, 3_900_000],
  },
  {
    name: "by the job since the third: the day before on the same job stays a day",
    pay: { ...perJob, earlierPay: [{ before: "2025-06-03", payType: "daily", wage: 1_000_000 }] },
    days: [on("j1"), on("j2"), on("j1"), on("j1")],
    fixed: { j1: 3_000_000 },
    wages: [5_000_000, 5_000_000, 5_000_000],
  },
  {
    name: "a job that runs on over a raise has the usual amount of its start",
    pay: { ...perJob, earlierPay: [{ before: "2025-06-02", payType: "per_job", wage: 1_000_000 }] },
    days: [on("j1"), on("j1"), on("j2")],
    wages: [3_000_000, 3_000_000, 3_000_000],
  },
];

test("a worked month, by each of the three rules", async (t) => {
  for (const { name, pay, days, wages, fixed = {}, settings = {} } of CASES) {
    await t.test(name, () => {
      // Asks whether the id is in fixed and not whether its amount is truthy, or the job that
      // holds 0 would be seeded as one without an amount.
      const jobs = ["j1", "j2"].map((id) => ({
        id,
        workerFixedPay: id in fixed ? { w: fixed[id] } : undefined,
      }));
      seed({ workSettings: settings, jobs });
      // An entry of earlierPay holds for days before its date, that date excluded. With hourly pay
      // before 2025-06-03, the 5 and 10 hours of the first two days are 1,500,000, and the daily
      // 1,600,000 with its half brings the rest of 3,900,000.
      const terms = payTerms()({ id: "w", name: "", ...pay });
      const worked = month(days);
      // No payments are passed, as just the wage of each row is wanted here.
      const byDay = [...attSettlementMap(worked, [], terms).values()].reduce(
        (sum, { wage }) => sum + wage,
        0,
      );
      // In the order of wages: list, account, days.
      const found = [calcWageForWorker(worked, terms), wageFromAtt(worked, terms), byDay];
      assert.deepEqual(found, wages);
    });
  }
});

test("another overtime rate from now on leaves what was earned, and for all days pays it anew", () => {
  const days = month([{ ...full, hours: 12 }]);
  seed({ workers: [{ id: "w", name: "", wage: 800 }], workerAttendance_w: days });
  const earned = () => wageFromAtt(days, payTerms()(AppDB.list("workers")[0]!));
  // Twelve hours at a daily 800 are the day and 4 hours of overtime. At the old terms these are
  // worth 100 each, which makes 1200. Counted from the start, the new rate of 500 makes it 2800.
  for (const [from, wage] of [
    ["now", 1200],
    ["start", 2800],
  ] as const) {
    saveWorkSettings({ standardDayHours: 8, otMode: "hourly", otHourlyRate: 500 }, from);
    assert.equal(earned(), wage, from);
    // a phone that never had these settings
    AppDB.remove("workSettings");
    // The shared settings are gone now, so the same wage shows that the terms of the worked days
    // don't depend on them.
    assert.equal(earned(), wage, from);
  }
});

test("a working day put right counts from its own day on, though another wage began then too", () => {
  const day = (standardDayHours: number) => ({ standardDayHours, otMode: "daily", otHourlyRate: 0 }) as const;
  const pay = { payType: "daily", wage: 800, workSettings: day(7) } as const;
  // Three periods come out of this: eight hours before the 2nd, seven on the 2nd, and from the 3rd
  // on six hours together with a wage of 900 instead of 800.
  const earlier = [
    { before: "2025-06-02", ...pay, workSettings: day(8) },
    { before: "2025-06-03", ...pay },
  ];
  const worker = { id: "w", name: "", ...pay, wage: 900, workSettings: day(6), earlierPay: earlier };
  // The days have 8, 7 and 6 hours, one in each period, each as long as the working day of its
  // time.
  seed({
    workers: [worker],
    workerAttendance_w: month([full, { ...full, hours: 7 }, { ...full, hours: 6 }]),
  });
  // The working day of each period, the oldest first and the current one last. Inside this test
  // the name hides the helper of the same name above.
  const hours = () => {
    const { earlierPay = [], ...now } = AppDB.list("workers")[0]!;
    return [...earlierPay, now].map(({ workSettings }) => workSettings?.standardDayHours);
  };
  assert.ok(saveWorkSettings(day(7), "lastChange"));
  assert.deepEqual(hours(), [8, 7, 7]);
  // After the first correction the last two periods both have seven hours, yet this one must again
  // reach back to the 3rd and leave the 2nd alone.
  assert.ok(saveWorkSettings(day(6), "lastChange"));
  assert.deepEqual(hours(), [8, 7, 6]);
});

test("since when another working day counts is asked where days were worked", () => {
  const worker = { id: "w", name: "", createdAt: "2025-01-01T08:00:00Z" };
  const settings = { standardDayHours: 7, otMode: "daily", otHourlyRate: 0 } as const;
  for (const [records, isAsked] of [
    [{}, false],
    [{ workerAttendance_w: month([full]) }, true],
  ] as const) {
    // The worker is the same both times. What decides is whether he has a recorded day that the
    // other hours could affect.
    seed({ workers: [worker], ...records });
    assert.equal(touchesWorkedDays(settings), isAsked);
  }
});

test("payments settle the oldest days first; a job's later days follow its first", () => {
  const paid = (amount: number): WorkerPayment[] => [{ id: "p", amount, date: "" }];
  const settle = (pay: Partial<Worker>, days: Day[], amount: number) => {
    seed();
    // The empty list means that no job has an amount of its own, so work by the job counts at the
    // usual wage.
    const terms = payTerms([] as Job[])({ id: "w", name: "", ...pay });
    const rows = attSettlementMap(month(days), paid(amount), terms);
    // The rows come out oldest first, although month hands the days over newest first.
    return [...rows.values()].map(({ status, remain }) => `${status} ${remain}`);
  };
  const job = (day: Day = {}) => ({ ...on("j1"), ...day });
  // 150 paid on three days of 100 settles the first, leaves 50 on the second and doesn't reach the
  // third. Days of one job share one debt: with 200 of 500 paid, both show the same 300, which
  // must not be added up. Overtime money of a later day is a debt of its own, so 20 stays open
  // once the 500 is paid. A day that earned 0 is unpaid, not settled.
  const cases: [Partial<Worker>, Day[], number, string[]][] = [
    [{ wage: 100 }, [full, full, full], 150, ["settled 0", "partial 50", "unpaid 100"]],
    [{ wage: 100 }, [full], 900, ["settled 0"]],
    [{ ...perJob, wage: 500 }, [job(), job(), job()], 500, ["settled 0", "settled 0", "settled 0"]],
    [{ ...perJob, wage: 500 }, [job(), job()], 200, ["partial 300", "partial 300"]],
    [{ ...perJob, wage: 500 }, [job(), job()], 0, ["unpaid 500", "unpaid 500"]],
    [{ ...perJob, wage: 500 }, [job(), job({ otAmount: 20 })], 500, ["settled 0", "unpaid 20"]],
    [custom, [full], 100, ["unpaid 0"]],
  ];
  for (const [pay, days, amount, expected] of cases)
    assert.deepEqual(settle(pay, days, amount), expected, JSON.stringify([days, amount]));
});

test("the account: penalties never make a worker owe; overtime is explained", () => {
  // Settings that aren't an object must not break the reckoning; the figures below rest on a day
  // of eight hours.
  seed({ workSettings: "damaged" });
  const terms = payTerms([])({ id: "w", name: "", wage: 800 });
  const days = month([{ ...full, hours: 12, otAmount: 30 }, half]);
  const sum = (amount: number, fields = {}) => [{ id: "", date: "", amount, ...fields }];
  // 800 and 70 less 5000 would be below 0 and stops there.
  assert.equal(earnedWith(800, sum(70), sum(5000)), 0);
  // A bonus that belongs to a payment is added after that limit, so the penalty can't eat it up.
  assert.equal(earnedWith(800, sum(70, { ofPayment: "p" }), sum(5000)), 70);
  // A full and a half day are 1.5 units, for which 12 hours are expected. With 12 and 4 worked
  // there are 4 too many, half a day's wage of 800. The 30 typed in by hand is shown apart and not
  // added to money.
  assert.deepEqual(calcOtBreakdown(days, terms), {
    units: 1.5,
    hours: 16,
    expected: 12,
    overtime: 4,
    money: 400,
    manual: 30,
  });
});
