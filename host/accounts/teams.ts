import { randomInt, randomUUID } from "node:crypto";
import { join } from "node:path";
import { text } from "../../public/common/chat-content.ts";
import type { Json } from "../../public/common/json.ts";
import { COLLECTIONS, WORKER_RECORDS } from "../../public/common/team-collections.ts";
import { Refusal } from "../../server/fields.ts";
import { openTables, Table } from "../../server/tables.ts";
import { type Given, MOST_KEPT } from "../../server/takes.ts";

interface Team {
  id: string;
  name: string;
  inviteCode: string;
  members: { userId: string; role: "manager" | "worker" }[];
  /** The time of the last change; no two changes share one. */
  changed: number;
  /** How many bytes its records take. */
  size: number;
}

interface Collection {
  id: string;
  team: string;
  name: string;
  changed: number;
}

/** A phone's record, in the collection of a workshop. */
interface TeamRecord {
  id: string;
  collection: string;
  data: Json;
  changed: number;
}

/** What an account has changed last of a record while no workshop was active. */
interface OwnChange {
  id: string;
  user: string;
  /** Null when it was deleted. */
  data: Json | null;
  size: number;
}

/** These two say one thing together: phones get both or neither. */
const WORKERS: readonly string[] = ["workers", WORKER_RECORDS];

/** One change to a team's records; without data the record goes. */
interface Operation {
  collection: string;
  recordId: string;
  data?: Json;
}

type Change = Omit<Given<"POST /sync/operations">, "since"> & { since?: string };

const FULL =
  "جای کارگاه روی سرور پر است. تغییرهای تازه روی گوشی تو میماند و فرستاده نمیشود؛ چند عکس قدیمی را از کارها حذف کن.";
const MANY_CHANGES = "جای تغییرهای تو روی سرور پر است؛ روی گوشی میماند.";
const MANY_WORKSHOPS = "بیش از این نمیشود کارگاه ساخت";

export type Teams = ReturnType<typeof openTeams>;

