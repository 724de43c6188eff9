/*
 * Turns an invoice and the print settings into the markup of one printed document, in nine looks.
 * A renderer first lets `commonMeta` gather the facts, then passes its blocks to `box` in reading
 * order: header, items, totals, payment details, signatures, footer. Item rows come from
 * `itemTable`, or from the layout itself where the arrangement differs. No state is kept between
 * calls. The class names matter beyond looks: `paginate` finds the rows by `inv-items`, and keeps
 * `inv-totals`, `inv-pay` and `inv-sign` for the last page.
 */
import { currencyOf } from "../../common/currency.ts";
import { faExact } from "../../common/money.ts";
import type { Invoice, InvoiceLine } from "../../common/records.ts";
import { normalizeTitle } from "../../core/invoices/invoice.ts";
import {
  buyer,
  hasSignatures,
  type PrintedLine,
  type PrintSettings,
  printedDate,
  printedLines,
  printedTotals,
  seller as sellerOf,
  statusLabel,
  stepsFromNets,
} from "./facts.ts";
import { type Markup, markup } from "./markup.ts";
import {
  amountCell,
  columns,
  DASH,
  footer as footerBlock,
  heads,
  type Layout,
  marks,
  noRows,
  numberOrDash,
  paySection,
  payText,
  phone,
  SALE,
} from "./pieces.ts";

/** The coloured, framed and compact layouts, for A4, A5 and receipt paper: the same facts in other arrangements. */

export const renderA4Modern: Layout = (invoice, settings) => {
  // Seller and customer are taken out for the header; what remains in `meta` still has the sums,
  // lines and money that `payable` needs.
  const { seller, customer, ...meta } = commonMeta(invoice, settings);
  // The table is given `whole` instead of `meta.money`, so its cells show bare numbers in narrow
  // columns. The currency still stands in the totals, which `payable` writes with `meta.money`.
  return box(
    "paper-a4 a4-modern",
    markup`<div class="inv-header inv-band">
      <div class="inv-title">${meta.title || "فاکتور"}</div>
      <div>${seller.name}${after(" · ", seller.phone)}</div>
    </div>
    <div class="inv-spread">
      <span>شماره: <bdi><b>${meta.number}</b></bdi></span><span>تاریخ: <b>${meta.date}</b></span><span>وضعیت: <b>${meta.status}</b></span>
    </div>
    <div class="inv-buyer">خریدار: <b>${customer.name}</b>${after(" · ", customer.phone)}</div>`,
    itemTable(meta.lines, whole, columns("36px", "", "90px", "90px", "100px"), DASH),
    payable(meta, "inv-totals"),
    payBlock(invoice, settings),
    marksBlock(settings, 24),
    footerBlock(settings),
  );
};

export const renderA4Border: Layout = (invoice, settings) => {
  const { seller, customer, ...meta } = commonMeta(invoice, settings);
  // Missing parts are dropped before anything is placed. With no phone the address becomes
  // `contact[0]`, and the bar, which depends on `contact[1]`, goes too; with neither, the whole
  // line is left out.
  const contact = [seller.phone && phone(seller.phone), seller.address].filter(Boolean);
  return box(
    "paper-a4 a4-border inv-framed",
    markup`<div class="inv-header">
      <div class="inv-title">${meta.title || SALE}</div>
      <div>${seller.name}</div>
      ${contact.length > 0 && markup`<div class="inv-fine">${contact[0]}${contact[1] && " | "}${contact[1]}</div>`}
    </div>
    <div class="inv-spread">
      <span>شماره: <bdi>${meta.number}</bdi></span><span>تاریخ: ${meta.date}</span><span>وضعیت: ${meta.status}</span>
    </div>
    <div class="inv-ruled">طرف حساب: <b>${customer.name}</b>${after(" — ", customer.phone)}</div>`,
    itemTable(meta.lines, meta.money, columns("36px", "", "80px", "110px", "120px"), DASH, "inv-grid"),
    payable(meta, "inv-totals"),
    payBlock(invoice, settings),
    marksBlock(settings, 22),
    footerBlock(settings),
  );
};

