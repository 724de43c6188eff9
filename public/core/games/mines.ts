/*
 * Lays mines at random and uncovers cells until one explodes or only mines are left covered. The
 * numbers are worked out once at the start; after that only the marks for open and flagged cells
 * and the end by a mine change.
 */
import { aroundCells, type Outcome, type Random, range, shuffled } from "./round.ts";

export const SIDE = 8;
export const MINES = 10;
const MINE = -1;

type Marks = Record<number, boolean>;

export interface Mines {
  /** -1 for a mine, else how many lie around. */
  cells: number[];
  open: Marks;
  flags: Marks;
  /** A mine was hit. */
  dead: boolean;
}

const around = (cell: number) => aroundCells(cell, SIDE, SIDE);

export function newMines(random: Random): Mines {
  const all = range(SIDE * SIDE);
  const mines = new Set(shuffled(all, random).slice(0, MINES));
  const cells = all.map((cell) =>
    mines.has(cell) ? MINE : around(cell).filter((one) => mines.has(one)).length,
  );
  return { cells, open: {}, flags: {}, dead: false };
}

export const isMine = ({ cells }: Mines, cell: number): boolean => cells[cell] === MINE;

export const toggleFlag = (state: Mines, cell: number): Mines => ({
  ...state,
  flags: { ...state.flags, [cell]: !state.flags[cell] },
});

export function uncover(state: Mines, cell: number): Mines {
  const { cells, flags } = state;
  if (outcome(state) || flags[cell] || state.open[cell]) return state;
  const open = { ...state.open };
  if (isMine(state, cell)) {
    for (const at of range(cells.length)) if (isMine(state, at)) open[at] = true;
    return { ...state, open, dead: true };
  }
  // A cell with no mines around opens its neighbours too, through a list instead of recursion. One
  // may be listed several times, but is opened once. The spread stops at numbered cells, so it
  // never reaches a mine, and flagged cells stay covered.
  const next = [cell];
  for (let at = next.pop(); at !== undefined; at = next.pop()) {
    if (open[at] || flags[at]) continue;
    open[at] = true;
    if (cells[at] === 0) next.push(...around(at));
  }
  return { ...state, open };
}

export function outcome(state: Mines): Outcome | null {
  if (state.dead) return { message: "ترکید! باختی", win: false, points: 0 };
  // Flags do not count towards winning.
  const cleared = range(state.cells.length).every((cell) => isMine(state, cell) || state.open[cell]);
  return cleared ? { message: "پاکسازی شد! +۸۰", win: true, points: 80 } : null;
}
