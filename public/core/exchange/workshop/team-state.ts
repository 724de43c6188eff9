import { fingerprint } from "../../../common/fingerprint.ts";
import { isObject } from "../../../common/json.ts";
import { own } from "../../../common/own.ts";
import { COLLECTIONS, type Collection } from "../../../common/team-collections.ts";
import { getText } from "../../../common/texts.ts";
import { AppDB } from "../../store/db.ts";
import { storedText } from "../../store/whole-store.ts";
import { timesLost } from "../lost.ts";
import { type Exchanged, isMarked } from "../marks.ts";
import { presentRows } from "./team-records.ts";

/** What the phone last exchanged with the workshop that its user works in. */

/** The marks of a collection's records by their ids: a deletion is told by the id. */
export type RecordMarks = Record<string, string>;

export interface TeamState {
  teamId: string;
  marks: Partial<Record<Collection, RecordMarks>>;
  /** Whether the server also holds what each worker worked and was paid. */
  withRecords?: boolean;
  /** How often each collection could not be read until then. */
  lost?: Partial<Record<Collection, number>>;
}

declare module "../../store/stored-keys.ts" {
  interface BookValues {
    pelmaro_team_exchanged: TeamState;
    /** By the workshop's id. */
    pelmaro_team_sync_meta: Record<string, { lastPull: string; at: string }>;
  }
}

export const EXCHANGED = "pelmaro_team_exchanged";
export const TIMES = "pelmaro_team_sync_meta";
export const ACTIVE = "pelmaro_active_team";

export const getActiveId = (): string => getText(ACTIVE);

export function exchangedWith(teamId: string): TeamState | null {
  const state = AppDB.get(EXCHANGED);
  return state?.teamId === teamId && isObject(state.marks) ? state : null;
}

/** False until the user has uploaded to a workshop or pulled it himself: until then nothing happens by the clock. */
export const hasExchanged = (teamId: string): boolean => exchangedWith(teamId) !== null;

/** The workshop has none of what the phone has. */
export const ALL_EMPTY = Object.fromEntries(COLLECTIONS.map((name) => [name, {}])) as TeamState["marks"];

/** Null before the first exchange: a collection that was empty then is known to have been empty. */
export const lastOf = (marks: RecordMarks | undefined): Exchanged | null =>
  marks ? { get: (id) => own(marks, id), size: Object.keys(marks).length } : null;

export const lostNow = (): TeamState["lost"] =>
  Object.fromEntries(COLLECTIONS.map((key) => [key, timesLost(key)]).filter(([, times]) => times));

export const lastPull = (teamId: string): string => AppDB.get(TIMES, {})[teamId]?.lastPull ?? "";

export function noteTime(teamId: string, lastPull: string): boolean {
  const at = new Date().toISOString();
  return AppDB.put(TIMES, { ...AppDB.get(TIMES, {}), [teamId]: { lastPull, at } }, { refused: "" });
}

/**
 * An older state of the records has been put back. What it holds is wanted again, also where it was deleted since; what
 * it lacks, within a record too, came later, and nobody has deleted that.
 */
export function noteRestored(before: TeamState | null | undefined): void {
  if (!before || !exchangedWith(before.teamId)) return;
  const marks = Object.entries(before.marks).map(([name, known]) => {
    const last = lastOf(known);
    const isAsBefore = ([id, row]: [string, unknown]) => isMarked(last?.get(id), row);
    const same = [...presentRows(name as Collection, before.withRecords).rows].filter(isAsBefore);
    return [name, Object.fromEntries(same.map(([id]) => [id, known[id]]))];
  });
  AppDB.put(EXCHANGED, { ...before, marks: Object.fromEntries(marks) }, { refused: "" });
  // the next pull brings all that the workshop has
  noteTime(before.teamId, new Date(0).toISOString());
}

/**
 * Both phones of one user are the same side to the workshop. What they have exchanged with it travels with their books:
 * else the one would take what the other had brought there before for somebody's newer change.
 */
interface SharedState extends Pick<TeamState, "teamId" | "marks" | "withRecords"> {
  at: string;
}

export function sharedState(): SharedState | null {
  const { teamId, marks, withRecords } = AppDB.get(EXCHANGED) ?? {};
  return teamId && isObject(marks) ? { teamId, marks, withRecords, at: lastPull(teamId) } : null;
}

/** Differs after each exchange with the workshop that brought or took anything; empty without one. */
export function printOf(state: unknown): string {
  const { teamId, marks, withRecords } = isObject(state) ? state : {};
  return teamId ? fingerprint(JSON.stringify([teamId, marks, withRecords])) : "";
}

/** The same of this phone's own, worked out once for each text: it is asked for at every turn. */
export function ownPrint(): string {
  const text = storedText(EXCHANGED);
  if (text !== printed.text) printed = { text, print: printOf(sharedState()) };
  return printed.print;
}

let printed = { text: null as string | null, print: "" };

/**
 * Takes what the slot says, which may be that there is no workshop. `isUnchanged` tells that this phone has exchanged
 * nothing since; otherwise the later one holds. False where the store has no room.
 */
export function takeSharedState(given: unknown, isUnchanged: boolean): boolean {
  const own = sharedState();
  if (!printOf(given)) {
    if (own && isUnchanged) AppDB.remove(EXCHANGED);
    return true;
  }
  const { teamId, marks, withRecords, at } = given as SharedState;
  if (!isObject(marks) || (own && !isUnchanged && own.at > String(at))) return true;
  // how often this phone has lost records is its own affair
  return AppDB.put(EXCHANGED, { teamId, marks, withRecords, lost: lostNow() }, { refused: "" });
}
