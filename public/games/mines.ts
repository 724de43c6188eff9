/*
 * Tells a tap, which uncovers a cell, from a long press, which sets or takes a flag. Pressing
 * starts a timer and lifting the finger stops it; if it ran out first, the click that follows is
 * ignored. The rules make each next state, and round.play has it drawn.
 */
import { html, render } from "lit-html";
import * as rules from "../core/games/mines.ts";
import type { Game } from "./game.ts";

const HOLD_MS = 400;

export const mines: Game<rules.Mines> = {
  start: () => rules.newMines(Math.random),
  revive(stored) {
    // A field whose mine has gone off is not taken up again, nor one of the wrong size.
    if (stored.cells.length !== rules.SIDE ** 2 || stored.dead) throw new Error("no field");
    return { ...stored, open: stored.open ?? {}, flags: stored.flags ?? {}, dead: false };
  },
  hint: (_, fresh) => `${fresh ? "" : "ادامه · "}ضربه=باز · نگه داشتن=پرچم`,
  live: (_, fresh) => (fresh ? `مین: ${rules.MINES}` : "مینروب"),
  good: () => false,
  outcome: rules.outcome,
  points: (_, fresh) => (fresh ? rules.MINES : 0),
  show(box, round) {
    let holding: ReturnType<typeof setTimeout> | undefined;
    // Stays true after a long press until the next press, so that the click in between can see it.
    let held = false;
    const press = (cell: number) => {
      held = false;
      // One timer serves the whole field: a press on a second cell drops the one still waiting on
      // the first.
      clearTimeout(holding);
      holding = setTimeout(() => {
        held = true;
        // Reads the state when the time is up, not when the press began.
        round.play(rules.toggleFlag(round.state, cell));
      }, HOLD_MS);
    };
    const release = () => clearTimeout(holding);
    // not as the finger leaves: its tap would land on whatever follows the last cell
    const uncover = (cell: number) => {
      if (!held) round.play(rules.uncover(round.state, cell));
    };
    return (state) =>
      render(
        html`<div class="game-grid mines" @pointerup=${release} @pointercancel=${release} @pointerleave=${release}
          @contextmenu=${(event: Event) => event.preventDefault()}>${state.cells.map((count, cell) => {
            const open = state.open[cell];
            const mine = open && rules.isMine(state, cell);
            const sign = state.flags[cell] ? "🚩" : mine ? "💣" : open && count ? count : "";
            return html`<button type="button" aria-label="خانه ${cell + 1}" class="${open ? "open" : ""} ${mine ? "mine" : ""}"
              @pointerdown=${() => press(cell)} @click=${() => uncover(cell)}>${sign}</button>`;
          })}</div>`,
        box,
      );
  },
};
