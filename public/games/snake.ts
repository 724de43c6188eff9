/*
 * Draws a snake game on a canvas and feeds the player's turns into the round, while the core rules
 * decide every move. Swipes and the four pad buttons share one turn function, which steers the
 * current state and plays the result. The elements are built once, and the returned painter
 * redraws the whole board from the state it gets.
 */
import { html, render } from "lit-html";
import type { Side } from "../core/games/g2048.ts";
import * as rules from "../core/games/snake.ts";
import { drawnBoard } from "./canvas.ts";
import { type Game, scored } from "./game.ts";
import { settings } from "./settings.ts";
import { onSwipe } from "./swipe.ts";

const WAYS: Record<Side, [x: number, y: number]> = {
  up: [0, -1],
  left: [-1, 0],
  down: [0, 1],
  right: [1, 0],
};
const PAD = { up: "▲", left: "◀", down: "▼", right: "▶" } as const;
const CELL = 20;

export const snake: Game<rules.Snake> = {
  ...scored,
  start: () => rules.newSnake(Math.random),
  revive(stored) {
    // A stored game without a direction goes on to the right, and a missing next direction repeats
    // the current one.
    const dir = stored.dir ?? { x: 1, y: 0 };
    if (!stored.snake.length || !stored.food) throw new Error("no snake");
    return { ...stored, dir, ndir: stored.ndir ?? dir, score: stored.score || 0, alive: true };
  },
  hint: (_, fresh) => (fresh ? "◀ چپ · ▶ راست · سرعت از تنظیمات" : "ادامه بازی · ◀ چپ · ▶ راست"),
  clock: {
    every: () => rules.stepTime(settings().snakeSpeed),
    step: (state) => rules.step(state, Math.random),
  },
  outcome: rules.outcome,
  show(box, round) {
    const turn = (way: Side) => round.play(rules.steer(round.state, ...WAYS[way]));
    const side = rules.SIDE * CELL;
    const [screen, pad] = [document.createElement("div"), document.createElement("div")];
    const board = drawnBoard(screen, side, side);
    onSwipe(board.canvas, 20, turn);
    pad.className = "game-pad";
    render(
      (Object.keys(PAD) as (keyof typeof PAD)[]).map(
        (way) =>
          html`<button type="button" class="btn-neutral" data-way=${way} @pointerdown=${() => turn(way)}>${PAD[way]}</button>`,
      ),
      pad,
    );
    box.replaceChildren(screen, pad);
    return ({ snake: cells, food }) => {
      const { pen } = board;
      board.clear();
      pen.strokeStyle = "#1e293b";
      // One line more than there are cells, so that the last column and row are closed too.
      for (let at = 0; at <= rules.SIDE; at++) {
        pen.strokeRect(at * CELL, 0, 0, side);
        pen.strokeRect(0, at * CELL, side, 0);
      }
      if (food) board.disc((food.x + 0.5) * CELL, (food.y + 0.5) * CELL, CELL / 2 - 3, "#f59e0b");
      // Index 0 is falsy, so the first cell gets the lighter green.
      cells.forEach(({ x, y }, at) => {
        pen.fillStyle = at ? "#16a34a" : "#4ade80";
        pen.fillRect(x * CELL + 2, y * CELL + 2, CELL - 4, CELL - 4);
      });
    };
  },
};