/** The shared workshops, kept in `folder`. */
export function openTeams(folder: string) {
  const teams = new Table<Team>("teams", ({ members }) => [members[0]!.userId]);
  const collections = new Table<Collection>("collections", ({ team }) => [team]);
  const records = new Table<TeamRecord>("records", ({ collection }) => [collection]);
  const own = new Table<OwnChange>("own", ({ user }) => [user]);
  const keep = openTables(join(folder, "teams.json"), [teams, collections, records, own], () => ({
    teams: teams.copy(),
    collections: collections.copy(),
    records: records.copy(),
    own: own.copy(),
  }));

  const teamOf = (teamId: string, userId: string): Team => {
    const team = teams.get(teamId);
    if (!team?.members.some((member) => member.userId === userId)) {
      throw new Refusal("این کارگاه پیدا نشد یا عضو آن نیستی", 404);
    }
    return team;
  };
  const freshCode = (): string => {
    const code = Array.from({ length: 8 }, () => CODE_LETTERS[randomInt(CODE_LETTERS.length)]).join("");
    return teams.list.some(({ inviteCode }) => inviteCode === code) ? freshCode() : code;
  };

  return {
    create(userId: string, name: string) {
      if (teams.countUnder(userId) >= MOST_KEPT.workshopCount) throw new Refusal(MANY_WORKSHOPS);
      const team: Team = {
        id: randomUUID(),
        name: name.trim() || "کارگاه من",
        inviteCode: freshCode(),
        members: [{ userId, role: "manager" }],
        changed: 0,
        size: 0,
      };
      keep(() => teams.set(team.id, team));
      return { id: team.id, name: team.name };
    },

    join(userId: string, code: string) {
      const typed = code.trim().toUpperCase();
      const team = teams.list.find(({ inviteCode }) => inviteCode === typed);
      if (!team) throw new Refusal("کد دعوت درست نیست", 404);
      if (!team.members.some((member) => member.userId === userId)) {
        const members: Team["members"] = [...team.members, { userId, role: "worker" }];
        keep(() => teams.set(team.id, { members }));
      }
      return { id: team.id, name: team.name };
    },

    mine: (userId: string) =>
      teams.list.flatMap(({ id, name, inviteCode, members }) => {
        const role = members.find((member) => member.userId === userId)?.role;
        return role ? [{ id, name, role, memberCount: members.length, inviteCode }] : [];
      }),

    renewCode(userId: string, teamId: string) {
      const team = teamOf(teamId, userId);
      const isManager = team.members.some((member) => member.userId === userId && member.role === "manager");
      if (!isManager) throw new Refusal("فقط مدیر کارگاه میتواند کد را عوض کند", 403);
      keep(() => teams.set(teamId, { inviteCode: freshCode() }));
      return { inviteCode: team.inviteCode };
    },

    /** The collections that changed since an earlier pull, each whole; without one all of them, empty ones too. */
    pull(userId: string, teamId: string, since: string) {
      const { changed } = teamOf(teamId, userId);
      const last = Date.parse(since) || 0;
      const all = collections.under(teamId);
      const isNew = (one: Collection): boolean => one.changed > last;
      const areWorkersNew = all.some((one) => WORKERS.includes(one.name) && isNew(one));
      const news = all.filter((one) => isNew(one) || (areWorkersNew && WORKERS.includes(one.name)));
      const named = areWorkersNew ? WORKERS : [];
      // an unused workshop empties no phone, and says what it can hold
      const known = changed ? [...COLLECTIONS, WORKER_RECORDS] : [WORKER_RECORDS];
      const empty = (last ? named : known).map((name) => [name, []]);
      const full = news.map(({ id, name }) => [name, records.under(id).map(({ data }) => data)]);
      return {
        collections: Object.fromEntries([...empty, ...full]),
        serverTime: new Date(changed).toISOString(),
      };
    },

    apply(userId: string, teamId: string, change: Change): void {
      const team = teamOf(teamId, userId);
      const { collection: name, recordId, data } = checked(change);
      const collection = idOf(teamId, name);
      const id = idOf(teamId, name, recordId);
      const known = records.get(id);
      // somebody else has deleted it too
      if (!known && !data) return;
      const last = Date.parse(change.since ?? "");
      if (last && known && known.changed > last) throw new Refusal("RECORD_CHANGED", 409);
      const grows = sizeOf(data) - sizeOf(known?.data);
      const all = teams.under(team.members[0]!.userId).reduce((sum, { size }) => sum + size, 0);
      if (grows > 0 && all + grows > MOST_KEPT.workshops) throw new Refusal(FULL, 413);
      const changed = Math.max(Date.now(), team.changed + 1);
      keep(() => {
        if (data) records.set(id, { id, collection, data, changed });
        else records.remove([id]);
        collections.set(collection, { id: collection, team: teamId, name, changed });
        teams.set(teamId, { changed, size: team.size + grows });
      });
    },

    /** A change made while no workshop is active: kept for its account alone. */
    keepOwn(user: string, change: Change): void {
      const { collection, recordId, data = null } = checked(change);
      const id = idOf(user, collection, recordId);
      const size = sizeOf({ id, data });
      const all = own.under(user).reduce((sum, one) => sum + one.size, size - (own.get(id)?.size ?? 0));
      if (all > MOST_KEPT.ownChanges) throw new Refusal(MANY_CHANGES, 413);
      keep(() => own.set(id, { id, user, data, size }));
    },
  };
}

const idOf = (...parts: string[]): string => JSON.stringify(parts);

/** What a record takes, with the room for its place in the lists. */
const sizeOf = (record: Json | undefined): number =>
  record ? Buffer.byteLength(JSON.stringify(record)) + 100 : 0;

function checked({ type, collection, recordId: id, data }: Change): Operation {
  if (collection && type === "delete") return { collection, recordId: id };
  if (!collection || !["upsert", "create", "update"].includes(type)) {
    throw new Refusal("تغییر فرستاده شده درست نیست");
  }
  if (!id || !data) throw new Refusal("رکورد شناسه ندارد");
  // the record is found again by its own id
  return { collection, recordId: id, data: text(data.id) === id ? data : { ...data, id } };
}

/** Without those that are easily taken for one another. */
const CODE_LETTERS = "ABCDEFGHJKMNPQRSTUVWXYZ23456789";
