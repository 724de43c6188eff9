import { NumberedRows } from "./numbered-rows.ts";

/** However much one account sends, so large a part of a list stays everybody else's. */
const SHARE = 1 / 20;

/**
 * The newest rows, `most` of them, in their order; each account's own newest stay before what others have beyond their
 * share. Rows come oldest first.
 */
export function newestFairly<T>(
  rows: readonly T[],
  most: number,
  accountOf: (row: T) => string,
  /** Of those that together are no longer than this, as JSON. */
  size = Number.POSITIVE_INFINITY,
  /** Which rows count at all. */
  isWanted: (row: T) => boolean = () => true,
): T[] {
  const counts = new Map<string, number>();
  const within: number[] = [];
  const beyond: number[] = [];
  for (let at = rows.length - 1; at >= 0 && within.length < most; at--) {
    if (!isWanted(rows[at]!)) continue;
    const account = accountOf(rows[at]!);
    const count = (counts.get(account) ?? 0) + 1;
    counts.set(account, count);
    if (count <= most * SHARE) within.push(at);
    else if (beyond.length < most) beyond.push(at);
  }
  const kept: number[] = [];
  let room = size;
  for (const at of [...within, ...beyond]) {
    if (kept.length === most) break;
    const length = size === Number.POSITIVE_INFINITY ? 0 : JSON.stringify(rows[at]).length;
    if (length > room) continue;
    room -= length;
    kept.push(at);
  }
  return kept.sort((a, b) => a - b).map((at) => rows[at]!);
}

/** The rows of a list that holds `most`, counted for each account as they come and go. */
export function openShares<T extends { number: number }>(most: number) {
  const accounts = new Map<string, NumberedRows<T>>();
  /** Those with more than their share: never many. */
  const beyond = new Set<string>();
  return {
    add(account: string, row: T): void {
      const own = accounts.get(account) ?? new NumberedRows();
      accounts.set(account, own);
      own.push(row);
      if (own.length > most * SHARE) beyond.add(account);
    },
    remove(account: string, row: T): void {
      const own = accounts.get(account)!;
      own.remove(row);
      if (own.length <= most * SHARE) beyond.delete(account);
      if (!own.length) accounts.delete(account);
    },
    /**
     * The row that goes when the full list gets one more of this account: the oldest of whoever is then beyond his
     * share; undefined when nobody is, and the oldest of all goes.
     */
    firstToGo(newcomer: string): T | undefined {
      const full = (accounts.get(newcomer)?.length ?? 0) + 1 > most * SHARE ? [...beyond, newcomer] : beyond;
      let first: T | undefined;
      for (const account of full) {
        const oldest = accounts.get(account)?.first;
        if (oldest && !(first && first.number < oldest.number)) first = oldest;
      }
      return first;
    },
  };
}
