/*
 * Checks how the games keep scores, rank players and hold unfinished rounds. Tests fill the store
 * with seed, call the score or session functions, and compare their answers or what the store then
 * holds. Each seed puts in the exact data a case starts from, damaged text and an older shape
 * included.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  highScore,
  type LeaderboardEntry,
  leaderboard,
  standing,
  submitScore,
  trackScore,
} from "../../public/core/games/scores.ts";
import { clearSession, loadSession, saveSession } from "../../public/core/games/sessions.ts";
import { seed, stored } from "../store.ts";

const player = (userId: string, score: number): LeaderboardEntry => ({
  userId,
  name: userId,
  score,
  at: "2020",
});

test("a round's points count once, and only a better one changes the board", () => {
  seed({ myProfile: { userId: "me", name: "رضا" } });
  assert.equal(submitScore("snake", 0), false);
  assert.equal(submitScore("snake", 50), true);
  assert.equal(submitScore("snake", 30), false);
  assert.equal(trackScore("snake", 70), true);
  assert.equal(submitScore("g2048", 8), true);
  // The 30 adds a play but no record, and the 0 adds neither. trackScore lifts the record to 70
  // without adding a play or touching the board, which stays at 50. The total sums the records: 70
  // + 8 = 78.
  assert.deepEqual(stored("pelmaroGameScores"), {
    high: { snake: 70, g2048: 8 },
    plays: { snake: 2, g2048: 1 },
    total: 78,
  });
  assert.deepEqual(
    leaderboard("snake").map(({ userId, name, score }) => [userId, name, score]),
    [["me", "رضا", 50]],
  );
  seed({ pelmaroGameScores: "{broken", pelmaroGameLeaderboard: '{"__proto__":[{"userId":"x"}]}' });
  // Unreadable text counts as no scores. JSON.parse makes "__proto__" an ordinary own key, so its
  // one entry is found, while "constructor", which plain objects inherit, must give an empty
  // board.
  assert.deepEqual(
    [highScore("__proto__"), leaderboard("__proto__").length, leaderboard("constructor")],
    [0, 1, []],
  );
});

test("a full board takes only a score above its last", () => {
  const others = Array.from({ length: 100 }, (_, at) => player(`p${at}`, 200 - at));
  // The board runs from 200 down to 101. A 101 merely ties the last entry and stays out; 102 ties
  // p98, lands behind it at index 99 and pushes p99 off.
  for (const [points, place] of [
    [101, -1],
    [102, 99],
  ] as const) {
    seed({ deviceUserId: "me", pelmaroGameLeaderboard: { snake: others } });
    submitScore("snake", points);
    const board = leaderboard("snake");
    assert.deepEqual([board.length, board.findIndex(({ userId }) => userId === "me")], [100, place]);
  }
});

test("a player below the top ten sees his place", () => {
  const spread = Array.from({ length: 30 }, (_, at) => player(`p${at + 1}`, 100 - at));
  const { top, own, place, between } = standing(spread, "p25");
  // Places 11 to 24 lie between the top ten and place 25, hence 14.
  assert.deepEqual([top.length, own?.userId, place, between], [10, "p25", 25, 14]);
  const equal = standing(
    spread.map((entry) => ({ ...entry, score: 5 })),
    "p12",
  );
  // Place counts the players with a higher score, so with equal scores p12 is first although he
  // stands twelfth in the list, and the gap stays at 0 instead of going negative.
  assert.deepEqual([equal.place, equal.between], [1, 0]);
  assert.equal(standing(spread, "p3").own, undefined);
});

test("each game keeps its own round; a single one of older data is taken over", () => {
  // The older shape is one bare round with its gameId, where a map of rounds by game is now kept.
  seed({ pelmaroGameSessionsMap: { gameId: "snake", state: { score: 3 }, savedAt: "2020" } });
  assert.deepEqual(loadSession("snake")?.state, { score: 3 });
  saveSession("g2048", { score: 4 }, 9);
  clearSession("snake");
  assert.deepEqual([loadSession("snake"), loadSession("g2048")?.state], [null, { score: 4 }]);
});
