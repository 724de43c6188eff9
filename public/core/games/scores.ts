import { isObject } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import { getText, setText } from "../../common/texts.ts";
import { AppDB } from "../db.ts";

/** The player's own records, and the best of every player known on this phone. */

export interface LeaderboardEntry {
  userId: string;
  name: string;
  score: number;
  at: string;
  /** It came with another user's activity file. */
  fromCommunity?: boolean;
}

interface Records {
  high: Record<string, number>;
  plays: Record<string, number>;
  total: number;
}

const RECORDS = "pelmaroGameScores";
const BOARDS = "pelmaroGameLeaderboard";
const MOST_ENTRIES = 100;
const SHOWN = 10;

/**
 * Scores and rounds are read and written as plain texts: for them the store must not give up pictures to make room.
 */
export function readObject(key: string): Record<string, unknown> {
  try {
    const value = JSON.parse(getText(key, "{}"));
    return isObject(value) && !Array.isArray(value) ? value : {};
  } catch {
    return {};
  }
}

export const writeObject = (key: string, value: object): boolean => setText(key, JSON.stringify(value));

const numbers = (value: unknown) => (isObject(value) ? (value as Record<string, number>) : {});
function load(): Records {
  const { high, plays, total } = readObject(RECORDS);
  return { high: numbers(high), plays: numbers(plays), total: Number(total) || 0 };
}

export const highScore = (gameId: string): number => Number(own(load().high, gameId)) || 0;

/** Counts a round that ended with points; true when they beat the record. */
export function submitScore(gameId: string, points: number): boolean {
  if (!(points > 0)) return false;
  const { high, plays } = load();
  const best = highScore(gameId);
  const highs = { ...high, [gameId]: Math.max(best, points) };
  const total = Object.values(highs).reduce((sum, each) => sum + (Number(each) || 0), 0);
  writeObject(RECORDS, {
    high: highs,
    plays: { ...plays, [gameId]: (Number(plays[gameId]) || 0) + 1 },
    total,
  });
  submitToBoard(gameId, points);
  return points > best;
}

/** Raises the record while the round goes on. */
export function trackScore(gameId: string, points: number): boolean {
  if (!(points > highScore(gameId))) return false;
  const records = load();
  return writeObject(RECORDS, { ...records, high: { ...records.high, [gameId]: points } });
}

const profile = () => AppDB.get("myProfile");
export const playerId = (): string => String(profile()?.userId || getText("deviceUserId") || "local");
export const playerName = (): string => profile()?.displayName || profile()?.name || "بازیکن";

/** A game's players, best first. */
export function leaderboard(gameId: string): LeaderboardEntry[] {
  const list = own(readObject(BOARDS), gameId);
  const entries = Array.isArray(list) ? (list as LeaderboardEntry[]).filter(isObject) : [];
  return entries.sort((a, b) => (Number(b.score) || 0) - (Number(a.score) || 0));
}

function submitToBoard(gameId: string, points: number): void {
  const score = Math.floor(points);
  if (!score) return;
  const userId = playerId();
  const list = leaderboard(gameId);
  const known = list.find((entry) => String(entry.userId) === userId);
  if (known && score <= known.score) return;
  const entry = { ...known, userId, name: playerName(), score, at: new Date().toISOString() };
  const others = known ? list.map((one) => (one === known ? entry : one)) : [...list, entry];
  const sorted = others.sort((a, b) => (Number(b.score) || 0) - (Number(a.score) || 0));
  writeObject(BOARDS, { ...readObject(BOARDS), [gameId]: sorted.slice(0, MOST_ENTRIES) });
}

export interface Standing {
  top: LeaderboardEntry[];
  /** The player's own entry, when it is not among the top. */
  own?: LeaderboardEntry;
  /** Its place; equal scores share one. */
  place: number;
  /** Players between it and the last of the top. */
  between: number;
}

export function standing(list: readonly LeaderboardEntry[], userId = playerId()): Standing {
  const top = list.slice(0, SHOWN);
  const mine = list.slice(SHOWN).find((entry) => String(entry.userId) === userId);
  const above = (score = 0) => list.filter((entry) => entry.score > score);
  const last = top.at(-1)?.score ?? 0;
  return {
    top,
    own: mine,
    place: above(mine?.score).length + 1,
    between: above(mine?.score).filter((entry) => entry.score < last).length,
  };
}
