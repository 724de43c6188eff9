import { html, nothing, type TemplateResult } from "lit-html";
import { formatIsoFa } from "../../common/jalali.ts";
import { amountOf, faDigits, toman } from "../../common/money.ts";
import type { FinancialReport } from "../../core/report/report.ts";
import { factsOf, type Kpi, moneyRow, openKpiDetail } from "./details.ts";
import { nameOf } from "./page.ts";

/** The five views of a report. */

const heading = (title: string, badge?: string): TemplateResult =>
  html`<h2 class="report-heading">${title} ${badge ? html`<span class="badge plain">${badge}</span>` : nothing}</h2>`;

const panel = (title: string, badge: string, rows: TemplateResult[], empty: string): TemplateResult => html`
  <div class="card">${heading(title, badge)}${rows.length ? rows : html`<p class="empty">${empty}</p>`}</div>`;

export const TABS: Record<string, { label: string; draw(report: FinancialReport): unknown }> = {
  summary: { label: "خلاصه", draw: summary },
  customers: { label: "به تفکیک مشتری", draw: byCustomer },
  daily: { label: "روزانه", draw: byDay },
  tx: { label: "تراکنشها", draw: transactions },
  docs: { label: "فاکتور و کار", draw: documents },
};

function summary(report: FinancialReport): TemplateResult {
  const { from, to, invCount, invTotal, jobCount, jobTotal, jobDoneTotal } = report;
  const fact = (label: string, value: string) =>
    html`<div class="row spread ruled"><span>${label}</span><b>${value}</b></div>`;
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
    ${fact("فاکتورهای بازه", `${faDigits(invCount)} · ${toman(invTotal)}`)}
    ${fact("کارهای بازه", `${faDigits(jobCount)} · ${toman(jobTotal)}`)}
    ${fact("کارهای انجامشده", toman(jobDoneTotal))}
    <p class="muted">نکته: بدهکاری = آنچه شما بدهکارید (بستانکاری مشتریان + حقوق مانده نیروها). خالص نقدی = واریزی دوره − پرداخت به نیرو در بازه.</p></div>`;
}

function byCustomer({ customers }: FinancialReport): TemplateResult {
  const most = Math.max(1, ...customers.map(({ income }) => income));
  const rows = customers.map(({ name, income, charge, discount, bonus }) => {
    const facts = `واریزی ${toman(income)} · بدهی ${toman(charge)} · تخفیف ${toman(discount)} · انعام ${toman(bonus)}`;
    return html`${moneyRow(name || "—", facts, income)}
      <div class="income-bar"><i style="width:${Math.round((100 * income) / most)}%"></i></div>`;
  });
  return panel("به تفکیک مشتری", faDigits(customers.length), rows, "در این بازه تراکنشی نیست");
}

function byDay({ daily }: FinancialReport): TemplateResult {
  const rows = daily.map(({ date, income, charge, wage }) =>
    moneyRow(
      formatIsoFa(date),
      `واریزی ${toman(income)} · بدهی ${toman(charge)} · نیرو ${toman(wage)}`,
      income,
    ),
  );
  return panel("گزارش روزانه", `${faDigits(daily.length)} روز`, rows, "دادهای نیست");
}

const MOST_ROWS = 200;
const TONES: Record<string, string> = { payment: "credit", charge: "debt", discount: "discount" };

function transactions({ transactions: all }: FinancialReport): TemplateResult {
  const rows = all
    .slice(0, MOST_ROWS)
    .map((one) => moneyRow(one.label, factsOf(one, one.date), one.amount, TONES[one.type] ?? "tip"));
  if (all.length > MOST_ROWS) rows.push(html`<p class="muted">فقط ۲۰۰ مورد اول نمایش داده شد</p>`);
  return panel("تراکنشها", faDigits(all.length), rows, "تراکنشی ثبت نشده");
}

function documents({ invoices, jobs, invCount, jobCount }: FinancialReport): TemplateResult {
  const invoiceRows = invoices.map(({ title, number, date, customerName, customerId, total }) =>
    moneyRow(title || number || "فاکتور", `${date} · ${customerName || nameOf(customerId)}`, amountOf(total)),
  );
  const jobRows = jobs.map(({ title, scheduledAt, createdAt, status, amount }) =>
    moneyRow(
      title || "کار",
      `${(scheduledAt || createdAt || "").slice(0, 10)} · ${status ?? ""}`,
      amountOf(amount),
    ),
  );
  return html`${panel("فاکتورها", faDigits(invCount), invoiceRows, "فاکتوری در بازه نیست")}
    ${panel("کارها", faDigits(jobCount), jobRows, "کاری در بازه نیست")}`;
}
