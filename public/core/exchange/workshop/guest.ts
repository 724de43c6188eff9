import { COLLECTIONS, TEAM_EXCHANGED, WORKER_RECORDS } from "../../../common/team-collections.ts";
import { accountId } from "../../social/session.ts";
import { AppDB } from "../../store/db.ts";
import type { TrashEntry } from "../../trash/entries.ts";

/**
 * A member of somebody else's workshop has its records on his phone in the place of his own. His backup slot keeps his
 * own meanwhile: the phone neither sends the workshop's there nor takes his from there until he has left.
 */
export interface Guest {
  user: string;
  /** Where the media store has his own books, as they were on this phone. */
  copy: string;
}

declare module "../../store/stored-keys.ts" {
  interface BookValues {
    pelmaro_team_guest: Guest;
  }
}

export const GUEST = "pelmaro_team_guest";
/** Set once the workshop no longer counts him among its members, until he has his own books back. */
export const SHUT_OUT = "pelmaro_team_shut_out";

export function guest(): Guest | null {
  const state = AppDB.get(GUEST);
  return state?.user && state.user === accountId() ? state : null;
}

/** Of the trash: the price lists stay with their user, whosever books are on the phone. */
export const isOfPriceList = ({ type }: TrashEntry): boolean =>
  ["folder", "item", "wage_batch"].includes(type);

const BOOKS: readonly string[] = [...COLLECTIONS, WORKER_RECORDS, TEAM_EXCHANGED];

/** Whether a key of the backup slot takes no part in the exchange now. */
export const isPutAside = (key: string): boolean => BOOKS.includes(key) && !!guest();
