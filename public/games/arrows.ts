/*
 * Plays a grid of arrows in which a tap turns one cell. The frame holds the state: a tap works out
 * the next one from round.state, and round.play takes it over and has it drawn.
 */
import { html, render } from "lit-html";
import * as rules from "../core/games/arrows.ts";
import type { Game } from "./game.ts";

/**
 * Indexed by the number in a cell, so 0 points up and 3 left.
 */
const SIGNS = ["↑", "→", "↓", "←"];

export const arrows: Game<rules.Arrows> = {
  start: () => rules.newArrows(Math.random),
  revive(stored) {
    // Throwing makes the frame start a new round instead.
    if (!stored.grid.length) throw new Error("no arrows");
    return { ...stored, moves: stored.moves || 0, n: stored.n || 5 };
  },
  hint: (_, fresh) => (fresh ? "همه پیکانها را همجهت با الگوی هدف کنید (ضربه=چرخش)" : "ادامه · ضربه=چرخش"),
  live: ({ moves }, fresh) => `حرکت: ${fresh && !moves ? "۰" : moves}`,
  good: () => false,
  outcome: rules.outcome,
  points: ({ moves }) => moves,
  show: (box, round) => (state) =>
    render(
      html`<div class="game-grid arrows">${state.grid.map(
        (arrow, cell) => html`<button type="button" aria-label="پیکان ${cell + 1}"
          @click=${() => round.play(rules.turn(round.state, cell))}>${SIGNS[arrow]}</button>`,
      )}</div>`,
      box,
    ),
};
