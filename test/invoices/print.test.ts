/*
 * Renders invoices with the paper templates and reads them as a customer would, so the checks are
 * on printed words and sums more than on markup. One helper seeds the store and flattens a page to
 * a line of text; the other picks the amounts out by their headings and labels. Several tests run
 * over the full list of templates, so a template added to that list has to meet the same rules.
 * The last test checks how rows are spread over pages.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { currencyOf } from "../../public/common/currency.ts";
import { readNumber } from "../../public/common/money.ts";
import type { Invoice, InvoiceLine } from "../../public/common/records.ts";
import { type ClassicForm, classicForm, classicRecord } from "../../public/core/invoices/classic.ts";
import { invoiceForm, invoiceRecord, sum } from "../../public/core/invoices/invoice.ts";
import { InvoiceTemplates } from "../../public/invoices/print/invoice-template.ts";
import { packRows } from "../../public/invoices/print/paginate.ts";
import { shareText } from "../../public/invoices/print/share-text.ts";
import { seed } from "../store.ts";

const customers = [{ id: "reza", name: "رضا", phone: "", phones: ["0912-1"], address: "تهران" }];
/**
 * Three times 1005 is 3015; a tenth off is 301.5, rounded to 302, which leaves 2713. Less 13 that
 * is 2700, and with 270 tax 2970. The patterns below look for these figures, so a change here
 * breaks them.
 */
const bill: Invoice = {
  id: "a",
  number: "14-2",
  customerId: "reza",
  date: "2025-06-01",
  dueDate: "2025-06-16",
  status: "unpaid",
  items: [
    {
      name: "کابل <b>",
      price: 1005,
      unit: "متر",
      count: 3,
      qty: 3,
      discount: 0,
      discMode: "percent",
      discountPercent: 10,
      note: "یادداشت",
      showNote: false,
    },
  ],
  discount: 13,
  tax: 270,
  taxPercent: 10,
  total: 2970,
  builder: "modern",
};
/**
 * Each call seeds the customers again, so a test that needs other ones has to render without this
 * helper. A tag becomes a space, since dropping it would join the words of neighbouring cells.
 * Entities stay as they are, which lets a test see that a name was escaped.
 */
const print = (invoice: Invoice, settings = {}) => {
  seed({ customers });
  const html = InvoiceTemplates.render(invoice, { footer: "سپاس", ...settings });
  return html
    .replace(/[\u2068\u2069]/g, "")
    .replace(/<[^>]*>/g, " ")
    .replace(/\s+/g, " ");
};

