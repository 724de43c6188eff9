import { isPassing, messageOf } from "../../../common/errors.ts";
import { idText } from "../../../common/ids.ts";
import { isObject, type Json } from "../../../common/json.ts";
import { COLLECTIONS, type Collection, WORKER_RECORDS } from "../../../common/team-collections.ts";
import { ACCOUNT_KEYS, isAccountKey, LEDGER_VERSION } from "../../ledger/keys.ts";
import { migrateIfNeeded } from "../../ledger/migration.ts";
import { accountId } from "../../social/session.ts";
import { AppDB } from "../../store/db.ts";
import { isGivenUp, withBodies, withStandIns } from "../../store/given-up.ts";
import { isOfBooks } from "../../store/stored-keys.ts";
import { storedKeys, storedText } from "../../store/whole-store.ts";
import { gatherOldPayments } from "../../workers/payments.ts";
import { SELF_WORKER_ID } from "../../workers/self.ts";
import { hasRecords } from "../../workers/store.ts";
import { type Conflicts, conflictsIn, type JoinedKey } from "../conflicts.ts";
import { hasLost, timesLost } from "../lost.ts";
import { isMarked, markOf } from "../marks.ts";
import { reconcile } from "../reconcile.ts";
import { holds, type Rows } from "../rows.ts";
import { noteUnsettled, settleExchange } from "../settle.ts";
import { claimPhone } from "../slot/claim.ts";
import { othersRows } from "../slot/exchanged.ts";
import { apartFrom, OTHERS, removeRecordsOfGone, storeRecords, withListsOf } from "../worker-records.ts";
import { isOfPriceList } from "./guest.ts";
import { fromMember, fromTeam, presentRows, records } from "./team-records.ts";
import {
  ALL_EMPTY,
  EXCHANGED,
  exchangedWith,
  lastOf,
  lastPull,
  lostNow,
  noteTime,
  type RecordMarks,
  type TeamState,
} from "./team-state.ts";

/**
 * The exchange of records between the phone and a workshop: what the others changed is joined with what was changed
 * here, and then the workshop gets what it lacks.
 */

export interface PullAnswer {
  collections?: unknown;
  serverTime?: unknown;
}

export interface Operation {
  type: "upsert" | "delete";
  recordId: string;
  data: Json | null;
}

/** The ways to the server. */
export interface TeamServer {
  /** What changed since an earlier answer; all that the workshop has for an empty `since`. */
  pull(since: string): Promise<PullAnswer>;
  /** Fails with "RECORD_CHANGED" when somebody has changed the record after `since`. */
  send(collection: string, operation: Operation, since: string): Promise<unknown>;
}

export const RECORD_CHANGED = "RECORD_CHANGED";
const MOST_ROUNDS = 5;
/** So many records in one exchange may each be refused. */
const MOST_REFUSALS = 100;
const CHANGED_MEANWHILE = "داده هنگام همگامسازی عوض شد. دوباره بزن.";
const NO_ROOM = "حافظه دستگاه پر است؛ دادهٔ کارگاه ذخیره نشد";

/** Brings phone and workshop to the same records; answers how many of them were sent. */
export async function exchange(teamId: string, server: TeamServer): Promise<PullAnswer & { sent: number }> {
  if (!claimPhone(accountId())) throw new Error(NO_ROOM);
  migrateIfNeeded();
  gatherOldPayments();
  let sent = 0;
  for (let round = 0; round < MOST_ROUNDS; round++) {
    // another open page may have written them
    AppDB.invalidate();
    const known = exchangedWith(teamId);
    const answer = await server.pull(known && isWhole(known) ? lastPull(teamId) : "");
    // the user has left it while the answer was on its way: the phone has other books now
    if (known && !exchangedWith(teamId)) throw new Error(CHANGED_MEANWHILE);
    try {
      takeOver(answer, exchangedWith(teamId) ?? { teamId, marks: {} });
    } catch (error) {
      // what was changed here goes out all the same, except where it would meet what did not fit
      if (known) await sendChanges(teamId, server);
      throw error;
    }
    const isSettled = settleExchange();
    const { count, isDone } = await sendChanges(teamId, server);
    sent += count;
    if (isDone && !isSettled) throw new Error(NO_ROOM);
    if (isDone) return { ...answer, sent };
  }
  throw new Error(CHANGED_MEANWHILE);
}

