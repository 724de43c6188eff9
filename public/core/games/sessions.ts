/*
 * Keeps unfinished rounds in one stored map by game id, so that they can be taken up again. Saving
 * and clearing read the whole map and write it back, which leaves the other games' rounds in
 * place.
 */
import { isObject, type Json } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import { AppDB } from "../store/db.ts";
import { gameValue } from "./scores.ts";

/** Unfinished rounds, at most one a game. */

interface GameSession {
  state: Json;
  savedAt: string;
  /** The player's best before the round. */
  best?: number;
}

type Sessions = Record<string, GameSession>;

declare module "../store/stored-keys.ts" {
  interface UserValues {
    pelmaroGameSessionsMap: Sessions;
  }
}

/** Older data held a single round, with its game's id. */
function loadAllSessions(): Sessions {
  const { gameId, state, savedAt, ...sessions } = gameValue("pelmaroGameSessionsMap");
  // The single round becomes a map of one entry under its game's id. The store itself keeps the
  // old form until a round is saved or this one cleared.
  if (typeof gameId !== "string" || !isObject(state)) return sessions as Sessions;
  return { [gameId]: { state, savedAt: String(savedAt || new Date().toISOString()) } };
}

const store = (sessions: Sessions): boolean => AppDB.put("pelmaroGameSessionsMap", sessions, { refused: "" });

export function loadSession(gameId: string): GameSession | null {
  const session = own(loadAllSessions(), gameId);
  // An entry whose state is not an object counts as no round.
  return isObject(session?.state) ? session : null;
}

export const saveSession = (gameId: string, state: object, best: number): boolean =>
  store({
    ...loadAllSessions(),
    [gameId]: { state: state as Json, savedAt: new Date().toISOString(), best },
  });

export function clearSession(gameId: string): void {
  const { [gameId]: ended, ...others } = loadAllSessions();
  if (ended) store(others);
}
