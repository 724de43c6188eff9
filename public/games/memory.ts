/*
 * Turns cards up two at a time. A first card is known only to this view; the second makes a pair
 * that goes to the rules. Matched cards stay up through the state, while others are shown for a
 * moment and turned back by a timer.
 */
import { html, render } from "lit-html";
import * as rules from "../core/games/memory.ts";
import type { Game } from "./game.ts";

const SHOWN_MS = 450;

export const memory: Game<rules.Memory> = {
  start: () => rules.newMemory(Math.random),
  revive(stored) {
    // The frame answers this error by dealing a new round.
    if (stored.cards.length !== 16) throw new Error("no cards");
    return { ...stored, moves: stored.moves || 0, matched: stored.matched ?? [], on: true };
  },
  hint: () => "",
  live: ({ moves }, fresh) => `حرکت: ${fresh && !moves ? "۰" : moves}`,
  good: (next, { matched }) => next.matched.length > matched.length,
  outcome: rules.outcome,
  points: ({ moves }) => rules.pointsAfter(moves),
  show(box, round) {
    /** Turned up and not yet part of the state. */
    let up: number[] = [];
    const draw = ({ cards, matched }: rules.Memory) =>
      render(
        html`<div class="game-grid cards">${cards.map((card, at) => {
          const found = matched.includes(at);
          return html`<button type="button" class=${found ? "found" : ""} aria-label="کارت ${at + 1}"
            @click=${() => turn(at)}>${found || up.includes(at) ? card : ""}</button>`;
        })}</div>`,
        box,
      );
    const turn = (card: number) => {
      const { state } = round;
      // Two cards already up block further taps until the timer has turned them back, and a card
      // cannot be paired with itself.
      if (!round.running || up.length === 2 || up.includes(card) || state.matched.includes(card)) return;
      up.push(card);
      const [first, second] = up;
      // The first card changes no state, so it is drawn directly and not through play.
      if (second === undefined) return draw(state);
      const next = rules.turnPair(state, first!, second);
      // More matches than before mean a pair: up can be emptied at once, as matched now keeps both
      // cards visible.
      if (next.matched.length > state.matched.length) up = [];
      else {
        setTimeout(() => {
          up = [];
          // of this round only: another has a box of its own
          draw(round.state);
        }, SHOWN_MS);
      }
      // Comes after up is settled, because play draws: on a miss both cards are still in up and
      // are seen until the timer ends.
      round.play(next);
    };
    return draw;
  },
};
