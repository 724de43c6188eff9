import { type Outcome, type Random, range, shuffled } from "./round.ts";

export type Level = "easy" | "medium" | "hard";
export type Tool = "pen" | "pencil" | "erase";

export interface Sudoku {
  sol: number[];
  /** 0 for an empty cell. */
  vals: number[];
  fixed: boolean[];
  notes: Record<number, boolean>[];
  /** The chosen cell; -1 for none. */
  sel: number;
  mode: Tool;
  diff: Level;
  on: boolean;
}

const EMPTIED: Record<Level, number> = { easy: 30, medium: 40, hard: 50 };
const POINTS: Record<Level, number> = { easy: 100, medium: 140, hard: 200 };
const DIGITS = [1, 2, 3, 4, 5, 6, 7, 8, 9];

const boxOf = (cell: number) => Math.floor(cell / 27) * 3 + Math.floor((cell % 9) / 3);
/** The cells that may not hold the same digit. */
const PEERS = range(81).map((cell) =>
  range(81).filter(
    (other) =>
      other !== cell &&
      (Math.floor(other / 9) === Math.floor(cell / 9) ||
        other % 9 === cell % 9 ||
        boxOf(other) === boxOf(cell)),
  ),
);

export function newSudoku(diff: Level, random: Random, mode: Tool = "pen"): Sudoku {
  const { sol, vals } = newPuzzle(EMPTIED[diff], random);
  return {
    sol,
    vals,
    fixed: vals.map((value) => value > 0),
    notes: vals.map(() => ({})),
    sel: -1,
    mode,
    diff,
    on: true,
  };
}

/** Empties cells in random order, leaving out those that would let in a second solution. */
function newPuzzle(emptied: number, random: Random): { sol: number[]; vals: number[] } {
  for (;;) {
    const [sol] = solutions(Array(81).fill(0), 1, random);
    const vals = [...sol!];
    let left = emptied;
    for (const cell of shuffled(range(81), random)) {
      if (!left) break;
      vals[cell] = 0;
      if (solutions(vals, 2).length === 1) left--;
      else vals[cell] = sol![cell]!;
    }
    if (!left) return { sol: sol!, vals };
  }
}

/** Up to `most` ways to fill the grid. Without a random source the digits are tried in their order. */
export function solutions(from: readonly number[], most: number, random?: Random): number[][] {
  const grid = [...from];
  const found: number[][] = [];
  const fill = () => {
    const next = tightest(grid);
    if (!next) {
      found.push([...grid]);
      return;
    }
    for (const digit of random ? shuffled(next.digits, random) : next.digits) {
      grid[next.cell] = digit;
      fill();
      if (found.length === most) return;
    }
    grid[next.cell] = 0;
  };
  fill();
  return found;
}

/** The empty cell with the fewest digits left to it: begun there, a search ends soon. */
function tightest(grid: readonly number[]): { cell: number; digits: number[] } | null {
  let best: { cell: number; digits: number[] } | null = null;
  for (let cell = 0; cell < 81; cell++) {
    if (grid[cell]) continue;
    let taken = 0;
    for (const peer of PEERS[cell]!) taken |= 1 << grid[peer]!;
    const digits = DIGITS.filter((digit) => !(taken & (1 << digit)));
    if (!best || digits.length < best.digits.length) best = { cell, digits };
    if (digits.length < 2) break;
  }
  return best;
}

/** A clue cannot be chosen. */
export const select = (state: Sudoku, cell: number): Sudoku =>
  state.fixed[cell] ? state : { ...state, sel: cell };

/** A number button, used with the chosen tool on the chosen cell. */
export function enter(state: Sudoku, digit: number): Sudoku {
  const { sel, mode, vals, notes } = state;
  if (!state.on || sel < 0 || state.fixed[sel]) return state;
  const put = <T>(list: readonly T[], value: T) => list.map((one, at) => (at === sel ? value : one));
  if (mode === "pencil") {
    if (vals[sel]) return state;
    return { ...state, notes: put(notes, { ...notes[sel], [digit]: !notes[sel]![digit] }) };
  }
  const next = { ...state, vals: put(vals, mode === "pen" ? digit : 0), notes: put(notes, {}) };
  return { ...next, on: !isSolved(next) };
}

const isSolved = ({ vals, sol }: Sudoku) => vals.every((value, cell) => value === sol[cell]);

export function outcome(state: Sudoku): Outcome | null {
  const points = POINTS[state.diff];
  return isSolved(state) ? { message: `حل شد! +${points}`, win: true, points } : null;
}
