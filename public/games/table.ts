/*
 * Gathers the game objects of the single modules into one read-only list, each with an id, an
 * emoji and two short texts. Code that works with the list needs no knowledge of a particular game
 * or its state.
 */
import { arrows } from "./arrows.ts";
import { breakout } from "./breakout.ts";
import { bubbles } from "./bubbles.ts";
import { crush } from "./crush.ts";
import { g2048 } from "./g2048.ts";
import type { Game } from "./game.ts";
import { memory } from "./memory.ts";
import { mines } from "./mines.ts";
import { snake } from "./snake.ts";
import { sudoku } from "./sudoku.ts";

/** All games, in the order of the hub. */

export interface GameEntry {
  /**
   * Differs for each entry, and here equals the name under which the game is imported.
   */
  id: string;
  em: string;
  tt: string;
  ds: string;
  // each game knows its own state only
  // biome-ignore lint/suspicious/noExplicitAny: the frame never looks into a state
  game: Game<any>;
}

/**
 * A further game needs both its import above and a row here.
 */
export const GAMES: readonly GameEntry[] = [
  { id: "snake", em: "🐍", tt: "مار", ds: "کلاسیک", game: snake },
  { id: "g2048", em: "🔢", tt: "۲۰۴۸", ds: "ادغام", game: g2048 },
  { id: "sudoku", em: "🧩", tt: "سودوکو", ds: "مداد و خودکار", game: sudoku },
  { id: "memory", em: "🎨", tt: "حافظه", ds: "جفت رنگی", game: memory },
  { id: "mines", em: "💣", tt: "مینروب", ds: "۸×۸", game: mines },
  { id: "breakout", em: "🧱", tt: "آجرشکن", ds: "Brick Ball", game: breakout },
  { id: "arrows", em: "➡️", tt: "پازل پیکان", ds: "Arrow Puzzle", game: arrows },
  { id: "crush", em: "💎", tt: "خرد کردن", ds: "Block Crush", game: crush },
  { id: "bubbles", em: "🫧", tt: "ترکاندن حباب", ds: "Bubble Pop", game: bubbles },
];
