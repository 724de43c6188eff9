/*
 * Checks that an invoice keeps its money when records become forms and forms become records again
 * in the two builders, and that settings are filled in, read and saved. One classic and one modern
 * record are built at load time and serve several tests as the stored invoice. The usual path is
 * record to form, then form to record with the settings of the moment and the stored record beside
 * it, then a comparison of totals. The settings tests go through the store, so they seed before
 * they load.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Invoice, InvoiceLine } from "../../public/common/records.ts";
import {
  type ClassicForm,
  classicForm,
  classicRecord,
  classicTotals,
} from "../../public/core/invoices/classic.ts";
import { editableSettings, saveSettings } from "../../public/core/invoices/edit-settings.ts";
import {
  formTotals,
  invoiceDiscount,
  invoiceForm,
  invoiceRecord,
  lineNet,
  linesOf,
  storedTotals,
  totalsOf,
} from "../../public/core/invoices/invoice.ts";
import { loadSettings, resolvePayInfo } from "../../public/core/invoices/settings.ts";
import { seed } from "../store.ts";

const line = (count: number, price: number, more: Partial<InvoiceLine> = {}): InvoiceLine => ({
  name: "کابل",
  unit: "متر",
  count,
  qty: count,
  price,
  discount: 0,
  discountPercent: 0,
  discMode: "fixed",
  ...more,
});
const percent = (discountPercent: number) => ({ discMode: "percent" as const, discountPercent });

test("totals: percents round to whole toman, discounts never make a debt of the seller", () => {
  // Three times 333 is 999, and a tenth of it is 99.9, rounded to 100, which leaves 899. In the
  // second case the excess of 500 comes off the other line: 2000 - 500 = 1500. Half of 1001 rounds
  // up to 501, and 9 percent of 1005 is 90.45, rounded to 90.
  const cases: [string, InvoiceLine[], object, object][] = [
    ["percent of a line", [line(3, 333, percent(10))], {}, { subtotal: 999, lineDiscount: 100, total: 899 }],
    [
      "a line's excess lowers the others",
      [line(1, 1000, { discount: 1500 }), line(1, 2000)],
      {},
      { total: 1500 },
    ],
    ["more discount than goods", [line(1, 1000)], { discount: 5000, taxPercent: 9 }, { tax: 0, total: 0 }],
    ["half a toman", [line(0.5, 1001)], {}, { total: 501 }],
    ["tax", [line(1, 1005)], { taxPercent: 9 }, { tax: 90, total: 1095 }],
  ];
  for (const [name, lines, rules, expected] of cases) {
    const totals = totalsOf(lines, rules);
    // Laying the expected fields over the computed ones leaves the others equal to themselves, so
    // only a field named in the case can fail.
    assert.deepEqual({ ...totals, ...expected }, totals, name);
  }
  assert.equal(lineNet(line(1, 1000, { discount: 1500 })), 0);
});

/** A classic sheet that uses every rule of its own: two discounts, tax, rounding, a row without a name, one of 0. */
const sheet: ClassicForm = {
  ...classicForm({ id: "new", date: "2025-03-25" }),
  number: "12",
  customerId: "c1",
  customerName: "رضا",
  currency: "ریال",
  globalDiscOn: true,
  globalDiscMode: "percent",
  globalDisc: 10,
  items: [
    { name: "سیم", qty: 1.5, unit: "متر", price: 100_333, disc: 5, discMode: "percent", suggestPrice: 0 },
    { name: "", qty: 2, unit: "عدد", price: 500, disc: 100, discMode: "fixed", suggestPrice: 0 },
    { name: "کلید", qty: 0, unit: "عدد", price: 7000, disc: 0, discMode: "fixed", suggestPrice: 0 },
    { name: "پریز", qty: 1, unit: "عدد", price: 3000, disc: 9000, discMode: "fixed", suggestPrice: 0 },
  ],
};
const rules = { taxEnabled: true, taxPercent: 9, roundEnabled: true, roundAmount: 1000 };
/**
 * The goods come to about 154,500. The line discounts are 7,525, 100 and 3,000, as the 9,000 on
 * the last row counts only up to that row's price. A tenth off the remaining 143,875 and then 9
 * percent tax give about 141,141, which is rounded down to 141,000. The row without a name is part
 * of this.
 */
