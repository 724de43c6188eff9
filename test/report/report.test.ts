/*
 * Checks the figures of buildReport, the text and JSON made from them, and the quick date ranges.
 * Most tests seed the storage first and then build the report for June 2025, because the report
 * takes its records from there and not from arguments. Two kinds of figures must be kept apart:
 * money that moved counts only within the range, while what is owed is reckoned over all time.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { exportOf, reportText } from "../../public/core/report/export.ts";
import { type QuickRange, quickRange } from "../../public/core/report/ranges.ts";
import { buildReport } from "../../public/core/report/report.ts";
import { seed } from "../store.ts";

/**
 * The id is made of type and amount, so two rows alike in both need an id of their own in fields,
 * which is spread last and wins.
 */
const row = (type: string, amount: unknown, fields: object = {}) => ({
  id: `led_${type}_${amount}`,
  type,
  amount,
  date: "2025-06-10",
  customerId: "c1",
  ...fields,
});
const STORE = {
  ledgerVersion: "3",
  customers: [
    { id: "c1", name: "رضا" },
    { id: "c2", name: "مریم" },
  ],
  workers: [{ id: "w1", name: "علی", wage: 100 }],
};
const june = (customer?: string) => buildReport("2025-06-01", "2025-06-30", customer);

test("the money of a range, and what is owed now", () => {
  seed({
    ...STORE,
    ledger: [
      row("payment", "1,000", { method: "card" }),
      row("charge", 700, { refType: "job", refId: "gone" }),
      row("discount", 40),
      row("bonus", 30),
      row("payment", 200, { customerId: "c2", date: "2025-06-12" }),
      row("payment", 5, { voided: true }),
      row("payment", 6, { date: "2025-05-31" }),
      row("wage", 70, { workerId: "w1" }),
      row("payment", 8, { customerId: "", refType: "worker", refId: "deleted" }),
    ],
    workerAttendance_w1: [{ id: "a", date: "2025-01-01", dayType: "full", hours: 8 }],
    workerPayments_w1: [
      { id: "p1", amount: 60, date: "2025-06-10", note: "هفته" },
      { id: "p2", amount: 10, date: "2025-07-10" },
    ],
    savedInvoices: [{ id: "i1", customerId: "c1", date: "2025-06-01", total: 300, separateCharge: true }],
    jobs: [
      { id: "j1", customerId: "c1", title: "سیم", amount: 500, status: "done", scheduledAt: "2025-06-02" },
      { id: "j2", customerId: "c2", title: "لوستر", amount: 90, status: "todo", scheduledAt: "2025-06-30" },
      { id: "j3", customerId: "c2", amount: 9, status: "cancelled", scheduledAt: "2025-06-30" },
    ],
  });
  // Debts ignore the range. The credit of c1 is 1000 + 6 + 40 - 700 = 346, so the payment of 31
  // May and the discount count and the bonus does not. The worker's 70 is 60 + 10, although the 10
  // was paid in July.
  const report = june();
  const { income, discount, bonus, wage, netCash, payCount, customerCredit, workerOwed, payable } = report;
  // Income is 1000 + 200: the voided 5, the 6 from May and the 8 tied to a worker stay out. Wages
  // are the 60 of workerPayments_w1 alone, not the 70 of the ledger row, and 1200 - 60 leaves
  // 1140.
  assert.deepEqual([income, discount, bonus, wage, netCash, payCount], [1200, 40, 30, 60, 1140, 2]);
  // one has paid 346 too much and the other 200; the worker has earned 100 and got 70
  assert.deepEqual([customerCredit, workerOwed, payable, report.charge], [546, 30, 576, 576]);
  // Both ends of the range belong to it, as the invoice of 1 June and the job of 30 June show. The
  // cancelled job adds neither its 9 nor itself to the count, so 500 + 90 = 590.
  assert.deepEqual(
    [report.invTotal, report.jobTotal, report.jobDoneTotal, report.jobCount],
    [300, 590, 500, 2],
  );
  assert.deepEqual(report.customers[0], {
    ...{ id: "c1", name: "رضا", income: 1000, charge: 700, discount: 40, bonus: 30 },
  });
  assert.deepEqual(
    report.daily.map((day) => [day.date, day.income, day.wage]),
    [
      ["2025-06-12", 200, 0],
      ["2025-06-10", 1000, 60],
    ],
  );
  // Newest day first; within 10 June the ledger rows keep their stored order and the worker's
  // payment follows. An empty note leaves two spaces.
  assert.deepEqual(
    report.transactions.map(({ label, note, amount }) => `${label} ${note} ${amount}`),
    [
      "واریزی  200",
      "واریزی card 1000",
      "بدهی کار  700",
      "تخفیف  40",
      "انعام  30",
      "پرداخت نیرو علی · هفته 60",
    ],
  );

  // With a customer chosen, wages and the worker's debt drop out, so net cash is her whole 200.
  const hers = june("c2");
  assert.deepEqual([hers.netCash, hers.workerOwed, hers.payable, hers.invCount], [200, 0, 200, 0]);
  // A range that ends before it begins holds no movements, yet the debt of 576 stands.
  const none = buildReport("2025-06-30", "2025-06-01");
  assert.deepEqual([none.income, none.transactions, none.payable], [0, [], 576]);

  const text = reportText(report).split("\n");
  assert.deepEqual(text.slice(1, 5), [
    "بازه: 1404/3/11 تا 1404/4/9",
    "----------------",
    "درآمد نقدی: ۱٬۲۰۰ تومان",
    "بدهکاری: ۵۷۶ تومان",
  ]);
  assert.equal(text.at(-1), "2) مریم — واریزی ۲۰۰ تومان");
  const { summary, transactions } = JSON.parse(exportOf(report));
  // The worker's payment must carry an explicit null, since an undefined customerId would vanish
  // from the JSON.
  assert.deepEqual([summary.charge, transactions.length, transactions[5].customerId], [576, 6, null]);
});

