import type { Outcome } from "../core/games/round.ts";
import { highScore, trackScore } from "../core/games/scores.ts";
import { clearSession, loadSession, saveSession } from "../core/games/sessions.ts";
import { beep } from "./feedback.ts";
import type { Game, Round } from "./game.ts";

/**
 * The round that is being played: the only one that has a clock or takes input. It is stored as it goes, and is
 * always taken up again from there.
 */

export interface Ended extends Outcome {
  /** The player's best before this round. */
  best: number;
}

const SAVE_MS = 3000;
/** A frame that comes this much early still makes its step. */
const EARLY_MS = 2;

/** Stops the clock and the input of the running round, and stores it. */
let pause: (() => void) | null = null;
/** The page is out of sight: a clock stops, and a board without one only waits for its player. */
let rest: (() => void) | null = null;
/** Games whose stored round was begun since the page opened. */
const begun = new Set<string>();

export interface Board {
  box: HTMLElement;
  live: HTMLElement;
  hint: HTMLElement;
  width: number;
}

/** Begins a round, or goes on with the stored one. `ended` is called once, when the rules end it. */
export function startRound<S extends object>(
  gameId: string,
  game: Game<S>,
  board: Board,
  ended: (how: Ended) => void,
): void {
  pauseRound();
  const stored = revived(gameId, game);
  const fresh = !stored;
  const best = stored?.best ?? highScore(gameId);
  let state = stored?.state ?? game.start(board.width);
  let running = true;
  if (fresh) begun.add(gameId);

  const save = () => saveSession(gameId, state, best);
  const halt = () => {
    running = false;
    clearInterval(saving);
    pause = null;
    rest = null;
  };
  const round: Round<S> = {
    get state() {
      return state;
    },
    get running() {
      return running;
    },
    play(next) {
      if (!running || next === state) return;
      const before = state;
      state = next;
      if (game.good(next, before)) beep(true);
      if (scoreOf(next) > scoreOf(before)) trackScore(gameId, scoreOf(next));
      show();
      const outcome = game.outcome?.(state);
      if (!outcome) return;
      halt();
      endRound(gameId);
      if (!outcome.win) beep(false);
      ended({ ...outcome, best });
    },
  };
  const draw = game.show(board.box, round);
  const show = () => {
    draw(state);
    board.live.textContent = game.live(state, fresh);
  };
  board.hint.textContent = game.hint(state, fresh);
  show();
  save();
  const saving = setInterval(save, SAVE_MS);
  pause = () => {
    halt();
    save();
  };
  rest = game.clock ? pause : save;
  if (game.clock) runClock(game.clock, round);
}

export const pauseRound = (): void => pause?.();
export const restRound = (): void => rest?.();

/** Forgets the stored round. */
export function endRound(gameId: string): void {
  clearSession(gameId);
  begun.delete(gameId);
}

/** What the stored round is worth when it is given up, and the best before it. */
export function worthOf<S extends object>(gameId: string, game: Game<S>): { points: number; best: number } {
  const stored = revived(gameId, game);
  return stored
    ? { points: game.points(stored.state, begun.has(gameId)), best: stored.best }
    : { points: 0, best: highScore(gameId) };
}

function revived<S extends object>(gameId: string, game: Game<S>): { state: S; best: number } | null {
  const session = loadSession(gameId);
  if (!session) return null;
  try {
    return { state: game.revive(session.state as S), best: session.best ?? highScore(gameId) };
  } catch (error) {
    console.warn("game restore failed", error);
    return null;
  }
}

const scoreOf = (state: object): number => ("score" in state ? Number(state.score) || 0 : 0);

/** Steps at the game's own pace, whatever that of the screen; after a halt it goes on from where it stood. */
function runClock<S extends object>({ every, step }: NonNullable<Game<S>["clock"]>, round: Round<S>): void {
  const wait = every();
  let last = performance.now();
  let owed = 0;
  const frame = (now: number) => {
    if (!round.running) return;
    owed = Math.min(owed + now - last, 2 * wait + 50);
    last = now;
    for (; owed >= wait - EARLY_MS && round.running; owed -= wait) round.play(step(round.state));
    requestAnimationFrame(frame);
  };
  requestAnimationFrame(frame);
}
