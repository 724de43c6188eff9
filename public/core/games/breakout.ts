/*
 * Moves a ball against a paddle and rows of bricks, one step at a time, each change answering a
 * new state. A step moves the ball, turns it at the walls, then at the paddle, and last clears the
 * brick its centre has entered. Whether the round is over is read from ball and bricks alone, so a
 * finished state passes through a step unchanged.
 */
import { type Outcome, range } from "./round.ts";

interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface Breakout {
  score: number;
  paddle: Box;
  /** Its speed is in pixels a step. */
  ball: { x: number; y: number; vx: number; vy: number; r: number };
  bricks: (Box & { alive: boolean; color: string })[];
  W: number;
  H: number;
}

/** Milliseconds between two steps: one a frame on most screens. */
export const STEP = 1000 / 60;
const ROW_COLORS = ["#ef4444", "#f97316", "#eab308", "#22c55e", "#3b82f6"];
const COLUMNS = 7;
const PADDLE = 80;
const WIN_BONUS = 50;

export function newBreakout(W: number): Breakout {
  const H = Math.floor(1.15 * W);
  // For W = 370 a column is 50 wide: a brick of 46 and a gap of 4, with 10 left at both sides.
  const width = (W - 20) / COLUMNS;
  return {
    score: 0,
    paddle: { x: W / 2 - PADDLE / 2, y: H - 24, w: PADDLE, h: 12 },
    ball: { x: W / 2, y: H - 40, vx: 2.2, vy: -3.2, r: 7 },
    bricks: ROW_COLORS.flatMap((color, row) =>
      range(COLUMNS).map((column) => ({
        x: 10 + column * width,
        y: 30 + 20 * row,
        w: width - 4,
        h: 14,
        alive: true,
        color,
      })),
    ),
    W,
    H,
  };
}

/** Puts the middle of the paddle at x. */
export function movePaddle(state: Breakout, x: number): Breakout {
  const { paddle, W } = state;
  return { ...state, paddle: { ...paddle, x: Math.min(W - paddle.w, Math.max(0, x - paddle.w / 2)) } };
}

export function step(state: Breakout): Breakout {
  if (outcome(state)) return state;
  const { paddle, W, H } = state;
  const ball = { ...state.ball, x: state.ball.x + state.ball.vx, y: state.ball.y + state.ball.vy };
  // away from the wall, not merely about: a ball that the paddle sped up there would be caught in it
  if (ball.x < ball.r) ball.vx = Math.abs(ball.vx);
  if (ball.x > W - ball.r) ball.vx = -Math.abs(ball.vx);
  if (ball.y < ball.r) ball.vy = Math.abs(ball.vy);
  if (ball.y > H) return { ...state, ball };
  // Only a falling ball bounces. Without the test of vy, one still overlapping the paddle a step
  // later would be turned down again.
  if (ball.vy > 0 && ball.y + ball.r > paddle.y && ball.x > paddle.x && ball.x < paddle.x + paddle.w) {
    ball.vy = -ball.vy;
    // A hit 20 pixels right of the middle adds 1 to vx, one as far left takes 1 away.
    ball.vx += (ball.x - (paddle.x + paddle.w / 2)) / 20;
  }
  const hit = state.bricks.filter(
    ({ alive, x, y, w, h }) => alive && ball.x > x && ball.x < x + w && ball.y > y && ball.y < y + h,
  );
  if (!hit.length) return { ...state, ball };
  if (hit.length % 2) ball.vy = -ball.vy;
  const bricks = state.bricks.map((brick) => (hit.includes(brick) ? { ...brick, alive: false } : brick));
  return { ...state, ball, bricks, score: state.score + 10 * hit.length };
}

export function outcome({ ball, bricks, score, H }: Breakout): Outcome | null {
  if (ball.y > H) return { message: `باختی! امتیاز: ${score}`, win: false, points: score };
  if (bricks.some(({ alive }) => alive)) return null;
  const points = score + WIN_BONUS;
  return { message: `بردی! ${points}`, win: true, points };
}
