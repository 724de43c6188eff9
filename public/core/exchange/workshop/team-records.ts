import { idText } from "../../../common/ids.ts";
import { isObject, type Json } from "../../../common/json.ts";
import type { Collection } from "../../../common/team-collections.ts";
import { accountId } from "../../social/session.ts";
import { AppDB } from "../../store/db.ts";
import { SELF_WORKER_ID } from "../../workers/self.ts";
import type { Rows } from "../rows.ts";
import { withRecords } from "../worker-records.ts";

/** The phone's records as the members of a workshop know them, and back. */

/**
 * On every phone "wk_self" is the phone's own user. In the workshop each of them is a worker of his own: this is his
 * id there.
 */
const memberId = (account: string) => `${SELF_WORKER_ID}_${account}`;

function renamed(record: Json, from: string, to: string): Json {
  const text = JSON.stringify(record);
  const name = JSON.stringify(from);
  return text.includes(name) ? JSON.parse(text.replaceAll(name, () => JSON.stringify(to))) : record;
}

/** A record of this phone as the workshop's members know it. */
export function toTeam(record: Json, account: string): Json {
  const { isSelf, selfProfile, ...shared } = record;
  return renamed(isSelf || selfProfile ? shared : record, SELF_WORKER_ID, memberId(account));
}

/** A record of the workshop as this phone keeps it. */
export function fromTeam(record: Json, account: string): Json {
  const own = renamed(record, memberId(account), SELF_WORKER_ID);
  return own.id === SELF_WORKER_ID ? { ...own, isSelf: true } : own;
}

/** A record as a member sent it, who may not have known that there are others like him. */
export const fromMember = (record: Json): Json => toTeam(record, "other");

export const records = (collection: Collection): Json[] =>
  (AppDB.list(collection) as unknown[]).filter(isObject);

/** A collection's records by id, as the workshop knows them, with the phone's own of each. */
export function presentRows(
  collection: Collection,
  holdsRecords = false,
): { rows: Rows; own: Map<unknown, Json> } {
  const account = accountId();
  const own = new Map<unknown, Json>();
  const rows: Rows = new Map();
  for (const record of records(collection)) {
    const whole = collection === "workers" && holdsRecords ? withRecords(record) : record;
    const row = toTeam(whole, account);
    own.set(row, record);
    rows.set(idText(row.id) || JSON.stringify(row), row);
  }
  return { rows, own };
}
