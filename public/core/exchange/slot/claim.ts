import { BACKUP_KEYS } from "../../../common/backup-keys.ts";
import { isJson } from "../../../common/json.ts";
import { own } from "../../../common/own.ts";
import type { Worker } from "../../../common/records.ts";
import { COLLECTIONS } from "../../../common/team-collections.ts";
import { setText, takeText } from "../../../common/texts.ts";
import { accountId } from "../../social/session.ts";
import { AppDB } from "../../store/db.ts";
import { isOfBooks } from "../../store/stored-keys.ts";
import { storedKeys, storedText } from "../../store/whole-store.ts";
import { ALL_WORKER_KEYS } from "../../trash/entries.ts";
import { SELF_WORKER_ID } from "../../workers/self.ts";
import { contentMark, type Marks, marksText, readMarks, rowMark } from "../marks.ts";
import { GUEST } from "../workshop/guest.ts";
import { ACTIVE, EXCHANGED, TIMES } from "../workshop/team-state.ts";
import {
  ALWAYS,
  booksAside,
  changedRows,
  type Exchange,
  type ExchangedKey,
  formOf,
  type Key,
  presentRows,
  STATE,
  saveExchange,
  stored,
} from "./exchanged.ts";

/** One phone, used by several people: what is whose. */

const BOOKS: readonly Key[] = COLLECTIONS;
const QUIET = { refused: "" };

type Known = NonNullable<Exchange["former"]>;

/** What a user has exchanged of the books that are on the phone now; undefined where he has never seen them there. */
const inTheseBooks = (exchange: Exchange): Known | undefined =>
  [exchange, exchange.former].find((one) => one && one.aside === booksAside());

/**
 * Whoever signs in after another user finds that one's records on the phone. They stay there, and are his: the new
 * user's slot never gets them. False when the store has no room to note it.
 */
export function claimPhone(user: string): boolean {
  const { user: last, users, ofFile } = stored();
  if (last === user || !Object.keys(users).length) return true;
  // one user's own books, restored on a phone that nobody has signed in on: he may have another number now
  if (ofFile && Object.keys(users).length === 1 && !AppDB.get(GUEST)) return forgetExchanges();
  const before = own(users, user);
  const here = before && inTheseBooks(before);
  const keys: Exchange["keys"] = { ...before?.keys };
  const names = new Map([
    [SELF_WORKER_ID, whileAway(last)],
    [whileAway(user), SELF_WORKER_ID],
  ]);
  for (const key of BACKUP_KEYS) {
    if (formOf(key) === "record") continue;
    const isOfBooks = BOOKS.includes(key);
    const his = isOfBooks ? here : before;
    const since = Object.entries(users).flatMap(([id, exchange]) => {
      const theirs = isOfBooks ? inTheseBooks(exchange) : exchange;
      const isLater = id === last || (theirs?.turn ?? 0) > (his?.turn ?? 0);
      return theirs && id !== user && isLater ? [readMarks(theirs.keys[key]?.apart ?? "")] : [];
    });
    const apart = othersIn(key, his?.keys[key], his && since, names);
    const known = { rows: "", ...(his ?? before)?.keys[key], same: "", apart: marksText(apart) };
    // what another has taken over since he has not deleted: his slot gives it back
    const marks = readMarks(known.rows);
    const left = new Map([...marks].filter(([id]) => !apart.has(id)));
    keys[key] = left.size < marks.size ? { ...known, rows: marksText(left), missed: true } : known;
    // of books that he has not seen he has deleted nothing; and while others were here, his slot may have changed
    if (isOfBooks && before && his !== before)
      Object.assign(keys[key], { missed: true, ...(!his && { rows: "" }) });
    // his own are in his slot, and come in the place of the other's
    if (before?.keys[key] && formOf(key) === "single" && apart.size) keys[key].lost = -1;
  }
  const shared = here?.shared;
  const lasts = own(users, last);
  const left = lasts && { ...lasts, shared: AppDB.get(EXCHANGED) ?? undefined, waits: hasNews(lasts) };
  const isClaimed = AppDB.atomically(() => {
    // a workshop is its own user's, and so is what the phone has exchanged with it
    if (left) saveExchange(last, left);
    rename(names);
    AppDB.remove(TIMES);
    if (shared) AppDB.put(EXCHANGED, shared, QUIET);
    else AppDB.remove(EXCHANGED);
    return saveExchange(user, {
      ...{ at: null, officialAt: null, ...before },
      keys,
      team: here?.team,
      // without the phone's own the slot's is taken anew
      ...(!shared && { team: "", ...(before?.team && { at: null }) }),
      turn: 1 + Math.max(...Object.values(users).map(({ turn = 0 }) => turn)),
      ...{ shared: undefined, waits: undefined },
      ...(before && here !== before && { former: booksOf(before) }),
    });
  }, "");
  if (!isClaimed) return false;
  if (shared) setText(ACTIVE, shared.teamId);
  else takeText(ACTIVE);
  return true;
}

