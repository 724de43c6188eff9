import { persianDigits } from "./money.ts";

export interface GregorianDay {
  gy: number;
  gm: number;
  gd: number;
}
export interface JalaliDay {
  jy: number;
  jm: number;
  jd: number;
}

export const JALALI_MONTHS = [
  "فروردین",
  "اردیبهشت",
  "خرداد",
  "تیر",
  "مرداد",
  "شهریور",
  "مهر",
  "آبان",
  "آذر",
  "دی",
  "بهمن",
  "اسفند",
] as const;

/** From Sunday on. */
const WEEKDAYS = ["یکشنبه", "دوشنبه", "سه‌شنبه", "چهارشنبه", "پنجشنبه", "جمعه", "شنبه"];

const DAYS_BEFORE_MONTH = [0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334];
const MONTH_DAYS = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

const div = (a: number, b: number): number => Math.floor(a / b);
const two = (value: number): string => String(value).padStart(2, "0");

/** The published 33-year-cycle arithmetic; exact for every day from 1900 to 2100. */
export function gregorianToJalali(gy: number, gm: number, gd: number): JalaliDay {
  const gy2 = gm > 2 ? gy + 1 : gy;
  let days =
    355666 +
    365 * gy +
    div(gy2 + 3, 4) -
    div(gy2 + 99, 100) +
    div(gy2 + 399, 400) +
    gd +
    (DAYS_BEFORE_MONTH[gm - 1] ?? 0);
  let jy = -1595 + 33 * div(days, 12053);
  days %= 12053;
  jy += 4 * div(days, 1461);
  days %= 1461;
  if (days > 365) {
    jy += div(days - 1, 365);
    days = (days - 1) % 365;
  }
  return days < 186
    ? { jy, jm: 1 + div(days, 31), jd: 1 + (days % 31) }
    : { jy, jm: 7 + div(days - 186, 30), jd: 1 + ((days - 186) % 30) };
}

export function jalaliToGregorian(jy: number, jm: number, jd: number): GregorianDay {
  const y = jy + 1595;
  let days =
    -355668 +
    365 * y +
    8 * div(y, 33) +
    div((y % 33) + 3, 4) +
    jd +
    (jm < 7 ? (jm - 1) * 31 : (jm - 7) * 30 + 186);
  let gy = 400 * div(days, 146097);
  days %= 146097;
  if (days > 36524) {
    days--;
    gy += 100 * div(days, 36524);
    days %= 36524;
    if (days >= 365) days++;
  }
  gy += 4 * div(days, 1461);
  days %= 1461;
  if (days > 365) {
    gy += div(days - 1, 365);
    days = (days - 1) % 365;
  }
  let gd = days + 1;
  let gm = 1;
  const leap = (gy % 4 === 0 && gy % 100 !== 0) || gy % 400 === 0;
  for (const length of MONTH_DAYS) {
    const days = gm === 2 && leap ? 29 : length;
    if (gd <= days) break;
    gd -= days;
    gm++;
  }
  return { gy, gm, gd };
}

export function jalaliMonthDays(jy: number, jm: number): number {
  if (jm >= 1 && jm <= 6) return 31;
  if (jm !== 12) return 30;
  const start = jalaliToGregorian(jy, 1, 1);
  const next = jalaliToGregorian(jy + 1, 1, 1);
  const length = Date.UTC(next.gy, next.gm - 1, next.gd) - Date.UTC(start.gy, start.gm - 1, start.gd);
  return length === 366 * 86_400_000 ? 30 : 29;
}

/** Today in the device's own time zone, as year-month-day. */
export function todayLocal(now = new Date()): string {
  return `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())}`;
}

/** Today in UTC, as year-month-day: the day that the customer profile and the invoice screens go by. */
export function todayUtc(now = new Date()): string {
  return now.toISOString().slice(0, 10);
}

/** The day so many days after a year-month-day text. */
export function addDays(iso: string, days: number): string {
  const day = new Date(`${iso.slice(0, 10)}T12:00:00Z`);
  day.setUTCDate(day.getUTCDate() + days);
  return day.toISOString().slice(0, 10);
}

/** Days from one year-month-day text to another; NaN when one of them is no date. */
export function daysBetween(from: string, to: string): number {
  return Math.round((Date.parse(to.slice(0, 10)) - Date.parse(from.slice(0, 10))) / 86_400_000);
}

/** Jalali parts of a year-month-day text; one that is none means today. */
export function isoToJalaliParts(iso?: string | null): JalaliDay {
  const [gy = 0, gm = 0, gd = 0] = (iso && /^\d+-\d+-\d+/.test(iso) ? iso : todayLocal())
    .slice(0, 10)
    .split("-")
    .map(Number);
  return gregorianToJalali(gy, gm, gd);
}

export function jalaliPartsToIso(jy: number | string, jm: number | string, jd: number | string): string {
  const { gy, gm, gd } = jalaliToGregorian(Number(jy), Number(jm), Number(jd));
  return `${gy}-${two(gm)}-${two(gd)}`;
}

/** "۱۴۰۳/۱۲/۳۰", in the device's time zone: the date of customers' lists and sheets. */
export function formatDate(iso?: string | null): string {
  if (!iso) return "—";
  const moment = new Date(iso);
  if (Number.isNaN(moment.getTime())) return iso;
  return persianDigits(formatIsoFa(todayLocal(moment)));
}

/** "سه‌شنبه ۲۰ خرداد ۱۴۰۴", in the device's time zone. */
export function formatLongDate(moment: Date): string {
  const { jy, jm, jd } = isoToJalaliParts(todayLocal(moment));
  return persianDigits(`${WEEKDAYS[moment.getDay()]} ${jd} ${JALALI_MONTHS[jm - 1]} ${jy}`);
}

/** "30 اسفند 1403": the date of the jobs screen. */
export function formatJalali(iso?: string | null): string {
  if (!iso) return "—";
  const { jy, jm, jd } = isoToJalaliParts(iso);
  return `${jd} ${JALALI_MONTHS[jm - 1] ?? ""} ${jy}`;
}

/** "1403/12/30": the date of the work log. */
export function formatIsoFa(iso?: string | null): string {
  if (!iso) return "—";
  const { jy, jm, jd } = isoToJalaliParts(iso);
  return Number.isFinite(jy + jm + jd) ? `${jy}/${jm}/${jd}` : iso;
}

/** "1404/01/05" */
export function jalaliText(iso: string): string {
  if (!iso) return "—";
  const { jy, jm, jd } = isoToJalaliParts(iso);
  if (!Number.isFinite(jy + jm + jd)) return iso;
  return dateText({ jy, jm, jd });
}

export const dateText = ({ jy, jm, jd }: JalaliDay): string =>
  [jy, ...[jm, jd].map((part) => two(part))].join("/");
