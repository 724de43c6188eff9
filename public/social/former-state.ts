import { COLLECTIONS } from "../common/team-collections.ts";
import { AppDB } from "../core/db.ts";
import { exchangedOf, withExchanged } from "../core/online/exchanged.ts";
import { keepsDays } from "../core/only-here.ts";
import { GUEST, type Guest, guest, SHUT_OUT } from "../core/social/guest.ts";
import { accountId } from "../core/social/session.ts";
import { ACTIVE, EXCHANGED, TIMES } from "../core/social/team-state.ts";
import { WORKER_KEYS } from "../core/trash/entries.ts";
import { replaceStore, storedKeys, storedText } from "../core/whole-store.ts";
import { SELF_WORKER_ID } from "../core/workers/self.ts";
import { hasRecords } from "../core/workers/store.ts";
import { PelmaroMedia } from "../media/media-store.ts";

/** Books that are put aside on the phone while others are in use there: a member's own, or a workshop's. */

export interface FormerState {
  mediaId: string;
  at: string;
  /** The account whose records they are. */
  user?: string;
  /** A member's own books, all of which his backup slot keeps: signing in brings them back by itself. */
  inSlot?: true;
  /** What a member did in a workshop and it never got. */
  ofWorkshop?: true;
}

declare module "../core/stored-keys.ts" {
  interface StoredLists {
    pelmaro_team_former: FormerState;
  }
}

const FORMER = "pelmaro_team_former";
const SHARED: readonly string[] = [...COLLECTIONS, "ledgerVersion"];
/** What says together whose books these are and what has been exchanged of them. */
const BOOKS: readonly string[] = [...SHARED, "customerBonuses", "pelmaro_unsettled", EXCHANGED, TIMES, GUEST];
/** In a copy: what the backup slot had of these records. It goes among the other users', not under a key of its own. */
const IN_SLOT = "exchangedWithSlot";

type Texts = Record<string, string | null>;

const isOfWorker = (key: string): boolean =>
  Object.values(WORKER_KEYS).some((prefix) => key.startsWith(prefix));

const isOwn = ({ user }: FormerState): boolean => !user || user === accountId();

/** Those that the signed-in user may put back. The list outlives his signing out: nothing else leads to these records. */
export const formerStates = (): FormerState[] =>
  guest() ? [] : AppDB.list(FORMER).filter((one) => isOwn(one) && !one.inSlot);

/** The key-value store has no room for everything twice: the copy lies in the media database. */
async function copyOf(kind: Pick<FormerState, "inSlot" | "ofWorkshop">): Promise<FormerState> {
  const keys = [...BOOKS, ...storedKeys().filter(isOfWorker)];
  const texts: Texts = Object.fromEntries(keys.map((key) => [key, storedText(key)]));
  if (!guest()) texts[IN_SLOT] = JSON.stringify(exchangedOf(accountId(), COLLECTIONS));
  const body = new Blob([JSON.stringify(texts)], { type: "application/json" });
  const { id } = await PelmaroMedia.put(body, { kind: "file", name: "before-workshop.json" });
  return { mediaId: id, at: new Date().toISOString(), user: accountId(), ...kind };
}

/** Whether the phone has records that a workshop's would take the place of. */
export const hasOwnBooks = (): boolean =>
  !guest() &&
  (COLLECTIONS.some((key) => key !== "workers" && AppDB.list(key).length > 0) ||
    AppDB.list("workers").some(({ id }) => id !== SELF_WORKER_ID || hasRecords(id)));

/** Puts the user's own books aside before a workshop's take their place. */
export async function keepOwn(): Promise<Guest> {
  const hasOthers =
    AppDB.list("customerBonuses").length ||
    (!keepsDays() && AppDB.list("workers").some(({ id }) => hasRecords(id)));
  const kept = await copyOf(hasOthers ? {} : { inSlot: true });
  const old = AppDB.list(FORMER);
  const isNeeded = (one: FormerState) => !isOwn(one) || !one.inSlot;
  if (!AppDB.put(FORMER, [kept, ...old.filter(isNeeded)], { refused: "" })) {
    await PelmaroMedia.remove(kept.mediaId);
    throw new Error("حافظه دستگاه پر است؛ نسخهٔ قبلی داده نگه داشته نشد");
  }
  for (const one of old) if (!isNeeded(one)) await PelmaroMedia.remove(one.mediaId);
  return { user: accountId(), copy: kept.mediaId };
}

/**
 * Gives a member his own books back. `isSent` tells whether the workshop has all that he did there; else that stays on
 * the phone beside them. `askSlot` runs where the phone has no copy of his own, and fails when the slot can't be reached.
 */
export async function bringOwnBack(isSent: boolean, askSlot: () => Promise<unknown>): Promise<void> {
  const { copy } = guest()!;
  const found = await PelmaroMedia.get(copy);
  if (!found) await askSlot();
  const own: Texts = found
    ? JSON.parse(await found.blob.text())
    : { [GUEST]: null, [IN_SLOT]: JSON.stringify(exchangedOf(accountId(), COLLECTIONS)) };
  await exchangeBooks(own, copy, isSent ? null : await copyOf({ ofWorkshop: true }));
}

/** Puts former books in the place of the user's own, which are kept in theirs. */
export async function bringBack({ mediaId }: FormerState): Promise<void> {
  const found = await PelmaroMedia.get(mediaId);
  if (!found) throw new Error("نسخهٔ قبلی داده پیدا نشد");
  const texts: Texts = JSON.parse(await found.blob.text());
  const kept = await copyOf({});
  if (texts[GUEST]) texts[GUEST] = JSON.stringify({ user: accountId(), copy: kept.mediaId } satisfies Guest);
  await exchangeBooks(texts, mediaId, kept);
}

/** All or nothing: throws, with everything as it was, when the phone has no room. */
async function exchangeBooks(books: Texts, from: string, kept: FormerState | null): Promise<void> {
  const { [IN_SLOT]: inSlot, ...stored } = books;
  const texts = new Map(Object.entries(stored).filter((entry): entry is [string, string] => !!entry[1]));
  const others = AppDB.list(FORMER).filter((one) => one.mediaId !== from);
  texts.set(FORMER, JSON.stringify(kept ? [kept, ...others] : others));
  if (inSlot) texts.set("pelmaro_online_exchange", withExchanged(accountId(), JSON.parse(inSlot)));
  const { teamId } = JSON.parse(texts.get(EXCHANGED) ?? "{}");
  if (teamId) texts.set(ACTIVE, teamId);
  // copies of earlier versions say nothing of an exchange, and the first ones nothing of what workers worked
  const isOlder = !(GUEST in stored);
  const hasDays = !isOlder || Object.keys(stored).some((key) => !SHARED.includes(key));
  const goes = (key: string) =>
    [...SHARED, EXCHANGED, GUEST, ACTIVE, SHUT_OUT].includes(key) ||
    (!isOlder && BOOKS.includes(key)) ||
    (hasDays && isOfWorker(key));
  try {
    replaceStore(texts, (key) => !goes(key));
  } catch (error) {
    if (kept) await PelmaroMedia.remove(kept.mediaId);
    throw error;
  }
  await PelmaroMedia.remove(from);
}