const classic = classicRecord("inv_1", sheet, rules);
const modern = invoiceRecord(
  "inv_2",
  {
    ...invoiceForm({ id: "" }),
    date: "2025-03-25",
    dueDays: 45,
    taxPercent: 9,
    invDiscount: 5000,
    customerId: "anon",
    items: [line(3, 333.5, percent(12.5)), line(1, 1000, { discount: 1500, note: "زرد" }), line(2, 45_000)],
  },
  {},
);

test("an invoice opened in either builder and saved untouched keeps its total and its printed amounts", () => {
  // the settings have changed since the invoices were made
  const settings = { taxEnabled: false, roundEnabled: true, roundAmount: 5000, discountEnabled: false };
  const inModern = (stored: Invoice) => invoiceRecord(stored.id, invoiceForm(stored), settings, stored);
  const inClassic = (stored: Invoice) => classicRecord(stored.id, classicForm(stored), settings, stored);
  const quick = {
    id: "q",
    total: "250,000",
    date: "2025-01-02",
    items: [{ name: "بابت", qty: 1, price: 250_000 }],
  };
  assert.equal(classic.total, 141_000);
  for (const stored of [classic, modern, quick as unknown as Invoice]) {
    for (const road of [
      [inModern],
      [inClassic],
      [inModern, inClassic],
      [inClassic, inModern, inModern, inClassic],
    ]) {
      // Each save works on the record that the one before returned, so small losses would add up
      // along the road.
      const saved = road.reduce((invoice, save) => save(invoice), stored);
      assert.deepEqual(
        storedTotals(saved),
        storedTotals(stored),
        `${stored.id} by ${road.map((save) => save.name)}`,
      );
      // The comparison is with the total as storedTotals reads it, since the quick invoice's own
      // total is text with a comma.
      assert.equal(saved.total, storedTotals(stored).total);
    }
  }
});

test("a classic line that is wholly discounted keeps its price, and one of quantity 0 adds nothing", () => {
  const whole = { name: "پیچ", unit: "عدد", disc: 100, discMode: "percent" as const, suggestPrice: 0 };
  const items = [
    { ...whole, qty: 1, price: 0.4 },
    { ...whole, qty: 3, price: 0.4 },
    { ...whole, qty: 0, price: 500, disc: 0 },
  ];
  // Once 0.4 rounds to 0 and three times 0.4 to 1, so a price worked back from whole sums would
  // come out as 0 or 0.33; the record has to give back 0.4. With quantity 0 the price of 500 reads
  // back as 0.
  const prices = linesOf(classicRecord("x", { ...sheet, items }, {})).map(({ price }) => price);
  assert.deepEqual(prices, [0.4, 0.4, 0]);
});

test("after a change the rest of the record still counts: discount, tax, rounding and rows without a name", () => {
  const form = invoiceForm(classic);
  const before = formTotals(form, {}, classic);
  form.items.push(line(1, 10_000));
  const { subtotal, tax, total } = formTotals(form, rules, classic);
  assert.equal(subtotal, before.subtotal + 10_000);
  // 900 is 9 percent of the full 10,000: the sheet's discount of 10 percent has become a fixed
  // amount and does not grow with the new line.
  assert.equal(tax, before.tax + 900);
  assert.equal(total, 152_000);
  assert.equal(sum(linesOf(classic)), classic.subtotal);

  const edited = classicForm(modern);
  edited.items[2]!.qty = 1;
  // The settings are empty, so the rate of 9 and the discount of 5000 come from the stored
  // invoice. The second line has more discount than price; on this sheet it adds nothing and takes
  // nothing from the others.
  assert.equal(classicTotals(edited, {}, modern).tax, Math.round((1001 - 125 + 45_000 - 5000) * 0.09));
});
const sum = (lines: InvoiceLine[]) => lines.reduce((all, { count, price }) => all + count * price, 0);

