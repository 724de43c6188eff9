import { isObject, type Json } from "../../common/json.ts";
import { COLLECTIONS, type Collection } from "../../common/team-collections.ts";
import { getText } from "../../common/texts.ts";
import { AppDB } from "../db.ts";
import { migrateIfNeeded } from "../ledger/migration.ts";
import { storedText } from "../whole-store.ts";
import { answerOf, PelmaroAuth } from "./auth-service.ts";
import { accountId } from "./session.ts";
import { type Change, changesSince, type Marks, marksOf } from "./team-records.ts";

/** What the phone sends to the workshop that its user works in. */

/** What was last exchanged, and with which workshop. */
export interface Exchanged {
  teamId: string;
  marks: Partial<Record<Collection, Marks>>;
}

export interface TeamReceiver {
  send(collection: Collection, change: Change): Promise<unknown>;
}

declare module "../stored-keys.ts" {
  interface StoredValues {
    pelmaro_team_exchanged: Exchanged;
    /** By the workshop's id. */
    pelmaro_team_sync_meta: Record<string, { lastPull: string; at: string }>;
  }
}

export const EXCHANGED = "pelmaro_team_exchanged";
export const TIMES = "pelmaro_team_sync_meta";
export const ACTIVE = "pelmaro_active_team";

export const getActiveId = (): string => getText(ACTIVE);

export async function call(path: string, body?: object): Promise<Json> {
  const options = body ? { method: "POST", body: JSON.stringify(body) } : { cache: "no-store" as const };
  const response = await PelmaroAuth.apiFetch(path, options);
  return answerOf(response, await response.text());
}

export async function sendRecord(
  teamId: string,
  collection: Collection,
  { type, recordId, data }: Change,
): Promise<string> {
  const id = `op_${Date.now()}_${Math.random().toString(36).slice(2)}`;
  await call(`team/${encodeURIComponent(teamId)}/sync/operations`, { id, type, collection, recordId, data });
  return id;
}

export const rows = (collection: Collection): Json[] =>
  (AppDB.list(collection) as unknown[]).filter(isObject);

export function exchangedWith(teamId: string): Exchanged["marks"] | null {
  const exchanged = AppDB.get(EXCHANGED);
  return exchanged?.teamId === teamId && isObject(exchanged.marks) ? exchanged.marks : null;
}

/** False until the user has uploaded to a workshop or pulled it himself: until then nothing happens by the clock. */
export const hasExchanged = (teamId: string): boolean => exchangedWith(teamId) !== null;

/** Sends all records of the phone; answers how many. */
export async function upload(teamId: string, server: TeamReceiver): Promise<number> {
  migrateIfNeeded();
  return sendChanges(teamId, server, Object.fromEntries(COLLECTIONS.map((collection) => [collection, {}])));
}

/**
 * Reads all collections, then sends what differs from the marks. What the server took is noted even when it refuses a
 * later record: the next exchange goes on from there.
 */
export async function sendChanges(
  teamId: string,
  server: TeamReceiver,
  marks: Exchanged["marks"],
): Promise<number> {
  const changes = COLLECTIONS.flatMap((collection) => {
    const known = marks[collection];
    if (!known) return [];
    // a collection that is gone or unreadable says nothing of records that it lacks
    const whole = storedText(collection) !== null && !AppDB.unreadable(collection);
    return changesSince(known, rows(collection), accountId())
      .filter(({ type }) => whole || type === "upsert")
      .map((change) => ({ collection, change }));
  });
  const taken = new Map(
    Object.entries(marks).map(([name, known]) => [name, new Map(Object.entries(known))] as const),
  );
  if (!changes.length && hasExchanged(teamId)) return 0;
  // one that the phone breaks off is known to be unfinished: the next exchange sends the rest before it takes anything
  AppDB.put(EXCHANGED, { teamId, marks }, { refused: "" });
  let count = 0;
  try {
    for (const { collection, change } of changes) {
      await server.send(collection, change);
      count++;
      if (change.type === "upsert") taken.get(collection)!.set(change.recordId, change.mark);
      else taken.get(collection)!.delete(change.recordId);
    }
  } finally {
    const noted = [...taken].map(([name, known]) => [name, Object.fromEntries(known)]);
    AppDB.put(EXCHANGED, { teamId, marks: Object.fromEntries(noted) }, { refused: "" });
  }
  return count;
}

/**
 * An older state of the records has been put back. What it holds is wanted again, also where it was deleted since; what
 * it lacks came later, and nobody has deleted that.
 */
export function noteRestored(before: Exchanged | null | undefined): void {
  if (!before || !exchangedWith(before.teamId)) return;
  const marks = Object.entries(before.marks).map(([name, known]) => {
    const there = marksOf(rows(name as Collection), accountId());
    return [name, Object.fromEntries(Object.entries(known).filter(([id]) => Object.hasOwn(there, id)))];
  });
  const at = new Date().toISOString();
  AppDB.put(EXCHANGED, { teamId: before.teamId, marks: Object.fromEntries(marks) }, { refused: "" });
  // the next pull brings all that the workshop has
  const pulled = { lastPull: new Date(0).toISOString(), at };
  AppDB.put(TIMES, { ...AppDB.get(TIMES, {}), [before.teamId]: pulled }, { refused: "" });
}

/** Sends what was changed since the last exchange; false when something could not be sent. */
export async function sendToWorkshop(): Promise<boolean> {
  const teamId = getActiveId();
  const marks = exchangedWith(teamId);
  if (!teamId || !marks) return true;
  const send = (collection: Collection, change: Change) => sendRecord(teamId, collection, change);
  return sendChanges(teamId, { send }, marks).then(
    () => true,
    () => false,
  );
}
