import { randomInt, randomUUID } from "node:crypto";
import { readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { isObject } from "../../public/common/json.ts";
import { COLLECTIONS, WORKER_RECORDS } from "../../public/common/team-collections.ts";
import { readJsonFile, writeJsonFile } from "../../server/json-file.ts";
import { appendJsonLine, readJsonLines } from "../../server/json-lines.ts";
import { Refusal, textOf } from "./refusal.ts";

interface StoredRecord {
  id?: unknown;
  [field: string]: unknown;
}

interface Team {
  id: string;
  name: string;
  inviteCode: string;
  members: { userId: string; role: "manager" | "worker" }[];
  /** The time of the last change; no two changes share one. */
  changed: number;
  /** A list, so that a collection's name is never a property of an object. */
  collections: {
    name: string;
    changed: number;
    records: StoredRecord[];
    /** When each of the records was changed. */
    times: number[];
  }[];
}

/** These two say one thing together: phones get both or neither. */
const WORKERS: readonly string[] = ["workers", WORKER_RECORDS];

/** One change to a team's records. */
interface Operation {
  type: "upsert" | "delete";
  collection: string;
  recordId: string;
  data?: StoredRecord;
}

export type Teams = ReturnType<typeof openTeams>;

/**
 * The shared workshops, each in a file of its own below `folder`. Changes to records go to a log beside it: a phone
 * sends thousands of them, one by one, and each is kept before it is answered.
 */
export function openTeams(folder: string) {
  const base = join(folder, "teams");
  const logOf = (team: Team) => join(base, `${team.id}.log`);
  /** Changes the workshop once the file holds the change. */
  const save = (team: Team, change: Partial<Team> = {}) => {
    writeJsonFile(join(base, `${team.id}.json`), { ...team, ...change });
    rmSync(logOf(team), { force: true });
    Object.assign(team, change);
  };
  const teams = storedTeams(base);
  for (const team of teams) {
    // older files don't know when a record was changed
    for (const one of team.collections) one.times ??= one.records.map(() => one.changed);
    const operations = readJsonLines<Operation>(logOf(team));
    for (const operation of operations) applyTo(team, operation);
    if (operations.length) save(team);
  }

  const teamOf = (teamId: string, userId: string): Team => {
    const team = teams.find(({ id }) => id === teamId);
    if (!team?.members.some((member) => member.userId === userId)) {
      throw new Refusal(404, "این کارگاه پیدا نشد یا عضو آن نیستی");
    }
    return team;
  };
  const freshCode = (): string => {
    const code = Array.from({ length: 8 }, () => CODE_LETTERS[randomInt(CODE_LETTERS.length)]).join("");
    return teams.some(({ inviteCode }) => inviteCode === code) ? freshCode() : code;
  };

  return {
    create(userId: string, name: string) {
      const team: Team = {
        id: randomUUID(),
        name: name.trim().slice(0, 80) || "کارگاه من",
        inviteCode: freshCode(),
        members: [{ userId, role: "manager" }],
        changed: 0,
        collections: [],
      };
      save(team);
      teams.push(team);
      return { id: team.id, name: team.name };
    },

    join(userId: string, code: string) {
      const typed = code.trim().toUpperCase();
      const team = teams.find(({ inviteCode }) => inviteCode === typed);
      if (!team) throw new Refusal(404, "کد دعوت درست نیست");
      if (!team.members.some((member) => member.userId === userId)) {
        save(team, { members: [...team.members, { userId, role: "worker" }] });
      }
      return { id: team.id, name: team.name };
    },

    mine: (userId: string) =>
      teams.flatMap(({ id, name, inviteCode, members }) => {
        const role = members.find((member) => member.userId === userId)?.role;
        return role ? [{ id, name, role, memberCount: members.length, inviteCode }] : [];
      }),

    renewCode(userId: string, teamId: string) {
      const team = teamOf(teamId, userId);
      const isManager = team.members.some((member) => member.userId === userId && member.role === "manager");
      if (!isManager) throw new Refusal(403, "فقط مدیر کارگاه میتواند کد را عوض کند");
      save(team, { inviteCode: freshCode() });
      return { inviteCode: team.inviteCode };
    },

    /** The collections that changed since an earlier pull, each whole; without one all of them, empty ones too. */
    pull(userId: string, teamId: string, since: string) {
      const { collections, changed } = teamOf(teamId, userId);
      const last = Date.parse(since) || 0;
      const isNew = ({ name, changed }: { name: string; changed: number }): boolean =>
        changed > last ||
        (WORKERS.includes(name) &&
          collections.some((one) => WORKERS.includes(one.name) && one.changed > last));
      const news = collections.filter(isNew);
      const named = news.some(({ name }) => WORKERS.includes(name)) ? WORKERS : [];
      // an unused workshop empties no phone, and says what it can hold
      const all = changed ? [...COLLECTIONS, WORKER_RECORDS] : [WORKER_RECORDS];
      const empty = (last ? named : all).map((name) => [name, []]);
      return {
        collections: Object.fromEntries([...empty, ...news.map(({ name, records }) => [name, records])]),
        serverTime: new Date(changed).toISOString(),
      };
    },

    apply(userId: string, teamId: string, sent: Record<string, unknown>): void {
      const team = teamOf(teamId, userId);
      const operation = checked(sent);
      const last = Date.parse(textOf(sent.since));
      if (last && changedAt(team, operation) > last) throw new Refusal(409, "RECORD_CHANGED");
      appendJsonLine(logOf(team), operation);
      applyTo(team, operation);
    },

    /** A change made while no workshop is active: kept for its account alone. */
    keepOwn(userId: string, sent: Record<string, unknown>): void {
      appendJsonLine(join(folder, "own", `${userId}.log`), checked(sent));
    },
  };
}

function checked({ type, collection, recordId, data }: Record<string, unknown>): Operation {
  const name = textOf(collection);
  const id = textOf(recordId);
  if (name && type === "delete") return { type, collection: name, recordId: id };
  if (!name || !["upsert", "create", "update"].includes(textOf(type))) {
    throw new Refusal(400, "تغییر فرستاده شده درست نیست");
  }
  if (!id || !isObject(data)) throw new Refusal(400, "رکورد شناسه ندارد");
  // the record is found again by its own id
  const record = data as StoredRecord;
  const isNamed = !isObject(record.id) && String(record.id) === id;
  return { type: "upsert", collection: name, recordId: id, data: isNamed ? record : { ...record, id } };
}

function applyTo(team: Team, { type, collection, recordId, data }: Operation): void {
  let target = team.collections.find(({ name }) => name === collection);
  if (!target) team.collections.push((target = { name: collection, changed: 0, records: [], times: [] }));
  const found = target.records.findIndex(({ id }) => String(id) === recordId);
  const at = found < 0 ? target.records.length : found;
  team.changed = target.changed = Math.max(Date.now(), team.changed + 1);
  target.records.splice(at, 1, ...(type === "delete" ? [] : [data!]));
  target.times.splice(at, 1, ...(type === "delete" ? [] : [target.changed]));
}

/** When a record was changed; 0 for one that is not there. */
function changedAt({ collections }: Team, { collection, recordId }: Operation): number {
  const found = collections.find(({ name }) => name === collection);
  const at = found?.records.findIndex(({ id }) => String(id) === recordId) ?? -1;
  return found?.times[at] ?? 0;
}

/** Without those that are easily taken for one another. */
const CODE_LETTERS = "ABCDEFGHJKMNPQRSTUVWXYZ23456789";

const isTeam = (value: unknown): boolean =>
  isObject(value) && !!value.id && Array.isArray(value.members) && Array.isArray(value.collections);

function storedTeams(base: string): Team[] {
  let names: string[] = [];
  try {
    names = readdirSync(base);
  } catch {
    // no workshop yet
  }
  return names
    .filter((name) => name.endsWith(".json"))
    .flatMap((name) => readJsonFile<Team>(join(base, name), isTeam) ?? []);
}