export const renderA4Compact: Layout = (invoice, settings) => {
  const { seller, customer, ...meta } = commonMeta(invoice, settings);
  // No text for an empty table is passed, so an invoice without items gets a bare table body here.
  // The payment details are squeezed into one paragraph by the "line" style.
  return box(
    "paper-a4 a4-compact",
    markup`<div class="inv-header inv-spread">
      <b>${seller.name}</b><span>${meta.title || "فاکتور"} <bdi>#${meta.number}</bdi></span>
    </div>
    <div>تاریخ: ${meta.date} | خریدار: <b>${customer.name}</b> | ${meta.status}</div>`,
    itemTable(meta.lines, meta.money, columns("30px", "", "70px", "100px", "100px")),
    payable(meta, "inv-totals"),
    payBlock(invoice, settings, "line"),
    marksBlock(settings, 14),
    footerBlock(settings),
  );
};

export const renderA5Simple: Layout = (invoice, settings) => {
  const { seller, customer, ...meta } = commonMeta(invoice, settings);
  return box(
    "paper-a5 a5-simple",
    markup`<div class="inv-header">
      <div class="inv-title">${meta.title || "فاکتور"}</div>
      <div>${seller.name}</div>
      ${seller.phone && markup`<div>${phone(seller.phone)}</div>`}
    </div>
    <div class="inv-spread">
      <span>شماره: <bdi><b>${meta.number}</b></bdi></span><span>تاریخ: <b>${meta.date}</b></span>
    </div>
    <div>خریدار: <b>${customer.name}</b>${after(" — ", customer.phone)}</div>`,
    itemTable(
      meta.lines,
      meta.money,
      columns("8%", "", "14%", "18%", "18%"),
      NO_ITEMS,
      "inv-grid inv-strong",
    ),
    payable(meta, FRAMED),
    payBlock(invoice, settings),
    marksBlock(settings, 14),
    footerBlock(settings),
  );
};

export const renderA5Shop: Layout = (invoice, settings) => {
  const { seller, customer, ...meta } = commonMeta(invoice, settings);
  // These rows have four cells, without unit price or discount, which is why `itemTable` with its
  // five is not used. The amount is the line's net sum.
  const rows = meta.lines.map(
    (line, i) => markup`<tr>
      <td class="inv-mid">${faExact(i + 1)}</td><td>${line.name || DASH}</td>
      <td class="inv-mid">${qtyText(line)}</td>${amountCell(meta.money(line.net))}
    </tr>`,
  );
  // The four widths, four headings and the 4 given to `noRows` belong together and with the cells
  // of `rows`; adding a column means changing all of them.
  return box(
    "paper-a5 a5-shop inv-framed",
    markup`<div class="inv-header">
      <b>${seller.name}</b>
      ${seller.phone && markup`<div>${phone(seller.phone)}</div>`}
      <div class="inv-title">${meta.title || SALE}</div>
    </div>
    <div>شماره: <bdi><b>${meta.number}</b></bdi> | تاریخ: <b>${meta.date}</b></div>
    <div>خریدار: <b>${customer.name}</b></div>
    <table class="inv-items inv-grid">
      ${columns("36px", "", "80px", "110px")}
      ${heads(["#", "شرح", "تعداد", "مبلغ"])}
      <tbody>${rows.length ? rows : noRows(4, DASH)}</tbody>
    </table>`,
    payable(meta, FRAMED),
    payBlock(invoice, settings),
    marksBlock(settings, 12),
    footerBlock(settings),
  );
};

export const renderA5Card: Layout = (invoice, settings) => {
  const { seller, customer, ...meta } = commonMeta(invoice, settings);
  // One line of the invoice as a single element: count × price and any discount on one side, the
  // net sum on the other.
  const block = (line: PrintedLine) => markup`<div class="inv-block">
    <b>${line.name || DASH}</b>
    <div class="inv-spread"><span>${qtyText(line)} × ${meta.money(line.price)}${discountOf(line)}</span><b>${meta.money(line.net)}</b></div>
  </div>`;
  // The items are a plain block here, not a table. `paginate` then shares out the direct children
  // of `inv-items`, so each invoice line has to stay one child, or it could be split between two
  // pages.
  return box(
    "paper-a5 a5-card inv-framed",
    markup`<div class="inv-header">
      <b class="inv-accent">${seller.name}</b>
      <div>${meta.title || "فاکتور"} · <bdi>#${meta.number}</bdi></div>
    </div>
    <div class="inv-meta-box">خریدار: <b>${customer.name}</b><br>تاریخ: ${meta.date}</div>
    <div class="inv-items">${meta.lines.length ? meta.lines.map(block) : markup`<div class="inv-mid">${NO_ITEMS}</div>`}</div>`,
    payable(meta, FRAMED),
    payBlock(invoice, settings),
    marksBlock(settings, 12),
    footerBlock(settings),
  );
};

