import { idText } from "../../common/ids.ts";
import { isObject, type Json } from "../../common/json.ts";
import type { AttendanceRecord } from "../../common/records.ts";
import { AppDB, type PutOptions } from "../store/db.ts";
import { soundRecords } from "../store/sound-records.ts";
import { ALL_WORKER_KEYS, WORKER_KEYS } from "../trash/entries.ts";
import { sameHoursOf, sharedAgain, withHoursOnce } from "../workers/same-hours.ts";
import { apart } from "../workers/shared-day.ts";
import type { Rows } from "./rows.ts";

/**
 * What a worker worked and was paid lies on the phone under keys of its own, and in the other side's list
 * `workerRecords`. In between it travels within his own record: whoever changes the one has changed the other.
 */

type Kind = keyof typeof WORKER_KEYS;
const KINDS = Object.keys(WORKER_KEYS) as Kind[];

/** For what others send: it is not worth a picture of the phone's own. */
export const OTHERS = { refused: "", keepPictures: true } as const;

export function withRecords(worker: Json): Json {
  const id = idText(worker.id);
  const lists = KINDS.map((kind) => [kind, AppDB.list(`${WORKER_KEYS[kind]}${id}`)] as const);
  return { ...worker, records: Object.fromEntries(lists.filter(([, list]) => list.length)) };
}

/** The other side's workers, each with his lists; `lists` are those of all workers, by the worker's id. */
export function withListsOf(workers: Rows, lists: Rows): void {
  for (const [id, worker] of workers) {
    const { id: _, ...records } = (lists.get(id) ?? {}) as Json;
    workers.set(id, { ...(worker as Json), records });
  }
}

/** A worker's record and his lists, as the other side keeps them: apart. */
export function apartFrom({ records, ...worker }: Json): { worker: Json; lists: Json } {
  return { worker, lists: { id: worker.id, ...(records as Json) } };
}

/** A worker with each day that several jobs share as what each of them has of it, and with one day of those again. */
export const withDaysApart = (worker: Json): Json =>
  withDays(worker, (days) => days.flatMap((day) => (day.parts ? apart(day) : day)));
export const withDaysShared = (worker: Json): Json => withDays(worker, sharedAgain);

function withDays(worker: Json, change: (days: AttendanceRecord[]) => AttendanceRecord[]): Json {
  const days = daysOf(worker).filter(isObject);
  if (!days.some(({ parts, sharedWith }) => parts || sharedWith)) return worker;
  const attendance = change(soundRecords(WORKER_KEYS.attendance, days) as AttendanceRecord[]);
  return { ...worker, records: { ...(worker.records as Json), attendance } };
}

/**
 * What two phones have recorded of a worker, or changed, neither knowing of the other's: nobody is paid twice for the same
 * hours.
 */
export function withDaysOnce(worker: Json, mine: unknown, theirs: unknown): Json {
  const [all, own, others] = [worker, mine, theirs].map(daysOf) as AttendanceRecord[][];
  const [here, there] = [newOn(own!, others!, all!), newOn(others!, own!, all!)];
  if (!here.length || !there.length) return worker;
  const [mineNew, theirNew] = [here, there].map(
    (days) => soundRecords(WORKER_KEYS.attendance, days) as AttendanceRecord[],
  );
  const before = new Map([...mineNew!, ...theirNew!].map((day) => [day.id, day]));
  const once = new Map(withHoursOnce(mineNew!, theirNew!).map((day) => [day.id, day]));
  if ([...before].every(([id, day]) => once.get(id) === day)) return worker;
  const attendance = all!.flatMap((day) => (before.has(day.id) ? (once.get(day.id) ?? []) : day));
  return { ...worker, records: { ...(worker.records as Json), attendance } };
}

/** Of the joined days those whose hours only one side knew. Where the other had met them already, its user was asked. */
function newOn(side: AttendanceRecord[], other: AttendanceRecord[], all: AttendanceRecord[]) {
  const [own, others] = [side, other].map((days) => new Map(days.map((day) => [day.id, day])));
  const hasMet = (id: string) => {
    const days = soundRecords(WORKER_KEYS.attendance, other) as AttendanceRecord[];
    const former = days.find((day) => day.id === id);
    const lone = days.filter((day) => !own!.has(day.id));
    return !!former && sameHoursOf(lone, former).length > 0;
  };
  return all.filter((day) => {
    const there = others!.get(day.id);
    return own!.has(day.id) && (!there || (timesOf(day) !== timesOf(there) && !hasMet(day.id)));
  });
}

const timesOf = ({ date, dayType, mode, from, to, hours, ranges }: AttendanceRecord): string =>
  JSON.stringify([date, dayType, mode, from, to, hours, ranges]);

function daysOf(worker: unknown): AttendanceRecord[] {
  const held = isObject(worker) && isObject(worker.records) ? worker.records.attendance : [];
  return Array.isArray(held) ? held : [];
}

/** Stores the lists that the workers brought along, and answers the workers without them; null when they don't fit. */
export function storeRecords(workers: readonly Json[], options: PutOptions = OTHERS): Json[] | null {
  const bare = workers.map((one) => ("records" in one ? storeListsOf(one, options) : one));
  return bare.every((one) => one !== null) ? (bare as Json[]) : null;
}

function storeListsOf({ records, ...worker }: Json, options: PutOptions): Json | null {
  const lists = isObject(records) ? records : {};
  const isStored = KINDS.every((kind) => {
    const key = `${WORKER_KEYS[kind]}${idText(worker.id)}` as const;
    const list = Array.isArray(lists[kind]) ? lists[kind].filter(isObject) : [];
    return (!list.length && !AppDB.list(key).length) || AppDB.putAny(key, list, options);
  });
  return isStored ? worker : null;
}

/** What those of these workers had who are gone now goes with them. */
export function removeRecordsOfGone(before: Iterable<Json>, workers: readonly Json[]): void {
  const left = new Set(workers.map(({ id }) => idText(id)));
  for (const { id } of before) {
    if (!left.has(idText(id))) for (const prefix of ALL_WORKER_KEYS) AppDB.remove(prefix + idText(id));
  }
}
