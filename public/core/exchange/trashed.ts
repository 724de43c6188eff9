import type { Json } from "../../common/json.ts";
import { accountId } from "../social/session.ts";
import { AppDB } from "../store/db.ts";
import { withBodies, withStandIns } from "../store/given-up.ts";
import type { TrashedKey } from "../trash/entries.ts";
import { joinRecords } from "./join.ts";
import { exchangedIn, readMarks, withEarlier } from "./marks.ts";
import { exchangeOf } from "./slot/exchanged.ts";
import { EXCHANGED, lastOf } from "./workshop/team-state.ts";

/** A record that is deleted here may have been changed before, and another phone that knows of neither gives it back. */

/** What the other phones may have of the record; undefined where nothing is known of that. */
export const lastMark = (key: TrashedKey, id: string): string | undefined =>
  lastOf(AppDB.get(EXCHANGED)?.marks?.[key])?.get(id) ??
  exchangedIn(readMarks(exchangeOf(accountId())?.keys[key]?.rows ?? "")).get(id);

/** The record as it was given back, with what had been changed here before it was deleted; `mark` is of that time. */
export const withNewer = (key: TrashedKey, back: Json, deleted: Json, mark?: string): Json => {
  if (!mark) return back;
  const joined = joinRecords(key, withStandIns(deleted), withStandIns(back), withEarlier(mark), false);
  return withBodies(joined, back, deleted) as Json;
};
