import { idText } from "../common/ids.ts";
import { isObject, type Json } from "../common/json.ts";
import { COLLECTIONS, type Collection } from "../common/team-collections.ts";
import { AppDB } from "../core/db.ts";
import { ACCOUNT_KEYS, type AccountKey, LEDGER_VERSION } from "../core/ledger/keys.ts";
import type { Conflicts } from "../core/online/conflicts.ts";
import { settleConflicts } from "../core/online/settle.ts";
import { accountId } from "../core/social/session.ts";
import { afterPull, changedBy, fromTeam, marksOf } from "../core/social/team-records.ts";
import {
  EXCHANGED,
  type Exchanged,
  exchangedWith,
  rows,
  sendChanges,
  type TeamReceiver,
  TIMES,
} from "../core/social/team-send.ts";
import { replaceStore, storedText } from "../core/whole-store.ts";
import { SELF_WORKER_ID } from "../core/workers/self.ts";
import { hasRecords } from "../core/workers/store.ts";
import { PelmaroMedia } from "../media/media-store.ts";

/**
 * The exchange of records between the phone and a workshop. A pull first sends what changed on the phone, then puts
 * the workshop's collections in the place of its own: nothing that only this phone holds goes.
 */

export interface PullAnswer {
  collections?: unknown;
  serverTime?: unknown;
}

/** The ways to the server; `since` is empty for all that the workshop has. */
export interface TeamServer extends TeamReceiver {
  pull(since: string): Promise<PullAnswer>;
}

/** The phone's records as they were before a workshop's took their place. */
export interface FormerState {
  mediaId: string;
  at: string;
  /** The account whose records they are. */
  user?: string;
}

declare module "../core/stored-keys.ts" {
  interface StoredLists {
    pelmaro_team_former: FormerState;
  }
}

const FORMER = "pelmaro_team_former";
/** What belongs together when a state is kept or brought back. */
const STATE_KEYS = [...COLLECTIONS, "ledgerVersion"] as const;
const MOST_ROUNDS = 3;
type Documents = Record<AccountKey, Json[]>;

const present = () => Object.fromEntries(ACCOUNT_KEYS.map((key) => [key, rows(key)])) as Documents;

/** The records as texts, to tell whether they changed while a request was on its way. */
const presentState = (): (string | null)[] => STATE_KEYS.map(storedText);

const sameState = (before: (string | null)[]): boolean =>
  presentState().every((text, i) => text === before[i]);

/** Brings phone and workshop to the same records. */
export async function pull(teamId: string, server: TeamServer): Promise<PullAnswer> {
  let kept = false;
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const before = presentState();
    // another open page may have written them
    AppDB.invalidate();
    const marks = exchangedWith(teamId);
    if (marks) await sendChanges(teamId, server, marks);
    const answer = await server.pull(marks && isWhole(marks) ? lastPull(teamId) : "");
    const incoming = collectionsIn(answer);
    // whoever left the workshop and comes back has records of his own again
    if (incoming.size && (!marks || !lastPull(teamId)) && !kept) {
      await keepState(before);
      kept = true;
    }
    // what was changed meanwhile goes out first
    if (!sameState(before)) continue;
    const own = present();
    if (!takeOver(teamId, incoming, answer)) throw new Error("حافظه دستگاه پر است؛ دادهٔ کارگاه ذخیره نشد");
    // what a first pull brings was settled where it comes from
    if (marks && incoming.size) settleConflicts(conflictsIn(own));
    return answer;
  }
  throw new Error("داده هنگام همگامسازی عوض شد. دوباره بزن.");
}

/** Two phones may have written to one account: whose, and which receipts, now that the others' records are here. */
function conflictsIn(before: Documents): Conflicts {
  const after = present();
  const [customers, ...documents] = ACCOUNT_KEYS.map((key) => changedBy(before[key], after[key]));
  const changed = documents.flat();
  // a row of the ledger that never had a receipt stands for itself; that of a deleted one was void
  const known = new Set([
    ...[...before.payments, ...after.payments].map(({ id }) => idText(id)),
    ...before.ledger.flatMap(({ voided, paymentId }) => (voided ? idText(paymentId) : [])),
  ]);
  const receipts = changed.flatMap(({ id, paymentId }) => [idText(id), idText(paymentId)]);
  return {
    customers: [...customers!.map(({ id }) => id), ...changed.map(({ customerId }) => customerId)].map(
      idText,
    ),
    payments: receipts.filter((id) => id && known.has(id)),
  };
}

