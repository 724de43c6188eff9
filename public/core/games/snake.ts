import { type Outcome, pick, type Random, range } from "./round.ts";

export const SIDE = 16;

export interface Cell {
  x: number;
  y: number;
}

export interface Snake {
  /** The head first. */
  snake: Cell[];
  /** As of the last step. */
  dir: Cell;
  /** For the next one. */
  ndir: Cell;
  /** None once the snake fills the board. */
  food: Cell | null;
  score: number;
  alive: boolean;
}

const same = (a: Cell, b: Cell) => a.x === b.x && a.y === b.y;

export function newSnake(random: Random): Snake {
  const right = { x: 1, y: 0 };
  const snake = [8, 7, 6].map((x) => ({ x, y: 8 }));
  return { snake, dir: right, ndir: right, food: newFood(snake, random), score: 0, alive: true };
}

function newFood(snake: readonly Cell[], random: Random): Cell | null {
  const free = range(SIDE * SIDE)
    .map((at) => ({ x: at % SIDE, y: Math.floor(at / SIDE) }))
    .filter((cell) => !snake.some((part) => same(part, cell)));
  return free.length ? pick(free, random) : null;
}

/** The last direction before a step wins; the snake cannot turn back on itself. */
export function steer(state: Snake, x: number, y: number): Snake {
  const back = x === -state.dir.x && y === -state.dir.y;
  return back ? state : { ...state, ndir: { x, y } };
}

export function step(state: Snake, random: Random): Snake {
  if (!state.alive) return state;
  const { snake, ndir, food } = state;
  const head = { x: snake[0]!.x + ndir.x, y: snake[0]!.y + ndir.y };
  const outside = head.x < 0 || head.y < 0 || head.x >= SIDE || head.y >= SIDE;
  if (outside || snake.some((part) => same(part, head))) return { ...state, dir: ndir, alive: false };
  if (!food || !same(head, food)) return { ...state, dir: ndir, snake: [head, ...snake.slice(0, -1)] };
  const grown = [head, ...snake];
  const next = newFood(grown, random);
  return { ...state, dir: ndir, snake: grown, food: next, score: state.score + 10, alive: !!next };
}

export function outcome({ alive, food, score }: Snake): Outcome | null {
  if (alive) return null;
  return { message: food ? `باختی! امتیاز: ${score}` : `بردی! ${score}`, win: !food, points: score };
}

/** Milliseconds between two steps at a speed of 1 to 10. */
export const stepTime = (speed: number): number => Math.max(50, 220 - 16 * speed);
