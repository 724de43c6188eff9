import { besideCells, pick, type Random, range } from "./round.ts";

export interface Crush {
  /** Colours row by row; null for an empty cell. */
  grid: (string | null)[];
  score: number;
  R: number;
  C: number;
}

const COLORS = ["#ef4444", "#f59e0b", "#22c55e", "#3b82f6", "#a855f7"];
const ROWS = 8;
const COLUMNS = 6;

export const newCrush = (random: Random): Crush => ({
  grid: range(ROWS * COLUMNS).map(() => pick(COLORS, random)),
  score: 0,
  R: ROWS,
  C: COLUMNS,
});

/** Takes away the group that two neighbours of one colour belong to. Any other two leave the state as it is. */
export function crush(state: Crush, first: number, second: number): Crush {
  const { grid, R, C } = state;
  const alike = (cell: number) => besideCells(cell, R, C).filter((other) => grid[other] === grid[first]);
  if (!grid[first] || !alike(first).includes(second)) return state;
  const group = new Set([first]);
  for (const cell of group) for (const other of alike(cell)) group.add(other);
  const left = grid.map((color, cell) => (group.has(cell) ? null : color));
  return { ...state, grid: fallen(left, R, C), score: state.score + 5 * group.size };
}

function fallen(grid: readonly (string | null)[], rows: number, columns: number): (string | null)[] {
  const stacks = range(columns).map((column) => {
    const colors = range(rows).flatMap((row) => grid[row * columns + column] ?? []);
    return [...Array<null>(rows - colors.length).fill(null), ...colors];
  });
  return grid.map((_, cell) => stacks[cell % columns]![Math.floor(cell / columns)]!);
}
