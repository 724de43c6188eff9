/*
 * Plays the games in a real browser page, from the start button to the result, and checks what is
 * shown and stored. Rounds are prepared through the saved sessions, and the solution of a fresh
 * round is read back from there, so the taps can be worked out. The tests move the page's clock on
 * themselves where a game runs by time. Further tests cover leaving and resuming, sharing a score
 * and reaching the controls on a small screen.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "playwright-core";
import { newBreakout } from "../../public/core/games/breakout.ts";
import { newSnake } from "../../public/core/games/snake.ts";
import { open, useBrowser } from "../browser.ts";

useBrowser();

const start = async (page: Page, game: string) => {
  await page.click(`[data-game=${game}]`);
  await page.click("#startGame");
};
const board = (page: Page, cell: number) => page.locator(".game-grid > *").nth(cell);

test("each game is played to its end", async () => {
  const falling = newBreakout(300);
  // Without sideways speed the ball drops straight down near the lower edge, so a short run of the
  // clock loses the round.
  Object.assign(falling.ball, { x: 20, y: falling.H - 30, vx: 0, vy: 3 });
  const store = {
    deviceUserId: "me",
    pelmaroGameSessionsMap: {
      breakout: { state: falling },
      // no food on its way to the wall
      snake: { state: { ...newSnake(() => 0.5), food: { x: 0, y: 0 } } },
    },
    pelmaroGameScores: { high: { mines: 80 } },
  };
  const { page, stored } = await open("games", { store });
  const state = async (game: string) => (await stored("pelmaroGameSessionsMap"))[game].state;
  // Pressing the exit button is part of reading the result: it clears the way for `start` to
  // choose the next game.
  const result = async () => {
    await page.waitForSelector(".game-result");
    const text = await page.locator(".game-result").innerText();
    await page.click("text=خروج");
    return text.replace(/\s+/g, " ");
  };
  await start(page, "snake");
  await page.clock.runFor(3000);
  assert.equal(await result(), "😢 شما باختید! امتیاز این دور: ۰");

  await start(page, "sudoku");
  const { sol, fixed } = await state("sudoku");
  for (const [cell, digit] of sol.entries()) {
    // The given digits are already in place, so just the empty cells are filled.
    if (fixed[cell]) continue;
    await board(page, cell).tap();
    await page.tap(`[data-digit="${digit}"]`);
  }
  assert.equal(await result(), "🥳 شما بردید! 🏆 بالاترین رکورد! امتیاز این دور: ۱۰۰");

  await start(page, "memory");
  const { cards } = await state("memory");
  await board(page, 0).tap();
  // One wrong pair is turned on purpose, the first card with one that differs, so the score
  // includes a miss.
  await board(
    page,
    cards.findIndex((card: string) => card !== cards[0]),
  ).tap();
  await page.clock.runFor(500);
  // The set names each picture once; its first and last places are the two cards of the pair.
  for (const card of new Set<string>(cards)) {
    await board(page, cards.indexOf(card)).tap();
    await board(page, cards.lastIndexOf(card)).tap();
  }
  assert.match(await result(), /۱۵۵$/);

  await start(page, "mines");
  const { cells } = await state("mines");
  for (const [cell, count] of cells.entries()) {
    // Mines are below 0 and are passed over. Opening an empty field may uncover many cells and win
    // early, so the loop stops tapping once the board is gone.
    if (count >= 0 && (await page.isVisible("#play"))) await board(page, cell).tap();
  }
  // The stored best is already 80, so this shows that equalling it counts as a record too.
  assert.match(await result(), /🏆 بالاترین رکورد! .*۸۰$/, "the best reached once more");

  await start(page, "breakout");
  await page.clock.runFor(1000);
  assert.match(await result(), /^😢/);

  await start(page, "arrows");
  const { grid } = await state("arrows");
  for (const [cell, arrow] of grid.entries()) {
    // A tap turns an arrow by one of four steps, and these taps bring it to 0: an arrow at 3 needs
    // one, at 1 three, at 0 none.
    for (let turns = (4 - arrow) % 4; turns > 0; turns--) await board(page, cell).tap();
  }
  assert.match(await result(), /^🥳/);
  assert.deepEqual(Object.keys(await stored("pelmaroGameSessionsMap")), []);
});

test("a round waits while the player is away, and one press of back is one step", async () => {
  // one that stands still, so that a finger finds it
  const bubble = { x: 100, y: 150, rad: 50, vy: 0, color: "red" };
  // The saved round fixes the board at 300 by 330 units, which the scale below relies on.
  const going = { state: { score: 0, bubbles: [bubble], W: 300, H: 330 } };
  const store = { pelmaroGameScores: { high: { snake: 5 } }, pelmaroGameSessionsMap: { bubbles: going } };
  const { page, dialogs, stored } = await open("games", { store });
  await start(page, "bubbles");
  await page.clock.runFor(1500);
  await page.keyboard.press("Escape");
  assert.ok(await page.isVisible("#hub"));
  // Taken right after leaving; ten seconds later the stored round must be the same, so no timer of
  // the game may still run.
  const left = (await stored("pelmaroGameSessionsMap")).bubbles;
  await page.clock.runFor(10_000);
  assert.deepEqual((await stored("pelmaroGameSessionsMap")).bubbles, left, "no late timer writes");
  assert.match(await page.locator("[data-game=bubbles]").innerText(), /ادامه/);

  await start(page, "bubbles");
  // The board is drawn at another size than its 300 units. At 360 pixels wide the scale is 1.2,
  // and the bubble at 100, 150 is tapped at 120, 180.
  const scale = (await page.locator(".game-board").boundingBox())!.width / 300;
  await page.locator(".game-board").tap({ position: { x: bubble.x * scale, y: bubble.y * scale } });
  assert.equal(await page.innerText("#liveSc"), "5");
  await page.click("#stopGame");
  await page.click("#endGame");
  assert.equal(dialogs.length, 1);
  assert.match(await page.innerText("#toast"), /🏆 بالاترین رکورد شما: 5$/);
  assert.equal(await page.innerText("#startGame"), "▶ شروع");
  // The ended round must not be written back by a timer that was still pending.
  await page.clock.runFor(5000);
  assert.deepEqual(await stored("pelmaroGameSessionsMap"), {});

  await page.keyboard.press("Escape");
  await start(page, "arrows");
  await page.evaluate(() => {
    // The test cannot put the page to sleep, so it overrides the property and sends the event by
    // hand.
    Object.defineProperty(document, "hidden", { value: true, configurable: true });
    document.dispatchEvent(new Event("visibilitychange"));
  });
  await board(page, 0).tap();
  assert.equal(
    await page.innerText("#liveSc"),
    "حرکت: 1",
    "a board without a clock answers after the phone slept",
  );
  await page.click("#menuButton");
  await page.keyboard.press("Escape");
  assert.ok(await page.isVisible("#play"), "with the side menu open, back closes it");
});

test("a score goes to the chosen friends as a picture", async () => {
  const appFriends = [{ id: "f1", publicId: "PM-A1", name: "رضا" }];
  const store = {
    appFriends,
    pelmaroGameSessionsMap: { arrows: { state: { grid: [3, ...Array(24).fill(0)], moves: 4, n: 5 } } },
  };
  // One arrow is a single turn from home, so the tap below makes the fifth move and wins with 110
  // points.
  const { page, stored } = await open("games", { store });
  await start(page, "arrows");
  await board(page, 0).tap();
  await page.click("#shareScore");
  await page.click("[data-share=friends]");
  await page.click("#chooseFriends .choice");
  await page.click("#chooseFriends .btn-primary");
  // The post is stored some time after the click, so reading it at once could find nothing.
  await page.waitForFunction(() => localStorage.getItem("portfolio"));
  const [post] = await stored("portfolio");
  assert.deepEqual([post.visibility, post.privateUsers, post.gameScore], ["private", ["PM-A1"], 110]);
  assert.ok(post.media[0].mediaId);
});

test("on a low screen what steers a game is in reach", async () => {
  const { page } = await open("games");
  await page.setViewportSize({ width: 320, height: 568 });
  for (const [game, controls] of [
    ["snake", ".game-pad button"],
    ["sudoku", "[data-digit]"],
    ["crush", ".blocks > *"],
  ] as const) {
    await start(page, game);
    const hidden = await page.locator(controls).evaluateAll((all) =>
      all.filter((control) => {
        const { left, right, bottom } = control.getBoundingClientRect();
        // Looks 2 pixels above the control's lower edge. If something covers that point or it lies
        // off the screen, another element or null comes back: a button ending at 600 on this
        // screen of 568 counts as hidden.
        return document.elementFromPoint((left + right) / 2, bottom - 2) !== control;
      }),
    );
    assert.equal(hidden.length, 0, game);
    await page.click("#stopGame");
    await page.click("text=خروج");
  }
});
