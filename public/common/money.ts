const faNumber = new Intl.NumberFormat("fa-IR", { maximumFractionDigits: 0 });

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

/** A number with Persian digits and grouping. */
export function faDigits(value: number): string {
  return faNumber.format(Math.round(value) || 0);
}

/** An amount as texts show it: "۱۲۵٬۰۰۰ تومان". */
export function toman(value: number): string {
  return `${faDigits(value)} تومان`;
}

/** Equality of sums. */
export const TOLERANCE = 0.009;
