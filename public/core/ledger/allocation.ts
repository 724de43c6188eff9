import { amountOf } from "../../common/money.ts";
import type { CustomerRef, DocumentType } from "./documents.ts";
import { getChargeLines } from "./finance.ts";
import { formatMoney, sum } from "./values.ts";

/** The form that spreads a payment over the open lines. The screen holds its state and shows it. */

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
      title: `${title} — مانده ${formatMoney(remain)}`,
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
