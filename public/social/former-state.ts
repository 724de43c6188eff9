import { COLLECTIONS } from "../common/team-collections.ts";
import { keepsDays } from "../core/exchange/only-here.ts";
import { hasOthersUnsent } from "../core/exchange/slot/claim.ts";
import { exchangedOf, withExchanged } from "../core/exchange/slot/exchanged.ts";
import { GUEST, guest, isOfPriceList, SHUT_OUT } from "../core/exchange/workshop/guest.ts";
import { ACTIVE, EXCHANGED } from "../core/exchange/workshop/team-state.ts";
import { nextInvoiceNumber } from "../core/invoices/numbering.ts";
import { accountId } from "../core/social/session.ts";
import { AppDB } from "../core/store/db.ts";
import { isOfBooks } from "../core/store/stored-keys.ts";
import { replaceStore, storedKeys, storedText } from "../core/store/whole-store.ts";
import { isLive, type TrashEntry } from "../core/trash/entries.ts";
import { SELF_WORKER_ID } from "../core/workers/self.ts";
import { hasRecords } from "../core/workers/store.ts";
import { PelmaroMedia } from "../media/media-store.ts";

/** Books that are put aside on the phone while others are in use there: a member's own, or a workshop's. */

export interface FormerState {
  mediaId: string;
  at: string;
  /** The account whose records they are. */
  user: string;
  /** A member's own books, all of which his backup slot keeps: signing in brings them back by itself. */
  inSlot?: true;
  /** What a member did in a workshop and it never got. */
  ofWorkshop?: true;
  /** The workshop that it was done in. */
  teamId?: string;
}

declare module "../core/store/stored-keys.ts" {
  interface UserLists {
    pelmaro_team_former: FormerState;
  }
}

const FORMER = "pelmaro_team_former";
const TRASH = "appTrash";
/** In a copy: what the backup slot had of these records. It goes among the other users', not under a key of its own. */
const IN_SLOT = "exchangedWithSlot";
const QUIET = { refused: "" };

type Texts = Record<string, string | null>;

const isOwn = ({ user }: FormerState): boolean => user === accountId();

/** Those that the signed-in user may put back. The list outlives his signing out: nothing else leads to these records. */
export const formerStates = (): FormerState[] =>
  guest() ? [] : AppDB.list(FORMER).filter((one) => isOwn(one) && !one.inSlot);

/** The key-value store has no room for everything twice: the copy lies in the media database. */
async function copyOf(kind: Pick<FormerState, "inSlot" | "ofWorkshop" | "teamId">): Promise<FormerState> {
  const texts: Texts = Object.fromEntries(
    storedKeys()
      .filter(isOfBooks)
      .map((key) => [key, storedText(key)]),
  );
  texts[TRASH] = JSON.stringify(trashOfBooks());
  if (!guest()) texts[IN_SLOT] = JSON.stringify(exchangedOf(accountId(), COLLECTIONS));
  const body = new Blob([JSON.stringify(texts)], { type: "application/json" });
  const { id } = await PelmaroMedia.put(body, { kind: "file", name: "before-workshop.json" });
  return { mediaId: id, at: new Date().toISOString(), user: accountId(), ...kind };
}

const trashOfBooks = (): TrashEntry[] => AppDB.list(TRASH).filter((one) => !isOfPriceList(one));

/** Whether the phone has records that a workshop's would take the place of. */
export const hasOwnBooks = (): boolean =>
  !guest() &&
  (COLLECTIONS.some((key) => key !== "workers" && AppDB.list(key).length > 0) ||
    AppDB.list("workers").some(({ id }) => id !== SELF_WORKER_ID || hasRecords(id)));

/** Whether the books hold what no server has: tips, an invoice that is not saved yet, what was deleted just now. */
const hasUnsaved = (): boolean =>
  AppDB.list("customerBonuses").length > 0 ||
  AppDB.list("invoice").length > 0 ||
  (["unfinishedInvoices", "invoiceEditDrafts", "nostalgicEditDrafts"] as const).some(
    (key) => Object.keys(AppDB.get(key) ?? {}).length > 0,
  ) ||
  trashOfBooks().some(isLive);

/** Whether the user's backup slot keeps all of his own books. */
const isInSlot = (): true | undefined =>
  hasUnsaved() || (!keepsDays() && AppDB.list("workers").some(({ id }) => hasRecords(id))) ? undefined : true;

/**
 * Puts the user's own books aside before a workshop's take their place. Answers the step that notes whose books the
 * phone has from then on: until it has run he has his own there, and the copy is not offered to him.
 */
export async function keepOwn(): Promise<() => boolean> {
  const inSlot = isInSlot();
  const kept = await copyOf({ inSlot: true });
  const old = AppDB.list(FORMER);
  const isNeeded = (one: FormerState) => !isOwn(one) || !one.inSlot;
  if (!AppDB.put(FORMER, [kept, ...old.filter(isNeeded)], QUIET)) {
    await PelmaroMedia.remove(kept.mediaId);
    throw new Error("حافظه دستگاه پر است؛ نسخهٔ قبلی داده نگه داشته نشد");
  }
  for (const one of old) if (!isNeeded(one)) await PelmaroMedia.remove(one.mediaId);
  const noted = (one: FormerState) => (one.mediaId === kept.mediaId ? { ...one, inSlot } : one);
  return () =>
    AppDB.put(FORMER, AppDB.list(FORMER).map(noted), QUIET) &&
    AppDB.put("workshopNextNum", Number(nextInvoiceNumber({ autoNum: false })), QUIET) &&
    AppDB.put(GUEST, { user: accountId(), copy: kept.mediaId }, QUIET);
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
    : { [TRASH]: "[]", [IN_SLOT]: JSON.stringify(exchangedOf(accountId(), COLLECTIONS)) };
  const isWhole = isSent && !hasUnsaved() && !hasOthersUnsent();
  const teamId = AppDB.get(EXCHANGED)?.teamId;
  await exchangeBooks(own, copy, isWhole ? null : await copyOf({ ofWorkshop: true, teamId }));
}

/** What the user left in a workshop that never got it: it comes back with the workshop's books. */
export async function leftIn(teamId: string): Promise<FormerState | null> {
  const left = formerStates().find((one) => one.ofWorkshop && one.teamId === teamId);
  return left && (await PelmaroMedia.get(left.mediaId)) ? left : null;
}

/** Puts former books in the place of the user's own, which are kept in theirs. */
export async function bringBack({ mediaId }: FormerState): Promise<void> {
  const found = await PelmaroMedia.get(mediaId);
  if (!found) throw new Error("نسخهٔ قبلی داده پیدا نشد");
  const texts: Texts = JSON.parse(await found.blob.text());
  const kept = await copyOf(texts[GUEST] ? { inSlot: isInSlot() } : {});
  if (texts[GUEST]) texts[GUEST] = JSON.stringify({ user: accountId(), copy: kept.mediaId });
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
  const trash: TrashEntry[] = [...JSON.parse(texts.get(TRASH)!), ...AppDB.list(TRASH).filter(isOfPriceList)];
  texts.set(TRASH, JSON.stringify(trash.sort((a, b) => b.deletedAt - a.deletedAt)));
  try {
    replaceStore(texts, (key) => !isOfBooks(key) && key !== ACTIVE && key !== SHUT_OUT);
  } catch (error) {
    if (kept) await PelmaroMedia.remove(kept.mediaId);
    throw error;
  }
  await PelmaroMedia.remove(from);
}
