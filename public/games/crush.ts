/*
 * Removes blocks by pairs of taps. The first tap only marks a cell, which is kept here and not in
 * the stored state; the second hands both cells to the rules.
 */
import { html, render } from "lit-html";
import * as rules from "../core/games/crush.ts";
import { type Game, scored } from "./game.ts";

export const crush: Game<rules.Crush> = {
  ...scored,
  start: () => rules.newCrush(Math.random),
  revive(stored) {
    if (!stored.grid.length || stored.grid.length !== stored.R * stored.C) throw new Error("no blocks");
    return { ...stored, score: stored.score || 0 };
  },
  hint: (_, fresh) => (fresh ? "دو خانه همرنگ مجاور را پشت سر هم بزنید تا حذف شوند" : "ادامه · جفت همرنگ"),
  show(box, round) {
    // The marked cell, or -1 for none; 0 is a real cell, hence the tests against 0.
    let chosen = -1;
    const tap = (cell: number) => {
      const { state } = round;
      if (!round.running || !state.grid[cell]) return;
      const first = chosen;
      // Tapping 3 and then 4 sets chosen to 3, then to -1, and plays the pair 3, 4. Tapping 3
      // twice only takes the mark away.
      chosen = first < 0 ? cell : -1;
      if (first >= 0 && first !== cell) round.play(rules.crush(state, first, cell));
      // play draws nothing when the state is unchanged, so the mark needs a drawing of its own.
      draw(round.state);
    };
    const draw = ({ grid }: rules.Crush) =>
      render(
        html`<div class="game-grid blocks">${grid.map(
          (
            color,
            cell,
          ) => html`<button type="button" aria-label="خانه ${cell + 1}" class=${cell === chosen ? "chosen" : ""}
            style="background:${color ?? "#0f172a"}" @click=${() => tap(cell)}></button>`,
        )}</div>`,
        box,
      );
    return draw;
  },
};
