import type { PaymentAllocation } from "../../common/records.ts";
import { sum } from "./values.ts";

/** Shares a sum out: each need gets its part in order, as far as the sum goes. */
export function shareOut(amount: number, needs: readonly number[]): number[] {
  let left = Math.max(0, amount);
  return needs.map((need) => {
    const part = Math.min(Math.max(0, need), left);
    left -= part;
    return part;
  });
}

/** These shares as far as the money goes; what gets none is no share. */
export function withinAmount(shares: readonly PaymentAllocation[] = [], amount: number): PaymentAllocation[] {
  return shared(shares, shareOut(amount, shares.map(amountOfShare)));
}

/** The shares with these amounts in their place. */
export const shared = (
  shares: readonly PaymentAllocation[],
  amounts: readonly number[],
): PaymentAllocation[] =>
  shares.flatMap((share, i) => {
    const amount = amounts[i]!;
    return amount === share.amount ? [share] : amount > 0 ? [{ ...share, amount }] : [];
  });

const amountOfShare = ({ amount }: PaymentAllocation): number => amount;

export const totalOf = (shares: readonly PaymentAllocation[] = []): number => sum(shares, amountOfShare);

/**
 * The share that a typed amount pays of what remains of a document: never more than that, and its rest either stays
 * open or is forgiven.
 */
export function shareOf(
  type: PaymentAllocation["type"],
  refId: string,
  remain: number,
  typed: number,
  rest: "partial" | "discount" = "partial",
): PaymentAllocation {
  const amount = Math.min(typed, remain);
  const settlement = amount === remain ? "full" : rest;
  const discountAmount = settlement === "discount" ? remain - amount : 0;
  return { type, refId, amount, settlement, remainBefore: remain, discountAmount };
}
