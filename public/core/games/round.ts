/** What all games share. A game is a state, what the player does to it, and whether that ended the round. */

/** A number from 0 up to 1, as of `Math.random`. */
export type Random = () => number;

/** How a round ended. */
export interface Outcome {
  message: string;
  win: boolean;
  points: number;
}

export const below = (count: number, random: Random): number => Math.floor(random() * count);

export const pick = <T>(list: readonly T[], random: Random): T => list[below(list.length, random)]!;

export function shuffled<T>(list: readonly T[], random: Random): T[] {
  const mixed = [...list];
  for (let at = mixed.length - 1; at > 0; at--) {
    const other = below(at + 1, random);
    [mixed[at], mixed[other]] = [mixed[other]!, mixed[at]!];
  }
  return mixed;
}

export const range = (count: number): number[] => Array.from({ length: count }, (_, at) => at);

/** The cells that share a side with this one, on a grid whose cells are numbered row by row. */
export function besideCells(cell: number, rows: number, columns: number): number[] {
  return aroundCells(cell, rows, columns).filter(
    (other) =>
      other % columns === cell % columns || Math.floor(other / columns) === Math.floor(cell / columns),
  );
}

/** These and the ones at its corners. */
export function aroundCells(cell: number, rows: number, columns: number): number[] {
  const row = Math.floor(cell / columns);
  const column = cell % columns;
  return [-1, 0, 1].flatMap((down) =>
    [-1, 0, 1]
      .filter((across) => {
        const inside =
          column + across >= 0 && column + across < columns && row + down >= 0 && row + down < rows;
        return inside && (across || down);
      })
      .map((across) => (row + down) * columns + column + across),
  );
}