test("on every paper the lines lead to the sum to pay, and the settings of today change neither", () => {
  const line = (
    name: string,
    count: number,
    price: number,
    more: Partial<InvoiceLine> = {},
  ): InvoiceLine => ({
    ...{ name, count, qty: count, price, unit: "متر", discount: 0 },
    ...more,
  });
  const lines = [
    line("سیم", 2.5, 333_333, { discMode: "percent", discountPercent: 7 }),
    line("کلید", 1, 1000, { discount: 1500 }),
    line("تابلو", 3, 4_000_001),
  ];
  const form = { ...invoiceForm({ id: "" }), items: lines, date: "2025-06-01" };
  const sheet: ClassicForm = {
    ...classicForm({ id: "", items: [line("سیم", 0.5, 12_345), ...lines, line("پریز", 1.5, 777)] }),
    ...{ currency: "ریال", globalDiscOn: true, globalDiscMode: "percent", globalDisc: 3 },
  };
  const rules = { taxEnabled: true, taxPercent: 9, roundEnabled: true, roundAmount: 1000 };
  // The number is how many named sums a paper without a subtotal shows between its lines and the
  // sum to pay. The classic sheet needs three: discount, tax and rounding. A discount beyond its
  // own line needs none, as line and total are both 0.
  const cases: [name: string, invoice: Invoice, steps: number][] = [
    ["plain", invoiceRecord("a", { ...form, items: lines.slice(2) }, {}), 0],
    ["tax alone", invoiceRecord("b", { ...form, items: lines.slice(2), taxPercent: 10 }, {}), 1],
    ["tax and discount", invoiceRecord("c", { ...form, taxPercent: 9, invDiscount: 50_000 }, {}), 2],
    ["more discount than goods", invoiceRecord("d", { ...form, invDiscount: 99_000_000 }, {}), 1],
    ["a discount beyond its line", invoiceRecord("f", { ...form, items: lines.slice(1, 2) }, {}), 0],
    ["rounded", invoiceRecord("g", { ...form, items: lines.slice(2) }, rules), 1],
    ["classic", classicRecord("e", sheet, rules), 3],
  ];
  const now = { taxEnabled: true, taxPercent: 50, roundEnabled: true, roundAmount: 500, currency: "دلار" };
  for (const { id: template } of InvoiceTemplates.list()) {
    for (const [name, invoice, steps] of cases) {
      const paper = readPaper(InvoiceTemplates.render(invoice, { ...now, template }));
      const where = `${template}, ${name}: ${JSON.stringify(paper)}`;
      const { "جمع جزء": subtotal, "قابل پرداخت": payable, ...between } = paper.sums;
      assert.equal(payable, invoice.total, where);
      // Tax is the one sum that is added; whatever else stands between is taken off.
      const { مالیات: tax = 0, ...reductions } = between;
      const taken = sum(Object.values(reductions));
      // A paper either prints a subtotal or leaves the reader to add up its lines. With a subtotal
      // the discounts of the lines can be named too, so the number of steps is checked only
      // without one.
      const start = subtotal ?? sum(paper.lines);
      assert.equal(Math.round(start + tax - taken), payable, where);
      if (subtotal === undefined) assert.equal(Object.keys(between).length, steps, where);
      assert.ok(Object.values(between).every(Boolean), where);
      assert.equal(paper.currencies.join(), currencyOf(invoice), where);
    }
  }
});

