import type { Outcome } from "../core/games/round.ts";

/** What the frame knows of a game: its rules over a state, and how that state is drawn. */
export interface Game<S extends object> {
  /** A new round, for a board of this width. */
  start(width: number): S;
  /** A stored round as it goes on; throws when it cannot. */
  revive(stored: S): S;
  hint(state: S, fresh: boolean): string;
  /** The line above the board. */
  live(state: S, fresh: boolean): string;
  /** Fills the box and binds the controls; answers how a state is drawn into it. */
  show(box: HTMLElement, round: Round<S>): (state: S) => void;
  /** For a game that goes on by itself. */
  clock?: {
    /** Milliseconds between two steps. */
    every(): number;
    step(state: S): S;
  };
  /** How the state ends the round; a game without it ends when the player says so. */
  outcome?(state: S): Outcome | null;
  /** Whether the step from one state to the next is heard as a success. */
  good(next: S, before: S): boolean;
  /** What a round is worth that the player gives up. */
  points(state: S, fresh: boolean): number;
}

/** The running round, for the controls. */
export interface Round<S> {
  readonly state: S;
  readonly running: boolean;
  /** Goes on with another state; without effect while the round is paused or over. */
  play(next: S): void;
}

/** A state with a score, as most games have one. */
export const scored = {
  live: ({ score }: { score: number }, fresh: boolean): string => (fresh && !score ? "۰" : String(score)),
  good: (next: { score: number }, before: { score: number }): boolean => next.score > before.score,
  points: ({ score }: { score: number }): number => Math.floor(Number(score) || 0),
};
