import { fingerprint } from "../../common/fingerprint.ts";
import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import type { Collection } from "../../common/team-collections.ts";
import { SELF_WORKER_ID } from "../workers/self.ts";

/** What a workshop's members share, and how a phone's records differ from what it last exchanged with them. */

/** The records of a collection as last exchanged: a short mark of each one's content, by its id. */
export type Marks = Record<string, string>;

export interface Change {
  type: "upsert" | "delete";
  recordId: string;
  data: Json | null;
  /** The mark of what is sent; empty for a record that goes. */
  mark: string;
}

/**
 * On every phone "wk_self" is the phone's own user. In the workshop each of them is a worker of his own: this is his
 * id there.
 */
const memberId = (account: string) => `${SELF_WORKER_ID}_${account}`;

const renamed = (record: Json, from: string, to: string): Json =>
  JSON.parse(JSON.stringify(record).replaceAll(JSON.stringify(from), () => JSON.stringify(to)));

/** A record of this phone as the workshop's members know it. */
export function toTeam(record: Json, account: string): Json {
  const { isSelf, selfProfile, ...shared } = record;
  return renamed(isSelf || selfProfile ? shared : record, SELF_WORKER_ID, memberId(account));
}

/** A record of the workshop as this phone keeps it. */
export function fromTeam(record: Json, account: string): Json {
  const { isSelf: _, selfProfile: __, ...shared } = renamed(record, SELF_WORKER_ID, memberId("other"));
  const own = renamed(shared, memberId(account), SELF_WORKER_ID);
  return own.id === SELF_WORKER_ID ? { ...own, isSelf: true } : own;
}

const rowsOf = (records: readonly unknown[], account: string): [string, Json][] =>
  records
    .filter(isObject)
    .filter(({ id }) => idText(id))
    .map((record) => toTeam(record, account))
    .map((record) => [idText(record.id), record]);

export const marksOf = (records: readonly unknown[], account: string): Marks =>
  Object.fromEntries(rowsOf(records, account).map(([id, record]) => [id, markOf(record)]));

/** What has to be sent for the workshop to hold the phone's records; with no marks, all of them. */
export function changesSince(marks: Marks, records: readonly unknown[], account: string): Change[] {
  const rows = rowsOf(records, account);
  const present = new Set(rows.map(([id]) => id));
  return [
    ...rows
      .map(([recordId, data]): Change => ({ type: "upsert", recordId, data, mark: markOf(data) }))
      .filter(({ recordId, mark }) => !Object.hasOwn(marks, recordId) || marks[recordId] !== mark),
    ...Object.keys(marks)
      .filter((id) => !present.has(id))
      .map((recordId): Change => ({ type: "delete", recordId, data: null, mark: "" })),
  ];
}

const markOf = (record: Json): string => fingerprint(JSON.stringify(record));

/**
 * The phone's list after a pull: the workshop's records, and of the phone's own what nobody else could give back.
 * Those are the user's own worker, workers with days or pay, and their rows in the ledger; later on also records
 * without an id, which cannot be sent.
 */
export function afterPull(
  collection: Collection,
  incoming: readonly Json[],
  own: readonly Json[],
  keeps: { worker(id: string): boolean; nameless: boolean },
): Json[] {
  const ids = new Set(incoming.map(({ id }) => idText(id)));
  const stays = (record: Json): boolean => {
    const id = idText(record.id);
    if (!id) return keeps.nameless;
    if (ids.has(id)) return false;
    if (collection === "workers") return id === SELF_WORKER_ID || keeps.worker(id);
    return collection === "ledger" && !!record.workerId && keeps.worker(idText(record.workerId));
  };
  return [...incoming, ...own.filter(stays)];
}

/** The records that a pull has changed, as they were and as they are. */
export function changedBy(before: readonly Json[], after: readonly Json[]): Json[] {
  const known = new Set(before.map((record) => JSON.stringify(record)));
  const present = new Set(after.map((record) => JSON.stringify(record)));
  return [
    ...after.filter((record) => !known.has(JSON.stringify(record))),
    ...before.filter((record) => !present.has(JSON.stringify(record))),
  ];
}
