/*
 * Turns a finished report into the content of whichever tab is open. A table gives each view its
 * label and drawing function, and most of the lists share one card with a heading, a count and a
 * text for when it is empty. Nothing is stored here; the summary's sums lead on to the detail
 * sheet.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { invoiceWorth } from "../../common/currency.ts";
import { formatIsoFa } from "../../common/jalali.ts";
import { faDigits, toman } from "../../common/money.ts";
import type { Invoice, Job } from "../../common/records.ts";
import { statusLook } from "../../core/jobs/record.ts";
import { dayOf } from "../../core/ledger/values.ts";
import type {
  FinancialReport,
  ReportCustomerRow,
  ReportDayRow,
  ReportTransaction,
} from "../../core/report/report.ts";
import { dot, dotted } from "../../ui/dotted.ts";
import { sheetList } from "../../ui/portions.ts";
import { factsOf, type Kpi, moneyRow, openKpiDetail } from "./details.ts";
import { nameOf } from "./page.ts";

/** The five views of a report. */

const heading = (title: string, badge?: string): TemplateResult =>
  html`<h2 class="report-heading">${title} ${badge ? html`<span class="badge plain">${badge}</span>` : nothing}</h2>`;

/**
 * The id names the list, so two panels in the same view need different ones; documents gives its
 * second panel its own for that reason. The badge is passed in ready-made because it may count
 * more than the records handed over.
 */
const panel = <T>(
  title: string,
  badge: string,
  records: readonly T[],
  row: (record: T) => unknown,
  empty: string,
  id = "reportRows",
): TemplateResult => html`
  <div class="card">${heading(title, badge)}
    ${sheetList(id, records, row, () => html`<p class="empty">${empty}</p>`, title)}</div>`;

/**
 * The drawing functions can be named here before they appear because function declarations are
 * hoisted; as const arrows they would fail when the module loads.
 */
export const TABS: Record<string, { label: string; draw(report: FinancialReport): unknown }> = {
  summary: { label: "خلاصه", draw: summary },
  customers: { label: "به تفکیک مشتری", draw: byCustomer },
  daily: { label: "روزانه", draw: byDay },
  tx: { label: "تراکنشها", draw: transactions },
  docs: { label: "فاکتور و کار", draw: documents },
};

function summary(report: FinancialReport): TemplateResult {
  const { from, to, invCount, invTotal, jobCount, jobTotal, jobDoneTotal } = report;
  const fact = (label: string, value: unknown) =>
    html`<div class="row spread ruled"><span>${label}</span><b>${value}</b></div>`;
  // A row that opens the breakdown of its sum, unlike fact, which just shows a value. The payable
  // total and its two parts all open the "charge" sheet, because it lists both groups together.
  const sum = (label: string, amount: number, kind: Kpi) => html`
    <button class="row spread ruled sum-row" type="button" @click=${() => openKpiDetail(kind)}>
      <span>${label}</span><b class="amount">${toman(amount)} ›</b></button>`;
  return html`<div class="card">${heading("خلاصه دوره")}
    ${fact("بازه (شمسی)", `${formatIsoFa(from)} تا ${formatIsoFa(to)}`)}
    ${sum("درآمد نقدی", report.income, "income")}
    ${sum("بدهکاری", report.payable, "charge")}
    ${sum("— بستانکاری مشتریان", report.customerCredit, "charge")}
    ${sum("— حقوق پرداختنشده نیروها", report.workerOwed, "charge")}
    ${sum("تخفیف دادهشده", report.discount, "discount")}
    ${sum("انعام دریافتی", report.bonus, "bonus")}
    ${sum("هزینه نیرو", report.wage, "wage")}
    ${sum("خالص نقدی", report.netCash, "net")}
    ${fact("فاکتورهای بازه", html`${faDigits(invCount)}${dot}${toman(invTotal)}`)}
    ${fact("کارهای بازه", html`${faDigits(jobCount)}${dot}${toman(jobTotal)}`)}
    ${fact("کارهای انجامشده", toman(jobDoneTotal))}
    <p class="muted">نکته: بدهکاری = آنچه شما بدهکارید (بستانکاری مشتریان + حقوق مانده نیروها). خالص نقدی = واریزی دوره − پرداخت به نیرو در بازه.</p></div>`;
}

