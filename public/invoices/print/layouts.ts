import { faExact } from "../../common/money.ts";
import type { Invoice } from "../../common/records.ts";
import { lineAmount, lineDiscount, lineNet, linesOf, normalizeTitle } from "../../core/invoices/invoice.ts";
import { resolvePayInfo } from "../../core/invoices/settings.ts";
import {
  buyer,
  currencyOf,
  dueText,
  hasSignatures,
  type Party,
  type PrintSettings,
  printedDate,
  printedTotals,
  sellerMarks,
  seller as sellerOf,
  statusLabel,
} from "./facts.ts";
import { type Markup, markup } from "./markup.ts";

/**
 * The A4 layouts. Of a long invoice every page repeats the whole layout around its share of the rows: the rows that may
 * be shared out stand in the first body of the table `inv-items`, and what belongs on the last page alone has one of
 * the classes `inv-totals`, `inv-pay`, `inv-sign` and `inv-last`.
 */

export type Layout = (invoice: Invoice, settings: PrintSettings) => Markup;

const SALE = "فاکتور فروش";
const DASH = "—";

const amountCell = (amount: unknown) => markup`<td class="inv-amount">${amount}</td>`;
const labelled = (label: string, value: unknown) => markup`<div><b>${label}</b> ${value}</div>`;
const phone = (number: string) => markup`<bdi dir="ltr">${number}</bdi>`;
/** Card and account numbers read from left to right: among Persian words their groups would change places. */
const withNumbers = (text: string) =>
  text
    .split(/([a-z]{0,2}[\d۰-۹][\d۰-۹ -]*[\d۰-۹])/i)
    .map((part, i) => (i % 2 ? markup`<bdi dir="ltr">${part}</bdi>` : part));
const phoneAfter = (number: string) => number && markup` — ${phone(number)}`;
/** The rows of the sums, in the invoice's currency. */
const sumRow =
  (invoice: Invoice, settings: PrintSettings) =>
  (label: string, amount: number, look = "") =>
    markup`<tr class="${look}"><td>${label}</td>${amountCell(`${faExact(amount)} ${currencyOf(invoice, settings)}`)}</tr>`;

export const simple: Layout = (invoice, settings) => {
  const seller = sellerOf(settings);
  const { name, phone: buyerPhone, address } = buyer(invoice);
  const due = dueText(invoice);
  const sums = printedTotals(invoice, settings);
  const row = sumRow(invoice, settings);
  const unlessZero = (label: string, amount: number) => amount !== 0 && row(label, amount);

  return markup`<div class="invoice-box rtl simple-tpl" dir="rtl">
    <div class="inv-header">
      <div class="inv-title">${normalizeTitle(invoice.title) || SALE}</div>
      ${hasNumber(invoice) && labelledNumber(invoice)}
    </div>
    <div class="inv-columns inv-facts">
      <div>
        ${labelled("تاریخ:", printedDate(invoice))}
        ${labelled("وضعیت:", statusLabel(invoice))}
        ${due && labelled("تسویه:", due)}
      </div>
      <div class="inv-far">
        ${labelled("فروشنده:", seller.name)}
        ${seller.phone && markup`<div>${phone(seller.phone)}</div>`}
        ${seller.address && markup`<div class="inv-fine">${seller.address}</div>`}
      </div>
    </div>
    <div class="inv-buyer">
      <b>خریدار:</b> ${name}${phoneAfter(buyerPhone)}
      ${address && markup`<div class="inv-fine">${address}</div>`}
    </div>
    <table class="inv-items">
      ${columns([8, 34, 14, 14, 14, 16])}
      <thead><tr class="heading">
        <th class="inv-mid">#</th><th>شرح</th><th class="inv-mid">تعداد</th>
        <th class="inv-amount">فی</th><th class="inv-amount">تخفیف</th><th class="inv-amount">جمع</th>
      </tr></thead>
      <tbody>${itemRows(invoice)}</tbody>
    </table>
    <div class="inv-totals inv-keep"><table>
      ${row("جمع جزء", sums.subtotal)}
      ${unlessZero("تخفیف اقلام", sums.lineDiscount)}
      ${unlessZero("تخفیف فاکتور", sums.discount)}
      ${unlessZero("مالیات", sums.tax)}
      ${unlessZero("کسر رند", sums.roundCut)}
      ${row("قابل پرداخت", sums.total, "inv-payable")}
    </table></div>
    ${paySection(invoice, settings)}
    ${signatures(settings, "امضای خریدار", "مهر و امضای فروشنده")}
    ${footer(settings)}
  </div>`;
};

