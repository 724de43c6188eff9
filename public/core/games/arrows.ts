/*
 * Runs a puzzle of arrows on a square grid, won once they all point the same way.
 */
import { below, type Outcome, type Random, range } from "./round.ts";

export interface Arrows {
  /** 0 up, 1 right, 2 down, 3 left. */
  grid: number[];
  moves: number;
  n: number;
}

const SIDE = 5;

export const newArrows = (random: Random): Arrows => ({
  grid: range(SIDE * SIDE).map(() => below(4, random)),
  moves: 0,
  n: SIDE,
});

export const turn = (state: Arrows, cell: number): Arrows => ({
  ...state,
  grid: state.grid.map((arrow, at) => (at === cell ? (arrow + 1) % 4 : arrow)),
  moves: state.moves + 1,
});

export function outcome({ grid, moves }: Arrows): Outcome | null {
  // Each move costs two points, down to a floor of 20 that is reached after 50 moves.
  const points = Math.max(20, 120 - 2 * moves);
  return grid.every((arrow) => arrow === grid[0]) ? { message: `بردی! +${points}`, win: true, points } : null;
}