/** Whether the phone still has every collection that it took over. */
const isWhole = (marks: Exchanged["marks"]) => Object.keys(marks).every((key) => storedText(key) !== null);

const times = () => AppDB.get(TIMES, {});
const lastPull = (teamId: string): string => times()[teamId]?.lastPull ?? "";

function collectionsIn({ collections }: PullAnswer): Map<Collection, Json[]> {
  const given = isObject(collections) ? collections : {};
  return new Map(
    COLLECTIONS.flatMap((collection) => {
      const list = given[collection];
      return Array.isArray(list)
        ? [[collection, list.filter(isObject).map((record) => fromTeam(record, accountId()))]]
        : [];
    }),
  );
}

/** Stores all that came, or nothing; only then does the time of the last pull move on. */
function takeOver(teamId: string, incoming: Map<Collection, Json[]>, { serverTime }: PullAnswer): boolean {
  const at = new Date().toISOString();
  const marks = exchangedWith(teamId);
  const nameless = marks !== null;
  const own = new Map(COLLECTIONS.map((collection) => [collection, rows(collection)]));
  return AppDB.atomically(() => {
    const known = { ...marks };
    for (const [collection, records] of incoming) {
      const list = afterPull(collection, records, own.get(collection)!, { worker: hasRecords, nameless });
      if (!AppDB.put(collection, list, { refused: "", keepPictures: true })) return false;
      // read back as every later page will read it
      AppDB.invalidate(collection);
      known[collection] = marksOf(rows(collection).filter(isShared(records)), accountId());
    }
    // a ledger without its version would be built a second time
    if (incoming.has("ledger") && !AppDB.put("ledgerVersion", LEDGER_VERSION, { refused: "" })) return false;
    const pulled = { lastPull: typeof serverTime === "string" && serverTime ? serverTime : at, at };
    return (
      AppDB.put(EXCHANGED, { teamId, marks: known }, { refused: "" }) &&
      AppDB.put(TIMES, { ...times(), [teamId]: pulled }, { refused: "" })
    );
  });
}

/** The user's own worker stays unknown to the workshop until he is sent to it. */
const isShared =
  (incoming: readonly Json[]) =>
  (record: Json): boolean =>
    record.id !== SELF_WORKER_ID || incoming.some(({ id }) => id === SELF_WORKER_ID);

/** Those of the signed-in user. The list outlives his signing out: nothing else leads to these records. */
export const formerStates = (): FormerState[] =>
  AppDB.list(FORMER).filter(({ user }) => !user || user === accountId());

/** The key-value store has no room for everything twice: the copy lies in the media database. */
async function keepState(texts: (string | null)[]): Promise<void> {
  if (texts.every((text) => text === null || text === "[]")) return;
  const state = Object.fromEntries(STATE_KEYS.map((key, i) => [key, texts[i]]));
  const body = new Blob([JSON.stringify(state)], { type: "application/json" });
  const { id } = await PelmaroMedia.put(body, { kind: "file", name: "before-workshop.json" });
  const kept = [{ mediaId: id, at: new Date().toISOString(), user: accountId() }, ...AppDB.list(FORMER)];
  if (!AppDB.put(FORMER, kept, { refused: "" }))
    throw new Error("حافظه دستگاه پر است؛ نسخهٔ قبلی داده نگه داشته نشد");
}

/** Puts a former state back; the present one is kept in its place. Throws, with all as it was, when it has no room. */
export async function bringBack({ mediaId }: FormerState): Promise<void> {
  const kept = await PelmaroMedia.get(mediaId);
  if (!kept) throw new Error("نسخهٔ قبلی داده پیدا نشد");
  const state: Record<string, string | null> = JSON.parse(await kept.blob.text());
  await keepState(presentState());
  const texts = STATE_KEYS.flatMap((key): [string, string][] => (state[key] ? [[key, state[key]]] : []));
  replaceStore(new Map(texts), (key) => !(STATE_KEYS as readonly string[]).includes(key));
  AppDB.remove(EXCHANGED);
  AppDB.put(
    FORMER,
    AppDB.list(FORMER).filter((one) => one.mediaId !== mediaId),
    { refused: "" },
  );
  await PelmaroMedia.remove(mediaId);
}