export const renderThermal80: Layout = (invoice, settings) => renderThermal(invoice, settings, 80);
export const renderThermal58: Layout = (invoice, settings) => renderThermal(invoice, settings, 58);
export const renderThermalMin: Layout = (invoice, settings) => renderThermal(invoice, settings, 80, true);

/** A receipt for paper of that many millimetres; the minimal one holds the necessary alone. */
function renderThermal(invoice: Invoice, settings: PrintSettings, width: number, minimal = false): Markup {
  const { seller, customer, ...meta } = commonMeta(invoice, settings);
  // Price and net sum stand without a currency to save width on the narrow paper; the steps and
  // the total below carry it.
  const block = (line: PrintedLine, i: number) => markup`<div class="inv-block">
    <b>${faExact(i + 1)}. ${line.name || DASH}</b>
    <div class="inv-spread"><span>${qtyText(line)} × ${faExact(line.price)}${discountOf(line)}</span><b>${whole(line.net)}</b></div>
  </div>`;
  // The width only picks the class: 80 gives `paper-t80`, 58 gives `paper-t58`. Parts that the
  // minimal receipt omits become false, which `markup` turns into nothing. The total is written
  // out here because its label and amount are arranged differently from `payable`, while `steps`
  // is shared.
  return box(
    `${width > 58 ? "paper-t80" : "paper-t58"} inv-thermal`,
    markup`<div class="inv-mid${minimal && " inv-minimal"}">
      <b class="inv-name">${seller.name}</b>
      ${!minimal && seller.phone && markup`<div class="inv-small">${phone(seller.phone)}</div>`}
      ${!minimal && markup`<div class="inv-title">${meta.title || "فیش"}</div>`}
    </div>
    <div class="inv-small">
      ${!minimal && markup`<div>شماره: <bdi><b>${meta.number}</b></bdi></div>`}
      <div>تاریخ: ${meta.date}</div>
      <div>خریدار: ${customer.name}</div>
    </div>
    <div class="inv-items">${meta.lines.length ? meta.lines.map(block) : markup`<div class="inv-mid">${DASH}</div>`}</div>
    <div class="${FRAMED} inv-mid">${steps(meta)}قابل پرداخت<b class="inv-payable">${meta.money(meta.sums.total)}</b></div>`,
    payBlock(invoice, settings, "thermal"),
    !minimal && marksBlock(settings, 10),
    !minimal && footerBlock(settings),
    markup`<div class="inv-mid">***</div>`,
  );
}

/**
 * These constants, like the helpers below them, are declared after the layouts that use them. That
 * works because they are read only when a layout is called; calling one while the module is still
 * loading would throw.
 */
const NO_ITEMS = "آیتمی نیست";
/**
 * `inv-totals` has to stay in this list: it is what keeps the sums off every page but the last.
 */
const FRAMED = "inv-totals inv-totals-print inv-keep";

/** What every one of these layouts shows of an invoice. */
function commonMeta(invoice: Invoice, settings: PrintSettings) {
  const currency = currencyOf(invoice);
  return {
    title: normalizeTitle(invoice.title),
    number: numberOrDash(invoice),
    date: printedDate(invoice),
    status: statusLabel(invoice),
    seller: sellerOf(invoice, settings),
    customer: buyer(invoice),
    lines: printedLines(invoice),
    sums: printedTotals(invoice, settings),
    // Bound to this invoice's currency, so rows, steps and total cannot differ in it. The space is
    // outside the unbreakable number, which lets the currency wrap below.
    money: (amount: number) => markup`${whole(amount)} ${currency}`,
  };
}

