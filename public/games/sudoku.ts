/*
 * Shows a sudoku with tabs for the level, the 81 cells, the tools and the digits. Every press
 * makes a new state out of the round's current one and plays it, and the function that show
 * returns then renders the whole box from the state it is given. The level is kept in the
 * settings, from where the next start reads it.
 */
import { html, render } from "lit-html";
import * as rules from "../core/games/sudoku.ts";
import type { Game } from "./game.ts";
import { LEVELS, saveSettings, settings } from "./settings.ts";

const TOOLS = { pen: "✏️ خودکار", pencil: "✏️ مداد", erase: "🧹 پاککن" } as const;

export const sudoku: Game<rules.Sudoku> = {
  start: () => rules.newSudoku(settings().sudokuDiff ?? "easy", Math.random),
  revive(stored) {
    if (stored.sol.length !== 81 || stored.vals.length !== 81) throw new Error("no puzzle");
    // No cell has the index -1, so a stored game without a selection comes back with none chosen.
    const { sel = -1, mode = "pen", diff = "easy" } = stored;
    return { ...stored, sel, mode, diff, on: true };
  },
  hint: (_, fresh) =>
    fresh ? "خودکار=عدد اصلی · مداد=یادداشت ۹ قسمتی داخل خانه · کادرهای ۳×۳ جدا هستند" : "",
  live: ({ diff }, fresh) => (fresh ? "" : `ادامه · ${LEVELS[diff]}`),
  // Counts a change of the values in pen mode within the same puzzle. Both are compared by
  // reference, so a new puzzle, with its own solution array, does not count.
  good: (next, { vals, sol }) => next.sol === sol && next.vals !== vals && next.mode === "pen",
  outcome: rules.outcome,
  points: () => 0,
  show(box, round) {
    const setDiff = (diff: rules.Level) => {
      saveSettings({ sudokuDiff: diff });
      // The tool in hand is passed on, so a change of level does not reset it.
      round.play(rules.newSudoku(diff, Math.random, round.state.mode));
    };
    return (state) =>
      render(
        html`
          <div class="tabs">${(Object.keys(LEVELS) as rules.Level[]).map(
            (level) => html`<button type="button" class="tab-btn ${level === state.diff ? "active" : ""}"
              @click=${() => setDiff(level)}>${LEVELS[level]}</button>`,
          )}</div>
          <div class="game-grid sudoku">${state.vals.map(
            (value, cell) => html`<button type="button" aria-label="خانه ${cell + 1}"
              class="${state.fixed[cell] ? "clue" : ""} ${cell === state.sel ? "chosen" : ""}"
              @click=${() => round.play(rules.select(round.state, cell))}>${value || notes(state.notes[cell])}</button>`,
          )}</div>
          <div class="tabs">${(Object.keys(TOOLS) as rules.Tool[]).map(
            (tool) => html`<button type="button" data-tool=${tool}
              class="tab-btn ${tool === state.mode && tool !== "erase" ? "active" : ""}"
              @click=${() => round.play({ ...round.state, mode: tool })}>${TOOLS[tool]}</button>`,
          )}</div>
          <div class="sudoku-digits">${[1, 2, 3, 4, 5, 6, 7, 8, 9].map(
            (digit) => html`<button type="button" class="btn-neutral" data-digit=${digit}
              @click=${() => round.play(rules.enter(round.state, digit))}>${digit}</button>`,
          )}</div>`,
        box,
      );
  },
};

/**
 * Draws all nine places even if only one digit is marked, so that each digit keeps its position;
 * without marks the cell stays empty.
 */
const notes = (marks: Record<number, boolean> = {}) =>
  Object.values(marks).some(Boolean)
    ? html`<span class="notes">${[1, 2, 3, 4, 5, 6, 7, 8, 9].map((digit) => html`<i>${marks[digit] ? digit : ""}</i>`)}</span>`
    : "";
