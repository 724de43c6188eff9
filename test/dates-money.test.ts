/*
 * Holds the Jalali calendar and the number formats to known values, to the platform's own Intl
 * output and to their own way back. Typed amounts go through two readers, one for counts and one
 * for money, which understand the same separators differently. The last test covers the simpler
 * pair that money fields use.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  formatDate,
  formatIsoFa,
  formatJalali,
  formatLongDate,
  gregorianToJalali,
  isoToJalaliParts,
  jalaliMonthDays,
  jalaliPartsToIso,
} from "../public/common/jalali.ts";
import {
  faDigits,
  faExact,
  formatNumber,
  groupExact,
  groupPrice,
  parseNumber,
  readCount,
  readMoney,
  wholeDigits,
} from "../public/common/money.ts";

test("Jalali dates around the turn of the year, and every day from 1900 to 2100 there and back", () => {
  for (const [iso, jalali] of [
    ["2025-03-20", "1403/12/30"],
    ["2025-03-21", "1404/1/1"],
    ["2024-03-19", "1402/12/29"],
    ["2024-03-20", "1403/1/1"],
  ] as const) {
    assert.equal(formatIsoFa(iso), jalali);
  }
  const last = Date.UTC(2100, 11, 31);
  // Steps of 86,400,000 ms in UTC are whole days; in local time a clock change would shift them.
  for (let time = Date.UTC(1900, 0, 1); time <= last; time += 86_400_000) {
    const iso = new Date(time).toISOString().slice(0, 10);
    const { jy, jm, jd } = isoToJalaliParts(iso);
    if (jalaliPartsToIso(jy, jm, jd) !== iso) assert.fail(iso);
  }
  // Year 12/30 exists only in leap years. From 1403 to 1408 there are five years, so a plain rule
  // of four would fail here.
  const leap = Array.from({ length: 18 }, (_, i) => 1395 + i).filter(
    (year) => jalaliMonthDays(year, 12) === 30,
  );
  assert.deepEqual(leap, [1395, 1399, 1403, 1408, 1412]);
  assert.deepEqual(gregorianToJalali(2025, 6, 10), { jy: 1404, jm: 3, jd: 20 });
});

test("date texts", () => {
  assert.equal(formatJalali("2024-03-20"), "1 فروردین 1403");
  assert.equal(formatDate("2024-03-20T12:00:00Z"), "۱۴۰۳/۱/۱");
  // Empty input becomes a dash, and text that is no date comes back unchanged.
  assert.equal(formatDate(""), "—");
  assert.equal(formatDate("فردا"), "فردا");
});

test("numbers and days in words are written as the platform writes them", () => {
  const platform = new Intl.NumberFormat("fa-IR");
  for (const value of [0, 7, 999, 1000, 1234567, -1234567, 0.5, 1234.5678, -0.25, 0.0004, 1e15]) {
    assert.equal(faExact(value), platform.format(value));
    // Math.round(-0.25) is -0, which Intl writes with a minus sign; || 0 turns it into a plain
    // zero.
    assert.equal(faDigits(value), platform.format(Math.round(value) || 0));
  }
  assert.equal(faDigits(Number.NaN), "۰");
  const weekday = new Intl.DateTimeFormat("fa-IR", { weekday: "long" });
  const short = new Intl.DateTimeFormat("fa-IR");
  for (let day = 1; day <= 31; day++) {
    // Half past eleven at night is already the next day in UTC for zones to the west, so the local
    // day must be shown. The month also contains the Jalali new year.
    const date = new Date(2025, 2, day, 23, 30);
    assert.equal(formatDate(date.toISOString()), short.format(date));
    assert.ok(formatLongDate(date).startsWith(`${weekday.format(date)} `));
  }
  assert.equal(formatLongDate(new Date(2025, 5, 10)), "سه‌شنبه ۲۰ خرداد ۱۴۰۴");
});

test("counts and prices as a Persian keyboard types them", () => {
  // The third value is given only where money reads differently: "2,5" is 2.5 as a count but 25 as
  // a price.
  for (const [typed, count, price = count] of [
    ["۲٫۵", 2.5],
    ["٢.٥", 2.5],
    ["۲/۵", 2.5],
    ["۱٬۲۰۰٫۵", 1200.5],
    ["1,200", 1200],
    ["48500.5", 48500.5],
    ["متر", 0],
    // a comma with less than three digits behind it is a decimal point, but not in a sum of money
    ["2,5", 2.5, 25],
    ["۲،۵", 2.5, 25],
    ["1,200,75 متر", 1200.75, 120075],
    ["0,125", 0.125, 125],
    ["0.125", 0.125],
    // three digits behind a point are thousands of toman, and thousandths of a metre
    ["1.250", 1.25, 1250],
    ["۲۵۰٫۰۰۰ تومان", 250, 250_000],
  ] as const) {
    assert.deepEqual([readCount(typed), readMoney(typed)], [count, price], typed);
  }
  for (const [typed, price] of [
    ["1.250.000", 1_250_000],
    ["۱/۲۵۰/۰۰۰", 1_250_000],
    ["1,250.000", 1_250_000],
    ["1.250.000,50", 1_250_000.5],
    ["-500", -500],
  ] as const) {
    assert.equal(readMoney(typed), price, typed);
    // Grouping drops the minus sign, so -500 comes back as 500.
    assert.equal(readMoney(groupExact(typed)), Math.abs(price), typed);
  }
  // a stored one is no typed text
  assert.equal(readMoney(33.333), 33.333);
  // groupPrice rounds to two decimals, whereas groupExact below keeps the fraction it is given.
  assert.equal(groupPrice(33.333), "33.33");
  assert.equal(groupExact("۱۲۳۴۵۶۷٫۵"), "1,234,567.5");
  // A fraction is cut off, not rounded up: 700000٫5 stays 700000. In 700.000 the point separates
  // thousands, so its zeros stay.
  assert.deepEqual(["700,000.00", "700000٫5", "700.000"].map(wholeDigits), ["700000", "700000", "700000"]);
});

test("amounts as money fields read and write them", () => {
  // Zero is shown as an empty field, and "0012" keeps its zeros in the text while its number is
  // 12. Persian digits give nothing here, unlike in readMoney.
  for (const [value, text, number] of [
    [1234567, "1,234,567", 1234567],
    ["12,500 تومان", "12,500", 12500],
    [0, "", 0],
    ["0012", "0,012", 12],
    ["-500", "500", 500],
    ["۱۲۳", "", 0],
  ] as const) {
    assert.equal(formatNumber(value), text);
    assert.equal(parseNumber(value), number);
  }
});