/**
 * The first exchange of a member: the workshop's records take the place of the phone's own, which `keep` puts aside
 * before; it answers the step that notes his entering. An unused workshop has nothing to put there, and changes nothing.
 */
export async function enterWorkshop(
  teamId: string,
  server: TeamServer,
  keep: () => Promise<() => boolean>,
): Promise<PullAnswer> {
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const answer = await server.pull("");
    if (isUnused(answer)) {
      noteTime(teamId, timeOf(answer));
      return answer;
    }
    const before = bookTexts();
    const enters = await keep();
    // what was changed meanwhile is not among what was put aside
    if (bookTexts() !== before) continue;
    const isIn = AppDB.atomically(() => {
      clearBooks();
      takeOver(answer, { teamId, marks: {} }, enters);
      return true;
    });
    if (!isIn) throw new Error(NO_ROOM);
    await sendChanges(teamId, server);
    return answer;
  }
  throw new Error(CHANGED_MEANWHILE);
}

const bookTexts = (): string =>
  storedKeys()
    .filter(isOfBooks)
    .map((key) => key + storedText(key))
    .join();

/** Nothing of a member's own books gets into the workshop's; he himself is one of its workers. */
function clearBooks(): void {
  const self = AppDB.list("workers").filter(({ id }) => id === SELF_WORKER_ID);
  const trash = AppDB.list("appTrash").filter(isOfPriceList);
  for (const key of storedKeys().filter(isOfBooks)) AppDB.remove(key);
  for (const key of COLLECTIONS) AppDB.putAny(key, key === "workers" ? self : [], OTHERS);
  AppDB.put("appTrash", trash, OTHERS);
}

const isSendable = (id: string, row: unknown): boolean => isObject(row) && idText(row.id) === id;

/** Whether the phone still has all that it exchanged. */
const isWhole = ({ marks, lost = {} }: TeamState): boolean =>
  !COLLECTIONS.some((key) => hasLost(key, lost[key], Object.keys(marks[key] ?? {}).length > 0));

function collectionsIn({ collections }: PullAnswer): Map<Collection, Rows> {
  const given = isObject(collections) ? collections : {};
  const rowsIn = (list: unknown[]): Rows =>
    new Map(list.filter(isObject).map((record) => [idText(record.id), fromMember(record)]));
  const found = COLLECTIONS.flatMap((collection) => {
    const list = given[collection];
    return Array.isArray(list) ? [[collection, rowsIn(list)] as const] : [];
  });
  const incoming = new Map(found);
  const workers = incoming.get("workers");
  const held = given[WORKER_RECORDS];
  if (workers && Array.isArray(held)) withListsOf(workers, rowsIn(held));
  return incoming;
}

/** Nobody has brought anything into the workshop yet. */
export const isUnused = (answer: PullAnswer): boolean => !collectionsIn(answer).size;

interface Join extends JoinedKey {
  key: Collection;
  /** The phone's list from now on. */
  list: Json[];
  marks: RecordMarks;
}

/**
 * Stores all that came, joined with what was changed here, or nothing; only then does the time of the last pull move on.
 * `enters` notes that a member's phone has the workshop's records from now on.
 */
