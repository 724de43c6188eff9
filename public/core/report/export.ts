/*
 * Turns a finished report into the forms that leave the application: indented JSON with a file
 * name to match, and a plain Persian text of the totals and the leading customers. No sums are
 * made here; both forms take their figures from the report as given.
 */
import { formatIsoFa } from "../../common/jalali.ts";
import { toman } from "../../common/money.ts";
import type { FinancialReport } from "./report.ts";

/** The report outside the application: as data, and as a text to send. */

export function exportOf(report: FinancialReport, now = new Date()): string {
  const { from, to, income, charge, discount, bonus, wage, netCash, customers, daily, transactions } = report;
  const data = {
    app: "pelmaro",
    type: "financial-report",
    version: 1,
    exportedAt: now.toISOString(),
    range: { from, to },
    summary: { income, charge, discount, bonus, wage, netCash },
    customers,
    daily,
    transactions,
  };
  return JSON.stringify(data, null, 2);
}

/**
 * An empty bound is an open one and is written as "all", so a report without either bound is named
 * report-all-all.json.
 */
export const exportName = ({ from, to }: FinancialReport): string =>
  `report-${from || "all"}-${to || "all"}.json`;

const LINE = "----------------";

export function reportText(report: FinancialReport): string {
  // Relies on the order buildReport gives the customers, highest income first; in any other order
  // these would not be the ten best.
  const best = report.customers.slice(0, 10);
  return [
    "گزارش مالی پلمارو",
    `بازه: ${formatIsoFa(report.from)} تا ${formatIsoFa(report.to)}`,
    LINE,
    `درآمد نقدی: ${toman(report.income)}`,
    `بدهکاری: ${toman(report.payable)}`,
    `  بستانکاری مشتریان: ${toman(report.customerCredit)}`,
    `  حقوق مانده نیروها: ${toman(report.workerOwed)}`,
    `تخفیف: ${toman(report.discount)}`,
    `انعام: ${toman(report.bonus)}`,
    `هزینه نیرو: ${toman(report.wage)}`,
    `خالص نقدی: ${toman(report.netCash)}`,
    `فاکتورها: ${report.invCount} / ${toman(report.invTotal)}`,
    `کارها: ${report.jobCount} / ${toman(report.jobTotal)}`,
    LINE,
    "برترین مشتریها:",
    ...best.map(({ name, income }, i) => `${i + 1}) ${name} — واریزی ${toman(income)}`),
  ].join("\n");
}