/** The rows of the simple layout, with the notes that the user wants printed. */
function itemRows(invoice: Invoice): Markup | Markup[] {
  const lines = linesOf(invoice);
  if (!lines.length) return noRows(6, "آیتمی ثبت نشده");
  return lines.map((line, i) => {
    const discount = lineDiscount(line);
    return markup`<tr class="item${i === lines.length - 1 && " last"}">
      <td class="inv-mid">${faExact(i + 1)}</td>
      <td>${line.name || DASH}${line.note && line.showNote && markup`<div class="inv-fine">${line.note}</div>`}</td>
      <td class="inv-mid">${faExact(line.count)}${line.unit && markup`<div class="inv-fine">${line.unit}</div>`}</td>
      ${amountCell(faExact(line.price))}
      ${amountCell(discount ? faExact(discount) : DASH)}
      ${amountCell(markup`<b>${faExact(lineNet(line))}</b>`)}
    </tr>`;
  });
}

export const shop: Layout = (invoice, settings) => {
  const seller = sellerOf(settings);
  const customer = buyer(invoice);
  const sums = printedTotals(invoice, settings);
  const reduced = reductions(sums);
  const row = sumRow(invoice, settings);
  const rows = linesOf(invoice).map(
    (line, i) => markup`<tr>
      <td class="inv-mid">${faExact(i + 1)}</td><td>${line.name || DASH}</td>
      <td class="inv-mid">${faExact(line.count)} ${line.unit}</td>
      ${[line.price, lineDiscount(line), lineNet(line)].map((amount) => amountCell(faExact(amount)))}
    </tr>`,
  );

  return markup`<div class="invoice-box rtl shop" dir="rtl">
    <div class="inv-mid">
      <div class="inv-title">${normalizeTitle(invoice.title) || SALE}</div>
      <div>${seller.name}${phoneAfter(seller.phone)}</div>
    </div>
    <table class="inv-grid">
      <tr>
        <td>شماره: <bdi><b>${numberOrDash(invoice)}</b></bdi></td>
        <td>تاریخ: ${printedDate(invoice)}</td>
        <td>وضعیت: ${statusLabel(invoice)}</td>
      </tr>
      <tr><td colspan="3">طرف حساب: <b>${customer.name}</b>${phoneAfter(customer.phone)}</td></tr>
    </table>
    <table class="inv-grid inv-items">
      <colgroup><col style="width:36px"><col><col style="width:70px"><col style="width:90px"><col
        style="width:80px"><col style="width:100px"></colgroup>
      ${heads(["ردیف", "شرح", "تعداد", "فی", "تخفیف", "جمع"])}
      <tbody>${rows.length ? rows : noRows(6, DASH)}</tbody>
    </table>
    <table class="inv-grid inv-last inv-keep">
      ${row("جمع جزء", sums.subtotal)}
      ${reduced !== 0 && row("تخفیف", reduced)}
      ${sums.tax !== 0 && row("مالیات", sums.tax)}
      ${row("قابل پرداخت", sums.total, "inv-payable")}
    </table>
    ${paySection(invoice, settings)}
    ${signatures(settings, "مهر و امضای خریدار", "مهر و امضای فروشنده")}
    ${footer(settings)}
  </div>`;
};