const oneLine = (price: number): Partial<ClassicForm> => ({
  currency: "تومان",
  globalDiscOn: false,
  items: [{ name: "سیم", qty: 1, unit: "متر", price, disc: 0, discMode: "fixed", suggestPrice: 0 }],
});

test("the settings round a new invoice; a saved one is rounded as it was, or not at all", () => {
  const settings = { roundEnabled: true, roundAmount: 5000, currency: "تومان" };
  const form = (price: number, currency = "تومان") => ({
    ...invoiceForm({ id: "" }),
    currency,
    items: [line(1, price)],
  });
  const older = invoiceRecord("old", form(1_000_000), {});
  const rounded = invoiceRecord("new", form(1_000_000), settings);
  const onSheet = (price: number, stored: Invoice, now: object = settings) => {
    const sheet = classicForm(stored);
    sheet.items[0]!.price = price;
    return classicRecord(stored.id, sheet, now, stored);
  };
  const inModern = (price: number, stored: Invoice) =>
    invoiceRecord(stored.id, { ...invoiceForm(stored), items: [line(1, price)] }, settings, stored);
  const onRoundedSheet = classicRecord("c", { ...sheet, ...oneLine(1_002_000) }, settings);
  const inBoth = inModern(1_203_000, onRoundedSheet);
  const unrounded = onSheet(1_001_000, onSheet(1_001_000, older, {}), {});
  // Two kinds of rounding meet here. The modern builder takes the whole 5000 off a new invoice,
  // ten times that in rials, but not more than the sum itself. The classic sheet cuts down to a
  // multiple of 5000, so 1,002,000 loses 2000. A saved invoice keeps its kind in either builder:
  // one that began as modern still loses 5000 on the sheet, and one that began as a sheet loses
  // 4000 of 1,304,000 in the modern builder.
  const cases: [string, Invoice, roundCut: number, total: number][] = [
    ["new", rounded, 5000, 995_000],
    ["new, in rials", invoiceRecord("r", form(1_000_000, "ریال"), settings), 50_000, 950_000],
    ["less than the deduction", invoiceRecord("s", form(3000), settings), 3000, 0],
    ["saved before, edited", invoiceRecord("old", form(1_200_000), settings, older), 0, 1_200_000],
    ["rounded, edited without rounding", invoiceRecord("new", form(1_200_000), {}, rounded), 5000, 1_195_000],
    ["saved before, edited on the sheet", onSheet(1_201_000, older), 0, 1_201_000],
    ["rounded, edited on the sheet", onSheet(1_201_000, rounded), 5000, 1_196_000],
    ["a sheet saved before, edited", onSheet(1_202_000, unrounded), 0, 1_202_000],
    ["a rounded sheet", onRoundedSheet, 2000, 1_000_000],
    ["a rounded sheet, edited in the modern builder", inBoth, 3000, 1_200_000],
    ["and there once more", inModern(1_304_000, inBoth), 4000, 1_300_000],
    ["and on the sheet again", onSheet(1_301_000, inBoth), 1000, 1_300_000],
  ];
  for (const [name, invoice, roundCut, total] of cases) {
    assert.deepEqual([invoice.roundCut, invoice.total], [roundCut, total], name);
  }
});

