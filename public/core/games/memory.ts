import { type Outcome, type Random, shuffled } from "./round.ts";

export interface Memory {
  cards: string[];
  moves: number;
  /** Places of the cards found in pairs. */
  matched: number[];
  on: true;
}

const SYMBOLS = ["🔴", "🟠", "🟡", "🟢", "🔵", "🟣", "⚫", "⚪"];

export const newMemory = (random: Random): Memory => ({
  cards: shuffled([...SYMBOLS, ...SYMBOLS], random),
  moves: 0,
  matched: [],
  on: true,
});

/** Two cards turned up one after the other. */
export function turnPair(state: Memory, first: number, second: number): Memory {
  const pair = state.cards[first] === state.cards[second];
  const matched = pair ? [...state.matched, first, second] : state.matched;
  return { ...state, moves: state.moves + 1, matched };
}

/** What a round of so many moves is worth, also one given up. */
export const pointsAfter = (moves: number): number => Math.max(10, 200 - 5 * moves);

export function outcome({ cards, matched, moves }: Memory): Outcome | null {
  const points = pointsAfter(moves);
  return matched.length < cards.length ? null : { message: `آفرین! +${points}`, win: true, points };
}
