import { isObject, type Json } from "../../common/json.ts";
import { own } from "../../common/own.ts";
import { getText } from "../../common/texts.ts";
import { displayNameOf, myProfile } from "../social/profile.ts";
import { AppDB } from "../store/db.ts";

declare module "../store/stored-keys.ts" {
  interface UserValues {
    pelmaroGameScores: GameRecords;
  }
}

/** The player's own records, and the best of every player known on this phone. */

export interface LeaderboardEntry {
  userId: string;
  name: string;
  score: number;
  at: string;
  /** It came with another user's activity file. */
  fromCommunity?: boolean;
}

export interface GameRecords {
  high: Record<string, number>;
  plays: Record<string, number>;
  total: number;
}

const MOST_ENTRIES = 100;
const SHOWN = 10;

/** What the games keep under a key. They give up no pictures for room: what does not fit is not kept. */
export function gameValue(key: GameKey): Json {
  const value: unknown = AppDB.get(key);
  return isObject(value) && !Array.isArray(value) ? value : {};
}

type GameKey =
  "pelmaroGameScores" | "pelmaroGameLeaderboard" | "pelmaroGameSessionsMap" | "pelmaroGameSettings";

const numbers = (value: unknown) => (isObject(value) ? (value as Record<string, number>) : {});
function load(): GameRecords {
  const { high, plays, total } = gameValue("pelmaroGameScores");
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
  AppDB.put(
    "pelmaroGameScores",
    {
      high: highs,
      plays: { ...plays, [gameId]: (Number(plays[gameId]) || 0) + 1 },
      total,
    },
    { refused: "" },
  );
  submitToBoard(gameId, points);
  return points > best;
}

/** Raises the record while the round goes on. */
export function trackScore(gameId: string, points: number): boolean {
  if (!(points > highScore(gameId))) return false;
  const records = load();
  return AppDB.put(
    "pelmaroGameScores",
    { ...records, high: { ...records.high, [gameId]: points } },
    { refused: "" },
  );
}

export const playerId = (): string => String(myProfile().userId || getText("deviceUserId") || "local");
export const playerName = (): string => displayNameOf(myProfile()) || "بازیکن";

/** A game's players, best first. */
export function leaderboard(gameId: string): LeaderboardEntry[] {
  const list = own(gameValue("pelmaroGameLeaderboard"), gameId);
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
  AppDB.put(
    "pelmaroGameLeaderboard",
    {
      ...AppDB.get("pelmaroGameLeaderboard"),
      [gameId]: sorted.slice(0, MOST_ENTRIES),
    },
    { refused: "" },
  );
}

/** Who has got an account stands on each board once, with his best. */
export function handOverScores(from: readonly string[], to: string): void {
  const boards = gameValue("pelmaroGameLeaderboard");
  const isHis = ({ userId }: LeaderboardEntry) => [...from, to].includes(String(userId));
  const handed = Object.keys(boards).map((gameId) => {
    const players = leaderboard(gameId);
    const best = players.find(isHis);
    const others = players.filter((entry) => entry === best || !isHis(entry));
    return [gameId, others.map((entry) => (entry === best ? { ...entry, userId: to } : entry))] as const;
  });
  if (handed.length) AppDB.put("pelmaroGameLeaderboard", Object.fromEntries(handed), { refused: "" });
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