test("an edit keeps payments, pictures, dates and what it does not know", () => {
  const stored = {
    ...classic,
    customerId: "",
    createdAt: "2025-03-25T10:00:00Z",
    // toman, on an invoice in rials
    paidAmount: 2300,
    media: [{ kind: "image", name: "a", mime: "image/png", size: 1 }],
    fromOtherDevice: 7,
  } as Invoice;
  const saved = invoiceRecord(stored.id, invoiceForm(stored), {}, stored);
  // A record made from the form alone would lose fields such as fromOtherDevice, so the save has
  // to carry over what the stored invoice holds.
  for (const field of [
    "createdAt",
    "paidAmount",
    "media",
    "fromOtherDevice",
    "currency",
    "roundCut",
    "jalaliDate",
  ]) {
    assert.deepEqual(saved[field as keyof Invoice], stored[field as keyof Invoice], field);
  }
  // The units differ: 2300 toman are paid against 141,000 rials, which is 14,100 toman, so the
  // invoice is paid in part.
  assert.equal(saved.status, "partial");
  assert.equal(saved.date, "2025-03-25", "the printed day, not the day of the classic save");
  assert.equal(invoiceDiscount(saved), invoiceDiscount(stored));
  assert.equal(invoiceForm(modern).dueDays, 45);
  const inClassic = classicRecord("inv_2", classicForm(modern), {}, modern);
  assert.deepEqual([inClassic.items?.[1]?.note, inClassic.date], ["زرد", modern.date]);
  // A day changed on the form wins over the stored date: 1404/2/11 in the Persian calendar is 1
  // May 2025.
  const redated = classicRecord("inv_2", { ...classicForm(modern), jy: 1404, jm: 2, jd: 11 }, {}, modern);
  assert.equal(redated.date, "2025-05-01");
});

test("settings: stored fields win, empty seller fields come from the lists, the payment text from its parts", () => {
  seed();
  assert.deepEqual(
    [loadSettings().bizName, loadSettings().payInfo, loadSettings().nextNum],
    ["پلمارو", "", 1001],
  );
  // A name of one space counts as empty, so the list decides: index 1 takes the second name, and
  // index 5, past the end, falls back to the first. An empty footer is kept as it is stored.
  const names = { bizName: " ", bizNames: ["یک", "دو"] };
  for (const [bizNameIdx, expected] of [
    [1, "دو"],
    [5, "یک"],
  ] as const) {
    seed({ invoiceSettings: { ...names, bizNameIdx, payCard: "6037991111111111", footer: "" } });
    const settings = loadSettings();
    assert.equal(settings.bizName, expected);
    assert.equal(settings.payInfo, "کارت: 6037991111111111");
    assert.equal(settings.footer, "");
  }
  assert.equal(resolvePayInfo({ payInfo: "آماده", payCard: "1" }), "آماده");
  assert.equal(resolvePayInfo({}, { payInfo: "از فاکتور" }), "از فاکتور");
});

test("the settings screen fills older records' lists and gives the prints their single fields back", () => {
  const opened = (invoiceSettings: object) => {
    seed({ invoiceSettings });
    return editableSettings();
  };
  // Single fields become lists of one, and a missing address an empty list. A rounding amount
  // without a switch counts as switched on, and the two lines of payment text are split into name
  // and card number.
  const older = opened({
    bizName: "برق نور",
    bizPhone: "021",
    roundAmount: 500,
    currency: "دلار",
    payInfo: "رضا\n6037991111111111",
  });
  assert.deepEqual([older.bizNames, older.bizPhones, older.bizAddresses], [["برق نور"], ["021"], []]);
  assert.deepEqual([older.payName, older.payCard, older.roundEnabled], ["رضا", "6037991111111111", true]);
  assert.deepEqual(older.currencies, ["تومان", "ریال", "دلار"]);
  assert.equal(opened({ payInfo: "Amir\n6037991111111111" }).payIban, "Amir");

  const settings = { ...older, bizNames: ["یک", "دو"], bizNameIdx: 1, payCard: "" };
  // The payment text is put together again from its parts: the emptied card drops out, and a
  // number without IR in front gets a label. Index 1 makes the second name the single one that
  // loadSettings returns.
  for (const [payIban, printed] of [
    ["IR12", "رضا\nIR12"],
    ["12", "رضا\nشبا: 12"],
    ["", "رضا"],
  ] as const) {
    assert.ok(saveSettings({ ...settings, payIban }));
    assert.deepEqual([loadSettings().bizName, loadSettings().payInfo], ["دو", printed]);
  }
});
