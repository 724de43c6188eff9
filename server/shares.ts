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

/** Where the row stands that goes when a list of `most` has got one more: the oldest of whoever is beyond his share. */
export function firstToGo<T>(rows: readonly T[], most: number, accountOf: (row: T) => string): number {
  const counts = new Map<string, number>();
  for (const row of rows) counts.set(accountOf(row), (counts.get(accountOf(row)) ?? 0) + 1);
  const at = rows.findIndex((row) => counts.get(accountOf(row))! > most * SHARE);
  return Math.max(at, 0);
}
