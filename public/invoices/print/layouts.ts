/*
 * Draws an invoice as HTML in one of three A4 layouts: a plain one, a framed one for shops and a
 * formal statement. Each takes the same path: it collects seller, buyer, lines and totals from the
 * invoice and settings, turns the lines into table rows, and sets everything into one markup
 * template. The sums come in the same order in all three: subtotal, discount on the lines, the
 * steps to the total, and the payable amount. Nothing is stored between calls.
 */
import { currencyOf } from "../../common/currency.ts";
import { faExact } from "../../common/money.ts";
import type { Invoice } from "../../common/records.ts";
import { normalizeTitle, type Totals } from "../../core/invoices/invoice.ts";
import {
  buyer,
  dueText,
  type Party,
  printedDate,
  printedLines,
  printedTotals,
  seller as sellerOf,
  statusLabel,
  stepsToTotal,
} from "./facts.ts";
import { type Markup, markup } from "./markup.ts";
import {
  amountCell,
  columns,
  DASH,
  footer,
  hasNumber,
  heads,
  type Layout,
  labelled,
  labelledNumber,
  noRows,
  numberOrDash,
  paySection,
  payText,
  phone,
  phoneAfter,
  SALE,
  signatures,
  sumRow,
} from "./pieces.ts";

/** The three oldest A4 layouts. */