/** An amount never breaks; in a narrow column its currency goes below it. */
const whole = (amount: number) => markup`<span class="inv-whole">${faExact(amount)}</span>`;

/**
 * Everything sits in a single root element, because `showPages` takes only the first element of
 * the HTML. The blocks go in as a list, so a false or empty one leaves no trace.
 */
const box = (look: string, ...blocks: unknown[]) =>
  markup`<div class="invoice-box rtl ${look}" dir="rtl">${blocks}</div>`;

/**
 * An empty number is returned as it is, so the separator disappears together with the phone.
 */
const after = (separator: string, number: string) => number && markup`${separator}${phone(number)}`;

const qtyText = ({ count, unit }: InvoiceLine): Markup => markup`${faExact(count)} ${unit}`;

/**
 * The caller decides through `amount` whether cells show a currency. `widths` must describe five
 * columns, to match the headings, the cells and the 5 given to `noRows`.
 */
function itemTable(
  lines: readonly PrintedLine[],
  amount: (value: number) => unknown,
  widths: Markup,
  none = "",
  look = "",
): Markup {
  // A discount shares the cell of the unit price, so the row can be checked by eye: 3 at 1000 with
  // a discount of 500 gives 2500 in the last cell.
  const rows = lines.map(
    (line, i) => markup`<tr class="item">
      <td class="inv-mid">${faExact(i + 1)}</td><td>${line.name || DASH}</td><td class="inv-mid">${qtyText(line)}</td>
      ${amountCell([amount(line.price), discountOf(line)])}${amountCell(amount(line.net))}
    </tr>`,
  );
  // When a long invoice is cut, `keepColumns` pairs each `col` with the heading at the same
  // position, so both need the same number and order.
  return markup`<table class="inv-items ${look}">
    ${widths}
    ${heads(["#", "شرح", "تعداد", "فی", "جمع"])}
    <tbody>${rows.length ? rows : none && noRows(5, none)}</tbody>
  </table>`;
}

/**
 * Derived from what `commonMeta` returns, so a layout can pass its `meta` even after seller and
 * customer were taken out.
 */
type Sums = Pick<ReturnType<typeof commonMeta>, "sums" | "lines" | "money">;

/**
 * `look` has to include `inv-totals`, or the block would be repeated on every page of a long
 * invoice.
 */
const payable = (meta: Sums, look: string) => markup`<div class="${look} inv-keep">
    ${steps(meta)}
    <div class="inv-payable">قابل پرداخت: ${meta.money(meta.sums.total)}</div>
  </div>`;

/**
 * The colon is joined to the label before it goes into the template, so both end up in the same
 * isolated run of text and the colon keeps its side.
 */
const steps = ({ sums, lines, money }: Sums) =>
  stepsFromNets(sums, lines).map(([label, amount]) => markup`<div>${`${label}:`} ${money(amount)}</div>`);

/** Count times price is more than the line's sum by this. */
const discountOf = ({ discount }: PrintedLine) =>
  discount !== 0 && markup`<div class="inv-fine">تخفیف ${whole(discount)}</div>`;

function payBlock(
  invoice: Invoice,
  settings: PrintSettings,
  style: "box" | "line" | "thermal" = "box",
): Markup | string {
  const text = payText(settings, invoice);
  // An empty text goes to `paySection` in every style, so that function alone settles what stands
  // there when there is nothing to say.
  if (!text || style === "box") return paySection(text);
  // A line break is replaced together with the blanks and empty lines around it: "A", an empty
  // line and "B" become "A | B", with no double bar.
  return style === "line"
    ? markup`<p class="inv-pay inv-keep"><b>اطلاعات پرداخت:</b> ${text.split(/\s*\n\s*/).join(" | ")}</p>`
    : markup`<div class="inv-pay inv-keep inv-lines"><b>پرداخت:</b><br>${text}</div>`;
}

/** Without a picture the caption alone is left, as a place to sign by hand. */
const marksBlock = (settings: PrintSettings, top = 20): Markup | false =>
  hasSignatures(settings) &&
  markup`<div class="inv-sign inv-keep" style="margin-top:${top}px">${marks(settings)}<div class="inv-fine">مهر و امضا</div></div>`;
