import { randomInt, randomUUID } from "node:crypto";
import { readdirSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { text } from "../../public/common/chat-content.ts";
import { isObject } from "../../public/common/json.ts";
import { COLLECTIONS, WORKER_RECORDS } from "../../public/common/team-collections.ts";
import { Refusal } from "../../server/fields.ts";
import { ifThere, readJsonFile, replaceFile, setPartAside, writeJsonFile } from "../../server/json-file.ts";
import { appendJsonLine, lineOf, readJsonLines } from "../../server/json-lines.ts";
import { type Given, MOST_KEPT } from "../../server/takes.ts";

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

type Change = Omit<Given<"POST /sync/operations">, "since"> & { since?: string };

const FULL =
  "جای کارگاه روی سرور پر است. تغییرهای تازه روی گوشی تو میماند و فرستاده نمیشود؛ چند عکس قدیمی را از کارها حذف کن.";
const MANY_CHANGES = "جای تغییرهای تو روی سرور پر است؛ روی گوشی میماند.";
const MANY_WORKSHOPS = "بیش از این نمیشود کارگاه ساخت";

/** A log up to this size is not written anew. */
const SHORT_LOG = 2_000_000;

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
    logSizes.delete(team);
    Object.assign(team, change);
  };
  const logSizes = new WeakMap<Team, number>();
  const teams = storedTeams(base);
  /** How many bytes the records of each workshop take. */
  const sizes = new WeakMap<Team, number>();
  for (const team of teams) {
    let isChanged = takeOutUnreadable(team, join(base, `${team.id}.json`));
    for (const operation of readJsonLines<Operation>(logOf(team))) {
      isChanged = true;
      if (isOperation(operation)) applyTo(team, operation);
      else setPartAside(logOf(team), "A change", operation);
    }
    const records = team.collections.flatMap((one) => one.records);
    sizes.set(
      team,
      records.reduce((sum, record) => sum + sizeOf(record), 0),
    );
    try {
      if (isChanged) save(team);
    } catch (error) {
      // the log still has it all
      console.error(`The workshop ${team.id} could not be written`, error);
    }
  }
  /** How long the logs of single accounts were when they were last written anew. */
  const shortest = new Map<string, number>();
  const foundedBy = (userId: string) => teams.filter(({ members }) => members[0]?.userId === userId);
  /** By how much the change makes the workshop grow; refused when its founder's workshops have no room for that. */
  const growth = (team: Team, operation: Operation): number => {
    const grows = sizeOf(operation.data) - sizeOf(recordIn(team, operation)?.record);
    const all = foundedBy(team.members[0]!.userId).reduce((sum, one) => sum + (sizes.get(one) ?? 0), 0);
    if (grows > 0 && all + grows > MOST_KEPT.workshops) throw new Refusal(FULL, 413);
    return grows;
  };

  const teamOf = (teamId: string, userId: string): Team => {
    const team = teams.find(({ id }) => id === teamId);
    if (!team?.members.some((member) => member.userId === userId)) {
      throw new Refusal("این کارگاه پیدا نشد یا عضو آن نیستی", 404);
    }
    return team;
  };
  const freshCode = (): string => {
    const code = Array.from({ length: 8 }, () => CODE_LETTERS[randomInt(CODE_LETTERS.length)]).join("");
    return teams.some(({ inviteCode }) => inviteCode === code) ? freshCode() : code;
  };

  return {
    create(userId: string, name: string) {
      if (foundedBy(userId).length >= MOST_KEPT.workshopCount) throw new Refusal(MANY_WORKSHOPS);
      const team: Team = {
        id: randomUUID(),
        name: name.trim() || "کارگاه من",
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
      if (!team) throw new Refusal("کد دعوت درست نیست", 404);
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
      if (!isManager) throw new Refusal("فقط مدیر کارگاه میتواند کد را عوض کند", 403);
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

    apply(userId: string, teamId: string, change: Change): void {
      const team = teamOf(teamId, userId);
      const operation = checked(change);
      const known = recordIn(team, operation);
      // somebody else has deleted it too
      if (!known && operation.type === "delete") return;
      const last = Date.parse(change.since ?? "");
      if (last && known && known.time > last) throw new Refusal("RECORD_CHANGED", 409);
      const grown = (sizes.get(team) ?? 0) + growth(team, operation);
      const logSize = (logSizes.get(team) ?? 0) + appendJsonLine(logOf(team), operation);
      applyTo(team, operation);
      sizes.set(team, grown);
      logSizes.set(team, logSize);
      if (logSize < SHORT_LOG + grown) return;
      try {
        save(team);
      } catch (error) {
        // the change is kept: the log has it
        console.error(`The workshop ${team.id} could not be written`, error);
      }
    },

    /** A change made while no workshop is active: kept for its account alone. */
    keepOwn(userId: string, change: Change): void {
      const operation = checked(change);
      const log = join(folder, "own", `${userId}.log`);
      const size = () => statSync(log, { throwIfNoEntry: false })?.size ?? 0;
      const least = shortest.get(userId) ?? 0;
      // a full log may hold much that was changed again since, but one that is full of records is left alone
      const fullAt = Math.max(MOST_KEPT.ownChanges, least + SHORT_LOG);
      if (size() > Math.min(SHORT_LOG + 2 * least, fullAt)) {
        keepLatest(log);
        shortest.set(userId, size());
      }
      if (size() > MOST_KEPT.ownChanges) throw new Refusal(MANY_CHANGES, 413);
      appendJsonLine(log, operation);
    },
  };
}

/** Writes a log anew with the last change of each record. */
function keepLatest(log: string): void {
  const latest = new Map<string, Operation>();
  for (const operation of readJsonLines<Operation>(log)) {
    latest.set(JSON.stringify([operation.collection, operation.recordId]), operation);
  }
  replaceFile(log, [...latest.values()].map(lineOf));
}

/** What a record takes, with the room for its place in the lists. */
const sizeOf = (record: StoredRecord | undefined): number =>
  record ? Buffer.byteLength(JSON.stringify(record)) + 100 : 0;

function checked({ type, collection, recordId: id, data }: Change): Operation {
  if (collection && type === "delete") return { type, collection, recordId: id };
  if (!collection || !["upsert", "create", "update"].includes(type)) {
    throw new Refusal("تغییر فرستاده شده درست نیست");
  }
  if (!id || !data) throw new Refusal("رکورد شناسه ندارد");
  // the record is found again by its own id
  return { type: "upsert", collection, recordId: id, data: text(data.id) === id ? data : { ...data, id } };
}

const isOperation = (value: unknown): value is Operation =>
  isObject(value) &&
  !!text(value.collection) &&
  (value.type === "delete" || (isObject(value.data) && !!text(value.recordId)));

function applyTo(team: Team, { type, collection, recordId, data }: Operation): void {
  let target = team.collections.find(({ name }) => name === collection);
  if (!target) team.collections.push((target = { name: collection, changed: 0, records: [], times: [] }));
  const found = target.records.findIndex(({ id }) => text(id) === recordId);
  const at = found < 0 ? target.records.length : found;
  team.changed = target.changed = Math.max(Date.now(), team.changed + 1);
  target.records.splice(at, 1, ...(type === "delete" ? [] : [data!]));
  target.times.splice(at, 1, ...(type === "delete" ? [] : [target.changed]));
}

/** The record that a change is about, and when it was last changed. */
function recordIn({ collections }: Team, { collection, recordId }: Operation) {
  const found = collections.find(({ name }) => name === collection);
  const at = found?.records.findIndex(({ id }) => text(id) === recordId) ?? -1;
  return found && at >= 0 ? { record: found.records[at]!, time: found.times[at] ?? 0 } : undefined;
}

/** Without those that are easily taken for one another. */
const CODE_LETTERS = "ABCDEFGHJKMNPQRSTUVWXYZ23456789";

const isTeam = (value: unknown): boolean =>
  isObject(value) &&
  !!value.id &&
  [value.members, value.collections].every((list) => Array.isArray(list) && list.every(isObject)) &&
  (value.collections as Team["collections"]).every(({ records }) => Array.isArray(records));

/** Answers whether a workshop's file held records that are none. */
function takeOutUnreadable(team: Team, file: string): boolean {
  let isChanged = false;
  for (const one of team.collections) {
    // older files don't know when a record was changed
    one.times ??= one.records.map(() => one.changed);
    const isSound = one.records.map(isObject);
    if (isSound.every(Boolean)) continue;
    isChanged = true;
    for (const record of one.records)
      if (!isObject(record)) setPartAside(file, `A record of ${one.name}`, record);
    one.times = one.times.filter((_, at) => isSound[at]);
    one.records = one.records.filter(isObject);
  }
  return isChanged;
}

function storedTeams(base: string): Team[] {
  const names = ifThere(base, () => readdirSync(base)) ?? [];
  return names
    .filter((name) => name.endsWith(".json"))
    .flatMap((name) => readJsonFile<Team>(join(base, name), isTeam) ?? []);
}