function takeOver(answer: PullAnswer, state: TeamState, enters?: () => boolean): void {
  AppDB.invalidate();
  const incoming = collectionsIn(answer);
  const given = isObject(answer.collections) ? answer.collections : {};
  // a server may keep no such list: the days then stay where they are
  const holdsRecords =
    Array.isArray(given[WORKER_RECORDS]) || (!incoming.has("workers") && state.withRecords);
  const joins = [...incoming].map(([key, other]) => join(key, other, state, !!holdsRecords));
  const marks = {
    ...ALL_EMPTY,
    ...state.marks,
    ...Object.fromEntries(joins.map((one) => [one.key, one.marks])),
  };
  const ledger = joins.find(({ key }) => key === "ledger");
  // what a first exchange brings was settled where it comes from
  const isSettled = !!enters || !answer.collections;
  const isStored = AppDB.atomically(
    () =>
      (isSettled || noteUnsettled(accountConflicts(joins, state))) &&
      joins.every((one) => storeJoined(one, !!holdsRecords)) &&
      // a ledger without its version would be built a second time
      (!ledger || AppDB.put("ledgerVersion", LEDGER_VERSION, OTHERS)) &&
      AppDB.put(
        EXCHANGED,
        { teamId: state.teamId, marks, withRecords: !!holdsRecords, lost: lostNow() },
        OTHERS,
      ) &&
      noteTime(state.teamId, timeOf(answer)) &&
      (!enters || enters()),
  );
  if (!isStored) throw new Error(NO_ROOM);
}

const timeOf = ({ serverTime }: PullAnswer): string =>
  typeof serverTime === "string" && serverTime ? serverTime : new Date().toISOString();

function accountConflicts(joins: readonly Join[], { marks }: TeamState): Conflicts | null {
  if (!joins.some(({ key }) => isAccountKey(key))) return null;
  return conflictsIn(
    ACCOUNT_KEYS.map((key) => joins.find((one) => one.key === key) ?? unchanged(key, marks[key])),
  );
}

const unchanged = (key: Collection, marks: RecordMarks | undefined): JoinedKey => {
  const { rows } = presentRows(key);
  return { key, device: rows, other: rows, last: lastOf(marks) };
};

function join(key: Collection, other: Rows, { marks, lost = {} }: TeamState, holdsRecords: boolean): Join {
  const { rows, own } = presentRows(key, holdsRecords);
  const last = timesLost(key) > (lost[key] ?? 0) ? null : lastOf(marks[key]);
  const { rows: joined, kept } = reconcile({
    key,
    device: storedText(key) === null ? null : rows,
    other,
    last,
    othersFirst: true,
    keeps: key === "workers" && !holdsRecords ? hasRecords : undefined,
  });
  const known = new Map([...other, ...[...kept].map((id) => [id, joined.get(id)] as const)]);
  const list = [...joined].map(([id, row]) => {
    const same = holds(rows, id, row) && own.get(rows.get(id));
    return same || fromTeam(row as Json, accountId());
  });
  const noted = [...known].map(([id, row]) => [id, markOf(key, row, last?.get(id))]);
  return { key, list, marks: Object.fromEntries(noted), device: rows, other, last };
}

function storeJoined({ key, list }: Join, holdsRecords: boolean): boolean {
  const before = new Set(records(key));
  if (key !== "workers") return store(key, before, list);
  removeRecordsOfGone(before, list);
  const workers = holdsRecords ? storeRecords(list) : list;
  return !!workers && store(key, before, workers);
}

function store(key: Collection, before: ReadonlySet<Json>, list: Json[]): boolean {
  const isSame = before.size === list.length && list.every((one) => before.has(one));
  if (isSame && storedText(key) !== null) return true;
  const isStored = AppDB.putAny(key, list, OTHERS);
  // read back as every later page will read it
  AppDB.invalidate(key);
  return isStored;
}

