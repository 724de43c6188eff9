import type { Invoice } from "./records.ts";

/**
 * An invoice's amounts are in its own currency; everything outside it, as the accounts, counts in toman. A rial is a
 * tenth of one; any other word is the user's own and changes no amount.
 */

export const TOMAN = "تومان";

/** The second spelling is what an Arabic keyboard types. */
const perToman = (currency?: string): number => (["ریال", "ريال"].includes((currency ?? "").trim()) ? 10 : 1);

/** An amount in one currency as it is in another. Without a name a currency is toman. */
export const converted = (amount: number, from?: string, to?: string): number =>
  (amount * perToman(to)) / perToman(from);

export const currencyOf = ({ currency }: Pick<Invoice, "currency">): string => currency || TOMAN;

/** What an invoice is worth outside itself: its total in whole toman. */
export const invoiceWorth = ({ total = 0, currency }: Pick<Invoice, "total" | "currency">): number =>
  Math.round(converted(total, currency));
