import { isoToJalaliParts } from "../../common/jalali.ts";
import { jalaliMonth, type QuickRange, quickRange } from "../../core/report/ranges.ts";
import { buildReport, customerName, type FinancialReport } from "../../core/report/report.ts";
import { AppDB } from "../../core/store/db.ts";

/** What the parts of the report share: the range, the customer, and the last report. */

export const choice = {
  ...quickRange("this-j"),
  /** The quick range that is marked. */
  quick: "this-j" as QuickRange | "",
  /** The month of the quick month's two selects. */
  month: "",
  year: "",
  /** A customer's id, or empty for all. */
  customer: "",
};

let last: FinancialReport | null = null;

/** The last report, built first when there is none. */
export const report = (): FinancialReport => last ?? build();

function build(): FinancialReport {
  last = buildReport(choice.from, choice.to, choice.customer);
  return last;
}

/** Filled in by the page, which the parts don't import. */
export const page = { draw: () => {} };

export function loadReport(): void {
  build();
  page.draw();
}

export function setQuickRange(key: QuickRange): void {
  Object.assign(choice, quickRange(key), { quick: key });
  showMonth();
  loadReport();
}

/** The whole of the month chosen in the quick month's selects. */
export function applyJalaliMonth(): void {
  Object.assign(choice, jalaliMonth(Number(choice.year), Number(choice.month)), { quick: "" });
  loadReport();
}

export function showMonth(): void {
  const { jy, jm } = isoToJalaliParts(choice.from);
  Object.assign(choice, { year: String(jy), month: String(jm) });
}

/** The name of a transaction's or a document's customer. */
export function nameOf(customerId = ""): string {
  const found = AppDB.findById("customers", customerId);
  return customerName(customerId, new Map(found?.name ? [[customerId, found.name]] : []));
}
