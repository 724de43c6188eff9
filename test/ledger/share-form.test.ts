/*
 * Spreads amounts over small hand-made debt lines and checks what each line gets, either oldest
 * first or only where some lines add up to the amount exactly. Results are reduced to the alloc of
 * each line, so expected arrays read in line order.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { AllocStateEntry } from "../../public/core/ledger/accounting.ts";
import { findExactDebtCover, oldestFirst } from "../../public/core/ledger/share-form.ts";

const lines = (...remains: number[]): AllocStateEntry[] =>
  remains.map((remain, i) => ({
    type: "job",
    refId: String(i),
    title: "",
    date: "",
    remain,
    checked: false,
    alloc: 0,
    settlement: "partial",
  }));
const ticks = (state: AllocStateEntry[] | null) => state?.map((line) => line.alloc) ?? null;

test("an amount goes to the oldest lines first", () => {
  assert.deepEqual(ticks(oldestFirst(lines(300, 500, 200), 600)), [300, 300, 0]);
  assert.deepEqual(ticks(oldestFirst(lines(300), 600)), [300]);
});

test("the lines that an amount covers exactly", () => {
  const many = Array.from({ length: 17 }, (_, i) => i + 1);
  const cases: [remains: number[], amount: number, expected: number[] | null][] = [
    [[500, 300, 200, 500], 500, [500, 0, 0, 0]],
    [[30, 70, 30, 70], 100, [30, 70, 0, 0]],
    [[10, 20, 30], 60, [10, 20, 30]],
    [[10, 20, 40], 50, [10, 0, 40]],
    [[10, 20], 15, null],
    [[], 10, null],
    [many, 6, many.map((n) => (n === 6 ? 6 : 0))],
    [many, 21, many.map((n) => (n <= 6 ? n : 0))],
    [many, 33, null],
  ];
  for (const [remains, amount, expected] of cases) {
    assert.deepEqual(
      ticks(findExactDebtCover(lines(...remains), amount)),
      expected,
      `${amount} of ${remains}`,
    );
  }
});
