/*
 * Lets bubbles move by the clock and pop under a finger. Steps and taps both start from
 * round.state and end in round.play, so neither works on an outdated state.
 */
import * as rules from "../core/games/bubbles.ts";
import { drawnBoard } from "./canvas.ts";
import { type Game, scored } from "./game.ts";

export const bubbles: Game<rules.Bubbles> = {
  ...scored,
  start: (width) => rules.newBubbles(width, Math.random),
  revive(stored) {
    if (!stored.bubbles.length || !(stored.W > 0)) throw new Error("no bubbles");
    return { ...stored, score: stored.score || 0 };
  },
  hint: (_, fresh) => (fresh ? "حبابها را قبل از خروج از صفحه بترکانید" : "ادامه · حبابها را بترکانید"),
  clock: { every: () => rules.STEP, step: (state) => rules.step(state, Math.random) },
  show(box, round) {
    const board = drawnBoard(box, round.state.W, round.state.H);
    board.canvas.addEventListener("pointerdown", (event) => {
      // The finger's place is turned into board units first, the ones the bubbles' x, y and rad
      // are in.
      const { x, y } = board.at(event);
      round.play(rules.pop(round.state, x, y, Math.random));
    });
    return (state) => {
      board.clear();
      board.pen.globalAlpha = 0.85;
      for (const { x, y, rad, color } of state.bubbles) board.disc(x, y, rad, color);
      // Back to opaque, or the next clear would cover the old picture only in part and leave
      // trails.
      board.pen.globalAlpha = 1;
    };
  },
};
