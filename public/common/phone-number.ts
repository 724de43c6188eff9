import { latinDigits } from "./money.ts";

/** A phone number as it is dialable: whatever digits it was typed in, without spaces and brackets. */
export const dialable = (phone: unknown): string => latinDigits(String(phone ?? "")).replace(/[^0-9+]/g, "");

/** The same for all ways to write one number: "۰۹۱۲ ۱۲۳ ۴۵۶۷", "+98 912-1234567", "9121234567". */
export const phoneKey = (phone: unknown): string =>
  dialable(phone)
    .replace(/\D/g, "")
    .replace(/^(0098|98|0)?(?=9\d{9}$)/, "0");
