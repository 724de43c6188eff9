/** The Latin digits of a value; every other character (signs, points, Persian digits) is dropped. */
function digitsOf(value: unknown): string {
  return value ? String(value).replace(/[^0-9]/g, "") : "";
}

/** An amount as money fields show it: Latin digits grouped by three with commas. */
export function formatNumber(value: unknown): string {
  return digitsOf(value).replace(/\B(?=(\d{3})+$)/g, ",");
}

/** The number that a grouped amount spells, or 0. */
export function parseNumber(value: unknown): number {
  return Number(digitsOf(value)) || 0;
}

/** A stored amount: on older records a text with commas. Negatives are kept; 0 for what is no number. */
export function amountOf(value: unknown): number {
  const amount =
    typeof value === "number" ? value : Number.parseFloat(String(value ?? "").replaceAll(",", ""));
  return Number.isFinite(amount) ? amount : 0;
}

/** What a money field shows of a stored amount: whole toman. */
export const shownAmount = (stored: unknown): string => formatNumber(Math.round(amountOf(stored)));

/** A text with its Persian and Arabic-Indic digits as Latin ones. */
export function latinDigits(text: string): string {
  return text.replace(/[۰-۹٠-٩]/g, (digit) => String(digit.charCodeAt(0) & 15));
}

/** Longer numbers are no longer exact. */
const MOST_DIGITS = 15;

/** As `latinDigits`, for a single number: "۲٫۵", and "۲/۵" as it is written by hand, is 2.5. */
export const latinNumber = (text: string): string => latinDigits(text).replace(/[٫/]/g, ".");

/** A number as it is stored, also in a text: digits of any kind, a decimal point; 0 when it cannot be read. */
export function readNumber(value: unknown): number {
  return Number(latinNumber(String(value ?? "")).replace(/[^0-9.-]/g, "")) || 0;
}

/** A typed count, length or percent. A comma that can't stand between thousands is its decimal point: "2,5", "0,125". */
export function readCount(typed: string): number {
  const text = latinNumber(typed);
  return readNumber(text.includes(".") ? text : text.replace(/^0[,،٬]|[,،٬](?=\d{1,2}\D*$)/, "."));
}

/**
 * A typed sum of money in Latin digits, its fraction behind a point. People write thousands with points and slashes
 * too: two of them, or one with three digits behind it, are no decimal point.
 */
function plainMoney(typed: string): string {
  let text = latinNumber(typed).replace(/[،٬]/g, ",");
  // "1.250,50": the comma is the decimal point there
  if (/\.\d+,/.test(text)) text = text.replace(/[.,]/g, (mark) => (mark === "." ? "," : "."));
  text = text.replace(/[^0-9.-]/g, "");
  return /\..*\.|[1-9]\d*\.\d{3}$/.test(text) ? text.replaceAll(".", "") : text;
}

/** What is typed as a sum of money, in any form of the application, or stands as such in a text; else 0. */
export function readMoney(value: unknown): number {
  return typeof value === "number" ? value || 0 : Number(plainMoney(String(value ?? ""))) || 0;
}

/** The digits of a typed amount, as many as it can have. A pasted "700,000.00" has a fraction, which is left out. */
export const wholeDigits = (text: string): string =>
  digitsOf(plainMoney(text).split(".")[0]).slice(0, MOST_DIGITS);

/** Groups a typed price by three and keeps its fraction. */
export function groupExact(typed: string): string {
  const text = plainMoney(typed);
  const [, fraction] = text.split(".");
  return formatNumber(wholeDigits(text)) + (fraction === undefined ? "" : `.${digitsOf(fraction)}`);
}

/** A price as its field shows it. Three digits behind the point would be read as thousands. */
export const groupPrice = (price: number): string => groupExact(String(Math.round(price * 100) / 100));

/** A stored amount of money in whole toman, whatever it was stored as. */
export const wholeAmount = (value: unknown): number => Math.round(readNumber(value));

/** A text with Persian digits. */
export function persianDigits(text: string): string {
  return text.replace(/\d/g, (digit) => String.fromCharCode(0x6f0 + Number(digit)));
}

/** A whole number with Persian digits and grouping. */
export const faDigits = (value: number): string => faExact(Math.round(value));

/**
 * A count or a price with its fraction, as of metres. Written here and not by the platform's formatter: making that
 * one holds up the start on a cheap phone.
 */
export function faExact(value: number): string {
  const [whole = "", fraction] = String(Math.round(Math.abs(value || 0) * 1000) / 1000).split(".");
  const size = persianDigits(whole.replace(/\B(?=(\d{3})+$)/g, "٬") + (fraction ? `٫${fraction}` : ""));
  return value < 0 && size !== "۰" ? `\u200e−${size}` : size;
}

/** An amount as texts show it: "۱۲۵٬۰۰۰ تومان". */
export function toman(value: number): string {
  return `${faDigits(value)} تومان`;
}
