import type { KeptContent } from "../../public/common/chat-content.ts";
import { isObject, type Json } from "../../public/common/json.ts";
import { type Change, DataFile } from "../data-file.ts";
import { NumberedRows } from "../numbered-rows.ts";
import { rawJson } from "../raw-json.ts";
import { newestFairly, openShares } from "../shares.ts";

/** A message as it is kept, forwarded and replayed. */
export interface StoredMessage extends KeptContent {
  type: "msg";
  id: string;
  from: string;
  fromName: string;
  fromAvatar: string;
  to: string;
  msgType: string;
  at: unknown;
  deletedForAll?: true;
  /** Its text is no longer the first one. */
  edited?: true;
}

export interface Row {
  message: StoredMessage;
  /** Greater than those of the rows before it. */
  number: number;
}

/** The latest messages, in memory and in a file. Each change is in the file when its call returns, or the call throws. */
export interface History {
  /** All that this person has sent or is to get, oldest first. */
  of(person: string): Row[];
  /** The first wanted row of these from this number on. */
  next(person: string, number: number, isWanted: (row: Row) => boolean): Row | undefined;
  /** The number that the next message gets. */
  readonly end: number;
  /** The sender's message of this id. */
  find(key: Pick<StoredMessage, "from" | "id">): StoredMessage | undefined;
  /** Takes a message that it does not hold yet. */
  add(message: StoredMessage): void;
  /** How many characters of files the messages of this sender hold. */
  filesOf(sender: string): number;
  /** Puts other values into a stored message. */
  change(message: StoredMessage, values: Partial<StoredMessage>): void;
}

/** What a single message costs does not depend on how many there are. */
export function openHistory(path: string, limit: number): History {
  const known = new Map<string, StoredMessage>();
  /** What else the file holds; it is written back unchanged. */
  const others: Record<string, Buffer> = {};
  const file = new DataFile(path, () => ({ messages: [...known.values()], ...others }));
  const rows = new NumberedRows<Row>();
  let end = 0;
  const people = new Map<string, NumberedRows<Row>>();
  const shares = openShares<Row>(limit);
  const files = new Map<string, number>();
  const countFile = ({ from, fileData }: StoredMessage, sign: 1 | -1) => {
    const left = (files.get(from) ?? 0) + sign * (fileData?.length ?? 0);
    if (left) files.set(from, left);
    else files.delete(from);
  };

  const take = (message: StoredMessage) => {
    const row = { message, number: end++ };
    rows.push(row);
    for (const person of bothOf(message)) {
      const own = people.get(person) ?? new NumberedRows();
      people.set(person, own);
      own.push(row);
    }
    shares.add(message.from, row);
    known.set(keyOf(message), message);
    countFile(message, 1);
  };
  const drop = (row: Row) => {
    const { message } = row;
    rows.remove(row);
    for (const person of bothOf(message)) {
      const own = people.get(person)!;
      own.remove(row);
      if (!own.length) people.delete(person);
    }
    shares.remove(message.from, row);
    known.delete(keyOf(message));
    countFile(message, -1);
  };
  const needsRow = (_table: string, key: string, { from, id }: Json) =>
    !known.has(key) && keyOf({ from, id } as StoredMessage) !== key;
  file.load((table, key, row) => {
    if (!table) others[key] = rawJson(row);
    else if (row === null) known.delete(key);
    else if (!isObject(row) || Array.isArray(row)) return false;
    else {
      const message = row as unknown as StoredMessage;
      const id = key || keyOf(message);
      // two of one id in the file
      if (!key && known.has(id)) return false;
      known.set(id, Object.assign(known.get(id) ?? {}, message));
    }
    return true;
  }, needsRow);
  const stored = newestFairly([...known.values()], limit, ({ from }) => from);
  known.clear();
  for (const message of stored) take(message);

  return {
    of: (person) => people.get(person)?.all() ?? [],
    next: (person, number, isWanted) => people.get(person)?.next(number, isWanted),
    get end() {
      return end;
    },
    find: (key) => known.get(keyOf(key)),
    add(message) {
      const gone = rows.length < limit ? undefined : (shares.firstToGo(message.from) ?? rows.first);
      const key = keyOf(message);
      // first without one that had this id: read twice, it still comes to stand at the end
      const changes: Change[] = [
        ["messages", key, null],
        ["messages", key, message],
      ];
      if (gone) changes.push(["messages", keyOf(gone.message), null]);
      file.add(changes);
      if (gone) drop(gone);
      take(message);
    },
    filesOf: (sender) => files.get(sender) ?? 0,
    change(message, values) {
      const given = Object.entries(values) as [keyof StoredMessage, unknown][];
      if (given.every(([name, value]) => message[name] === value)) return;
      file.add([["messages", keyOf(message), values]]);
      countFile(message, -1);
      Object.assign(message, values);
      countFile(message, 1);
    },
  };
}

const bothOf = ({ from, to }: StoredMessage): Set<string> => new Set([from, to]);

const keyOf = ({ from, id }: Pick<StoredMessage, "from" | "id">): string => JSON.stringify([from, id]);
