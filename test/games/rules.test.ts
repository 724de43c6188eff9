/*
 * Checks the rules of the games without a page, by calling their functions on states built by hand
 * or from repeatable chance. A move returns the next state, which the tests hand on to the next
 * call, and `outcome` gives null while a round is still open. Where a move is not allowed in 2048
 * or the blocks, the very same object must come back, so those checks compare identity.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import * as arrows from "../../public/core/games/arrows.ts";
import * as breakout from "../../public/core/games/breakout.ts";
import * as bubbles from "../../public/core/games/bubbles.ts";
import { crush } from "../../public/core/games/crush.ts";
import * as g2048 from "../../public/core/games/g2048.ts";
import * as memory from "../../public/core/games/memory.ts";
import * as mines from "../../public/core/games/mines.ts";
import type { Random } from "../../public/core/games/round.ts";
import * as snake from "../../public/core/games/snake.ts";
import * as sudoku from "../../public/core/games/sudoku.ts";

/** Repeatable chance. */
function dice(seed = 1): Random {
  // The seed must not be 0, or the state would stay 0. Products stay far below 2^53, so the
  // arithmetic is exact, and the results lie between 0 and 1.
  let state = seed;
  return () => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647;
}

test("the snake turns, grows and dies", () => {
  const random = dice();
  const cells = (state: snake.Snake) => state.snake.map(({ x, y }) => `${x},${y}`).join(" ");
  // The food lies right above the head at 8,8, so the first step up eats it.
  let state: snake.Snake = { ...snake.newSnake(random), food: { x: 8, y: 7 } };
  // Both turns come before a step. The snake still faces right, so the later turn to the left is
  // dropped and the turn up holds.
  state = snake.steer(snake.steer(state, 0, -1), -1, 0);
  state = snake.step(state, random);
  assert.deepEqual([cells(state), state.score], ["8,7 8,8 7,8 6,8", 10], "a turn back is ignored");
  state = { ...state, food: { x: 0, y: 0 } };
  // From 8,7 the head goes left to 7,7 and then down to 7,8, where the tail still lies.
  for (const [x, y] of [
    [-1, 0],
    [0, 1],
  ] as const)
    state = snake.step(snake.steer(state, x, y), random);
  assert.equal(state.alive, false, "the cell of its tail is taken");
  assert.deepEqual(snake.outcome(state), { message: "باختی! امتیاز: 10", win: false, points: 10 });
  assert.deepEqual([1, 5, 10].map(snake.stepTime), [204, 140, 60]);
});

test("tiles slide and merge once a move", () => {
  const row = (tiles: number[], side: g2048.Side) => {
    // as read from the left; the first cell is the right one
    const board = [...[...tiles].reverse(), ...Array(12).fill(0)];
    // A chance of 0.999 puts the new tile outside the first row, the one compared here.
    const moved = g2048.move({ board, score: 0, on: true }, side, () => 0.999);
    return [moved.board.slice(0, 4).reverse(), moved.score];
  };
  // The two 2s become a 4, which does not merge again with the 4 beside it in the same move; the
  // score grows by the new tile.
  assert.deepEqual(row([2, 2, 4, 0], "right"), [[0, 0, 4, 4], 4]);
  assert.deepEqual(row([2, 2, 2, 2], "left"), [[4, 4, 0, 0], 8]);
  assert.deepEqual(row([4, 4, 8, 0], "left"), [[8, 8, 0, 0], 8]);
  // No two neighbours are equal and no cell is empty, so no move is left.
  const full = [2, 4, 8, 16, 4, 8, 16, 32, 8, 16, 32, 64, 16, 32, 64, 128];
  const state = { board: full, score: 7, on: true } as const;
  assert.equal(g2048.move(state, "up", dice()), state);
  assert.equal(g2048.outcome(state)?.points, 7);
  // Cell 12 lies right below cell 8, which also holds an 8.
  const pair = full.with(12, 8);
  assert.equal(g2048.outcome({ ...state, board: pair }), null, "two in a column can still merge");
});

test("a sudoku has one solution, and only that wins", () => {
  for (const [level, clues, points] of [
    ["easy", 51, 100],
    ["medium", 41, 140],
    ["hard", 31, 200],
  ] as const) {
    let state = sudoku.newSudoku(level, dice(7));
    assert.equal(state.fixed.filter(Boolean).length, clues);
    // Asking for up to two solutions is enough to tell a single one from several.
    assert.deepEqual(sudoku.solutions(state.vals, 2), [state.sol]);
    for (const [cell, digit] of state.sol.entries()) {
      if (!state.fixed[cell]) state = sudoku.enter(sudoku.select(state, cell), digit);
    }
    assert.equal(sudoku.outcome(state)?.points, points);
  }
});

test("pencil, pen and eraser", () => {
  const start = sudoku.newSudoku("easy", dice());
  const clue = start.fixed.indexOf(true);
  const cell = start.fixed.indexOf(false);
  let state = sudoku.select(sudoku.select({ ...start, mode: "pencil" }, cell), clue);
  assert.equal(state.sel, cell, "a clue cannot be chosen");
  // A second 3 in pencil takes the first one back, while the 5 stays.
  state = sudoku.enter(sudoku.enter(sudoku.enter(state, 3), 5), 3);
  assert.deepEqual(state.notes[cell], { 3: false, 5: true });
  state = sudoku.enter({ ...state, mode: "pen" }, 4);
  assert.deepEqual([state.vals[cell], state.notes[cell]], [4, {}]);
  // Pencil leaves a written digit alone. The eraser empties the cell whatever digit is passed.
  assert.equal(sudoku.enter({ ...state, mode: "pencil" }, 1).vals[cell], 4);
  assert.equal(sudoku.enter({ ...state, mode: "erase" }, 1).vals[cell], 0);
});

