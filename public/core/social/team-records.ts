import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import type { AttendanceRecord } from "../../common/records.ts";
import type { Collection } from "../../common/team-collections.ts";
import { AppDB } from "../db.ts";
import type { Rows } from "../exchange/rows.ts";
import { WORKER_KEYS } from "../trash/entries.ts";
import { sameDayOf } from "../workers/days.ts";
import { SELF_WORKER_ID } from "../workers/self.ts";
import { accountId } from "./session.ts";

/** The phone's records as the members of a workshop know them, and back. */

/**
 * On every phone "wk_self" is the phone's own user. In the workshop each of them is a worker of his own: this is his
 * id there.
 */
const memberId = (account: string) => `${SELF_WORKER_ID}_${account}`;

function renamed(record: Json, from: string, to: string): Json {
  const text = JSON.stringify(record);
  const name = JSON.stringify(from);
  return text.includes(name) ? JSON.parse(text.replaceAll(name, () => JSON.stringify(to))) : record;
}

/** A record of this phone as the workshop's members know it. */
export function toTeam(record: Json, account: string): Json {
  const { isSelf, selfProfile, ...shared } = record;
  return renamed(isSelf || selfProfile ? shared : record, SELF_WORKER_ID, memberId(account));
}

/** A record of the workshop as this phone keeps it. */
export function fromTeam(record: Json, account: string): Json {
  const own = renamed(record, memberId(account), SELF_WORKER_ID);
  return own.id === SELF_WORKER_ID ? { ...own, isSelf: true } : own;
}

/** A record as a member sent it, who may not have known that there are others like him. */
export const fromMember = (record: Json): Json => toTeam(record, "other");

type Kind = keyof typeof WORKER_KEYS;
const KINDS = Object.keys(WORKER_KEYS) as Kind[];

/** What a worker worked and was paid travels within his own record: whoever changes the one has changed the other. */
export function withRecords(worker: Json): Json {
  const id = idText(worker.id);
  const lists = KINDS.map((kind) => [kind, AppDB.list(`${WORKER_KEYS[kind]}${id}`)] as const);
  return { ...worker, records: Object.fromEntries(lists.filter(([, list]) => list.length)) };
}

/** A day that two phones have logged, neither knowing of the other's, is one day: nobody is paid for it twice. */
export function withDaysOnce(worker: Json, mine: unknown, theirs: unknown): Json {
  const [all, own, others] = [worker, mine, theirs].map(daysOf);
  const lone = (days: AttendanceRecord[], there: AttendanceRecord[]) =>
    days.filter(({ id }) => all!.some((day) => day.id === id) && !there.some((day) => day.id === id));
  const here = lone(own!, others!);
  const isTwice = (day: AttendanceRecord) => {
    const same = sameDayOf(here, day);
    return !!same && HOURS.every((field) => same[field] === day[field]);
  };
  const twice = here.length ? lone(others!, own!).filter(isTwice) : [];
  if (!twice.length) return worker;
  const attendance = all!.filter(({ id }) => !twice.some((day) => day.id === id));
  return { ...worker, records: { ...(worker.records as Json), attendance } };
}

const HOURS = ["dayType", "from", "to", "hours"] as const;

function daysOf(worker: unknown): AttendanceRecord[] {
  const held = isObject(worker) && isObject(worker.records) ? worker.records.attendance : [];
  return Array.isArray(held) ? held : [];
}

/** For what others send: it is not worth a picture of the phone's own. */
export const OTHERS = { refused: "", keepPictures: true } as const;

/** Stores what a worker's record brought along, and answers it without that; null when it does not fit. */
export function storeRecords({ records, ...worker }: Json): Json | null {
  const lists = isObject(records) ? records : {};
  const isStored = KINDS.every((kind) => {
    const key = `${WORKER_KEYS[kind]}${idText(worker.id)}` as const;
    const list = Array.isArray(lists[kind]) ? lists[kind].filter(isObject) : [];
    return (!list.length && !AppDB.list(key).length) || AppDB.putAny(key, list, OTHERS);
  });
  return isStored ? worker : null;
}

export const records = (collection: Collection): Json[] =>
  (AppDB.list(collection) as unknown[]).filter(isObject);

/** A collection's records by id, as the workshop knows them, with the phone's own of each. */
export function presentRows(
  collection: Collection,
  holdsRecords = false,
): { rows: Rows; own: Map<unknown, Json> } {
  const account = accountId();
  const own = new Map<unknown, Json>();
  const rows: Rows = new Map();
  for (const record of records(collection)) {
    const whole = collection === "workers" && holdsRecords ? withRecords(record) : record;
    const row = toTeam(whole, account);
    own.set(row, record);
    rows.set(idText(row.id) || JSON.stringify(row), row);
  }
  return { rows, own };
}
