import { isPassing } from "../../../common/errors.ts";
import { idText } from "../../../common/ids.ts";
import { isObject, type Json } from "../../../common/json.ts";
import { COLLECTIONS } from "../../../common/team-collections.ts";
import { getText, setText } from "../../../common/texts.ts";
import { PelmaroOnline } from "../../online/online.ts";
import { answerOf, PelmaroAuth } from "../../social/auth-service.ts";
import { AppDB } from "../../store/db.ts";
import { storedText } from "../../store/whole-store.ts";
import { recordKeys } from "../../workers/store.ts";
import { noteRefusal } from "../slot/incomplete.ts";
import { guest, SHUT_OUT } from "./guest.ts";
import { exchange, isUnused, type Operation, type TeamServer } from "./team-exchange.ts";
import { EXCHANGED, exchangedWith, lastPull } from "./team-state.ts";

/** The requests to the server that keeps the workshops. */

export async function call(path: string, body?: object): Promise<Json> {
  const options = body ? { method: "POST", body: JSON.stringify(body) } : { cache: "no-store" as const };
  const response = await PelmaroAuth.apiFetch(path, options);
  return answerOf(response, await response.text());
}

export async function sendRecord(
  teamId: string,
  collection: string,
  { type, recordId, data }: Operation,
  since = "",
): Promise<string> {
  const id = `op_${Date.now()}_${Math.random().toString(36).slice(2)}`;
  const operation = { id, type, collection, recordId, data, ...(since && { since }) };
  await call(`team/${encodeURIComponent(teamId)}/sync/operations`, operation);
  return id;
}

export const serverOf = (teamId: string): TeamServer => ({
  send: (collection, operation, since) => sendRecord(teamId, collection, operation, since),
  pull: (since) => {
    const query = since && `?since=${encodeURIComponent(since)}`;
    return call(`team/${encodeURIComponent(teamId)}/sync/pull${query}`);
  },
});

/** One exchange at a time: each builds on what the last one noted. */
let running: Promise<unknown> = Promise.resolve();

export function inTurn<T>(step: () => Promise<T>): Promise<T> {
  const next = running.then(step, step);
  running = next.catch(() => {});
  return next;
}

/**
 * An exchange with the workshop in its turn. What a manager's other phone did there comes with his backup before, and
 * what this one has done goes into it: without that each would take the other's change for a third person's.
 */
export async function betweenBackups<T>(step: () => Promise<T>): Promise<T> {
  if (guest()) return inTurn(step);
  await PelmaroOnline.pull().catch(() => {});
  const answer = await inTurn(step);
  void PelmaroOnline.push().catch(() => {});
  return answer;
}

/** The workshop whose records are on the phone: the user may have chosen or joined another, which has none yet. */
const presentTeam = (): string => AppDB.get(EXCHANGED)?.teamId ?? "";

/** Sends what was changed since the last exchange; false when something could not be sent. */
export async function sendToWorkshop(teamId = presentTeam()): Promise<boolean> {
  if (!teamId || !exchangedWith(teamId)) return true;
  return betweenBackups(() => exchange(teamId, serverOf(teamId))).then(
    () => true,
    () => false,
  );
}

/** The workshops that the user belongs to; null from a server that does not say. */
export async function workshops(): Promise<Json[] | null> {
  const { items } = await call("teams/mine");
  return Array.isArray(items) ? items.filter(isObject) : null;
}

/** The records as they were after the last exchange of this page. */
let exchangedTexts: (string | null)[] = [];

let isExchanging = false;

/**
 * Exchanges with the workshop in which the user works, be it his own: the others' work counts in what he sees, and a
 * member's own is in no backup slot. It runs beside the open page, and so only where one side has changed since.
 */
export async function exchangeWorkshop(): Promise<void> {
  const teamId = presentTeam();
  if (isExchanging || !exchangedWith(teamId)) return;
  isExchanging = true;
  try {
    await exchangeChanges(teamId);
  } finally {
    isExchanging = false;
  }
}

async function exchangeChanges(teamId: string): Promise<void> {
  const before = sharedTexts();
  const server = serverOf(teamId);
  try {
    if (isSame(before, exchangedTexts) && isUnused(await server.pull(lastPull(teamId)))) return;
    await betweenBackups(() => exchange(teamId, server));
    noteRefusal(undefined, "workshop");
  } catch (error) {
    if (isPassing(error)) return;
    const teams = guest() && (await workshops());
    if (teams && !teams.some(({ id }) => idText(id) === teamId)) noteShutOut();
    else noteRefusal(error, "workshop");
  }
  exchangedTexts = sharedTexts();
  if (!isSame(before, exchangedTexts)) globalThis.dispatchEvent?.(new Event("pelmaro-data-changed"));
}

const isSame = (a: readonly unknown[], b: readonly unknown[]): boolean =>
  a.length === b.length && a.every((text, i) => text === b[i]);

const sharedTexts = (): (string | null)[] => [...COLLECTIONS, ...recordKeys()].map(storedText);

/** Told once on the home screen. */
function noteShutOut(): void {
  if (getText(SHUT_OUT)) return;
  setText(SHUT_OUT, "1");
  globalThis.dispatchEvent?.(new Event("pelmaro-data-changed"));
}
