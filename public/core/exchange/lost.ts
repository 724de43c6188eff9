import { AppDB } from "../store/db.ts";
import { storedText } from "../store/whole-store.ts";

/**
 * How often the stored text of a key could not be read. Records that went that way were not deleted by anybody: after
 * each time the next exchange takes whatever the other side has.
 */
export function timesLost(key: string): number {
  const isOf = (lost: string) => lost === key || (key === "workers" && lost.startsWith("worker"));
  return AppDB.lostKeys().filter(isOf).length;
}

/** Whether it happened again after `before` times, or a key of which records had been exchanged (`hadAny`) is gone. */
export const hasLost = (key: string, before = 0, hadAny = false): boolean =>
  timesLost(key) > before || (hadAny && storedText(key) === null);