export const simple: Layout = (invoice, settings) => {
  const seller = sellerOf(invoice, settings);
  // Renamed because `phone` is already the helper that formats a number in this module.
  const { name, phone: buyerPhone, address } = buyer(invoice);
  // Empty text when there is nothing to say about settling, in which case its line is left out
  // below.
  const due = dueText(invoice);
  const sums = printedTotals(invoice, settings);
  // Builds one row of the totals table from a label, an amount and an optional class; the invoice
  // is fixed here so that `steps` can use the same function.
  const row = sumRow(invoice);

  // The six column widths add up to 100% (8 + 34 + 14 + 14 + 14 + 16), so widening one means
  // narrowing another. Optional parts are written as `value && markup`, which passes on the empty
  // value itself when there is nothing to print. The line discount is compared with 0 instead, so
  // that the template receives false and not the number 0.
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
      ${columns("8%", "34%", "14%", "14%", "14%", "16%")}
      <thead><tr class="heading">
        <th class="inv-mid">#</th><th>شرح</th><th class="inv-mid">تعداد</th>
        <th class="inv-amount">فی</th><th class="inv-amount">تخفیف</th><th class="inv-amount">جمع</th>
      </tr></thead>
      <tbody>${itemRows(invoice)}</tbody>
    </table>
    <div class="inv-totals inv-keep"><table>
      ${row("جمع جزء", sums.subtotal)}
      ${sums.lineDiscount !== 0 && row("تخفیف اقلام", sums.lineDiscount)}
      ${steps(sums, row)}
      ${row("قابل پرداخت", sums.total, "inv-payable")}
    </table></div>
    ${paySection(payText(settings, invoice))}
    ${signatures(settings, "امضای خریدار", "مهر و امضای فروشنده")}
    ${footer(settings)}
  </div>`;
};

/** The rows of the simple layout, with the notes that the user wants printed. */
function itemRows(invoice: Invoice): Markup | Markup[] {
  const lines = printedLines(invoice);
  // The 6 is the number of columns in the simple table and has to change along with them.
  if (!lines.length) return noRows(6, "آیتمی ثبت نشده");
  // Numbering starts at 1 and the last row gets an extra class. A note is printed only if the line
  // has one and also asks for it to be shown, and a discount of 0 appears as a dash.
  return lines.map(
    (line, i) => markup`<tr class="item${i === lines.length - 1 && " last"}">
      <td class="inv-mid">${faExact(i + 1)}</td>
      <td>${line.name || DASH}${line.note && line.showNote && markup`<div class="inv-fine">${line.note}</div>`}</td>
      <td class="inv-mid">${faExact(line.count)}${line.unit && markup`<div class="inv-fine">${line.unit}</div>`}</td>
      ${amountCell(faExact(line.price))}
      ${amountCell(line.discount ? faExact(line.discount) : DASH)}
      ${amountCell(markup`<b>${faExact(line.net)}</b>`)}
    </tr>`,
  );
}

/**
 * Takes the row builder as an argument because the layouts build their rows differently: the
 * simple and shop layouts use `sumRow`, the official one its own. No steps means no rows.
 */
const steps = (sums: Totals, row: (label: string, amount: number) => Markup) =>
  stepsToTotal(sums).map(([label, amount]) => row(label, amount));

export const shop: Layout = (invoice, settings) => {
  const seller = sellerOf(invoice, settings);
  const customer = buyer(invoice);
  const sums = printedTotals(invoice, settings);
  const row = sumRow(invoice);
  // Unlike the simple layout, this one prints a discount of 0 as a number, keeps the unit beside
  // the count, and leaves out notes. The three amounts follow the order of the last three
  // headings: price, discount, net.
  const rows = printedLines(invoice).map(
    (line, i) => markup`<tr>
      <td class="inv-mid">${faExact(i + 1)}</td><td>${line.name || DASH}</td>
      <td class="inv-mid">${faExact(line.count)} ${line.unit}</td>
      ${[line.price, line.discount, line.net].map((amount) => amountCell(faExact(amount)))}
    </tr>`,
  );

  // The column for the description has no width of its own and takes what the fixed ones leave;
  // those add up to 376px. An invoice without lines still gets a row, spanning all six columns.
  return markup`<div class="invoice-box rtl shop inv-framed" dir="rtl">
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
      ${columns("36px", "", "70px", "90px", "80px", "100px")}
      ${heads(["ردیف", "شرح", "تعداد", "فی", "تخفیف", "جمع"])}
      <tbody>${rows.length ? rows : noRows(6, DASH)}</tbody>
    </table>
    <table class="inv-grid inv-last inv-keep">
      ${row("جمع جزء", sums.subtotal)}
      ${sums.lineDiscount !== 0 && row("تخفیف", sums.lineDiscount)}
      ${steps(sums, row)}
      ${row("قابل پرداخت", sums.total, "inv-payable")}
    </table>
    ${paySection(payText(settings, invoice))}
    ${signatures(settings, "مهر و امضای خریدار", "مهر و امضای فروشنده")}
    ${footer(settings)}
  </div>`;
};

export const official: Layout = (invoice, settings) => {
  const sums = printedTotals(invoice, settings);
  // Kept in a variable because it is reshaped before printing: this layout puts the lines of the
  // payment text side by side, so "a", a line break and "b" become "a | b". If the text is empty,
  // the whole block is dropped.
  const bank = payText(settings, invoice);
  // Used instead of `sumRow` because the sums stand in the same table as the items. The label
  // spans six columns and the amount fills the seventh, which puts the sums right under the net
  // amounts.
  const row = (label: string, amount: number, look = "") =>
    markup`<tr class="${look}"><td colspan="6" class="inv-amount">${label}</td>${amountCell(faExact(amount))}</tr>`;
  // Four amounts here, since the formal statement also shows the full price of the line before its
  // discount. With number, name and count they make up the seven columns that the headings and
  // `noRows` count on.
  const rows = printedLines(invoice).map(
    (line, i) => markup`<tr>
      <td class="inv-mid">${faExact(i + 1)}</td><td>${line.name || DASH}</td>
      <td class="inv-mid">${faExact(line.count)} ${line.unit}</td>
      ${[line.price, line.amount, line.discount, line.net].map((amount) => amountCell(faExact(amount)))}
    </tr>`,
  );
  // Draws the seller and the buyer alike. A missing phone or address becomes a dash rather than
  // vanishing, so both blocks keep the same cells.
  const party = (heading: string, { name, phone: number, address }: Party) => markup`
    <div class="inv-bar">${heading}</div>
    <table class="inv-grid">
      <tr><td class="inv-half">نام: <b>${name}</b></td><td>تلفن: ${number ? phone(number) : DASH}</td></tr>
      <tr><td colspan="2">نشانی: ${address || DASH}</td></tr>
    </table>`;

  // The seven widths again add up to 100%. The sums have a `tbody` of their own, so they can be
  // styled apart from the items while sharing their columns. The payable row names the invoice's
  // currency. The seller's signature comes first here, whereas the other two layouts begin with
  // the buyer's.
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
    ${party("مشخصات فروشنده", sellerOf(invoice, settings))}
    ${party("مشخصات خریدار", buyer(invoice))}
    <table class="inv-grid inv-items">
      ${columns("7%", "27%", "13%", "13%", "14%", "12%", "14%")}
      ${heads(["ردیف", "شرح کالا/خدمت", "تعداد / واحد", "مبلغ واحد", "قیمت کل", "تخفیف", "پس از تخفیف"])}
      <tbody>${rows.length ? rows : noRows(7, DASH)}</tbody>
      <tbody class="inv-last inv-keep">
        ${row("جمع جزء", sums.subtotal)}
        ${sums.lineDiscount !== 0 && row("جمع تخفیف", sums.lineDiscount)}
        ${steps(sums, row)}
        ${row(`قابل پرداخت (${currencyOf(invoice)})`, sums.total, "inv-payable")}
      </tbody>
    </table>
    ${
      bank &&
      markup`<div class="inv-bank inv-last inv-keep"><b>اطلاعات بانکی فروشنده:</b> ${bank.split(/\s*\n\s*/).join(" | ")}</div>`
    }
    ${signatures(settings, "مهر و امضا فروشنده", "مهر و امضا خریدار", true)}
    ${footer(settings)}
  </div>`;
};