/** What a customer reads off a paper: each line's own sum, and the named sums below the lines. */
function readPaper(html: string) {
  const plain = (part = "") => part.replace(/<[^>]*>/g, " ").replace(/\s+/g, " ");
  // Only Persian digits are matched, so numbers and dates in Latin digits are passed over. The
  // thousands mark is removed, and the decimal mark is left for readNumber.
  const numbers = (text: string) =>
    [...text.matchAll(/[۰-۹][۰-۹٬٫]*/g)].map(([number]) => readNumber(number.replaceAll("٬", "")));
  const items = html.slice(html.search(/class="[^"]*inv-items/));
  const heads = [...items.matchAll(/<th\b[^>]*>(.*?)<\/th>/gs)].map(([, head]) => plain(head));
  // The last such heading wins, because an earlier column can also be named by an amount. A layout
  // without table headings gives -1, and its blocks are read instead, where the second bold text
  // is the line's own sum.
  const column = heads.findLastIndex((head) => /جمع|مبلغ|پس از/.test(head));
  const rows = items.split("</tbody>")[0]!.matchAll(/<td.*?<\/tr>/gs);
  const blocks = items.matchAll(/class="inv-block.*?<b>.*?<b>(.*?)<\/b>/gs);
  const ofRow = ([row]: RegExpExecArray) => numbers(plain(row.split("</td>")[column]))[0]!;
  const below = plain(items.slice(items.search(/class="(inv-totals|inv-grid inv-last|inv-last)/)));
  // Alternatives are tried in order, so the longer labels have to stand before the plain word for
  // discount. Otherwise the discount on the invoice would be filed under that word and overwrite
  // the one on the lines.
  const named = below.matchAll(
    /(جمع جزء|تخفیف اقلام|جمع تخفیف|تخفیف فاکتور|تخفیف|مالیات|کسر رند|قابل پرداخت)[^۰-۹]* ([۰-۹٬٫]+)/g,
  );
  const sums: Record<string, number> = {};
  for (const [, label, amount] of named) sums[label!] = numbers(amount!)[0]!;
  return {
    lines: heads.length ? [...rows].map(ofRow) : [...blocks].map(([, net]) => numbers(plain(net))[0]!),
    sums,
    currencies: [...new Set(plain(html).match(/تومان|ریال|دلار/g))],
  };
}

test("the oldest layouts name every discount, the tax and the rounding below the lines' sum", () => {
  // These settings switch tax off and name another currency. The bill has its own total, so its
  // tax of 270 stays, and without a currency of its own it is printed in toman.
  const now = { taxEnabled: false, roundEnabled: true, roundAmount: 500, currency: "ریال" };
  const cases: [template: string, wanted: string][] = [
    [
      "simple",
      "جمع جزء ۳٬۰۱۵ تومان تخفیف اقلام ۳۰۲ تومان تخفیف فاکتور ۱۳ تومان مالیات ۲۷۰ تومان قابل پرداخت ۲٬۹۷۰ تومان",
    ],
    [
      "shop",
      "جمع جزء ۳٬۰۱۵ تومان تخفیف ۳۰۲ تومان تخفیف فاکتور ۱۳ تومان مالیات ۲۷۰ تومان قابل پرداخت ۲٬۹۷۰ تومان",
    ],
    ["formal", "جمع جزء ۳٬۰۱۵ جمع تخفیف ۳۰۲ تخفیف فاکتور ۱۳ مالیات ۲۷۰ قابل پرداخت (تومان) ۲٬۹۷۰"],
  ];
  for (const [template, wanted] of cases) {
    const text = print(bill, { template, ...now });
    assert.ok(text.includes(wanted), `${template}: ${text}`);
    assert.ok(text.includes("کابل &lt;b&gt;") && !text.includes("یادداشت"), template);
    // The bill holds no phone, so it comes from the customer's list of phones; 1 June 2025 is
    // 1404/03/11.
    assert.ok(text.includes("0912-1") && text.includes("1404/03/11"), template);
  }
  // without a stored total, as a sample has none, the settings are followed
  const { tax, total, ...sample } = bill;
  // The rate is the bill's own 10 percent: 2700 + 270 = 2970, and the deduction of 70 leaves 2900.
  const settings = { taxEnabled: true, roundEnabled: true, roundAmount: 70 };
  assert.match(print(sample, settings), /مالیات ۲۷۰ تومان کسر رند ۷۰ تومان قابل پرداخت ۲٬۹۰۰ تومان/);
});

test("the other layouts show each line's own sum and end with the sum to pay", () => {
  const cases: [template: string, wanted: RegExp][] = [
    [
      "a4_modern",
      /^ ?فاکتور .* ۳ متر ۱٬۰۰۵ تخفیف ۳۰۲ ۲٬۷۱۳ تخفیف فاکتور: ۱۳ تومان مالیات: ۲۷۰ تومان قابل پرداخت: ۲٬۹۷۰ تومان/,
    ],
    [
      "a4_border",
      /شماره: 14-2 .* ۱٬۰۰۵ تومان تخفیف ۳۰۲ ۲٬۷۱۳ تومان تخفیف فاکتور: ۱۳ تومان مالیات: ۲۷۰ تومان قابل پرداخت: ۲٬۹۷۰ تومان/,
    ],
    ["a4_compact", /#14-2 تاریخ: 1404\/03\/11 \| خریدار: رضا \| تسویه نشده/],
    ["a5_simple", /خریدار: رضا — 0912-1 .* ۲٬۷۱۳ تومان .* قابل پرداخت/],
    ["a5_shop", /# شرح تعداد مبلغ ۱ کابل &lt;b&gt; ۳ متر ۲٬۷۱۳ تومان تخفیف/],
    ["a5_card", /کابل &lt;b&gt; ۳ متر × ۱٬۰۰۵ تومان تخفیف ۳۰۲ ۲٬۷۱۳ تومان/],
    [
      "thermal58",
      /فیش شماره: 14-2 .* ۱\. کابل &lt;b&gt; ۳ متر × ۱٬۰۰۵ تخفیف ۳۰۲ ۲٬۷۱۳ تخفیف فاکتور: ۱۳ تومان مالیات: ۲۷۰ تومان قابل پرداخت ۲٬۹۷۰ تومان .* مهر و امضا سپاس \*\*\* $/,
    ],
    ["thermal_min", /^ ?پلمارو تاریخ: .* ۲٬۹۷۰ تومان پرداخت: کارت: 6037 \*\*\* $/],
  ];
  for (const [template, wanted] of cases) assert.match(print(bill, { template, payCard: "6037" }), wanted);
  assert.equal(InvoiceTemplates.paperOf({ template: "thermal_min" }), "80mm");
});

test("on every paper the groups of a phone or card number are read from left to right", () => {
  seed({ customers: [{ ...customers[0]!, address: "تهران، تلفن (021) 8877 6655" }] });
  const settings = { footer: "تماس: 0912 111 2233", payInfo: "کارت ۶۰۳۷-۹۹۱۱-۲۲۳۳-۴۴۵۵ به نام رضا" };
  for (const { id: template } of InvoiceTemplates.list()) {
    const html = InvoiceTemplates.render({ ...bill, title: "کار 0912 111 2233" }, { ...settings, template });
    // With the marked numbers cut out, the last group of a number can turn up only where it was
    // printed without its mark. Unmarked groups could appear in reverse order within right-to-left
    // text.
    const apart = html.replace(/<bdi dir="ltr">[^<]*<\/bdi>/g, "");
    assert.match(html, /<bdi dir="ltr">۶۰۳۷-۹۹۱۱-۲۲۳۳-۴۴۵۵<\/bdi>/, template);
    assert.doesNotMatch(apart, /2233|6655|۲۲۳۳/, template);
  }
});

test("a classic record is printed with the date, currency and buyer written on it; blocks that are off or empty are left out", () => {
  // The discount of 315 is 302 on the lines plus 13 on the invoice. The written day differs from
  // the bill's date, which would be 1404/03/11, so the print shows which of the two was used.
  const classic: Invoice = {
    ...bill,
    builder: "nostalgic",
    discount: 315,
    itemDiscount: 302,
    globalDiscount: 13,
    jalaliDate: "1403/12/30",
    currency: "دلار",
    customerPhone: "021",
    customerAddress: "کارگاه",
  };
  const text = print(classic, { template: "unknown", payInfo: "کارت: 6037-9975" });
  assert.match(text, /تاریخ: 1403\/12\/30/);
  assert.match(text, /021 کارگاه/);
  assert.match(shareText(classic), /^مبلغ: [۰-۹٬]+ دلار\nتاریخ: 1403\/12\/30$/m);
  assert.match(text, /تخفیف اقلام ۳۰۲ دلار تخفیف فاکتور ۱۳ دلار/);
  assert.match(text, /اطلاعات پرداخت کارت: 6037-9975 امضای خریدار مهر و امضای فروشنده سپاس/);

  const bare = print(
    { id: "b", customerId: "anon", items: [] },
    { showSign: false, showPayInfo: false, payInfo: "x", footerEnabled: false },
  );
  // Comparing the whole text proves absence too: no signature, payment or footer block, and no sum
  // for tax or discount.
  assert.equal(
    bare.trim(),
    "فاکتور فروش تاریخ: — وضعیت: — فروشنده: پلمارو خریدار: بدون طرف حساب # شرح تعداد فی تخفیف جمع " +
      "آیتمی ثبت نشده جمع جزء ۰ تومان قابل پرداخت ۰ تومان",
  );
});

test("on every paper stand the seller, card and account written on the sheet; the settings fill what it lacks", () => {
  const now = {
    bizName: "برق نور",
    bizPhone: "021",
    payCard: "6037",
    payInfo: "کارت: 6037",
    payIban: "IR55",
  };
  const sheet = { ...bill, sellerName: "مغازه دوم", sellerPhone: "", payCard: "5022", payAccount: "777" };
  // The sheet has no payIban, so that one is filled from the settings while the written card and
  // account stay. In the last case the built-in seller name counts as no name and gives way to the
  // settings.
  const cases: [name: string, invoice: Invoice, shown: RegExp, hidden: RegExp][] = [
    ["written", sheet, /مغازه دوم.*کارت: 5022.*حساب: 777.*IR55/, /برق نور|6037/],
    ["nothing written", bill, /برق نور.*کارت: 6037/, /پلمارو/],
    ["written before the seller had a name", { ...bill, sellerName: "پلمارو" }, /برق نور/, /پلمارو/],
  ];
  for (const { id: template } of InvoiceTemplates.list()) {
    for (const [name, invoice, shown, hidden] of cases) {
      const text = print(invoice, { ...now, template });
      assert.match(text, shown, `${template}, ${name}`);
      assert.doesNotMatch(text, hidden, `${template}, ${name}`);
    }
    const phoneOf = (sellerPhone?: string) =>
      /021|026/.exec(print({ ...sheet, sellerPhone }, { ...now, template }))?.[0];
    // A layout that prints no seller phone gives undefined here, and the expectation then becomes
    // undefined as well. An empty phone on the sheet has to act like a missing one.
    const written = phoneOf() && "026";
    assert.deepEqual([phoneOf(""), phoneOf("026")], [phoneOf(), written], template);
  }
});

test("of several names and phones on the sheet a paper prints all, until another screen puts another first", () => {
  const form = {
    ...classicForm(bill),
    buyerNames: ["", "رضا", "سارا"],
    buyerPhones: ["021", "026"],
    sellerNames: ["پلمارو", "برق نور", "برق مهر"],
  };
  const sheet = classicRecord("a", form, {}, bill);
  const { customerName, customerPhone, sellerName } = sheet;
  // The blank buyer name and the built-in seller name are passed over, so each single field holds
  // the first real entry.
  assert.deepEqual([customerName, customerPhone, sellerName], ["رضا", "021", "برق نور"]);
  for (const { id: template } of InvoiceTemplates.list()) {
    const text = print(sheet, { template });
    assert.match(text, /رضا، سارا/, template);
    assert.match(text, /برق نور، برق مهر/, template);
  }
  assert.match(print(sheet), /021، 026/);
  // Here the single fields change while the lists stay as they were. The further names and phones
  // may be printed only as long as the first one still agrees.
  assert.doesNotMatch(print({ ...sheet, customerName: "علی", customerPhone: "0912" }), /سارا|026/);
  // and one that is taken off the sheet again is gone
  const less = classicRecord("a", { ...classicForm(sheet), buyerPhones: ["021"] }, {}, sheet);
  assert.deepEqual(classicForm(less).buyerPhones, ["021"]);
});

test("rows are shared out so that the last page has room for the sums", () => {
  // Of the 100 that a page holds, 50 are open to rows on the last page. Three rows of 30 would fit
  // one page but not together with the sums, so the third moves on. A row of 200 gets a page to
  // itself, and a single row of 90 is followed by a page with no rows.
  const cases: [heights: number[], pages: number[]][] = [
    [[10, 10], [2]],
    [
      [30, 30, 30, 30],
      [3, 1],
    ],
    // the last page takes a row along
    [
      [30, 30, 30],
      [2, 1],
    ],
    [
      [200, 10],
      [1, 1],
    ],
    [[90], [1, 0]],
  ];
  for (const [heights, pages] of cases) assert.deepEqual(packRows(heights, 100, 50), pages, heights.join());
});