test("a memory round counts its pairs", () => {
  let state = memory.newMemory(dice());
  const partner = (card: number) => state.cards.lastIndexOf(state.cards[card]!);
  // Keeps the first place of each picture, so every pair is turned once.
  const firsts = state.cards.flatMap((card, at) => (state.cards.indexOf(card) === at ? at : []));
  const wrong = state.cards.findIndex((card) => card !== state.cards[0]);
  state = memory.turnPair(state, 0, wrong);
  assert.deepEqual(state.matched, []);
  for (const card of firsts) state = memory.turnPair(state, card, partner(card));
  assert.deepEqual(memory.outcome(state), { message: "آفرین! +155", win: true, points: 155 });
});

test("an empty field opens up to its numbers and flags; a mine ends the round", () => {
  // An 8 by 8 field with its mine in the last corner; the three cells around it carry the number
  // 1.
  const cells = Array(64).fill(0);
  cells[63] = -1;
  for (const beside of [54, 55, 62]) cells[beside] = 1;
  let state: mines.Mines = { cells, open: {}, flags: {}, dead: false };
  state = mines.uncover(mines.toggleFlag(state, 10), 0);
  // Of 64 cells the mine and the flagged cell 10 stay closed. Cell 10 holds no mine, so the round
  // is won only after its flag is taken off and it is opened.
  assert.equal(Object.keys(state.open).length, 62);
  assert.equal(mines.outcome(state), null);
  const won = mines.uncover(mines.toggleFlag(state, 10), 10);
  assert.equal(mines.outcome(won)?.points, 80);
  assert.equal(mines.outcome(mines.uncover(state, 63))?.win, false);
  const fresh = mines.newMines(dice());
  assert.equal(fresh.cells.filter((cell) => cell < 0).length, mines.MINES);
});

test("the ball keeps to the board, breaks bricks and is lost below", () => {
  const start = breakout.newBreakout(360);
  const at = (ball: Partial<breakout.Breakout["ball"]>) =>
    breakout.step({ ...start, ball: { ...start.ball, ...ball } });
  const { x, y, w } = start.paddle;
  // Landing on the middle sends the ball straight back up; the next check lands near the right
  // end, which sends it to the right.
  assert.deepEqual(at({ x: x + w / 2, y, vx: 0, vy: 3 }).ball.vy, -3);
  assert.ok(at({ x: x + w - 10, y, vx: 0, vy: 3 }).ball.vx > 0);
  // The ball is already past the left wall but on its way back, so its direction must not be
  // turned again.
  assert.ok(at({ x: -20, vx: 1 }).ball.vx > 0, "never caught in the wall");
  const brick = start.bricks[34]!;
  const hit = at({ x: brick.x + 5, y: brick.y + 10, vx: 0, vy: -3 });
  assert.deepEqual([hit.score, hit.ball.vy], [10, 3]);
  assert.equal(breakout.outcome(at({ x: 5, y: start.H, vy: 3 }))?.win, false);
  // With the last brick gone, a score of 350 ends as 400 points, 50 more for the win.
  const last = { ...hit, bricks: hit.bricks.map((one) => ({ ...one, alive: false })), score: 350 };
  assert.equal(breakout.outcome(last)?.points, 400);
  assert.equal(breakout.movePaddle(start, 1000).paddle.x, 280);
});

test("arrows, blocks and bubbles", () => {
  // One arrow differs from the 24 others. Turning it from 0 to 1 wins, so the arrows need to
  // agree, not to stand at 0. That is move 12, worth 96 points.
  let state: arrows.Arrows = { grid: [0, ...Array(24).fill(1)], moves: 11, n: 5 };
  assert.equal(arrows.outcome(state), null);
  state = arrows.turn(state, 0);
  assert.equal(arrows.outcome(state)?.points, 96);
  assert.equal(arrows.outcome({ ...state, moves: 60 })?.points, 20);

  const [a, b] = ["a", "b"];
  // Cells 3 and 4 belong to a group of five a's: 1, 3, 4, 7 and 8. They vanish for 25 points, and
  // the b's above drop down in their columns.
  const blocks = { R: 3, C: 3, score: 0, grid: [b, a, b, a, a, b, b, a, a] };
  const crushed = crush(blocks, 3, 4);
  assert.deepEqual([crushed.grid, crushed.score], [[null, null, null, b, null, b, b, null, b], 25]);
  // These pairs are refused in turn: different blocks, equal ones that are apart, and equal ones
  // that touch only at a corner.
  for (const [first, second] of [
    [0, 1],
    [0, 2],
    [3, 1],
  ] as const)
    assert.equal(crush(blocks, first, second), blocks);

  const sky = bubbles.newBubbles(360, dice());
  const over = { x: 50, y: 50, rad: 20, vy: 1, color: "red" };
  // Both bubbles share one place, and the later in the list lies on top. The red one pops, and 2
  // points become 7.
  const two = { ...sky, score: 2, bubbles: [{ ...over, color: "blue" }, over] };
  const popped = bubbles.pop(two, 55, 50, dice());
  assert.deepEqual([popped.score, popped.bubbles[0]!.color], [7, "blue"], "one tap pops the topmost");
  // A bubble that leaves at the top costs points, but the score of 2 stops at 0. A bubble then
  // starts again below the board.
  const gone = bubbles.step({ ...two, bubbles: [{ ...over, y: -20 }] }, dice());
  assert.deepEqual([gone.score, gone.bubbles[0]!.y], [0, sky.H + 20]);
});
