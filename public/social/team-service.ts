import { idText } from "../common/ids.ts";
import { isObject, type Json } from "../common/json.ts";
import { publish } from "../common/publish.ts";
import { COLLECTIONS } from "../common/team-collections.ts";
import { setText } from "../common/texts.ts";
import { PelmaroAuth } from "../core/social/auth-service.ts";
import { accountId } from "../core/social/session.ts";
import { enterWorkshop, exchange, type PullAnswer } from "../core/social/team-exchange.ts";
import { toTeam } from "../core/social/team-records.ts";
import { call, sendRecord, serverOf } from "../core/social/team-send.ts";
import { ACTIVE, getActiveId, hasExchanged } from "../core/social/team-state.ts";
import { keepState } from "./former-state.ts";

/** The shared workshop: who belongs to it, and the exchange of its records. */

export interface Team {
  id: string;
  name: string;
  role?: string;
  memberCount?: number;
  inviteCode?: string;
}

const POLL_MS = 20_000;

const teamIn = ({ team }: Json): Team => (isObject(team) ? team : {}) as unknown as Team;

function setActive(id: string): void {
  if (id) setText(ACTIVE, id);
  else localStorage.removeItem(ACTIVE);
}

async function enter(path: string, body: object): Promise<Team> {
  const team = teamIn(await call(path, body));
  setActive(idText(team.id));
  return team;
}

function activeId(): string {
  const id = getActiveId();
  if (!id) throw new Error("NO_ACTIVE_TEAM");
  return id;
}

/** The exchange under way; a second one waits for it. */
let running: Promise<unknown> | null = null;

async function alone<T>(step: () => Promise<T>): Promise<T> {
  while (running) await running.catch(() => {});
  const run = step();
  running = run;
  try {
    return await run;
  } finally {
    running = null;
  }
}

async function pull(teamId = activeId()): Promise<PullAnswer> {
  const answer = await alone(() =>
    hasExchanged(teamId)
      ? exchange(teamId, serverOf(teamId))
      : enterWorkshop(teamId, serverOf(teamId), keepState),
  );
  const detail = { teamId, serverTime: answer.serverTime };
  window.dispatchEvent(new CustomEvent("pelmaro-team-pulled", { detail }));
  return answer;
}

let timer: ReturnType<typeof setInterval> | undefined;

export const PelmaroTeam = {
  COLLECTIONS,
  getActiveId,
  setActive,
  create: (name: string): Promise<Team> => enter("teams", { name: name || "کارگاه من" }),
  join: (code: string): Promise<Team> => enter("teams/join", { code: code.trim() }),

  async mine(): Promise<Team[]> {
    const { items } = await call("teams/mine");
    return (Array.isArray(items) ? items.filter(isObject) : []) as unknown as Team[];
  },

  regenInvite: async (teamId: string): Promise<Team> =>
    teamIn(await call(`teams/${encodeURIComponent(teamId)}/regen-invite`, {})),

  pull,

  /** Sends one record, apart from the exchange of all. */
  async pushRecord(
    collection: string,
    type: string,
    record: Json | null,
  ): Promise<{ ok: true; id: string } | { ok: false; reason: string }> {
    const teamId = getActiveId();
    if (!teamId) return { ok: false, reason: "NO_ACTIVE_TEAM" };
    const known = COLLECTIONS.find((one) => one === collection);
    if (!known) return { ok: false, reason: "BAD_COLLECTION" };
    const data = record && toTeam(record, accountId());
    const recordId = idText(data?.id);
    const kind = type === "delete" ? "delete" : "upsert";
    if (!recordId && kind !== "delete") return { ok: false, reason: "NO_ID" };
    return { ok: true, id: await sendRecord(teamId, known, { type: kind, recordId, data }) };
  },

  /** The first upload sends every record of the phone, a later one what was changed since. */
  async seedFromLocal(): Promise<{ ok: true; count: number }> {
    const teamId = activeId();
    const { sent } = await alone(() => exchange(teamId, serverOf(teamId)));
    return { ok: true, count: sent };
  },

  startPolling(interval = POLL_MS): void {
    PelmaroTeam.stopPolling();
    timer = setInterval(() => {
      const teamId = getActiveId();
      if (running || !teamId || !PelmaroAuth.isLoggedIn() || !hasExchanged(teamId)) return;
      // the next one may find the server
      pull(teamId).catch(() => {});
    }, interval);
  },

  stopPolling: (): void => clearInterval(timer),
} as const;

publish("PelmaroTeam", PelmaroTeam);