function byCustomer({ customers }: FinancialReport): TemplateResult {
  // The longest bar belongs to the highest income. The floor of 1 keeps the division valid when
  // there is no customer or no income: with 300 and 200 the bars are 100% and 67%, and with zeros
  // alone they are all 0%.
  const most = Math.max(1, ...customers.map(({ income }) => income));
  const row = ({ name, income, charge, discount, bonus }: ReportCustomerRow) => {
    const facts = html`واریزی ${toman(income)}${dot}بدهی ${toman(charge)}${dot}تخفیف ${toman(discount)}${dot}انعام ${toman(bonus)}`;
    return html`${moneyRow(name || "—", facts, income)}
      <div class="income-bar"><i style="width:${Math.round((100 * income) / most)}%"></i></div>`;
  };
  return panel("به تفکیک مشتری", faDigits(customers.length), customers, row, "در این بازه تراکنشی نیست");
}

function byDay({ daily }: FinancialReport): TemplateResult {
  // The day takes the place of the title, and its income is the amount at the end; charges and
  // wages appear only among the facts.
  const row = ({ date, income, charge, wage }: ReportDayRow) =>
    moneyRow(
      formatIsoFa(date),
      html`واریزی ${toman(income)}${dot}بدهی ${toman(charge)}${dot}نیرو ${toman(wage)}`,
      income,
    );
  return panel("گزارش روزانه", `${faDigits(daily.length)} روز`, daily, row, "دادهای نیست");
}

/**
 * The sentence below the list spells this number out in Persian digits, so the two have to be
 * changed together.
 */
const MOST_ROWS = 200;
/**
 * Types not named here, such as bonus and wage, fall back to the "tip" class.
 */
const TONES: Record<string, string> = { payment: "credit", charge: "debt", discount: "discount" };

function transactions({ transactions: all }: FinancialReport): TemplateResult {
  const row = (one: ReportTransaction) =>
    moneyRow(one.label, factsOf(one), one.amount, TONES[one.type] ?? "tip");
  // The badge counts every transaction even when the list is cut: 250 give a badge of 250, 200
  // rows and the sentence about the limit. Exactly 200 are shown in full without it.
  return html`${panel("تراکنشها", faDigits(all.length), all.slice(0, MOST_ROWS), row, "تراکنشی ثبت نشده")}
    ${all.length > MOST_ROWS ? html`<p class="muted">فقط ۲۰۰ مورد اول نمایش داده شد</p>` : nothing}`;
}

function documents({ invoices, jobs, invCount, jobCount }: FinancialReport): TemplateResult {
  // The title gives way to the number and then to a plain word. The customer's name written on the
  // invoice comes before the one looked up by id, so the lookup runs only when the invoice has
  // none.
  const invoice = (one: Invoice) =>
    moneyRow(
      one.title || one.number || "فاکتور",
      dotted(formatIsoFa(one.date), one.customerName || nameOf(one.customerId)),
      invoiceWorth(one),
    );
  // The scheduled time decides the day shown, and the time of creation stands in when there is
  // none. A job without an amount shows 0.
  const job = ({ title, scheduledAt, createdAt, status, amount }: Job) =>
    moneyRow(
      title || "کار",
      dotted(formatIsoFa(dayOf(scheduledAt || createdAt)), statusLook(status).label),
      amount ?? 0,
    );
  // Both badges use the report's own counts, not the lengths of the arrays.
  return html`${panel("فاکتورها", faDigits(invCount), invoices, invoice, "فاکتوری در بازه نیست")}
    ${panel("کارها", faDigits(jobCount), jobs, job, "کاری در بازه نیست", "reportJobs")}`;
}
