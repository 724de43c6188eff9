import assert from "node:assert/strict";
import { test } from "node:test";
import { addDays, todayLocal } from "../../public/common/jalali.ts";
import type { AttendanceRecord, Job, Pay, Worker } from "../../public/common/records.ts";
import { AppDB } from "../../public/core/db.ts";
import { changeJob } from "../../public/core/jobs/change.ts";
import { logDay, removeDay } from "../../public/core/jobs/day-log.ts";
import { setFixedPay } from "../../public/core/jobs/workers-pay.ts";
import { wageFromAttLocal } from "../../public/core/report/wage.ts";
import { accountOf } from "../../public/core/workers/account.ts";
import { loadWorkerAttendance } from "../../public/core/workers/attendance.ts";
import {
  payOfDay,
  plainDay,
  removeDayOf,
  removeJobFixed,
  sameDayOf,
  storeDay,
  usualAmount,
} from "../../public/core/workers/days.ts";
import { calcWageForWorker } from "../../public/core/workers/list-wage.ts";
import { withPay } from "../../public/core/workers/pay-history.ts";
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

test("whatever is done, a worker is owed what he works out on paper", () => playSeeds("WORKER", 60, play));

/** What the worker notes: each day with its pay, the amounts agreed for whole jobs, and what was paid. */
interface Paper {
  days: Map<string, { date: string; half: boolean; job: string; typed: number }>;
  pays: { since: string; pay: Pay }[];
  jobs: Map<string, { amount: number; byDay: boolean }>;
  payments: Map<string, { amount: number; owed?: number }>;
  extras: Map<string, number>;
}

function play(number: number, log: string[]): void {
  const random = generator(number);
  const below = (n: number) => Math.floor(random() * n);
  const pick = <T>(list: readonly T[]): T | undefined => list[below(list.length)];
  const today = todayLocal();
  const someDate = () => addDays(today, -below(12));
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
  const paper: Paper = {
    days: new Map(),
    pays: [{ since: "", pay: first }],
    jobs: new Map(),
    payments: new Map(),
    extras: new Map(),
  };
  const payOn = (date: string) => paper.pays.findLast(({ since }) => since <= date)!.pay;
  let made = 0;

  /** As the forms store a day; one that is there already is refused. */
  const enter = (old: AttendanceRecord | null, date: string, half: boolean, job: string, fixed: number) => {
    const hours = plainDay(half ? "half" : "full", 8);
    const linked = AppDB.list("jobs").filter(({ id }) => id === job);
    const isVariable = payOn(date).payType === "custom";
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
    if (days().some((one) => one.date === date && one.id !== day.id) || sameDayOf(days(), day))
      return "refused";
    const before = old && paper.days.get(old.id);
    assert.ok(storeDay("w", day, old, fixed));
    paper.days.set(day.id, { date, half, job, typed });
    if (fixed) paper.jobs.set(job, { amount: fixed, byDay: paper.jobs.get(job)?.byDay ?? true });
    const isLeft = before?.job && ![...paper.days.values()].some((one) => one.job === before.job);
    if (isLeft && paper.jobs.get(before.job)?.byDay) paper.jobs.delete(before.job);
    return `${day.id} ${date} ${half ? "half " : ""}${job} ${fixed} ${typed}`;
  };

  /** With its last day deleted a job keeps the amount, as one that was agreed. */
  const keepAgreed = (job: string) => {
    const agreed = paper.jobs.get(job);
    if (agreed && ![...paper.days.values()].some((one) => one.job === job)) agreed.byDay = false;
  };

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
      const goes = day.fixedByDay && !paper.jobs.has(to) && to !== job;
      return enter(day, day.date, half, to, goes ? day.amount! : 0);
    },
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
      const [job, date, dayType] = [pick(JOBS)!, someDate(), pick(["full", "half"] as const)!];
      const old = days().find((day) => day.date === date);
      if (old && old.jobId !== job) return "taken";
      const there = { workerId: "w", dayType, mode: "day", hours: dayType === "half" ? 4 : 8 } as const;
      changeJob(job, (changed) => logDay(changed, { date, assignments: [there], note: "" }));
      const { id } = days().find((day) => day.date === date)!;
      paper.days.set(id, { typed: 0, ...paper.days.get(id), date, half: dayType === "half", job });
      return `${job} ${date} ${dayType}`;
    },
    removeLogged: () => {
      const job = pick(AppDB.list("jobs"))!;
      const logged = pick(job.workDays ?? []);
      if (!logged) return;
      changeJob(job.id, (changed) => removeDay(changed, logged));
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
      changeWorker("w", withPay(worker(), pay, from));
      if (from === "start") paper.pays = [{ since: "", pay }];
      else if (from === "lastChange") paper.pays.at(-1)!.pay = pay;
      else {
        const isWorked = [...paper.days.values()].some(({ date }) => date === today);
        const since = isWorked ? addDays(today, 1) : today;
        if (paper.pays.at(-1)!.since < since) paper.pays.push({ since, pay });
        else paper.pays.at(-1)!.pay = pay;
      }
      return `${from} ${JSON.stringify(pay)}`;
    },
    pay: () => {
      const { balance } = accountOf(worker());
      const amount = (below(9) + 1) * 500;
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

  for (let step = 0; step < STEPS; step++) {
    const name = pick(Object.keys(operations))!;
    log.push(`${name} ${operations[name]!() ?? ""}`);
    check();
  }

  function check(): void {
    const worked = [...paper.days.values()];
    const own = worked.filter(({ job }) => !paper.jobs.has(job));
    const daily = own.map(({ date, half, typed }) => {
      const { payType, wage = 0 } = payOn(date);
      if (payType === "custom" && typed) return typed;
      return (
        { daily: wage, hourly: wage * 8, monthly: wage / 30, custom: wage, per_job: 0 }[payType!] *
        (half ? 0.5 : 1)
      );
    });
    const whole = [...paper.jobs].filter(([id]) => worked.some(({ job }) => job === id));
    const wage = [...daily, ...whole.map(([, { amount }]) => amount)].reduce((sum, one) => sum + one, 0);
    const terms = payTerms()(worker() as Worker);
    const rows = [...attSettlementMap(days(), [], terms).values()];
    assert.deepEqual(
      {
        account: accountOf(worker()).wage,
        list: calcWageForWorker(days(), terms),
        days: rows.reduce((sum, row) => sum + row.wage, 0),
        report: wageFromAttLocal(days(), terms),
      },
      { account: wage, list: wage, days: wage, report: wage },
    );
    const sum = (amounts: number[]) => amounts.reduce((total, one) => total + one, 0);
    const payments = [...paper.payments.values()];
    // what was paid beyond the debt is a bonus, if it was said to be one
    const surplus = payments.map(({ amount, owed = amount }) => Math.max(0, amount - owed));
    const earned = Math.max(0, wage + sum([...paper.extras.values()])) + sum(surplus);
    assert.equal(accountOf(worker()).balance, earned - sum(payments.map(({ amount }) => amount)));
  }
}