test("the report owes a worker what his own account does", () => {
  const day = { id: "a", date: "2025-06-10", dayType: "full", mode: "day", hours: 8 };
  const evening = { id: "b", date: "2025-06-10", dayType: "hours", mode: "time", hours: 4 };
  const paid = (amount: number) => ({ workerPayments_w1: [{ id: "p", amount, date: "2025-06-10" }] });
  // Both entries of the same date count: a full day is 100 and four hours of eight are 50, so 150
  // settles the account and 100 leaves 50.
  const worked = { ...STORE, workerAttendance_w1: [day, evening] };
  seed({ ...worked, ...paid(150) });
  assert.deepEqual(june().workerOwedDetails, []);
  seed({ ...worked, ...paid(100) });
  assert.equal(june().workerOwed, 50);
});

test("receipts older than the ledger count, once and with their tips once", () => {
  const receipt = (id: string, fields: object = {}) => ({
    ...{ id, customerId: "c1", amount: 1000, tipAmount: 100, date: "2025-06-10" },
    ...fields,
  });
  // Only "old" brings income, 1000 - 100 = 900, and its tip of 100. "undone" is matched to the
  // voided row led_undone, "tipped" is left to the ledger, whose bonus row gives the other 100,
  // and "late" is out of range.
  seed({
    ...STORE,
    payments: [
      receipt("old"),
      receipt("undone"),
      receipt("tipped", { ledgerId: "led_tipped" }),
      receipt("late", { date: "2025-07-10" }),
    ],
    ledger: [
      row("payment", 900, { id: "led_undone", voided: true }),
      row("bonus", 100, { paymentId: "led_tipped" }),
    ],
  });
  const { income, bonus, payCount, transactions } = june();
  assert.deepEqual([income, bonus, payCount], [900, 200, 1]);
  assert.deepEqual(
    transactions.map(({ label }) => label),
    ["انعام", "واریزی (قدیمی)"],
  );
});

test("what was paid on an invoice of nobody is income beside all other", () => {
  const sale = { id: "sale", amount: 300, date: "2025-06-10", invoiceId: "i" };
  seed({ ...STORE, payments: [sale], ledger: [row("payment", 900)] });
  assert.equal(june().income, 1200);
});

test("quick ranges", () => {
  // Esfand has 30 days in the leap year 1403 and 29 in 1402, so the first two cases end on
  // different March days. The last 30 days include today: 31 January, 28 days of February and 1
  // March.
  const cases: [QuickRange, string, string, string][] = [
    ["this-j", "2025-03-05", "2025-02-19", "2025-03-20"],
    ["this-j", "2024-03-05", "2024-02-20", "2024-03-19"],
    ["prev-j", "2025-03-25", "2025-02-19", "2025-03-20"],
    ["last30", "2025-03-01", "2025-01-31", "2025-03-01"],
    ["this-year-j", "2024-10-22", "2024-03-20", "2025-03-20"],
  ];
  for (const [key, today, from, to] of cases)
    assert.deepEqual(quickRange(key, today), { from, to }, `${key} ${today}`);
});
