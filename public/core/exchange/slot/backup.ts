import type { BackupKey } from "../../../common/backup-keys.ts";
import { messageOf } from "../../../common/errors.ts";
import { idText } from "../../../common/ids.ts";
import type { Json } from "../../../common/json.ts";
import { isAdmin } from "../../../common/role.ts";
import { COLLECTIONS, TEAM_EXCHANGED } from "../../../common/team-collections.ts";
import { setText } from "../../../common/texts.ts";
import { ACCOUNT_KEYS, LEDGER_VERSION } from "../../ledger/keys.ts";
import { ledgerVersion, migrateIfNeeded } from "../../ledger/migration.ts";
import { accountId, getSession } from "../../social/session.ts";
import { AppDB } from "../../store/db.ts";
import { storedText } from "../../store/whole-store.ts";
import { gatherOldPayments } from "../../workers/payments.ts";
import { exchangedIn, isNeverDeleted, marksOf, marksText, readMarks } from "../marks.ts";
import type { Rows } from "../rows.ts";
import { isUnsettled, settleExchange } from "../settle.ts";
import { GUEST, isPutAside } from "../workshop/guest.ts";
import { EXCHANGED, ownPrint, printOf, sharedState, TIMES } from "../workshop/team-state.ts";
import { claimPhone } from "./claim.ts";
import {
  changedRows,
  collectionsOf,
  type Exchange,
  exchangedKeys,
  exchangeOf,
  type Key,
  NONE_YET,
  present,
  STATE,
  saveExchange,
} from "./exchanged.ts";
import { INCOMPLETE, noteWaiting } from "./incomplete.ts";
import { lostSince, noteJoined, type PhoneBefore, RESTORED, restoredMarks } from "./older-file.ts";
import { takeBackup } from "./take-backup.ts";

/** The exchange of the phone's records with the user's backup slot. */

export interface BackupServer {
  /** The slot, without its collections when it is as it was at the time `since`; the same for the official list. */
  pull(known: { since: string; officialSince: string }): Promise<Json>;
  /** Fails with "SLOT_CHANGED" when the slot is not as it was at the time `since`. */
  push(body: { since: string | null; collections: Json }): Promise<Json>;
}

const MOST_ROUNDS = 3;

function signedInUser(): string {
  const user = accountId();
  // another open page may have written it
  for (const key of ["pelmaro_online_exchange", GUEST, EXCHANGED, TIMES]) AppDB.invalidate(key);
  // what is whose must be noted before anything is sent
  if (!claimPhone(user)) throw new Error("NO_ROOM");
  return user;
}

/** Brings what changed in the slot onto the phone. */
export async function pullBackup(server: BackupServer, { replacesList = false } = {}): Promise<Json> {
  const user = signedInUser();
  const known = exchangeOf(user);
  const since = known && isWhole(known) ? (known.at ?? "") : "";
  const list = known?.keys.categories;
  const hasList = list && present("categories").text && !(list.missed && (replacesList || mayPublish()));
  const officialSince = hasList ? (known.officialAt ?? "") : "";
  const answer = await server.pull({ since, officialSince });
  await bringLedgerUpToDate();
  AppDB.invalidate(STATE);
  // while the request was on its way somebody else may have signed in, or a restore has put back an earlier state
  if (accountId() !== user || (since && exchangeOf(user)?.at !== since)) return answer;
  const isNewPhone = !known && !ACCOUNT_KEYS.some((key) => AppDB.list(key).length);
  const isNew = takeBackup(
    user,
    answer,
    since,
    mayPublish() ? "joins" : !isAdmin() || replacesList ? "replaces" : "asks",
  );
  if (isNewPhone && ACCOUNT_KEYS.some((key) => AppDB.list(key).length)) setText(INCOMPLETE, "1");
  settleExchange();
  noteWaiting(waitsForRoom());
  if (isNew) globalThis.dispatchEvent?.(new Event("pelmaro-data-changed"));
  return answer;
}

/** Whether the phone still has all that the last exchange brought. */
const isWhole = (exchange: Exchange): boolean =>
  !hasLostAny(exchange) &&
  !missedKeys(exchange).length &&
  (exchange.team !== undefined || isPutAside(TEAM_EXCHANGED));

const hasLostAny = (exchange: Exchange): boolean => lostSince(exchange).length > 0;

/** Records of a restored file are to meet the slot's first. */
const waitsForSlot = (exchange: Exchange): boolean =>
  Object.keys(restoredMarks()).length > 0 && !missedKeys(exchange).length;

/**
 * Joins a file that has just been restored with what the phone held; what the slot has got stays as it was. `ofFile` is
 * what the file's phone had exchanged. False when the store has no room for both.
 */
export function joinFile({ user, exchange, answer, lost }: PhoneBefore, ofFile = NONE_YET): boolean {
  // both have gone on from the earlier of the two
  const common = (ofFile.at ?? "") > (exchange.at ?? "") ? exchange : ofFile;
  const isLost = (key: string) => lost.includes(key as Key);
  const marks = Object.entries(restoredMarks()).filter(([key]) => isLost(key));
  noteJoined(isLost);
  const kept = Object.entries(common.keys).filter(([key]) => !isLost(key));
  if (!saveExchange(user, { ...common, keys: Object.fromEntries(kept) })) return false;
  takeBackup(user, answer, "", isAdmin() ? "joins" : "replaces");
  const now = exchangeOf(user)!;
  if (now.at !== answer.at || missedKeys(now).length) return false;
  // what stands in the place of lost records has still to meet the slot's
  if (marks.length) AppDB.put(RESTORED, Object.fromEntries(marks), { refused: "" });
  else AppDB.remove(RESTORED);
  const keys = Object.entries(exchange.keys).map(([key, known]) => {
    const apart = isPutAside(key) ? "" : (now.keys[key as Key]?.apart ?? "");
    return [key, { ...known, apart: known.apart + apart }];
  });
  return saveExchange(user, { ...exchange, keys: Object.fromEntries(keys) });
}

