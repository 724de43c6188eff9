import { latinDigits } from "./money.ts";

/** A phone number as it is dialable: whatever digits it was typed in, without spaces and brackets. */
export const dialable = (phone: unknown): string => latinDigits(String(phone ?? "")).replace(/[^0-9+]/g, "");

/**
 * The same for all ways to write one number, in its national form: "۰۹۱۲ ۱۲۳ ۴۵۶۷", "+98 912-1234567", "9121234567".
 * One of another country begins with 00.
 */
export const phoneKey = (phone: unknown): string =>
  dialable(phone)
    .replace(/^\+(?=\d)/, "00")
    .replace(/\D/g, "")
    .replace(/^(?:(?:00)?98)?0?(?=[1-9]\d{9}$)/, "0");

/** The number as `phoneKey` gives it when it is a mobile one, else nothing. */
export function mobileNumber(phone: unknown): string {
  const number = phoneKey(phone);
  return /^09\d{9}$/.test(number) ? number : "";
}