export const official: Layout = (invoice, settings) => {
  const sums = printedTotals(invoice, settings);
  const reduced = reductions(sums);
  const bank = payText(invoice, settings);
  const row = (label: string, amount: number, look = "") =>
    markup`<tr class="${look}"><td colspan="6" class="inv-amount">${label}</td>${amountCell(faExact(amount))}</tr>`;
  const rows = linesOf(invoice).map(
    (line, i) => markup`<tr>
      <td class="inv-mid">${faExact(i + 1)}</td><td>${line.name || DASH}</td>
      <td class="inv-mid">${faExact(line.count)} ${line.unit}</td>
      ${[line.price, lineAmount(line), lineDiscount(line), lineNet(line)].map((amount) => amountCell(faExact(amount)))}
    </tr>`,
  );
  const party = (heading: string, { name, phone: number, address }: Party) => markup`
    <div class="inv-bar">${heading}</div>
    <table class="inv-grid">
      <tr><td class="inv-half">نام: <b>${name}</b></td><td>تلفن: ${number ? phone(number) : DASH}</td></tr>
      <tr><td colspan="2">نشانی: ${address || DASH}</td></tr>
    </table>`;

  return markup`<div class="invoice-box rtl official" dir="rtl">
    <div class="inv-columns inv-statement">
      <div></div>
      <div class="inv-title">${normalizeTitle(invoice.title) || "صورتحساب فروش کالا و خدمات"}</div>
      <div>
        <div>شماره: <bdi><b>${numberOrDash(invoice)}</b></bdi></div>
        <div>تاریخ: <b>${printedDate(invoice)}</b></div>
        <div>وضعیت: <b>${statusLabel(invoice)}</b></div>
      </div>
    </div>
    ${party("مشخصات فروشنده", sellerOf(settings))}
    ${party("مشخصات خریدار", buyer(invoice))}
    <table class="inv-grid inv-items">
      ${columns([7, 27, 13, 13, 14, 12, 14])}
      ${heads(["ردیف", "شرح کالا/خدمت", "تعداد / واحد", "مبلغ واحد", "قیمت کل", "تخفیف", "پس از تخفیف"])}
      <tbody>${rows.length ? rows : noRows(7, DASH)}</tbody>
      <tbody class="inv-last inv-keep">
        ${row("جمع جزء", sums.subtotal)}
        ${reduced !== 0 && row("جمع تخفیف", reduced)}
        ${sums.tax !== 0 && row("مالیات", sums.tax)}
        ${row(`قابل پرداخت (${currencyOf(invoice, settings)})`, sums.total, "inv-payable")}
      </tbody>
    </table>
    ${
      bank &&
      markup`<div class="inv-bank inv-last inv-keep"><b>اطلاعات بانکی فروشنده:</b> ${withNumbers(bank.split(/\s*\n\s*/).join(" | "))}</div>`
    }
    ${signatures(settings, "مهر و امضا فروشنده", "مهر و امضا خریدار", true)}
    ${footer(settings)}
  </div>`;
};

/**
 * Everything taken off the lines' sum, for the layouts that show it in one row: without the invoice's own discount and
 * the rounding, the printed sums would not lead to the amount payable.
 */
const reductions = ({ lineDiscount, discount, roundCut }: ReturnType<typeof printedTotals>): number =>
  lineDiscount + discount + roundCut;

const hasNumber = ({ number }: Invoice): boolean => number !== undefined && number !== null && number !== "";
const labelledNumber = ({ number }: Invoice) => markup`<div>شماره: <bdi><b>${number}</b></bdi></div>`;
const numberOrDash = ({ number }: Invoice): string | number => number || DASH;

const columns = (percents: number[]) =>
  markup`<colgroup>${percents.map((width) => markup`<col style="width:${width}%">`)}</colgroup>`;
const heads = (labels: string[]) =>
  markup`<thead><tr>${labels.map((label) => markup`<th>${label}</th>`)}</tr></thead>`;
const noRows = (cells: number, text: string) =>
  markup`<tr class="item last"><td class="inv-mid" colspan="${cells}">${text}</td></tr>`;

const payText = (invoice: Invoice, settings: PrintSettings): string =>
  settings.showPayInfo === false ? "" : resolvePayInfo(settings, invoice);

function paySection(invoice: Invoice, settings: PrintSettings): Markup | string {
  const text = payText(invoice, settings);
  return (
    text &&
    markup`<div class="inv-pay inv-keep"><b>اطلاعات پرداخت</b><div class="inv-lines">${withNumbers(text)}</div></div>`
  );
}

function signatures(
  settings: PrintSettings,
  right: string,
  left: string,
  sellerOnRight = false,
): Markup | false {
  if (!hasSignatures(settings)) return false;
  const marks = sellerMarks(settings).map(
    ({ alt, source, height, turn }) => markup`<img alt="${alt}" src="${source}"
      style="height:${height}px;max-width:${Math.round(height * 2.8)}px;transform:rotate(${turn}deg)">`,
  );
  const place = (label: string, bySeller: boolean) => markup`<div>
    ${bySeller && marks.length > 0 && markup`<div class="inv-marks">${marks}</div>`}
    <span class="inv-sign-line">${label}</span>
  </div>`;
  return markup`<div class="inv-sign inv-keep inv-columns">${place(right, sellerOnRight)}${place(left, !sellerOnRight)}</div>`;
}

const footer = ({ footer, footerEnabled }: PrintSettings): Markup | false =>
  footerEnabled !== false && !!footer && markup`<div class="inv-footer">${footer}</div>`;