/** The phone's records are then whoever's who signs in. */
const forgetExchanges = (): boolean =>
  AppDB.atomically(() => {
    for (const key of [STATE, EXCHANGED, TIMES, ACTIVE]) AppDB.remove(key);
    return true;
  }, "");

/** The marks of the phone's rows that are not the user's; without `since`, what those after him found, none is. */
function othersIn(
  key: Key,
  known: ExchangedKey | undefined,
  since: readonly Marks[] | undefined,
  names: ReadonlyMap<string, string>,
): Marks {
  // settings are a user's own from his first change on
  const isSingle = formOf(key) === "single";
  const foreign = readMarks(known?.apart ?? "");
  const apart = new Map<string, string>();
  for (const [id, row] of presentRows(key) ?? []) {
    const [name, content] = [rowMark(names.get(id) ?? id), contentMark(row)];
    // the others know him under the other name
    const found = id === SELF_WORKER_ID ? name : rowMark(id);
    const isBack = since?.every((apart) => (isSingle ? apart.get(found) === content : apart.has(found)));
    if (!isBack || foreign.has(name)) apart.set(name, isSingle ? content : ALWAYS);
  }
  return apart;
}

/** On every phone "wk_self" is whoever is signed in: while another is, the user as a worker has this id. */
const whileAway = (user: string): string => `${SELF_WORKER_ID}_of_${user}`;

function rename(names: ReadonlyMap<string, string>): void {
  const renamed = (text: string) =>
    text.replace(/"(wk_self[^"]*)"/g, (whole, name) => (names.has(name) ? `"${names.get(name)}"` : whole));
  const changed = storedKeys().flatMap((key) => {
    const prefix = ALL_WORKER_KEYS.find((one) => key.startsWith(one)) ?? "";
    const id = key.slice(prefix.length);
    const to = prefix + ((prefix && names.get(id)) || id);
    const before = isOfBooks(key) ? storedText(key) : null;
    const text = renamed(before ?? "");
    // a text that can't be read stays for whoever reads it
    return before !== null && (to !== key || text !== before) && isJson(text) ? [{ key, to, text }] : [];
  });
  for (const { key } of changed) AppDB.remove(key);
  for (const { to, text } of changed) AppDB.putAny(to, JSON.parse(text), QUIET);
  const workers = AppDB.list("workers");
  const isSelf = ({ id }: Worker) => id === SELF_WORKER_ID;
  const isRight = (one: Worker) => !!one.isSelf === isSelf(one);
  const righted = workers.map((one) => (isRight(one) ? one : { ...one, isSelf: isSelf(one) }));
  if (!workers.every(isRight)) AppDB.put("workers", righted, QUIET);
}

function booksOf({ aside, keys, team, turn, shared }: Exchange): Known {
  const ofBooks = Object.entries(keys).filter(([key]) => BOOKS.includes(key as Key));
  return { aside, keys: Object.fromEntries(ofBooks), team, turn, shared };
}

const hasNews = ({ keys }: Exchange): boolean => COLLECTIONS.some((key) => !!changedRows(key, keys));

/** Whether the phone has changes of somebody who was signed in before: only he can send them. */
export const hasOthersUnsent = (): boolean =>
  Object.entries(stored().users).some(([user, { waits }]) => waits && user !== accountId());