/** Sends what the workshop lacks; not done while others have changed the same records just now. */
async function sendChanges(teamId: string, server: TeamServer): Promise<{ count: number; isDone: boolean }> {
  const state = exchangedWith(teamId);
  if (!state) return { count: 0, isDone: true };
  const changes = COLLECTIONS.flatMap((collection) => changesOf(collection, state));
  if (!changes.length) return { count: 0, isDone: true };
  const since = lastPull(teamId);
  const before = storedText(EXCHANGED);
  const marks = new Map(
    COLLECTIONS.map((collection) => [collection, new Map(Object.entries(state.marks[collection] ?? {}))]),
  );
  let count = 0;
  const refusals: unknown[] = [];
  try {
    const waiting = [...(await withPictures(changes, server))];
    for (let next = waiting.shift(); next; next = waiting.shift()) {
      const { collection, id, row } = next;
      try {
        if (!(await sendRow(server, collection, id, row, { since, state }))) continue;
      } catch (error) {
        if (isPassing(error) || refusals.push(error) === MOST_REFUSALS) throw error;
        // a full workshop still takes what makes it smaller
        if (refusals.length === 1) waiting.sort((a, b) => Number(!!a.row) - Number(!!b.row));
        continue;
      }
      count++;
      const last = lastOf(state.marks[collection])?.get(id);
      if (row) marks.get(collection)!.set(id, markOf(collection, row, last));
      else marks.get(collection)!.delete(id);
    }
  } finally {
    // what the server took is noted even when it refuses a later record: the next exchange goes on from there
    const noted = [...marks].filter(([name]) => state.marks[name]);
    const taken = Object.fromEntries(noted.map(([name, known]) => [name, Object.fromEntries(known)]));
    // unless a restore, or another open page, has noted meanwhile what holds now
    if (exchangedWith(teamId) && storedText(EXCHANGED) === before)
      AppDB.put(EXCHANGED, { ...state, marks: taken }, OTHERS);
  }
  if (refusals.length) throw refusals[0];
  return { count, isDone: count === changes.length };
}

/** Whether the phone holds changes that the workshop does not have. */
export function hasUnsentTo(teamId: string): boolean {
  const state = exchangedWith(teamId);
  return !!state && COLLECTIONS.some((collection) => changesOf(collection, state).length > 0);
}

/** The workshop goes on holding the pictures that this phone has given up for room. */
async function withPictures(changes: Change[], server: TeamServer): Promise<Change[]> {
  if (!changes.some(({ row }) => isGivenUp(row))) return changes;
  const held = collectionsIn(await server.pull(""));
  return changes.map((change) => {
    const { collection, id, row } = change;
    if (!isGivenUp(row)) return change;
    return { ...change, row: withBodies(withStandIns(row), held.get(collection)?.get(id), row) };
  });
}

interface Change {
  collection: Collection;
  id: string;
  /** Null for a record that goes. */
  row: Json | null;
}

function changesOf(collection: Collection, { marks, withRecords: holdsRecords }: TeamState): Change[] {
  const known = marks[collection];
  if (!known) return [];
  const last = lastOf(known);
  const { rows, own } = presentRows(collection, !!holdsRecords);
  const isOthers = othersRows(collection);
  const isOurs = (id: string, row: unknown) => last?.get(id) || !isOthers(idText(own.get(row)?.id), row);
  const changed = [...rows].filter(
    ([id, row]) => isSendable(id, row) && !isMarked(last?.get(id), row) && isOurs(id, row),
  );
  // a collection that is gone says nothing of the records that it lacks
  const gone = storedText(collection) === null ? [] : Object.keys(known).filter((id) => !rows.has(id));
  return [
    ...changed.map(([id, row]) => ({ collection, id, row: row as Json })),
    ...gone.map((id) => ({ collection, id, row: null })),
  ];
}

/** False when somebody has changed the record since it was last seen here. */
async function sendRow(
  server: TeamServer,
  collection: Collection,
  recordId: string,
  row: Json | null,
  { since, state }: { since: string; state: TeamState },
): Promise<boolean> {
  const sent = row && apartFrom(row);
  const type = row ? ("upsert" as const) : ("delete" as const);
  try {
    if (collection === "workers" && state.withRecords) {
      await server.send(WORKER_RECORDS, { type, recordId, data: sent?.lists ?? null }, since);
    }
    await server.send(
      collection,
      { type, recordId, data: sent && (collection === "workers" ? sent.worker : row) },
      since,
    );
    return true;
  } catch (error) {
    if (messageOf(error) === RECORD_CHANGED) return false;
    throw error;
  }
}
