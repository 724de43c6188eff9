/*
 * Keeps changes of records in a stored queue and posts them to the server in the order they were
 * made. The repository's upsert and remove add the operations; flush sends them oldest first and
 * takes each one out only after the server has accepted it. It stops at the first failure, so what
 * is left keeps its order for the next run. A run starts when the browser comes online or when
 * other code calls the published flush.
 */
import { clone, type Json, parsedObject } from "../../common/json.ts";
import { oneRun } from "../../common/one-run.ts";
import { publish, published } from "../../common/publish.ts";
import { getText } from "../../common/texts.ts";
import { PelmaroAPIConfig } from "../social/api-config.ts";
import { answerOf, PelmaroAuth } from "../social/auth-service.ts";
import { sessionToken } from "../social/session.ts";
import { AppDB } from "../store/db.ts";

/** Changes made through the repository, on their way to the server one by one. */

const QUEUE = "pelmaro_sync_queue_v1";
const META = "pelmaro_sync_meta_v1";

export interface SyncOperation {
  id: string;
  at: string;
  type: "create" | "update" | "delete";
  /** The key of the record's list. */
  collection: string;
  recordId: string;
  data?: Json;
}

export interface FlushResult {
  ok: boolean;
  count: number;
  /**
   * Left out when nothing could be tried for want of an address or a token.
   */
  remaining?: number;
  offline?: true;
}

declare module "../store/stored-keys.ts" {
  interface BookLists {
    pelmaro_sync_queue_v1: SyncOperation;
  }
}

const pending = (): SyncOperation[] => AppDB.list(QUEUE);

/**
 * A given id is kept, but the time is set last and is that of the queueing.
 */
function enqueue(given: Omit<SyncOperation, "id" | "at"> & { id?: string }): SyncOperation {
  const id = given.id || `op_${Date.now()}_${Math.random().toString(36).slice(2)}`;
  const operation = clone({ ...given, id, at: new Date().toISOString() });
  AppDB.put(QUEUE, [...pending(), operation], { refused: "" });
  return operation;
}

const flush = oneRun(async (): Promise<FlushResult> => {
  if (!PelmaroAPIConfig.get().baseUrl || !sessionToken()) return { ok: false, offline: true, count: 0 };
  // Read once before the loop, so a whole run goes to the same team even if the active one changes
  // meanwhile.
  const teamId = published<{ getActiveId(): string }>("PelmaroTeam")?.getActiveId() || null;
  const route = teamId ? `team/${encodeURIComponent(teamId)}/sync/operations` : "sync/operations";
  let count = 0;
  for (const operation of [...pending()]) {
    const body = JSON.stringify(operation);
    // answerOf throws for a refused status and for an HTML page, so a network's login page sent
    // with status 200 does not count as acceptance. An operation whose answer is lost stays queued
    // and is sent again under the same id.
    const isTaken = await PelmaroAuth.apiFetch(route, { method: "POST", body })
      .then(async (response) => answerOf(response, await response.text()))
      .then(
        () => true,
        () => false,
      );
    // Going on could bring an update to the server before the create it builds on.
    if (!isTaken) break;
    count++;
    // read anew: others may have been queued meanwhile
    AppDB.put(
      QUEUE,
      pending().filter(({ id }) => id !== operation.id),
      { refused: "" },
    );
  }
  // Counts what was queued during the run too: three sent and one added meanwhile give count 3,
  // remaining 1 and ok false.
  const remaining = pending().length;
  AppDB.putAny(META, { lastSync: new Date().toISOString(), remaining, teamId }, { refused: "" });
  return { ok: !remaining, count, remaining };
});

export const PelmaroSync = { enqueue, flush, pending, meta: (): Json => parsedObject(getText(META)) };

publish("PelmaroSync", PelmaroSync);

/** The start-up step of the pages that change records through the repository. */
export function startSync(): void {
  // A run that fails here is dropped quietly; without the catch it would raise an
  // unhandledrejection event, which the error log records.
  addEventListener("online", () => void flush().catch(() => {}));
}
