import { isObject, type Json } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import { readObject, writeObject } from "./scores.ts";

/** Unfinished rounds, at most one a game. */

interface GameSession {
  state: Json;
  savedAt: string;
  /** The player's best before the round. */
  best?: number;
}

type Sessions = Record<string, GameSession>;

const KEY = "pelmaroGameSessionsMap";

export function loadAllSessions(): Sessions {
  const stored = readObject(KEY);
  if (typeof stored.gameId !== "string" || !isObject(stored.state)) return stored as unknown as Sessions;
  // older data held a single round
  const savedAt = String(stored.savedAt || new Date().toISOString());
  const sessions = { [stored.gameId]: { state: stored.state, savedAt } };
  writeObject(KEY, sessions);
  return sessions;
}

export function loadSession(gameId: string): GameSession | null {
  const session = own(loadAllSessions(), gameId);
  return isObject(session?.state) ? session : null;
}

export const saveSession = (gameId: string, state: object, best: number): boolean =>
  writeObject(KEY, { ...loadAllSessions(), [gameId]: { state, savedAt: new Date().toISOString(), best } });

export function clearSession(gameId: string): void {
  const { [gameId]: ended, ...others } = loadAllSessions();
  if (ended) writeObject(KEY, others);
}
