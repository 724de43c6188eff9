/*
 * Lets bubbles rise from below the board and scores the ones popped. A bubble that is popped or
 * escapes is replaced at its own place in the list, so their number and the order of the others
 * stay the same. There is no end of a round here; the score just goes up and down.
 */
import { pick, type Random, range } from "./round.ts";

export interface Bubble {
  x: number;
  y: number;
  rad: number;
  vy: number;
  color: string;
}

export interface Bubbles {
  score: number;
  /** In drawing order. */
  bubbles: Bubble[];
  W: number;
  H: number;
}

/** Milliseconds between two steps. */
export const STEP = 30;
const COLORS = ["#ef4444", "#f59e0b", "#22c55e", "#3b82f6", "#ec4899", "#a855f7"];

export function newBubbles(W: number, random: Random): Bubbles {
  const H = Math.floor(1.1 * W);
  return { score: 0, bubbles: range(8).map(() => newBubble(W, H, random)), W, H };
}

const newBubble = (W: number, H: number, random: Random): Bubble => ({
  x: 20 + random() * (W - 40),
  y: H + 20,
  rad: 14 + random() * 16,
  vy: 1 + random() * 2.2,
  color: pick(COLORS, random),
});

export function step(state: Bubbles, random: Random): Bubbles {
  const { W, H } = state;
  let { score } = state;
  const bubbles = state.bubbles.map((bubble) => {
    const y = bubble.y - bubble.vy;
    // It has escaped only when its lower edge is above the top; that costs 3 points, but never
    // below 0.
    if (y + bubble.rad >= 0) return { ...bubble, y };
    score = Math.max(0, score - 3);
    return newBubble(W, H, random);
  });
  return { ...state, bubbles, score };
}

/** Pops the topmost bubble under the point. */
export function pop(state: Bubbles, x: number, y: number, random: Random): Bubbles {
  const { bubbles, W, H } = state;
  const hit = bubbles.filter((bubble) => Math.hypot(bubble.x - x, bubble.y - y) < bubble.rad).at(-1);
  if (!hit) return state;
  return {
    ...state,
    bubbles: bubbles.map((bubble) => (bubble === hit ? newBubble(W, H, random) : bubble)),
    score: state.score + 5,
  };
}
