import type { PaymentAllocation } from "../../common/records.ts";
import type { AllocStateEntry } from "../../core/ledger/accounting.ts";

/** How a receipt is spread over the customer's open lines. The lines come oldest first, none of them ticked. */

/** Beyond so many lines only the oldest ones together are tried as an exact cover. */
const MOST_COMBINED = 16;

const ticked = (entry: AllocStateEntry, alloc: number): AllocStateEntry => ({
  ...entry,
  checked: true,
  alloc,
  settlement: alloc >= entry.remain ? "full" : "partial",
});

/** Ticks the oldest lines, the last one in part, until the amount is used up. */
export function oldestFirst(lines: readonly AllocStateEntry[], amount: number): AllocStateEntry[] {
  let left = amount;
  return lines.map((line) => {
    if (left <= 0) return line;
    const alloc = Math.min(line.remain, left);
    left -= alloc;
    return ticked(line, alloc);
  });
}

/** The lines ticked that the amount covers exactly, in whole toman; null when there is no such choice. */
export function findExactDebtCover(
  lines: readonly AllocStateEntry[],
  amount: number,
): AllocStateEntry[] | null {
  const wanted = Math.round(amount);
  const remains = lines.map((line) => Math.round(line.remain));
  const single = remains.indexOf(wanted);
  if (!wanted || !lines.length) return null;
  const covers =
    single >= 0
      ? (i: number) => i === single
      : lines.length <= MOST_COMBINED
        ? combination(remains, wanted)
        : prefix(remains, wanted);
  return covers && lines.map((line, i) => (covers(i) ? ticked(line, line.remain) : line));
}

type Covers = (index: number) => boolean;

/** All lines, else the first subset that fits, counting up with the oldest line as the lowest bit. */
function combination(remains: readonly number[], wanted: number): Covers | null {
  const sums = new Float64Array(2 ** remains.length);
  let found = 0;
  for (let mask = 1; mask < sums.length; mask++) {
    const lowest = 31 - Math.clz32(mask & -mask);
    sums[mask] = sums[mask & (mask - 1)]! + remains[lowest]!;
    if (sums[mask] === wanted && !found) found = mask;
  }
  if (sums.at(-1) === wanted) return () => true;
  return found ? (i) => (found & (1 << i)) !== 0 : null;
}

function prefix(remains: readonly number[], wanted: number): Covers | null {
  let sum = 0;
  for (let count = 0; sum < wanted && count < remains.length; ) {
    sum += remains[count++]!;
    if (sum === wanted) return (i) => i < count;
  }
  return null;
}

/** What the ticked lines get of the payment, as the payment keeps it. */
export function allocationsOf(lines: readonly AllocStateEntry[]): PaymentAllocation[] {
  return lines
    .filter((line) => line.checked && line.alloc > 0)
    .map(({ type, refId, alloc, settlement, remain }) => ({
      type,
      refId,
      amount: alloc,
      settlement,
      remainBefore: remain,
      discountAmount: settlement === "discount" ? Math.max(0, remain - alloc) : 0,
    }));
}
