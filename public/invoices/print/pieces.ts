import { currencyOf } from "../../common/currency.ts";
import { faExact } from "../../common/money.ts";
import type { Invoice } from "../../common/records.ts";
import { resolvePayInfo } from "../../core/invoices/settings.ts";
import { hasSignatures, type PrintSettings, sellerMarks } from "./facts.ts";
import { type Markup, markup } from "./markup.ts";

/**
 * What the layouts are put together from. Of a long invoice every page repeats the whole layout around its share of the
 * rows: the rows that may be shared out stand in the first body of the table `inv-items` (or in a plain block of that
 * class), and what belongs on the last page alone has one of the classes `inv-totals`, `inv-pay`, `inv-sign` and
 * `inv-last`.
 */

export type Layout = (invoice: Invoice, settings: PrintSettings) => Markup;

export const SALE = "فاکتور فروش";
export const DASH = "—";

export const amountCell = (amount: unknown) => markup`<td class="inv-amount">${amount}</td>`;
export const labelled = (label: string, value: unknown) => markup`<div><b>${label}</b> ${value}</div>`;
export const phone = (number: string) => markup`<bdi dir="ltr">${number}</bdi>`;
export const phoneAfter = (number: string) => number && markup` — ${phone(number)}`;
/** The rows of the sums, in the invoice's currency. */
export const sumRow =
  (invoice: Invoice) =>
  (label: string, amount: number, look = "") =>
    markup`<tr class="${look}"><td>${label}</td>${amountCell(`${faExact(amount)} ${currencyOf(invoice)}`)}</tr>`;

export const hasNumber = ({ number }: Invoice): boolean =>
  number !== undefined && number !== null && number !== "";
export const labelledNumber = ({ number }: Invoice) => markup`<div>شماره: <bdi><b>${number}</b></bdi></div>`;
export const numberOrDash = ({ number }: Invoice): string | number => number || DASH;

/** The least widths of a table's columns; the ones left empty share what remains. */
export const columns = (...widths: string[]) =>
  markup`<colgroup>${widths.map((width) => markup`<col style="width:${width || "auto"}">`)}</colgroup>`;
export const heads = (labels: string[]) =>
  markup`<thead><tr>${labels.map((label) => markup`<th>${label}</th>`)}</tr></thead>`;
export const noRows = (cells: number, text: string) =>
  markup`<tr class="item last"><td class="inv-mid" colspan="${cells}">${text}</td></tr>`;

export const payText = (settings: PrintSettings, invoice: Invoice): string =>
  settings.showPayInfo === false ? "" : resolvePayInfo(settings, invoice);

export function paySection(text: string): Markup | string {
  return (
    text &&
    markup`<div class="inv-pay inv-keep"><b>اطلاعات پرداخت</b><div class="inv-lines">${text}</div></div>`
  );
}

/** The signature and the stamp, as the user sized and turned them. */
export function marks(settings: PrintSettings): Markup | false {
  const pictures = sellerMarks(settings).map(({ alt, source, height, turn }) => {
    // a signature that is turned upright reaches beyond its line
    const beyond = Math.round(height * 0.6 * Math.abs(Math.sin((turn * Math.PI) / 180)));
    return markup`<img alt="${alt}" src="${source}"
      style="height:${height}px;max-width:${Math.round(height * 2.8)}px;margin-block:${beyond}px;transform:rotate(${turn}deg)">`;
  });
  return pictures.length > 0 && markup`<div class="inv-marks">${pictures}</div>`;
}

export function signatures(
  settings: PrintSettings,
  right: string,
  left: string,
  sellerOnRight = false,
): Markup | false {
  if (!hasSignatures(settings)) return false;
  const place = (label: string, bySeller: boolean) => markup`<div>
    ${bySeller && marks(settings)}
    <span class="inv-sign-line">${label}</span>
  </div>`;
  return markup`<div class="inv-sign inv-keep inv-columns">${place(right, sellerOnRight)}${place(left, !sellerOnRight)}</div>`;
}

export const footer = ({ footer, footerEnabled }: PrintSettings): Markup | false =>
  footerEnabled !== false && !!footer && markup`<div class="inv-footer">${footer}</div>`;
