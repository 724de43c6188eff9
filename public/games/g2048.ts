/*
 * Slides numbered tiles on a board of 16 cells. A swipe is turned into a side, the rules make the
 * next board from it, and round.play has the tiles drawn.
 */
import { html, render } from "lit-html";
import * as rules from "../core/games/g2048.ts";
import { type Game, scored } from "./game.ts";
import { onSwipe } from "./swipe.ts";

/**
 * A tile without an entry, such as 4096, takes the fallback colour in show.
 */
const COLORS: Record<number, string> = {
  0: "#334155",
  2: "#e2e8f0",
  4: "#cbd5e1",
  8: "#fbbf24",
  16: "#f59e0b",
  32: "#f97316",
  64: "#ef4444",
  128: "#eab308",
  256: "#84cc16",
  512: "#22c55e",
  1024: "#06b6d4",
  2048: "#8b5cf6",
};

export const g2048: Game<rules.Board2048> = {
  ...scored,
  start: () => rules.new2048(Math.random),
  revive(stored) {
    if (stored.board.length !== 16) throw new Error("no board");
    // Built field by field, so nothing else that was stored comes along; the cells become numbers
    // and the round is on again.
    return { board: stored.board.map(Number), score: stored.score || 0, on: true };
  },
  hint: (_, fresh) => (fresh ? "انگشت را به چهار جهت بکشید" : "ادامه · چهار جهت"),
  good: () => true,
  outcome: rules.outcome,
  show(box, round) {
    const board = document.createElement("div");
    board.className = "game-grid tiles";
    // The swipe is bound to this element once; later drawings replace only the tiles within it.
    box.replaceChildren(board);
    onSwipe(board, 18, (side) => round.play(rules.move(round.state, side, Math.random)));
    return ({ board: tiles }) =>
      render(
        tiles.map(
          (tile) =>
            html`<span class=${tile === 2 || tile === 4 ? "light" : ""} style="--tile:${COLORS[tile] ?? "#7c3aed"}">${tile || ""}</span>`,
        ),
        board,
      );
  },
};
