import { gameValue } from "../core/games/scores.ts";
import type { Level } from "../core/games/sudoku.ts";
import { AppDB } from "../core/store/db.ts";

declare module "../core/store/stored-keys.ts" {
  interface UserValues {
    pelmaroGameSettings: GameSettings;
  }
}

export interface GameSettings {
  /** A tone when something is won or lost. */
  sound: boolean;
  /** The phone shakes when a round is lost. */
  vibrate: boolean;
  /** 1 to 10. */
  snakeSpeed: number;
  /** Of a new puzzle; easy until it was chosen. */
  sudokuDiff?: Level;
}

export const LEVELS: Record<Level, string> = { easy: "آسان", medium: "متوسط", hard: "سخت" };

export const settings = (): GameSettings => ({
  sound: true,
  vibrate: true,
  snakeSpeed: 5,
  ...(gameValue("pelmaroGameSettings") as Partial<GameSettings>),
});

export const saveSettings = (changed: Partial<GameSettings>): boolean =>
  AppDB.put("pelmaroGameSettings", { ...settings(), ...changed }, { refused: "" });
