/*
 * Plays the sliding of equal tiles into doubled ones on a board of four by four. A move slides
 * every line, and only if that changed something adds a random tile and the points gained. The
 * same slide, tried in all directions without keeping its result, tells when the round is over.
 */
import { type Outcome, pick, type Random, range } from "./round.ts";

export interface Board2048 {
  /** 16 tiles, 0 for none; the first is the top right one. */
  board: number[];
  score: number;
  on: true;
}

export type Side = "right" | "left" | "up" | "down";

const SIZE = 4;

export const new2048 = (random: Random): Board2048 => ({
  board: withTile(withTile(Array(SIZE * SIZE).fill(0), random), random),
  score: 0,
  on: true,
});

function withTile(board: readonly number[], random: Random): number[] {
  const free = range(board.length).filter((at) => !board[at]);
  // On a full board -1 matches no cell, so the board comes back as it was.
  const place = free.length ? pick(free, random) : -1;
  const tile = random() < 0.9 ? 2 : 4;
  return board.map((value, at) => (at === place ? tile : value));
}

/** The same state when the tiles cannot go that way. */
export function move(state: Board2048, side: Side, random: Random): Board2048 {
  const { board, gained } = slide(state.board, side);
  if (board.every((value, at) => value === state.board[at])) return state;
  return { board: withTile(board, random), score: state.score + gained, on: true };
}

function slide(from: readonly number[], side: Side) {
  const board = [...from];
  let gained = 0;
  for (const line of lines(side)) {
    const tiles = line.map((at) => from[at]!).filter(Boolean);
    // A merged tile is passed over at once and cannot merge again: 2 2 2 2 becomes 4 4 and gains
    // 8, and 2 2 4 becomes 4 4, not 8.
    for (let at = 0; at < tiles.length - 1; at++) {
      if (tiles[at] !== tiles[at + 1]) continue;
      tiles[at]! *= 2;
      gained += tiles[at]!;
      tiles.splice(at + 1, 1);
    }
    line.forEach((cell, at) => {
      board[cell] = tiles[at] ?? 0;
    });
  }
  return { board, gained };
}

/** The cells of each line, from the side that the tiles move to. */
function lines(side: Side): number[][] {
  const across = side === "right" || side === "left";
  const line = (n: number) => range(SIZE).map((at) => (across ? n * SIZE + at : at * SIZE + n));
  const all = range(SIZE).map(line);
  // Cell 0 is at the top right, so a row's numbers run from right to left: right and up take them
  // as they are, left and down reversed.
  return side === "left" || side === "down" ? all.map((cells) => cells.reverse()) : all;
}

export function outcome({ board, score }: Board2048): Outcome | null {
  const stuck = (["right", "left", "up", "down"] as const).every((side) =>
    slide(board, side).board.every((value, at) => value === board[at]),
  );
  return stuck ? { message: `تمام شد! امتیاز: ${score}`, win: false, points: score } : null;
}
