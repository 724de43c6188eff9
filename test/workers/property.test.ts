/*
 * Plays random operations on one worker and three jobs and keeps a simple model of them, the
 * paper, beside the real store. Each operation changes the store through the app's own functions
 * and then the paper by rules written out here. After each step the wage by three calculations and
 * the balance of the account are compared with what the paper gives. The choices come from a
 * generator started with the play's number, so adding or reordering a random call changes what a
 * given number plays.
 */
import assert from "node:assert/strict";
import { mock, test } from "node:test";
import { addDays, todayLocal } from "../../public/common/jalali.ts";
import type { AttendanceRecord, Job, Pay, WorkDayAssignment, Worker } from "../../public/common/records.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { daysMetBy, logDay, removeDay } from "../../public/core/jobs/day-log.ts";
import { setFixedPay } from "../../public/core/jobs/workers-pay.ts";
import { AppDB } from "../../public/core/store/db.ts";
import { AppTrash } from "../../public/core/trash/trash.ts";
import { accountOf } from "../../public/core/workers/account.ts";
import { saveWorkSettings } from "../../public/core/workers/another-day.ts";
import { loadWorkerAttendance } from "../../public/core/workers/attendance.ts";
import {
  payOfDay,
  plainDay,
  removeDayOf,
  removeJobFixed,
  storeDay,
  usualAmount,
} from "../../public/core/workers/days.ts";
import { calcWageForWorker } from "../../public/core/workers/list-wage.ts";
import { firstDay, isOtherPay, withPay, workedDaysOf } from "../../public/core/workers/pay-history.ts";
import {
  addBonusOrPenalty,
  editPayment,
  loadMoney,
  payWorker,
  removeMoney,
} from "../../public/core/workers/payments.ts";
import { attSettlementMap } from "../../public/core/workers/settlement.ts";
import { changeWorker } from "../../public/core/workers/store.ts";
import { payTerms } from "../../public/core/workers/terms.ts";
import { generator, playSeeds } from "../random.ts";
import { seed } from "../store.ts";

const STEPS = 40;
const JOBS = ["j1", "j2", "j3"];

test("whatever is done, a worker is owed what he works out on paper", async () => {
  // Dates are picked relative to today and "now" decides where new terms begin, so the clock is
  // held still and moves on when nextDay ticks it.
  mock.timers.enable({ apis: ["Date"], now: new Date("2025-06-10T08:00:00Z") });
  await playSeeds("WORKER", 60, play);
  mock.timers.reset();
});

/** What holds from a date on, the oldest first. */
type Times<T> = { since: string; value: T }[];

/**
 * Dates are ISO strings, which sort as dates do. The result is there because each list begins with
 * a time since "", which comes before any date. With 8 since "" and 7 since 2025-06-05, the 4th
 * gives 8 and the 5th gives 7.
 */
const valueOn = <T>(times: Times<T>, date: string): T => times.findLast(({ since }) => since <= date)!.value;

/** The times with another value from a date on; what is the same as before is no time of its own. */
const changedSince = <T>(times: Times<T>, since: string, value: T): Times<T> =>
  [...times.filter((time) => time.since < since), { since, value }].filter(
    (time, i, all) => JSON.stringify(time.value) !== JSON.stringify(all[i - 1]?.value),
  );

/** What the worker notes: each day with its pay, the amounts agreed for whole jobs, and what was paid. */
interface Paper {
  /**
   * By the id of the attendance record. A day without a job has job "", and typed is 0 where no
   * amount of its own counts.
   */
  days: Map<string, { date: string; half: boolean; job: string; typed: number }>;
  pays: Times<Pay>;
  /** The hours of a whole day. */
  standards: Times<number>;
  /**
   * byDay marks an amount that came in with a recorded day and not by agreement on the job. Such
   * an amount goes when the job's last day is moved to another job; an agreed one stays.
   */
  jobs: Map<string, { amount: number; byDay: boolean }>;
  /**
   * owed is set when a surplus was booked as a bonus. It keeps the debt of that moment, so that a
   * later correction of the amount can be measured against it.
   */
  payments: Map<string, { amount: number; owed?: number }>;
  /**
   * Bonuses are positive and penalties negative, so a plain sum gives their effect.
   */
  extras: Map<string, number>;
}

