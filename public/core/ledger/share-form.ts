import { amountOf } from "../../common/money.ts";
import type { PaymentAllocation } from "../../common/records.ts";
import { isolated } from "../../common/texts.ts";
import type { CustomerRef, DocumentType } from "./documents.ts";
import { getChargeLines } from "./finance.ts";
import { shareOut } from "./share-out.ts";
import { formatMoney, sum } from "./values.ts";

/** The form that shares a payment out over the open lines. The screen holds its state and shows it. */

export interface AllocStateEntry {
  type: DocumentType;
  refId: string;
  title: string;
  date: string;
  remain: number;
  checked: boolean;
  alloc: number;
  settlement: "full" | "partial" | "discount";
  remainBefore?: number;
  discountAmount?: number;
}

export const buildAllocState = (customer: CustomerRef): AllocStateEntry[] =>
  getChargeLines(customer)
    .filter((line) => line.remain > 0)
    .map(({ type, refId, title, date, remain }) => ({
      type,
      refId,
      title: `${isolated(title)} — مانده ${formatMoney(remain)}`,
      date,
      remain,
      checked: false,
      alloc: 0,
      settlement: "partial",
    }));

export const sumCheckedAlloc = (state?: readonly AllocStateEntry[] | null): number =>
  sum(
    (state ?? []).filter((entry) => entry.checked),
    (entry) => entry.alloc,
  );

export interface ToggleOutcome {
  ok: boolean;
  remaining?: number;
  reason?: "full";
  /** The screen asks whether the rest of this line stays open or is forgiven. */
  needPartialChoice?: boolean;
  partialIndex?: number;
}

/** Checks or unchecks a line and gives it what is left of the payment. */
export function toggleCheck(
  state: AllocStateEntry[],
  index: number,
  checked: boolean,
  payAmount: unknown,
): ToggleOutcome {
  const entry = state?.[index];
  if (!entry) return { ok: false };
  const amount = amountOf(payAmount);
  const set = (values: Partial<AllocStateEntry>) => void Object.assign(entry, values);
  if (!checked) {
    set({ checked: false, alloc: 0, settlement: "partial" });
    return { ok: true, remaining: amount - sumCheckedAlloc(state) };
  }
  const left = amount - sumCheckedAlloc(state.filter((other) => other !== entry));
  if (left <= 0) return { ok: false, reason: "full", remaining: 0 };
  if (left >= entry.remain) {
    set({ checked: true, alloc: entry.remain, settlement: "full" });
    return { ok: true, remaining: amount - sumCheckedAlloc(state) };
  }
  set({ checked: true, alloc: left, settlement: "partial" });
  return { ok: true, remaining: 0, needPartialChoice: true, partialIndex: index };
}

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
  const parts = shareOut(
    amount,
    lines.map((line) => line.remain),
  );
  return lines.map((line, i) => (parts[i] ? ticked(line, parts[i]!) : line));
}

/** The lines ticked that the amount covers exactly; null when there is no such choice. */
export function findExactDebtCover(
  lines: readonly AllocStateEntry[],
  amount: number,
): AllocStateEntry[] | null {
  const remains = lines.map((line) => line.remain);
  const single = remains.indexOf(amount);
  if (!amount || !lines.length) return null;
  const covers =
    single >= 0
      ? (i: number) => i === single
      : lines.length <= MOST_COMBINED
        ? combination(remains, amount)
        : prefix(remains, amount);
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
export function tickedShares(lines: readonly AllocStateEntry[]): PaymentAllocation[] {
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
