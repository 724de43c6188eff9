/*
 * Opens a sheet that breaks one sum of the report down into its rows. The chosen kind is
 * remembered, and the sheet picks the matching entry of a table, which turns the current report
 * into title, total and rows. The row and fact helpers also serve the report's tabs, so both look
 * alike.
 */
import { html, type TemplateResult } from "lit-html";
import { formatIsoFa } from "../../common/jalali.ts";
import { faDigits, toman } from "../../common/money.ts";
import { own } from "../../common/own.ts";
import { PAYMENT_METHODS } from "../../core/ledger/receipts.ts";
import type { FinancialReport, ReportTransaction } from "../../core/report/report.ts";
import { dot, dotted } from "../../ui/dotted.ts";
import { closeButton, listSheet } from "../../ui/drawn-sheet.ts";
import { sheetList } from "../../ui/portions.ts";
import { written } from "../../ui/written.ts";
import { nameOf, report } from "./page.ts";

/** What each sum of the report is made of. */

export type Kpi = "income" | "charge" | "discount" | "bonus" | "wage" | "net";

/**
 * Set before the sheet opens, since the sheet reads it while drawing.
 */
let shown: Kpi = "income";

export function openKpiDetail(kind: Kpi): void {
  shown = kind;
  sheet.open();
}

/**
 * What the sheet needs from each kind. The sheet draws the total itself, above the rows, so rows
 * should hold just the parts; anything lit can render will do.
 */
interface Detail {
  title: string;
  subtitle: string;
  total: number;
  rows: unknown;
}

const sheet = listSheet("kpiDetail", () => {
  // The report is fetched at each draw, not kept from the moment of opening, so a newer report
  // shows at the next draw.
  const { title, subtitle, total, rows } = DETAILS[shown](report());
  return {
    title,
    body: html`<p class="muted">${subtitle}</p>
      <div class="row spread ruled total"><b>جمع</b><b class="amount">${toman(total)}</b></div>${rows}`,
    actions: closeButton(),
  };
});

/**
 * The bdi element keeps a title in another writing direction, such as a Latin name, from
 * reordering the text around it. The tone is a class name for the amount.
 */
export const moneyRow = (title: unknown, facts: unknown, amount: number, tone = ""): TemplateResult => html`
  <div class="row spread ruled"><div class="who"><b><bdi>${written(title)}</bdi></b><small>${facts}</small></div>
    <span class="amount ${tone}">${toman(amount)}</span></div>`;

/** Of a transaction: the day, whose it is, and the note; a receipt without one has its method there. */
export const factsOf = ({ date, customerId, note }: ReportTransaction): unknown =>
  dotted(formatIsoFa(date), customerId ? nameOf(customerId) : "—", own(PAYMENT_METHODS, note) ?? note);

/**
 * Narrows the transactions to one type and gives back their count along with the drawn rows, so
 * the count in a subtitle always agrees with the list. The row can be replaced where the usual
 * facts don't fit, as for wages.
 */
const listed = (
  { transactions }: FinancialReport,
  type: ReportTransaction["type"],
  empty: string,
  row = (one: ReportTransaction) => moneyRow(one.label, factsOf(one), one.amount),
) => {
  const ofType = transactions.filter((one) => one.type === type);
  const rows = sheetList("kpiRows", ofType, row, () => html`<p class="empty">${empty}</p>`, type);
  return { count: ofType.length, rows };
};

/**
 * Totals are taken from the report and not added up here. The Record type makes the compiler
 * demand an entry for every kind that is added to Kpi.
 */
const DETAILS: Record<Kpi, (report: FinancialReport) => Detail> = {
  // The names differ here: this kind lists the transactions of type "payment".
  income(report) {
    const { count, rows } = listed(report, "payment", "واریزی در این بازه نیست");
    const subtitle = `${faDigits(count)} مورد در بازه انتخابشده`;
    return { title: "جزئیات درآمد نقدی (واریزی)", subtitle, total: report.income, rows };
  },
  discount(report) {
    const { count, rows } = listed(report, "discount", "تخفیفی در این بازه نیست");
    return { title: "جزئیات تخفیفها", subtitle: `${faDigits(count)} مورد`, total: report.discount, rows };
  },
  bonus(report) {
    const { count, rows } = listed(report, "bonus", "انعامی در این بازه نیست");
    return { title: "جزئیات انعام / اضافه", subtitle: `${faDigits(count)} مورد`, total: report.bonus, rows };
  },
  wage(report) {
    // The note serves as the title, with the label in its place when it is empty, and so the facts
    // are reduced to the day.
    const row = ({ note, label, date, amount }: ReportTransaction) =>
      moneyRow(note || label, formatIsoFa(date), amount);
    const { count, rows } = listed(report, "wage", "پرداختی به نیرو در این بازه نیست", row);
    const subtitle = `${faDigits(count)} پرداخت در بازه`;
    return { title: "جزئیات هزینه نیروها", subtitle, total: report.wage, rows };
  },
  // Unlike the kinds above, this one does not list transactions of its own name. It shows two
  // groups, the customers' credit and the wages still owed, each with its own sum, under the
  // report's payable total.
  charge(report) {
    const { customerCredit, customerCreditDetails, workerOwed, workerOwedDetails } = report;
    const group = (title: string, total: number, rows: TemplateResult[], empty: string) => html`
      <div class="row spread ruled total"><b>${title}</b><b class="amount">${toman(total)}</b></div>
      ${rows.length ? rows : html`<p class="empty">${empty}</p>`}`;
    const credits = customerCreditDetails.map(({ name, amount }) => moneyRow(name, "بستانکار", amount));
    // The amount at the end of the row is what remains; earned and paid stand in the facts to
    // explain it.
    const wages = workerOwedDetails.map(({ name, earned, paid, remain }) =>
      moneyRow(name, html`کارکرد ${toman(earned)}${dot}پرداختی ${toman(paid)}`, remain),
    );
    return {
      title: "جزئیات بدهکاری",
      subtitle: "بستانکاری مشتریان + حقوق مانده نیروها (فقط نیروهای فعلی)",
      total: report.payable,
      rows: [
        group("بستانکاری مشتریان", customerCredit, credits, "مشتری بستانکار نیست"),
        group("حقوق مانده نیروها", workerOwed, wages, "نیروی طلبکار (فعلی) نیست"),
      ],
    };
  },
  // No list of transactions, just the calculation in three rows, with the result repeated as the
  // last.
  net: ({ income, wage, netCash, payCount }) => ({
    title: "خالص نقدی دوره",
    subtitle: "واریزی − هزینه نیرو",
    total: netCash,
    rows: [
      moneyRow("جمع واریزیها", `${faDigits(payCount)} تراکنش`, income),
      moneyRow("هزینه نیروها", "پرداختی در بازه", wage),
      moneyRow("خالص", "واریزی منهای نیرو", netCash),
    ],
  }),
};
