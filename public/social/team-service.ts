import { idText } from "../common/ids.ts";
import { isObject, type Json } from "../common/json.ts";
import { publish } from "../common/publish.ts";
import { COLLECTIONS } from "../common/team-collections.ts";
import { setText } from "../common/texts.ts";
import { guest } from "../core/exchange/workshop/guest.ts";
import {
  enterWorkshop,
  exchange,
  hasUnsentTo,
  isUnused,
  type PullAnswer,
} from "../core/exchange/workshop/team-exchange.ts";
import { toTeam } from "../core/exchange/workshop/team-records.ts";
import {
  betweenBackups,
  call,
  sendRecord,
  sendToWorkshop,
  serverOf,
  workshops,
} from "../core/exchange/workshop/team-send.ts";
import { ACTIVE, EXCHANGED, getActiveId, hasExchanged } from "../core/exchange/workshop/team-state.ts";
import { PelmaroOnline, sendUnsent } from "../core/online/online.ts";
import { PelmaroAuth } from "../core/social/auth-service.ts";
import { accountId } from "../core/social/session.ts";
import { AppDB } from "../core/store/db.ts";
import { bringBack, bringOwnBack, hasOwnBooks, keepOwn, leftIn } from "./former-state.ts";

/** The shared workshop: who belongs to it, and the exchange of its records. */

export interface Team {
  id: string;
  name: string;
  role?: string;
  memberCount?: number;
  inviteCode?: string;
}

const POLL_MS = 20_000;
const PATIENCE_MS = 20_000;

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

/** Exchanges under way: the clock waits for none of them. */
let busy = 0;

async function alone<T>(step: () => Promise<T>): Promise<T> {
  busy++;
  try {
    return await betweenBackups(step);
  } finally {
    busy--;
  }
}

const mine = async (): Promise<Team[]> => ((await workshops()) ?? []) as unknown as Team[];

const isManager = async (teamId: string): Promise<boolean> =>
  (await mine()).some(({ id, role }) => idText(id) === teamId && role === "manager");

async function pull(teamId = activeId()): Promise<PullAnswer> {
  const answer = hasExchanged(teamId)
    ? await alone(() => exchange(teamId, serverOf(teamId)))
    : await enterFirst(teamId);
  const detail = { teamId, serverTime: answer.serverTime };
  window.dispatchEvent(new CustomEvent("pelmaro-team-pulled", { detail }));
  return answer;
}

/** The manager's own books are the workshop's, whichever phone he has in hand: they are joined. */
async function enterFirst(teamId: string): Promise<PullAnswer> {
  await ownBooksBack(teamId);
  const server = serverOf(teamId);
  if (!(await isManager(teamId))) {
    const left = await leftIn(teamId);
    if (!left) return alone(() => enterWorkshop(teamId, server, putAside));
    await saveOwnBooks();
    await bringBack(left);
    return alone(() => exchange(teamId, server));
  }
  const answer = await server.pull("");
  return isUnused(answer) ? answer : alone(() => exchange(teamId, server));
}

/** His backup has all of his own books before a workshop's take their place: the phone may be lost meanwhile. */
async function putAside(): Promise<() => boolean> {
  await saveOwnBooks();
  return keepOwn();
}

export async function saveOwnBooks(): Promise<void> {
  if (hasOwnBooks() && !(await sendUnsent())) throw new Error(NOT_SAVED);
}

const NOT_SAVED =
  "دادهٔ خودت هنوز کامل به پشتیبان آنلاینت نرسیده؛ برای همین دادهٔ کارگاه جایش را نگرفت. نت و جای خالی گوشی را ببین و دوباره بزن.";

/** Whoever is a guest somewhere comes to another workshop with his own books, not with those. */
async function ownBooksBack(next: string): Promise<void> {
  if (!guest()) return;
  await leave();
  setActive(next);
}

/** Gives a member his own books back; false when the workshop has not got all that he did there. */
async function leave(): Promise<boolean> {
  const teamId = AppDB.get(EXCHANGED)?.teamId ?? "";
  const patience = new Promise<false>((resolve) => setTimeout(resolve, PATIENCE_MS, false));
  const isSent = (await Promise.race([sendToWorkshop(teamId), patience])) || !hasUnsentTo(teamId);
  await bringOwnBack(isSent, PelmaroOnline.pull);
  // what another phone of his has changed since; the home screen sees to it otherwise
  await Promise.race([PelmaroOnline.pull().catch(() => {}), patience]);
  return isSent;
}

let timer: ReturnType<typeof setInterval> | undefined;

export const PelmaroTeam = {
  COLLECTIONS,
  getActiveId,
  setActive,
  create: (name: string): Promise<Team> => enter("teams", { name: name || "کارگاه من" }),
  join: (code: string): Promise<Team> => enter("teams/join", { code: code.trim() }),
  leave,
  mine,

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
    if (!hasExchanged(teamId)) {
      if (!(await isManager(teamId)))
        throw new Error("فقط مدیر کارگاه میتواند دادهٔ خودش را به کارگاه بفرستد");
      await ownBooksBack(teamId);
    }
    const { sent } = await alone(() => exchange(teamId, serverOf(teamId)));
    return { ok: true, count: sent };
  },

  startPolling(interval = POLL_MS): void {
    PelmaroTeam.stopPolling();
    timer = setInterval(() => {
      const teamId = getActiveId();
      if (busy || !teamId || !PelmaroAuth.isLoggedIn() || !hasExchanged(teamId)) return;
      // the next one may find the server
      pull(teamId).catch(() => {});
    }, interval);
  },

  stopPolling: (): void => clearInterval(timer),
} as const;

publish("PelmaroTeam", PelmaroTeam);
