import assert from "node:assert/strict";
import { test } from "node:test";
import type { Invoice } from "../../public/common/records.ts";
import { InvoiceTemplates } from "../../public/invoices/print/invoice-template.ts";
import { packRows } from "../../public/invoices/print/paginate.ts";
import { shareText } from "../../public/invoices/print/share-text.ts";
import { seed } from "../store.ts";

const customers = [{ id: "reza", name: "رضا", phone: "", phones: ["0912-1"], address: "تهران" }];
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
const print = (invoice: Invoice, settings = {}) => {
  seed({ customers });
  const html = InvoiceTemplates.render(invoice, { footer: "سپاس", ...settings });
  return html.replace(/<[^>]*>/g, " ").replace(/\s+/g, " ");
};

test("every layout prints the amounts that lead to the sum to pay, whatever the settings say by now", () => {
  const now = { taxEnabled: false, roundEnabled: true, roundAmount: 500, currency: "ریال" };
  const cases: [template: string, wanted: string][] = [
    [
      "simple",
      "جمع جزء ۳٬۰۱۵ ریال تخفیف اقلام ۳۰۲ ریال تخفیف فاکتور ۱۳ ریال مالیات ۲۷۰ ریال قابل پرداخت ۲٬۹۷۰ ریال",
    ],
    ["shop", "جمع جزء ۳٬۰۱۵ ریال تخفیف ۳۱۵ ریال مالیات ۲۷۰ ریال قابل پرداخت ۲٬۹۷۰ ریال"],
    ["formal", "جمع جزء ۳٬۰۱۵ جمع تخفیف ۳۱۵ مالیات ۲۷۰ قابل پرداخت (ریال) ۲٬۹۷۰"],
  ];
  for (const [template, wanted] of cases) {
    const text = print(bill, { template, ...now });
    assert.ok(text.includes(wanted), `${template}: ${text}`);
    assert.ok(text.includes("کابل &lt;b&gt;") && !text.includes("یادداشت"), template);
    assert.ok(text.includes("0912-1") && text.includes("1404/03/11"), template);
  }
  // without a stored total, as a sample has none, the settings are followed
  const { tax, total, ...sample } = bill;
  const settings = { taxEnabled: true, roundEnabled: true, roundAmount: 70 };
  assert.match(print(sample, settings), /مالیات ۲۷۰ تومان کسر رند ۷۰ تومان قابل پرداخت ۲٬۹۰۰ تومان/);
});

test("the other layouts show each line's own sum and end with the sum to pay", () => {
  const cases: [template: string, wanted: RegExp][] = [
    [
      "a4_modern",
      /^ ?فاکتور .* ۳ متر ۱٬۰۰۵ ۲٬۷۱۳ تخفیف: ۳۱۵ تومان مالیات: ۲۷۰ تومان قابل پرداخت: ۲٬۹۷۰ تومان/,
    ],
    ["a4_border", /شماره: 14-2 .* ۱٬۰۰۵ تومان ۲٬۷۱۳ تومان قابل پرداخت: ۲٬۹۷۰ تومان/],
    ["a4_compact", /#14-2 تاریخ: 1404\/03\/11 \| خریدار: رضا \| تسویه نشده/],
    ["a5_simple", /خریدار: رضا — 0912-1 .* ۲٬۷۱۳ تومان قابل پرداخت/],
    ["a5_shop", /# شرح تعداد مبلغ ۱ کابل &lt;b&gt; ۳ متر ۲٬۷۱۳ تومان قابل/],
    ["a5_card", /کابل &lt;b&gt; ۳ متر × ۱٬۰۰۵ تومان ۲٬۷۱۳ تومان/],
    [
      "thermal58",
      /فیش شماره: 14-2 .* ۱\. کابل &lt;b&gt; ۳ متر × ۱٬۰۰۵ ۲٬۷۱۳ قابل پرداخت ۲٬۹۷۰ تومان .* مهر و امضا سپاس \*\*\* $/,
    ],
    ["thermal_min", /^ ?پلمارو تاریخ: .* ۲٬۹۷۰ تومان پرداخت: کارت: 6037 \*\*\* $/],
  ];
  for (const [template, wanted] of cases) assert.match(print(bill, { template, payCard: "6037" }), wanted);
  assert.equal(InvoiceTemplates.paperOf({ template: "thermal_min" }), "80mm");
});

test("a classic record is printed with the date, currency and buyer written on it; blocks that are off or empty are left out", () => {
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
  assert.equal(
    bare.trim(),
    "فاکتور فروش تاریخ: — وضعیت: — فروشنده: پلمارو خریدار: بدون طرف حساب # شرح تعداد فی تخفیف جمع " +
      "آیتمی ثبت نشده جمع جزء ۰ تومان قابل پرداخت ۰ تومان",
  );
});

test("rows are shared out so that the last page has room for the sums", () => {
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
