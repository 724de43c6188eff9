/*
 * Tests the figures and lists of the home screen without a browser: greeting, open invoices, jobs
 * of the week, largest balances, calendar and tool box. Tests that need records put them in the
 * store with seed, call the function, and mostly compare the ids joined into one string, so that a
 * wrong order fails as well as a wrong choice.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Invoice, Job } from "../../public/common/records.ts";
import { openInvoices } from "../../public/core/invoices/open.ts";
import { Accounting } from "../../public/core/ledger/accounting.ts";
import {
  activityByDay,
  activityDotClass,
  type DayActivityEntry,
  monthGrid,
} from "../../public/shell/home/calendar.ts";
import { greeting, postponedJobs, topBalances, upcomingJobs } from "../../public/shell/home/summary.ts";
import { chosenTools, DashToolboxDefaultIds, toolTarget } from "../../public/shell/home/tools.ts";
import { seed } from "../store.ts";

const TODAY = "2025-06-10";
const job = (id: string, fields: Record<string, unknown> = {}) => ({
  id,
  title: id,
  status: "todo",
  ...fields,
});
const ids = (records: readonly { id?: unknown }[]) => records.map(({ id }) => id).join(" ");

test("the greeting follows the hour", () => {
  // The hours are taken on both sides of each change: morning begins at 5, noon at 12, evening at
  // 17 and night at 21.
  const hours = [4, 5, 11, 12, 16, 17, 20, 21].map(greeting);
  const [night, morning, noon, evening] = ["شب بخیر", "صبح بخیر", "ظهر بخیر", "عصر بخیر"];
  assert.deepEqual(hours, [night, morning, morning, noon, noon, evening, evening, night]);
});

test("an invoice is open until money and discounts cover it, by the ledger where it has a customer", () => {
  const rows = [
    {
      id: "l1",
      type: "payment",
      amount: 80,
      allocations: [{ type: "invoice", refId: "settled", amount: 80 }],
    },
    { id: "l2", type: "discount", amount: 20, refType: "invoice", refId: "settled" },
  ];
  const invoice = (id: string, fields: Partial<Invoice>): Partial<Invoice> => ({ id, total: 100, ...fields });
  // "nearly" lacks 1 and "grouped" lacks 1 of 1,000, so both are open, while the 0.005 missing
  // from "covered" is let pass. With a customer, paidAmount does not count: "settled" is closed by
  // 80 paid and 20 discounted in the ledger, and "flagged" stays open because no ledger row covers
  // it.
  seed({
    ledgerVersion: 3,
    customers: [{ id: "c", name: "رضا" }],
    ledger: rows.map((row) => ({ ...row, customerId: "c", date: TODAY, voided: false })),
    savedInvoices: [
      null,
      invoice("nearly", { paidAmount: 99 }),
      invoice("covered", { paidAmount: 99.995 }),
      invoice("free", { total: 0 }),
      { id: "grouped", total: "1,000", paidAmount: "۹۹۹" },
      invoice("settled", { customerId: "c", paidAmount: 0 }),
      invoice("flagged", { customerId: "c", paidAmount: 100 }),
    ],
  });
  assert.equal(ids(openInvoices()), "nearly grouped flagged");
});

test("the coming week is listed by day, undated jobs first, and moments count as their day", () => {
  seed({
    jobs: [
      job("last", { scheduledAt: "2025-06-17T22:00:00.000Z" }),
      job("beyond", { scheduledAt: "2025-06-18" }),
      job("yesterday", { scheduledAt: "2025-06-09" }),
      job("today", { scheduledAt: "2025-06-10T01:00" }),
      job("undated"),
      job("finished", { scheduledAt: TODAY, status: "done" }),
      job("later", { scheduledAt: "2025-06-12", status: "postponed" }),
      job("latest", { scheduledAt: "2025-07-12", status: "postponed" }),
    ],
  });
  // The 17th, seven days on, still belongs to the week and the 18th does not. Finished and
  // postponed jobs are left out.
  assert.equal(ids(upcomingJobs(TODAY)), "undated today last");
  // Postponed jobs come latest date first and have no limit of a week.
  assert.equal(ids(postponedJobs()), "latest later");
});

test("the largest accounts lead, whichever way they are open; a failing one is left out", () => {
  const nets: Record<string, number> = { a: 500, b: -900, c: 0, d: 1, e: 2, f: 3, g: 4, h: 5 };
  seed({ customers: [{ id: "broken" }, ...Object.keys(nets).map((id) => ({ id }))] });
  const error = console.error;
  // Silenced just for the call in which one account throws on purpose, and put back before the
  // assertions.
  console.error = () => {};
  const balances = topBalances(({ id }) => {
    if (id === "broken") throw new Error("no account");
    return nets[id]!;
  });
  console.error = error;
  // Sorted by size without the sign, so -900 comes before 500. The list ends after six, which
  // leaves out d with its 1.
  assert.equal(ids(balances.map(({ customer }) => customer)), "b a h g f e");
  assert.equal(topBalances(Accounting.quickCustomerNet).length, 0);
});

test("a month starts under its weekday and has its own length", () => {
  const shape = (year: number, month: number) => {
    const { blanks, days } = monthGrid(year, month);
    return [blanks, days.length, days[0]!.iso];
  };
  // Weeks begin on Saturday: 2025-03-21 is a Friday, so six blanks come before it, while
  // 2026-03-21 is a Saturday and needs none.
  assert.deepEqual(shape(1404, 1), [6, 31, "2025-03-21"]);
  assert.deepEqual(shape(1405, 1), [0, 31, "2026-03-21"]);
  // The twelfth month of the Persian year has 30 days in a leap year such as 1403, otherwise 29.
  assert.equal(shape(1403, 12)[1], 30);
  assert.equal(shape(1404, 12)[1], 29);
});

test("a day shows what is dated, under way or logged on it", () => {
  const workDays = [
    { date: `${TODAY}T08:00`, assignments: [{ workerId: "w1" }, { workerId: "gone", workerName: "حسن" }] },
    { date: TODAY, workerIds: ["w1", "w9"] },
  ];
  seed({
    workers: [{ id: "w1", name: "علی" }],
    jobs: [
      job("old", { status: "inprogress", scheduledAt: "2025-06-03" }),
      job("waiting", { scheduledAt: "2025-06-03" }),
      job("undated"),
      job("logged", { status: "done", scheduledAt: "2025-06-05", workDays }),
      job("off", { status: "cancelled", scheduledAt: TODAY, workDays }),
      job("today", { date: TODAY, status: "done" }),
    ] as unknown as Job[],
  });
  const days = activityByDay(TODAY);
  const on = (day: string): DayActivityEntry[] => days.get(day) ?? [];
  // "old" is here because it is under way, "logged" through its work days, "undated" for want of a
  // date, and "today" by its date field. The cancelled job stays out although it has both a date
  // and work days.
  assert.equal(ids(on(TODAY)), "old logged undated today");
  // The two entries for the day are merged, so w1 appears once. A worker without a record is shown
  // by the name saved in the entry, or by a general label if there is none.
  assert.deepEqual(on(TODAY)[1]!.workers, ["علی", "حسن", "نیروی حذفشده"]);
  assert.equal(on(TODAY)[3]!.done, true);
  assert.equal(ids(on("2025-06-03")), "old waiting");
  assert.deepEqual(
    [TODAY, "2025-06-03", "2025-06-05"].map((day) => activityDotClass(on(day))),
    ["live", "live", "live"],
  );
  // Without "old", the work logged on the day still earns a dot, but a job that is merely planned,
  // as on the 3rd, earns none.
  assert.equal(activityDotClass(on(TODAY).slice(1)), "work");
  assert.equal(activityDotClass(on("2025-06-03").slice(1)), "");
});

test("the tool box shows the chosen tools in their order, the user's own in place of ours", () => {
  const defaults = DashToolboxDefaultIds.join(" ");
  const own = [{ id: "wage", href: "jobs.html", label: "من" }, { id: "trash", label: "بی مقصد" }, null];
  // Nothing chosen, an empty list and unreadable text fall back to the defaults. A list with
  // unknown names does not: they are dropped, even if nothing remains.
  for (const [chosen, shown] of [
    [undefined, defaults],
    ["[]", defaults],
    ["{broken", defaults],
    [["trash", "no such tool", "wage"], "trash wage"],
    [["no such tool"], ""],
  ] as const) {
    seed({ ...(chosen && { dashToolboxIds: chosen }), dashToolboxCustom: own });
    assert.equal(ids(chosenTools()), shown);
  }
  seed({ dashToolboxIds: ["wage", "trash"], dashToolboxCustom: own });
  // The user's "wage" replaces the built-in tool of that id, but his "trash" has no href, so the
  // built-in one stays.
  assert.deepEqual(
    chosenTools().map(({ label }) => label),
    ["من", "سطل زباله"],
  );
});

test("a tool leads to a page of the application or to the web, else nowhere", () => {
  // Other schemes, addresses without a scheme and paths that climb out of the folder all end at
  // "#".
  for (const [href, target] of [
    ["jobs.html?filter=todo", "jobs.html?filter=todo"],
    ["/customers", "customers.html"],
    ["https://example.com/a", "https://example.com/a"],
    ["javascript:alert(1)", "#"],
    ["//example.com", "#"],
    ["data:text/html,x", "#"],
    ["../secret.html", "#"],
  ] as const) {
    assert.equal(toolTarget(href), target, href);
  }
});
