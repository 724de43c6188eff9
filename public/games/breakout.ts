/*
 * Joins the brick and paddle rules to a drawn board. The clock moves the game on by steps of
 * rules.STEP, while the pointer moves the paddle between them; both go through round.play, which
 * draws the whole board anew.
 */
import * as rules from "../core/games/breakout.ts";
import { drawnBoard } from "./canvas.ts";
import { type Game, scored } from "./game.ts";

export const breakout: Game<rules.Breakout> = {
  ...scored,
  start: rules.newBreakout,
  revive(stored) {
    // Written as !(W > 0) so that a missing or NaN width is refused too; W <= 0 would let both
    // through.
    if (!stored.bricks.length || !stored.ball || !stored.paddle || !(stored.W > 0))
      throw new Error("no board");
    return { ...stored, score: stored.score || 0 };
  },
  hint: (_, fresh) => (fresh ? "انگشت را بکشید تا راکت حرکت کند" : "ادامه · انگشت برای راکت"),
  clock: { every: () => rules.STEP, step: rules.step },
  outcome: rules.outcome,
  show(box, round) {
    const { W, H } = round.state;
    const board = drawnBoard(box, W, H);
    const follow = (event: PointerEvent) => {
      // Only the first finger steers, or a second one would make the paddle jump between the two.
      if (event.isPrimary) round.play(rules.movePaddle(round.state, board.at(event).x));
    };
    board.canvas.addEventListener("pointerdown", follow);
    board.canvas.addEventListener("pointermove", follow);
    return ({ bricks, paddle, ball }) => {
      const { pen } = board;
      board.clear();
      for (const { alive, color, x, y, w, h } of bricks) {
        // Broken bricks stay in the list and are just not painted.
        if (!alive) continue;
        pen.fillStyle = color;
        pen.fillRect(x, y, w, h);
      }
      pen.fillStyle = "#e2e8f0";
      pen.fillRect(paddle.x, paddle.y, paddle.w, paddle.h);
      board.disc(ball.x, ball.y, ball.r, "#f59e0b");
    };
  },
};
