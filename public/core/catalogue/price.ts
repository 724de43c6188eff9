import { readMoney } from "../../common/money.ts";

/** A price as the lists show it: Latin digits in groups; what is no number as it is stored; empty without one. */
export function shownPrice(price: unknown): string {
  const text = String(price ?? "").trim();
  if (!/^[\d.,]+$/.test(text)) return text;
  const [whole = "", fraction] = String(readMoney(price)).split(".");
  return whole.replace(/\B(?=(\d{3})+$)/g, ",") + (fraction ? `.${fraction}` : "");
}
