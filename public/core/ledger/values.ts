import { idText } from "../../common/ids.ts";
import { todayLocal } from "../../common/jalali.ts";
import { faExact } from "../../common/money.ts";

/** An amount as the ledger reads it: commas dropped, negatives kept, 0 for what is no number. */
export function parseNum(value: unknown): number {
  if (typeof value === "number") return Number.isFinite(value) ? value : 0;
  if (value == null || value === "") return 0;
  const number = Number.parseFloat(String(value).replaceAll(",", ""));
  return Number.isFinite(number) ? number : 0;
}

export const formatMoney = (amount: number): string => `${faExact(amount)} تومان`;

export const todayISO = (): string => todayLocal();

/** The day part of a stored moment. */
export const dayOf = (moment?: string | null): string => (moment ?? "").slice(0, 10);

/** Names a document in the maps of the ledger. */
export const refKey = (type: unknown, id: unknown): string => `${type}:${idText(id)}`;

export const sum = <T>(items: readonly T[], amount: (item: T) => unknown): number =>
  items.reduce((total, item) => total + parseNum(amount(item)), 0);