function play(number: number, log: string[]): void {
  const random = generator(number);
  // Gives 0 to n - 1. Used as a condition, below(3) holds two times in three and !below(3) once in
  // three.
  const below = (n: number) => Math.floor(random() * n);
  const pick = <T>(list: readonly T[]): T | undefined => list[below(list.length)];
  let today = todayLocal();
  const someDate = () => addDays(today, -below(12));
  // Wages are multiples of 2400 so that the sums stay whole: a thirtieth is 80 and half of that
  // 40. The comparisons in check are exact and would trip over rounding.
  const somePay = (): Pay => ({
    payType: pick(["daily", "hourly", "monthly", "custom"] as const),
    wage: (below(9) + 1) * 2400,
  });
  const first = somePay();
  seed({
    workers: [{ id: "w", name: "علی", ...first }],
    jobs: JOBS.map((id): Job => ({ id, title: id, status: "inprogress" })),
  });
  const worker = () => AppDB.list("workers")[0]!;
  const days = () => loadWorkerAttendance("w");
  // Nothing is seeded about the working day, so the paper starts from eight hours.
  const paper: Paper = {
    days: new Map(),
    pays: [{ since: "", value: first }],
    standards: [{ since: "", value: 8 }],
    jobs: new Map(),
    payments: new Map(),
    extras: new Map(),
  };
  const payOn = (date: string) => valueOn(paper.pays, date);
  const hoursOn = (date: string) => valueOn(paper.standards, date);
  const isWorked = (date: string) => [...paper.days.values()].some((day) => day.date === date);
  /** The first day that "from now on" means. */
  const fromNow = () => (isWorked(today) ? addDays(today, 1) : today);
  let made = 0;

  /** As the forms store a day; one that is there already is refused. */
  const enter = (old: AttendanceRecord | null, date: string, half: boolean, job: string, fixed: number) => {
    const hours = plainDay(half ? "half" : "full", hoursOn(date));
    const linked = AppDB.list("jobs").filter(({ id }) => id === job);
    const isVariable = payOn(date).payType === "custom";
    // Variable pay gets an amount of its own two times in three, from 100 to 900. Otherwise the
    // usual amount is stored, as if the form had been left as it was.
    const typed = isVariable && below(3) ? (below(9) + 1) * 100 : usualAmount(payOn(date), hours);
    const day: AttendanceRecord = {
      ...old,
      id: old?.id ?? `a_${++made}`,
      date,
      ...hours,
      ...payOfDay(worker(), date, linked, { fixed, own: typed }),
      jobId: job,
      jobIds: job ? [job] : [],
    };
    // Has to come before storeDay, so that a refusal leaves both store and paper untouched.
    // Comparing the ids lets an edited day keep its own date.
    if (days().some((one) => one.date === date && one.id !== day.id)) return "refused";
    const before = old && paper.days.get(old.id);
    assert.ok(storeDay("w", day, old, fixed));
    paper.days.set(day.id, { date, half, job, typed });
    // A job that has an amount already keeps its byDay, so an agreed amount isn't turned into one
    // that leaves with the day.
    if (fixed) paper.jobs.set(job, { amount: fixed, byDay: paper.jobs.get(job)?.byDay ?? true });
    // Looked up after the day has its new job in the paper; before that, the day itself would
    // still count for the old one.
    const isLeft = before?.job && ![...paper.days.values()].some((one) => one.job === before.job);
    if (isLeft && paper.jobs.get(before.job)?.byDay) paper.jobs.delete(before.job);
    return `${day.id} ${date} ${half ? "half " : ""}${job} ${fixed} ${typed}`;
  };

  /** With its last day deleted a job keeps the amount, as one that was agreed. */
  const keepAgreed = (job: string) => {
    // Expects the day to be gone from the paper already. A day without a job passes "", for which
    // there is no amount, and nothing happens.
    const agreed = paper.jobs.get(job);
    if (agreed && ![...paper.days.values()].some((one) => one.job === job)) agreed.byDay = false;
  };

  /** Whether two days of one date have hours in common; `halves` are the half days beside the second. */
  type PaperDay = { half: boolean; job: string };
  // Days of the same job, or with one that has no job, are always the same. Days of two jobs are
  // not if either job has an amount for the whole. Two halves on two jobs fit into one date, until
  // a second half is there beside them.
  const isSame = (a: PaperDay, b: PaperDay, halves: number) => {
    const isElsewhere = !!a.job && !!b.job && a.job !== b.job;
    if (isElsewhere && (paper.jobs.has(a.job) || paper.jobs.has(b.job))) return false;
    return !(a.half && b.half && isElsewhere && halves < 2);
  };

  /** As the job's log stores a day, once the user has answered whether it is one with what is there. */
  const logOn = (job: string, date: string, dayType: "full" | "half") => {
    const next = { job, half: dayType === "half" };
    const there: WorkDayAssignment = {
      ...{ workerId: "w", dayType, mode: "day" },
      hours: hoursOn(date) / (next.half ? 2 : 1),
    };
    const worked = [...paper.days].filter(([, day]) => day.date === date);
    // Works in two passes, as the number of halves depends on which days count at all. The first
    // takes halves as 2 to get the candidates, the second uses the number found. A half on j3
    // beside halves on j1 and j2 finds two, and so meets both.
    const sameAs = (day: PaperDay) => {
      const others = worked.filter(([, one]) => one !== day && isSame(one, day, 2));
      const halves = others.filter(([, one]) => one.half).length;
      return others.filter(([, one]) => isSame(one, day, halves));
    };
    const same = sameAs(next);
    // These are taken over without asking: a day on this job unless both are halves, and a full
    // day without a job if the new one is full.
    const own = same.filter(([, day]) =>
      day.job ? day.job === job && !(day.half && next.half) : !day.half && !next.half,
    );
    // Of the rest, a day that already overlaps with one of the own days is left out: the two were
    // there together before.
    const others = same.filter(
      (one) => !own.includes(one) && !own.some(([, day]) => sameAs(day).includes(one)),
    );
    // Asked before the log changes anything, as the answer is about the days that are there now.
    // The ids are sorted because their order doesn't matter.
    const met = daysMetBy(AppDB.list("jobs").find(({ id }) => id === job)!, worker(), date, there);
    const idsOf = (days: readonly { id: string }[]) => days.map(({ id }) => id).sort();
    assert.deepEqual(
      [idsOf(met.own), idsOf(met.others)],
      [own, others].map((all) => all.map(([id]) => id).sort()),
    );
    if (others.length && !below(3)) return `${job} ${date} declined`;
    // a day that stands for those of other jobs too is not for this paper
    const replaces = others.every(([, day]) => !day.job || day.job === job) && !!below(2);
    const before = idsOf(days());
    changeJob(job, (changed) => logDay(changed, { date, assignments: [there], note: "", replaces }));
    const held = replaces ? [...met.own, ...met.others] : met.own;
    // The first day held keeps its id and takes the new values. If there was none, the new record
    // is the one whose id wasn't there before.
    const id = held[0]?.id ?? idsOf(days()).find((one) => !before.includes(one))!;
    const former = paper.days.get(id);
    for (const one of held) paper.days.delete(one.id);
    // the usual amount follows the hours
    const usual = former && usualAmount(payOn(date), plainDay(former.half ? "half" : "full", hoursOn(date)));
    // An amount that was merely the usual one becomes 0, which lets check work it out from the new
    // hours. With variable pay of 2400, a full day logged again as a half counts 1200, while a
    // typed 500 stays 500.
    const typed = former && former.typed !== usual ? former.typed : 0;
    paper.days.set(id, { ...next, date, typed });
    return `${job} ${date} ${dayType} ${held.length} ${replaces}`;
  };

  // What an operation returns goes into the log of the play. One that finds nothing to work on
  // returns nothing and leaves store and paper as they are.
  const operations: Record<string, () => unknown> = {
    record: () => enter(null, someDate(), !below(3), pick(["", ...JOBS])!, 0),
    recordFixed: () => enter(null, someDate(), !below(3), pick(JOBS)!, (below(9) + 1) * 1000),
    edit: () => {
      const day = pick(days());
      if (!day) return;
      const { half, job } = paper.days.get(day.id)!;
      return enter(day, below(2) ? day.date : someDate(), below(2) ? half : !half, job, 0);
    },
    move: () => {
      const day = pick(days());
      if (!day) return;
      const { half, job } = paper.days.get(day.id)!;
      const to = pick(JOBS)!;
      // The amount travels with the day if it came with it and the other job has none yet. If the
      // other job has one, that one stays and 0 is passed.
      const goes = day.fixedByDay && !paper.jobs.has(to) && to !== job;
      return enter(day, day.date, half, to, goes ? day.amount! : 0);
    },
    // Recording a day and removing it again must bring the balance back to where it was, with
    // nothing left over.
    recordAndTakeBack: () => {
      const before = accountOf(worker()).balance;
      const entered = enter(null, someDate(), false, "", 0);
      if (entered === "refused") return entered;
      const day = days().find(({ id }) => id === `a_${made}`)!;
      removeDayOf("w", day);
      paper.days.delete(day.id);
      assert.equal(accountOf(worker()).balance, before);
    },
    remove: () => {
      const day = pick(days());
      if (!day) return;
      removeDayOf("w", day);
      const { job } = paper.days.get(day.id)!;
      paper.days.delete(day.id);
      keepAgreed(job);
      return day.id;
    },
    log: () => {
      const date = someDate();
      // one date on one job or on several
      return JOBS.slice(below(3)).map((job) => logOn(job, date, pick(["full", "full", "half"] as const)!));
    },
    removeLogged: () => {
      const job = pick(AppDB.list("jobs"))!;
      const logged = pick(job.workDays ?? []);
      if (!logged) return;
      changeJob(job.id, (changed) => removeDay(changed, logged));
      // Deleting or replacing the entry at hand is allowed while a Map is being walked through.
      // The ids given out by enter are a_1, a_2 and so on, which can't begin with a_wl.
      for (const [id, day] of paper.days) {
        if (day.date !== logged.date || day.job !== job.id) continue;
        // what was recorded with the worker stays there as a day without a job
        if (id.startsWith("a_wl")) paper.days.delete(id);
        else paper.days.set(id, { ...day, job: "" });
      }
      keepAgreed(job.id);
      return `${job.id} ${logged.date}`;
    },
    agree: () => {
      const [job, amount] = [pick(JOBS)!, (below(9) + 1) * 1000];
      changeJob(job, (changed) => setFixedPay(changed, "w", amount));
      paper.jobs.set(job, { amount, byDay: false });
      return `${job} ${amount}`;
    },
    takeBackFixed: () => {
      const job = pick(JOBS)!;
      removeJobFixed("w", job);
      paper.jobs.delete(job);
      return job;
    },
    anotherWage: () => {
      const pay = somePay();
      const from = pick(["now", "lastChange", "start"] as const)!;
      // Worked out before the worker changes, since the change itself would move what lastChange
      // finds.
      const since = { start: "", lastChange: lastChange(isOtherPay), now: fromNow() }[from];
      changeWorker("w", withPay(worker(), pay, from));
      paper.pays = changedSince(paper.pays, since, pay);
      return `${from} ${JSON.stringify(pay)}`;
    },
    anotherDay: () => {
      const hours = pick([6, 7, 8, 10])!;
      const isAway = !below(3);
      // A worker who lies in the trash while the working day changes must have the new hours from
      // the same day on once he is restored.
      const entry = isAway && AppTrash.softDeleteWorker(worker());
      setDay(hours, "now");
      if (entry) assert.ok(AppTrash.restore(entry.id));
      paper.standards = changedSince(paper.standards, fromNow(), hours);
      return `${hours} ${isAway ? "away" : ""}`;
    },
    // A wrong value is saved and put right with the same starting point. The paper isn't touched,
    // so check proves that the detour leaves no trace in the pay.
    anotherDayBySlip: () => {
      const { value } = paper.standards.at(-1)!;
      const from = paper.standards.length > 1 ? "lastChange" : "start";
      setDay(pick([6, 7, 10])!, from);
      setDay(value, from);
      return from;
    },
    nextDay: () => {
      mock.timers.tick(86_400_000);
      today = todayLocal();
      return today;
    },
    pay: () => {
      const { balance } = accountOf(worker());
      const amount = (below(9) + 1) * 500;
      // With a balance of 1000 and 2500 paid, 1500 is surplus and owed becomes 1000. Without a
      // surplus owed stays undefined, and check then finds no bonus.
      const surplus = below(2) && balance >= 0 ? Math.max(0, amount - balance) : 0;
      payWorker(worker(), { date: today, amount, note: "" }, surplus);
      paper.payments.set(loadMoney("payments", "w")[0]!.id, {
        amount,
        owed: surplus ? amount - surplus : undefined,
      });
      return `${amount} ${surplus}`;
    },
    correctPayment: () => {
      const payment = pick(loadMoney("payments", "w"));
      if (!payment) return;
      const amount = (below(9) + 1) * 500;
      editPayment(worker(), payment.id, { amount, note: "", date: today });
      // owed is left alone. In that example, a correction to 4000 makes the bonus 3000, and one to
      // 500 makes it 0.
      paper.payments.get(payment.id)!.amount = amount;
      return `${payment.id} ${amount}`;
    },
    removePayment: () => {
      const payment = pick(loadMoney("payments", "w"));
      if (!payment) return;
      removeMoney("payments", worker(), payment.id);
      paper.payments.delete(payment.id);
    },
    bonusOrPenalty: () => {
      const kind = below(2) ? "bonuses" : "penalties";
      const amount = (below(9) + 1) * 3000;
      addBonusOrPenalty(kind, worker(), amount, "");
      paper.extras.set(loadMoney(kind, "w")[0]!.id, kind === "bonuses" ? amount : -amount);
      return `${kind} ${amount}`;
    },
  };

  // This and setDay stand below the operations that call them, which works because no operation
  // runs before the loop.
  const lastChange = (isOther: typeof isOtherPay) =>
    firstDay("lastChange", [workedDaysOf(worker())], isOther);
  const setDay = (standardDayHours: number, from: "now" | "lastChange" | "start") =>
    assert.ok(saveWorkSettings({ standardDayHours, otMode: "daily", otHourlyRate: 0 }, from));

  for (let step = 0; step < STEPS; step++) {
    const name = pick(Object.keys(operations))!;
    log.push(`${name} ${operations[name]!() ?? ""}`);
    check();
  }
  // another phone has settings of its own
  if (worker().workSettings)
    AppDB.put("workSettings", { standardDayHours: 12, otMode: "daily", otHourlyRate: 0 });
  // The twelve hours just stored must not change the result, as the worker has settings of his
  // own.
  check();

  function check(): void {
    const worked = [...paper.days.values()];
    // Days paid one by one, those without a job among them. The days of a job with an amount for
    // the whole bring nothing here.
    const own = worked.filter(({ job }) => !paper.jobs.has(job));
    const daily = own.map(({ date, half, typed }) => {
      const { payType, wage = 0 } = payOn(date);
      if (payType === "custom" && typed) return typed;
      // The amount for a full day, then halved for a half one. An hourly 2400 with eight standard
      // hours is 19,200, and half of that 9600.
      return (
        { daily: wage, hourly: wage * hoursOn(date), monthly: wage / 30, custom: wage, per_job: 0 }[
          payType!
        ] * (half ? 0.5 : 1)
      );
    });
    // An amount for a whole job counts once, however many days it has, and not at all while it has
    // none.
    const whole = [...paper.jobs].filter(([id]) => worked.some(({ job }) => job === id));
    const wage = [...daily, ...whole.map(([, { amount }]) => amount)].reduce((sum, one) => sum + one, 0);
    const terms = payTerms()(worker() as Worker);
    const rows = [...attSettlementMap(days(), [], terms).values()];
    // The account, the worker list and the sum of the single days take separate ways to the wage,
    // and have to agree here.
    assert.deepEqual(
      {
        account: accountOf(worker()).wage,
        list: calcWageForWorker(days(), terms),
        days: rows.reduce((sum, row) => sum + row.wage, 0),
      },
      { account: wage, list: wage, days: wage },
    );
    const sum = (amounts: number[]) => amounts.reduce((total, one) => total + one, 0);
    const payments = [...paper.payments.values()];
    // what was paid beyond the debt is a bonus, if it was said to be one
    const surplus = payments.map(({ amount, owed = amount }) => Math.max(0, amount - owed));
    // Penalties can't take the earnings below 0, but the surplus bonus is added after that limit.
    // A wage of 2400 with a penalty of 6000 and a surplus of 500 gives 500. Inside the limit it
    // would be lost, and the payment would leave a debt.
    const earned = Math.max(0, wage + sum([...paper.extras.values()])) + sum(surplus);
    assert.equal(accountOf(worker()).balance, earned - sum(payments.map(({ amount }) => amount)));
  }
}
