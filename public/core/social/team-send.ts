/*
 * Carries workshop changes to the server and fetches those of others. `sendToWorkshop` hands
 * `exchange` the pair of functions from `serverOf`, bound to one team, and both go through `call`.
 */
import type { Json } from "../../common/json.ts";
import { answerOf, PelmaroAuth } from "./auth-service.ts";
import { exchange, type Operation, type TeamServer } from "./team-exchange.ts";
import { exchangedWith, getActiveId } from "./team-state.ts";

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
  // The random part keeps apart operations made within the same millisecond.
  const id = `op_${Date.now()}_${Math.random().toString(36).slice(2)}`;
  const operation = { id, type, collection, recordId, data, ...(since && { since }) };
  await call(`team/${encodeURIComponent(teamId)}/sync/operations`, operation);
  return id;
}

export const serverOf = (teamId: string): TeamServer => ({
  send: (collection, operation, since) => sendRecord(teamId, collection, operation, since),
  pull: (since) => {
    // An empty `since` adds no query at all.
    const query = since && `?since=${encodeURIComponent(since)}`;
    return call(`team/${encodeURIComponent(teamId)}/sync/pull${query}`);
  },
});

/** Sends what was changed since the last exchange; false when something could not be sent. */
export async function sendToWorkshop(): Promise<boolean> {
  const teamId = getActiveId();
  // Without an active workshop, or before a first exchange with it, nothing is sent and that
  // counts as success.
  if (!teamId || !exchangedWith(teamId)) return true;
  // A rejected exchange becomes false here, so the caller has to look at the answer.
  return exchange(teamId, serverOf(teamId)).then(
    () => true,
    () => false,
  );
}
