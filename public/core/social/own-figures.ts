/*
 * Derives the figures anew at each call from the stored lists and the board's points, keeping no
 * running totals.
 */
import type { LedgerEntry } from "../../common/records.ts";
import { ownPoints } from "../community/board-viewer.ts";
import { AppDB } from "../store/db.ts";

/** What the profile tells of the user's work, as counts and sums in toman. */
export interface OwnFigures {
  received: number;
  paid: number;
  doneJobs: number;
  samples: number;
  solverPoints: number;
  savedPosts: number;
}

const IN = ["payment", "receipt"];
/**
 * A ledger type in neither list counts toward neither sum.
 */
const OUT = ["expense", "wage"];

export function ownFigures(): OwnFigures {
  const rows = AppDB.list("ledger").filter(({ voided }) => !voided);
  // An amount that is no number adds 0 instead of turning the total into NaN: "500", "x" and 200
  // give 700.
  const sum = (types: readonly string[]) =>
    rows
      .filter(({ type }: LedgerEntry) => types.includes(type))
      .reduce((total, { amount }) => total + (Number(amount) || 0), 0);
  return {
    received: sum(IN),
    paid: sum(OUT),
    doneJobs: AppDB.list("jobs").filter(({ status }) => status === "done").length,
    samples: AppDB.list("portfolio").length,
    solverPoints: ownPoints(),
    savedPosts: AppDB.list("savedPosts").length,
  };
}