/** Records of the time before the ledger enter it before another ledger joins it. */
async function bringLedgerUpToDate(): Promise<void> {
  gatherOldPayments();
  if (ledgerVersion() >= LEDGER_VERSION || !AppDB.list("customers").length) return;
  if (!migrateIfNeeded()) throw new Error("NO_ROOM");
}

/** Sends what was changed on this phone; answers the server's last answer, or null when there was nothing to send. */
export async function pushBackup(server: BackupServer): Promise<Json | null> {
  let answer: Json | null = null;
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const user = signedInUser();
    const known = exchangeOf(user);
    if (!known?.keys.categories || hasLostAny(known) || waitsForSlot(known)) await pullBackup(server);
    const exchange = exchangeOf(user);
    // without room for the marks nothing can be told to be unsent
    if (!exchange) {
      noteWaiting(true);
      throw new Error("NO_ROOM");
    }
    const noted = storedText(STATE);
    const changes = unsent(exchange);
    const team = unsentTeam(exchange);
    if (!changes.size && !team) return answer;
    const collections = { ...collectionsOf(changes), ...(team && { [TEAM_EXCHANGED]: team }) };
    try {
      answer = await server.push({ since: exchange.at, collections });
    } catch (error) {
      if (messageOf(error) !== "SLOT_CHANGED") throw error;
      await pullBackup(server);
      continue;
    }
    // a restore, or another open page, has noted what holds now
    if (accountId() !== user || storedText(STATE) !== noted) return answer;
    noteSent(user, { ...exchange, ...(team && { team: printOf(team) }) }, changes, answer);
    // whether the official list was taken shows in the next pull
    if (!changes.has("categories")) return answer;
    offered = changes.get("categories")!.print;
    await pullBackup(server);
  }
  return answer;
}

/**
 * What the workshop has of the books; null where the slot says the same. It goes out with all of them or not at all: a
 * phone that took it without them would count the missing ones as deleted.
 */
function unsentTeam({ team, keys }: Exchange): object | null {
  const isPart = COLLECTIONS.some((key) => keys[key]?.missed || keys[key]?.apart);
  if (team === undefined || isPart || isPutAside(TEAM_EXCHANGED) || ownPrint() === team) return null;
  return sharedState() ?? {};
}

/** Whether the phone holds anything that the signed-in user's slot does not. */
export function hasUnsent(): boolean {
  const exchange = exchangeOf(signedInUser());
  return (
    !exchange ||
    isUnsettled() ||
    unsent(exchange).size > 0 ||
    missedKeys(exchange).some((key) => isChanged(exchange, key))
  );
}

/**
 * Whether the phone has no room for what another one sent, or for the accounts with it: until it has taken that in it
 * sends nothing over it either.
 */
export function waitsForRoom(): boolean {
  const exchange = exchangeOf(signedInUser());
  return !exchange || isUnsettled() || missedKeys(exchange).length > 0;
}

const missedKeys = ({ keys }: Exchange): BackupKey[] => exchangedKeys().filter((key) => keys[key]?.missed);

const isChanged = ({ keys }: Exchange, key: Key): boolean => {
  const { print } = present(key);
  return print !== "" && print !== keys[key]?.same;
};

interface Change {
  rows: Rows;
  print: string;
}

/** The official list that this page has sent last: a server that did not take it would not take it again. */
let offered = "";

function unsent({ keys }: Exchange): Map<Key, Change> {
  const changes = new Map<Key, Change>();
  for (const key of mayPublish() ? ([...exchangedKeys(), "categories"] as const) : exchangedKeys()) {
    const known = keys[key];
    const { print } = present(key);
    // what the phone has not received yet is not written over
    if (!print || !known || known.missed || print === known.same) continue;
    if (key === "categories" && print === offered) continue;
    const rows = changedRows(key, keys);
    if (rows) changes.set(key, { rows, print });
  }
  return changes;
}

/** The server goes by the account's role: one that it has named as a user's need not ask. */
function mayPublish(): boolean {
  const role = idText(getSession()?.user?.role);
  return isAdmin() && (!role || role === "admin" || role === "manager");
}

function noteSent(user: string, before: Exchange, changes: Map<Key, Change>, { at }: Json): void {
  const keys = { ...before.keys };
  for (const [key, { rows, print }] of changes) {
    if (key !== "categories") {
      const last = exchangedIn(readMarks(keys[key]!.rows));
      const marks = marksOf(key, rows, last);
      // the slot goes on holding messages that the phone has given up
      const held = isNeverDeleted(key) ? readMarks(keys[key]!.rows) : [];
      keys[key] = { ...keys[key]!, rows: marksText(new Map([...held, ...marks])), same: print };
    }
  }
  saveExchange(user, { ...before, keys, at: typeof at === "string" ? at : null });
}
