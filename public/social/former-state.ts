import { COLLECTIONS } from "../common/team-collections.ts";
import { AppDB } from "../core/db.ts";
import { accountId } from "../core/social/session.ts";
import { EXCHANGED } from "../core/social/team-state.ts";
import { WORKER_KEYS } from "../core/trash/entries.ts";
import { replaceStore, storedKeys, storedText } from "../core/whole-store.ts";
import { PelmaroMedia } from "../media/media-store.ts";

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
const SHARED: readonly string[] = [...COLLECTIONS, "ledgerVersion"];

/** What belongs together when a state is kept or brought back: what workers worked and were paid, too. */
const isOfState = (key: string): boolean =>
  SHARED.includes(key) || Object.values(WORKER_KEYS).some((prefix) => key.startsWith(prefix));

/** Those of the signed-in user. The list outlives his signing out: nothing else leads to these records. */
export const formerStates = (): FormerState[] =>
  AppDB.list(FORMER).filter(({ user }) => !user || user === accountId());

/** The key-value store has no room for everything twice: the copy lies in the media database. */
export async function keepState(): Promise<void> {
  const state = Object.fromEntries(
    storedKeys()
      .filter(isOfState)
      .map((key) => [key, storedText(key)]),
  );
  if (SHARED.every((key) => key === "ledgerVersion" || ["[]", null, undefined].includes(state[key]))) return;
  const body = new Blob([JSON.stringify(state)], { type: "application/json" });
  const { id } = await PelmaroMedia.put(body, { kind: "file", name: "before-workshop.json" });
  const kept = [{ mediaId: id, at: new Date().toISOString(), user: accountId() }, ...AppDB.list(FORMER)];
  if (!AppDB.put(FORMER, kept, { refused: "" })) {
    throw new Error("حافظه دستگاه پر است؛ نسخهٔ قبلی داده نگه داشته نشد");
  }
}

/** Puts a former state back; the present one is kept in its place. Throws, with all as it was, when it has no room. */
export async function bringBack({ mediaId }: FormerState): Promise<void> {
  const kept = await PelmaroMedia.get(mediaId);
  if (!kept) throw new Error("نسخهٔ قبلی داده پیدا نشد");
  const state: Record<string, string | null> = JSON.parse(await kept.blob.text());
  await keepState();
  const texts = Object.entries(state).filter((entry): entry is [string, string] => !!entry[1]);
  // copies of earlier versions hold nothing of what workers worked and were paid
  const isPlain = !texts.some(([key]) => !SHARED.includes(key));
  replaceStore(new Map(texts), (key) => (isPlain ? !SHARED.includes(key) : !isOfState(key)));
  AppDB.remove(EXCHANGED);
  AppDB.put(
    FORMER,
    AppDB.list(FORMER).filter((one) => one.mediaId !== mediaId),
    { refused: "" },
  );
  await PelmaroMedia.remove(mediaId);
}
